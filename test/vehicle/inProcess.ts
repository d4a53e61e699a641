// Links a program to a scripted vehicle without a socket, so that a test runs on the fake clock alone.
import type { Transport, TransportStatus } from "../../src/contracts/link"
import type { Radio } from "./Radio"

/** A link of kind "tcp". It may be connected again after it has ended. */
export function connectInProcess(vehicle: Radio, id = "test"): Transport {
  const frameListeners = new Set<(bytes: Uint8Array) => void>()
  const statusListeners = new Set<(status: TransportStatus) => void>()
  let status: TransportStatus = { kind: "idle" }
  let link: ReturnType<Radio["link"]> | undefined

  const become = (next: TransportStatus) => {
    status = next
    for (const listener of [...statusListeners]) listener(next)
  }
  const end = (reason: string) => {
    link?.close()
    link = undefined
    become({ kind: "disconnected", reason })
  }

  return {
    kind: "tcp",
    id,
    getStatus: () => status,
    connect: async () => {
      if (link) return
      become({ kind: "connecting" })
      link = vehicle.link({
        deliver: bytes => {
          for (const listener of [...frameListeners]) listener(bytes)
        },
        hangUp: () => end("The vehicle hung up."),
      })
      become({ kind: "connected" })
    },
    disconnect: async () => end("Test link closed."),
    send: async bytes => {
      if (!link) throw new Error("Test link is not connected.")
      link.receive(bytes)
    },
    onFrame: listener => {
      frameListeners.add(listener)
      return () => void frameListeners.delete(listener)
    },
    onStatus: listener => {
      statusListeners.add(listener)
      listener(status)
      return () => void statusListeners.delete(listener)
    },
  }
}
