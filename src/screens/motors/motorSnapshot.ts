// All that the motor screen shows, but for the live values: those change too often, and are read by themselves.
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import type { EditingSnapshot } from "../../editing/EditingController"
import { guardText } from "../../editing/guards"
import { type LayoutMotor, MOTOR_LAYOUTS, type MotorLayout } from "../../metadata/tables/motorLayouts"
import { MOTOR_TEST_MIN_DURATION_SECONDS } from "../../runtime/motorTest/motorTestPolicy"
import { isReversed } from "./motorPlans"
import {
  awaitsMotorRestart,
  MOTOR_PROTOCOL_PARAMETERS,
  type MotorParameterField,
  type MotorSetup,
  readMotorSetup,
} from "./motorSetup"
import { isTesting, type MotorState, mayBeTurning, testGuard, wizardGuard, writeGuard } from "./motorState"
import { activeNodes, directionNodes } from "./orderWizard"

export type MotorMixingSnapshot = MotorState &
  EditingSnapshot &
  Pick<
    MotorSetup,
    "version" | "isHelicopter" | "diagram" | "outputs" | "servoChannels" | "tricopter" | "reverseReason"
  > & {
    readonly expert: boolean
    readonly blocked: string
    readonly wizardBlocked: string
    readonly testBlocked: string
    readonly testing: boolean
    /** The start of a direct test waits for its answer. */
    readonly testStarting: boolean
    readonly mayBeTurning: boolean
    readonly activeOutputChannels: readonly number[]
    /** At which these turn. */
    readonly activePercent: number
    readonly testLimits: TestLimits
    readonly directionAvailable: boolean
    readonly frameClass: MotorParameterField
    readonly frameType: MotorParameterField
    readonly diagrams: readonly MotorLayout[]
    readonly activeMotors: readonly LayoutMotor[]
    readonly reversedOutputs: readonly number[]
    readonly protocol: readonly MotorParameterField[]
  }

/** In seconds. */
type TestLimits = { readonly minimum: number; readonly maximum: number }

export const testLimits = (expert: boolean): TestLimits => ({
  minimum: MOTOR_TEST_MIN_DURATION_SECONDS,
  maximum: expert ? 30 : 5,
})

export function describeMotors(
  vehicle: RuntimeSnapshot | undefined,
  state: MotorState,
  expert: boolean,
): MotorMixingSnapshot {
  const setup = readMotorSetup(vehicle)
  const { version, isHelicopter, diagram, outputs, servoChannels, tricopter, reverseReason, field } = setup
  const { status, stopOverdue, activeOutputChannels = [], throttlePercent = 0 } = vehicle?.motorTest ?? {}
  return {
    ...state,
    rebootRequired: awaitsMotorRestart(vehicle),
    // Nothing else matters until they stand still.
    error: stopOverdue ? "停止指令未获确认，请检查电机。" : state.error,
    version,
    isHelicopter,
    diagram,
    outputs,
    servoChannels,
    tricopter,
    reverseReason,
    expert,
    blocked: guardText(writeGuard(state), vehicle),
    wizardBlocked: guardText(wizardGuard(state), vehicle),
    testBlocked: guardText(testGuard(state), vehicle),
    testing: isTesting(state, vehicle),
    testStarting: state.directTest && status === "requested",
    mayBeTurning: mayBeTurning(state, vehicle),
    activeOutputChannels,
    activePercent: throttlePercent,
    testLimits: testLimits(expert),
    directionAvailable: directionNodes(setup).length > 0,
    frameClass: field("FRAME_CLASS"),
    frameType: field("FRAME_TYPE"),
    diagrams: MOTOR_LAYOUTS,
    activeMotors: activeNodes(setup, state.wizard),
    reversedOutputs: servoChannels.filter(output => isReversed(setup, output)),
    protocol: MOTOR_PROTOCOL_PARAMETERS.filter(id => expert || id !== "SERVO_BLH_3DMASK").map(field),
  }
}
