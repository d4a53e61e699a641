// Arithmetic in three dimensions.
import { toRadians } from "../../basics/numbers"

/**
 * Plain number triples in a fixed order; the functions here return new ones and never change their
 * input.
 */
export type Vector = readonly [x: number, y: number, z: number]

/** Angles in degrees. */
export function rotateEarthToBody([x, y, z]: Vector, roll: number, pitch: number, yaw: number): Vector {
  const [sinRoll, cosRoll] = sinCos(roll)
  const [sinPitch, cosPitch] = sinCos(pitch)
  const [sinYaw, cosYaw] = sinCos(yaw)
  // Turns by yaw first, then pitch, then roll, multiplied out into one matrix. With roll and pitch
  // 0 and yaw 90, the vector [1, 0, 0] becomes about [0, -1, 0], and z passes through unchanged.
  return [
    cosPitch * cosYaw * x + cosPitch * sinYaw * y - sinPitch * z,
    (sinRoll * sinPitch * cosYaw - cosRoll * sinYaw) * x +
      (sinRoll * sinPitch * sinYaw + cosRoll * cosYaw) * y +
      sinRoll * cosPitch * z,
    (cosRoll * sinPitch * cosYaw + sinRoll * sinYaw) * x +
      (cosRoll * sinPitch * sinYaw - sinRoll * cosYaw) * y +
      cosRoll * cosPitch * z,
  ]
}

/**
 * The matrix is given as its three rows, so each result component is one row's dot product with
 * the vector.
 */
export function multiplyMatrixVector(
  [top, middle, bottom]: readonly [Vector, Vector, Vector],
  vector: Vector,
): Vector {
  return [dot(top, vector), dot(middle, vector), dot(bottom, vector)]
}

export function vectorNorm(vector: Vector): number {
  return Math.sqrt(dot(vector, vector))
}

function dot(one: Vector, other: Vector): number {
  return one[0] * other[0] + one[1] * other[1] + one[2] * other[2]
}

function sinCos(degrees: number): readonly [sin: number, cos: number] {
  const angle = toRadians(degrees)
  return [Math.sin(angle), Math.cos(angle)]
}
