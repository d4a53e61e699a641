// What keeps a forwarding alive, and ends it.
//
// A bus carries far more than a radio does. So the vehicle is told to forward only what we read. It keeps that list
// for whoever asks next, until it is emptied.
import type { MessageOf } from "../../contracts/messages"
import type { CanBusServiceHost } from "../../contracts/services"
import { MAV_CMD } from "../../protocol/enumerations"

const REPLACE_FILTER = 0

/** Only these types are forwarded. Without any, the forwarding ends. Never fails. */
export async function sendCanForward(
  host: CanBusServiceHost,
  bus: number,
  ids: readonly number[],
): Promise<void> {
  const forwarded = ids.length > 0 ? bus : 0
  await Promise.allSettled([
    host.sendCommand(MAV_CMD.CAN_FORWARD, [forwarded, 0, 0, 0, 0, 0, 0]),
    sendCanFilter(host, bus, ids),
  ])
}

/** Before the forwarding begins: until it is limited, a radio carries nothing else. Never fails. */
export async function sendCanFilter(
  { session, getTargetSystem, getTargetComponent }: CanBusServiceHost,
  bus: number,
  ids: readonly number[],
): Promise<void> {
  const filter: MessageOf<"CAN_FILTER_MODIFY"> = {
    type: "CAN_FILTER_MODIFY",
    targetSystem: getTargetSystem(),
    targetComponent: getTargetComponent(),
    bus,
    operation: REPLACE_FILTER,
    numIds: ids.length,
    ids,
  }
  await session.send(filter).catch(() => {})
}
