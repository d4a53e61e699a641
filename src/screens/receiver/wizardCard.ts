// The open wizard: what to do now, how far the hold has come, and at last what would be written.
import {
  button,
  type Content,
  card,
  changeList,
  html,
  livePart,
  type Markup,
  notice,
  wizardSteps,
} from "../../ui/kit"
import { acceptsLowEnd, HOLD_MS, type RcMappingWizard } from "./mappingWizard"
import { isThrottleCentred } from "./receiverReference"
import type { ReceiverSnapshot, ShownWizard } from "./receiverSnapshot"

/**
 * Without `next` there is no button to go on: the hold ends a move by itself, and the review
 * offers saving instead.
 */
type Step = { readonly heading: string; readonly text: string; readonly next?: string }

/**
 * Indexed by the mapping wizard's `step`, so the order must be the one in which it asks for the
 * sticks.
 */
const MAPPING_STEPS = ["横滚", "俯仰", "油门", "偏航"]
const CALIBRATION_STEPS = ["准备", "采集", "确认"]

export function wizardCard(receiver: ReceiverSnapshot): Content {
  const { wizard, busy } = receiver
  if (!wizard) return undefined
  const { heading, text, next } = describeStep(wizard, isThrottleCentred(receiver.throttle))
  const isReview = wizard.phase === "review"
  // While something is running, saving and cancelling are disabled; the button to the next step
  // isn't.
  const onward = isReview
    ? button("保存并写入飞控", { id: "rx-save", look: "primary", icon: "save", disabled: busy })
    : next && button(next, { id: "rx-next", look: "primary" })
  // The live part stands outside the `aria-live` element, so that its constant changes aren't read
  // aloud along with the instructions.
  return card(
    {
      title: wizard.kind === "mapping" ? "通道映射助手" : "遥控器校准",
      icon: "sliders",
      aside: html`${steps(wizard)}${button("取消", { id: "rx-cancel", disabled: busy })}`,
      className: "receiver-wizard",
      attributes: { id: "rx-wizard" },
    },
    html`<div class="receiver-step"><div aria-live="polite"><h3>${heading}</h3><p>${text}</p></div>${onward}</div>`,
    wizard.phase === "move" && livePart("hold"),
    isReview && review(receiver),
  )
}

/** Changes with every frame. */
export function holdProgress({ wizard, throttle }: ReceiverSnapshot): Content {
  // Leaving every other phase here also narrows the type: what remains is a mapping wizard, which
  // has the hold's fields and may be passed to `threshold`.
  if (wizard?.phase !== "move") return undefined
  const { candidate, reverse, holdMs, holdStart, awaitingNeutral } = wizard
  const detection = candidate ? `CH ${candidate} · ${reverse ? "反向" : "正向"}` : "等待明确的单通道变化…"
  // Compared with undefined because a start time of 0 would be valid. A hold of 1540 ms shows as
  // 1.5. The three seconds are written out in these texts while the bar ends at HOLD_MS, so
  // changing that constant means changing the words here and in `describeStep` too.
  const holding =
    holdStart === undefined
      ? `等待通道输出 ${threshold(wizard, isThrottleCentred(throttle))}，保持 3 秒`
      : `${(holdMs / 1000).toFixed(1)} / 3.0 秒 · 自动确认`
  return html`
    <div class="progress">
      <strong>${detection}</strong>
      <progress max="${HOLD_MS}" value="${holdMs}" aria-label="保持 3 秒自动确认进度"></progress>
      <span class="progress-text">${awaitingNeutral ? "等待归零" : holding}</span>
    </div>`
}

function steps(wizard: ShownWizard): Markup {
  if (wizard.kind === "mapping") return wizardSteps(MAPPING_STEPS, wizard.step)
  // The position in this list is the index into CALIBRATION_STEPS, so both must keep the same
  // order; a phase missing from it would give -1.
  return wizardSteps(CALIBRATION_STEPS, ["prepare", "capture", "review"].indexOf(wizard.phase))
}

/**
 * Words only, for the hint and the progress line. `acceptsLowEnd` decides from the step and the
 * throttle's rest position whether the low end is named as well.
 */
const threshold = ({ step }: RcMappingWizard, isCentred: boolean): string =>
  acceptsLowEnd(step, isCentred) ? "> 1800 μs 或 < 1200 μs" : "> 1800 μs"

/**
 * There is no default case on purpose of the return type: under strict null checks, a new phase
 * without its own text fails to compile.
 */
function describeStep(wizard: ShownWizard, isCentred: boolean): Step {
  switch (wizard.phase) {
    case "rest":
      return {
        heading: "第 1 / 4 步 · 准备",
        text: `将横滚、俯仰、偏航摇杆回中，油门${isCentred ? "回中" : "放到最低"}。保持其他通道不动。`,
        next: "已就位，记录基准",
      }
    // `step` counts from 0, so step 2 reads as 3 of 4. While `awaitingNeutral` holds, the text
    // first asks for the last stick to be let go, since the next move is measured only afterwards.
    case "move":
      return {
        heading: `第 ${wizard.step + 1} / 4 步 · ${wizard.prompt}`,
        text: wizard.awaitingNeutral
          ? `请先将刚操作的摇杆归零（油门${isCentred ? "回中" : "回最低"}），然后${wizard.prompt}至极限。`
          : `只操作提示的摇杆，将通道输出保持在 ${threshold(wizard, isCentred)} 满 3 秒，将自动进入下一阶段。`,
      }
    // `remaining` comes from `showWizard` and counts down with the time passed to it; the button
    // lets the user go on earlier.
    case "prepare":
      return {
        heading: `准备遥控器 · ${wizard.remaining} 秒`,
        text: `四个主摇杆通道归零：横滚、俯仰、偏航回中，油门${isCentred ? "回中" : "最低"}；其余通道无需回中。校准仅更新 Low / High，所有 Trim 保持不变。`,
        next: "已就位，开始极值采集",
      }
    case "capture":
      return {
        heading: "采集所有通道的最小与最大值",
        text: "将摇杆及需要校准的旋钮、拨杆拨动至两个极限；橙色标记实时显示已采集极值。其余通道无需回中，Trim 不变。",
        next: "完成采集，查看结果",
      }
    // Both wizards end in this phase, so here the kind has to choose the words.
    case "review":
      return wizard.kind === "mapping"
        ? { heading: "确认通道与正反向", text: "保存后请重启飞控使映射生效。" }
        : {
            heading: "校准结果",
            text: "仅保存 Low / High；所有通道的 Trim 保持原值。未充分移动的辅助通道保持原值。",
          }
  }
}

/**
 * The warning stands above the plan and doesn't replace it. An empty plan gets a sentence in place
 * of an empty list.
 */
const review = ({ plan, trimWarning }: ReceiverSnapshot): Markup => html`
  ${trimWarning && notice(trimWarning, { tone: "warning" })}
  ${plan.length > 0 ? changeList(plan) : html`<p>参数与飞控当前值一致，无需修改。</p>`}`
