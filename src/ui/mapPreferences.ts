// Where maps come from, and with which of the user's own keys. The settings form and the flight overview both
// read and change this; a change is announced on the window.
import { SERVICE_ORIGIN } from "../basics/outsideAddresses"
import { isRecord } from "../basics/records"
import { attributes, html, type Markup } from "./html"
import { readStoredJson } from "./pageStorage"

export type MapSourceId = "osm" | "tianditu" | "amap" | "google"
export type MapLayerId = "vec" | "img" | "ter"
export type MapSettings = {
  readonly source: MapSourceId
  readonly layer: MapLayerId
  readonly labels: boolean
}

export type MapSource = {
  readonly name: string
  readonly layers: readonly { readonly id: MapLayerId; readonly label: string }[]
  /** Whether the names of places and roads can be switched off. */
  readonly labels: boolean
}

const SATELLITE = { id: "img", label: "卫星影像" } as const
const TERRAIN = { id: "ter", label: "地形地图" } as const

export const MAP_SOURCES: Readonly<Record<MapSourceId, MapSource>> = {
  osm: { name: "OpenStreetMap", layers: [{ id: "vec", label: "标准地图" }], labels: false },
  tianditu: { name: "天地图", layers: [{ id: "vec", label: "矢量地图" }, SATELLITE, TERRAIN], labels: true },
  amap: { name: "高德地图", layers: [{ id: "vec", label: "标准地图" }, SATELLITE], labels: true },
  google: { name: "谷歌地图", layers: [{ id: "vec", label: "道路地图" }, SATELLITE, TERRAIN], labels: true },
}

export const MAP_SETTINGS_EVENT = "corvane-map-settings"
const SETTINGS_STORAGE = "corvane.map.settings"

export function normalizeMapSettings(value: unknown): MapSettings {
  const wanted = isRecord(value) ? value : {}
  const source = isSource(wanted.source) ? wanted.source : "tianditu"
  const layer = MAP_SOURCES[source].layers.find(({ id }) => id === wanted.layer)?.id ?? "vec"
  return { source, layer, labels: wanted.labels !== false }
}

export function loadMapSettings(): MapSettings {
  // Without a key Tianditu needs the product's service. Where there is none, a new user would see a blank map.
  return normalizeMapSettings(readStoredJson(SETTINGS_STORAGE) ?? (SERVICE_ORIGIN ? {} : { source: "osm" }))
}

/** Throws when the storage refuses. */
export function saveMapSettings(settings: unknown): MapSettings {
  const stored = normalizeMapSettings(settings)
  localStorage.setItem(SETTINGS_STORAGE, JSON.stringify(stored))
  dispatchEvent(new Event(MAP_SETTINGS_EVENT))
  return stored
}

export function mapLayerOptions(source: MapSourceId, selected: string): Markup {
  return html`${MAP_SOURCES[source].layers.map(
    ({ id, label }) => html`<option${attributes({ value: id, selected: id === selected })}>${label}</option>`,
  )}`
}

/** The vector maps of most sources have their names drawn into them. */
export const canSwitchLabels = ({ source, layer }: MapSettings): boolean =>
  MAP_SOURCES[source].labels && (source === "tianditu" || layer !== "vec")

const isSource = (value: unknown): value is MapSourceId =>
  typeof value === "string" && Object.hasOwn(MAP_SOURCES, value)

// ---- Keys

export const MAP_KEY_STORAGE = {
  tianditu: "corvane.tianditu.key",
  amap: "corvane.amap.key",
  google: "corvane.google.map.key",
  amapSecurity: "corvane.amap.security",
} as const

export type MapKeyName = keyof typeof MAP_KEY_STORAGE

export const MAX_MAP_KEY_LENGTH = 256
const KEY_FORMS: Readonly<Partial<Record<MapKeyName, RegExp>>> = {
  tianditu: /^[a-z0-9]{16,128}$/i,
  amap: /^[a-f0-9]{32}$/i,
  amapSecurity: /^[a-f0-9]{32}$/i,
}

/** Empty when the user has none. */
export function readMapKey(name: MapKeyName, storage?: Storage): string {
  try {
    return (storage ?? localStorage).getItem(MAP_KEY_STORAGE[name])?.trim() ?? ""
  } catch {
    return ""
  }
}

/** An empty key removes the stored one. Throws for one of the wrong form, and when the storage refuses. */
export function saveMapKey(name: MapKeyName, value: unknown, storage: Storage = localStorage): string {
  if (!Object.hasOwn(MAP_KEY_STORAGE, name)) throw new Error("地图源无效。")
  const key = String(value ?? "").trim()
  if (key === "") storage.removeItem(MAP_KEY_STORAGE[name])
  else if (isMapKey(name, key)) storage.setItem(MAP_KEY_STORAGE[name], key)
  else throw new Error("API Key 格式无效。")
  return key
}

export const isMapKey = (name: MapKeyName, key: string): boolean =>
  key.length <= MAX_MAP_KEY_LENGTH &&
  [...key].every(sign => sign > " " && !`\x7f<>"'`.includes(sign)) &&
  (KEY_FORMS[name]?.test(key) ?? true)
