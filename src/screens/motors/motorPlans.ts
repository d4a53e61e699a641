// From a wish to the parameter values that fulfil it. Nothing here touches the vehicle; each refusal is thrown.

import { hasBit, withBit } from "../../basics/bits"
import { withoutUndefined } from "../../basics/records"
import type { ParameterDraft } from "../../contracts/pages"
import { refuse } from "../../editing/guards"
import { NO_VERDICT } from "../../metadata/features/featureTable"
import { validateMotorValue } from "../../metadata/features/motors"
import { isSince } from "../../metadata/releases"
import { HELICOPTER_CLASSES } from "../../metadata/tables/airframes"
import { motorNumberForServoFunction } from "../../metadata/tables/servoFunctions"
import { parameterValuesEqual } from "../../parameters/values"
import { checkParameterValue } from "../../parameters/writes/checkValue"
import {
  FRAME,
  findLayout,
  functionId,
  hasFlaps,
  isScriptedClass,
  isSettable,
  type MotorSetup,
  NEEDS_OWN_SETUP,
  outputOfMotor,
} from "./motorSetup"

/** By parameter, in the order of writing. */
export type MotorValues = Readonly<Record<string, number>>
/** For each position of the layout, by its motor number: the output that drives the motor there. */
export type MotorMapping = Readonly<Record<number, number>>
/** By output: whether its motor turns reversed. */
export type ReverseFlags = Readonly<Record<number, boolean>>

export const NO_REVERSAL_IN_3D = "4.6.3 的 3D 输出不能使用反转位。"

const ESC_TYPE_WITH_TELEMETRY = 3
/**
 * The override that comes with DShot holds for outputs, whatever they drive. So it must end with the protocol, and when a
 * motor leaves its output, where a servo may be next. The motors have their protocol from MOT_PWM_TYPE.
 */
const NO_OVERRIDE = { SERVO_BLH_OTYPE: 0 }
const YAW_SERVO_MOTOR = 7
const BICOPTER_THROTTLES = [73, 74]

/** The values that the vehicle doesn't hold yet. */
export function planChanges({ parameters }: MotorSetup, values: MotorValues): ParameterDraft[] {
  return Object.entries(values).flatMap(([id, value]) => {
    const live = parameters.get(id)
    const isHeld = live && parameterValuesEqual(live.value, value, live.paramType)
    return isHeld ? [] : { id, before: live?.value ?? Number.NaN, value }
  })
}

export function validate(setup: MotorSetup, values: MotorValues, allowOutOfRange: boolean): void {
  for (const [id, value] of Object.entries(values)) {
    const live = setup.parameters.get(id)
    if (!live) throw new Error(`飞控未提供 ${id}`)
    const verdict = validateMotorValue(id, value, setup.version, allowOutOfRange)
    refuse(verdict === NO_VERDICT ? `${id} 缺少参数表依据。` : verdict)
    // A mask that cannot travel to the vehicle is refused now, and not after half of the plan was written.
    const { paramType } = live
    refuse(
      checkParameterValue(
        withoutUndefined({ id, value, paramType, motorVersion: setup.version, allowOutOfRange }),
      ),
    )
  }
  /** Nothing unless one of them is to be written. */
  const together = (...ids: string[]) =>
    ids.some(id => id in values) ? merged(setup, values, ids) : undefined

  const masks = together("SERVO_BLH_3DMASK", "SERVO_BLH_RVMASK")
  if (masks && lacksReversalIn3d(setup) && ((masks[0] ?? 0) & (masks[1] ?? 0)) !== 0)
    throw new Error(NO_REVERSAL_IN_3D)
  const [minPwm, maxPwm] = together("MOT_PWM_MIN", "MOT_PWM_MAX") ?? []
  if (minPwm && maxPwm && minPwm >= maxPwm) throw new Error("最小 PWM 必须低于最大 PWM。")
  const spins = together("MOT_SPIN_ARM", "MOT_SPIN_MIN", "MOT_SPIN_MAX")
  const [arm = Number.NaN, min = Number.NaN, max = Number.NaN] = spins ?? []
  if (spins && !(arm < min && min < max))
    throw new Error("需满足：解锁怠速 < 最低电机油门输出 < 最高电机油门输出。")
}

/** As the vehicle would hold them afterwards. Its 0.15 is a little more than a typed one, yet the two are equal. */
const merged = (setup: MotorSetup, values: MotorValues, ids: readonly string[]): (number | undefined)[] =>
  ids.map(id => values[id] ?? setup.value(id)).map(value => value && Math.fround(value))

/** A protocol, and what DShot needs beside it. */
export function protocolValues(setup: MotorSetup, pwmType: number): MotorValues {
  const values: Record<string, number> = { MOT_PWM_TYPE: pwmType }
  const optionsOf = (id: string) => (setup.parameters.has(id) && setup.field(id).meta?.options) || []
  const name = optionsOf("MOT_PWM_TYPE").find(({ value }) => value === pwmType)?.label ?? ""
  // Also when DShot was only chosen, and never written.
  if (!/^DShot(?:150|300|600|1200)$/.test(name))
    return setup.parameters.has("SERVO_BLH_OTYPE") ? { ...values, ...NO_OVERRIDE } : values

  const override = optionsOf("SERVO_BLH_OTYPE").find(({ label }) => label === name)
  if (override) values.SERVO_BLH_OTYPE = override.value
  for (const id of ["SERVO_BLH_BDMASK", "SERVO_BLH_MASK"])
    if (isSettable(setup.field(id))) values[id] = maskOfMotors(setup, id)
  if (optionsOf("SERVO_DSHOT_ESC").some(({ value }) => value === ESC_TYPE_WITH_TELEMETRY))
    values.SERVO_DSHOT_ESC = ESC_TYPE_WITH_TELEMETRY
  return values
}

function maskOfMotors(setup: MotorSetup, id: string): number {
  const bits = setup.field(id).meta?.bits ?? []
  return setup.outputs.reduce((mask, { channelNumber }) => {
    if (!bits.some(({ value }) => value === channelNumber - 1))
      throw new Error(`${id} 未收录 Servo${channelNumber}`)
    return withBit(mask, channelNumber - 1, true)
  }, 0)
}

/** Another frame, with every motor on its usual output and none reversed. */
export function frameValues(setup: MotorSetup, frameClass: number, frameType: number): MotorValues {
  if (setup.isHelicopter) throw new Error(NEEDS_OWN_SETUP)
  if (isScriptedClass(frameClass)) throw new Error("该机架的默认输出由 Lua 脚本定义，请先提供脚本布局。")
  if (frameClass === 0 || HELICOPTER_CLASSES.includes(frameClass)) throw new Error("请选择多旋翼机架。")
  const layout = findLayout(frameClass, frameType)
  if (!layout && !hasFlaps(frameClass)) throw new Error("该机架不支持此布局。")
  const motors = layout?.motors.map(({ motorNumber }) => motorNumber) ?? [5, 6]
  const servos = frameClass === FRAME.tri ? [YAW_SERVO_MOTOR] : hasFlaps(frameClass) ? [1, 2, 3, 4] : []
  const isSame = frameClass === setup.frameClass && frameType === setup.frameType
  if (isSame && isWhole(setup, motors, servos)) throw new Error("混控未变化。")

  const values: Record<string, number> = { FRAME_CLASS: frameClass, FRAME_TYPE: frameType }
  for (const { paramId, functionValue } of setup.assignments) {
    const wasThrottle = setup.frameClass === FRAME.bicopter && BICOPTER_THROTTLES.includes(functionValue)
    if (wasThrottle || motorNumberForServoFunction(functionValue) !== undefined) values[paramId] = 0
  }
  for (const motor of [...motors, ...servos]) {
    // A bicopter has its right motor, the second, on the first output.
    const output = frameClass === FRAME.bicopter ? 3 - motor : motor
    values[functionId(output)] = functionFor(setup, motor, output, frameClass)
  }
  if (setup.parameters.has("SERVO_BLH_RVMASK")) values.SERVO_BLH_RVMASK = 0
  return { ...values, ...(setup.value("SERVO_BLH_OTYPE") && NO_OVERRIDE) }
}

/**
 * Each motor of the present frame has one output, and no other motor has any. A change that broke off leaves it
 * otherwise, and choosing the frame again finishes it.
 */
function isWhole(setup: MotorSetup, motors: readonly number[], servos: readonly number[]): boolean {
  const driven = setup.assignments.map(({ functionValue }) => motorNumberForServoFunction(functionValue))
  return (
    setup.outputs.length === motors.length &&
    motors.every(motor => outputOfMotor(setup, motor) !== undefined) &&
    servos.every(motor => driven.includes(motor))
  )
}

/** What makes this output the only one of the yaw servo. Empty when it is that already. */
export function yawServoAssignment(setup: MotorSetup, output: number, values: MotorValues): MotorValues {
  const { tricopter } = setup
  if (!tricopter) throw new Error("仅适用于三旋翼。")
  const chosen = tricopter.channels.find(({ channel }) => channel === output)
  if (!chosen?.available) throw new Error("请选择空闲或已分配偏航舵机的输出。")
  const ids = [...chosen.fields, tricopter.angle].map(({ id }) => id)
  if (Object.keys(values).some(id => !ids.includes(id))) throw new Error("无效三旋翼参数。")
  const [min = Number.NaN, trim = Number.NaN, max = Number.NaN] = merged(setup, values, ids)
  if (!(min < max && min <= trim && trim <= max))
    throw new Error("需满足：最小 PWM ≤ 中立 PWM ≤ 最大 PWM，且最小值低于最大值。")

  const others = tricopter.channels.filter(each => each.assigned && each !== chosen)
  return {
    ...Object.fromEntries(others.map(({ channel }) => [functionId(channel), 0])),
    ...(!chosen.assigned && { [functionId(output)]: functionFor(setup, YAW_SERVO_MOTOR, output) }),
  }
}

export function mappingValues(setup: MotorSetup, mapping: MotorMapping): MotorValues {
  if (!setup.diagram) throw new Error(NEEDS_OWN_SETUP)
  const motors = setup.diagram.motors.map(({ motorNumber }) => motorNumber)
  const outputs = Object.values(mapping)
  const isOneToOne = outputs.length === motors.length && new Set(outputs).size === outputs.length
  if (!isOneToOne || !motors.every(motor => motor in mapping))
    throw new Error("每个电机必须对应一个不同输出。")

  const values = Object.fromEntries(setup.outputs.map(({ paramId }) => [paramId, 0]))
  for (const motor of motors) {
    const output = mapping[motor] ?? 0
    if (!setup.parameters.has(functionId(output))) throw new Error("请选择飞控提供的 Servo 输出。")
    values[functionId(output)] = functionFor(setup, motor, output)
  }
  return { ...values, ...(setup.value("SERVO_BLH_OTYPE") && NO_OVERRIDE) }
}

export function reverseValues(
  setup: MotorSetup,
  flags: ReverseFlags,
  allowed = setup.outputs.map(({ channelNumber }) => channelNumber),
): MotorValues {
  refuse(setup.reverseReason)
  let mask = setup.value("SERVO_BLH_RVMASK") ?? 0
  for (const [key, reversed] of Object.entries(flags)) {
    const output = Number(key)
    if (!allowed.includes(output)) throw new Error("无效电机输出。")
    if (cannotReverse(setup, output)) throw new Error(NO_REVERSAL_IN_3D)
    mask = withBit(mask, output - 1, reversed)
  }
  return { SERVO_BLH_RVMASK: mask }
}

export const isReversed = (setup: MotorSetup, output: number): boolean =>
  hasBit(setup.value("SERVO_BLH_RVMASK") ?? 0, output - 1)

const lacksReversalIn3d = ({ version }: MotorSetup): boolean =>
  version !== undefined && !isSince(version, "4.7")

export const cannotReverse = (setup: MotorSetup, output: number): boolean =>
  lacksReversalIn3d(setup) && hasBit(setup.value("SERVO_BLH_3DMASK") ?? 0, output - 1)

/** The function with which an output drives this motor. */
function functionFor(
  setup: MotorSetup,
  motor: number,
  output: number,
  frameClass = setup.frameClass,
): number {
  const throttle = motor === 1 ? "ThrottleLeft" : "ThrottleRight"
  const option = setup
    .field(functionId(output))
    .meta?.options.find(({ value, label }) =>
      frameClass === FRAME.bicopter ? label === throttle : motorNumberForServoFunction(value) === motor,
    )
  if (!option) throw new Error(`参数表未收录 M${motor} 的输出功能。`)
  return option.value
}
