// One temperature calibration, as a value. The vehicle learns only after a restart with INS_TCALn_ENABLE at 2, and
// sets that to 1 when it is done, or to 0 when it has failed. So a run outlives restarts and links.
import type { IsCurrent } from "../../basics/Turns"
import type { RuntimeSnapshot, VehicleStart } from "../../contracts/vehicle"
import type { WriteItem } from "../../editing/writeRun"

export type ThermalPhase =
  "preparing" | "awaiting-reboot" | "running" | "stopping" | "complete" | "stopped" | "failed"

export type ThermalStartRequest = {
  /** By IMU, in °C. The vehicle overwrites its own copy with the temperature reached. */
  readonly targets: ReadonlyMap<number, number>
  /** 0 for no automatic stop. */
  readonly minutes: number
  readonly settings: readonly WriteItem[]
}

export type ThermalCalibrationRun = {
  readonly owner: RunOwner
  readonly phase: ThermalPhase
  readonly targets: ThermalStartRequest["targets"]
  /** Counted from the first sign of learning; 0 for no automatic stop. */
  readonly durationMs: number
  readonly restoreSettings: readonly WriteItem[]
  /** The vehicle's start in which the preparation has ended. It learns from the next one. */
  readonly preparedIn: VehicleStart | undefined
  readonly learningAt: number | null
  /** The link was lost or replaced, which alone says nothing of the vehicle. */
  readonly reconnected: boolean
  readonly stopRequested: boolean
  readonly failed: boolean
  /** A parameter that was sent but never said back: the vehicle may hold either value. */
  readonly unconfirmedId: string | null
  /** What the vehicle said last about it. */
  readonly report: string
}

export type RunOwner = {
  readonly systemId: number | undefined
  readonly componentId: number | undefined
  /** Empty for a board without one; missing until the board has introduced itself. */
  readonly uid: string | undefined
  readonly isSameLink: IsCurrent
}

export type ThermalVerdict = "unknown" | "calibrated" | "not-calibrated" | "learning" | "enabled" | "partial"

type Enables = readonly (number | undefined)[]

export const TCAL = { OFF: 0, ON: 1, LEARN: 2 } as const
export const THERMAL_SETTINGS: readonly string[] = ["LOG_DISARMED", "BRD_HEAT_TARG"]

export const tcalId = (imu: number, name: "ENABLE" | "TMIN" | "TMAX"): string => `INS_TCAL${imu}_${name}`

export const isUnderWay = ({ phase }: ThermalCalibrationRun): boolean =>
  phase !== "complete" && phase !== "stopped" && phase !== "failed"

export const awaitsStop = (run: ThermalCalibrationRun): boolean => run.stopRequested && isUnderWay(run)

export function ownerOf({ vehicle, hardware: { board } }: RuntimeSnapshot, isSameLink: IsCurrent): RunOwner {
  const uid = board && (board.uid ?? "")
  return { systemId: vehicle?.systemId, componentId: vehicle?.componentId, uid, isSameLink }
}

/** A board without UID can be told from others only by its link. */
export function identityMatches(
  { owner }: ThermalCalibrationRun,
  vehicle: RuntimeSnapshot | undefined,
): boolean {
  const now = vehicle && ownerOf(vehicle, owner.isSameLink)
  if (!now || now.systemId !== owner.systemId || now.componentId !== owner.componentId) return false
  if (owner.uid === undefined) return owner.isSameLink()
  return now.uid === owner.uid && (owner.uid !== "" || owner.isSameLink())
}

export function markThermalRunning(run: ThermalCalibrationRun, nowMs: number): ThermalCalibrationRun {
  return { ...run, learningAt: run.learningAt ?? nowMs, phase: run.stopRequested ? run.phase : "running" }
}

/** The run after a look at INS_TCALn_ENABLE of its IMUs. */
export function reconcile(
  before: ThermalCalibrationRun,
  start: VehicleStart | undefined,
  enables: Enables,
  nowMs: number,
): ThermalCalibrationRun {
  const isLearning = enables.includes(TCAL.LEARN)
  const { preparedIn } = before
  const hasRestarted = preparedIn !== undefined && start !== undefined && start !== preparedIn
  const run = hasRestarted && isLearning ? markThermalRunning(before, nowMs) : before
  const couldLearn = hasRestarted || run.learningAt !== null
  if (run.stopRequested) return run
  if ((couldLearn || run.reconnected) && enables.includes(TCAL.OFF))
    return { ...run, failed: true, stopRequested: isLearning, phase: isLearning ? "stopping" : "failed" }
  return couldLearn && enables.every(enable => enable === TCAL.ON) ? { ...run, phase: "complete" } : run
}

/** Null without an automatic stop. */
export function remainingSeconds(
  { durationMs, learningAt }: ThermalCalibrationRun,
  nowMs: number,
): number | null {
  if (durationMs === 0) return null
  return Math.ceil(Math.max(0, durationMs - (nowMs - (learningAt ?? nowMs))) / 1000)
}

/** `phase` is that of this vehicle's own run, if it has had one. */
export function thermalVerdict(enables: Enables, phase: ThermalPhase | undefined): ThermalVerdict {
  if (phase === "complete") return "calibrated"
  if (phase === "stopped" || phase === "failed") return "not-calibrated"
  if (enables.length === 0) return "unknown"
  if (enables.includes(TCAL.LEARN)) return "learning"
  if (enables.includes(TCAL.ON)) return enables.every(enable => enable === TCAL.ON) ? "enabled" : "partial"
  return enables.every(enable => enable === TCAL.OFF) ? "not-calibrated" : "unknown"
}
