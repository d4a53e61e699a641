// What keeps a forwarding alive, and ends it.
//
// A bus carries far more than a radio does. So the vehicle is told to forward only what we read. It keeps that list
// for whoever asks next, until it is emptied. There is one for all buses.
import type { MessageOf } from "../../contracts/messages"
import type { CanBusServiceHost } from "../../contracts/services"
import { MAV_CMD } from "../../protocol/enumerations"

const REPLACE_FILTER = 0
/** Then the vehicle ends a forwarding that nobody asks for again. */
const FORWARDS_MS = 5000

/** Only these types are forwarded. Never fails. */
export async function sendCanForward(
  host: CanBusServiceHost,
  bus: number,
  ids: readonly number[],
): Promise<void> {
  await Promise.allSettled([
    host.sendCommand(MAV_CMD.CAN_FORWARD, [bus, 0, 0, 0, 0, 0, 0]),
    sendCanFilter(host, bus, ids),
  ])
}

/**
 * Never fails. The list is emptied once nothing is forwarded any more: without one, all that the bus carries would come.
 * It stays when somebody has begun to use it again.
 */
export async function endCanForward(host: CanBusServiceHost, isCurrent: () => boolean): Promise<void> {
  const answer = { waitForAck: true, ackTimeoutMs: FORWARDS_MS }
  await host.sendCommand(MAV_CMD.CAN_FORWARD, [0, 0, 0, 0, 0, 0, 0], answer).catch(() => {})
  // The vehicle listens only to who names a bus that it has.
  if (isCurrent()) await Promise.all([1, 2].map(bus => sendCanFilter(host, bus, [])))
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
