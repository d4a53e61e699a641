// Tuned values as the screen shows and takes them.
import { toHundredths } from "../../../basics/numbers"
import { NUMERIC_TEXT_PATTERN } from "../../../parameters/values"

/** The motors' voltage compensation has two decimals on every screen. */
const isCompensation = (id: string) => /^(MOT|Q_M|Q_MOT)_BAT_VOLT_(MAX|MIN)$/.test(id)

/** Seven digits tell all that a vehicle's 32 bits know. */
export const numberText = (value: number): string =>
  Number.isFinite(value) ? String(Number(value.toPrecision(7))) : "—"

export function valueText(id: string, value: number = Number.NaN): string {
  return isCompensation(id) && Number.isFinite(value) ? toHundredths(value).toFixed(2) : numberText(value)
}

export function textToStage(id: string, typed: string): string {
  return isCompensation(id) && NUMERIC_TEXT_PATTERN.test(typed.trim())
    ? String(toHundredths(Number(typed)))
    : typed
}
