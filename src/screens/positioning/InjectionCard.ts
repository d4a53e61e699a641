// The card in which the user chooses a source of corrections, starts it, and sees how it goes.
import {
  button,
  card,
  checkBox,
  chip,
  type EventElement,
  fieldRow,
  fieldRows,
  fileChooser,
  html,
  type Markup,
  textField,
} from "../../ui/kit"
import { Entries } from "./Entries"
import type { CorrectionSourceConfig, PositioningAdapter, SerialPortChoice } from "./PositioningAdapter"
import type { PositioningSnapshot } from "./PositioningController"
import type { InjectionStatus } from "./RtcmInjection"

/**
 * Compared with the age of the last sending, in a running injection only.
 */
const OVERDUE_MS = 10_000
/** So long the user is told of frames that were left out. */
const LEFT_OUT_SHOWN_MS = 10_000
const PASSWORD_ID = "source-password"

/**
 * `#config` and `#sourceRows` compare these values literally, and both treat whatever is neither
 * "serial" nor "websocket" as NTRIP.
 */
const SOURCES = [
  { value: "serial", label: "串口基站（RTCM3）" },
  { value: "ntrip", label: "NTRIP（桌面端 TCP）" },
  { value: "websocket", label: "RTCM WebSocket 网桥" },
]

/**
 * `baud` and `port` need numeric presets, because `#config` reads both as numbers whichever source
 * is chosen. The position may start empty, as it is read only while GGA is switched on.
 */
const PRESETS = {
  kind: "serial",
  path: "",
  baud: "115200",
  host: "",
  port: "2101",
  mount: "",
  user: "",
  latitude: "",
  longitude: "",
  altitude: "",
  url: "",
}

/**
 * Holds what the user enters between drawings: `hear` takes it from the controls, `draw` puts it
 * back, and `start` turns it into one config for the adapter. The state of the run itself comes in
 * with each snapshot and is not kept here.
 */
export class InjectionCard {
  readonly #adapter: PositioningAdapter
  readonly #entries = new Entries("source", PRESETS)
  #ports: readonly SerialPortChoice[] = [{ id: "", label: "请选择基站串口" }]
  #sendsGga = false
  /** Never part of the markup. */
  #password = ""

  constructor(adapter: PositioningAdapter) {
    this.#adapter = adapter
  }

  /**
   * The password and the check box are caught by id before the rest goes to the entries. An
   * entry's text is drawn back as its control's value, so a password kept there would end up in
   * the markup.
   */
  hear(control: EventElement): void {
    if (control.id === PASSWORD_ID) this.#password = control.value ?? ""
    else if (control.id === "source-gga") this.#sendsGga = control.checked === true
    else this.#entries.hear(control)
  }

  forgetPassword(): void {
    this.#password = ""
  }

  /** After each drawing, which has emptied the field as its markup says. */
  restorePassword(root: HTMLElement): void {
    // The field exists only while the NTRIP rows are drawn. For the other sources nothing is
    // found, and the password waits here until they are back.
    const field = root.querySelector<HTMLInputElement>(`#${PASSWORD_ID}`)
    if (field && field.value !== this.#password) field.value = this.#password
  }

  /**
   * In a browser this opens the port prompt, which the platform allows only shortly after a user
   * gesture, so call it from a click. If the request fails, the old list and choice stay.
   */
  async listPorts(): Promise<void> {
    const found = await (this.#adapter.desktop ? this.#adapter.ports() : this.#adapter.authorize())
    this.#ports = found.length > 0 ? found : [{ id: "", label: "没有可用串口" }]
    // A port that is still listed stays chosen; otherwise the first one takes its place, or the
    // empty id when none was found.
    const chosen = found.find(({ id }) => id === this.#entries.text("path")) ?? found[0]
    this.#entries.set("path", chosen?.id ?? "")
  }

  /**
   * An entry that is no number throws at once instead of rejecting the promise, since the method
   * isn't async and builds the config first.
   */
  start(): Promise<void> {
    return this.#adapter.start(this.#config())
  }

  draw({ connected, stale, injection }: PositioningSnapshot): Markup {
    // The adapter's `start` refuses in the same three cases, so the buttons are only the first of
    // two checks.
    const disabled = !connected || stale || injection.active
    const foot = html`
      ${button("开始注入", { id: "start-injection", look: "primary", icon: "play", disabled })}
      ${button("停止注入", { id: "stop-injection", icon: "stop", disabled: !injection.active })}
      ${fileChooser("一次性注入 RTCM 文件", { id: "inject-file", icon: "upload", accept: ".rtcm,.rtcm3,.bin", disabled })}`
    // A map runs in the order in which its types first came. Sorting a copy by number keeps the
    // line steady and leaves the snapshot alone.
    const types = [...injection.types].sort(([one], [other]) => one - other)
    return card(
      { title: "差分注入", icon: "radio", foot, attributes: { id: "injection" } },
      html`<div class="injection-state">
        <p>${stateLine(injection, stale)}</p>
        <p class="hint">${types.map(([type, count]) => `${type} × ${count}`).join(" · ")}</p>
      </div>`,
      this.#sourceRows(),
    )
  }

  #config(): CorrectionSourceConfig {
    const entries = this.#entries
    const kind = entries.text("kind")
    const [baud, port] = [entries.number("baud"), entries.number("port")]
    const gga = this.#sendsGga
    // Without GGA the three fields are not read at all, so empty ones count as 0 instead of
    // throwing.
    const place = (name: "latitude" | "longitude" | "altitude") => (gga ? entries.number(name) : 0)
    const position = {
      gga,
      latitude: place("latitude"),
      longitude: place("longitude"),
      altitude: place("altitude"),
    }
    if (kind === "serial") return { kind, path: entries.text("path"), baud }
    if (kind === "websocket") return { kind, url: entries.text("url") }
    const [host, mount, user] = [entries.text("host"), entries.text("mount"), entries.text("user")]
    return { kind: "ntrip", host, port, mount, user, password: this.#password, ...position }
  }

  /**
   * Only the rows of the chosen source are drawn. What was typed for another one stays in the
   * entries and shows again when the user switches back.
   */
  #sourceRows(): Markup {
    const entries = this.#entries
    const kind = entries.text("kind")
    const choice = entries.choiceRow("kind", "数据来源", SOURCES)
    if (kind === "serial") return fieldRows(choice, this.#portRow(), entries.numberRow("baud", "波特率"))
    if (kind === "websocket")
      return fieldRows(
        choice,
        entries.textRow("url", "二进制 RTCM 网桥 URL", { placeholder: "wss://host/rtcm" }),
      )
    return html`
      ${fieldRows(choice, this.#casterRows())}
      <p class="hint">TCP 使用未加密 NTRIP；仅连接可信网络服务。凭据不落盘。需要 TLS 的服务请通过安全 RTCM 网桥接入。VRS 挂载点通常需要 GGA；移动后更新位置。</p>`
  }

  #portRow(): Markup {
    const choices = this.#ports.map(({ id, label }) => ({ value: id, label }))
    const list = button(this.#adapter.desktop ? "刷新端口" : "授权基站串口", { id: "list-ports" })
    return fieldRow(
      { label: "基站端口", for: "source-path", attributes: { "data-wide": true } },
      html`${this.#entries.choice("path", choices)}${list}`,
    )
  }

  #casterRows(): readonly Markup[] {
    const entries = this.#entries
    const password = textField({ id: PASSWORD_ID, type: "password", value: "", autocomplete: "new-password" })
    const gga = checkBox("向 Caster 发送固定位置 GGA（每 10 秒）", {
      id: "source-gga",
      checked: this.#sendsGga,
    })
    return [
      entries.textRow("host", "Caster 主机"),
      entries.numberRow("port", "端口"),
      entries.textRow("mount", "挂载点"),
      entries.textRow("user", "用户名"),
      fieldRow({ label: "密码", for: PASSWORD_ID }, password),
      html`<div class="row" data-row="source-gga">${gga}</div>`,
      entries.numberRow("latitude", "GGA 纬度（°）"),
      entries.numberRow("longitude", "GGA 经度（°）"),
      entries.numberRow("altitude", "GGA 海拔高度（m）"),
    ]
  }
}

/**
 * Facts that are false or empty are filtered out, so no separator is left dangling when there is
 * no source or nothing has been sent yet.
 */
function stateLine(injection: InjectionStatus, isSilent: boolean): Markup {
  const { active, source, frames, bytes, bytesPerSecond, crcErrors, ageMs, leftOutAgeMs } = injection
  const facts = [
    source,
    `已发送 ${frames} 帧 / ${bytes} 字节`,
    `${bytesPerSecond.toFixed(0)} B/s`,
    `CRC 错误 ${crcErrors}`,
    ageMs !== undefined && `最近发送 ${(ageMs / 1000).toFixed(1)} 秒前`,
  ]
  // Before the first sending the age is undefined and counts as 0, so no overdue warning shows;
  // `progress` tells that case. An age of 10,000 ms is not overdue yet, 10,001 is.
  const isOverdue = active && (ageMs ?? 0) > OVERDUE_MS
  const isHeard = !isSilent && !injection.isUnanswered
  // If nothing was left out the age counts as infinite, and no warning shows. It also gives way
  // while the vehicle is silent or doesn't answer, since `progress` then names the graver cause.
  const isPartial = active && isHeard && (leftOutAgeMs ?? Number.POSITIVE_INFINITY) < LEFT_OUT_SHOWN_MS
  return html`${active ? progress(injection, isSilent) : chip("已停止")} · ${facts.filter(Boolean).join(" · ")}
    ${isOverdue && html` · ${chip("差分数据已超时", "warning")}`}
    ${isPartial && html` · ${chip("链路太慢，只送出部分差分。请降低基站的输出频率", "warning")}`}`
}

/**
 * The order is the priority: silence hides a missing answer, and both hide whether frames have
 * come. The last case goes by the types counted so far, not by how recent they are.
 */
function progress({ types, isUnanswered }: InjectionStatus, isSilent: boolean): Markup {
  if (isSilent) return chip("等待飞控恢复通信", "warning")
  if (isUnanswered) return chip("飞控没有应答，已暂停注入。请检查上行链路", "warning")
  return types.size > 0 ? chip("正在接收并注入", "accent") : chip("尚未收到 RTCM3 差分帧", "warning")
}
