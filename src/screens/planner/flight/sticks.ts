// What manual control says to the vehicle.
import type { MavlinkMessage } from "../../../contracts/messages"
import { addressOf, type VehicleLine } from "./Operation"

/** The throttle goes from 0 to 1, the others from -1 to 1. */
export type Sticks = {
  readonly roll: number
  readonly pitch: number
  readonly yaw: number
  readonly throttle: number
}

export const areValidSticks = ({ roll, pitch, yaw, throttle }: Sticks): boolean =>
  [roll, pitch, yaw].every(stick => Math.abs(stick) <= 1) && throttle >= 0 && throttle <= 1

export function sticksMessage(line: VehicleLine, { roll, pitch, yaw, throttle }: Sticks): MavlinkMessage {
  const scaled = (stick: number) => Math.round(stick * 1000)
  const axes = { x: scaled(pitch), y: scaled(roll), r: scaled(yaw), z: scaled(throttle) }
  return { type: "MANUAL_CONTROL", target: line.vehicle.systemId, ...axes, buttons: 0 }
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
