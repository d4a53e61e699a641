/*
 * Runs canMoveMotors against one made-up vehicle whose yaw stick is channel 4, throttle channel 3.
 * Each row overrides some stored values, sets the yaw pulse and names the parameters written
 * together; the body turns these into facts and a change list. Rows with yaw at 1500 leave the
 * decision to names and stored functions, while the BATT_LOW_VOLT rows at other pulses test the
 * held stick.
 */
import { expect, test } from "vitest"
import { canMoveMotors } from "./canMoveMotors"

/**
 * RC7 carries a function that arms and RC8 one that doesn't, so RC7_MIN asks and RC8_MIN doesn't.
 * Functions 40, 70, 85 and 179 are the last numbers of their motor ranges, which catches an end
 * that is left out; 21 lies outside them all.
 */
const STORED: Readonly<Record<string, number>> = {
  ARMING_RUDDER: 2,
  RCMAP_YAW: 4,
  RCMAP_THROTTLE: 3,
  RC4_MIN: 1000,
  RC4_TRIM: 1500,
  RC4_MAX: 2000,
  RC7_OPTION: 153,
  RC8_OPTION: 9,
  SERVO1_FUNCTION: 40,
  SERVO3_FUNCTION: 70,
  SERVO4_FUNCTION: 21,
  SERVO9_FUNCTION: 85,
  SERVO14_FUNCTION: 179,
}

// [parameters that are written together, what differs from the stored values, the yaw stick, whether to ask]
test.each<[string, Readonly<Record<string, number>>, number, boolean]>([
  ["RC4_TRIM", {}, 1500, true],
  ["RC3_REVERSED", {}, 1500, true],
  ["RC3_REVERSED", { RCMAP_THROTTLE: 1 }, 1500, false],
  ["RC7_MIN", {}, 1500, true],
  ["RC8_MIN RC1_MAX RC1_OPTION", {}, 1500, false],
  ["RC8_OPTION=41", {}, 1500, true],
  ["RC8_OPTION=154", {}, 1500, true],
  ["RC8_OPTION=165", {}, 1500, true],
  ["RC8_OPTION=179", {}, 1500, true],
  ["RC8_OPTION=31", {}, 1500, false],
  ["ICE_IDLE_PCT", {}, 1500, true],
  ["ARMING_REQUIRE", {}, 1500, true],
  ["MANUAL_RCMASK", {}, 1500, true],
  ["SERVO1_TRIM", {}, 1500, true],
  ["SERVO3_REVERSED", {}, 1500, true],
  ["SERVO9_MIN", {}, 1500, true],
  ["SERVO14_MAX", {}, 1500, true],
  ["SERVO4_MIN", {}, 1500, false],
  ["SERVO4_FUNCTION", {}, 1500, true],
  ["OUT1_MIN", {}, 1500, true],
  ["BATT_LOW_VOLT FS_THR_VALUE", {}, 1500, true],
  ["RCMAP_YAW", {}, 1500, true],
  ["Q_M_PWM_MAX", {}, 1500, true],
  ["MOT_PWM_MIN", {}, 1500, true],
  ["BATT_LOW_VOLT", {}, 1500, false],
  ["BATT_LOW_VOLT", {}, 1760, true],
  // A copter listens to the channel of before until it starts again.
  ["BATT_LOW_VOLT", { RCMAP_YAW: 5, OLD_YAW: 4 }, 1760, true],
  ["BATT_LOW_VOLT", { RC4_REVERSED: 1 }, 1760, false],
  ["BATT_LOW_VOLT", { RC4_REVERSED: 1 }, 1240, true],
  ["BATT_LOW_VOLT", { ARMING_RUDDER: 0 }, 1760, false],
  ["BATT_LOW_VOLT", {}, 0, false],
  ["RC1_TRIM", { ROVER: 1, RCMAP_ROLL: 1 }, 1500, true],
])("%s with %o and yaw at %i µs: %s", (ids, differing, yaw, expected) => {
  const stored = { ...STORED, ...differing }
  const facts = {
    value: (id: string) => stored[id],
    // With these limits 1760 reads as (1760 - 1500) / (2000 - 1500) = 0.52, just past the half.
    // Reversed, 1240 gives the same 0.52, and 0 counts as no signal.
    pwm: (channel: number) => (channel === 4 ? yaw : 1000),
    isRover: () => stored.ROVER === 1,
    // OLD_YAW is no parameter, only a row's way to give the start another yaw channel than the
    // stored one.
    start: () => (stored.OLD_YAW ? { values: new Map([["RCMAP_YAW", stored.OLD_YAW]]) } : undefined),
  }
  // "RC8_OPTION=41" becomes an entry with its new value, which is judged in place of the stored 9.
  // A bare name stays a string.
  const change = ids.split(" ").map(item => {
    const [id = "", value] = item.split("=")
    return value ? { id, value: Number(value) } : id
  })
  expect(canMoveMotors(change, facts)).toBe(expected)
})
