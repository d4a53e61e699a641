// The firmware screen as markup: the board at the top, the firmware at the left, the way to write it at the right.
import { FIRMWARE_SERVER_ORIGIN } from "../../basics/outsideAddresses"
import {
  button,
  type Choice,
  type Content,
  card,
  checkBox,
  chip,
  externalLink,
  fieldRow,
  fileChooser,
  html,
  icon,
  type Markup,
  notice,
  pageHead,
  progress,
  selectField,
  textField,
} from "../../ui/kit"
import { type BoardTarget, vehicleTypeOf } from "../builds/filterFirmwareBuilds"
import type { PortChoice } from "../FirmwareFiles"
import type { FirmwareCommand, FirmwareSnapshot } from "../update/firmwareState"

/**
 * `PortPicker` fits this by its shape, so the page is given the pickers themselves but sees just
 * these two values.
 */
export type PortList = { readonly ports: readonly PortChoice[]; readonly chosen: string }

/**
 * What one drawing needs: the controller's snapshot and the screen's own state. The functions
 * below read parts of it and keep nothing from one drawing to the next.
 */
export type FirmwareView = FirmwareSnapshot & {
  readonly targets: readonly BoardTarget[]
  /**
   * On the desktop the buttons that ask for access to a port are left out.
   */
  readonly desktop: boolean
  /** The controller is busy, or an action of the screen has not ended. */
  readonly locked: boolean
  readonly failure: string
  /** The address of the chosen build; empty when there is none that suggests itself. */
  readonly build: string
  readonly eraseConfirmed: boolean
  readonly serial: PortList
  readonly dfu: PortList
}

const VEHICLES: readonly Choice[] = [
  { value: "Copter", label: "Copter · 多旋翼" },
  { value: "Heli", label: "Copter · 直升机" },
  { value: "Plane", label: "Plane · 固定翼 / VTOL" },
  { value: "Rover", label: "Rover · 车 / 船" },
]
/**
 * `folder` is the last part of the link to the firmware server, where the dev channel lies under
 * `latest/`. For "all" it is empty, so the link ends at the folder of the vehicle type.
 */
const CHANNELS = [
  { value: "all", label: "全部版本", folder: "" },
  { value: "stable", label: "Stable · 稳定版", folder: "stable/" },
  { value: "beta", label: "Beta · 测试版", folder: "beta/" },
  { value: "dev", label: "Dev · 开发版", folder: "latest/" },
]
/**
 * The keys are the modes of the snapshot and also the values of the choice field, which lists them
 * in this order. `flashCard` takes its texts, its panel and the mode's own condition from the
 * entry. The panels can be named before their place in the text because function declarations are
 * hoisted.
 */
const MODES = {
  usb: {
    label: "USB · 固件升级",
    policy: "使用 APJ 升级固件区域并校验，保留 Bootloader。同载具升级通常保留参数；跨载具需重新配置。",
    start: "开始 USB 刷写",
    panel: usbPanel,
    // The bootloader does the writing here, so the connection to the running firmware must be
    // released first.
    isReady: (view: FirmwareView) => !view.connected,
  },
  sd: {
    label: "MAVFTP · SD 卡升级",
    policy: "经 MAVFTP 上传并回读校验，通过 Bootloader 从 SD 卡升级。原有 ardupilot.abin 将被替换。",
    start: "上传并启动 SD 升级",
    panel: sdPanel,
    // MAVFTP is served by the running firmware, so this mode needs the connection that the other
    // two must not have.
    isReady: (view: FirmwareView) => view.connected && view.sdReady,
  },
  dfu: {
    label: "DFU · 完整刷写",
    policy: "完整擦除并写入含 Bootloader 的 HEX；当前配置无法撤销恢复。",
    start: "开始 DFU 刷写",
    panel: dfuPanel,
    // The consent is checked together with the port, because this way of writing erases the whole
    // configuration.
    isReady: (view: FirmwareView) => !view.connected && view.eraseConfirmed && view.dfu.chosen !== "",
  },
}

export const firmwarePage = (view: FirmwareView): Markup => html`
  ${pageHead("固件升级与刷写", "FIRMWARE", "", html`${chip(linkText(view), view.connected ? "accent" : "plain")}${commands(view)}`)}
  <div class="firmware stack">
    ${boardLine(view)}
    <div class="columns">${firmwareCard(view)}${flashCard(view)}</div>
  </div>`

// ---- The board

function linkText({ connected, usb, current }: FirmwareView): string {
  if (connected) return usb ? "USB 连接" : "非 USB 连接 · 仅支持 SD 卡升级"
  return current ? "当前未连接 · 保留上次读取的型号供参考" : "离线固件选择"
}

const commands = (view: FirmwareView) => html`
  <div class="actions">
    ${commandButton(view, "reboot", "重启飞控")}
    ${commandButton(view, "bootloader", "进入 Bootloader")}
    ${commandButton(view, "dfu", "进入 DFU")}
    ${commandButton(view, "reset", "恢复出厂配置")}
  </div>`

/**
 * These commands go to the running firmware, so they need a connection, and the two that lead to a
 * bootloader need it to be over USB. The screen's click handler finds the button by
 * `data-command`. There is no id, since the bootloader button can stand on the page twice: at the
 * top and in the USB panel.
 */
function commandButton(
  { locked, connected, blocked, usb }: FirmwareView,
  kind: FirmwareCommand,
  label: string,
): Markup {
  const needsUsb = kind === "bootloader" || kind === "dfu"
  return button(label, {
    "data-command": kind,
    disabled: locked || !connected || blocked !== "" || (needsUsb && !usb),
  })
}

function boardLine({ current, update, updateError, locked, connected }: FirmwareView): Markup {
  // `current` outlives the connection, so these facts may belong to the board that was read last.
  // An empty vehicle is filtered out below, together with its separator.
  const facts = current
    ? [
        current.name || "型号未识别",
        `Board ID ${current.boardId}`,
        current.vehicle,
        current.version || "版本未知",
      ]
    : ["未连接飞控，可手动选择型号与固件"]
  return html`
    <section class="card fw-board" aria-label="当前飞控">
      ${icon("chip")}
      <p id="fw-current">${facts.filter(Boolean).join(" · ")}</p>
      <p id="fw-update" role="status">${update ? chip(`发现新固件 ${update.version}`, "accent") : updateError}</p>
      ${button("检查更新", { id: "fw-check", icon: "reload", disabled: locked || !connected })}
    </section>`
}

// ---- The firmware

function firmwareCard(view: FirmwareView): Markup {
  const { target, vehicle, channel, locked: disabled } = view
  const folder = `${vehicleTypeOf(vehicle)}/${CHANNELS.find(({ value }) => value === channel)?.folder}`
  const placeholder = "输入型号搜索，如 MatekH743、Pixhawk6X"
  return card(
    {
      title: "1 · 选择固件",
      icon: "download",
      aside: externalLink("官方固件目录 ↗", `${FIRMWARE_SERVER_ORIGIN}/${folder}`),
      foot: localFiles(view),
    },
    html`<div class="fw-fields">
      ${field("飞控型号", "fw-target", textField({ id: "fw-target", value: target?.name ?? "", list: "fw-targets", placeholder, disabled }))}
      ${field("载具", "fw-vehicle", selectField(VEHICLES, { id: "fw-vehicle", value: vehicle, disabled }))}
      ${field("发布通道", "fw-channel", selectField(CHANNELS, { id: "fw-channel", value: channel, disabled }))}
      ${buildChoice(view)}
    </div>`,
    html`<div class="fw-file">${loadedBox(view)}<p class="hint">APJ 升级 / 含 Bootloader 的 HEX 完整刷写</p></div>`,
    html`<datalist id="fw-targets">${view.targets.map(({ name, boardId }) => html`<option value="${name}">Board ID ${boardId}</option>`)}</datalist>`,
  )
}

/**
 * `id` must be the same as the one given to the control: it ties the label to it, and the screen's
 * handlers listen for that id.
 */
const field = (label: string, id: string, control: Content) => fieldRow({ label, for: id }, control)

function buildChoice({
  builds,
  build,
  target,
  listed,
  listBusy,
  listError,
  loaded,
  locked,
}: FirmwareView): Markup {
  const choices = builds.map(({ url, platform, versionStr, releaseType }) => ({
    value: url,
    label: `${platform} · ${versionStr} · ${releaseType}`,
  }))
  // A row with an empty value explains why no build is chosen. The unread list is asked about
  // first, or it could be reported as having no builds. In the last case there are builds but no
  // suggestion: three of them make four rows, with the explanation on top.
  if (!listed) choices.push({ value: "", label: "尚未读取固件列表" })
  else if (choices.length === 0) choices.push({ value: "", label: "此型号/载具/通道暂无构建" })
  else if (!build) choices.unshift({ value: "", label: "仅有开发版，请选择" })
  // While the list is being read an earlier error stays hidden. After that an error goes before
  // the hint to choose a target.
  const status = listBusy ? "正在读取官方固件列表…" : listError || (target ? "" : "先选择准确的飞控型号。")
  return html`
    ${field("可用固件", "fw-build", selectField(choices, { id: "fw-build", value: build, disabled: locked }))}
    <div class="fw-line">
      <p id="fw-list-status" class="hint ${listError && !listBusy ? "fw-error" : ""}" role="status">${status}</p>
      ${button("刷新列表", { id: "fw-list", icon: "reload", disabled: locked || listBusy || !target })}
      ${button("下载所选固件", { id: "fw-download", icon: "download", look: loaded ? "plain" : "primary", disabled: locked || !build })}
    </div>`
}

function loadedBox({ loaded }: FirmwareView): Markup {
  if (!loaded) return html`<div id="fw-loaded" class="fw-box fw-nothing">尚未载入固件</div>`
  const { name, kind, size, boardId, signed, source = "本地文件" } = loaded
  // Missing and false values are filtered out below, so an unsigned HEX file of 1572864 bytes
  // without a board ID shows as "HEX · 1536.0 KiB".
  const facts = [
    kind.toUpperCase(),
    `${(size / 1024).toFixed(1)} KiB`,
    boardId && `Board ID ${boardId}`,
    signed && "已签名固件",
  ]
  return html`
    <div id="fw-loaded" class="fw-box">
      <strong>${name}</strong>
      <p>${facts.filter(Boolean).join(" · ")}</p>
      <p class="hint">来源：${source}</p>
    </div>`
}

/**
 * Choosing a file here can also change the mode, which the screen derives from the file's name.
 */
function localFiles({ cache, locked: disabled }: FirmwareView): Markup {
  return html`
    <div class="fw-line">
      ${fileChooser("导入本地固件", { id: "fw-file", accept: ".apj,.hex", icon: "folder", disabled })}
      ${button("清理固件缓存", { id: "fw-clear", icon: "trash", disabled })}
      <p id="fw-cache">${cache.count > 0 && `${cache.count} 个缓存 · ${(cache.bytes / 2 ** 20).toFixed(1)} MiB`}</p>
    </div>`
}

// ---- The way to write it

function flashCard(view: FirmwareView): Markup {
  const { mode, connected, usb, locked, loaded, blocked, identity } = view
  const { policy, start, panel, isReady } = MODES[mode]
  // Over a link other than USB the two other modes stay visible but can't be picked. This doesn't
  // change a mode that is already set.
  const modes = Object.entries(MODES).map(([value, { label }]) => ({
    value,
    label,
    disabled: connected && !usb && value !== "sd",
  }))
  // The conditions shared by the modes come first, then the mode's own. With DFU, a loaded file is
  // not enough as long as the consent is unticked.
  const disabled = locked || !loaded || blocked !== "" || !isReady(view)
  const bootloader =
    identity &&
    `Bootloader ID ${identity.boardId} · Rev ${identity.bootloaderRevision} · ${(identity.flashSize / 1024).toFixed(0)} KiB`
  return card(
    {
      title: "2 · 升级方式",
      icon: "upload",
      aside: bootloader,
      foot: html`<div class="actions">${button(start, { id: "fw-flash", icon: "upload", look: loaded ? "primary" : "plain", disabled })}</div>`,
    },
    html`<div class="fw-fields">
      ${field("升级方式", "fw-mode", selectField(modes, { id: "fw-mode", value: mode, disabled: locked }))}
      <p class="fw-policy hint">${policy}</p>
      ${panel(view)}
    </div>`,
    html`<div class="fw-outcome stack">${progressLine(view)}${feedback(view)}</div>`,
  )
}

function portSelect(id: string, none: string, { ports, chosen }: PortList, disabled: boolean): Markup {
  // The first row has an empty value, so picking it takes a choice back. `PortPicker` sets the
  // same empty string when the chosen port disappears, which brings the field back to this row.
  const choices = [{ value: "", label: none }, ...ports.map(port => ({ value: port.id, label: port.label }))]
  return selectField(choices, { id, value: chosen, disabled })
}

/**
 * The USB and DFU panels share the id `fw-ports`. That works because one panel is drawn at a time
 * and the screen refreshes the list that belongs to the mode. The grant buttons have ids of their
 * own, since they ask for different kinds of device.
 */
function portButtons({ desktop, locked: disabled }: FirmwareView, id: string, grant: string): Markup {
  return html`${button("刷新端口", { id: "fw-ports", icon: "reload", disabled })}${!desktop && button(grant, { id, disabled })}`
}

/**
 * While a vehicle is connected this mode can't start, so the panel itself offers the command that
 * releases the connection.
 */
function usbPanel(view: FirmwareView): Markup {
  return html`
    ${field("Bootloader USB 串口", "fw-port", portSelect("fw-port", "选择 USB 串口", view.serial, view.locked))}
    <div class="fw-line">
      ${view.connected && commandButton(view, "bootloader", "进入 Bootloader 并释放连接")}
      ${portButtons(view, "fw-grant-port", "授权 USB 串口")}
    </div>`
}

function sdPanel({ sdStatus, sdReady, locked }: FirmwareView): Markup {
  return html`
    ${notice(sdStatus, { tone: sdReady ? "accent" : "plain", attributes: { id: "fw-sd-status" } })}
    <div class="fw-line">${button("检测此固件的 SD 升级支持", { id: "fw-probe", icon: "search", disabled: locked })}</div>`
}

/**
 * The box is drawn from `eraseConfirmed` and not from its own last state, so it appears unticked
 * as soon as the selection differs from the one agreed to.
 */
function dfuPanel(view: FirmwareView): Markup {
  const consent = "我确认完整刷写会清除当前全部配置且无法撤销，刷写期间保持 USB 连接与供电，不关闭程序。"
  return html`
    ${field("DFU 端口", "fw-dfu", portSelect("fw-dfu", "选择 DFU 端口", view.dfu, view.locked))}
    <div class="fw-line">${portButtons(view, "fw-grant-dfu", "授权 DFU 设备")}</div>
    <div class="fw-consent">${checkBox(consent, { id: "fw-erase", checked: view.eraseConfirmed, disabled: view.locked })}</div>`
}

/**
 * A known ratio sets the bar: 0.756 gives 75.6, with 75% in the text. The text is rounded down so
 * that 99.9% doesn't read as finished. Without a ratio the bar has no end while the controller is
 * busy, and stands at 0 when it is not.
 */
function progressLine({ progress: reached, busy }: FirmwareView): Content {
  const label = reached?.label ?? busy
  if (!label) return undefined
  // A bar without an end would go on moving after a failure.
  const ratio = reached?.ratio ?? (busy ? undefined : 0)
  const percent = ratio === undefined ? undefined : ratio * 100
  return progress(percent, {
    label,
    text: reached?.ratio === undefined ? label : `${label} ${Math.floor(reached.ratio * 100)}%`,
  })
}

/**
 * One message is shown at a time: the failure of a screen action, then the controller's error,
 * then a result, then the reason for being blocked. A result therefore can't cover an error, and
 * the reason for a block appears when there is nothing else to say.
 */
function feedback({ failure, error, notice: result, blocked }: FirmwareView): Markup {
  const trouble = failure || error
  const text = trouble || result || blocked
  const tone = trouble ? "trouble" : result ? "accent" : "plain"
  return html`<div id="fw-feedback" class="${trouble && "fw-error"}" aria-live="polite">${text && notice(text, { tone })}</div>`
}
