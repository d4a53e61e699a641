// The wizard spins one motor after the other and asks where it sits, or whether it turns the right way. This is what
// it knows, and how each answer adds to it. The spinning is the controller's.
import { refuse } from "../../editing/guards"
import type { LayoutMotor } from "../../metadata/tables/motorLayouts"
import {
  cannotReverse,
  isReversed,
  type MotorMapping,
  type MotorValues,
  mappingValues,
  NO_REVERSAL_IN_3D,
  type ReverseFlags,
  reverseValues,
} from "./motorPlans"
import { type MotorSetup, outputOfMotor } from "./motorSetup"

export const WIZARD_KINDS = ["both", "order", "direction"] as const
export type WizardKind = (typeof WIZARD_KINDS)[number]

export type MotorOrderWizard = {
  readonly kind: WizardKind
  readonly phase: "ready" | "spinning" | "answer" | "review"
  /** Into `activeNodes`. */
  readonly step: number
  readonly pass: "order" | "direction"
  readonly throttle: number
  readonly mapping: MotorMapping
  readonly reversed: ReverseFlags
  /** The fingerprint with which it began. */
  readonly baseline: string
}

export const NO_FIXED_SPIN = "此布局未规定固定转向。"

export const directionNodes = ({ diagram }: MotorSetup): readonly LayoutMotor[] =>
  diagram?.motors.filter(({ spin }) => spin !== "none") ?? []

/** The positions that the present pass walks through. */
export const activeNodes = (
  setup: MotorSetup,
  wizard: MotorOrderWizard | undefined,
): readonly LayoutMotor[] =>
  wizard?.pass === "direction" ? directionNodes(setup) : (setup.diagram?.motors ?? [])

export function checkThrottle(percent: number): void {
  if (!(percent >= 1 && percent <= 100)) throw new Error("油门须为 1–100%。")
}

export function newWizard(setup: MotorSetup, kind: WizardKind, throttle: number): MotorOrderWizard {
  checkThrottle(throttle)
  if (kind !== "order") checkReversible(setup, kind)
  const knowsOrder = kind === "direction"
  const assigned = setup.outputs.map(({ motorNumber, channelNumber }) => [motorNumber, channelNumber])
  return {
    kind,
    phase: "ready",
    step: 0,
    pass: knowsOrder ? "direction" : "order",
    throttle,
    mapping: knowsOrder ? Object.fromEntries(assigned) : {},
    reversed: {},
    baseline: setup.fingerprint,
  }
}

/** Before the first motor spins, and not after the last. */
function checkReversible(setup: MotorSetup, kind: WizardKind): void {
  refuse(setup.reverseReason)
  const positions = directionNodes(setup).map(({ motorNumber }) => motorNumber)
  if (positions.length === 0) throw new Error(NO_FIXED_SPIN)
  // Until the order is known, any output may turn out to drive one of these positions.
  const asked = setup.outputs.filter(({ motorNumber }) => kind === "both" || positions.includes(motorNumber))
  if (asked.some(({ channelNumber }) => cannotReverse(setup, channelNumber)))
    throw new Error(NO_REVERSAL_IN_3D)
}

/** The output that spins at this step. Directions are checked by the order just found, which is not yet written. */
export function currentOutput(setup: MotorSetup, wizard: MotorOrderWizard): number {
  const motor = activeNodes(setup, wizard)[wizard.step]?.motorNumber ?? 0
  return (wizard.pass === "direction" ? wizard.mapping[motor] : outputOfMotor(setup, motor)) ?? 0
}

/** The answer is the position of the motor that spun, or whether it turned as drawn. */
export function withAnswer(
  setup: MotorSetup,
  wizard: MotorOrderWizard,
  answer: number | boolean,
): MotorOrderWizard {
  const nodes = activeNodes(setup, wizard)
  const output = currentOutput(setup, wizard)
  let { mapping, reversed } = wizard
  if (wizard.pass === "order") {
    const position = nodes.find(({ motorNumber }) => motorNumber === answer)?.motorNumber
    if (position === undefined || position in mapping) throw new Error("请选择尚未分配的电机位置。")
    mapping = { ...mapping, [position]: output }
  } else {
    if (typeof answer !== "boolean") throw new Error("请选择转向是否正确。")
    reversed = { ...reversed, [output]: isReversed(setup, output) === answer }
  }
  const next = { ...wizard, mapping, reversed, step: wizard.step + 1 }
  if (next.step < nodes.length) return { ...next, phase: "ready" }
  if (wizard.kind === "both" && wizard.pass === "order")
    return { ...next, pass: "direction", step: 0, phase: "ready" }
  return { ...next, phase: "review" }
}

export const wizardValues = (
  setup: MotorSetup,
  { kind, mapping, reversed }: MotorOrderWizard,
): MotorValues => ({
  ...mappingValues(setup, mapping),
  ...(kind !== "order" && reverseValues(setup, reversed)),
})
