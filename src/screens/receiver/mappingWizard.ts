// Finds the channel and the direction of each stick: the user holds one after the other at its end. Holds are
// measured by the receipt times of the frames, so that a link that stalls confirms nothing.
import type { PwmList } from "../../contracts/vehicle"
import { validPwm } from "../../editing/receiverInput"
import { CONFIGURABLE_CHANNELS, RECEIVER_STICK_ROLES } from "./receiverReference"
import type { WantedValues } from "./receiverRules"

export type RcMappingWizard = {
  readonly kind: "mapping"
  readonly phase: "rest" | "move" | "review"
  /** The place of the wanted stick in `RECEIVER_STICK_ROLES`. */
  readonly step: number
  readonly baseline: PwmList
  readonly found: readonly { readonly channel: number; readonly reversed: 0 | 1 }[]
  /** The channel that the last frame singled out, or 0. */
  readonly candidate: number
  readonly reverse: 0 | 1
  readonly awaitingNeutral: boolean
  readonly holdStart: number | undefined
  readonly holdMs: number
  readonly lastSample: number | undefined
}

export const HOLD_MS = 3000
const LONGEST_GAP_MS = 500
const AT_REST_US = 80
const LEAST_MOVE_US = 150
const LEAST_LEAD_US = 80
const HIGH_END_US = 1800
const LOW_END_US = 1200

const NO_HOLD = { candidate: 0, holdStart: undefined, holdMs: 0, lastSample: undefined }

export const NEW_MAPPING: RcMappingWizard = {
  kind: "mapping",
  phase: "rest",
  step: 0,
  baseline: [],
  found: [],
  reverse: 0,
  awaitingNeutral: false,
  ...NO_HOLD,
}

/** A throttle that rests at its low end can't show anything there. */
export const acceptsLowEnd = (step: number, isThrottleCentred: boolean): boolean =>
  RECEIVER_STICK_ROLES[step] !== "THROTTLE" || isThrottleCentred

/** One frame of the phase "move". */
export function observeMapping(
  wizard: RcMappingWizard,
  channels: PwmList,
  receivedAtMs: number,
  isThrottleCentred: boolean,
): RcMappingWizard {
  if (wizard.awaitingNeutral && !isBackAtRest(wizard, channels)) return wizard
  const { candidate, reverse } = singleOut(wizard, channels)
  const pwm = validPwm(channels, candidate)
  const isAtEnd =
    pwm !== undefined &&
    (pwm > HIGH_END_US || (pwm < LOW_END_US && acceptsLowEnd(wizard.step, isThrottleCentred)))
  const gapMs = receivedAtMs - (wizard.lastSample ?? Number.NEGATIVE_INFINITY)
  const goesOn =
    gapMs > 0 && gapMs <= LONGEST_GAP_MS && candidate === wizard.candidate && reverse === wizard.reverse
  const holdStart = isAtEnd ? ((goesOn ? wizard.holdStart : undefined) ?? receivedAtMs) : undefined
  const holdMs = receivedAtMs - (holdStart ?? receivedAtMs)
  if (holdMs < HOLD_MS)
    return {
      ...wizard,
      awaitingNeutral: false,
      candidate,
      reverse,
      holdStart,
      holdMs,
      lastSample: receivedAtMs,
    }

  const found = [...wizard.found, { channel: candidate, reversed: reverse }]
  const isLast = found.length === RECEIVER_STICK_ROLES.length
  const phase = isLast ? "review" : "move"
  return { ...wizard, ...NO_HOLD, phase, step: found.length, found, reverse, awaitingNeutral: !isLast }
}

export const mappingValues = ({ found }: RcMappingWizard): WantedValues =>
  found.flatMap(({ channel, reversed }, step) => [
    [`RCMAP_${RECEIVER_STICK_ROLES[step]}`, channel] as const,
    [`RC${channel}_REVERSED`, reversed] as const,
  ])

/** Nothing unless the channel is valid now, and was at rest. */
function moveUs({ baseline }: RcMappingWizard, channels: PwmList, channel: number): number | undefined {
  const [now, atRest] = [validPwm(channels, channel), validPwm(baseline, channel)]
  return now === undefined || atRest === undefined ? undefined : now - atRest
}

const isBackAtRest = (wizard: RcMappingWizard, channels: PwmList): boolean =>
  wizard.found.every(
    ({ channel }) => Math.abs(moveUs(wizard, channels, channel) ?? Number.POSITIVE_INFINITY) <= AT_REST_US,
  )

function singleOut(
  wizard: RcMappingWizard,
  channels: PwmList,
): Pick<RcMappingWizard, "candidate" | "reverse"> {
  const [first = { channel: 0, us: 0 }, second] = CONFIGURABLE_CHANNELS.map(channel => ({
    channel,
    us: moveUs(wizard, channels, channel) ?? 0,
  })).sort((a, b) => Math.abs(b.us) - Math.abs(a.us))
  const travel = Math.abs(first.us)
  const isClear = travel >= LEAST_MOVE_US && travel - Math.abs(second?.us ?? 0) >= LEAST_LEAD_US
  const isFree = !wizard.found.some(({ channel }) => channel === first.channel)
  // The pitch stick is pushed forward, which shortens the pulse.
  const expected = RECEIVER_STICK_ROLES[wizard.step] === "PITCH" ? -1 : 1
  return {
    candidate: isClear && isFree ? first.channel : 0,
    reverse: Math.sign(first.us) === expected ? 0 : 1,
  }
}
