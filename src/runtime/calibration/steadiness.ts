// Tells from a short run of accelerometer readings whether the vehicle is held still.
import { isOneGravity, norm, type Vector } from "./vectors"

export type AccelSteadiness = {
  readonly steady: boolean
  /** The mean reading; only when steady. */
  readonly accel?: Vector
  /** Of the axis that moved most, in m/s². */
  readonly spreadMss: number
  /** Only when not steady. */
  readonly reason?: string
}

export function assessAccelSteadiness(readings: readonly Vector[], spreadLimitMss = 0.5): AccelSteadiness {
  const unsteady = (spreadMss: number, reason: string) => ({ steady: false, spreadMss, reason })
  if (readings.length < 3) return unsteady(0, "Not enough readings yet — hold the pose still.")
  if (!readings.every(reading => reading.every(Number.isFinite)))
    return unsteady(Number.POSITIVE_INFINITY, "Invalid accelerometer readings.")
  const axes = ([0, 1, 2] as const).map(axis => readings.map(reading => reading[axis]))
  const spreadMss = Math.max(...axes.map(values => Math.max(...values) - Math.min(...values)))
  if (spreadMss > spreadLimitMss)
    return unsteady(spreadMss, "The vehicle is still moving — hold the pose steady.")
  const [x = 0, y = 0, z = 0] = axes.map(values => values.reduce((sum, value) => sum + value) / values.length)
  const accel: Vector = [x, y, z]
  if (isOneGravity(accel)) return { steady: true, accel, spreadMss }
  const reading = norm(accel).toFixed(1)
  return unsteady(
    spreadMss,
    `Reading is ${reading} m/s² rather than about 9.8 — check the accelerometer calibration.`,
  )
}
