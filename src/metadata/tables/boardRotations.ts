// How a flight controller or a compass can sit in the vehicle.
// Vehicle axes: x forward, y to the right, z down. A matrix turns a vector from the board's axes into these.

import { toRadians } from "../../basics/numbers"
import type { ParameterOption } from "../../contracts/profiles"

export type RotationMatrix = readonly [Row, Row, Row]
type Row = readonly [number, number, number]

export type BoardRotation = { readonly value: number; readonly name: string; readonly matrix: RotationMatrix }

/** Roll, pitch and yaw in degrees, by parameter value. */
// biome-ignore format: one rotation a line
const ANGLES: readonly Row[] = [
  [0, 0, 0], // 0
  [0, 0, 45], // 1
  [0, 0, 90], // 2
  [0, 0, 135], // 3
  [0, 0, 180], // 4
  [0, 0, 225], // 5
  [0, 0, 270], // 6
  [0, 0, 315], // 7
  [180, 0, 0], // 8
  [180, 0, 45], // 9
  [180, 0, 90], // 10
  [180, 0, 135], // 11
  [0, 180, 0], // 12
  [180, 0, 225], // 13
  [180, 0, 270], // 14
  [180, 0, 315], // 15
  [90, 0, 0], // 16
  [90, 0, 45], // 17
  [90, 0, 90], // 18
  [90, 0, 135], // 19
  [270, 0, 0], // 20
  [270, 0, 45], // 21
  [270, 0, 90], // 22
  [270, 0, 135], // 23
  [0, 90, 0], // 24
  [0, 270, 0], // 25
  [0, 180, 90], // 26
  [0, 180, 270], // 27
  [90, 90, 0], // 28
  [180, 90, 0], // 29
  [270, 90, 0], // 30
  [90, 180, 0], // 31
  [270, 180, 0], // 32
  [90, 270, 0], // 33
  [180, 270, 0], // 34
  [270, 270, 0], // 35
  [90, 180, 90], // 36
  [90, 0, 270], // 37
  [90, 68, 293], // 38
  [0, 315, 0], // 39
  [90, 315, 0], // 40
  [0, 7, 0], // 41
  [45, 0, 0], // 42
  [315, 0, 0], // 43
]

/** Value 38 is named after whole degrees, but turned by these. */
const EXACT_ANGLES: ReadonlyMap<number, Row> = new Map([[38, [90, 68.8, 293.3]]])

/** The one label that does not follow its rotation: the autopilot's own list has it so. */
const LABELS: ReadonlyMap<number, string> = new Map([[38, "Yaw 293 Pitch 68 Roll 180"]])

/** A rotation that the autopilot knows but that is not offered. */
const NOT_OFFERED = 41

export const BOARD_ROTATIONS: readonly BoardRotation[] = ANGLES.map((angles, value) => ({
  value,
  name: rotationName(angles),
  matrix: rotationMatrix(EXACT_ANGLES.get(value) ?? angles),
}))

export const BOARD_ORIENTATION_OPTIONS: readonly ParameterOption[] = [
  ...ANGLES.map((angles, value) => ({ value, label: LABELS.get(value) ?? rotationLabel(angles) })).filter(
    option => option.value !== NOT_OFFERED,
  ),
  { value: 100, label: "Custom (4.1 and older)" },
  { value: 101, label: "Custom 1" },
  { value: 102, label: "Custom 2" },
]

function rotationName([roll, pitch, yaw]: Row): string {
  const turns = [roll && `ROLL_${roll}`, pitch && `PITCH_${pitch}`, yaw && `YAW_${yaw}`].filter(Boolean)
  return `ROTATION_${turns.join("_") || "NONE"}`
}

function rotationLabel([roll, pitch, yaw]: Row): string {
  const turns = [yaw && `Yaw ${yaw}`, pitch && `Pitch ${pitch}`, roll && `Roll ${roll}`].filter(Boolean)
  return turns.join(" ") || "None"
}

/** Roll acts first, then pitch, then yaw. */
function rotationMatrix([roll, pitch, yaw]: Row): RotationMatrix {
  const [sinR, cosR] = sineAndCosine(roll)
  const [sinP, cosP] = sineAndCosine(pitch)
  const [sinY, cosY] = sineAndCosine(yaw)
  return [
    row(cosY * cosP, cosY * sinP * sinR - sinY * cosR, cosY * sinP * cosR + sinY * sinR),
    row(sinY * cosP, sinY * sinP * sinR + cosY * cosR, sinY * sinP * cosR - cosY * sinR),
    row(-sinP, cosP * sinR, cosP * cosR),
  ]
}

function sineAndCosine(degrees: number): readonly [number, number] {
  const radians = toRadians(degrees)
  return [Math.sin(radians), Math.cos(radians)]
}

// Twelve decimals hide the rounding of sines, and adding 0 turns -0 into 0.
function row(...numbers: Row): Row {
  const [x, y, z] = numbers.map(number => Number(number.toFixed(12)) + 0)
  return [x ?? 0, y ?? 0, z ?? 0]
}
