// The readings that the user has chosen for the flight overview, and what the vehicle has said.
import { sameItems } from "../../../basics/records"
import type { OverviewField, OverviewSnapshot, SnapshotSource } from "../../../contracts/pages"
import { type FieldEntry, openFieldPicker } from "../../../ui/FieldPicker"
import { button, card, html, type Markup, reading, type ScreenActions } from "../../../ui/kit"
import { messageList } from "../../../ui/messageList"
import { readStoredJson, writeStored } from "../../../ui/pageStorage"
import type { PanelHost } from "../PanelHost"
import { nameField } from "./nameField"

const STORAGE_KEY = "corvane.planner.fields"
const DEFAULT_FIELDS = ["alt", "groundspeed", "satcount", "current"]
const MAX_FIELDS = 16
const SHOWN_MESSAGES = 50

export class TelemetryPanel {
  readonly #host: PanelHost
  readonly #overview: SnapshotSource<OverviewSnapshot>
  #chosenIds = storedFields()
  #messages: OverviewSnapshot["messages"] = []
  #closePicker = () => {}

  readonly actions: ScreenActions = { "click #planner-pick-fields": () => this.#pickFields() }

  constructor(host: PanelHost, overview: SnapshotSource<OverviewSnapshot>) {
    this.#host = host
    this.#overview = overview
  }

  leave(): void {
    this.#closePicker()
  }

  readingsCard(): Markup {
    const { fields } = this.#overview.getSnapshot()
    const aside = button("选择数据", { id: "planner-pick-fields", icon: "sliders" })
    const tiles = this.#chosenIds.map(id => tile(id, fields))
    return card({ title: "实时遥测", icon: "chart", aside }, html`<div class="readings">${tiles}</div>`)
  }

  messagesCard(): Markup {
    const { messages } = this.#overview.getSnapshot()
    const newest = messages.slice(0, SHOWN_MESSAGES)
    // The lines of a list that was drawn before are not made again.
    if (!sameItems(this.#messages, newest)) this.#messages = newest
    const words = { id: "planner-messages", label: "飞控状态消息", whenEmpty: "等待飞控消息" }
    return card(
      { title: "状态消息", icon: "feedback", className: "flush" },
      messageList(this.#messages, words),
    )
  }

  #pickFields(): void {
    this.#host.stopManualControl()
    const entries = () => this.#overview.getSnapshot().fields.map(pickerEntry)
    this.#closePicker = openFieldPicker({
      words: { title: "选择遥测数据", search: "搜索字段", apply: "保存选择", close: "关闭" },
      entries,
      selectedIds: this.#chosenIds,
      limit: MAX_FIELDS,
      judgesOnApply: true,
      apply: ticked => this.#choose(entries().flatMap(({ id }) => (ticked.includes(id) ? id : []))),
    })
  }

  #choose(ids: readonly string[]): void {
    if (ids.length < 1 || ids.length > MAX_FIELDS) throw new Error(`请选择 1–${MAX_FIELDS} 个遥测字段。`)
    this.#chosenIds = ids
    writeStored(STORAGE_KEY, JSON.stringify(ids))
    this.#host.redraw()
  }
}

function storedFields(): readonly string[] {
  const stored = readStoredJson(STORAGE_KEY)
  const ids = Array.isArray(stored) ? stored.filter(id => typeof id === "string") : []
  return ids.length > 0 ? ids.slice(0, MAX_FIELDS) : DEFAULT_FIELDS
}

function tile(id: string, fields: readonly OverviewField[]): Markup {
  const field = fields.find(field => field.id === id)
  const { name, unit, technical } = field ? nameField(field) : { name: id, unit: "", technical: id }
  const attributes = { "data-field": id, title: technical }
  return reading(name, field?.text ?? "—", { unit, state: field?.state ?? "missing", attributes })
}

function pickerEntry(field: OverviewField): FieldEntry {
  const { name, unit, source, technical } = nameField(field)
  return { id: field.id, label: name, source: `${technical} · ${source}${unit && ` · ${unit}`}` }
}
