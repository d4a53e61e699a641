// The colours that a user may set, and what is computed from a colour. Plain data and plain functions.

export const ACCENT_KEY = "corvane.ui.accent"
export const DEFAULT_ACCENT = "#D5FF40"

/** Each slot is a variable of the style sheet, which also holds its default. */
export const THEME_COLOUR_SLOTS = [
  { slot: "text", label: "标题与主要文字", placeholder: "D5FF40" },
  { slot: "muted", label: "普通说明文字", placeholder: "FFFFFF" },
  { slot: "info", label: "普通信息", placeholder: "FFFFFF" },
  { slot: "success", label: "正常 / 成功信息", placeholder: "D5FF40" },
  { slot: "warning", label: "警示信息", placeholder: "F56E0F" },
  { slot: "danger", label: "警告 / 错误信息", placeholder: "FF8176" },
  { slot: "pending", label: "等待 / 进行中", placeholder: "87CEEB" },
  { slot: "unknown", label: "未知状态", placeholder: "262626" },
  { slot: "workspace-bg", label: "主背景底色", placeholder: "090908" },
  { slot: "panel", label: "模块底色", placeholder: "1A1B17" },
  { slot: "panel-end", label: "模块渐变底色", placeholder: "11120F" },
  { slot: "input-bg", label: "输入框 / 内容底色", placeholder: "11120F" },
  { slot: "control-bg", label: "按钮底色", placeholder: "23241F" },
  { slot: "chrome-bg", label: "顶栏 / 状态栏底色", placeholder: "0C0D0B" },
  { slot: "sidebar-bg", label: "菜单底色", placeholder: "0A0B09" },
  { slot: "line", label: "边框 / 分隔线", placeholder: "30312C" },
] as const

export type ColourSlot = (typeof THEME_COLOUR_SLOTS)[number]["slot"]
export type ColourOverrides = Partial<Readonly<Record<ColourSlot, string>>>

/** "#RRGGBB" from six digits with or without "#"; anything else gives nothing. */
export function normalizeColourCode(text: string): string | undefined {
  const digits = /^#?([0-9a-f]{6})$/i.exec(text.trim())?.[1]
  return digits && `#${digits.toUpperCase()}`
}

/** The text colour that stays legible on this one. */
export function inkOn(colour: string): "#000" | "#fff" {
  const linear = [1, 3, 5].map(start => {
    const channel = Number.parseInt(colour.slice(start, start + 2), 16) / 255
    return channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4
  })
  const [red = 0, green = 0, blue = 0] = linear
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue > 0.179 ? "#000" : "#fff"
}

/** What is stored may be old or damaged: each good entry counts, the others don't. */
export function readOverrides(stored: unknown): ColourOverrides {
  if (typeof stored !== "object" || stored === null) return {}
  const found: Partial<Record<ColourSlot, string>> = {}
  for (const { slot } of THEME_COLOUR_SLOTS) {
    const value: unknown = Reflect.get(stored, slot)
    const colour = typeof value === "string" ? normalizeColourCode(value) : undefined
    if (colour) found[slot] = colour
  }
  return found
}

/**
 * The colour that most of a picture has: the average of its fullest box, where a box holds all colours that
 * agree in the top four bits of each channel. Nothing for a transparent picture. Pixels come as RGBA.
 */
export function dominantColour(pixels: Uint8ClampedArray): string | undefined {
  const boxes = new Map<number, { weight: number; red: number; green: number; blue: number }>()
  for (let at = 0; at < pixels.length; at += 4) {
    const [red = 0, green = 0, blue = 0, alpha = 0] = pixels.subarray(at, at + 4)
    if (alpha === 0) continue
    const weight = alpha / 255
    const key = ((red >> 4) << 8) | ((green >> 4) << 4) | (blue >> 4)
    const box = boxes.get(key) ?? { weight: 0, red: 0, green: 0, blue: 0 }
    boxes.set(key, box)
    box.weight += weight
    box.red += weight * red
    box.green += weight * green
    box.blue += weight * blue
  }
  let fullest: { weight: number; red: number; green: number; blue: number } | undefined
  for (const box of boxes.values()) if (!fullest || box.weight > fullest.weight) fullest = box
  if (!fullest) return undefined
  const { weight, red, green, blue } = fullest
  const hex = [red, green, blue].map(sum =>
    Math.round(sum / weight)
      .toString(16)
      .padStart(2, "0"),
  )
  return `#${hex.join("").toUpperCase()}`
}
