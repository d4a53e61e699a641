// One camera stream, as the page and the desktop host both keep it. Each side checks what it is handed by itself.
import { clamp } from "./numbers"
import { isRecord } from "./records"

export type VideoStreamConfig = {
  readonly id: string
  readonly name: string
  /** May hold the camera's password. */
  readonly url: string
  readonly enabled: boolean
  /** Also shown on the flight overview, at x and y in the overlay's size. */
  readonly overview: boolean
  readonly width: number
  readonly height: number
  readonly x: number
  readonly y: number
  readonly overlayWidth: number
  readonly overlayHeight: number
}

type Range = { readonly min: number; readonly max: number }

export const VIDEO_WIDTHS: Range = { min: 160, max: 4096 }
export const VIDEO_HEIGHTS: Range = { min: 120, max: 2160 }
const PLACES: Range = { min: 0, max: 16_384 }
export const MAX_STREAM_NAME_LENGTH = 80
export const MAX_RTSP_LENGTH = 2048
/** Overlays that were never moved begin here, and lie this far apart. */
const FIRST_PLACE = { x: 250, y: 80 }
const CASCADE_PX = 28

/** `index` is its place in the list. */
export function normalizeVideoStreamConfig(record: unknown, index: number): VideoStreamConfig {
  const given = isRecord(record) ? record : {}
  return {
    id: typeof given.id === "string" && /^[a-z0-9-]{1,64}$/i.test(given.id) ? given.id : crypto.randomUUID(),
    name: String(given.name ?? `视频 ${index + 1}`).slice(0, MAX_STREAM_NAME_LENGTH),
    url: String(given.url ?? "").slice(0, MAX_RTSP_LENGTH),
    enabled: given.enabled === true,
    overview: given.overview === true,
    width: Math.round(within(given.width ?? 480, VIDEO_WIDTHS)),
    height: Math.round(within(given.height ?? 300, VIDEO_HEIGHTS)),
    x: within(given.x ?? FIRST_PLACE.x + CASCADE_PX * index, PLACES),
    y: within(given.y ?? FIRST_PLACE.y + CASCADE_PX * index, PLACES),
    overlayWidth: Math.round(within(given.overlayWidth ?? 320, VIDEO_WIDTHS)),
    overlayHeight: Math.round(within(given.overlayHeight ?? 210, VIDEO_HEIGHTS)),
  }
}

/** How far down the cascade an overlay lies that was never moved. Nothing for any other. */
export function cascadeOffset({ x, y }: VideoStreamConfig): number | undefined {
  const offset = x - FIRST_PLACE.x
  return offset >= 0 && offset % CASCADE_PX === 0 && y - FIRST_PLACE.y === offset ? offset : undefined
}

/** What is no finite number becomes the lower end. */
export function within(value: unknown, { min, max }: Range): number {
  return Number.isFinite(Number(value)) ? clamp(Number(value), min, max) : min
}

/** The parser of addresses would silently drop or change these signs. */
export const isPlainAddress = (text: string): boolean =>
  text.length <= MAX_RTSP_LENGTH && [...text].every(sign => sign > " " && sign !== "\x7f" && sign !== "\\")

export function parseCameraAddress(text: string): URL {
  if (!URL.canParse(text)) throw new Error("请输入完整的 rtsp:// 或 rtsps:// 地址。")
  return new URL(text)
}

export const isRtspAddress = ({ protocol, hostname, href }: URL): boolean =>
  (protocol === "rtsp:" || protocol === "rtsps:") && hostname !== "" && !href.includes("#")
