// The thresholds of one arming check, each with a form of its own. Nothing is written over a value that has changed
// on the vehicle since the user saw it.
import { errorText } from "../../basics/errorText"
import { STILL_WRITING } from "../../editing/guards"
import { unitSymbol } from "../../metadata/unitSymbols"
import { shortestValueText } from "../../parameters/values"
import { corvanePatchHTML, dialogs, html, type Markup, type Modal, openModal, textField } from "../../ui/kit"
import type { ArmingCheck } from "./armingChecks"
import type { FlightControllerSettingsController } from "./FlightControllerSettingsController"
import type { DescribedParameter } from "./settingFields"

type Form = {
  readonly threshold: DescribedParameter
  /** The vehicle's value as the user last saw it. */
  seen: number
  text: string
  status: string
  hasFailed: boolean
}

export class ThresholdDialog {
  readonly #settings: FlightControllerSettingsController
  readonly #bit: number
  readonly #forms: readonly Form[]
  readonly #modal: Modal
  #isWriting = false

  /** Closes by itself when the vehicle changes, or can no longer be written to. */
  constructor(settings: FlightControllerSettingsController, check: ArmingCheck) {
    this.#settings = settings
    this.#bit = check.bit
    this.#forms = check.thresholds.map(threshold => {
      const seen = threshold.current
      return { threshold, seen, text: shortestValueText(seen), status: "", hasFailed: false }
    })
    const closeIfBlocked = () => {
      const { blocked, isConfirming } = settings.getSnapshot()
      if (blocked && !isConfirming) this.close()
    }
    const stopWatching = [settings.onVehicleLost(() => this.close()), settings.subscribe(closeIfBlocked)]
    this.#modal = openModal({
      title: `${check.label} · 检查阈值`,
      className: "threshold-dialog",
      closeLabel: "关闭",
      body: html`
        <p class="hint">修改后点击该参数的“写入并回读”。关闭弹窗会丢弃未写入的修改。</p>
        <div class="threshold-forms">${this.#markup()}</div>`,
      onClosed: () => {
        for (const stop of stopWatching) stop()
        // The write may be waiting for the user's yes to a value out of range.
        if (this.#isWriting) dialogs.cancel()
      },
    })
    this.#modal.element.addEventListener("input", ({ target }) => {
      const form = this.#formOf(target)
      if (form && target instanceof HTMLInputElement) form.text = target.value
    })
    this.#modal.element.addEventListener("submit", event => {
      event.preventDefault()
      const form = this.#formOf(event.target)
      if (form) void this.#submit(form)
    })
  }

  close(): void {
    this.#modal.close()
  }

  async #submit(form: Form): Promise<void> {
    const { id } = form.threshold
    try {
      if (this.#settings.getSnapshot().busy) throw new Error(STILL_WRITING)
      if (this.#liveValue(id) !== form.seen) throw new Error("参数或通道映射已变化，请关闭后重新打开。")
      this.#isWriting = true
      this.#show(form, "正在写入并回读…")
      await this.#settings.setValue(id, form.text).finally(() => {
        this.#isWriting = false
      })
      form.seen = this.#liveValue(id) ?? form.seen
      form.text = shortestValueText(form.seen)
      this.#show(form, `${id} 已写入并回读确认。`)
    } catch (failure) {
      this.#show(form, errorText(failure, "写入失败。"), true)
    }
  }

  #liveValue(id: string): number | undefined {
    const check = this.#settings.getSnapshot().checks.options.find(({ bit }) => bit === this.#bit)
    return check?.thresholds.find(threshold => threshold.id === id)?.current
  }

  #formOf(target: EventTarget | null): Form | undefined {
    const id = target instanceof Element ? target.closest("form")?.dataset.row : undefined
    return this.#forms.find(({ threshold }) => threshold.id === id)
  }

  #show(form: Form, status: string, hasFailed = false): void {
    form.status = status
    form.hasFailed = hasFailed
    const place = this.#modal.element.querySelector(".threshold-forms")
    if (place) corvanePatchHTML(place, this.#markup())
  }

  #markup(): Markup {
    return html`${this.#forms.map(form => thresholdForm(form, this.#isWriting))}`
  }
}

function thresholdForm({ threshold, text, status, hasFailed }: Form, disabled: boolean): Markup {
  const { id, title, description, meta } = threshold
  const field = { id: `threshold-${id}`, "aria-label": `${id} 阈值`, inputmode: "decimal", disabled }
  return html`
    <form data-row="${id}">
      <div class="row-label">
        <label for="${field.id}">${title}</label>
        <details><summary>参数说明与范围</summary><p lang="en">${meta.description}</p><p>${meta.range || "未注明范围"}</p></details>
        <code>${id}</code>
      </div>
      ${textField({ ...field, value: text, unit: unitSymbol(meta.unit) })}
      <button type="submit" class="button" ${disabled && "disabled"}>写入并回读</button>
      <p class="hint">${description}</p>
      <p class="threshold-status" role="status" data-failed="${String(hasFailed)}">${status}</p>
    </form>`
}
