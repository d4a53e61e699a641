// The tools in which the user lays the vehicle down: the board's mounting, the six postures, and level.

import type { OverviewReading } from "../../../contracts/pages"
import { BOARD_ORIENTATION_OPTIONS } from "../../../metadata/tables/boardRotations"
import { ACCEL_POSTURES } from "../../../parameters/accelerometerPostures"
import { headingText } from "../../../ui/attitudeDial"
import { type Content, html, type Markup, selectField, wizardSteps } from "../../../ui/kit"
import { POSE_LABELS } from "../poses"
import {
  actionButton,
  actionStatusBox,
  autoConfirmLine,
  orientationChoices,
  poseFigure,
  primaryButton,
  startButton,
  type View,
} from "./parts"

/**
 * Id of the canvas in liveAttitude. The canvas exists only while the attitude is valid, so code
 * that looks it up must cope with its absence.
 */
export const DIAL_ID = "calibration-dial"
/**
 * Serves as the form's key and as the label's target, which must agree for the label to belong to
 * the select field.
 */
export const MANUAL_ORIENTATION = "manual-orientation"

const stage = (pictures: Content, words: Content): Markup =>
  html`<section class="card stage"><div class="stage-pictures">${pictures}</div><div class="stack stage-words">${words}</div></section>`

/**
 * Draws the identification by its status: while capturing, the step and the buttons to sample or
 * cancel; at rest, a start button; after a success, also the proposal. The manual setting is there
 * in each case.
 */
export function orientationView(view: View): Markup {
  const { orientation, unable, busy } = view
  const { status, step, pose, name } = orientation
  const restingTitle = status === "succeeded" ? "方向识别完成" : "识别飞控安装方向"
  // Cancelling is blocked by busy alone, so it stays possible when the vehicle is not ready. After
  // a success the start button turns plain, which leaves the primary look to the button that
  // writes the result.
  const buttons =
    status === "capturing"
      ? [
          primaryButton("采样并下一步", "orientation-next", unable),
          actionButton("取消识别", "cancel", { disabled: busy }),
        ]
      : actionButton(status === "failed" ? "重新识别" : "开始识别", "orientation-start", {
          look: status === "succeeded" ? "plain" : "primary",
          disabled: unable,
        })
  // The step counts from 0, so step 2 is shown as the third of 3.
  const words = html`
    <div><p class="eyebrow">两面识别 · 第三面验证</p><h3>${status === "capturing" ? `第 ${step + 1} / 3 步 · ${name}` : restingTitle}</h3></div>
    <p>按机头方向摆放整架机体：水平 → 机头朝下 → 右侧朝下。</p>
    ${autoConfirmLine(view)}
    <div class="actions">${buttons}</div>`
  return html`
    ${stage(poseFigure(pose, `${name}参考图`, `${name} · 螺旋桨一端为机头`), words)}
    ${status === "succeeded" && proposal(view)} ${manualOrientation(view)}`
}

function proposal({ orientation: { value, applied }, unable }: View): Markup {
  // A value missing from the table gives an empty label, and the number still stands. Capitals and
  // the removal of spaces turn "Roll 180" into "ROLL180".
  const label = BOARD_ORIENTATION_OPTIONS.find(option => option.value === value)?.label ?? ""
  return html`
    <section class="card proposal">
      <div>
        <p>建议安装方向 <strong>AHRS_ORIENTATION = ${value} · ${label.toUpperCase().replaceAll(" ", "")}</strong></p>
        <p class="hint">三面验证通过。${applied ? "已写入并确认。" : "写入前请核对飞控与机体的安装关系。"}</p>
      </div>
      ${primaryButton("确认写入识别结果", "orientation-apply", unable || applied)}
    </section>`
}

/**
 * The select starts from the vehicle's current value. If that value is not in the table,
 * orientationChoices puts it first, so the field can show it. Writing is also blocked while a
 * calibration is active.
 */
function manualOrientation({ form, currentOrientation, unable, active }: View): Markup {
  return form.fold(
    { key: "manual", title: "查看 / 手动设置安装方向" },
    html`
      <div class="inline-field">
        <label for="${MANUAL_ORIENTATION}">AHRS_ORIENTATION</label>
        ${selectField(orientationChoices(currentOrientation), form.field(MANUAL_ORIENTATION, currentOrientation))}
        ${actionButton("写入所选方向", "orientation-manual", { disabled: unable || active })}
      </div>`,
  )
}

export function accelerometerView(view: View): Markup {
  const { action, active, awaitingStillness, stillness } = view
  // −1 means that no posture is under way. The action may outlast the run, so its step counts only
  // while the run is active; otherwise an ended run would still show a numbered step.
  const step = active && action ? action.step : -1
  const name = action?.name ?? POSE_LABELS.level
  // The order of the postures is the order of the wizard's steps, so the step's index must refer
  // to this same list.
  const labels = ACCEL_POSTURES.map(pose => POSE_LABELS[pose])
  const words = html`
    <div><p class="eyebrow">六面校准</p><h3>${step >= 0 ? `第 ${step + 1} / 6 步 · ${name}` : "加速度计校准"}</h3></div>
    ${wizardSteps(labels, step)}
    <p>每个姿态保持静止，按飞控请求确认下一步，完成结果以飞控回报为准。</p>
    ${autoConfirmLine(view)}
    <div class="actions">${accelerometerButtons(view)}</div>
    <p class="stillness" role="status" data-stillness="${stillness.state}">${awaitingStillness && stillness.message}</p>`
  const pictures = [poseFigure(action?.pose ?? "level", `${name}参考图`, name), liveAttitude(view)]
  // While stillness is awaited, the line in the stage reports on it, and the status box is left
  // out so that there aren't two messages at once.
  return html`${stage(pictures, words)}${!awaitingStillness && actionStatusBox(view)}`
}

function accelerometerButtons(view: View): Content {
  const { awaitingStillness, active, action, unable, busy } = view
  // Asked before active, because the wait comes ahead of the run. The first button is disabled for
  // good here and merely tells what will happen; cancelling is the one thing left to do.
  if (awaitingStillness)
    return [primaryButton("检测静止后自动开始", "accel-start", true), actionButton("取消检测", "cancel")]
  if (!active) return startButton(view, "开始六面校准", "accel-start", unable)
  const label = action?.canNext ? "下一步 · 已摆放并静止" : "等待飞控姿态请求"
  // Confirming needs the vehicle's request for a next posture. A missing action counts as no
  // request, and the button stays disabled.
  return [
    primaryButton(label, "accel-next", unable || !action?.canNext),
    actionButton("终止校准", "cancel", { disabled: busy }),
  ]
}

function liveAttitude({ overview }: View): Markup {
  const { roll, pitch, yaw } = overview.attitude
  // The dial needs all three angles, so a single stale one removes the canvas. The lines below go
  // on and mark just the angle concerned.
  const isKnown = [roll, pitch, yaw].every(({ state }) => state === "valid")
  // Only a valid number is put into the heading's own notation; otherwise the reading's text
  // stands as it came.
  const heading =
    typeof yaw.value === "number" && yaw.state === "valid" ? { ...yaw, text: headingText(yaw.value) } : yaw
  const line = (name: string, { text, state }: OverviewReading) =>
    html`<p>${name}：${text} °${state !== "valid" && " · 数据未就绪或已过期"}</p>`
  return html`
    <div class="live-attitude">
      ${isKnown && html`<canvas id="${DIAL_ID}" data-island role="img" aria-label="实时姿态仪"></canvas>`}
      <div><h4>实时姿态</h4>${line("横滚", roll)}${line("俯仰", pitch)}${line("航向", heading)}</div>
    </div>`
}

/**
 * The start is also blocked while a calibration is active, which unable alone doesn't cover.
 */
export function levelView(view: View): Markup {
  const words = html`
    <h3>放平机体，保持静止</h3>
    <p>先完成加速度计校准，再把机体放在水平、稳定的表面。确认后飞控将采样并保存水平修正。</p>
    <div class="actions">${startButton(view, "校准水平", "level-start", view.unable || view.active)}</div>`
  return html`${stage(poseFigure("level", "水平参考图", POSE_LABELS.level), words)}${actionStatusBox(view)}`
}
