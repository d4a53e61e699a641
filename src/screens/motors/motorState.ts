// What the motor controller remembers, and what must hold before it writes or spins anything.
import type { ParameterDraft } from "../../contracts/pages"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { AT_REST, type EditingState } from "../../editing/EditingController"
import {
  type Guard,
  hasNoGuidedAction,
  hasNoMotorTest,
  hasReferenceRelease,
  isCopter,
  isDisarmed,
  isTableComplete,
  isVehicleThere,
} from "../../editing/guards"
import { resolveMotorTestSequence } from "../../runtime/motorTest/motorTestOrder"
import {
  awaitsMotorRestart,
  isScriptedClass,
  type MotorSetup,
  NEEDS_OWN_SETUP,
  outputOfMotor,
  readMotorSetup,
} from "./motorSetup"
import type { MotorOrderWizard } from "./orderWizard"

/** The throttle rises step by step until the user sees all chosen motors turn. */
export type SpinArmMeasurement = {
  readonly motors: readonly number[]
  readonly outputChannels: readonly number[]
  /** Of the step that runs; 0 before the first. */
  readonly percent: number
  readonly phase: "sending" | "running" | "stopping"
  /** The fingerprint with which it began. */
  readonly baseline: string
  /** The percent at which it gives up. */
  readonly maximum: number
}

/** A review that waits for the user's yes, or for another one after it broke off. */
export type PendingMotorWrite = {
  readonly token: string
  readonly plan: readonly ParameterDraft[]
  /** The fingerprint of all that the plan leaves alone. */
  readonly baseline: string
}

export type MotorState = EditingState & {
  /** The user says that the propellers are off. */
  readonly acknowledged: boolean
  readonly wizard: MotorOrderWizard | undefined
  readonly measurement: SpinArmMeasurement | undefined
  /** Its end is still to be told. */
  readonly directTest: boolean
  readonly pending: PendingMotorWrite | undefined
}

export const NO_ACTIVITY = {
  wizard: undefined,
  measurement: undefined,
  directTest: false,
  pending: undefined,
}

export const FRESH_STATE: MotorState = {
  ...AT_REST,
  ...NO_ACTIVITY,
  acknowledged: false,
}

export const PROPELLER_PROMPT = "请先勾选“桨叶已移除”。"

/** A direct test or a measurement is under way. */
export const isTesting = (
  { wizard, measurement }: MotorState,
  vehicle: RuntimeSnapshot | undefined,
): boolean => measurement !== undefined || (!wizard && vehicle !== undefined && !hasNoMotorTest(vehicle))

/** A stop would have something to do. */
export const mayBeTurning = (state: MotorState, vehicle: RuntimeSnapshot | undefined): boolean =>
  state.measurement !== undefined ||
  (vehicle !== undefined && (!hasNoMotorTest(vehicle) || vehicle.motorTest.stopOverdue === true))

const KNOWN_COPTER: Guard = [
  [isVehicleThere, "请先连接飞控。"],
  [isCopter, "仅适用于 ArduCopter。"],
  [hasReferenceRelease, "等待飞控版本。"],
  [isTableComplete, "等待参数同步完成。"],
]

/** Doesn't ask whether the copter is armed: it says so during every test, and for up to a second afterwards. */
export const BENCH_GUARD: Guard = [...KNOWN_COPTER, [hasNoGuidedAction, "请先结束当前校准任务。"]]

export const writeGuard = (state: MotorState): Guard => [
  ...KNOWN_COPTER,
  // First, because a copter that tests its motors calls itself armed, and there is nothing to disarm.
  [hasNoMotorTest, "请等待电机停止。"],
  [isDisarmed, "飞控已解锁，请先锁定。"],
  [hasNoGuidedAction, "请先结束当前校准任务。"],
  [vehicle => !isTesting(state, vehicle), "请先停止电机测试。"],
  [() => state.acknowledged, PROPELLER_PROMPT],
]

export const wizardGuard = (state: MotorState): Guard => [
  ...BENCH_GUARD,
  [vehicle => !isTesting(state, vehicle), "请先停止电机测试。"],
  [() => state.acknowledged, PROPELLER_PROMPT],
  runsAsConfigured(state),
  [ofSetup(({ diagram, frameClass }) => !!diagram && !isScriptedClass(frameClass)), NEEDS_OWN_SETUP],
  [ofSetup(drivesEachMotorOnce), "电机输出映射不完整或存在重复，请先修正。"],
  [ofSetup(knowsLayoutOrder), "此布局的测试顺序未确认。"],
]

export const testGuard = (state: MotorState): Guard => [
  ...BENCH_GUARD,
  [() => state.acknowledged, PROPELLER_PROMPT],
  [() => !state.wizard, "请先结束顺序与转向助手。"],
  runsAsConfigured(state),
  [vehicle => !isTesting(state, vehicle), "电机测试正在进行。"],
  [ofSetup(knowsOutputOrder), "当前电机映射的测试顺序未确认。"],
]

/** Only a restart gives each output the protocol and the rate of its motor: until then a test proves nothing. */
const runsAsConfigured = ({ busy }: MotorState): Guard[number] => [
  vehicle => !busy && !awaitsMotorRestart(vehicle),
  "请先重启飞控并重新连接。",
]

const ofSetup = (test: (setup: MotorSetup) => boolean) => (vehicle: RuntimeSnapshot) =>
  test(readMotorSetup(vehicle))

function drivesEachMotorOnce(setup: MotorSetup): boolean {
  const motors = setup.diagram?.motors ?? []
  return (
    motors.length === setup.outputs.length &&
    motors.every(({ motorNumber }) => outputOfMotor(setup, motorNumber))
  )
}

const knowsLayoutOrder = ({ diagram }: MotorSetup): boolean =>
  diagram?.motors.every(
    ({ motorNumber }) => resolveMotorTestSequence(diagram.frameClass, diagram.frameType, motorNumber).mapped,
  ) === true

function knowsOutputOrder({ outputs, frameClass, frameType }: MotorSetup): boolean {
  const motors = outputs.map(({ motorNumber }) => motorNumber)
  return (
    motors.length > 0 &&
    new Set(motors).size === motors.length &&
    motors.every(motor => resolveMotorTestSequence(frameClass, frameType, motor).mapped)
  )
}
