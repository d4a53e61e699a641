// Order and direction: the wizard, and below it the table in which the user sets both by hand.
import { wholeNumbers } from "../../../basics/numbers"
import {
  attributes,
  button,
  card,
  dataTable,
  html,
  type Markup,
  type ScreenActions,
  selectField,
  type TableRow,
} from "../../../ui/kit"
import type { MotorMapping } from "../motorPlans"
import type { MotorMixingSnapshot } from "../motorSnapshot"
import type { MotorPage } from "./MotorPage"
import { isLocked, type PageState } from "./pageState"
import { wizardPanel } from "./wizardPanel"

const COLUMNS = [{ title: "电机" }, { title: "输出通道" }, { title: "反转" }]

export function orderCard(motors: MotorMixingSnapshot, page: PageState): Markup {
  const table = (first: number, last: number) =>
    dataTable(
      `电机 ${first}–${last}`,
      COLUMNS,
      wholeNumbers(first, last).map(motor => motorRow(motors, page, motor)),
    )
  return card(
    { title: "顺序与转向", icon: "gyro", className: "motor-order" },
    wizardPanel(motors),
    html`
      <div class="actions motor-manual"><h3>手动配置</h3>${button("应用顺序与转向", { id: "manual-apply", disabled: isLocked(motors) })}</div>
      <div class="motor-tables">${table(1, 8)}${table(9, 16)}</div>`,
  )
}

const chosenOutputs = ({ outputs }: MotorMixingSnapshot, page: PageState): MotorMapping => ({
  ...Object.fromEntries(outputs.map(({ motorNumber, channelNumber }) => [motorNumber, channelNumber])),
  ...page.outputs,
})

/** A reversal belongs to the output, and so to the motor that is wired to it, whatever that motor is called. */
function motorRow(motors: MotorMixingSnapshot, page: PageState, motor: number): TableRow {
  const name = `M${motor}`
  const output = chosenOutputs(motors, page)[motor]
  if (output === undefined) {
    const box = html`<input type="checkbox" disabled aria-label="${name} 未分配">`
    return { key: name, cells: [name, "—", box], more: { "data-unassigned": true } }
  }
  const { reverseReason, servoChannels, reversedOutputs, outputs } = motors
  const isReversed = reversedOutputs.includes(output)
  const checked = page.reversed[output] ?? isReversed
  const isMoved = !outputs.some(each => each.motorNumber === motor && each.channelNumber === output)
  const disabled = isLocked(motors)
  const select = selectField(
    servoChannels.map(value => ({ value, label: `Servo${value}` })),
    { value: output, "data-motor-output": motor, "aria-label": `${name} 输出通道`, disabled },
  )
  const box = html`<input type="checkbox"${attributes({
    "data-reverse": output,
    "aria-label": `${name} 反转`,
    title: reverseReason || undefined,
    checked,
    disabled: disabled || reverseReason !== "",
  })}>`
  return { key: name, cells: [name, select, box], more: { "data-edited": isMoved || checked !== isReversed } }
}

export const manualActions = (page: MotorPage): ScreenActions => ({
  "change [data-motor-output]": ({ dataset, value }) =>
    page.set({ outputs: { ...page.state.outputs, [Number(dataset.motorOutput)]: Number(value) } }),
  "change [data-reverse]": ({ dataset, checked = false }) =>
    page.set({ reversed: { ...page.state.reversed, [Number(dataset.reverse)]: checked } }),
  "click #manual-apply": () => applyManual(page),
})

async function applyManual(page: MotorPage): Promise<void> {
  const { snapshot, state } = page
  const mapping = chosenOutputs(snapshot, state)
  // Only what the user changed: an output that cannot be reversed must not stand in the way of the others.
  const changed = Object.values(mapping).flatMap(output => {
    const wanted = state.reversed[output]
    return wanted === undefined || wanted === snapshot.reversedOutputs.includes(output)
      ? []
      : [[output, wanted] as const]
  })
  const flags = changed.length > 0 && !snapshot.reverseReason ? Object.fromEntries(changed) : undefined
  if (await page.confirmPlan(page.motors.reviewManual(mapping, flags)))
    page.set({ outputs: {}, reversed: {} })
}
