// What manual control says to the vehicle.
import type { MavlinkMessage } from "../../../contracts/messages"
import { addressOf, type VehicleLine } from "./Operation"
import { channelPosition, type StickChannels } from "./stickChannels"

/** The throttle goes from 0 to 1, the others from -1 to 1. */
export type Sticks = {
  readonly roll: number
  readonly pitch: number
  readonly yaw: number
  readonly throttle: number
}

export const areValidSticks = ({ roll, pitch, yaw, throttle }: Sticks): boolean =>
  [roll, pitch, yaw].every(stick => Math.abs(stick) <= 1) && throttle >= 0 && throttle <= 1

export function sticksMessage(
  line: VehicleLine,
  { roll, pitch, yaw, throttle }: Sticks,
  channels: StickChannels,
): MavlinkMessage {
  const fromCentre = (position: number) => Math.round(position * 2000) - 1000
  return {
    type: "MANUAL_CONTROL",
    target: line.vehicle.systemId,
    // Of this one the vehicle takes the opposite, since a radio's stick pushed forward gives the shorter pulse.
    x: -fromCentre(channelPosition(-pitch, channels.pitch)),
    y: fromCentre(channelPosition(roll, channels.roll)),
    r: fromCentre(channelPosition(yaw, channels.yaw)),
    z: Math.round(channelPosition(throttle, channels.throttle) * 1000),
    buttons: 0,
  }
}

/** For the upper channels 0 would mean "as before". */
const UPPER_RELEASE = 65534

/** Hands every channel back to the vehicle's radio. Without it, the vehicle holds the last sticks for seconds. */
export const releaseMessage = (line: VehicleLine): MavlinkMessage => ({
  type: "RC_CHANNELS_OVERRIDE",
  ...addressOf(line),
  ...{ chan1_raw: 0, chan2_raw: 0, chan3_raw: 0, chan4_raw: 0 },
  ...{ chan5_raw: 0, chan6_raw: 0, chan7_raw: 0, chan8_raw: 0 },
  ...Object.fromEntries(Array.from({ length: 10 }, (_, index) => [`chan${9 + index}_raw`, UPPER_RELEASE])),
})
