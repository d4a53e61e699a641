import { describe, expect, test } from "vitest"
import type { ParameterEntry } from "../../contracts/parameters"
import { accelCalibrationVerdict } from "./accelCalibrationVerdict"
import { detectBoardOrientation, type PoseSample } from "./boardOrientation"
import { assessAccelSteadiness } from "./steadiness"
import type { Vector } from "./vectors"

const G = 9.80665

test.each<[string, Vector[], string]>([
  [
    "too few readings",
    [
      [0, 0, -G],
      [0, 0, -G],
    ],
    "Not enough readings yet",
  ],
  [
    "a reading that is no number",
    [
      [0, 0, -G],
      [0, Number.NaN, -G],
      [0, 0, -G],
    ],
    "Invalid",
  ],
  [
    "a moving vehicle",
    [
      [0, 0, -G],
      [0.6, 0, -G],
      [0, 0, -G],
    ],
    "still moving",
  ],
  [
    "a sensor that is far off",
    [
      [0, 0, -11.5],
      [0, 0, -11.5],
      [0, 0, -11.5],
    ],
    "Reading is 11.5 m/s²",
  ],
  [
    "a vehicle at rest",
    [
      [0.4, 0, -G],
      [0, 0, -G],
      [0, 0, -G],
    ],
    "steady",
  ],
])("steadiness of %s", (_name, readings, expected) => {
  const { steady, reason } = assessAccelSteadiness(readings)
  expect(steady ? "steady" : reason).toContain(expected)
})

describe("board orientation", () => {
  const LEVEL: PoseSample = { pose: "level", accel: [0, 0, -G] }
  /** What a board reads whose front points to the right of the vehicle. */
  const YAW_90: PoseSample[] = [
    LEVEL,
    { pose: "nose-down", accel: [0, G, 0] },
    { pose: "right", accel: [-G, 0, 0] },
  ]
  /** The same board, once the vehicle turns its readings accordingly. */
  const CORRECTED: PoseSample[] = [
    LEVEL,
    { pose: "nose-down", accel: [-G, 0, 0] },
    { pose: "right", accel: [0, -G, 0] },
  ]

  test.each<[string, PoseSample[], number, string]>([
    ["a board turned by 90 degrees", YAW_90, 0, "detected 2"],
    ["the same with the orientation set", CORRECTED, 2, "detected 2 already"],
    [
      "a wrong pose among good ones",
      [...YAW_90, { pose: "back", accel: [0, 0, -G] }],
      0,
      "detected 2 without back",
    ],
    ["a custom rotation", YAW_90, 101, "custom-current-rotation"],
    ["one pose", [LEVEL], 0, "insufficient-poses"],
    ["two poses along one axis", [LEVEL, { pose: "back", accel: [0, 0, G] }], 0, "insufficient-poses"],
    ["a pose in motion", [LEVEL, { pose: "left", accel: [0, 14, 0] }], 0, "unsteady-samples"],
    ["a pose that was never taken", [LEVEL, { pose: "nose-up", accel: [0, 0, -G] }], 0, "poses-inconsistent"],
    [
      "a board that sits askew",
      [LEVEL, { pose: "nose-down", accel: [-G * Math.cos(0.4), G * Math.sin(0.4), 0] }],
      0,
      "no-standard-match",
    ],
  ])("of %s", (_name, samples, current, expected) => {
    const { status, best, alreadySet, ignoredPoses } = detectBoardOrientation(samples, current)
    const found = status === "detected" ? ` ${best?.rotation.value}` : ""
    const without = ignoredPoses ? ` without ${ignoredPoses}` : ""
    expect(`${status}${found}${alreadySet ? " already" : ""}${without}`).toBe(expected)
  })
})

describe("calibration verdict", () => {
  const sensor = (name: string, id: number, offset: number, scale = 1) => [
    [`${name}_ID`, id],
    ...["X", "Y", "Z"].flatMap(axis => [
      [`${name}OFFS_${axis}`, axis === "X" ? offset : 0],
      [`${name}SCAL_${axis}`, scale],
    ]),
  ]

  test.each<[string, (string | number)[][], "complete" | "streaming", string]>([
    [
      "an empty first slot and a calibrated second",
      [...sensor("INS_ACC", 0, 0), ...sensor("INS_ACC2", 7, 0.1)],
      "complete",
      "calibrated",
    ],
    ["a sensor without offsets", sensor("INS_ACC", 7, 0), "complete", "not-calibrated"],
    [
      "a second sensor without scales",
      [...sensor("INS_ACC", 7, 0.1), ...sensor("INS_ACC2", 8, 0.1, 0)],
      "complete",
      "not-calibrated",
    ],
    ["a table that is still being read", sensor("INS_ACC", 7, 0.1), "streaming", "unknown"],
    ["a vehicle that doesn't say", [], "complete", "unknown"],
  ])("of %s", (_name, rows, status, verdict) => {
    const parameters = rows.map(([id, value]): ParameterEntry => {
      return { id: String(id), value: Number(value), index: 0, count: rows.length }
    })
    const parameterStats = { status, downloaded: 0, total: 0, duplicateFrames: 0 }
    expect(accelCalibrationVerdict({ parameters, parameterStats })).toBe(verdict)
  })
})
