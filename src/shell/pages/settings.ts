// The settings of the program itself: its colours, its background picture, its version.
import type { PageView } from "../../contracts/pages"
import { attributes, button, card, createScreen, html, type Markup, pageHead, switchBox } from "../../ui/kit"
import type { Appearance, AppearanceSnapshot } from "../appearance/Appearance"
import {
  type ColourOverrides,
  DEFAULT_ACCENT,
  normalizeColourCode,
  THEME_COLOUR_SLOTS,
} from "../appearance/colours"

/** A card that another screen brings along, such as the map's. */
export type SettingsSection = { readonly markup: () => Markup; readonly bind: () => void }

/**
 * `mapSettings` and `openFirmware` are functions that are asked again at each drawing, so their
 * answer may change while the page exists. `checkForUpdates` is itself the action, and its mere
 * presence decides whether the button is drawn.
 */
export type SettingsPorts = {
  readonly appearance: Appearance
  readonly version: string
  readonly mapSettings: () => SettingsSection | undefined
  /** Both are missing where the program can't do it. */
  readonly checkForUpdates: (() => Promise<void>) | undefined
  readonly openFirmware: () => (() => void) | undefined
}

/** What the user has typed but not applied, and what the forms answer: gone when the page is left. */
type Forms = {
  /**
   * Undefined means untouched, and the field then shows the accent in force. An emptied field
   * holds "" and stays empty, because `??` falls back on undefined alone.
   */
  accent: string | undefined
  accentStatus: string
  accentInvalid: boolean
  /**
   * Keyed by slot. A slot that is absent was not touched and shows its present override; one that
   * holds "" was emptied on purpose and asks for the default.
   */
  colours: Map<string, string>
  coloursStatus: string
  invalidSlot: string | undefined
}

/**
 * A function instead of a shared constant, because the handlers write into the object and its map.
 * A shared one would carry old text into the next visit.
 */
const emptyForms = (): Forms => ({
  accent: undefined,
  accentStatus: "",
  accentInvalid: false,
  colours: new Map(),
  coloursStatus: "",
  invalidSlot: undefined,
})

export function createSettingsPage(ports: SettingsPorts): PageView {
  const { appearance } = ports
  // Replaced as a whole when the page is left, so handlers and `draw` must read this variable each
  // time and not hold on to the object.
  let forms = emptyForms()
  // Kept outside the forms: leaving the page resets those, but a check that is still running must
  // keep its button disabled.
  let checking = false

  // The accent counts as applied whether or not it could be stored; the result only picks the
  // message. Dropping the typed text lets the field show the accent from the snapshot again.
  // `screen` is declared further down, which works because this runs only on events, after the
  // screen exists.
  const applyAccent = (accent: string) => {
    const stored = appearance.setAccent(accent)
    forms.accent = undefined
    forms.accentInvalid = false
    forms.accentStatus = stored ? "已应用并保存。" : "已应用；浏览器未允许保存，刷新后将恢复原设置。"
    screen.redraw()
  }
  // Takes the full set of overrides, not a change to it: `typedColours` carries the untouched
  // slots over, and the default button passes an empty set.
  const applyColours = (overrides: ColourOverrides) => {
    const stored = appearance.setOverrides(overrides)
    forms.colours.clear()
    forms.invalidSlot = undefined
    forms.coloursStatus = stored ? "各项颜色已应用并保存。" : "颜色已应用，但浏览器未允许保存。"
    screen.redraw()
  }
  const submitAccent = (form: HTMLElement) => {
    // Pressing the button without typing submits the accent in force, which applies and stores it
    // once more.
    const colour = normalizeColourCode(forms.accent ?? appearance.getSnapshot().accent)
    if (colour) {
      applyAccent(colour)
      return
    }
    // The refused text stays in `forms.accent`, so the user can correct it instead of typing it
    // again.
    forms.accentInvalid = true
    forms.accentStatus = "请输入 6 位十六进制颜色代码，例如 00CCFF 或 #00CCFF。"
    screen.redraw()
    // The input is looked up after the redraw, so the focus goes to the one that is then in the
    // form.
    form.querySelector("input")?.focus()
  }
  const submitColours = (form: HTMLElement) => {
    const typed = typedColours(forms.colours, appearance.getSnapshot().overrides)
    if (typed.ok) {
      applyColours(typed.overrides)
      return
    }
    // One refused field holds back the whole form: no colour is applied, and everything typed
    // stays in the map.
    forms.invalidSlot = typed.refused
    forms.coloursStatus = "请填写 6 位十六进制颜色代码，或留空使用默认颜色。"
    screen.redraw()
    form.querySelector<HTMLInputElement>(`[data-field="${typed.refused}"]`)?.focus()
  }

  const screen = createScreen({
    follow: [appearance],
    draw: () => renderSettingsPage(ports, forms, checking),
    drawn: () => ports.mapSettings()?.bind(),
    shown: () => () => {
      forms = emptyForms()
    },
    on: {
      "submit #accent-form": (form, event) => {
        // Without this the browser would send the form itself and load the page anew.
        event.preventDefault()
        submitAccent(form)
      },
      "input #accent-code": field => {
        // The old message spoke of the old text, so it goes with the first keystroke.
        forms.accent = field.value ?? ""
        forms.accentInvalid = false
        forms.accentStatus = ""
        screen.redraw()
      },
      "click #accent-default": () => applyAccent(DEFAULT_ACCENT),
      "submit #colours-form": (form, event) => {
        event.preventDefault()
        submitColours(form)
      },
      "input #colours-form [data-field]": field => {
        // No redraw is asked for: the input already shows the text, and the map keeps it for the
        // next drawing. A mark on a refused field therefore stays until the form is submitted
        // again or something else clears it.
        forms.colours.set(field.dataset.field ?? "", field.value ?? "")
      },
      "click #colours-default": () => applyColours({}),
      "change #background-follow": field => appearance.setFollow(field.checked === true),
      "click #background-import": () => document.getElementById("background-file")?.click(),
      "change #background-file": field => {
        const file = field.files?.[0]
        // Closing the chooser without a choice can leave the list empty.
        if (!file) return
        // Not awaited: progress and outcome reach the page through `busy` and `pictureStatus` in
        // the snapshot.
        void appearance.importPicture(file)
        // Choosing the same file again must count as a choice.
        if (field instanceof HTMLInputElement) field.value = ""
      },
      "click #background-remove": () => void appearance.removePicture(),
      "click #open-firmware": () => ports.openFirmware()?.(),
      "click #check-updates": async () => {
        // Set and drawn before the wait, so the button is disabled while the check runs. The
        // rejection is swallowed below, or the button would stay disabled after a failed check.
        checking = true
        screen.redraw()
        // The host shows every outcome itself.
        await ports.checkForUpdates?.().catch(() => {})
        checking = false
        screen.redraw()
      },
    },
  })
  return screen
}

type TypedColours =
  | { readonly ok: true; readonly overrides: ColourOverrides }
  | { readonly ok: false; readonly refused: string }

/** The filled fields, in order, up to the first that holds no colour. */
function typedColours(typed: ReadonlyMap<string, string>, present: ColourOverrides): TypedColours {
  // Filled from the known slots alone, so a stray key in the typed map never gets into the result.
  const overrides: Record<string, string> = {}
  for (const { slot } of THEME_COLOUR_SLOTS) {
    // Typed text wins over the present override, even when it is empty. With "#00CCFF" in force,
    // an untouched field keeps that colour, while one that was emptied or holds only blanks is
    // skipped and returns to its default.
    const text = (typed.get(slot) ?? present[slot] ?? "").trim()
    if (text === "") continue
    const colour = normalizeColourCode(text)
    if (!colour) return { ok: false, refused: slot }
    overrides[slot] = colour
  }
  return { ok: true, overrides }
}

// ---- Markup

function renderSettingsPage(ports: SettingsPorts, forms: Forms, checking: boolean): Markup {
  // One snapshot serves all the cards, so they can't show different states in the same drawing.
  const present = ports.appearance.getSnapshot()
  const map = ports.mapSettings()?.markup()
  return html`
    ${pageHead("软件设置", "PREFERENCES")}
    <div class="settings-columns">
      ${card({ title: "界面主色", icon: "palette" }, accentForm(present, forms))}
      ${card({ title: "关于 CorvaneConfigurator", icon: "info", aside: ports.version }, about(ports, checking))}
    </div>
    ${map && html`<div class="settings-section">${map}</div>`}
    ${card({ title: "文字与界面颜色", icon: "sliders", aside: "留空使用默认颜色" }, coloursForm(present, forms))}
    ${card({ title: "主背景图片", icon: "picture", aside: "支持 PNG、JPEG、WebP、GIF，最大 20 MB。" }, renderBackgroundControls(present))}`
}

/**
 * The field shows the code without its first character, "#00CCFF" as 00CCFF. The length of 7 still
 * leaves room for a code pasted with its "#".
 */
function accentForm({ accent }: AppearanceSnapshot, forms: Forms): Markup {
  return html`
    <form id="accent-form" class="form-line" novalidate>
      <label for="accent-code">颜色代码</label>
      <span class="swatch"></span>
      <input class="control code" id="accent-code" maxlength="7" placeholder="00CCFF" spellcheck="false" autocomplete="off"${attributes(
        {
          value: forms.accent ?? accent.slice(1),
          "aria-invalid": forms.accentInvalid && "true",
          "aria-describedby": "accent-status",
        },
      )}>
      <button class="button">应用主色</button>
      ${button("恢复荧光绿", { id: "accent-default", look: "bare" })}
      <p class="form-status" id="accent-status" role="status">${forms.accentStatus}</p>
    </form>`
}

function about(ports: SettingsPorts, checking: boolean): Markup {
  // Asked here to decide on the button and again at the click, so the click follows the answer of
  // that moment.
  const openFirmware = ports.openFirmware()
  return html`
    <div class="form-line">
      <p>ArduPilot 飞控调试工具 · ${ports.version}</p>
      <div class="actions">
        ${openFirmware && button("固件升级与刷写", { id: "open-firmware", icon: "chip" })}
        ${ports.checkForUpdates && button("检查更新", { id: "check-updates", icon: "reload", disabled: checking })}
      </div>
    </div>`
}

/**
 * The little sample takes its colour from the style variable named after the slot, so it shows the
 * colour in force and not the text being typed.
 */
function coloursForm({ overrides }: AppearanceSnapshot, forms: Forms): Markup {
  return html`
    <form id="colours-form" novalidate>
      <div class="colour-grid">${THEME_COLOUR_SLOTS.map(({ slot, label, placeholder }) => {
        const field = {
          "data-field": slot,
          "aria-label": `${label}颜色`,
          value: forms.colours.get(slot) ?? overrides[slot]?.slice(1) ?? "",
          placeholder,
          "aria-invalid": forms.invalidSlot === slot && "true",
        }
        return html`<label class="colour" data-row="${slot}">
          <i style="background:var(--${slot})"></i><span>${label}</span>
          <input class="control code" maxlength="7" spellcheck="false" autocomplete="off"${attributes(field)}>
        </label>`
      })}</div>
      <div class="form-line">
        <button class="button">应用各项颜色</button>
        ${button("恢复各项默认颜色", { id: "colours-default", look: "bare" })}
        <p class="form-status" role="status">${forms.coloursStatus}</p>
      </div>
    </form>`
}

/**
 * `busy` disables both buttons, so neither an import nor a removal can be started from them while
 * one is running. The colour found is named even when `follow` is off.
 */
function renderBackgroundControls({ follow, dominant, busy, pictureStatus }: AppearanceSnapshot): Markup {
  const found =
    dominant && html`图片主色：<b style="color:${dominant}">${dominant}</b> · ${follow ? "已应用" : "未启用"}`
  return html`
    <div class="form-line">
      ${button("导入背景图片", { id: "background-import", disabled: busy })}
      <input type="file" id="background-file" accept="image/png,image/jpeg,image/webp,image/gif" aria-label="背景图片" hidden>
      ${button("移除背景图片", { id: "background-remove", look: "bare", disabled: busy })}
      ${switchBox("状态栏与左侧菜单跟随背景主色", { id: "background-follow", checked: follow })}
      <p class="caption">${found || "导入背景后自动识别主色。"}</p>
    </div>
    <p class="form-status" role="status">${pictureStatus}</p>`
}
