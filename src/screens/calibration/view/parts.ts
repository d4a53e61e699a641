// What the views of several tools are made of.
import type { GuidedActionStatus } from "../../../contracts/guidedActions"
import type { OverviewSnapshot } from "../../../contracts/pages"
import { BOARD_ORIENTATION_OPTIONS } from "../../../metadata/tables/boardRotations"
import {
  type ButtonOptions,
  button,
  type Choice,
  type Content,
  checkBox,
  html,
  type Markup,
  notice,
  type Tone,
} from "../../../ui/kit"
import { calibrationImages, type PoseName } from "../../../ui/posePicture"
import type { CalibrationSnapshot } from "../CalibrationController"
import type { CalibrationForm } from "./CalibrationForm"

/** All that a view draws from. */
export type View = CalibrationSnapshot & {
  /**
   * Holds what the user has typed, ticked and unfolded. The views read it through the same keys
   * under which they draw the fields.
   */
  readonly form: CalibrationForm
  readonly overview: Pick<OverviewSnapshot, "attitude" | "inventory">
  /** Not ready, or busy: nothing can be sent to the vehicle. */
  readonly unable: boolean
}

const ROTATION_WORDS = { Roll: "横滚", Pitch: "俯仰", Yaw: "偏航", None: "默认方向", Custom: "自定义" }

/**
 * The reduce passes the label through one replacement after another. Each pair is spread into
 * replace as pattern and substitute, and a string pattern hits its first occurrence only: "Roll
 * 180 Yaw 45" becomes "横滚 180 偏航 45".
 */
const ORIENTATION_CHOICES: readonly Choice[] = BOARD_ORIENTATION_OPTIONS.map(({ value, label }) => ({
  value,
  label: `${value} · ${Object.entries(ROTATION_WORDS).reduce((text, words) => text.replace(...words), label)}`,
}))

/** A value that is not offered must not pass for the first one that is. */
export const orientationChoices = (current: number | null): readonly Choice[] =>
  ORIENTATION_CHOICES.some(({ value }) => value === current)
    ? ORIENTATION_CHOICES
    : [{ value: current ?? "", label: `当前值 ${current ?? "—"}（未收录）` }, ...ORIENTATION_CHOICES]

/**
 * The options are spread last, so they can override the id and the data-action. The prefix is
 * added to whatever action comes in: "cancel" gets the id "calibration-cancel".
 */
export const actionButton = (label: string, action: string, options: ButtonOptions = {}): Markup =>
  button(label, { id: `calibration-${action}`, "data-action": action, ...options })

export const primaryButton = (label: string, action: string, disabled: boolean): Markup =>
  actionButton(label, action, { look: "primary", disabled })

/** The open tool waits only for the reboot. An earlier calibration says nothing of a tool that failed or is untried. */
export const isCompleted = ({ rebootRequired, completedTool, tool, error }: View): boolean =>
  rebootRequired && completedTool === tool && !error

/** After a success the next step is the reboot, not another start. */
export const startButton = (view: View, label: string, action: string, disabled: boolean): Markup =>
  actionButton(label, action, { look: isCompleted(view) ? "plain" : "primary", disabled })

/**
 * Doesn't check whether a reboot is due at all; that is left to the caller. It only decides
 * whether the reboot is the next step of the open tool, drawn as primary, or a leftover of an
 * earlier calibration, drawn plain.
 */
export const rebootButton = (view: View): Markup =>
  isCompleted(view)
    ? primaryButton("校准已完成 · 确认重启", "calibration-reboot", view.unable)
    : actionButton("先前的校准待生效 · 重启飞控", "calibration-reboot", { disabled: view.unable })

export function poseFigure(pose: PoseName, label: string, caption: string): Markup {
  return html`<figure class="pose-figure">${calibrationImages[pose](label)}<figcaption>${caption}</figcaption></figure>`
}

/**
 * The timer element stays in place without a countdown and is then empty; a countdown of 0 still
 * shows its text, as only null hides it.
 */
export function autoConfirmLine({ auto, countdown }: View): Markup {
  return html`
    <div class="auto-confirm">
      ${checkBox("自动确认", { id: "calibration-auto", checked: auto })}
      <span role="timer">${countdown !== null && `${countdown} 秒后确认当前姿态`}</span>
    </div>`
}

/**
 * "idle" has no words here, so a caller must turn it away before the lookup. A status added to the
 * type fails to compile until it gets a row.
 */
const STATUS_WORDS: Readonly<
  Record<Exclude<GuidedActionStatus, "idle">, readonly [title: string, text: string, tone: Tone]>
> = {
  requested: ["请求已发送", "等待飞控接受校准请求。", "pending"],
  running: ["校准进行中", "飞控正在采样，请等待回报。", "pending"],
  succeeded: ["飞控已确认完成", "飞控已返回成功状态。", "accent"],
  failed: ["校准失败或已取消", "请检查原始反馈，排除原因后重试。", "trouble"],
}

export function actionStatusBox({ action, form }: View): Content {
  if (!action || action.status === "idle") return undefined
  const { summary, canNext } = action
  const [title, usual, tone] = STATUS_WORDS[action.status]
  // One Chinese character is enough to show the summary itself as the message. Otherwise the
  // message comes from the table or from canNext, and the raw summary goes into a fold marked as
  // English. An empty summary gets no fold.
  const isChinese = /[\u4e00-\u9fff]/.test(summary)
  // A request for the next posture outranks the usual text of the status, because the run goes on
  // only after the user confirms.
  const text = canNext ? "按当前参考图摆放并保持静止，然后确认下一步。" : usual
  return html`
    ${notice(isChinese ? summary : text, { title, tone, attributes: { id: "calibration-status" } })}
    ${summary && !isChinese && form.fold({ key: "feedback", title: "飞控原始反馈" }, html`<p lang="en">${summary}</p>`)}`
}

/**
 * Collects the models of the accelerometers and gyros with this instance number and a positive
 * rawId. The set names a model once when both sensors share it; two different models are joined as
 * "A / B", and none gives the words for an unknown model.
 */
export function imuTitle({ overview }: View, imu: number): string {
  const chips = overview.inventory.filter(
    ({ kind, instance, rawId }) => (kind === "accel" || kind === "gyro") && instance === imu && rawId > 0,
  )
  const models = new Set(chips.flatMap(({ model }) => model ?? []))
  return `IMU ${imu} · ${[...models].join(" / ") || "型号未知"}`
}
