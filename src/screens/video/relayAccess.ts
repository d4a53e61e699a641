// How this page reaches a relay. On the desktop the host has one. In a plain browser the user runs one on the same
// machine and enters its address and code, which last as long as the tab.
import { isRecord } from "../../basics/records"
import { isPlainAddress, isRtspAddress, parseCameraAddress } from "../../basics/videoStreamConfig"
import type { VideoBridge } from "../../contracts/desktop"

export type VideoRelaySettings = { readonly url: string; readonly token: string }

export const VIDEO_RELAY_EVENT = "corvane-video-relay"
export const RELAY_DOWNLOAD = "./downloads/Corvane-Video-Bridge-windows-x64.zip"
const STORAGE_KEY = "corvane.video.relay.v1"
const DEFAULT_SETTINGS: VideoRelaySettings = { url: "ws://127.0.0.1:4198/video", token: "" }

export const videoBridge = (): VideoBridge | undefined =>
  globalThis.nimbrelVideo ?? globalThis.nimbrelDesktop?.video

export async function resolveVideoEndpoint(): Promise<VideoRelaySettings> {
  const bridge = videoBridge()
  if (bridge) return bridge.endpoint()
  const { url, token } = loadVideoRelaySettings()
  validateRelayUrl(url)
  if (!token) throw new Error("请先配置本地视频中继。")
  return { url, token }
}

export function loadVideoRelaySettings(): VideoRelaySettings {
  try {
    const stored: unknown = JSON.parse(sessionStorage.getItem(STORAGE_KEY) ?? "null")
    return isRecord(stored)
      ? { url: String(stored.url ?? ""), token: String(stored.token ?? "") }
      : DEFAULT_SETTINGS
  } catch {
    return DEFAULT_SETTINGS
  }
}

export function saveVideoRelaySettings(settings: VideoRelaySettings): void {
  const url = validateRelayUrl(settings.url)
  const token = settings.token.trim()
  if (token.length < 16 || token.length > 256) throw new Error("请复制本地中继页面中的完整连接码。")
  sessionStorage.setItem(STORAGE_KEY, JSON.stringify({ url, token }))
  dispatchEvent(new Event(VIDEO_RELAY_EVENT))
}

/** A relay is told the cameras' passwords, so it must be on this machine. */
export function validateRelayUrl(text: string): string {
  if (!URL.canParse(text)) throw new Error("请输入本地中继地址。")
  const { href } = new URL(text)
  if (!/^wss?:\/\/127\.0\.0\.1:\d+\/video$/.test(href))
    throw new Error("中继地址必须是 ws://127.0.0.1:端口/video。")
  return href
}

export function validateRtspInput(text: string): string {
  const address = parseCameraAddress(text)
  // Escapes make an address longer, and the store would cut it off.
  const isValid = isRtspAddress(address) && isPlainAddress(text) && isPlainAddress(address.href)
  if (!isValid) throw new Error("仅支持有效的 RTSP 视频地址。")
  return address.href
}

/** A server without the file may answer with the interface itself. */
export async function isRelayOffered(): Promise<boolean> {
  const answer = await fetch(RELAY_DOWNLOAD, { method: "HEAD" }).catch(() => undefined)
  return answer?.ok === true && !answer.headers.get("content-type")?.includes("text/html")
}
