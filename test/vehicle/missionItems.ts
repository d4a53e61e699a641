// What a real vehicle makes of the items that it is given: it refuses some, and keeps of the others only what it needs.
import type { Fields } from "./wire"

type Parameters = readonly [number, number, number, number]

/**
 * Results for a refused item, then the vehicle type that counts as a plane.
 */
const ERROR = 1
const INVALID_PARAM4 = 9
const PLANE = 1

/**
 * Commands whose fourth parameter may be NaN. With any other command, NaN there is refused with
 * INVALID_PARAM4.
 */
const TAKES_NAN = [16, 17, 21, 22]
const WITHOUT_PLACE = [20, 93, 177, 178, 206, 2000]
/**
 * A frame that isn't a key here is kept as given, so 3 stays 3 while 6 becomes 3.
 */
const PLAIN_FRAMES: Readonly<Record<number, number>> = { 2: 0, 5: 0, 6: 3, 11: 10 }

const { trunc } = Math
/**
 * Zero gives 1, and so does NaN, because NaN < 0 is false: a landing (21) with yaw NaN is stored
 * with 1.
 */
const direction = (value: number) => (value < 0 ? -1 : 1)

/**
 * A command without an entry keeps all four parameters as given.
 */
const KEPT: Readonly<Record<number, (params: Parameters, isPlane: boolean) => Parameters>> = {
  16: ([hold, accept, pass], isPlane) =>
    isPlane ? [0, trunc(accept), trunc(pass), 0] : [trunc(hold), 0, 0, 0],
  17: ([, , radius]) => [0, 0, trunc(radius), 0],
  19: ([seconds, , radius, exit]) => [trunc(seconds), 0, direction(radius), Number(exit > 0)],
  20: () => [0, 0, 0, 0],
  21: ([abort, , , yaw]) => [trunc(abort), 0, 0, direction(yaw)],
  22: ([pitch]) => [trunc(pitch), 0, 0, 0],
}

const parametersOf = (item: Fields) => item.params as unknown as Parameters

/** The MISSION_RESULT for an item of the flight that it doesn't take. */
export function refusalOf(item: Fields): number | undefined {
  const [first, , , fourth] = parametersOf(item)
  if (Number.isNaN(fourth) && !TAKES_NAN.includes(Number(item.command))) return INVALID_PARAM4
  return item.command === 177 && first === 0 ? ERROR : undefined
}

/**
 * Returns a copy and leaves the given item alone. A fence item (type 1) returns early, so its
 * place is neither cleared nor rounded, only its z.
 */
export function storedItem(item: Fields, vehicleType: number): Fields {
  const command = Number(item.command)
  const given = parametersOf(item)
  // The last step turns NaN into 0, also for commands that KEPT doesn't name.
  const params = (KEPT[command]?.(given, vehicleType === PLANE) ?? given).map(value => value || 0)
  if (item.mission_type === 1) return { ...item, params, frame: 0, z: 0, autocontinue: 0 }
  // Heights are cut to hundredths, not rounded: 12.349 becomes 12.34.
  const place = WITHOUT_PLACE.includes(command)
    ? { frame: 0, x: 0, y: 0, z: 0 }
    : { frame: PLAIN_FRAMES[Number(item.frame)] ?? Number(item.frame), z: trunc(Number(item.z) * 100) / 100 }
  return { ...item, ...place, params, autocontinue: 1 }
}
