// The scripted vehicle's missions: its flight (type 0), its fence (1) and its rally points (2), each a list of
// items with the fields of MISSION_ITEM_INT. As a real vehicle does, it overwrites its flight item by item, ignores
// a cancel, and hands items back in its own form (missionItems.ts).
import { refusalOf, storedItem } from "./missionItems"
import type { ScriptedVehicle } from "./ScriptedVehicle"
import type { Fields } from "./wire"

const ACCEPTED = 0
const ERROR = 1
const NO_SPACE = 4
const INVALID_SEQUENCE = 13
const DENIED = 14
const CANCELLED = 15

const FLIGHT = 0
const ROOM_FOR_ITEMS = 650
const ASK_AGAIN_MS = 1000
const GIVE_UP_AFTER = 8

/**
 * The length of items is also the seq that is expected next, so items may only grow in order.
 */
type Upload = { readonly type: number; readonly count: number; readonly items: Fields[] }

/**
 * One upload runs at a time, whatever its type, and one timer belongs to it. Both are shared by
 * the handlers below, by askForNext and by end.
 */
export function serveMissions(vehicle: ScriptedVehicle): void {
  const target = { target_system: 255, target_component: 190 }
  const itemsOf = (type: unknown) => vehicle.missions.get(Number(type)) ?? []
  const answer = (type: unknown, result: number) =>
    vehicle.say("MISSION_ACK", { ...target, type: result, mission_type: Number(type) })
  let upload: Upload | undefined
  let timer = { cancel: () => {} }

  vehicle.on("MISSION_REQUEST_LIST", ({ mission_type = 0 }) => {
    // Only the type that is being uploaded is denied. The other lists can still be read meanwhile.
    if (upload?.type === mission_type) answer(mission_type, DENIED)
    else vehicle.say("MISSION_COUNT", { ...target, count: itemsOf(mission_type).length, mission_type })
  })

  const sayItem = ({ seq = 0, mission_type = 0 }: Fields) => {
    const item = itemsOf(mission_type)[Number(seq)]
    // For anything but item 0 of the flight this is false, and spreading false adds nothing. It
    // must be spread after the item to replace what was written there.
    const home = mission_type === FLIGHT && seq === 0 && homeOf(vehicle)
    if (item) vehicle.say("MISSION_ITEM_INT", { ...item, ...home, ...target, seq, mission_type })
    else answer(mission_type, INVALID_SEQUENCE)
  }
  vehicle.on("MISSION_REQUEST_INT", sayItem)
  vehicle.on("MISSION_REQUEST", sayItem)

  vehicle.on("MISSION_CLEAR_ALL", ({ mission_type }) => {
    vehicle.missions.delete(Number(mission_type))
    // Clearing a list that is already empty is accepted too.
    answer(mission_type, ACCEPTED)
  })

  vehicle.on("MISSION_SET_CURRENT", ({ seq = 0 }) => {
    // Home doesn't count.
    vehicle.say("MISSION_CURRENT", { seq, total: Math.max(0, itemsOf(FLIGHT).length - 1) })
  })

  vehicle.on("MISSION_COUNT", ({ count, mission_type }) => {
    // Too large a count is turned down before upload is touched, so a running upload goes on.
    if (Number(count) > ROOM_FOR_ITEMS) return answer(mission_type, NO_SPACE)
    // A new count replaces a running upload without an answer to the old one. With count 0,
    // askForNext stores an empty list and accepts at once.
    upload = { type: Number(mission_type), count: Number(count), items: [] }
    askForNext(upload)
  })

  vehicle.on("MISSION_ITEM_INT", item => {
    if (!upload || item.mission_type !== upload.type) return answer(item.mission_type, ERROR)
    const { type, count, items } = upload
    // A repeated or skipped item is answered, but the upload and its timer go on. After item 0 was
    // taken, a second item 0 gets INVALID_SEQUENCE and item 1 is still awaited.
    if (item.seq !== items.length) return answer(type, INVALID_SEQUENCE)
    const refusal = type === FLIGHT ? refusalOf(item) : undefined
    // A refusal ends the upload, yet the flight items taken before it stay in place.
    if (refusal) return end(upload, refusal)
    items.push(storedItem(item, vehicle.type))
    // New items lie over the old ones, cut to the new count. With 3 items sent over an old 5, the
    // flight after the first is new 0, old 1, old 2. Fence and rally points change only when the
    // last item is there.
    if (type === FLIGHT) vehicle.missions.set(type, [...items, ...itemsOf(type).slice(items.length, count)])
    askForNext(upload)
  })

  // Asks for the same item at most 8 times, a second apart, and gives up 8 seconds after the first
  // request. Each accepted item starts again at try 1.
  function askForNext(running: Upload, tries = 1): void {
    timer.cancel()
    const { type, count, items } = running
    if (items.length >= count) {
      vehicle.missions.set(type, items)
      end(running, ACCEPTED)
    } else if (tries > GIVE_UP_AFTER) {
      end(running, CANCELLED)
    } else {
      // Set before the request goes out: if the item came back within say, the nested call could
      // cancel this timer.
      timer = vehicle.later(() => askForNext(running, tries + 1), ASK_AGAIN_MS)
      vehicle.say("MISSION_REQUEST", { ...target, seq: items.length, mission_type: type })
    }
  }

  function end({ type }: Upload, result: number): void {
    timer.cancel()
    // Cleared before the answer, so that a list request sent in reply to it isn't denied.
    upload = undefined
    answer(type, result)
  }
}

/** Whatever was written as item 0, the vehicle's own Home comes back. */
function homeOf(vehicle: ScriptedVehicle): Fields {
  // Without a HOME_POSITION, Home is all zeros. The altitude is in millimetres there and in metres
  // in an item, so 50090 becomes 50.09.
  const { latitude = 0, longitude = 0, altitude = 0 } = vehicle.telemetry.HOME_POSITION ?? {}
  return { command: 16, frame: 0, x: latitude, y: longitude, z: Number(altitude) / 1000 }
}
