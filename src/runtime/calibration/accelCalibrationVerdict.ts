// Whether the accelerometers were ever calibrated, as the vehicle's parameters tell.
import type { RuntimeSnapshot } from "../../contracts/vehicle"

export type AccelCalibrationVerdict = "calibrated" | "not-calibrated" | "unknown"

const AXES = ["X", "Y", "Z"]

export function accelCalibrationVerdict(
  snapshot: Pick<RuntimeSnapshot, "parameters" | "parameterStats">,
): AccelCalibrationVerdict {
  const values = new Map(snapshot.parameters.map(({ id, value }) => [id, value]))
  const read = (id: string) => {
    const value = values.get(id)
    // A value that is not a finite number counts as missing, so it leads to "unknown" below and
    // never to a verdict.
    return value !== undefined && Number.isFinite(value) ? value : undefined
  }
  let seen = false
  for (const prefix of ["INS_ACC", "INS_ACC2", "INS_ACC3"]) {
    const offsetIds = AXES.map(axis => `${prefix}OFFS_${axis}`)
    const scaleIds = AXES.map(axis => `${prefix}SCAL_${axis}`)
    const sensorId = read(`${prefix}_ID`)
    if (sensorId === undefined) {
      // A board with fewer sensors has no parameters for the others; the first one always has.
      const known = [`${prefix}_ID`, ...offsetIds, ...scaleIds].some(id => values.has(id))
      // A later sensor is skipped only when the list is complete and holds none of its seven ids.
      // An id that is present with an unreadable value still makes the answer "unknown".
      if (prefix === "INS_ACC" || known || snapshot.parameterStats.status !== "complete") return "unknown"
      continue
    }
    // If all three ids are 0, seen stays false and the answer is "unknown".
    if (sensorId === 0) continue
    const offsets = offsetIds.map(read)
    const scales = scaleIds.map(read)
    if ([...offsets, ...scales].includes(undefined)) return "unknown"
    seen = true
    // One such sensor decides without a look at later ones: offsets 0, 0, 0 with scales 1, 1, 1
    // give "not-calibrated", while offsets 0, 0, 0.1 pass.
    if (offsets.every(value => value === 0) || scales.every(value => value === 0)) return "not-calibrated"
  }
  return seen ? "calibrated" : "unknown"
}
