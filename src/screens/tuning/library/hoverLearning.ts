// A copter learns in two flights: first its hover throttle, then how far vibration shifts its vertical acceleration.
// Its parameters tell how far it has come.
import { withoutUndefined } from "../../../basics/records"
import type { RuntimeSnapshot } from "../../../contracts/vehicle"
import { finiteParameterValue } from "./finiteParameterValue"

/**
 * This and the next are bits of ACC_ZBIAS_LEARN, so a value of 3 holds both.
 */
export const ACC_ZBIAS_LEARN_SAVE = 1
export const ACC_ZBIAS_LEARN_USE = 2
export const MOT_HOVER_LEARN_DISABLED = 0
export const MOT_HOVER_LEARN_AND_SAVE = 2
export const MOT_THST_HOVER_DEFAULT = 0.35
/** Nothing is learned in these: the pilot holds the throttle. */
export const HOVER_LEARN_BLIND_MODES: readonly string[] = Object.freeze([
  "Stabilize",
  "Acro",
  "Drift",
  "SystemID",
  "Turtle",
])

export type HoverLearnState = {
  readonly stage: "flight-1" | "flight-1-review" | "flight-2" | "flight-2-review" | "complete" | "unknown"
  readonly hoverLearn?: number
  /**
   * Also true when the vehicle does not report MOT_HOVER_LEARN; hoverLearn is then absent.
   */
  readonly hoverLearnArmed: boolean
  readonly supported: boolean
  readonly valtSupported: boolean
  readonly zbiasLearn?: number
  readonly hoverThrottle?: number
  readonly biasParamIds: readonly string[]
  readonly biasLearned: boolean
  readonly ekfType?: number
  readonly blindMode?: string
}

export function deriveHoverLearnState(
  snapshot: Pick<RuntimeSnapshot, "parameters" | "vehicle">,
): HoverLearnState {
  const { parameters, vehicle } = snapshot
  const zbiasLearn = finiteParameterValue(snapshot, "ACC_ZBIAS_LEARN")
  const hoverThrottle = finiteParameterValue(snapshot, "MOT_THST_HOVER")
  const hoverLearn = finiteParameterValue(snapshot, "MOT_HOVER_LEARN")
  // The digit is optional, so INS_ACC_VRFB_Z and INS_ACC2_VRFB_Z both match.
  const biases = parameters.filter(({ id }) => /ACC\d?_VRFB_Z$/.test(id))
  // Zero means that nothing is learned yet. One sensor with another value is enough.
  const biasLearned = biases.some(({ value }) => Number.isFinite(value) && value !== 0)
  // A missing ACC_ZBIAS_LEARN counts as 0 for the stage, which then follows from the hover
  // throttle; supported keeps the two cases apart. The blind mode is given only while the vehicle
  // is armed.
  return withoutUndefined({
    stage: stageOf(zbiasLearn ?? 0, biasLearned, hoverThrottle),
    hoverLearn,
    hoverLearnArmed: hoverLearn === undefined || hoverLearn >= MOT_HOVER_LEARN_AND_SAVE,
    supported: zbiasLearn !== undefined,
    valtSupported: parameters.some(({ id }) => id === "VALT_POS_EXPO"),
    zbiasLearn,
    hoverThrottle,
    biasParamIds: biases.map(({ id }) => id),
    biasLearned,
    ekfType: finiteParameterValue(snapshot, "AHRS_EKF_TYPE"),
    blindMode: vehicle?.armed ? HOVER_LEARN_BLIND_MODES.find(mode => mode === vehicle.flightMode) : undefined,
  })
}

/**
 * The save bit is tested first, so 3 is still the second flight and only 2 without it is complete.
 * The hover throttle decides when neither bit is set.
 */
function stageOf(
  zbiasLearn: number,
  biasLearned: boolean,
  hoverThrottle: number | undefined,
): HoverLearnState["stage"] {
  if (zbiasLearn & ACC_ZBIAS_LEARN_SAVE) return biasLearned ? "flight-2-review" : "flight-2"
  if (zbiasLearn & ACC_ZBIAS_LEARN_USE) return "complete"
  if (hoverThrottle === undefined) return "unknown"
  // The vehicle's 0.35 may come as a 32-bit float, a few billionths off, and must still count as
  // the default. 0.28 is 0.07 away and was learned or set.
  return Math.abs(hoverThrottle - MOT_THST_HOVER_DEFAULT) > 1e-6 ? "flight-1-review" : "flight-1"
}
