// The wizard on the screen: the dialog that starts it, and what it says and asks at each step.
import { parseValueText } from "../../../parameters/values"
import {
  attributes,
  button,
  type Content,
  html,
  type Markup,
  type ScreenActions,
  textField,
} from "../../../ui/kit"
import { WIZARD_SPIN_SECONDS } from "../MotorMixingController"
import type { MotorMixingSnapshot } from "../motorSnapshot"
import { type MotorOrderWizard, NO_FIXED_SPIN, WIZARD_KINDS, type WizardKind } from "../orderWizard"
import type { MotorPage } from "./MotorPage"
import { reasonToShow } from "./pageState"

const TITLE = "顺序/转向设置助手"
const KIND_TITLES = { both: "顺序与转向", order: "电机顺序", direction: "电机转向" }

export function wizardPanel(motors: MotorMixingSnapshot): Markup {
  const { wizard, wizardBlocked } = motors
  if (!wizard)
    return html`
      <div class="motor-wizard">
        ${button(TITLE, { id: "wizard-open", look: "accent", disabled: wizardBlocked !== "" })}
        <p class="hint">${reasonToShow(wizardBlocked)}</p>
      </div>`
  const place = `M${motors.activeMotors[wizard.step]?.motorNumber} · ${wizard.step + 1} / ${motors.activeMotors.length}`
  const isDone = wizard.phase === "review"
  return html`
    <div class="motor-wizard" data-running>
      <div class="actions">
        <h3>${wizard.pass === "order" ? "检查顺序" : "检查转向"}</h3><span>${!isDone && place}</span>
        ${button("退出", { id: "wizard-quit", "data-takes-focus": true, look: wizard.phase === "spinning" ? "warning" : "plain" })}
      </div>
      <p role="status">${phaseText(wizard)}</p>
      <div class="actions">${
        isDone
          ? button("检查并应用", {
              id: "wizard-review",
              look: "primary",
              disabled: motors.busy || motors.blocked !== "",
            })
          : answerButtons(wizard)
      }</div>
    </div>`
}

function phaseText({ phase, pass, throttle }: MotorOrderWizard): string {
  if (phase === "review") return "检查完成"
  if (phase === "ready") return "准备测试…"
  if (phase === "spinning") return `正在转动 · ${throttle}% · ${WIZARD_SPIN_SECONDS} 秒`
  return pass === "order" ? "在示意图中选择刚刚转动的电机。" : "实际转向与图中动画一致吗？"
}

const answerButtons = ({ phase, pass }: MotorOrderWizard): Content => [
  button("重试", { id: "wizard-retry", disabled: phase !== "answer" }),
  phase === "answer" &&
    pass === "direction" && [
      button("转向正确", { id: "wizard-right", look: "accent" }),
      button("需要反转", { id: "wizard-wrong" }),
    ],
]

export const wizardActions = (page: MotorPage): ScreenActions => ({
  "click #wizard-open": () => startWizard(page),
  "click #wizard-quit": () => page.motors.stop(),
  "click #wizard-retry": () => page.motors.retryWizard(),
  "click [data-pick]": ({ dataset }) => page.motors.answerAndContinue(Number(dataset.pick)),
  "click #wizard-right": () => page.motors.answerAndContinue(true),
  "click #wizard-wrong": () => page.motors.answerAndContinue(false),
  "click #wizard-review": () => page.confirmPlan(page.motors.reviewWizard()),
})

async function startWizard(page: MotorPage): Promise<void> {
  const typed = new Map<string, string>()
  const throttle = () => typed.get("throttle") ?? "6"
  const kind = () =>
    whyOnlyOrder(page.snapshot) ? "order" : (WIZARD_KINDS.find(each => each === typed.get("kind")) ?? "both")
  let firstSpin: Promise<void> | undefined
  await page.ask({
    title: TITLE,
    confirmLabel: "开始",
    body: () => startForm(page.snapshot, kind(), throttle()),
    onInput: (name, value) => typed.set(name, value),
    // Not awaited here: no dialog may stand between the user and a turning motor.
    action: () => {
      firstSpin = page.motors.beginAutomatic(kind(), parseValueText(throttle()))
    },
  })
  await firstSpin
}

const whyOnlyOrder = ({ reverseReason, directionAvailable }: MotorMixingSnapshot): string =>
  reverseReason || (directionAvailable ? "" : NO_FIXED_SPIN)

function startForm(motors: MotorMixingSnapshot, chosen: WizardKind, throttle: string): Markup {
  const reason = whyOnlyOrder(motors)
  const disabled = !motors.acknowledged || motors.testing
  const options = WIZARD_KINDS.map(kind => {
    const refusal = kind !== "order" && reason !== "" && reason
    const state = { value: kind, selected: kind === chosen, disabled: refusal !== false, title: refusal }
    return html`<option${attributes(state)}>${KIND_TITLES[kind]}${refusal && `（${refusal}）`}</option>`
  })
  return html`
    <label for="wizard-kind">设置内容</label>
    <select class="control" id="wizard-kind" name="kind"${attributes({ disabled })}>${options}</select>
    <label for="wizard-throttle">测试油门输出%</label>
    ${textField({ id: "wizard-throttle", name: "throttle", value: throttle, inputmode: "decimal", disabled })}
    ${reason && html`<p class="hint">${reason}</p>`}`
}
