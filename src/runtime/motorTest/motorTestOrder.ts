// A motor test names a motor by its place in the test order, which runs around the frame, and not by its number.
// This table tells the place of each motor for the frames whose order is known.

import { wholeNumbers } from "../../basics/numbers"
import { MOTOR_LAYOUTS } from "../../metadata/tables/motorLayouts"

export type MotorTestSequenceNumber = {
  /** What the command names. */
  readonly sequence: number
  /** False when no order is known and the motor's own number is sent. */
  readonly mapped: boolean
}

type OrderByType = Readonly<Record<number, readonly number[]>>

const QUAD_X = [1, 3, 4, 2]
const QUAD_PLUS = [2, 4, 1, 3]
const HEXA_X = [2, 5, 6, 3, 1, 4]
const OCTA_X = [1, 5, 2, 4, 8, 6, 7, 3]
const OCTA_QUAD_X = [1, 7, 5, 3, 8, 2, 4, 6]

/** By FRAME_CLASS and FRAME_TYPE. The first entry belongs to M1. */
export const FRAME_MOTOR_TEST_ORDER: Readonly<Record<number, OrderByType>> = Object.freeze({
  1: {
    0: QUAD_PLUS,
    1: QUAD_X,
    2: QUAD_X,
    3: QUAD_X,
    12: [2, 1, 3, 4],
    13: [1, 4, 3, 2],
    14: inOrder(4),
    16: QUAD_PLUS,
    17: QUAD_X,
    18: [2, 1, 3, 4],
  },
  2: {
    0: [1, 4, 5, 2, 6, 3],
    1: HEXA_X,
    3: HEXA_X,
    13: [1, 6, 5, 4, 3, 2],
    14: inOrder(6),
  },
  3: {
    0: OCTA_X,
    1: OCTA_X,
    2: [7, 3, 6, 4, 8, 2, 1, 5],
    3: OCTA_X,
    13: [1, 8, 7, 6, 5, 4, 3, 2],
    14: inOrder(8),
    15: [5, 1, 6, 8, 4, 2, 3, 7],
  },
  4: {
    0: OCTA_QUAD_X,
    1: OCTA_QUAD_X,
    2: OCTA_QUAD_X,
    3: OCTA_QUAD_X,
    12: [3, 1, 5, 7, 4, 2, 6, 8],
    14: inOrder(8),
    18: [3, 1, 5, 7, 4, 2, 6, 8],
    20: OCTA_QUAD_X,
  },
  5: { 10: inOrder(6), 11: [3, 1, 5, 4, 2, 6] },
  12: { 0: inOrder(12), 1: inOrder(12) },
  14: { 0: inOrder(10), 1: inOrder(10), 14: inOrder(10) },
})

/** For every frame type without an order of its own. */
export const Y6_DEFAULT_TEST_ORDER: readonly number[] = Object.freeze([2, 5, 6, 4, 1, 3])

const TRI = 7
const Y6 = 5
const BICOPTER = 10
/** Its diagrams show another order than its firmware uses. */
const DIAGRAM_ONLY_CLASS = 17
const BICOPTER_ORDER: readonly number[] = [3, 1]

export function resolveMotorTestSequence(
  frameClass: number | undefined,
  frameType: number | undefined,
  motor: number,
): MotorTestSequenceNumber {
  const unmapped = { sequence: motor, mapped: false }
  if (frameClass === undefined || frameType === undefined || !Number.isInteger(motor) || motor < 1)
    return unmapped
  const sequence =
    listedOrder(Math.round(frameClass), Math.round(frameType))?.[motor - 1] ??
    diagramOrder(Math.round(frameClass), Math.round(frameType), motor)
  return sequence === undefined ? unmapped : { sequence, mapped: true }
}

function listedOrder(frameClass: number, frameType: number): readonly number[] | undefined {
  if (frameClass === BICOPTER) return BICOPTER_ORDER
  return (
    FRAME_MOTOR_TEST_ORDER[frameClass]?.[frameType] ?? (frameClass === Y6 ? Y6_DEFAULT_TEST_ORDER : undefined)
  )
}

function diagramOrder(frameClass: number, frameType: number, motor: number): number | undefined {
  if (frameClass === DIAGRAM_ONLY_CLASS) return undefined
  const drawnType = frameClass === TRI && frameType !== 6 ? 0 : frameType
  const layout = MOTOR_LAYOUTS.find(each => each.frameClass === frameClass && each.frameType === drawnType)
  return layout?.motors.find(({ motorNumber }) => motorNumber === motor)?.testOrder
}

function inOrder(motors: number): readonly number[] {
  return wholeNumbers(1, motors)
}
