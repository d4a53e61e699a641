// Whether a change of the vehicle may arm it or turn a motor by itself: no click says so to the user. A vehicle
// uses most settings the moment it gets them, and its sticks and switches stand wherever they stand.
//
// Judged by names and stored functions. Live channels can be out of date, so only a held stick adds to the list.

import type { PlannedValue } from "../../contracts/parameters"
import { heldRight } from "./heldRight"
import { armingChannels, type StickFacts, throttleChannels } from "./stickMap"

/** The parameters that are written together, or a restart: of the vehicle or of its scripts. */
export type VehicleChange = readonly PlannedValue[] | "restart"

export type MotorFacts = StickFacts & {
  /** What the receiver delivers for a channel, from 1, in µs; 0 or nothing when it lacks it. */
  readonly pwm: (channel: number) => number | undefined
}

/**
 * They decide which stick or switch arms, what counts as throttle, and which pulses reach the motors. ICE_* may crank an
 * engine whose switch stands high. OUTn_* belongs to a node on the CAN bus.
 */
const RISKY_NAME =
  /^(RCMAP_.*|RC_OPTIONS|RC_PROTOCOLS|ARMING_RUDDER|ARMING_REQUIRE|MANUAL_RCMASK|FS_THR_ENABLE|FS_THR_VALUE|THR_FAILSAFE|THR_FS_VALUE|ESC_CALIBRATION|Q_ESC_CAL|ICE_.*|(Q_M|MOT)_PWM_.*|SERVO\d+_FUNCTION|OUT\d+_(FUNCTION|MIN|TRIM|MAX|REVERSED))$/
const CHANNEL_END = /^RC(\d+)_(?:MIN|MAX|TRIM|DZ|REVERSED)$/
const CHANNEL_FUNCTION = /^RC\d+_OPTION$/
const OUTPUT_END = /^SERVO(\d+)_(?:MIN|MAX|TRIM|REVERSED)$/

/** The channel functions that arm, or start an engine. */
const STARTING_OPTIONS = [41, 153, 154, 165, 179]
/** The output functions of motors, throttles, rotors and engines, as ranges. */
const MOTOR_FUNCTIONS = [
  [30, 40],
  [69, 70],
  [73, 74],
  [81, 85],
  [160, 179],
] as const

export function canMoveMotors(change: VehicleChange, facts: MotorFacts): boolean {
  return change === "restart" || change.some(item => isRisky(item, facts)) || isHeldToArm(facts)
}

function isRisky(item: PlannedValue, facts: MotorFacts): boolean {
  const { value } = facts
  const id = typeof item === "string" ? item : item.id
  if (RISKY_NAME.test(id)) return true
  // The vehicle compares the switch with where it stood when the channel last had a function.
  if (typeof item !== "string" && CHANNEL_FUNCTION.test(id)) return STARTING_OPTIONS.includes(item.value)
  const channel = CHANNEL_END.exec(id)?.[1]
  if (channel !== undefined) {
    const sticks = [...armingChannels(facts), ...throttleChannels(facts)]
    return sticks.includes(Number(channel)) || STARTING_OPTIONS.includes(value(`RC${channel}_OPTION`) ?? 0)
  }
  const output = OUTPUT_END.exec(id)?.[1]
  const use = output === undefined ? 0 : (value(`SERVO${output}_FUNCTION`) ?? 0)
  return MOTOR_FUNCTIONS.some(([first, last]) => use >= first && use <= last)
}

/** The arming stick is held right. Then any change may remove the last thing that keeps the vehicle from arming. */
function isHeldToArm(facts: MotorFacts): boolean {
  const { value, pwm } = facts
  if (!value("ARMING_RUDDER")) return false
  return armingChannels(facts).some(channel => {
    const stick = pwm(channel)
    return !!stick && (heldRight(stick, name => value(`RC${channel}_${name}`)) ?? 0) > 0.5
  })
}
