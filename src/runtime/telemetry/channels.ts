// Pulse widths: what the receiver delivers, and what the outputs drive.
import type { MessageOf } from "../../contracts/messages"
import type { LiveVerification, PwmList } from "../../contracts/vehicle"
import { withSatisfiedSignals } from "./liveVerification"

/** Screens always show at least this many channels. */
const MIN_CHANNELS = 8
/**
 * Port 1 of the older message therefore begins at index 8, port 1 of the outputs at index 16.
 */
const CHANNELS_PER_PORT = 8
const OUTPUTS_PER_PORT = 16
/**
 * The value for "not measured". The field is then left out, so nobody takes it for full strength.
 */
const RSSI_UNKNOWN = 255

export function withRcChannels(
  live: LiveVerification,
  { channels, channelCount, rssi }: MessageOf<"RC_CHANNELS">,
  nowMs: number,
): LiveVerification {
  // The reported count may be too low. With a count of 0 and a valid pulse in the fifth place, the
  // index 4 gives 5 channels. When no pulse is valid, -1 + 1 leaves the reported count.
  const count = Math.max(channelCount, channels.findLastIndex(isValidPwm) + 1)
  return withSatisfiedSignals({
    ...live,
    rcInput: {
      verified: channels.slice(0, count).some(isValidPwm),
      channelCount: count,
      channels: channels.slice(0, Math.max(count, MIN_CHANNELS)),
      ...(rssi !== RSSI_UNKNOWN && { rssi }),
      lastSeenAtMs: nowMs,
    },
  })
}

/** The older message, in groups of eight. Only for vehicles that don't send the newer one. */
export function withRcChannelsRaw(
  live: LiveVerification,
  { channels: group, port, rssi }: MessageOf<"RC_CHANNELS_RAW">,
  nowMs: number,
): LiveVerification {
  // Channels of other ports are kept, so the list grows as the groups come in.
  const reported = withGroup(live.rcInput.channels, port * CHANNELS_PER_PORT, group)
  // The filling zeros lie outside the valid range and can't make the input count as verified.
  const missing = Math.max(0, MIN_CHANNELS - reported.length)
  const channels = [...reported, ...new Array<number>(missing).fill(0)]
  return withSatisfiedSignals({
    ...live,
    rcInput: {
      verified: channels.some(isValidPwm),
      channelCount: channels.length,
      channels,
      ...(rssi !== RSSI_UNKNOWN && { rssi }),
      lastSeenAtMs: nowMs,
    },
  })
}

export function withServoOutputs(
  live: LiveVerification,
  { servos, port }: MessageOf<"SERVO_OUTPUT_RAW">,
  nowMs: number,
): LiveVerification {
  const pwm = withGroup(live.servoOutputs.pwm, port * OUTPUTS_PER_PORT, servos)
  return { ...live, servoOutputs: { detected: true, pwm, lastSeenAtMs: nowMs } }
}

function isValidPwm(pwm: number | undefined): boolean {
  // Both ends count as valid. Fillers such as 0 and 65535 fall outside.
  return pwm !== undefined && pwm >= 800 && pwm <= 2200
}

function withGroup(list: PwmList, start: number, group: readonly number[]): PwmList {
  // Places before the group that nobody has reported become undefined. Without them a first
  // message from port 1 would land on the outputs of port 0.
  const before = Array.from({ length: start }, (_, index) => list[index])
  // What lies behind the group stays: eight values at 0 in a list of 16 replace the first half
  // only.
  return [...before, ...group, ...list.slice(start + group.length)]
}
