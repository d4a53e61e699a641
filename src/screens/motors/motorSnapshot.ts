// All that the motor screen shows, but for the live values: those change too often, and are read by themselves.
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { guardText, hasNoMotorTest } from "../../editing/guards"
import { type LayoutMotor, MOTOR_LAYOUTS, type MotorLayout } from "../../metadata/tables/motorLayouts"
import { MOTOR_TEST_MIN_DURATION_SECONDS } from "../../runtime/motorTest/motorTestPolicy"
import { isReversed } from "./motorPlans"
import {
  MOTOR_PROTOCOL_PARAMETERS,
  type MotorParameterField,
  type MotorSetup,
  readMotorSetup,
} from "./motorSetup"
import { isTesting, type MotorState, testGuard, wizardGuard, writeGuard } from "./motorState"
import { activeNodes, directionNodes } from "./orderWizard"

export type MotorMixingSnapshot = MotorState &
  Pick<MotorSetup, "version" | "diagram" | "outputs" | "servoChannels" | "tricopter" | "reverseReason"> & {
    readonly expert: boolean
    readonly blocked: string
    readonly wizardBlocked: string
    readonly testBlocked: string
    /** A direct test or a measurement is under way. */
    readonly testing: boolean
    /** A stop would have something to do. */
    readonly mayBeTurning: boolean
    readonly activeOutputChannels: readonly number[]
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
  const { version, diagram, outputs, servoChannels, tricopter, reverseReason, field } = setup
  const isRunning = vehicle !== undefined && !hasNoMotorTest(vehicle)
  return {
    ...state,
    version,
    diagram,
    outputs,
    servoChannels,
    tricopter,
    reverseReason,
    expert,
    blocked: guardText(writeGuard(state), vehicle),
    wizardBlocked: guardText(wizardGuard(state), vehicle),
    testBlocked: guardText(testGuard(state), vehicle),
    testing: isTesting(state),
    mayBeTurning: isTesting(state) || isRunning || state.stopUnconfirmed,
    activeOutputChannels: (isRunning && vehicle.motorTest.activeOutputChannels) || [],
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
