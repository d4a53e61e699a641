// Sorts the configured outputs into groups by what they do, as an overview for each kind of vehicle.
import type { VehicleKind } from "../../contracts/vehicle"
import type { OutputAssignment } from "./outputMapping"

export type OutputGroup = {
  readonly id: "primary" | "secondary" | "other"
  readonly label: string
  readonly outputs: readonly OutputAssignment[]
}

export type VehicleOutputSummary = {
  readonly title: string
  readonly description: string
  readonly groups: readonly OutputGroup[]
  readonly configuredCount: number
}

export const PLANE_PRIMARY_OUTPUT_FUNCTIONS: readonly number[] = Object.freeze([4, 19, 21, 70, 73, 74])
export const PLANE_SECONDARY_OUTPUT_FUNCTIONS: readonly number[] = Object.freeze([
  2, 3, 16, 17, 24, 25, 77, 78, 79, 80, 86, 87,
])
export const ROVER_PRIMARY_OUTPUT_FUNCTIONS: readonly number[] = Object.freeze([26, 70, 73, 74])
export const SUB_THRUSTER_OUTPUT_FUNCTIONS: readonly number[] = Object.freeze([
  33, 34, 35, 36, 37, 38, 39, 40,
])

type Layout = {
  readonly title: string
  readonly subject: string
  readonly primary: readonly number[]
  readonly primaryLabel: string
  readonly secondary: readonly number[]
  readonly secondaryLabel: string
}

const NO_SECONDARY = { secondary: [], secondaryLabel: "" }

const PLANE: Layout = {
  title: "Fixed-wing / QuadPlane outputs",
  subject: "Control-surface and throttle",
  primary: PLANE_PRIMARY_OUTPUT_FUNCTIONS,
  primaryLabel: "Primary flight controls",
  secondary: PLANE_SECONDARY_OUTPUT_FUNCTIONS,
  secondaryLabel: "Secondary surfaces",
}

const ROVER: Layout = {
  title: "Rover outputs",
  subject: "Steering and throttle",
  primary: ROVER_PRIMARY_OUTPUT_FUNCTIONS,
  primaryLabel: "Steering & throttle",
  ...NO_SECONDARY,
}

const SUB: Layout = {
  title: "Sub outputs",
  subject: "Thruster and accessory",
  primary: SUB_THRUSTER_OUTPUT_FUNCTIONS,
  primaryLabel: "Thrusters",
  ...NO_SECONDARY,
}

const ANY_OTHER: Layout = {
  title: "Vehicle outputs",
  subject: "Output",
  primary: [],
  primaryLabel: "Outputs",
  ...NO_SECONDARY,
}

const LAYOUTS: Readonly<Record<VehicleKind, Layout>> = {
  ArduPlane: PLANE,
  ArduRover: ROVER,
  ArduSub: SUB,
  ArduCopter: ANY_OTHER,
  Unknown: ANY_OTHER,
}

export function buildVehicleOutputSummary(
  vehicle: VehicleKind | undefined,
  outputs: readonly OutputAssignment[],
): VehicleOutputSummary {
  const layout = LAYOUTS[vehicle ?? "Unknown"]
  return {
    title: layout.title,
    description: `${layout.subject} assignments read from SERVOn_FUNCTION. Edit them in the Servos tab.`,
    groups: groupVehicleOutputs(
      outputs,
      layout.primary,
      layout.secondary,
      layout.primaryLabel,
      layout.secondaryLabel,
    ),
    configuredCount: outputs.filter(({ kind }) => kind !== "unused").length,
  }
}

function groupVehicleOutputs(
  outputs: readonly OutputAssignment[],
  primary: readonly number[],
  secondary: readonly number[],
  primaryLabel: string,
  secondaryLabel: string,
): readonly OutputGroup[] {
  const groupOf = ({ functionValue }: OutputAssignment): OutputGroup["id"] => {
    if (primary.includes(functionValue)) return "primary"
    return secondary.includes(functionValue) ? "secondary" : "other"
  }
  const configured = outputs.filter(({ kind }) => kind !== "unused")
  const labels = { primary: primaryLabel, secondary: secondaryLabel, other: "Other outputs" }
  return (["primary", "secondary", "other"] as const)
    .map(id => ({ id, label: labels[id], outputs: configured.filter(output => groupOf(output) === id) }))
    .filter(group => group.outputs.length > 0)
}
