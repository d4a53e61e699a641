// Where each motor of a multicopter sits, which way it turns, and when the motor test reaches it.
// A top view with the nose up: x grows to the right, y grows toward the tail, (0, 0) is the centre.
// Only the proportions matter: whoever draws a layout scales it to its largest coordinate.

export type MotorLayout = {
  /** Frame class and frame type, such as "1:0". */
  readonly key: string
  /**
   * The motor count can't stand in for the class: classes 3 and 4 both have eight motors, each in
   * a place of its own in class 3 and in stacked pairs in class 4.
   */
  readonly frameClass: number
  /**
   * Has a meaning only within its class: type 1 is an X with four motors under class 1 and an X
   * with six under class 2. The numbers have gaps, such as the one from 6 to 12 in class 1, so
   * they can't serve as an index.
   */
  readonly frameType: number
  readonly label: string
  /**
   * Lines to draw, not a list that runs parallel to the motors: the H frame "1:3" has three lines
   * for four motors. Only where the lines were derived from the motors does the line at an index
   * end at the motor with the same index.
   */
  readonly arms: readonly Arm[]
  /**
   * Kept in the order of the frame's text, which runs by motor number and not by test order. Look
   * a motor up by its number rather than by position: a tricopter has motors 1, 2 and 4, so motor
   * 4 is at index 2.
   */
  readonly motors: readonly LayoutMotor[]
}

/** A straight line: x and y of its start, x and y of its end. */
export type Arm = readonly [number, number, number, number]

/**
 * The two motors of a coaxial pair are two entries with equal x and y, told apart by their stack.
 * A drawing that puts one mark on each place has to gather both, or the second covers the first.
 */
export type LayoutMotor = {
  /**
   * Counts from 1 and is not the place in the motor test: on QUAD X motor 2 sits at the rear left
   * and comes third in the test. Taking one for the other would point at a motor that isn't the
   * one turning.
   */
  readonly motorNumber: number
  /**
   * Negative is left of the centre. The largest coordinate differs between frames, 0.64167 on QUAD
   * X and 1.155 on DECA PLUS, so one fixed scale would draw them at different sizes.
   */
  readonly x: number
  /**
   * Negative is toward the nose, which fits a screen where y grows downward: motor 1 of QUAD X has
   * y -0.64167 and is at the front. Flipping the sign would swap front and rear motors and make
   * the spin directions look mirrored.
   */
  readonly y: number
  /** Seen from above; "none" where the frame fixes no direction. */
  readonly spin: "cw" | "ccw" | "none"
  /** On coaxial frames: the upper or the lower of two motors in one place. */
  readonly stack?: "top" | "bottom"
  /** Position in the autopilot's motor test. */
  readonly testOrder: number
}

/** Frame class, frame type, name, and for each motor: number, x, y, spin, test order, layer. */
// biome-ignore format: one frame a line
const FRAMES: readonly (readonly [number, number, string, string])[] = [
  [1, 0, "QUAD PLUS", "1 0.64167 0 ccw 2, 2 -0.64167 0 ccw 4, 3 0 -0.64167 cw 1, 4 0 0.64167 cw 3"],
  [1, 1, "QUAD X", "1 0.64167 -0.64167 ccw 1, 2 -0.64167 0.64167 ccw 3, 3 -0.64167 -0.64167 cw 4, 4 0.64167 0.64167 cw 2"],
  [1, 2, "QUAD V", "1 0.70583 -0.64167 ccw 1, 2 -0.44917 0.64167 ccw 3, 3 -0.70583 -0.64167 cw 4, 4 0.44917 0.64167 cw 2"],
  [1, 3, "QUAD H", "1 0.64167 -0.64167 cw 1, 2 -0.64167 0.64167 cw 3, 3 -0.64167 -0.64167 ccw 4, 4 0.64167 0.64167 ccw 2"],
  [1, 4, "QUAD V TAIL", "1 0.64167 -0.34137 none 1, 2 -0.51333 0.4235 cw 3, 3 -0.64167 -0.34137 none 4, 4 0.51333 0.4235 ccw 2"],
  [1, 5, "QUAD A TAIL", "1 0.64167 -0.34137 none 1, 2 -0.51333 0.64167 ccw 3, 3 -0.64167 -0.34137 none 4, 4 0.51333 0.64167 cw 2"],
  [1, 6, "QUAD PLUS (REVERSED)", "1 0.64167 0 cw 2, 2 -0.64167 0 cw 4, 3 0 -0.64167 ccw 1, 4 0 0.64167 ccw 3"],
  [1, 12, "QUAD X (BETAFLIGHT)", "1 0.64167 0.64167 cw 2, 2 0.64167 -0.64167 ccw 1, 3 -0.64167 0.64167 ccw 3, 4 -0.64167 -0.64167 cw 4"],
  [1, 13, "QUAD X (DJI)", "1 0.64167 -0.64167 ccw 1, 2 -0.64167 -0.64167 cw 4, 3 -0.64167 0.64167 ccw 3, 4 0.64167 0.64167 cw 2"],
  [1, 14, "QUAD X (CLOCKWISE)", "1 0.64167 -0.64167 ccw 1, 2 0.64167 0.64167 cw 2, 3 -0.64167 0.64167 ccw 3, 4 -0.64167 -0.64167 cw 4"],
  [1, 16, "QUAD PLUS (NO YAW TORQUE)", "1 0.64167 0 none 2, 2 -0.64167 0 none 4, 3 0 -0.64167 none 1, 4 0 0.64167 none 3"],
  [1, 17, "QUAD X (NO YAW TORQUE)", "1 0.64167 -0.64167 none 1, 2 -0.64167 0.64167 none 3, 3 -0.64167 -0.64167 none 4, 4 0.64167 0.64167 none 2"],
  [1, 18, "QUAD X (BF REVERSED)", "1 0.64167 0.64167 ccw 2, 2 0.64167 -0.64167 cw 1, 3 -0.64167 0.64167 cw 3, 4 -0.64167 -0.64167 ccw 4"],
  [1, 19, "QUAD Y4A", "1 0.72188 -0.42671 ccw 1, 2 0 1.05875 cw 2 top, 3 0 1.05875 ccw 3 bottom, 4 -0.72188 -0.42671 cw 4"],
  [2, 0, "HEXA PLUS", "1 0 -0.80208 cw 1, 2 0 0.80208 ccw 4, 3 -0.80208 0.40104 cw 5, 4 0.80208 -0.40104 ccw 2, 5 -0.80208 -0.40104 ccw 6, 6 0.80208 0.40104 cw 3"],
  [2, 1, "HEXA X", "1 0.80208 0 cw 2, 2 -0.80208 0 ccw 5, 3 -0.40104 -0.80208 cw 6, 4 0.40104 0.80208 ccw 3, 5 0.40104 -0.80208 ccw 1, 6 -0.40104 0.80208 cw 4"],
  [2, 3, "HEXA H", "1 0.80208 0 cw 2, 2 -0.80208 0 ccw 5, 3 -0.80208 -0.80208 cw 6, 4 0.80208 0.80208 ccw 3, 5 0.80208 -0.80208 ccw 1, 6 -0.80208 0.80208 cw 4"],
  [2, 13, "HEXA X (DJI)", "1 0.40104 -0.80208 ccw 1, 2 -0.40104 -0.80208 cw 6, 3 -0.80208 0 ccw 5, 4 -0.40104 0.80208 cw 4, 5 0.40104 0.80208 ccw 3, 6 0.80208 0 cw 2"],
  [2, 14, "HEXA X (CLOCKWISE)", "1 0.40104 -0.80208 ccw 1, 2 0.80208 0 cw 2, 3 0.40104 0.80208 ccw 3, 4 -0.40104 0.80208 cw 4, 5 -0.80208 0 ccw 5, 6 -0.40104 -0.80208 cw 6"],
  [3, 0, "OCTO PLUS", "1 0 -1.02667 cw 1, 2 0 1.02667 cw 5, 3 0.72585 -0.72585 ccw 2, 4 0.72585 0.72585 ccw 4, 5 -0.72585 -0.72585 ccw 8, 6 -0.72585 0.72585 ccw 6, 7 -1.02667 0 cw 7, 8 1.02667 0 cw 3"],
  [3, 1, "OCTO X", "1 0.42525 -1.02667 cw 1, 2 -0.42525 1.02667 cw 5, 3 1.02667 -0.42525 ccw 2, 4 0.42525 1.02667 ccw 4, 5 -0.42525 -1.02667 ccw 8, 6 -1.02667 0.42525 ccw 6, 7 -1.02667 -0.42525 cw 7, 8 1.02667 0.42525 cw 3"],
  [3, 2, "OCTO V", "1 -0.85213 -0.34907 cw 7, 2 0.68787 0.32853 cw 3, 3 -0.68787 0.32853 ccw 6, 4 0.51333 1.02667 ccw 4, 5 -1.02667 -1.02667 ccw 8, 6 0.85213 -0.34907 ccw 2, 7 1.02667 -1.02667 cw 1, 8 -0.51333 1.02667 cw 5"],
  [3, 3, "OCTO H", "1 1.02667 -1.02667 cw 1, 2 -1.02667 1.02667 cw 5, 3 1.02667 -0.34188 ccw 2, 4 1.02667 1.02667 ccw 4, 5 -1.02667 -1.02667 ccw 8, 6 -1.02667 0.34188 ccw 6, 7 -1.02667 -0.34188 cw 7, 8 1.02667 0.34188 cw 3"],
  [3, 13, "OCTO X (DJI)", "1 0.42525 -1.02667 ccw 1, 2 -0.42525 -1.02667 cw 8, 3 -1.02667 -0.42525 ccw 7, 4 -1.02667 0.42525 cw 6, 5 -0.42525 1.02667 ccw 5, 6 0.42525 1.02667 cw 4, 7 1.02667 0.42525 ccw 3, 8 1.02667 -0.42525 cw 2"],
  [3, 14, "OCTO X (CLOCKWISE)", "1 0.42525 -1.02667 ccw 1, 2 1.02667 -0.42525 cw 2, 3 1.02667 0.42525 ccw 3, 4 0.42525 1.02667 cw 4, 5 -0.42525 1.02667 ccw 5, 6 -1.02667 0.42525 cw 6, 7 -1.02667 -0.42525 ccw 7, 8 -0.42525 -1.02667 cw 8"],
  [3, 15, "OCTO I", "1 -0.34188 1.02667 cw 5, 2 0.34188 -1.02667 cw 1, 3 -1.02667 1.02667 ccw 6, 4 -0.34188 -1.02667 ccw 8, 5 0.34188 1.02667 ccw 4, 6 1.02667 -1.02667 ccw 2, 7 1.02667 1.02667 cw 3, 8 -1.02667 -1.02667 cw 7"],
  [4, 0, "OCTO QUAD PLUS", "1 0 -0.83417 ccw 1 top, 2 -0.70583 0 cw 7 top, 3 0 0.83417 ccw 5 top, 4 0.70583 0 cw 3 top, 5 -0.70583 0 ccw 8 bottom, 6 0 -0.83417 cw 2 bottom, 7 0.70583 0 ccw 4 bottom, 8 0 0.83417 cw 6 bottom"],
  [4, 1, "OCTO QUAD X", "1 0.64167 -0.64167 ccw 1 top, 2 -0.64167 -0.64167 cw 7 top, 3 -0.64167 0.64167 ccw 5 top, 4 0.64167 0.64167 cw 3 top, 5 -0.64167 -0.64167 ccw 8 bottom, 6 0.64167 -0.64167 cw 2 bottom, 7 0.64167 0.64167 ccw 4 bottom, 8 -0.64167 0.64167 cw 6 bottom"],
  [4, 2, "OCTO QUAD V", "1 0.64167 -0.64167 ccw 1 top, 2 -0.64167 -0.64167 cw 7 top, 3 -0.44917 0.64167 ccw 5 top, 4 0.44917 0.64167 cw 3 top, 5 -0.64167 -0.64167 ccw 8 bottom, 6 0.64167 -0.64167 cw 2 bottom, 7 0.44917 0.64167 ccw 4 bottom, 8 -0.44917 0.64167 cw 6 bottom"],
  [4, 3, "OCTO QUAD H", "1 0.64167 -0.64167 cw 1 top, 2 -0.64167 -0.64167 ccw 7 top, 3 -0.64167 0.64167 cw 5 top, 4 0.64167 0.64167 ccw 3 top, 5 -0.64167 -0.64167 cw 8 bottom, 6 0.64167 -0.64167 ccw 2 bottom, 7 0.64167 0.64167 cw 4 bottom, 8 -0.64167 0.64167 ccw 6 bottom"],
  [4, 12, "OCTO QUAD X (BETAFLIGHT)", "1 0.64167 0.64167 cw 3 top, 2 0.64167 -0.64167 ccw 1 top, 3 -0.64167 0.64167 ccw 5 top, 4 -0.64167 -0.64167 cw 7 top, 5 0.64167 0.64167 ccw 4 bottom, 6 0.64167 -0.64167 cw 2 bottom, 7 -0.64167 0.64167 cw 6 bottom, 8 -0.64167 -0.64167 ccw 8 bottom"],
  [4, 14, "OCTO QUAD X (CLOCKWISE)", "1 0.64167 -0.64167 ccw 1 top, 2 0.64167 -0.64167 cw 2 bottom, 3 0.64167 0.64167 cw 3 top, 4 0.64167 0.64167 ccw 4 bottom, 5 -0.64167 0.64167 ccw 5 top, 6 -0.64167 0.64167 cw 6 bottom, 7 -0.64167 -0.64167 cw 7 top, 8 -0.64167 -0.64167 ccw 8 bottom"],
  [4, 18, "OCTO QUAD X (BF REVERSED)", "1 0.64167 0.64167 ccw 3 top, 2 0.64167 -0.64167 cw 1 top, 3 -0.64167 0.64167 cw 5 top, 4 -0.64167 -0.64167 ccw 7 top, 5 0.64167 0.64167 cw 4 bottom, 6 0.64167 -0.64167 ccw 2 bottom, 7 -0.64167 0.64167 ccw 6 bottom, 8 -0.64167 -0.64167 cw 8 bottom"],
  [17, 1, "COROTATING X", "1 0.64167 -0.64167 ccw 1 top, 2 -0.64167 -0.64167 cw 7 top, 3 -0.64167 0.64167 ccw 5 top, 4 0.64167 0.64167 cw 3 top, 5 -0.64167 -0.64167 cw 8 bottom, 6 0.64167 -0.64167 ccw 2 bottom, 7 0.64167 0.64167 cw 4 bottom, 8 -0.64167 0.64167 ccw 6 bottom"],
  [17, 14, "COROTATING X (CW)", "1 0.64167 -0.64167 ccw 1 top, 2 0.64167 -0.64167 ccw 2 bottom, 3 0.64167 0.64167 cw 3 top, 4 0.64167 0.64167 cw 4 bottom, 5 -0.64167 0.64167 ccw 5 top, 6 -0.64167 0.64167 ccw 6 bottom, 7 -0.64167 -0.64167 cw 7 top, 8 -0.64167 -0.64167 cw 8 bottom"],
  [5, 0, "Y6 A", "1 0.80208 -0.40072 ccw 2 bottom, 2 -0.80208 -0.40072 cw 5 top, 3 -0.80208 -0.40072 ccw 6 bottom, 4 0 0.80208 cw 4 bottom, 5 0.80208 -0.40072 cw 1 top, 6 0 0.80208 ccw 3 top"],
  [5, 10, "Y6 B", "1 0.80208 -0.40104 cw 1 top, 2 0.80208 -0.40104 ccw 2 bottom, 3 0 0.80208 cw 3 top, 4 0 0.80208 ccw 4 bottom, 5 -0.80208 -0.40104 cw 5 top, 6 -0.80208 -0.40104 ccw 6 bottom"],
  [5, 11, "Y6 F", "1 0 0.80208 ccw 3 top, 2 0.80208 -0.40104 ccw 1 top, 3 -0.80208 -0.40104 ccw 5 top, 4 0 0.80208 cw 4 bottom, 5 0.80208 -0.40104 cw 2 bottom, 6 -0.80208 -0.40104 cw 6 bottom"],
  [7, 0, "TRICOPTER", "1 0.80208 -0.40104 none 1, 2 -0.80208 -0.40104 none 4, 4 0 0.88229 none 2"],
  [7, 6, "TRICOPTER PITCH REVERSED", "1 0.80208 0.40104 none 3, 2 -0.80208 0.40104 none 4, 4 0 -0.88229 none 1"],
  [10, 0, "BICOPTER", "1 -0.70583 0 ccw 3, 2 0.70583 0 cw 1"],
  [12, 0, "DODECAHEXA PLUS", "1 0 -0.9625 ccw 1 top, 2 0 -0.9625 cw 2 bottom, 3 0.9625 -0.48125 cw 3 top, 4 0.9625 -0.48125 ccw 4 bottom, 5 0.9625 0.48125 ccw 5 top, 6 0.9625 0.48125 cw 6 bottom, 7 0 0.9625 cw 7 top, 8 0 0.9625 ccw 8 bottom, 9 -0.9625 0.48125 ccw 9 top, 10 -0.9625 0.48125 cw 10 bottom, 11 -0.9625 -0.48125 cw 11 top, 12 -0.9625 -0.48125 ccw 12 bottom"],
  [12, 1, "DODECAHEXA X", "1 0.48125 -0.9625 ccw 1 top, 2 0.48125 -0.9625 cw 2 bottom, 3 0.9625 0 cw 3 top, 4 0.9625 0 ccw 4 bottom, 5 0.48125 0.9625 ccw 5 top, 6 0.48125 0.9625 cw 6 bottom, 7 -0.48125 0.9625 cw 7 top, 8 -0.48125 0.9625 ccw 8 bottom, 9 -0.9625 0 ccw 9 top, 10 -0.9625 0 cw 10 bottom, 11 -0.48125 -0.9625 cw 11 top, 12 -0.48125 -0.9625 ccw 12 bottom"],
  [14, 0, "DECA PLUS", "1 0 -1.155 ccw 1, 2 0.71379 -0.9344 cw 2, 3 1.155 -0.3569 ccw 3, 4 1.155 0.3569 cw 4, 5 0.71379 0.9344 ccw 5, 6 0 1.155 cw 6, 7 -0.71379 0.9344 ccw 7, 8 -1.155 0.35689 cw 8, 9 -1.155 -0.35689 ccw 9, 10 -0.71379 -0.9344 cw 10"],
  [14, 1, "DECA X (and CW X)", "1 0.3569 -1.155 ccw 1, 2 0.9344 -0.71379 cw 2, 3 1.155 0 ccw 3, 4 0.9344 0.71379 cw 4, 5 0.3569 1.155 ccw 5, 6 -0.35689 1.155 cw 6, 7 -0.93439 0.71379 ccw 7, 8 -1.155 0 cw 8, 9 -0.93439 -0.71379 ccw 9, 10 -0.35689 -1.155 cw 10"],
]

/** Frames that are more than a line from the centre to each motor. */
// biome-ignore format: one frame a line
const OWN_ARMS: ReadonlyMap<string, readonly Arm[]> = new Map<string, readonly Arm[]>([
  ["1:3", [[0, -0.64167, 0, 0.64167], [0.64167, -0.64167, -0.64167, -0.64167], [-0.64167, 0.64167, 0.64167, 0.64167]]],
  ["1:4", [[0, 0, 0.64167, -0.34137], [0, 0, -0.64167, -0.34137], [0, 0, 0, 0.70583], [0.01027, 0.70583, -0.51333, 0.4235], [-0.01027, 0.70583, 0.51333, 0.4235]]],
  ["1:5", [[0, 0, 0.64167, -0.34137], [0, 0, -0.64167, -0.34137], [0, 0, 0, 0.385], [0.01027, 0.385, -0.51333, 0.64167], [-0.01027, 0.385, 0.51333, 0.64167]]],
  ["3:2", [[0, 0, -0.85213, -0.34907], [0, 0, 0.68787, 0.32853], [0, 0, -0.68787, 0.32853], [0, 0, 0.85213, -0.34907], [0.51333, 1.02667, 1.02667, -1.02667], [-1.02667, -1.02667, -0.51333, 1.02667]]],
  ["3:3", [[0, 0, 1.02667, -0.34188], [0, 0, -1.02667, 0.34188], [0, 0, -1.02667, -0.34188], [0, 0, 1.02667, 0.34188], [1.02667, -1.02667, 1.02667, 1.02667], [-1.02667, 1.02667, -1.02667, -1.02667]]],
  ["3:15", [[0, 0, -0.34188, 1.02667], [0, 0, 0.34188, -1.02667], [0, 0, -0.34188, -1.02667], [0, 0, 0.34188, 1.02667], [-1.02667, 1.02667, 1.02667, 1.02667], [1.02667, -1.02667, -1.02667, -1.02667]]],
  ["4:3", [[0, 0.64167, 0, -0.64167], [-0.64167, -0.64167, 0.64167, -0.64167], [0.64167, 0.64167, -0.64167, 0.64167]]],
])

/**
 * Built once, when the module loads, in the order of FRAMES. Both tables have to stand above this
 * line, because a const can't be read before its declaration has run. The function readMotor may
 * stand below, because function declarations are hoisted; as an arrow function in a const it would
 * have to move up.
 */
export const MOTOR_LAYOUTS: readonly MotorLayout[] = FRAMES.map(([frameClass, frameType, label, text]) => {
  // Must have the same form as the keys of OWN_ARMS: class 1 and type 3 give "1:3". The colon
  // keeps the two numbers apart, since without it 1 and 12 would give the same text as 11 and 2.
  const key = `${frameClass}:${frameType}`
  // A comma with a blank parts the motors and a blank alone parts the fields, so this split has to
  // come first. A comma without its blank would leave two motors in one piece. The call also hands
  // over index and array, which readMotor ignores; a second parameter added there would receive
  // the index.
  const motors = text.split(", ").map(readMotor)
  // Without an entry in OWN_ARMS each motor gets a line from the centre, so coaxial frames repeat
  // lines: "4:1" has eight, of which four differ. An entry replaces the derived lines altogether
  // and must therefore hold the whole frame, as "1:4" does with three lines from the centre and
  // two for the tail.
  const arms = OWN_ARMS.get(key) ?? motors.map(({ x, y }): Arm => [0, 0, x, y])
  return { key, frameClass, frameType, label, arms, motors }
})

/**
 * Reads one motor of a frame's text: "2 0 1.05875 cw 2 top" becomes motor 2 at x 0 and y 1.05875,
 * turning clockwise, second in the test and the upper one of its pair.
 */
function readMotor(text: string): LayoutMotor {
  // The layer stands last because it is optional. A motor with five fields leaves stack undefined,
  // and the other fields keep their places.
  const [motorNumber, x, y, spin, testOrder, stack] = text.split(" ")
  // Without a layer the stack key is left out rather than set to undefined. The casts check
  // nothing at run time, and Number gives NaN for text that is no number, so a new row has to use
  // exactly the words and the field order of the existing ones.
  return {
    motorNumber: Number(motorNumber),
    x: Number(x),
    y: Number(y),
    spin: spin as LayoutMotor["spin"],
    ...(stack && { stack: stack as "top" | "bottom" }),
    testOrder: Number(testOrder),
  }
}
