import { Euler, Vector3 } from "three"
import { expect, test } from "vitest"
import { type Angles, easeTowards, exactPose, type Pose, stickPose } from "./pose"

const QUARTER = Math.PI / 2

/** Where a point of the level model goes, in whole steps. */
const move = ({ x, y, z }: Pose, from: readonly [number, number, number]) =>
  new Vector3(...from)
    .applyEuler(new Euler(x, y, z, "YXZ"))
    .toArray()
    .map(value => Math.round(value) + 0)

const NOSE = [0, 0, -1] as const
const RIGHT_WING = [1, 0, 0] as const

test.each<[string, Angles, readonly [number, number, number], readonly number[]]>([
  ["level, the nose points away", [0, 0, 0], NOSE, [0, 0, -1]],
  ["heading east, the nose points right", [0, 0, QUARTER], NOSE, [1, 0, 0]],
  ["a positive pitch lifts the nose", [0, QUARTER, 0], NOSE, [0, 1, 0]],
  ["a positive roll lowers the right wing", [QUARTER, 0, 0], RIGHT_WING, [0, -1, 0]],
])("%s", (_name, angles, point, expected) => {
  expect(move(exactPose(angles), point)).toEqual(expected)
})

test("follows a stick smoothly, and arrives", () => {
  const target = stickPose([1, 0, 0])
  let pose: Pose = { x: 0, y: 0, z: 0 }
  for (let frame = 0; frame < 10; frame++) pose = easeTowards(pose, target)
  expect(pose.z / -0.65).toBeCloseTo(1 - 0.85 ** 10)
  for (let frame = 0; frame < 60; frame++) pose = easeTowards(pose, target)
  expect(pose).toEqual(target)
})
