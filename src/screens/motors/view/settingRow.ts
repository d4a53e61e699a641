// One parameter of the motor screen as a row. What the user types waits in it, marked, until it is applied.
import { hasBit } from "../../../basics/bits"
import { parseValueText, shortestValueText } from "../../../parameters/values"
import { fieldRow, html, type Markup, parameterControl, selectField } from "../../../ui/kit"
import type { MotorParameterField } from "../motorSetup"
import { isEdited, type TypedValues } from "./pageState"

export const isSpinParameter = (id: string): boolean => id.startsWith("MOT_SPIN_")

export function formatMotorFieldValue(id: string, value: number | undefined): string {
  if (value === undefined) return ""
  return isSpinParameter(id)
    ? (Math.round((value + Number.EPSILON) * 1000) / 1000).toFixed(3)
    : shortestValueText(value)
}

export function settingRow(
  label: string,
  field: MotorParameterField,
  typed: TypedValues,
  disabled: boolean,
): Markup {
  const { id, meta } = field
  const help = meta?.description && html`<p>${meta.description}</p>`
  const state = isEdited(field, typed) ? "pending" : undefined
  const text = typed[id] ?? formatMotorFieldValue(id, field.value)
  return fieldRow({ label, code: id, for: `param-${id}`, help, state }, control(field, text, disabled))
}

function control({ id, value: live, meta }: MotorParameterField, text: string, disabled: boolean): Markup {
  const value = parseValueText(text)
  if (meta?.bits.length) {
    const outputs = meta.bits.filter(bit => hasBit(value, bit.value)).map(bit => bit.value + 1)
    return parameterControl({
      id,
      disabled,
      value: value || 0,
      meta: { options: meta.bits, bitmask: true },
      optionText: bit => `Servo${bit.value + 1}`,
      summary: outputs.join(", ") || "选择通道",
    })
  }
  // The listed spin values are only points of reference.
  if (!meta?.options.length || isSpinParameter(id))
    return parameterControl({ id, value, meta, text, disabled, kind: "number" })

  const isUnlisted = live !== undefined && !meta.options.some(option => option.value === live)
  const unlisted = isUnlisted ? [{ value: live, label: `当前值 ${shortestValueText(live)}` }] : []
  const choices = [{ value: "", label: "未提供", disabled: true }, ...unlisted, ...meta.options]
  return selectField(choices, { id: `param-${id}`, "data-param": id, value: text, disabled })
}
