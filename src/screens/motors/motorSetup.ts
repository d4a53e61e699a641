// What a copter's parameters say about its motors: the frame, which output drives which motor, and what may be set.
import { wholeNumbers } from "../../basics/numbers"
import type { MotorReference } from "../../contracts/reference"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { awaitsRestart } from "../../editing/sinceStart"
import {
  oncePerTable,
  type ParameterMap,
  parameterFingerprint,
  parametersById,
  type ReferenceRelease,
  referenceRelease,
} from "../../editing/vehicleFacts"
import { lookupMotorReference } from "../../metadata/features/motors"
import { MOTOR_LAYOUTS, type MotorLayout } from "../../metadata/tables/motorLayouts"
import { motorNumberForServoFunction } from "../../metadata/tables/servoFunctions"
import { resolveMotorReverseEligibility } from "../../runtime/outputs/motorReversal"
import {
  DEFAULT_SERVO_OUTPUT_COUNT,
  deriveServoOutputAssignments,
  type OutputAssignment,
} from "../../runtime/outputs/outputMapping"

export const FRAME = { quad: 1, octaQuad: 4, y6: 5, tri: 7, single: 8, coax: 9, bicopter: 10, corotating: 17 }
export const NEEDS_OWN_SETUP = "该机架需使用专用电机配置流程。"
/** A script on the vehicle says where the motors of these frames are. */
export const isScriptedClass = (frameClass = 0): boolean => frameClass >= 15
/** One or two motors in the middle, and flaps that steer. */
export const hasFlaps = (frameClass?: number): boolean =>
  frameClass === FRAME.single || frameClass === FRAME.coax

/** In the order of the screen. */
export const MOTOR_PROTOCOL_PARAMETERS: readonly string[] = [
  "MOT_PWM_TYPE",
  "MOT_SPIN_ARM",
  "MOT_SPIN_MIN",
  "MOT_SPIN_MAX",
  "SERVO_BLH_AUTO",
  "SERVO_BLH_BDMASK",
  "SERVO_BLH_RVMASK",
  "SERVO_BLH_MASK",
  "SERVO_DSHOT_RATE",
  "SERVO_BLH_POLES",
  "SERVO_DSHOT_ESC",
  "SERVO_BLH_OTYPE",
  "MOT_PWM_MIN",
  "MOT_PWM_MAX",
  "SERVO_BLH_3DMASK",
]

const YAW_SERVO_FUNCTION = 39

export type MotorParameterField = {
  readonly id: string
  readonly value: number | undefined
  readonly meta: MotorReference | undefined
}

export type MotorOutput = OutputAssignment & { readonly motorNumber: number }

export type TricopterOutputChoice = {
  readonly channel: number
  readonly functionValue: number
  /** It drives the yaw servo now. */
  readonly assigned: boolean
  readonly available: boolean
  readonly fields: readonly MotorParameterField[]
}

export type TricopterYawServo = {
  readonly channels: readonly TricopterOutputChoice[]
  readonly angle: MotorParameterField
}

export type MotorSetup = {
  readonly parameters: ParameterMap
  readonly version: ReferenceRelease | undefined
  readonly value: (id: string) => number | undefined
  readonly field: (id: string) => MotorParameterField
  /** The same text for as long as nothing about the motors has changed. */
  readonly fingerprint: string
  readonly isHelicopter: boolean
  readonly frameClass: number | undefined
  readonly frameType: number | undefined
  readonly diagram: MotorLayout | undefined
  readonly assignments: readonly OutputAssignment[]
  /** Ascending by motor number. */
  readonly outputs: readonly MotorOutput[]
  readonly servoChannels: readonly number[]
  readonly tricopter: TricopterYawServo | undefined
  /** Why no parameter can turn a motor round. Empty when one can. */
  readonly reverseReason: string
}

export const functionId = (output: number): string => `SERVO${output}_FUNCTION`

export const isMotorParameter = (id: string): boolean =>
  MOTOR_PROTOCOL_PARAMETERS.includes(id) ||
  /^(?:FRAME_(?:CLASS|TYPE)|MOT_YAW_SV_ANGLE|SERVO\d+_(?:FUNCTION|MIN|MAX|TRIM|REVERSED))$/.test(id)

export const readMotorSetup = oncePerTable((vehicle: RuntimeSnapshot | undefined): MotorSetup => {
  const parameters = parametersById(vehicle)
  const version = referenceRelease(vehicle)
  const value = (id: string) => parameters.get(id)?.value
  const field = (id: string) => ({ id, value: value(id), meta: lookupMotorReference(id, version) })
  const [frameClass, frameType] = [value("FRAME_CLASS"), value("FRAME_TYPE")]
  const isHelicopter = vehicle?.vehicle?.isHelicopter === true
  const assignments = vehicle ? deriveServoOutputAssignments(vehicle) : []
  return {
    parameters,
    version,
    value,
    field,
    fingerprint: parameterFingerprint(vehicle, isMotorParameter),
    isHelicopter,
    frameClass,
    frameType,
    diagram: isHelicopter ? undefined : findLayout(frameClass, frameType),
    assignments,
    outputs: assignments.filter(drivesMotor).sort((one, other) => one.motorNumber - other.motorNumber),
    servoChannels: wholeNumbers(1, DEFAULT_SERVO_OUTPUT_COUNT).filter(n => isSettable(field(functionId(n)))),
    tricopter:
      frameClass === FRAME.tri
        ? { channels: assignments.map(output => yawChoice(output, field)), angle: field("MOT_YAW_SV_ANGLE") }
        : undefined,
    reverseReason: reverseReason(value),
  }
})

const WORKS_WITHOUT_RESTART = /^MOT_(?:SPIN_(?:ARM|MIN|MAX)|PWM_(?:MIN|MAX))$/

/** Frame, protocol, or which output drives a motor or the yaw servo. The other outputs change at once. */
export const awaitsMotorRestart = (vehicle: RuntimeSnapshot | undefined): boolean =>
  awaitsRestart(vehicle, ({ id, before, value }) =>
    /^SERVO\d+_FUNCTION$/.test(id)
      ? [before, value].some(
          each => each === YAW_SERVO_FUNCTION || motorNumberForServoFunction(each) !== undefined,
        )
      : /^FRAME_(?:CLASS|TYPE)$/.test(id) ||
        (MOTOR_PROTOCOL_PARAMETERS.includes(id) && !WORKS_WITHOUT_RESTART.test(id)),
  )

/** Some classes take every type that they don't know for their first. */
export function findLayout(frameClass?: number, frameType?: number): MotorLayout | undefined {
  const ofType = (type?: number) => MOTOR_LAYOUTS.find(({ key }) => key === `${frameClass}:${type}`)
  const fallsBack = [FRAME.y6, FRAME.tri, FRAME.bicopter].some(each => each === frameClass)
  return ofType(frameType) ?? (fallsBack ? ofType(0) : undefined)
}

export const outputOfMotor = ({ outputs }: MotorSetup, motor: number | undefined): number | undefined =>
  outputs.find(({ motorNumber }) => motorNumber === motor)?.channelNumber

export const isSettable = ({ value, meta }: MotorParameterField): boolean =>
  value !== undefined && meta !== undefined

const drivesMotor = (output: OutputAssignment): output is MotorOutput => output.motorNumber !== undefined

function yawChoice(output: OutputAssignment, field: MotorSetup["field"]): TricopterOutputChoice {
  const { channelNumber: channel, functionValue, paramId } = output
  const fields = ["MIN", "TRIM", "MAX", "REVERSED"].map(suffix => field(`SERVO${channel}_${suffix}`))
  const assigned = functionValue === YAW_SERVO_FUNCTION
  const canSteer = field(paramId).meta?.options.some(({ value }) => value === YAW_SERVO_FUNCTION) === true
  const available = (assigned || functionValue === 0) && canSteer && fields.every(isSettable)
  return { channel, functionValue, assigned, available, fields }
}

function reverseReason(value: MotorSetup["value"]): string {
  const { isDShotProtocol, escTypeConfigured } = resolveMotorReverseEligibility({
    motPwmType: value("MOT_PWM_TYPE") ?? 0,
    dshotEscType: value("SERVO_DSHOT_ESC") ?? 0,
  })
  if (!isDShotProtocol) return "当前协议不支持参数改向，请在电调端调整转向。"
  if (!escTypeConfigured) return "请先设置 DShot 电调类型。"
  return value("SERVO_BLH_RVMASK") === undefined ? "飞控未提供转向参数。" : ""
}
