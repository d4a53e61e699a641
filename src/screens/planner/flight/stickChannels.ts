// How the vehicle reads the four channels that manual control moves. It turns each stick into a pulse between the
// limits of its channel, as if the pulse came from the radio, and reads that with the channel's own centre and
// direction. What must be sent is therefore worked out backwards, from what the vehicle shall read.
import { clamp } from "../../../basics/numbers"
import type { RuntimeSnapshot } from "../../../contracts/vehicle"
import { isTableComplete } from "../../../editing/guards"
import { parameterValue } from "../../../editing/vehicleFacts"
import { readStickMap, sticksAtStart } from "../../../parameters/propellers/stickMap"

/** Pulses in microseconds. */
export type StickChannel = {
  readonly min: number
  readonly max: number
  /** Read as 0. */
  readonly zero: number
  readonly reversed: boolean
}

export type StickChannels = Readonly<Record<"roll" | "pitch" | "throttle" | "yaw", StickChannel>>

const CHANNELS = 16
/** The RC_OPTION of a switch for reverse thrust. */
const REVERSES_THRUST = 64

/** Whether a new map of the sticks waits for the vehicle's next start. */
export const isStickMapNew = (vehicle: RuntimeSnapshot | undefined): boolean =>
  sticksAtStart(vehicle?.start)?.join() !== stickMapOf(vehicle).join()

const stickMapOf = (vehicle: RuntimeSnapshot | undefined) => readStickMap(id => parameterValue(vehicle, id))

/** Nothing while the vehicle's reading of any stick is unknown. */
export function readStickChannels(vehicle: RuntimeSnapshot | undefined): StickChannels | undefined {
  if (!vehicle || !isTableComplete(vehicle)) return undefined
  const [roll, pitch, throttle, yaw] = stickMapOf(vehicle).map(number => readChannel(vehicle, number))
  if (!roll || !pitch || !throttle || !yaw) return undefined
  return { roll, pitch, yaw, throttle: hasReverseThrust(vehicle) ? throttle : fromItsEnd(throttle) }
}

function readChannel(vehicle: RuntimeSnapshot | undefined, number: number): StickChannel | undefined {
  const read = (field: string) => parameterValue(vehicle, `RC${number}_${field}`) ?? Number.NaN
  const [min, max, reversed] = [read("MIN"), read("MAX"), read("REVERSED")]
  const zero = clamp(read("TRIM"), min, max)
  return min < max && zero >= min && reversed >= 0 ? { min, max, zero, reversed: reversed > 0 } : undefined
}

/** Such a plane brakes with the lower half of the stick, unless a switch decides about that. */
function hasReverseThrust(vehicle: RuntimeSnapshot | undefined): boolean {
  const options = Array.from({ length: CHANNELS }, (_, at) => parameterValue(vehicle, `RC${at + 1}_OPTION`))
  return (parameterValue(vehicle, "THR_MIN") ?? 0) < 0 && !options.includes(REVERSES_THRUST)
}

const fromItsEnd = (throttle: StickChannel): StickChannel => ({
  ...throttle,
  zero: throttle.reversed ? throttle.max : throttle.min,
})

/** Where the channel must stand for the vehicle to read this stick: from 0 at its lower limit to 1 at the upper. */
export function channelPosition(stick: number, { min, max, zero, reversed }: StickChannel): number {
  const pushed = reversed ? -stick : stick
  return (zero + pushed * (pushed < 0 ? zero - min : max - zero) - min) / (max - min)
}
