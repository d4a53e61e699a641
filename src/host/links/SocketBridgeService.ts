// Lets a page use the host's links. A link belongs to the document that opened it: nobody else can write to it
// or close it, and it is closed when that document reloads or goes away, so that its serial port is free again.

import type { RequestHandlers } from "../bridge/answerRequest"
import type { BridgeSender } from "../bridge/BridgeSender"
import { NativeSerialTransport } from "./NativeSerialTransport"
import type { NativeSocketManager, SocketListeners } from "./NativeSocketManager"

/** With this much on its way to the page, the link stops reading until half of it has arrived. */
const PAUSE_BYTES = 1024 * 1024

export function socketBridgeService(
  sockets: NativeSocketManager,
  listPorts = NativeSerialTransport.listPorts,
): RequestHandlers {
  const owners = new Map<string, BridgeSender>()
  const followed = new WeakSet<BridgeSender>()

  function closeWith(sender: BridgeSender): void {
    if (followed.has(sender)) return
    followed.add(sender)
    sender.onGone(() => {
      for (const [id, owner] of owners) {
        if (owner !== sender) continue
        owners.delete(id)
        void sockets.close(id)
      }
    })
  }

  return {
    listSerialPorts: () => listPorts(),
    "socket.open": async (sender, id, options) => {
      closeWith(sender)
      const opened = sockets.open(id, options, forwardTo(sender, id, sockets))
      if (!owners.has(id)) owners.set(id, sender)
      try {
        await opened
      } finally {
        if (!sockets.has(id)) owners.delete(id)
      }
    },
    "socket.send": async (sender, id, bytes) => {
      if (owners.get(id) !== sender) throw new Error(`Unknown native socket ${id}.`)
      await sockets.send(id, bytes)
    },
    "socket.close": async (sender, id) => {
      if (owners.get(id) !== sender) return
      owners.delete(id)
      await sockets.close(id)
    },
  }
}

function forwardTo(sender: BridgeSender, id: string, sockets: NativeSocketManager): SocketListeners {
  let onTheWay = 0
  return {
    onFrame(bytes) {
      onTheWay += bytes.length
      if (onTheWay > PAUSE_BYTES) sockets.setPaused(id, true)
      void sender.emit("socketFrame", id, bytes).then(() => {
        const before = onTheWay
        onTheWay -= bytes.length
        if (before > PAUSE_BYTES / 2 && onTheWay <= PAUSE_BYTES / 2) sockets.setPaused(id, false)
      })
    },
    onStatus: status => void sender.emit("socketStatus", id, status),
  }
}
