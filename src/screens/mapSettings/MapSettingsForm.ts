// The card on the settings page where the map's source is chosen. The page draws it with its own markup and calls
// bind() after every drawing, so all that the user has entered lives in a draft, which lasts while the card stands.
import "./mapSettings.css"
import { errorText } from "../../basics/errorText"
import { card, checkBox, corvanePatchHTML, html, type Markup, selectField, textField } from "../../ui/kit"
import {
  canSwitchLabels,
  loadMapSettings,
  MAP_SOURCES,
  MAX_MAP_KEY_LENGTH,
  type MapKeyName,
  type MapSettings,
  mapLayerOptions,
  normalizeMapSettings,
  readMapKey,
  saveMapKey,
  saveMapSettings,
} from "../../ui/mapPreferences"

type Draft = {
  readonly settings: MapSettings
  /** Only those of the source that is applied get stored. */
  readonly keys: Readonly<Record<MapKeyName, string>>
  readonly status: string
  readonly failed: boolean
}

export type MapSettingsForm = { readonly markup: () => Markup; readonly bind: () => void }

declare global {
  var corvaneMapSettingsUI: MapSettingsForm | undefined
}

export function createMapSettingsForm(): MapSettingsForm {
  /** Weak, or the settings page would stay in memory after it is left. */
  let bound: WeakRef<HTMLElement> | undefined
  let draft = storedDraft()

  const show = (next: Draft) => {
    draft = next
    const form = bound?.deref()
    if (form) corvanePatchHTML(form, fields(draft))
  }
  const edit = ({ target }: Event) => {
    if (target instanceof HTMLInputElement || target instanceof HTMLSelectElement) show(edited(draft, target))
  }
  return {
    markup() {
      if (!bound?.deref()?.isConnected) draft = storedDraft()
      const form = html`<form id="map-settings" class="map-settings" novalidate>${fields(draft)}</form>`
      return card({ title: "地图", icon: "map" }, form)
    },
    bind() {
      const form = document.getElementById("map-settings")
      if (!form || form === bound?.deref()) return
      bound = new WeakRef(form)
      form.addEventListener("input", edit)
      form.addEventListener("change", edit)
      form.addEventListener("submit", event => {
        event.preventDefault()
        show(applied(draft))
      })
    },
  }
}

function storedDraft(): Draft {
  const keys = {
    tianditu: readMapKey("tianditu"),
    amap: readMapKey("amap"),
    google: readMapKey("google"),
    amapSecurity: readMapKey("amapSecurity"),
  }
  return { settings: loadMapSettings(), keys, status: "", failed: false }
}

function edited(draft: Draft, field: HTMLInputElement | HTMLSelectElement): Draft {
  const { settings, keys } = draft
  const choose = (change: object) => normalizeMapSettings({ ...settings, ...change })
  switch (field.id) {
    case "map-source":
      return { ...draft, settings: choose({ source: field.value }), status: "", failed: false }
    case "map-layer":
      return { ...draft, settings: choose({ layer: field.value }) }
    case "map-labels":
      return { ...draft, settings: choose({ labels: field.matches(":checked") }) }
    case "map-key":
      return { ...draft, keys: { ...keys, [settings.source]: field.value } }
    case "map-security":
      return { ...draft, keys: { ...keys, amapSecurity: field.value } }
    default:
      return draft
  }
}

function applied(draft: Draft): Draft {
  const { settings, keys } = draft
  const { source } = settings
  try {
    const key = source === "osm" ? "" : saveMapKey(source, keys[source])
    if (source === "amap") saveMapKey("amapSecurity", key && keys.amapSecurity)
    saveMapSettings(settings)
    const status = source === "google" && !key ? "请填写 Google API Key，当前未发起 Google 请求。" : ""
    return { ...draft, status, failed: false }
  } catch (failure) {
    return { ...draft, status: errorText(failure, "无法保存地图设置，请检查本地存储权限。"), failed: true }
  }
}

function fields(draft: Draft): Markup {
  const { settings, status, failed } = draft
  const sources = Object.entries(MAP_SOURCES).map(([value, { name }]) => ({ value, label: name }))
  return html`
    <div class="form-line">
      <label for="map-source">地图源</label>
      ${selectField(sources, { id: "map-source", value: settings.source })}
      <label for="map-layer">图层</label>
      <select class="control" id="map-layer">${mapLayerOptions(settings.source, settings.layer)}</select>
      ${checkBox("显示地名 / 路网标注", { id: "map-labels", checked: settings.labels, disabled: !canSwitchLabels(settings) })}
    </div>
    <div class="form-line">
      ${keyFields(draft)}
      <button class="button primary">应用地图设置</button>
      <p class="form-status" role="status" aria-live="polite" data-failed="${String(failed)}">${status}</p>
    </div>`
}

function keyFields({ settings: { source }, keys }: Draft): Markup {
  return html`
    ${textField({
      id: "map-key",
      type: "password",
      value: source === "osm" ? "" : keys[source],
      maxlength: MAX_MAP_KEY_LENGTH,
      placeholder: "请输入API Key, 未输入则使用默认API且不保证可用",
      "aria-label": "地图 API Key",
      hidden: source === "osm",
    })}
    ${textField({
      id: "map-security",
      type: "password",
      value: keys.amapSecurity,
      maxlength: 32,
      placeholder: "高德安全密钥（新版 Key 需要）",
      "aria-label": "高德安全密钥",
      hidden: source !== "amap" || keys.amap.trim() === "",
    })}`
}
