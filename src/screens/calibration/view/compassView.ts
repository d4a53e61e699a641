// The compass tool: first the calibration itself, then the settings around it.
import { MAG_CAL_SUCCESS } from "../../../runtime/calibration/compassTexts"
import {
  type Content,
  card,
  checkBox,
  fieldRow,
  fieldRows,
  html,
  type Markup,
  progress,
  selectField,
  switchBox,
  textField,
} from "../../../ui/kit"
import { AUTOMATIC_ON, type CompassProgress } from "../CompassTool"
import type { CompassDevice } from "../compasses"
import {
  actionButton,
  actionStatusBox,
  orientationChoices,
  poseFigure,
  startButton,
  type View,
} from "./parts"

/**
 * Cards are drawn from the view, and what the user has entered is laid over the vehicle's values
 * through the form. One flag, isHeld, blocks saving and the other changes while the vehicle is
 * unable, a calibration is active or the screen is locked. The calibration card decides for
 * itself, because its stop button has to work during a calibration. Keys given to the form here
 * are the ones the save actions read back, so both sides must change together.
 */
const TURNS = [
  ["compass", "横滚 · X 轴"],
  ["compassPitch", "俯仰 · Y 轴"],
  ["compassYaw", "偏航 · Z 轴"],
] as const

const MODES = [
  { value: "auto", label: "飞控自动检测" },
  { value: "manual", label: "手动设置" },
]

/**
 * The user's choice goes before the vehicle's setting. Drawing and saving both ask this function,
 * so the mode saved is the one shown, and any text other than "auto" counts as manual.
 */
export const orientationMode = ({ form, compass }: View): "auto" | "manual" =>
  form.text("orientation-mode", compass.auto ? "auto" : "manual") === "auto" ? "auto" : "manual"

export function compassView(view: View): Markup {
  const isHeld = view.unable || view.active || view.locked
  return html`
    ${calibrationCard(view)} ${actionStatusBox(view)}
    <div class="columns">${enableCard(view, isHeld)}${orientationCard(view, isHeld)}</div>
    ${automaticCard(view, isHeld)} ${largeVehicleFold(view, isHeld)}`
}

function calibrationCard(view: View): Markup {
  const { compass, active, unable, busy } = view
  // Besides the main switch, at least one detected compass must be in use.
  const canStart = !unable && compass.enabled && compass.devices.some(device => device.enabled)
  // Between the start and the first progress report there are no bars, so a placeholder without a
  // percentage stands in.
  const waiting = active && compass.progress.length === 0
  return html`
    <section class="card stage compass-stage">
      <div class="stage-pictures">${TURNS.map(([pose, caption]) => poseFigure(pose, `${caption}旋转示意`, caption))}</div>
      <div class="stack stage-words">
        <h3>旋转机体，采集各个方向</h3>
        <p>远离磁铁和大块金属。参照三个旋转轴示意，缓慢旋转并覆盖各个方向；进度来自飞控。</p>
        <div class="actions">${
          active
            ? actionButton("终止罗盘校准", "cancel", { disabled: busy })
            : startButton(view, "开始罗盘校准", "compass-start", !canStart)
        }</div>
        ${compass.progress.map(compassBar)} ${waiting && bar("等待罗盘进度", undefined, "等待飞控")}
      </div>
    </section>`
}

function compassBar({ slot, status, percent }: CompassProgress): Markup {
  // Statuses above success count as failures, and those below it as still under way, which adds
  // nothing to the label.
  const end = status === MAG_CAL_SUCCESS ? " · 已完成" : status > MAG_CAL_SUCCESS ? " · 失败" : ""
  // Only the text is rounded: at 42.6 the bar gets 42.6 and the text reads 43%.
  return bar(`罗盘 ${slot}${end}`, percent, `${Math.round(percent)}%`)
}

const bar = (label: string, percent: number | undefined, text: string): Markup =>
  html`<div class="compass-bar"><span>${label}</span>${progress(percent, { label, text })}</div>`

function enableCard(view: View, isHeld: boolean): Markup {
  const { compass, form, busy, active } = view
  // Named beside the main switch when the vehicle has no single enabling parameter; compasses
  // without a switch of their own are left out.
  const useIds = compass.devices.filter(device => device.canEnable).map(device => device.useId)
  const line = (box: Markup, text: string, code: string) =>
    html`<div class="compass-line">${box}<span class="hint">${text}</span><code>${code}</code></div>`
  // Boxes are held less strictly than the save button: they can be ticked while the screen is
  // locked, but not saved. A device id of 0 is shown as not reported.
  const devices = compass.devices.map(device =>
    line(
      checkBox(`罗盘 ${device.slot}`, {
        ...form.box(`compass-${device.slot}`, device.enabled),
        disabled: !device.canEnable || busy || active,
      }),
      `${compassModel(view, device)} · 设备 ID ${device.deviceId || "未上报"}`,
      device.useId ?? "无可用启用参数",
    ),
  )
  // The key shares the "compass-" prefix with the boxes of the slots, so saving forgets them all
  // in one go.
  const all = checkBox("启用罗盘", {
    ...form.box("compass-enabled", compass.enabled),
    disabled: busy || active,
  })
  const foot = html`<div class="actions">${actionButton("保存启用设置", "compass-enable-save", { disabled: isHeld })}</div>`
  return card(
    { title: "使用的罗盘", icon: "compass", foot },
    line(all, "", compass.enableParameter ?? (useIds.join(" / ") || "暂无可用参数")),
    devices.length > 0 ? devices : html`<p class="hint">尚未检测到罗盘，启用后请重启飞控。</p>`,
  )
}

function compassModel({ overview }: View, { deviceId }: CompassDevice): string {
  // Both kind and raw id must match, so a sensor of another kind with the same number isn't taken
  // for the compass.
  const chip = overview.inventory.find(({ kind, rawId }) => kind === "compass" && rawId === deviceId)
  // A reported model goes first. Without one, a compass on DroneCAN is at least named by its bus.
  return chip?.model ?? (chip?.bus === "DroneCAN" ? "DroneCAN · 型号未上报" : "型号未知")
}

function orientationCard(view: View, isHeld: boolean): Markup {
  const { compass, form } = view
  const title = "罗盘相对飞控的朝向"
  const mode = orientationMode(view)
  // Each list is keyed by its parameter id, which the save action uses as the name to write. The
  // lists are built in either mode but shown only in manual.
  const lists = compass.orientations.map(
    ({ id, slot, value }) =>
      html`<div class="inline-field" data-row="${id}"><label for="${id}">罗盘 ${slot} · ${id}</label>${selectField(orientationChoices(value), form.field(id, value))}</div>`,
  )
  const foot = html`<div class="actions">${actionButton("保存朝向设置", "compass-save", { disabled: isHeld })}</div>`
  return card(
    { title, icon: "gyro", foot },
    html`
      <div class="stack">
        ${selectField(MODES, { ...form.field("orientation-mode", mode), "aria-label": title })}
        ${mode === "manual" ? lists : html`<p class="hint">使用飞控提供的自动方向检测；不修改手动朝向参数。</p>`}
      </div>`,
  )
}

function automaticCard({ compass }: View, isHeld: boolean): Markup {
  const row = (label: string, id: keyof typeof AUTOMATIC_ON, action: string, value: number | null) => {
    // A mode that is neither 0 nor the one this switch sets is shown by its number, so that the
    // user sees it isn't the usual one.
    const set = value === AUTOMATIC_ON[id] ? "开启" : `当前模式 ${value}`
    const state = value === null ? "固件未提供参数" : value === 0 ? "关闭" : set
    // These switches act at once through data-action and have no form entry, so each redraw shows
    // the vehicle's value. Any mode but 0 appears ticked; null appears unticked and is disabled
    // below.
    const own = { id, "data-action": action, "aria-label": label, checked: Boolean(value) }
    return fieldRow(
      { label, code: id, for: id },
      switchBox(state, { ...own, disabled: isHeld || value === null }),
    )
  }
  const foot =
    "自动学习偏移使用飞行学习模式；需要 GPS 定位，学习期间不要使用定点、自动航线等位置控制模式。完成后飞控自动关闭学习。"
  return card(
    { title: "自动设置", icon: "sliders", foot },
    fieldRows(
      row("自动磁偏角", "COMPASS_AUTODEC", "compass-autodec", compass.autoDeclination),
      row("自动学习偏移", "COMPASS_LEARN", "compass-learn", compass.learn),
    ),
  )
}

/**
 * Heading and confirmation can be filled in before there is a GPS fix, as only the button waits
 * for largeGpsReady. Both start out empty rather than with a vehicle value, and the form remembers
 * under the key "large" whether the card is open.
 */
function largeVehicleFold({ form, compass: { largeGpsReady } }: View, disabled: boolean): Content {
  return form.fold(
    { key: "large", title: "大机体校准" },
    html`
      <div class="stack">
        <p>适用于无法翻转的机体。需要 3D GPS 定位及正确的罗盘安装方向；输入相对真北的实际航向，不能直接使用未校准罗盘读数或磁北航向。</p>
        <div class="inline-field">
          <label for="large-heading">机头真北航向（°）</label>
          ${textField({ ...form.field("large-heading"), inputmode: "decimal", placeholder: "0 ～ 359.999", disabled })}
        </div>
        ${checkBox("已确认机体放平，罗盘安装方向正确", { ...form.box("large-confirm", false), disabled })}
        <div class="actions">
          ${actionButton("执行大机体校准", "compass-large-start", { look: "accent", disabled: disabled || !largeGpsReady })}
          <span class="hint">${largeGpsReady ? "GPS 3D 定位可用" : "等待有效的 GPS 3D 定位"}</span>
        </div>
      </div>`,
  )
}
