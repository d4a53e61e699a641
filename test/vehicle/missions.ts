// The scripted vehicle's missions: its flight (type 0), its fence (1) and its rally points (2), each a list of
// items with the fields of MISSION_ITEM_INT.
import type { ScriptedVehicle } from "./ScriptedVehicle"
import type { Fields } from "./wire"

const ACCEPTED = 0
const INVALID_SEQUENCE = 13
const ASK_AGAIN_MS = 1000
const GIVE_UP_AFTER = 5

type Upload = { readonly type: number; readonly count: number; readonly items: Fields[] }

export function serveMissions(vehicle: ScriptedVehicle): void {
  const target = { target_system: 255, target_component: 190 }
  const itemsOf = (type: unknown) => vehicle.missions.get(Number(type)) ?? []
  const finish = (type: number, result: number) =>
    vehicle.say("MISSION_ACK", { ...target, type: result, mission_type: type })
  let upload: Upload | undefined
  let timer = { cancel: () => {} }

  vehicle.on("MISSION_REQUEST_LIST", ({ mission_type = 0 }) => {
    vehicle.say("MISSION_COUNT", { ...target, count: itemsOf(mission_type).length, mission_type })
  })

  const sayItem = ({ seq = 0, mission_type = 0 }: Fields) => {
    const item = itemsOf(mission_type)[Number(seq)]
    if (item) vehicle.say("MISSION_ITEM_INT", { ...item, ...target, seq, mission_type })
    else finish(Number(mission_type), INVALID_SEQUENCE)
  }
  vehicle.on("MISSION_REQUEST_INT", sayItem)
  vehicle.on("MISSION_REQUEST", sayItem)

  vehicle.on("MISSION_CLEAR_ALL", ({ mission_type }) => {
    vehicle.missions.delete(Number(mission_type))
    finish(Number(mission_type), ACCEPTED)
  })

  vehicle.on("MISSION_SET_CURRENT", ({ seq = 0 }) => {
    vehicle.say("MISSION_CURRENT", { seq, total: itemsOf(0).length })
  })

  vehicle.on("MISSION_COUNT", ({ count, mission_type }) => {
    upload = { type: Number(mission_type), count: Number(count), items: [] }
    askForNext(upload)
  })

  vehicle.on("MISSION_ITEM_INT", item => {
    // An item that comes twice, or out of turn, is passed over: the vehicle asks for what it wants.
    if (!upload || Number(item.seq) !== upload.items.length || Number(item.mission_type) !== upload.type)
      return
    upload.items.push(item)
    askForNext(upload)
  })

  function askForNext(running: Upload, tries = 1): void {
    timer.cancel()
    const { type, count, items } = running
    if (items.length >= count || tries > GIVE_UP_AFTER) {
      if (items.length >= count) {
        vehicle.missions.set(type, items)
        finish(type, ACCEPTED)
      }
      upload = undefined
      return
    }
    vehicle.say("MISSION_REQUEST", { ...target, seq: items.length, mission_type: type })
    timer = vehicle.later(() => askForNext(running, tries + 1), ASK_AGAIN_MS)
  }
}
