/*
 * Holds the name tables and the fixed airframe data to known results: labels, motor numbers, the
 * order of choices, rotations, motor layouts and parameter categories. The tests call the
 * functions and read the tables directly, without any setup. Several check an exact count, so
 * adding an entry to such a table means changing its number here as well.
 */
import { describe, expect, test } from "vitest"
import { frameClassName, isFrameTypeIgnored, motorCountForFrameClass } from "./airframes"
import { buildRcAuxFunctionOptions } from "./auxFunctions"
import { BOARD_ORIENTATION_OPTIONS, BOARD_ROTATIONS } from "./boardRotations"
import { inferParameterCategory } from "./categoryRules"
import { copterModeName, planeModeName, roverModeName, subModeName } from "./flightModes"
import { MOTOR_LAYOUTS } from "./motorLayouts"
import { names, optionsFromTable } from "./nameTable"
import { buildSerialProtocolOptions } from "./serialPorts"
import { motorNumberForServoFunction, SERVO_FUNCTION_NAMES, servoFunctionName } from "./servoFunctions"

// Mode 0 is falsy, so a lookup that tested for truth would lose it. A number without a name keeps
// its number in the text, and a mode that is not given at all reads "Unknown".
test.each([
  ["a mode", copterModeName(28), "Turtle"],
  ["mode 0, which is a mode", subModeName(0), "Stabilize"],
  ["a mode without a name", planeModeName(9), "Mode 9"],
  ["no mode yet", roverModeName(), "Unknown"],
  ["a frame class without a name", frameClassName(18), "Frame class 18"],
  ["a negative servo function", servoFunctionName(-1), "GPIO"],
])("names %s", (_name, actual, expected) => expect(actual).toBe(expected))

// The cases sit on both ends of the runs and just past them, where a wrong comparison would show:
// 40 is still motor 8, and 41 is none.
test.each([
  [33, 1],
  [40, 8],
  [41, undefined],
  [82, 9],
  [85, 12],
  [160, 13],
  [179, 32],
  [180, undefined],
  [undefined, undefined],
])("servo function %s drives motor %s", (servoFunction, motor) => {
  expect(motorNumberForServoFunction(servoFunction)).toBe(motor)
})

test("the type of a Y6 selects its motor order, that of a tricopter does nothing", () => {
  expect([5, 7, 10, 11].map(frameClass => isFrameTypeIgnored(frameClass))).toEqual([false, true, true, false])
})

describe("choices", () => {
  // The entry for -1 is given last and must still come out first, so the choices are sorted by
  // value and not by the order of the table.
  test("keep negative values first", () => {
    expect(optionsFromTable(names("0 Off", "50 Loud", "-1 None")).map(option => option.value)).toEqual([
      -1, 0, 50,
    ])
    // The highest code, 179, ends the list, and its label is counted up from the start of its run:
    // 179 - 160 + 13 = 32.
    expect(optionsFromTable(SERVO_FUNCTION_NAMES).at(-1)).toEqual({ value: 179, label: "Motor 32" })
  })

  test("put the common serial protocols first, the others by name", () => {
    const values = buildSerialProtocolOptions().map(option => option.value)
    // The first ten values are None and the nine common protocols. Then the names begin: ADSB,
    // AHRS, Airspeed, AIS, an order that ignores case.
    expect(values.slice(0, 14)).toEqual([-1, 2, 5, 16, 23, 28, 32, 37, 42, 48, 35, 36, 34, 40])
    expect(new Set(values).size).toBe(48)
  })

  // The slices check the order at the start and further down, and the length notices a function
  // that is lost or listed twice.
  test("put the common switch functions first, each part by name", () => {
    const values = buildRcAuxFunctionOptions().map(option => option.value)
    expect(values.slice(0, 4)).toEqual([0, 52, 14, 84])
    expect(values.slice(42, 46)).toEqual([151, 94, 38, 182])
    expect(values).toHaveLength(120)
  })
})

/** Half the square root of 2, as twelve decimals give it. */
const HALF_ROOT = Number(Math.SQRT1_2.toFixed(12))

describe("board rotations", () => {
  // A matrix times a board axis gives that axis in the vehicle's frame, so each column is one
  // axis. For rotation 9 the first column puts the board's x axis halfway between forward and
  // right, and the last one turns its z axis over. Rotation 41 is a pitch of 7 degrees, with
  // 0.9925 as cosine and 0.1219 as sine.
  test.each([
    [
      9,
      [
        [HALF_ROOT, HALF_ROOT, 0],
        [HALF_ROOT, -HALF_ROOT, 0],
        [0, 0, -1],
      ],
    ],
    [
      36,
      [
        [0, 0, 1],
        [-1, 0, 0],
        [0, -1, 0],
      ],
    ],
    [
      38,
      [
        [0.143038972312, 0.368776486503, -0.918446381343],
        [-0.332132777797, -0.856289421466, -0.395545502563],
        [-0.932323801216, 0.361624570082, 0],
      ],
    ],
    [
      41,
      [
        [0.992546151641, 0, 0.121869343405],
        [0, 1, 0],
        [-0.121869343405, 0, 0.992546151641],
      ],
    ],
  ])("%i turns the board's axes into the vehicle's", (value, matrix) => {
    // The numbers are compared exactly and not within a tolerance, so the table has to keep its
    // twelve decimals.
    expect(BOARD_ROTATIONS[value]?.matrix).toEqual(matrix)
  })

  // Up to 40 the index equals the value, then 41 is skipped. It stays in BOARD_ROTATIONS, so a
  // board that reports it can still be understood.
  test("46 are offered, and not the one that only older boards report", () => {
    expect(BOARD_ORIENTATION_OPTIONS).toHaveLength(46)
    expect(BOARD_ORIENTATION_OPTIONS.slice(39, 43).map(option => option.value)).toEqual([39, 40, 42, 43])
    expect(BOARD_ORIENTATION_OPTIONS[38]?.label).toBe("Yaw 293 Pitch 68 Roll 180")
    expect(BOARD_ROTATIONS[9]?.name).toBe("ROTATION_ROLL_180_YAW_45")
  })
})

describe("motor layouts", () => {
  test("cover 45 frames with 284 motors, as many as each frame class has", () => {
    expect(MOTOR_LAYOUTS).toHaveLength(45)
    expect(MOTOR_LAYOUTS.flatMap(layout => layout.motors)).toHaveLength(284)
    // A frame class without a known motor count is expected to have 0 motors, so a layout that has
    // some fails instead of being passed over. The key names the frame in the failure message.
    for (const { key, frameClass, motors } of MOTOR_LAYOUTS)
      if (frameClass !== 17) expect(motors, key).toHaveLength(motorCountForFrameClass(frameClass) ?? 0)
  })

  // The spins are joined in the order of the list, so two motors that change places fail even when
  // the totals stay equal.
  test.each([
    ["1:1", "ccw ccw cw cw"],
    ["2:0", "cw ccw cw ccw ccw cw"],
    ["2:1", "cw ccw cw ccw ccw cw"],
    ["3:1", "cw cw ccw ccw ccw ccw cw cw"],
  ])("turn the motors of frame %s the way that the firmware expects", (frame, expected) => {
    const layout = MOTOR_LAYOUTS.find(({ key }) => key === frame)
    expect(layout?.motors.map(({ spin }) => spin).join(" ")).toBe(expected)
  })

  test("stack coaxial motors in one place, one above the other", () => {
    for (const { key, motors } of MOTOR_LAYOUTS)
      for (const motor of motors.filter(({ stack }) => stack)) {
        // The filter finds the motor itself too, so a correct place gives exactly two. Sorting
        // makes the order in the layout irrelevant. A third motor there, or one without a stack,
        // breaks the match.
        const pair = motors.filter(other => other.x === motor.x && other.y === motor.y)
        expect(pair.map(({ stack }) => stack).sort(), key).toEqual(["bottom", "top"])
      }
  })
})

// INS_ leads to both filters and logging, so that prefix alone cannot decide the category. What no
// rule covers stays undefined and is not put under a default.
test.each([
  ["INS_HNTC2_ENABLE", "filters"],
  ["INS_LOG_BAT_MASK", "logging"],
  ["CUST_ROT1_ROLL", "sensors"],
  ["MODE1", "modes"],
  ["SERVO12_FUNCTION", "outputs"],
  ["NTF_LED_TYPES", "relays"],
  ["Q_FRAME_CLASS", undefined],
  ["", undefined],
])("files %s under %s", (id, category) => expect(inferParameterCategory(id)).toBe(category))
