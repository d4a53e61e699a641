// What the user has chosen and typed on the motor screen, and the vehicle doesn't know yet.
import { parseValueText } from "../../../parameters/values"
import type { TestMode } from "../MotorMixingController"
import type { MotorValues } from "../motorPlans"
import type { MotorParameterField } from "../motorSetup"
import type { MotorMixingSnapshot } from "../motorSnapshot"
import { PROPELLER_PROMPT } from "../motorState"

export type PickedFrame = { readonly frameClass: number; readonly frameType: number }

/** By parameter, as typed. */
export type TypedValues = Readonly<Record<string, string>>

/** Void as soon as the frame or the outputs are others. */
type Edits = {
  readonly protocol: TypedValues
  /** By motor. */
  readonly outputs: Readonly<Record<number, number>>
  /** By output. */
  readonly reversed: Readonly<Record<number, boolean>>
  readonly yawOutput: number | undefined
  readonly yawServo: TypedValues
  readonly measuredMotors: readonly number[] | undefined
}

/** Forgotten when the screen is left. */
type Visit = Edits & {
  /** While there is one, the frame picker stands in place of everything else. */
  readonly picked: PickedFrame | undefined
  readonly protocolFeedback: { readonly error?: string; readonly progress?: string; readonly note?: string }
  /** The controller's words about a write of the protocol. They stand in that card, and nowhere else. */
  readonly captured: string
}

export type PageState = Visit & {
  readonly testMode: TestMode
  readonly selectedMotor: number
  readonly throttle: string
  readonly duration: string
  readonly idlePanel: boolean
}

export const NO_EDITS: Edits = {
  protocol: {},
  outputs: {},
  reversed: {},
  yawOutput: undefined,
  yawServo: {},
  measuredMotors: undefined,
}

export const NEW_VISIT: Visit = { ...NO_EDITS, picked: undefined, protocolFeedback: {}, captured: "" }

export const FIRST_PAGE: PageState = {
  ...NEW_VISIT,
  testMode: "all",
  selectedMotor: 1,
  throttle: "6",
  duration: "2",
  idlePanel: false,
}

/** No setting can be changed. */
export const isLocked = ({ busy, blocked, wizard, testing }: MotorMixingSnapshot): boolean =>
  busy || blocked !== "" || wizard !== undefined || testing

/** The tick box asks for the propellers by itself. */
export const reasonToShow = (reason: string): string => (reason === PROPELLER_PROMPT ? "" : reason)

export function isEdited({ id, value }: MotorParameterField, typed: TypedValues): boolean {
  const text = typed[id]
  if (text === undefined) return false
  const number = parseValueText(text)
  // A mask counts to its last bit. Of a fraction the vehicle holds only what fits into its float.
  return Number.isInteger(number)
    ? number !== value
    : Math.fround(number) !== Math.fround(value ?? Number.NaN)
}

export function editedValues(fields: readonly MotorParameterField[], typed: TypedValues): MotorValues {
  const edited = fields.filter(field => isEdited(field, typed))
  return Object.fromEntries(edited.map(({ id }) => [id, parseValueText(typed[id] ?? "")]))
}
