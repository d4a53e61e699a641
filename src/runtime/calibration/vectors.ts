// Just enough vector arithmetic to compare directions.

import { clamp } from "../../basics/numbers"
import { RADIANS_TO_DEGREES } from "../../parameters/accelerometerPostures"
import { STANDARD_GRAVITY_MSS } from "../telemetry/motion"

export type Vector = readonly [x: number, y: number, z: number]
export type Matrix = readonly (readonly number[])[]

export const norm = (v: Vector): number => Math.hypot(...v)

/** Nothing for a vector without a direction. */
export function unitVector(v: Vector): Vector | undefined {
  const length = norm(v)
  return length > 1e-6 ? [v[0] / length, v[1] / length, v[2] / length] : undefined
}

export const times = (matrix: Matrix, v: Vector): Vector => [
  dot(matrix[0], v),
  dot(matrix[1], v),
  dot(matrix[2], v),
]

export const transposed = (matrix: Matrix): Matrix =>
  [0, 1, 2].map(column => matrix.map(row => row[column] ?? 0))

/** Of two unit vectors. */
export function angleBetweenDeg(a: Vector, b: Vector): number {
  return Math.acos(clamp(dot(a, b), -1, 1)) * RADIANS_TO_DEGREES
}

/** Does a sensor at rest read this? 15 % are left for one that was never calibrated. */
export const isOneGravity = (accel: Vector): boolean =>
  Math.abs(norm(accel) - STANDARD_GRAVITY_MSS) <= 0.15 * STANDARD_GRAVITY_MSS

function dot(a: readonly number[] = [], b: readonly number[]): number {
  return a.reduce((sum, value, index) => sum + value * (b[index] ?? 0), 0)
}
