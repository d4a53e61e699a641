// What kind of vehicle the frame parameters describe, and how many motors it should have.
import type { RuntimeSnapshot, VehicleKind } from "../../contracts/vehicle"
import {
  frameClassName,
  frameTypeName,
  isFrameTypeIgnored,
  motorCountForFrameClass,
} from "../../metadata/tables/airframes"
import { readWholeValues, type WholeValues } from "./wholeValues"

/**
 * The optional numbers are left out when unknown, while both labels are present for each kind of
 * vehicle.
 */
export type AirframeSummary = {
  /** FRAME_CLASS and FRAME_TYPE; copters only. */
  readonly frameClassValue?: number
  readonly frameTypeValue?: number
  readonly frameClassLabel: string
  readonly frameTypeLabel: string
  readonly expectedMotorCount?: number
  readonly frameTypeIgnored: boolean
}

export const NON_COPTER_AIRFRAME_LABELS = Object.freeze({
  ArduPlane: "Fixed-wing / QuadPlane",
  ArduRover: "Rover",
  ArduSub: "Sub",
})

/**
 * Compared with Q_FRAME_CLASS, not with the FRAME_CLASS of copters.
 */
const TAILSITTER_CLASS = 10

export function deriveAirframe(
  snapshot: Pick<RuntimeSnapshot, "parameters">,
  vehicle: VehicleKind | undefined,
): AirframeSummary {
  // An undefined vehicle is also handled as a copter. The comparisons narrow the type, so the
  // label lookup below cannot miss.
  if (vehicle !== "ArduPlane" && vehicle !== "ArduRover" && vehicle !== "ArduSub")
    return deriveArducopterAirframe(snapshot)
  return {
    frameClassLabel:
      vehicle === "ArduPlane"
        ? planeLabel(readWholeValues(snapshot.parameters))
        : NON_COPTER_AIRFRAME_LABELS[vehicle],
    frameTypeLabel: "—",
    frameTypeIgnored: true,
  }
}

/**
 * Also works without FRAME_CLASS or FRAME_TYPE: the table functions then receive undefined and
 * supply the labels.
 */
export function deriveArducopterAirframe(snapshot: Pick<RuntimeSnapshot, "parameters">): AirframeSummary {
  const values = readWholeValues(snapshot.parameters)
  const frameClass = values.get("FRAME_CLASS")
  const frameType = values.get("FRAME_TYPE")
  const frameTypeIgnored = isFrameTypeIgnored(frameClass)
  const expectedMotorCount = motorCountForFrameClass(frameClass)
  // Spreading false adds nothing, so an unknown value has no key at all. Comparing with undefined
  // keeps a value of 0.
  return {
    ...(frameClass !== undefined && { frameClassValue: frameClass }),
    ...(frameType !== undefined && { frameTypeValue: frameType }),
    frameClassLabel: frameClassName(frameClass),
    frameTypeLabel: `${frameTypeName(frameType)}${frameTypeIgnored ? " (ignored)" : ""}`,
    ...(expectedMotorCount !== undefined && { expectedMotorCount }),
    frameTypeIgnored,
  }
}

/**
 * Without Q_ENABLE it is open whether the plane has lift motors, so the general label stays. The
 * tailsitter test comes before the tilt test: with Q_TAILSIT_ENABLE and Q_TILT_ENABLE both 1, the
 * result is "Tailsitter QuadPlane".
 */
function planeLabel(values: WholeValues): string {
  const enabled = values.get("Q_ENABLE")
  if (enabled === undefined) return NON_COPTER_AIRFRAME_LABELS.ArduPlane
  if (enabled !== 1) return "Fixed-wing"
  if (values.get("Q_FRAME_CLASS") === TAILSITTER_CLASS || (values.get("Q_TAILSIT_ENABLE") ?? 0) >= 1)
    return "Tailsitter QuadPlane"
  return values.get("Q_TILT_ENABLE") === 1 ? "Tiltrotor QuadPlane" : "QuadPlane"
}
