// Missions, fences and rally points as they were last written. The vehicle asks for the items of a new plan
// one after the other, and keeps the old plan until the new one is whole.
import type { MavlinkMessage, MessageOf } from "../contracts/messages"

type MissionItem = MessageOf<"MISSION_ITEM_INT">
type Upload = { readonly missionType: number; readonly count: number; readonly items: MissionItem[] }
type Sender = { readonly target_system: number; readonly target_component: number }

const ACCEPTED = 0
const NO_SUCH_ITEM = 13

export class MissionStore {
  /** By mission type. */
  readonly #plans = new Map<number, readonly MissionItem[]>()
  #upload: Upload | undefined
  #current = 0

  answer(message: MavlinkMessage, sender: Sender): MavlinkMessage[] {
    switch (message.type) {
      case "MISSION_REQUEST_LIST": {
        const mission_type = message.mission_type ?? 0
        return [{ type: "MISSION_COUNT", ...sender, mission_type, count: this.#plan(mission_type).length }]
      }
      case "MISSION_REQUEST":
      case "MISSION_REQUEST_INT": {
        const item = this.#plan(message.mission_type ?? 0)[message.seq]
        return [item ? { ...item, ...sender } : acknowledge(sender, message.mission_type, NO_SUCH_ITEM)]
      }
      case "MISSION_COUNT":
        this.#upload = { missionType: message.mission_type ?? 0, count: message.count, items: [] }
        return this.#goOn(this.#upload, sender)
      case "MISSION_ITEM_INT":
        return this.#receive(message, sender)
      case "MISSION_ACK":
        // The other side gives its upload up.
        if (message.result !== ACCEPTED) this.#upload = undefined
        return []
      case "MISSION_CLEAR_ALL":
        this.#plans.delete(message.mission_type ?? 0)
        return [acknowledge(sender, message.mission_type, ACCEPTED)]
      case "MISSION_SET_CURRENT":
        if (message.seq < this.#plan(0).length) this.#current = message.seq
        return [{ type: "MISSION_CURRENT", seq: this.#current }]
      default:
        return []
    }
  }

  #receive(item: MissionItem, sender: Sender): MavlinkMessage[] {
    const upload = this.#upload
    if (!upload || upload.missionType !== (item.mission_type ?? 0)) return []
    // An item that comes twice was answered before; the next one is asked for again.
    if (item.seq === upload.items.length) upload.items.push(item)
    return this.#goOn(upload, sender)
  }

  #goOn({ missionType: mission_type, count, items }: Upload, sender: Sender): MavlinkMessage[] {
    if (items.length < count)
      return [{ type: "MISSION_REQUEST_INT", ...sender, seq: items.length, mission_type }]
    this.#plans.set(mission_type, items)
    this.#upload = undefined
    return [acknowledge(sender, mission_type, ACCEPTED)]
  }

  #plan(missionType: number): readonly MissionItem[] {
    return this.#plans.get(missionType) ?? []
  }
}

function acknowledge(sender: Sender, mission_type = 0, result: number): MavlinkMessage {
  return { type: "MISSION_ACK", ...sender, result, mission_type }
}
