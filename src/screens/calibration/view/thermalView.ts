// The temperature calibration: the form that prepares a run, or the run itself.
import { rounded } from "../../../basics/numbers"
import { copterDocs } from "../../../basics/outsideAddresses"
import { linkText } from "../../../editing/guards"
import { parseValueText, shortestValueText } from "../../../parameters/values"
import {
  type Content,
  card,
  checkBox,
  externalLink,
  fieldRow,
  html,
  type Markup,
  notice,
  textField,
} from "../../../ui/kit"
import {
  awaitsStop,
  type ThermalCalibrationRun,
  type ThermalPhase,
  type ThermalStartRequest,
  tcalId,
} from "../thermalRun"
import type { ImuThermalParameters, RunImu, ThermalRunSnapshot } from "../thermalSnapshot"
import { actionButton, imuTitle, primaryButton, type View } from "./parts"

/** A vehicle that has never had a target answers 0, with which it would stop learning at the first chance. */
const offeredTarget = (tmax: number | undefined): number => tmax || 65
/** What a vehicle holds until it has been calibrated. */
const NO_TEMPERATURE = -300
/**
 * blockingReason picks this or the next text for an empty list of IMU parameters: this one if the
 * inventory lists sensors, the next if it is empty as well.
 */
const NO_IMU = "尚未检测到 IMU，请重新读取参数。"
const SIMULATED = "模拟飞控没有 IMU 参数，温度校准无法在此试用。"
/**
 * Indexed by the value of ENABLE: 0, 1 and 2 in this order. Any other index finds nothing, and
 * runImu then falls back to a text that it is waiting.
 */
const ENABLE_STATES = ["未启用", "温补已启用", "学习已设置 / 校准中"]

/**
 * The record demands a title for each phase, so a new phase doesn't compile without one.
 */
const PHASE_TITLES: Readonly<Record<ThermalPhase, string>> = {
  preparing: "正在准备校准参数",
  "awaiting-reboot": "等待冷却后重新上电",
  running: "正在学习，请保持静止",
  stopping: "正在终止校准",
  complete: "温度校准完成",
  stopped: "已终止温度学习",
  failed: "温度校准失败",
}

/**
 * Built once and shown both before the run and during it, as the steps from cooling to power-up
 * are still ahead once the preparation is done.
 */
const INSTRUCTIONS = html`
  <ol class="instructions">
    <li>先完成加速度计六面校准，然后选择需要温度校准的 IMU。</li>
    <li>准备参数后断电冷却至低于预计使用的最低温度，再移至温暖环境重新上电。</li>
    <li>重新上电后全程静止，无须保持水平。实际温升至少 10°C，建议覆盖 25°C 以上。</li>
    <li>达到目标温度后飞控自动保存；温升停滞 10 分钟也可能提前保存完成。以各 IMU 的 ENABLE 回报为准。</li>
  </ol>`

const GUIDE = html`
  <div class="stack">
    <p>建议插入 microSD 卡并设置 LOG_DISARMED=1，记录过程供离线检查。有加热器的飞控可按需调整 BRD_HEAT_TARG；完成后恢复原加热目标和日志设置。Cube 的第三个 IMU 可能需要比前两个低约 10°C 的目标温度。</p>
    <p>中途终止将 ENABLE 改为 1，使用飞控已保存的中间系数，不代表完成整个温度范围。直接断电后，须在下次启动前后确认 ENABLE，避免再次学习。可备份 INS_TCAL 开头的参数。</p>
    <p>${externalLink("官方温度校准文档 ↗", copterDocs("common-imutempcal"))}</p>
  </div>`

/**
 * The setup and the run ask for this fold under the same key, so the form sees one fold in both.
 */
const guideFold = ({ form }: View): Markup =>
  form.fold({ key: "thermal-guide", title: "记录与加热器提示" }, GUIDE)

/**
 * An IMU that the user hasn't touched counts as ticked. The default must be the same as in
 * imuForm, or the box would show something other than what is sent.
 */
const chosenImus = ({ thermalParameters, form }: View): ImuThermalParameters[] =>
  thermalParameters.filter(({ id }) => form.isTicked(`imu${id}`, true))

const degrees = (celsius: number | undefined, missing: string): string | number =>
  celsius === undefined ? missing : rounded(celsius, 1)

/** What the form says. */
export function thermalRequest(view: View): ThermalStartRequest {
  const { form, thermalSettings } = view
  // The second argument stands in for a field that the user hasn't touched. It must equal the
  // default under which the field is drawn: an IMU with a TMAX of 0 shows 65 and sends 65.
  const typed = (key: string, untouched?: number) => parseValueText(form.text(key, untouched))
  // Settings are sent only if the form has an entry for them, so untouched ones are not written.
  // Targets and minutes are sent in any case, with their defaults if need be; 0 minutes means no
  // timer.
  return {
    targets: new Map(chosenImus(view).map(({ id, tmax }) => [id, typed(`target${id}`, offeredTarget(tmax))])),
    minutes: typed("minutes", 0),
    settings: thermalSettings.filter(({ id }) => form.has(id)).map(({ id }) => ({ id, value: typed(id) })),
  }
}

/** Names all that is left for the user to put right: nothing remembers it afterwards. */
export function abandonQuestion({ targets, restoreSettings }: ThermalCalibrationRun): string {
  // The lines follow what the run knows: one for the ENABLE parameter of each IMU with a target,
  // then one for each setting with the value to which it should go back.
  return [
    "飞控尚未确认停止，可能仍在学习，或在下次上电时开始学习。放弃后本页不再跟踪，也不再写入。",
    "再次使用该飞控前，请在“参数表”（专家模式）中处理：",
    ...[...targets.keys()].map(
      imu => `${tcalId(imu, "ENABLE")}：若仍为 2，改为 0（关闭温补）或 1（使用已保存的系数）`,
    ),
    ...restoreSettings.map(({ id, value }) => `${id}：恢复为 ${shortestValueText(value)}`),
  ].join("\n")
}

export function thermalView(view: View): Markup {
  // A run replaces the setup entirely, so the targets can't be edited while it lasts.
  if (view.thermal) return html`${runCard(view, view.thermal)}${guideFold(view)}`
  return html`
    <div class="columns thermal-setup">
      <div class="stack">
        ${card({ title: "冷却后上电，静置升温", icon: "thermo" }, INSTRUCTIONS)}
        ${notice("重新上电后请勿触碰飞控。", { tone: "warning" })} ${guideFold(view)}
      </div>
      ${setupCard(view)}
    </div>`
}

/**
 * Gives the first obstacle in the order in which the user has to clear them: link, readiness,
 * busy, accelerometer, IMUs. An empty text means that nothing is in the way, and setupCard enables
 * the start by that alone.
 */
function blockingReason(view: View): string {
  if (!view.connected) return linkText(view, "请先连接飞控。")
  if (!view.ready) return view.readinessReason
  if (view.busy) return "正在准备参数，请稍候。"
  if (view.accelVerdict !== "calibrated") return "请先完成加速度计六面校准。"
  // A real vehicle names its sensors' parameters also where none was found.
  if (view.thermalParameters.length === 0) return view.overview.inventory.length > 0 ? NO_IMU : SIMULATED
  return chosenImus(view).length === 0 ? "请至少选择一个 IMU。" : ""
}

function setupCard(view: View): Markup {
  const { form, thermalParameters, thermalSettings, unable } = view
  const reason = blockingReason(view)
  // LOG_DISARMED is a switch and gets its two values in the label; the other settings are
  // temperatures and get the unit.
  const settings = thermalSettings.map(({ id, value }) =>
    id === "LOG_DISARMED"
      ? numberRow(view, { label: `${id} · 0 关闭 / 1 开启`, for: id }, value)
      : numberRow(view, { label: id, for: id }, value, "°C"),
  )
  // The two buttons are blocked by different things. An uncalibrated accelerometer stops the
  // preparation but not the reading, which may be what clears the obstacle.
  const foot = html`
    ${primaryButton("准备温度校准", "thermal-start", reason !== "")}
    ${actionButton("重新读取", "sensor-refresh", { disabled: unable })}`
  return card(
    { title: "校准配置", icon: "sliders", foot },
    html`
      <div class="stack">
        ${thermalParameters.map(imu => imuForm(view, imu))}
        ${settings.length > 0 && form.fold({ key: "thermal-settings", title: "日志与加热器设置" }, settings)}
        <div>
          ${numberRow(view, { label: "地面站定时终止（可选）", for: "minutes" }, 0)}
          <p class="hint">分钟 · 0 关闭 / 1～180；从检测到学习开始计时，终止不计为完整成功。</p>
        </div>
        ${reason && notice(reason, { tone: "warning" })}
      </div>`,
  )
}

/**
 * The row's target is also the form's key, so the label, the input and the typed text hang
 * together by one name. The untouched value is what the field shows before the user types.
 */
const numberRow = (
  { form }: View,
  row: Parameters<typeof fieldRow>[0],
  untouched: number,
  unit = "",
): Markup => fieldRow(row, textField({ ...form.field(row.for, untouched), unit, inputmode: "decimal" }))

function imuForm(view: View, { id, tmax, accelCalTemp, gyroCalTemp }: ImuThermalParameters): Markup {
  // A temperature that was not reported or still holds the uncalibrated value only adds a hint. It
  // doesn't enter into blockingReason, so the preparation stays possible.
  const isIncomplete = [accelCalTemp, gyroCalTemp].some(each => each === undefined || each === NO_TEMPERATURE)
  const target = { label: "目标温度", code: `${tcalId(id, "TMAX")} · −70～80`, for: `target${id}` }
  return html`
    <div class="thermal-imu" data-row="imu${id}">
      ${checkBox(imuTitle(view, id), view.form.box(`imu${id}`, true))}
      <p class="hint">${tcalId(id, "ENABLE")} · 2 · 下次上电学习</p>
      <p class="hint">校准温度：ACC ${degrees(accelCalTemp, "未上报")} / GYR ${degrees(gyroCalTemp, "未上报")} °C</p>
      ${isIncomplete && html`<p class="hint">校准温度尚未完整上报，可重新读取；不影响准备参数。</p>`}
      ${numberRow(view, target, offeredTarget(tmax), "°C")}
    </div>`
}

function runCard(view: View, run: ThermalRunSnapshot): Markup {
  const mismatch = !run.identityMatches && "飞控身份尚未确认或不匹配。"
  // A lost link is told first. Without it the vehicle's identity can't be judged, and a warning of
  // a mismatch would point the wrong way.
  const trouble = linkText(view, "连接已断开，请重连查看飞控学习状态。") || mismatch
  return html`
    <section class="card stack thermal-run">
      <h3>${PHASE_TITLES[run.phase]}</h3>
      <div class="thermal-imus">${run.imus.map(imu => runImu(view, imu))}</div>
      <p>${timerText(run)}</p>
      ${trouble && notice(trouble, { tone: "warning" })} ${INSTRUCTIONS}
      ${run.report && html`<p class="thermal-report" lang="en">${run.report}</p>`}
      <div class="actions">${runButtons(view, run)}</div>
    </section>`
}

/**
 * Null and undefined have texts of their own. An unread ENABLE is looked up as −1, which has no
 * entry in the list, and so shows as waiting for the parameter.
 */
function runImu(view: View, { id, temperature, target, enable, tmin, tmax }: RunImu): Markup {
  return html`
    <div class="thermal-live" data-row="imu${id}">
      <h4>${imuTitle(view, id)}</h4>
      <p>实时温度：${temperature === null ? "等待温度遥测" : html`<b>${temperature.toFixed(1)}</b> °C`} · 目标：${target} °C</p>
      <p class="hint">${tcalId(id, "ENABLE")} = ${enable ?? "—"} · ${ENABLE_STATES[enable ?? -1] ?? "等待参数"}</p>
      <p class="hint">已保存范围：${degrees(tmin, "—")} ～ ${degrees(tmax, "—")} °C</p>
    </div>`
}

/**
 * Null seconds mean that no timer was set, which is asked before whether learning has begun. A
 * timer that was set doesn't count down until then. 125 seconds are shown as 2 minutes and 5
 * seconds.
 */
function timerText({ remainingSeconds: seconds, learningAt }: ThermalRunSnapshot): string {
  if (seconds === null) return "地面站定时终止：关闭"
  if (learningAt === null) return "定时终止将在检测到学习开始后计时"
  return `地面站定时终止剩余：${Math.floor(seconds / 60)} 分 ${seconds % 60} 秒`
}

function runButtons({ locked, unable, busy }: View, run: ThermalRunSnapshot): Content {
  // A requested stop rules out the reboot, since the reboot is what begins the learning.
  const mayStart = !unable && run.phase === "awaiting-reboot" && !run.stopRequested
  // While the run is locked there is no way back to the tools, just the reboot, the stop and, if
  // awaitsStop says so, giving up. Once unlocked, the settings can be restored if the run has
  // noted some.
  if (locked)
    return [
      primaryButton("已冷却，重启开始学习", "thermal-reboot", !mayStart),
      actionButton(run.stopRequested ? "终止请求待飞控确认" : "终止温度校准", "cancel", { disabled: busy }),
      awaitsStop(run) && actionButton("放弃本次校准", "thermal-abandon"),
    ]
  return [
    actionButton("返回校准项目", "temperature-reset"),
    run.restoreSettings.length > 0 &&
      actionButton("恢复日志与加热设置", "thermal-restore", { disabled: unable }),
  ]
}
