// The three passthrough settings wait here until they are applied together.
import { refuse } from "../../editing/guards"
import { isSince } from "../../metadata/releases"
import { button, card, chip, fieldRow, fieldRows, html, type Markup, parameterRow } from "../../ui/kit"
import { PASSTHROUGH_FIELD_LABELS } from "./portTexts"
import type {
  PassthroughValues,
  SerialConfigurationController,
  SerialConfigurationSnapshot,
} from "./SerialConfigurationController"
import { PASSTHROUGH_OFF } from "./serialPlan"

const SHOWN = ["SERIAL_PASS1", "SERIAL_PASS2", "SERIAL_PASSTIMO"] as const

export class PassthroughForm {
  readonly #ports: SerialConfigurationController
  readonly #edits: Map<string, string>
  /** What the vehicle held when the first edit began. */
  #baseline: PassthroughValues = {}
  #identity = ""

  constructor(ports: SerialConfigurationController) {
    this.#ports = ports
    this.#edits = ports.passthroughEdits
  }

  edit(id: string, text: string): void {
    if (this.#edits.size === 0) {
      const fields = this.#ports.getSnapshot().passthrough
      this.#baseline = Object.fromEntries(fields.flatMap(field => (field ? [[field.id, field.current]] : [])))
    }
    if (text.trim() !== "" && Number(text) === this.#baseline[id]) this.#edits.delete(id)
    else this.#edits.set(id, text)
  }

  discard(): void {
    this.#edits.clear()
  }

  async apply(): Promise<void> {
    refuse(this.#error())
    const changes = Object.fromEntries([...this.#edits].map(([id, text]) => [id, Number(text)]))
    await this.#ports.applyPassthrough(changes, this.#baseline)
    this.discard()
  }

  draw(ports: SerialConfigurationSnapshot): Markup {
    const identity = [ports.version, ports.expert].join()
    if (identity !== this.#identity) this.discard()
    this.#identity = identity
    if (!ports.expert) return html``
    const count = this.#edits.size
    const error = this.#error()
    const isIdle = !ports.busy && count > 0
    const mayApply = isIdle && !ports.blocked && !error && ports.passthrough.every(field => field?.meta)
    const lasting = isSince(ports.version, "4.7") && " -1 表示不超时，且重启后不清除第二端口设置。"
    const foot = html`
      <span>超时按第一端口无数据的持续时间计算；0 表示不超时。${lasting}若当前连接被占用，请断开连接并等待超时。</span>
      <div class="actions">
        ${button("放弃透传修改", { id: "passthrough-discard", disabled: !isIdle })}
        ${button(`应用透传修改（${count}）`, { id: "passthrough-apply", look: "primary", disabled: !mayApply })}
      </div>`
    return card(
      {
        title: "串口透传",
        icon: "network",
        className: "passthrough",
        aside: chip(`${count} 项待应用`, count > 0 ? "pending" : "plain"),
        foot,
      },
      html`<div class="stack">
        <p class="hint">在两个串口间双向转发数据。修改暂存后统一应用；占用当前连接端口可能中断地面站通信。</p>
        ${fieldRows(SHOWN.map(id => this.#row(ports, id)))}
        <p class="form-error" role="alert">${error}</p>
      </div>`,
    )
  }

  #row(ports: SerialConfigurationSnapshot, id: (typeof SHOWN)[number]): Markup {
    const title = PASSTHROUGH_FIELD_LABELS[id]
    const field = ports.passthrough.find(each => each?.id === id)
    if (!field) return fieldRow({ label: title, for: id }, html`<span class="hint">飞控未提供 ${id}</span>`)
    const { meta, current } = field
    const edit = this.#edits.get(id)
    const isTime = id === "SERIAL_PASSTIMO"
    const range = isTime && meta ? ` · 范围 ${meta.minimum}–${meta.maximum} 秒` : ""
    return parameterRow({
      id,
      title,
      meta,
      kind: isTime ? "number" : "choice",
      value: edit === undefined ? current : Number(edit),
      text: edit ?? String(current),
      optionText: ({ value, label }) => (value === PASSTHROUGH_OFF ? "禁用（Disabled）" : label),
      disabled: ports.busy || ports.blocked !== "" || !meta,
      state: edit === undefined ? undefined : "pending",
      help: meta?.description,
      note: `飞控值 ${current}${range}`,
    })
  }

  #error(): string {
    const wrong = SHOWN.find(id => {
      const text = this.#edits.get(id)
      return text !== undefined && (text.trim() === "" || !Number.isSafeInteger(Number(text)))
    })
    return wrong ? `${PASSTHROUGH_FIELD_LABELS[wrong]}：请输入整数。` : ""
  }
}
