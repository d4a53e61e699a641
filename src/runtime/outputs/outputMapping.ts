// Reads from the SERVOn_FUNCTION parameters what each output drives, and from the frame parameters which motors
// there should be. Everything that starts a motor or names an output takes its list from here.

import { wholeNumbers } from "../../basics/numbers"
import type { RuntimeSnapshot, VehicleKind } from "../../contracts/vehicle"
import { MOTOR_LAYOUTS } from "../../metadata/tables/motorLayouts"
import { motorNumberForServoFunction, servoFunctionName } from "../../metadata/tables/servoFunctions"
import { type AirframeSummary, deriveAirframe } from "./airframe"
import { readWholeValues, type WholeValues } from "./wholeValues"

export { deriveAirframe, deriveArducopterAirframe } from "./airframe"

/**
 * Upper end of the SERVOn numbers that are looked up, not the number of outputs found.
 */
export const DEFAULT_SERVO_OUTPUT_COUNT = 32

/**
 * "other" is what remains when a function is neither a motor nor listed in `FUNCTION_KINDS`.
 */
export type OutputKind = "motor" | "control-surface" | "pass-through" | "peripheral" | "other" | "unused"

export type OutputAssignment = {
  /** The n of SERVOn, from 1. */
  readonly channelNumber: number
  readonly paramId: string
  readonly functionValue: number
  readonly functionLabel: string
  readonly kind: OutputKind
  /** Only for motors, from 1. */
  readonly motorNumber?: number
}

/**
 * Each entry of `outputs` appears in exactly one of the motor, auxiliary and disabled lists,
 * depending on its kind.
 */
export type OutputMappingSummary = {
  readonly airframe: AirframeSummary
  readonly outputs: readonly OutputAssignment[]
  /** Ascending by motor number. */
  readonly motorOutputs: readonly OutputAssignment[]
  readonly configuredAuxOutputs: readonly OutputAssignment[]
  readonly disabledOutputs: readonly OutputAssignment[]
  readonly notes: readonly string[]
}

type ParameterSource = Pick<RuntimeSnapshot, "parameters" | "vehicle">

const BICOPTER = 10
const TRI = 7
const SINGLE_AND_COAX = [8, 9]
/**
 * A motor number, not a frame class, although `TRI` has the same value.
 */
const TRI_TAIL_SERVO = 7
/**
 * Motor numbers whose outputs move fins on the frame classes in `SINGLE_AND_COAX`.
 */
const FINS = [1, 2, 3, 4]

/**
 * Consulted only after the motor check, so 73 and 74 are peripherals here but motors on a
 * bicopter. The sets do not overlap; a value added to two of them would take the kind listed
 * first.
 */
const FUNCTION_KINDS: readonly (readonly [OutputKind, ReadonlySet<number>])[] = [
  ["unused", new Set([0])],
  ["pass-through", new Set([1, ...wholeNumbers(51, 66), ...wholeNumbers(140, 155)])],
  [
    "peripheral",
    new Set([
      ...[-1, 6, 7, 8, 9, 10, 12, 13, 14, 15, 27, 29, 30, 31, 32, 41, 45, 46, 47],
      ...[70, 73, 74, 75, 76, 81, 88, 90, 91, 92, 93, ...wholeNumbers(120, 123)],
    ]),
  ],
  ["control-surface", new Set([2, 3, 4, 16, 17, 19, 21, 24, 25, 26, 77, 78, 79, 80, 86, 87])],
]

export function deriveOutputMappingSummary(
  snapshot: ParameterSource,
  vehicle: VehicleKind | undefined,
  count = DEFAULT_SERVO_OUTPUT_COUNT,
): OutputMappingSummary {
  // `vehicle` decides the airframe only. Whether a function counts as a motor depends on the
  // vehicle inside the snapshot, so both should name the same kind.
  const airframe = deriveAirframe(snapshot, vehicle)
  const outputs = deriveServoOutputAssignments(snapshot, count)
  // `filter` makes a new array, so sorting it leaves `outputs` in channel order.
  const motorOutputs = outputs
    .filter(({ kind }) => kind === "motor")
    .sort((a, b) => (a.motorNumber ?? 0) - (b.motorNumber ?? 0))
  return {
    airframe,
    outputs,
    motorOutputs,
    configuredAuxOutputs: outputs.filter(({ kind }) => kind !== "motor" && kind !== "unused"),
    disabledOutputs: outputs.filter(({ kind }) => kind === "unused"),
    notes: describeOutputMappingNotes(airframe, outputs, motorOutputs),
  }
}

/** Outputs that the vehicle has no parameter for are left out. */
export function deriveServoOutputAssignments(
  snapshot: ParameterSource,
  count = DEFAULT_SERVO_OUTPUT_COUNT,
): readonly OutputAssignment[] {
  const values = readWholeValues(snapshot.parameters)
  // With no vehicle in the snapshot both names are undefined, and no output is taken for a motor.
  const { vehicle, isHelicopter } = snapshot.vehicle ?? {}
  return wholeNumbers(1, count).flatMap(channelNumber => {
    const paramId = `SERVO${channelNumber}_FUNCTION`
    const functionValue = values.get(paramId)
    if (functionValue === undefined) return []
    // Motor functions are resolved for ArduCopter only; elsewhere function 33 falls through to the
    // table and becomes "other".
    const motor = vehicle === "ArduCopter" ? copterMotor(functionValue, values, isHelicopter) : {}
    return {
      channelNumber,
      paramId,
      functionValue,
      functionLabel: servoFunctionName(functionValue),
      kind: motor.isSurface ? "control-surface" : classifyOutputFunction(functionValue, motor.motorNumber),
      ...(motor.motorNumber !== undefined && { motorNumber: motor.motorNumber }),
    }
  })
}

/**
 * A motor number takes precedence over the table, which is how function 73 becomes a motor on a
 * bicopter.
 */
function classifyOutputFunction(functionValue: number, motorNumber?: number): OutputKind {
  if (motorNumber !== undefined) return "motor"
  return FUNCTION_KINDS.find(([, functions]) => functions.has(functionValue))?.[0] ?? "other"
}

function describeOutputMappingNotes(
  airframe: AirframeSummary,
  outputs: readonly OutputAssignment[],
  motorOutputs: readonly OutputAssignment[],
): readonly string[] {
  // Without outputs the later notes would report each motor as missing, though nothing is known
  // about them.
  if (outputs.length === 0) return ["No SERVOx_FUNCTION parameters were available in the current snapshot."]
  const { frameClassLabel: label, expectedMotorCount: expected } = airframe
  const mapped = motorOutputs.length
  const notes: string[] = []
  // This note alone is enough to suppress the closing note that all looks consistent.
  if (airframe.frameTypeIgnored) notes.push(`FRAME_TYPE is not used for ${label} airframes.`)
  if (expected !== undefined) {
    if (mapped < expected)
      notes.push(`Expected ${expected} motor outputs for ${label}, but only ${mapped} are mapped.`)
    if (mapped > expected)
      notes.push(`Detected ${mapped} motor outputs, which is more than the usual ${expected} for ${label}.`)
    // Looked up by number and not by count: functions 33, 33, 34, 35 on a quad map four motors as
    // expected, yet M4 is missing.
    const missing = usualMotors(airframe.frameClassValue, expected).filter(
      n => !motorOutputs.some(({ motorNumber }) => motorNumber === n),
    )
    if (missing.length > 0) notes.push(`Missing motor assignments: ${missing.map(n => `M${n}`).join(", ")}.`)
  }
  if (mapped === 0) notes.push("No motor outputs are currently mapped in the inspected SERVO function range.")
  if (notes.length > 0) return notes
  return [
    "Frame geometry and primary output mapping look internally consistent in the current parameter snapshot.",
  ]
}

/** A tricopter has no motor 3, and where fins come first, the motors follow them. */
function usualMotors(frameClass: number | undefined, count: number): readonly number[] {
  // A known layout names its motors itself, and `count` is then not used.
  const layout = MOTOR_LAYOUTS.find(each => each.frameClass === frameClass)
  if (layout) return layout.motors.map(({ motorNumber }) => motorNumber)
  // Without a layout, a coax frame (class 9) with a count of 2 gets 4 + 1 = 5 as its first motor,
  // so M5 and M6 are expected.
  const first = frameClass !== undefined && SINGLE_AND_COAX.includes(frameClass) ? FINS.length + 1 : 1
  return wholeNumbers(first, first + count - 1)
}

/** Some copters steer with servos on outputs that other copters use for motors. */
function copterMotor(
  functionValue: number,
  values: WholeValues,
  isHelicopter = false,
): { readonly motorNumber?: number; readonly isSurface?: true } {
  // Three results are possible: empty for a function that is no motor, `isSurface` for a steering
  // servo, or the motor number. On a bicopter only 73 and 74 count, so 33 gives an empty result
  // there.
  const frameClass = values.get("FRAME_CLASS")
  const motorNumber =
    frameClass === BICOPTER
      ? new Map([
          [73, 1],
          [74, 2],
        ]).get(functionValue)
      : motorNumberForServoFunction(functionValue)
  // Must come before the helicopter check, or each helicopter output, even an unused one, would
  // become a control surface.
  if (motorNumber === undefined) return {}
  // Its swashplate and its tail.
  if (isHelicopter) return { isSurface: true }
  // Function 39 stands for motor 7, so on a tricopter it ends here and is listed as a control
  // surface.
  if (frameClass === TRI && motorNumber === TRI_TAIL_SERVO) return { isSurface: true }
  if (frameClass !== undefined && SINGLE_AND_COAX.includes(frameClass) && FINS.includes(motorNumber))
    return { isSurface: true }
  return { motorNumber }
}
