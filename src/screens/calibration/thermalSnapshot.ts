// What the screen is told of the temperature calibration.
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { isLinkUp, isTableComplete } from "../../editing/guards"
import type { WriteItem } from "../../editing/writeRun"
import type { ReadParameter } from "./compasses"
import { detectedImus, type ImuTemperatures } from "./imus"
import {
  identityMatches,
  remainingSeconds,
  THERMAL_SETTINGS,
  type ThermalCalibrationRun,
  type ThermalVerdict,
  tcalId,
  thermalVerdict,
} from "./thermalRun"

/**
 * Run, vehicle, parameters and heard temperatures are combined into one value, and nothing is kept
 * between calls. It holds two lists of IMUs: one of those detected on the vehicle now read, and
 * one that follows the run's targets and goes blank when the run belongs to another vehicle.
 * Remaining time and the freshness of temperatures depend on nowMs, so a snapshot has to be built
 * anew to stay current.
 */
export type ImuThermalParameters = {
  readonly id: number
  readonly enable: number | undefined
  readonly tmin: number | undefined
  readonly tmax: number | undefined
  readonly accelCalTemp: number | undefined
  readonly gyroCalTemp: number | undefined
}

export type RunImu = ImuThermalParameters & { readonly target: number; readonly temperature: number | null }

export type ThermalRunSnapshot = ThermalCalibrationRun & {
  readonly imus: readonly RunImu[]
  readonly identityMatches: boolean
  readonly remainingSeconds: number | null
}

export type ThermalSnapshot = {
  readonly thermalSettings: readonly WriteItem[]
  /** Of each detected IMU. */
  readonly thermalParameters: readonly ImuThermalParameters[]
  readonly thermalVerdict: ThermalVerdict
  readonly thermal: ThermalRunSnapshot | null
}

export function describeThermal(
  run: ThermalCalibrationRun | undefined,
  vehicle: RuntimeSnapshot | undefined,
  read: ReadParameter,
  temperatures: ImuTemperatures,
  nowMs: number,
): ThermalSnapshot {
  // Guards everything that mixes run and vehicle: the parameters and temperatures of the run's
  // IMUs, and the phase that may override the verdict.
  const isOwn = run !== undefined && identityMatches(run, vehicle)
  const thermalParameters = detectedImus(read).map(imu => readImu(imu, read))
  const enables = thermalParameters.map(({ enable }) => enable)
  // With part of the table missing, enables of 1 and undefined would pass for "partial", so the
  // verdict stays "unknown" until all is read.
  const isKnown = isLinkUp(vehicle) && isTableComplete(vehicle)
  // What another vehicle reports is not shown as the run's.
  const imus = [...(run?.targets ?? [])].map(([imu, target]) => ({
    ...readImu(imu, id => (isOwn ? read(id) : undefined)),
    target,
    temperature: isOwn ? temperatures.celsius(imu, nowMs) : null,
  }))
  return {
    thermalSettings: THERMAL_SETTINGS.flatMap(id => {
      // A setting the vehicle lacks is left out, while one that is 0 is kept.
      const value = read(id)
      return value === undefined ? [] : { id, value }
    }),
    thermalParameters,
    thermalVerdict: isKnown ? thermalVerdict(enables, isOwn ? run.phase : undefined) : "unknown",
    thermal: run
      ? { ...run, imus, identityMatches: isOwn, remainingSeconds: remainingSeconds(run, nowMs) }
      : null,
  }
}

/**
 * IMU 1 carries its number in these ids, unlike in the sensor ids that detectedImus reads.
 */
const readImu = (imu: number, read: ReadParameter): ImuThermalParameters => ({
  id: imu,
  enable: read(tcalId(imu, "ENABLE")),
  tmin: read(tcalId(imu, "TMIN")),
  tmax: read(tcalId(imu, "TMAX")),
  accelCalTemp: read(`INS_ACC${imu}_CALTEMP`),
  gyroCalTemp: read(`INS_GYR${imu}_CALTEMP`),
})
