// "连接设置": where the chosen link leads. What is saved here holds as long as the page.
import { errorText } from "../../basics/errorText"
import { attributes, html, type Markup } from "../../ui/html"
import { type Modal, openModal } from "../../ui/modal"
import { button, selectField, textField } from "../../ui/parts/controls"
import { corvanePatchHTML } from "../../ui/patch"
import type { ConnectionOperations, LinkSettings, SerialPortEntry } from "../connection/operations"
import { bridgeHelp } from "./bridgeHelp"
import { BAUD_RATES, checkEndpoint, endpointFields, endpointNote, keepsSettings } from "./endpointFields"
import { isDesktopPort } from "./linkChoices"

export type SerialOperations = Pick<
  ConnectionOperations,
  | "bindSerial"
  | "identifySerial"
  | "renameSerial"
  | "savedSerialNames"
  | "selectSerial"
  | "serialName"
  | "serialPorts"
>

export type EndpointRequest = {
  readonly choice: string
  /** As the list of link kinds shows it. */
  readonly label: string
  readonly saved: LinkSettings | undefined
  readonly connected: boolean
  readonly connectAfterSave: boolean
  /** The port has just been connected for the first time and has no name yet. */
  readonly firstBinding?: boolean
  readonly words?: EndpointWords | undefined
}

/** For the design preview, which has no devices. */
export type EndpointWords = {
  readonly caption: string
  readonly fields: (choice: string) => Markup | undefined
}

export type EndpointPorts = {
  readonly serial: SerialOperations
  readonly onSaved: (settings: LinkSettings | undefined, connect: boolean) => void
  readonly onClosed: () => void
}

/** The ports that a browser has granted, while the user chooses among them. */
type PortChooser = {
  ports: readonly SerialPortEntry[]
  hint: string
  /** The list is being read, or ports are being listened to. */
  busy: boolean
  failed: boolean
}

export class EndpointDialog {
  readonly #request: EndpointRequest
  readonly #ports: EndpointPorts
  readonly #modal: Modal
  readonly #fields: HTMLElement
  readonly #chooser: PortChooser | undefined
  #path = ""
  #name: string
  #open = true

  constructor(request: EndpointRequest, ports: EndpointPorts) {
    this.#request = request
    this.#ports = ports
    this.#name = request.choice === "serial" ? ports.serial.serialName() : ""
    const choosesPort = request.choice === "serial" && !request.connected && !request.words
    this.#chooser = choosesPort ? { ports: [], hint: "", busy: true, failed: false } : undefined
    this.#modal = openModal({
      id: "endpoint-dialog",
      eyebrow: "CONNECTION",
      title: "连接设置",
      closeLabel: "关闭连接设置",
      body: html`
        <form id="endpoint-form" novalidate>
          <p class="caption">${request.words?.caption ?? "连接参数仅保存在当前页面。"}</p>
          <div id="endpoint-fields">${request.words?.fields(request.choice) ?? this.#markup()}</div>
          ${request.choice === "websocket" && bridgeHelp()}
        </form>`,
      foot: html`
        <span class="caption" id="endpoint-hint">仅当前页面有效</span>
        <span class="form-error" id="endpoint-error" role="alert"></span>
        <button type="submit" form="endpoint-form" class="button primary" id="save-endpoint">${request.connectAfterSave ? "保存并连接" : "完成"}</button>`,
      focus: "#endpoint-fields input, #endpoint-fields select, #save-endpoint",
      onClosed: () => {
        this.#open = false
        ports.onClosed()
      },
    })
    this.#fields = this.#element("#endpoint-fields")
    this.#listen()
    if (choosesPort) void this.#listPorts()
  }

  close(): void {
    this.#modal.close()
  }

  // ---- Markup

  /** Only the choice among ports changes while the dialog is open. */
  #draw(): void {
    if (!this.#open || !this.#chooser) return
    corvanePatchHTML(this.#fields, this.#chooserMarkup(this.#chooser))
    const { busy, failed, ports } = this.#chooser
    this.#element("#save-endpoint").toggleAttribute("disabled", busy || failed || ports.length === 0)
  }

  #markup(): Markup {
    const { choice, label, saved, connected, firstBinding } = this.#request
    if (isDesktopPort(choice)) return baudRateField(label, saved)
    if (choice === "serial" && connected) {
      return html`
        ${firstBinding && html`<p>首次绑定：请为接口命名，便于区分多个接口。可关闭后在连接设置中命名。</p>`}
        ${this.#nameField()}<p class="caption">仅修改当前接口名称，不中断连接。</p>`
    }
    if (this.#chooser) return this.#chooserMarkup(this.#chooser)
    const note = endpointNote(choice)
    if (note) return html`<p>${note}</p>`
    return html`
      ${endpointFields(choice).map(({ name, label: caption, placeholder }) =>
        formField(
          caption,
          name,
          textField({
            id: `endpoint-${name}`,
            name,
            placeholder,
            value: saved?.[name] ?? "",
            inputmode: name.toLowerCase().endsWith("port") && "numeric",
          }),
        ),
      )}
      ${choice === "websocket" && html`<p class="caption">填写网关提供的 MAVLink WebSocket 地址；TCP/UDP 地址不能直接填在这里。</p>`}`
  }

  #chooserMarkup({ ports, hint, busy, failed }: PortChooser): Markup {
    if (failed) return html`<p>${hint}</p>`
    const choices = [
      { value: "", label: "请选择串口" },
      ...ports.map(({ id, label }) => ({ value: id, label })),
    ]
    return html`
      ${formField("设备端口", "path", selectField(choices, { id: "endpoint-path", name: "path", value: this.#path }))}
      <div class="actions">
        ${button("重新选择端口 ↗", { "data-serial": "bind", disabled: busy })}
        ${button("识别 MAVLink 端口 ↗", { "data-serial": "identify", disabled: busy })}
        ${button("刷新端口列表 ↗", { "data-serial": "list", disabled: busy })}
      </div>
      ${this.#nameField()}
      <p class="caption" role="status">${hint}</p>`
  }

  #nameField(): Markup {
    const names = this.#ports.serial.savedSerialNames()
    return html`
      ${formField(
        "接口名称",
        "interfaceName",
        textField({
          id: "endpoint-interfaceName",
          name: "interfaceName",
          value: this.#name,
          maxlength: 64,
          placeholder: "例如：Pixhawk · MAVLink",
          list: "saved-serial-names",
        }),
      )}
      <datalist id="saved-serial-names">${names.map(name => html`<option${attributes({ value: name })}>`)}</datalist>
      <p class="caption">名称保存在此浏览器，刷新后自动恢复唯一匹配的名称；相同标识的多个接口需从已保存名称中手动确认。</p>`
  }

  // ---- Ports of a browser

  async #listPorts(): Promise<void> {
    const chooser = this.#chooser
    if (!chooser) return
    chooser.busy = true
    chooser.hint = "正在读取可连接串口…"
    this.#draw()
    try {
      chooser.ports = await this.#ports.serial.serialPorts()
      this.#path = chooser.ports.find(port => port.selected)?.id ?? ""
      this.#name = this.#ports.serial.serialName()
      chooser.hint =
        chooser.ports.length > 0
          ? "选择端口后，后续连接复用当前绑定。"
          : "未发现端口。请连接设备或点击绑定新串口授权。"
    } catch (error) {
      chooser.failed = true
      chooser.hint = errorText(error, "串口列表读取失败")
    }
    chooser.busy = false
    this.#draw()
  }

  async #runSerial(action: string | undefined): Promise<void> {
    const chooser = this.#chooser
    if (!chooser) return
    if (action === "list") return this.#listPorts()
    const { serial } = this.#ports
    chooser.busy = true
    if (action === "identify") chooser.hint = "正在监听已授权端口的 MAVLink 心跳…"
    this.#draw()
    try {
      await (action === "identify" ? serial.identifySerial() : serial.bindSerial())
      await this.#listPorts()
    } catch (error) {
      chooser.busy = false
      chooser.hint = errorText(error, "操作未完成")
      this.#draw()
    }
  }

  // ---- Events

  #listen(): void {
    const { element } = this.#modal
    element.addEventListener("submit", event => {
      event.preventDefault()
      this.#save()
    })
    element.addEventListener("input", event => {
      this.#showError(undefined, "")
      const field = event.target
      if (field instanceof HTMLInputElement && field.name === "interfaceName") this.#name = field.value
    })
    element.addEventListener("change", event => {
      const field = event.target
      if (!(field instanceof HTMLSelectElement) || field.name !== "path") return
      this.#path = field.value
      this.#name = this.#chooser?.ports.find(port => port.id === field.value)?.name ?? ""
      this.#draw()
    })
    element.addEventListener("click", event => {
      const pressed = event.target instanceof Element ? event.target.closest("[data-serial]") : null
      if (pressed instanceof HTMLElement) void this.#runSerial(pressed.dataset.serial)
    })
  }

  #save(): void {
    const { choice, connectAfterSave } = this.#request
    const typed = this.#typed()
    if (this.#chooser && !this.#path) {
      this.#showError("path", "请填写或选择设备端口")
      return
    }
    const checked = checkEndpoint(choice, typed)
    if ("message" in checked) {
      this.#showError(checked.field, checked.message)
      return
    }
    if (choice === "serial") {
      try {
        if (this.#chooser) this.#ports.serial.selectSerial(this.#path)
        if (this.#name.trim()) this.#ports.serial.renameSerial(this.#name)
      } catch (error) {
        this.#showError(undefined, errorText(error, "名称未保存"))
        return
      }
    }
    const settings = { ...typed, ...checked.settings }
    this.close()
    this.#ports.onSaved(keepsSettings(choice) ? settings : undefined, connectAfterSave)
  }

  #typed(): Record<string, string> {
    const typed: Record<string, string> = {}
    for (const field of this.#fields.querySelectorAll<HTMLInputElement | HTMLSelectElement>("[name]")) {
      typed[field.name] = field.value
    }
    return typed
  }

  #showError(name: string | undefined, message: string): void {
    for (const field of this.#fields.querySelectorAll("[aria-invalid]")) field.removeAttribute("aria-invalid")
    this.#element("#endpoint-error").textContent = message
    const field = name && this.#fields.querySelector(`[name="${name}"]`)
    if (!(field instanceof HTMLElement)) return
    field.setAttribute("aria-invalid", "true")
    field.setAttribute("aria-describedby", "endpoint-error")
    field.focus()
  }

  #element(selector: string): HTMLElement {
    const element = this.#modal.element.querySelector(selector)
    if (element instanceof HTMLElement) return element
    throw new Error(`The dialog has no ${selector}`)
  }
}

export const formField = (caption: string, name: string, control: Markup): Markup =>
  html`<div class="form-field" data-field="${name}"><label for="endpoint-${name}">${caption}</label>${control}</div>`

function baudRateField(port: string, saved: LinkSettings | undefined): Markup {
  const rates = BAUD_RATES.map(rate => ({ value: rate, label: String(rate) }))
  const chosen = saved?.baudRate ?? BAUD_RATES[0]
  return html`
    <p>当前串口：${port}</p>
    ${formField("波特率", "baudRate", selectField(rates, { id: "endpoint-baudRate", name: "baudRate", value: chosen }))}`
}
