// What the receiver delivers, and whether it can be believed.
import type { Scheduler } from "../contracts/Scheduler"
import type { PwmList, RuntimeSnapshot } from "../contracts/vehicle"
import { isLinkUp } from "./guards"

/** The suffixes of the RCMAP parameters. */
export const RCMAP_AXES = Object.freeze(["ROLL", "PITCH", "THROTTLE", "YAW"] as const)
export type RcmapAxis = (typeof RCMAP_AXES)[number]

/** As many as the vehicle's message holds. */
const MOST_CHANNELS = 18

const FRESH_MS = 2000
const LOOK_PERIOD_MS = 100

/** Wider than what a calibration may store. A vehicle sends 0 for a channel that it lacks. */
export const isValidReceiverPwm = (pwm: number | undefined): pwm is number =>
  pwm !== undefined && pwm >= 750 && pwm <= 2250

/** Frames are arriving. They may still be repeats: see `isReceiverLost`. */
export function isInputFresh(vehicle: RuntimeSnapshot | undefined, nowMs: number): boolean {
  if (!isLinkUp(vehicle)) return false
  const { verified, lastSeenAtMs } = vehicle.liveVerification.rcInput
  return verified && lastSeenAtMs !== undefined && nowMs >= lastSeenAtMs && nowMs - lastSeenAtMs <= FRESH_MS
}

/** With the transmitter off, a vehicle goes on sending its last channel values. Only this tells. */
export function isReceiverLost(vehicle: RuntimeSnapshot | undefined): boolean {
  const sensor = vehicle?.liveVerification.receiverSensor
  return sensor?.present === true && !sensor.healthy
}

/** Empty unless the input is fresh. */
export function freshChannels(vehicle: RuntimeSnapshot | undefined, nowMs: number): PwmList {
  if (!vehicle || !isInputFresh(vehicle, nowMs)) return []
  const { channels, channelCount } = vehicle.liveVerification.rcInput
  return channels.slice(0, channelCount)
}

/** Channels count from 1. */
export function validPwm(channels: PwmList, channel: number | undefined): number | undefined {
  const pwm = channel === undefined ? undefined : channels[channel - 1]
  return isValidReceiverPwm(pwm) ? pwm : undefined
}

/** Input grows old without any message. Calls when `isFresh` has changed its verdict, and answers what ends that. */
export function watchFreshness(
  scheduler: Scheduler,
  isFresh: () => boolean,
  changed: () => void,
): () => void {
  let wasFresh = false
  return scheduler.repeat(() => {
    if (isFresh() === wasFresh) return
    wasFresh = !wasFresh
    changed()
  }, LOOK_PERIOD_MS).cancel
}

/** One row for each channel that the receiver delivers, or for which the vehicle has `RC<n>_<field>`. */
export function countChannelRows(channelCount: number, has: (id: string) => boolean, field: string): number {
  let count = MOST_CHANNELS
  while (count > channelCount && !has(`RC${count}_${field}`)) count--
  return count
}
