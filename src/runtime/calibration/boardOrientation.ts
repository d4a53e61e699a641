// Finds out how the flight controller is mounted: the vehicle is held in two or more known poses, and each of
// the standard rotations predicts what the accelerometer reads in them. The one that predicts best wins.
import {
  BOARD_ORIENTATION_OPTIONS,
  BOARD_ROTATIONS,
  type BoardRotation,
} from "../../metadata/tables/boardRotations"
import type { AccelPosture } from "../../parameters/accelerometerPostures"
import { angleBetweenDeg, isOneGravity, times, transposed, unitVector, type Vector } from "./vectors"

/** A reading in the vehicle's frame, already turned by the orientation that is set. */
export type PoseSample = { readonly pose: AccelPosture; readonly accel: Vector }

export type OrientationMatch = { readonly rotation: BoardRotation; readonly residualDeg: number }

export type BoardOrientationResult = {
  readonly status:
    | "custom-current-rotation"
    | "insufficient-poses"
    | "unsteady-samples"
    | "poses-inconsistent"
    | "no-standard-match"
    | "detected"
  /** Missing only when detected. */
  readonly reason?: string
  readonly best?: OrientationMatch
  readonly runnerUp?: OrientationMatch
  readonly alreadySet?: boolean
  /** Poses that didn't go together with the others. */
  readonly ignoredPoses?: readonly AccelPosture[]
}

/** What a sensor at rest reads in each pose, as a direction. */
export const POSE_GRAVITY_VECTORS: Readonly<Record<AccelPosture, Vector>> = Object.freeze({
  level: [0, 0, -1],
  back: [0, 0, 1],
  "nose-down": [-1, 0, 0],
  "nose-up": [1, 0, 0],
  left: [0, 1, 0],
  right: [0, -1, 0],
})

export const ORIENTATION_CANDIDATES: readonly BoardRotation[] = BOARD_ROTATIONS.filter(({ value }) =>
  BOARD_ORIENTATION_OPTIONS.some(option => option.value === value),
)

const POSE_TOLERANCE_DEG = 25

type Pose = { readonly pose: AccelPosture; readonly expected: Vector; readonly measured: Vector }

export function detectBoardOrientation(
  samples: readonly PoseSample[],
  currentOrientation: number,
  residualLimitDeg = 10,
): BoardOrientationResult {
  const current = BOARD_ROTATIONS.find(({ value }) => value === currentOrientation)
  if (!current) return { status: "custom-current-rotation", reason: customRotationText(currentOrientation) }

  const usable = usablePoses(samples)
  if (usable.length < 2)
    return usable.length === samples.length
      ? { status: "insufficient-poses", reason: TOO_FEW_POSES }
      : { status: "unsteady-samples", reason: UNSTEADY }
  if (!spansTwoAxes(usable)) return { status: "insufficient-poses", reason: SAME_AXIS }

  const chosen = largestAgreeingSet(usable)
  if (chosen.length < 2) return { status: "poses-inconsistent", reason: INCONSISTENT }
  if (!spansTwoAxes(chosen)) return { status: "insufficient-poses", reason: SAME_AXIS_LEFT }

  const matches = ORIENTATION_CANDIDATES.map(rotation => ({
    rotation,
    residualDeg: Math.max(...chosen.map(pose => predictionErrorDeg(pose, rotation, current))),
  })).sort((a, b) => a.residualDeg - b.residualDeg)
  const [first, second] = matches
  if (!first || !second || first.residualDeg > residualLimitDeg)
    return {
      status: "no-standard-match",
      reason: NO_MATCH,
      ...(first && { best: first }),
      ...(second && { runnerUp: second }),
    }

  const ignored = usable.filter(pose => !chosen.includes(pose)).map(({ pose }) => pose)
  const set = matches.find(({ rotation }) => rotation === current)
  const alreadySet = set !== undefined && set.residualDeg <= residualLimitDeg
  const best = alreadySet ? set : first
  const runnerUp = best === first ? second : first
  return {
    status: "detected",
    best,
    runnerUp,
    alreadySet,
    ...(ignored.length > 0 && { ignoredPoses: ignored }),
  }
}

/** The last steady reading of each pose, in the order in which the poses were first taken. */
function usablePoses(samples: readonly PoseSample[]): Pose[] {
  const poses = new Map<AccelPosture, Pose>()
  for (const { pose, accel } of samples) {
    const measured = unitVector(accel)
    if (measured && isOneGravity(accel))
      poses.set(pose, { pose, expected: POSE_GRAVITY_VECTORS[pose], measured })
  }
  return [...poses.values()]
}

/** Two poses along one axis leave open how the board is turned about it. */
function spansTwoAxes(poses: readonly Pose[]): boolean {
  return poses.some(a =>
    poses.some(b => {
      const apart = angleBetweenDeg(a.expected, b.expected)
      return apart > 30 && apart < 150
    }),
  )
}

/** However the board is mounted, the readings of two poses lie as far apart as the poses themselves. */
function largestAgreeingSet(poses: readonly Pose[]): readonly Pose[] {
  let largest: readonly Pose[] = []
  for (let mask = 1; mask < 1 << poses.length; mask++) {
    const subset = poses.filter((_, bit) => mask & (1 << bit))
    if (subset.length > largest.length && subset.every(a => subset.every(b => agree(a, b)))) largest = subset
  }
  return largest
}

function agree(a: Pose, b: Pose): boolean {
  const measured = angleBetweenDeg(a.measured, b.measured)
  return Math.abs(measured - angleBetweenDeg(a.expected, b.expected)) <= POSE_TOLERANCE_DEG
}

/** The board feels gravity in its own frame; the vehicle then turns that by the orientation that is set. */
function predictionErrorDeg(pose: Pose, candidate: BoardRotation, current: BoardRotation): number {
  const onBoard = times(transposed(candidate.matrix), pose.expected)
  const predicted = unitVector(times(current.matrix, onBoard))
  return predicted ? angleBetweenDeg(predicted, pose.measured) : 180
}

const customRotationText = (value: number) =>
  `AHRS_ORIENTATION is ${value}, a custom rotation. The readings are rotated by it, so the mounting cannot be worked out without knowing the custom angles. Set a standard orientation (or None) and re-run the calibration to measure it.`
const TOO_FEW_POSES =
  "At least two poses are needed. Gravity fixes which way is down but says nothing about yaw, so a level reading alone cannot tell a forward-facing board from a sideways one."
const UNSTEADY =
  "Some readings were not a steady 1g — the vehicle moved during the pose. Re-run the calibration and hold each position still."
const SAME_AXIS =
  "The poses recorded are along the same axis, which leaves rotation about gravity undetermined. Include a nose-down/up or side pose as well as level."
const INCONSISTENT =
  "Calibration steps were confirmed before the vehicle was moved into position, so the poses do not line up. Board orientation was not checked."
const SAME_AXIS_LEFT =
  "Too few usable poses to check board orientation — the ones that lined up were all along one axis, which cannot resolve yaw."
const NO_MATCH =
  "The board does not sit at any of the standard orientations — it may need a custom rotation (CUST_ROT1/2), or a pose was not held squarely."
