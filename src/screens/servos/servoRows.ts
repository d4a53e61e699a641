// One row for each output of the vehicle: what it drives, which of its settings that function uses, and its pulse.
import type { ParameterOption } from "../../contracts/profiles"
import type { TableReference, WorkbookReference } from "../../contracts/reference"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { isLinkUp } from "../../editing/guards"
import { oncePerTable, parameterValue } from "../../editing/vehicleFacts"
import { motorNumberForServoFunction } from "../../metadata/tables/servoFunctions"
import { lookupWorkbookReference, workbookContextFromFirmware } from "../../metadata/workbook"
import { type LiveOutputLevel, liveOutputLevel } from "../../runtime/outputs/liveOutputLevel"
import { deriveServoOutputAssignments, type OutputAssignment } from "../../runtime/outputs/outputMapping"
import { translateServoFunction } from "./servoFunctionTexts"

const SERVO_FIELD_SUFFIXES = ["FUNCTION", "MIN", "TRIM", "MAX", "REVERSED"] as const
export type ServoFieldKey = (typeof SERVO_FIELD_SUFFIXES)[number]

export type ServoField = {
  readonly id: string
  readonly key: ServoFieldKey
  readonly current: number | undefined
  readonly meta: WorkbookReference
  readonly editable: boolean
}

export type ServoOutputRow = {
  readonly channel: number
  readonly assignment: OutputAssignment
  readonly options: readonly (ParameterOption & { readonly translation: string })[]
  readonly fields: readonly ServoField[]
  /** Its function sends no pulses. */
  readonly noPwm: boolean
  /** It repeats a channel of the receiver as it comes. */
  readonly passthrough: boolean
  /** The motor screen, which only copters have, can turn it the other way. */
  readonly onMotorScreen: boolean
}

export type LiveServo = {
  readonly row: ServoOutputRow
  readonly live: LiveOutputLevel
  readonly fresh: boolean
}

const FRESH_FOR_MS = 3000
const TRI = 7
const TRI_TAIL_SERVO = 7

export const servoContext = (vehicle: RuntimeSnapshot | undefined): TableReference | undefined =>
  workbookContextFromFirmware(vehicle?.vehicle?.vehicle, vehicle?.hardware.board?.firmwareVersion)

export const listServoRows = oncePerTable((vehicle): readonly ServoOutputRow[] =>
  vehicle
    ? deriveServoOutputAssignments(vehicle).map(each => servoRow(vehicle, asLiftMotor(vehicle, each)))
    : [],
)

export const fieldValue = ({ fields }: ServoOutputRow, key: ServoFieldKey): number | undefined =>
  fields.find(field => field.key === key)?.current

export function readLiveServos(vehicle: RuntimeSnapshot | undefined, nowMs: number): readonly LiveServo[] {
  const { pwm = [], lastSeenAtMs = Number.NEGATIVE_INFINITY } = vehicle?.liveVerification.servoOutputs ?? {}
  const fresh = isLinkUp(vehicle) && nowMs - lastSeenAtMs <= FRESH_FOR_MS
  return listServoRows(vehicle).map(row => {
    const pulse = fresh ? pwm[row.channel - 1] : undefined
    return {
      row,
      fresh,
      live: liveOutputLevel({ pwm: pulse, min: fieldValue(row, "MIN"), max: fieldValue(row, "MAX") }),
    }
  })
}

/** No motor of a plane can be tested, so none is listed as one. Those that lift it are motors all the same. */
function asLiftMotor(vehicle: RuntimeSnapshot, assignment: OutputAssignment): OutputAssignment {
  const motorNumber = motorNumberForServoFunction(assignment.functionValue)
  if (motorNumber === undefined || parameterValue(vehicle, "Q_ENABLE") !== 1) return assignment
  const isTailServo = parameterValue(vehicle, "Q_FRAME_CLASS") === TRI && motorNumber === TRI_TAIL_SERVO
  return isTailServo
    ? { ...assignment, kind: "control-surface" }
    : { ...assignment, kind: "motor", motorNumber }
}

function servoRow(vehicle: RuntimeSnapshot, assignment: OutputAssignment): ServoOutputRow {
  const { channelNumber: channel, functionValue, paramId, kind } = assignment
  const context = servoContext(vehicle)
  const options = lookupWorkbookReference(paramId, context).options.map(option => ({
    ...option,
    translation: translateServoFunction(option.label),
  }))
  const label = options.find(({ value }) => value === functionValue)?.label ?? ""
  const noPwm = functionValue === 0 || functionValue === -1 || /^(?:NeoPixel|ProfiLED)/.test(label)
  const passthrough = functionValue === 1 || (functionValue >= 51 && functionValue <= 66)
  // A motor's pulses mean the same whichever way it turns.
  const isUsed = (key: ServoFieldKey) =>
    key === "FUNCTION" || (!noPwm && !passthrough && !(key === "REVERSED" && kind === "motor"))
  const fields = SERVO_FIELD_SUFFIXES.map(key => {
    const id = `SERVO${channel}_${key}`
    const [current, meta] = [parameterValue(vehicle, id), lookupWorkbookReference(id, context)]
    return { id, key, current, meta, editable: current !== undefined && meta.available && isUsed(key) }
  })
  const onMotorScreen = kind === "motor" && context?.vehicle === "Copter"
  return { channel, assignment, options, fields, noPwm, passthrough, onMotorScreen }
}
