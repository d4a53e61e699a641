// The user's own look: accent, colours, a picture behind the pages. Each choice is applied at once and then
// stored; where the page may not store, it holds until the window closes.

import { ListenerSet } from "../../basics/ListenerSet"
import { Turns } from "../../basics/Turns"
import type { SnapshotSource } from "../../contracts/pages"
import { readStored, readStoredJson, writeStored } from "../../ui/pageStorage"
import type { BackgroundStore } from "./backgroundStore"
import {
  ACCENT_KEY,
  type ColourOverrides,
  DEFAULT_ACCENT,
  inkOn,
  normalizeColourCode,
  readOverrides,
  THEME_COLOUR_SLOTS,
} from "./colours"
import { decodeBackgroundPicture, type Picture } from "./picture"

const COLOURS_KEY = "corvane.ui.colors"
const FOLLOW_KEY = "corvane.ui.background-follow"

const PICTURE_TYPES = new Set(["image/png", "image/jpeg", "image/webp", "image/gif"])
const MAX_PICTURE_BYTES = 20 * 1024 * 1024

export type AppearanceSnapshot = {
  readonly accent: string
  readonly overrides: ColourOverrides
  readonly follow: boolean
  readonly dominant?: string
  /** A picture is being read, stored or removed. */
  readonly busy: boolean
  readonly pictureStatus: string
}

export class Appearance implements SnapshotSource<AppearanceSnapshot> {
  readonly #store: BackgroundStore
  readonly #root: HTMLElement
  readonly #listeners = new ListenerSet<void>()
  #snapshot: AppearanceSnapshot
  #pictureUrl: string | undefined
  /** One for each import and removal: a restore that is still under way no longer counts. */
  readonly #turns = new Turns()

  constructor(root: HTMLElement, store: BackgroundStore) {
    this.#root = root
    this.#store = store
    this.#snapshot = {
      accent: normalizeColourCode(readStored(ACCENT_KEY) ?? "") ?? DEFAULT_ACCENT,
      overrides: readOverrides(readStoredJson(COLOURS_KEY)),
      follow: readStored(FOLLOW_KEY) === "true",
      busy: false,
      pictureStatus: "未导入图片，使用默认背景。",
    }
    this.#apply()
  }

  readonly getSnapshot = (): AppearanceSnapshot => this.#snapshot
  readonly subscribe = (listener: () => void): (() => void) => this.#listeners.add(listener)

  /** Each of these says whether the choice could also be stored. */
  setAccent(accent: string): boolean {
    this.#change({ accent })
    return writeStored(ACCENT_KEY, accent)
  }

  setOverrides(overrides: ColourOverrides): boolean {
    this.#change({ overrides })
    return writeStored(COLOURS_KEY, JSON.stringify(overrides))
  }

  setFollow(follow: boolean): void {
    const stored = writeStored(FOLLOW_KEY, String(follow))
    const done = follow ? "已开启背景主色跟随。" : "已关闭，恢复自定义底色。"
    this.#change({ follow, pictureStatus: stored ? done : "切换已生效，但浏览器未允许保存。" })
  }

  /** Brings back the stored picture, unless the user is faster. */
  async restorePicture(): Promise<void> {
    const isCurrent = this.#turns.join()
    try {
      const stored = await this.#store.read()
      if (!stored) return
      const picture = await decodeBackgroundPicture(stored)
      if (!isCurrent()) {
        URL.revokeObjectURL(picture.url)
        return
      }
      const name = (stored instanceof File && stored.name) || "已保存图片"
      this.#applyBackgroundPicture(picture, `已加载：${name}`)
    } catch {
      if (isCurrent()) this.#change({ pictureStatus: "无法读取已保存的背景图片，可重新导入。" })
    }
  }

  async importPicture(file: File): Promise<void> {
    if (this.#snapshot.busy) return
    if (!PICTURE_TYPES.has(file.type) || file.size > MAX_PICTURE_BYTES) {
      this.#change({ pictureStatus: "请选择不超过 20 MB 的 PNG、JPEG、WebP 或 GIF 图片。" })
      return
    }
    this.#turns.begin()
    this.#change({ busy: true, pictureStatus: "正在读取并保存图片…" })
    let picture: Picture | undefined
    try {
      picture = await decodeBackgroundPicture(file)
      await this.#store.write(file)
      this.#applyBackgroundPicture(picture, `已导入并保存：${file.name}`)
    } catch {
      if (picture) URL.revokeObjectURL(picture.url)
      this.#change({ pictureStatus: "图片读取或保存失败，请检查文件及浏览器存储空间；原背景已保留。" })
    }
    this.#change({ busy: false })
  }

  async removePicture(): Promise<void> {
    if (this.#snapshot.busy) return
    this.#turns.begin()
    this.#change({ busy: true })
    try {
      await this.#store.remove()
      this.#applyBackgroundPicture(undefined, "图片已移除，恢复默认背景。")
    } catch {
      this.#change({ pictureStatus: "移除失败，请检查浏览器存储权限后重试。" })
    }
    this.#change({ busy: false })
  }

  #applyBackgroundPicture(picture: Picture | undefined, pictureStatus: string): void {
    if (this.#pictureUrl) URL.revokeObjectURL(this.#pictureUrl)
    this.#pictureUrl = picture?.url
    const { dominant: _, ...rest } = this.#snapshot
    this.#snapshot = picture?.dominant ? { ...rest, dominant: picture.dominant } : rest
    this.#change({ pictureStatus })
  }

  #change(change: Partial<AppearanceSnapshot>): void {
    this.#snapshot = { ...this.#snapshot, ...change }
    this.#apply()
    this.#listeners.tell()
  }

  #apply(): void {
    const { accent, overrides, follow, dominant } = this.#snapshot
    const { style, classList } = this.#root
    style.setProperty("--accent", accent)
    style.setProperty("--on-accent", inkOn(accent))
    const followed = follow && dominant ? { "chrome-bg": dominant, "sidebar-bg": dominant } : {}
    const colours: ColourOverrides = { ...overrides, ...followed }
    for (const { slot } of THEME_COLOUR_SLOTS) {
      const colour = colours[slot]
      if (colour) style.setProperty(`--${slot}`, colour)
      else style.removeProperty(`--${slot}`)
    }
    classList.toggle("custom-background", this.#pictureUrl !== undefined)
    if (this.#pictureUrl) style.setProperty("--custom-background", `url("${this.#pictureUrl}")`)
    else style.removeProperty("--custom-background")
  }
}
