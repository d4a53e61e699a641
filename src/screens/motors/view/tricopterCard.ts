// A tricopter turns by tilting one motor. This card says which output drives that servo, and how far.
import {
  button,
  card,
  fieldRow,
  fieldRows,
  html,
  livePart,
  type Markup,
  readParameterControl,
  type ScreenActions,
  selectField,
} from "../../../ui/kit"
import {
  isSettable,
  type MotorParameterField,
  type TricopterOutputChoice,
  type TricopterYawServo,
} from "../motorSetup"
import type { MotorPage } from "./MotorPage"
import { editedValues, type PageState } from "./pageState"
import { settingRow } from "./settingRow"

const USUAL_OUTPUT = 7
/** By the last word of the parameter's name. */
const TITLES: Readonly<Record<string, string>> = {
  MIN: "最小 PWM",
  TRIM: "中立 PWM",
  MAX: "最大 PWM",
  REVERSED: "舵机方向",
  ANGLE: "最大倾角",
}

export function yawOutput(
  { channels }: TricopterYawServo,
  page: PageState,
): TricopterOutputChoice | undefined {
  if (page.yawOutput !== undefined) return channels.find(({ channel }) => channel === page.yawOutput)
  const assigned = channels.filter(each => each.assigned)
  const available = channels.filter(each => each.available)
  return assigned.length === 1
    ? assigned[0]
    : (available.find(({ channel }) => channel === USUAL_OUTPUT) ?? available[0])
}

const fieldsOf = (tricopter: TricopterYawServo, page: PageState): readonly MotorParameterField[] => [
  ...(yawOutput(tricopter, page)?.fields ?? []),
  tricopter.angle,
]

export function tricopterCard(tricopter: TricopterYawServo, page: PageState, locked: boolean): Markup {
  const chosen = yawOutput(tricopter, page)
  const choices = tricopter.channels.map(({ channel, assigned, functionValue, available }) => ({
    value: channel,
    label: `OUT ${channel}${assigned ? " · 偏航舵机" : functionValue === 0 ? " · 空闲" : " · 已占用"}`,
    disabled: !available,
  }))
  const select = selectField([{ value: 0, label: "请选择输出", disabled: true }, ...choices], {
    id: "yaw-output",
    value: chosen?.channel ?? 0,
    disabled: locked,
  })
  const note =
    tricopter.channels.filter(each => each.assigned).length > 1 &&
    "检测到多个偏航舵机输出；选择后将保留一个。"
  const rows = fieldsOf(tricopter, page).map(field =>
    settingRow(
      TITLES[field.id.replace(/.*_/, "")] ?? field.id,
      field,
      page.yawServo,
      locked || !isSettable(field),
    ),
  )
  const foot = html`
    <p>舵机偏转相反时切换舵机方向；用行程端点避免机构卡滞，中立值用于调整中位。</p>
    <div class="actions">${button("应用舵机设置", { id: "yaw-apply", disabled: locked || !chosen?.available })}</div>`
  return card(
    {
      title: "三旋翼 · 偏航舵机",
      icon: "accel",
      aside: livePart("yaw"),
      foot,
      attributes: { id: "motor-yaw" },
    },
    html`<p class="hint">两侧电机应反向旋转，以减少不利偏航；偏航由尾部（或机头）倾转舵机控制。</p>`,
    fieldRows(fieldRow({ label: "舵机输出", for: "yaw-output", note }, select), rows),
  )
}

export const tricopterActions = (page: MotorPage): ScreenActions => ({
  "change #yaw-output": ({ value }) => page.set({ yawOutput: Number(value), yawServo: {} }),
  "input #motor-yaw [data-param]": control => {
    const { id, text } = readParameterControl(control)
    page.set({ yawServo: { ...page.state.yawServo, [id]: text } })
  },
  "click #yaw-apply": () => applyYawServo(page),
})

async function applyYawServo(page: MotorPage): Promise<void> {
  const { snapshot, state } = page
  if (!snapshot.tricopter) return
  const output = yawOutput(snapshot.tricopter, state)?.channel ?? 0
  const review = page.motors.reviewTricopter(
    output,
    editedValues(fieldsOf(snapshot.tricopter, state), state.yawServo),
  )
  if (await page.confirmPlan(review)) page.set({ yawOutput: undefined, yawServo: {} })
}
