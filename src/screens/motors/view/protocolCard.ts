// How the copter talks to its ESCs, and between which throttles it drives them.
import {
  button,
  card,
  type EventElement,
  feedbackLine,
  fieldRows,
  html,
  type Markup,
  readParameterControl,
  type ScreenActions,
} from "../../../ui/kit"
import type { MotorMixingSnapshot } from "../motorSnapshot"
import type { MotorPage } from "./MotorPage"
import { editedValues, isLocked, type PageState } from "./pageState"
import { formatMotorFieldValue, isSpinParameter, settingRow } from "./settingRow"

const MOTOR_PROTOCOL_TITLES: Readonly<Record<string, string>> = {
  MOT_PWM_TYPE: "电调协议",
  MOT_PWM_MIN: "最小 PWM",
  MOT_PWM_MAX: "最大 PWM",
  MOT_SPIN_ARM: "解锁怠速",
  MOT_SPIN_MIN: "最低电机油门输出",
  MOT_SPIN_MAX: "最高电机油门输出",
  SERVO_DSHOT_ESC: "DShot 电调类型",
  SERVO_BLH_POLES: "电机磁极数",
  SERVO_DSHOT_RATE: "DShot 发送频率",
  SERVO_BLH_BDMASK: "双向 DShot 输出",
  SERVO_BLH_OTYPE: "电调输出协议覆盖",
  SERVO_BLH_3DMASK: "3D 双向旋转输出",
  SERVO_BLH_RVMASK: "DShot 电调反向通道",
  SERVO_BLH_AUTO: "全部电机启用电调透传",
  SERVO_BLH_MASK: "DShot 输出通道",
}

const DSHOT_COMPANIONS = ["SERVO_BLH_OTYPE", "SERVO_BLH_BDMASK", "SERVO_BLH_MASK", "SERVO_DSHOT_ESC"]

export function protocolCard(motors: MotorMixingSnapshot, page: PageState): Markup {
  const locked = isLocked(motors)
  const rows = motors.protocol.map(field =>
    settingRow(
      MOTOR_PROTOCOL_TITLES[field.id] ?? field.id,
      field,
      page.protocol,
      locked || field.value === undefined,
    ),
  )
  const hasEdits = Object.keys(editedValues(motors.protocol, page.protocol)).length > 0
  const apply = button("应用协议设置", {
    id: "protocol-apply",
    look: hasEdits ? "pending" : "plain",
    disabled: locked,
  })
  const foot = html`${feedbackLine(page.protocolFeedback)}<div class="actions">${apply}</div>`
  return card(
    { title: "电调协议", icon: "sliders", foot, attributes: { id: "motor-protocol" } },
    fieldRows(rows),
  )
}

export const protocolActions = (page: MotorPage): ScreenActions => ({
  "input #motor-protocol [data-param][type=text]": ({ dataset, value = "" }) =>
    setTyped(page, dataset.param ?? "", value),
  "change #motor-protocol [data-param]": control => changeField(page, control),
  "click #protocol-apply": () =>
    page.inProtocolCard(() => {
      const review = page.motors.reviewProtocol(editedValues(page.snapshot.protocol, page.state.protocol))
      return page.confirmPlan(review, () => page.applyProtocol(review.token))
    }),
})

function setTyped(page: MotorPage, id: string, text: string): void {
  page.set({ protocol: { ...page.state.protocol, [id]: text } })
}

async function changeField(page: MotorPage, control: EventElement): Promise<void> {
  const { id, text, value } = readParameterControl(control)
  setTyped(page, id, isSpinParameter(id) && Number.isFinite(value) ? formatMotorFieldValue(id, value) : text)
  if (id !== "MOT_PWM_TYPE") return
  await page.inProtocolCard(() => {
    const wanted = Object.entries(page.motors.protocolSelection(value)).map(([id, value]) => [
      id,
      String(value),
    ])
    // What a DShot that was chosen before, and never written, has brought along goes with it.
    const kept = Object.entries(page.state.protocol).filter(([id]) => !DSHOT_COMPANIONS.includes(id))
    page.set({ protocol: Object.fromEntries([...kept, ...wanted]) })
  })
}
