// The scripted vehicle behind real sockets, for the real application. Each function returns where it listens:
// hand the port to the application, and close() when the test is over.
import { createSocket } from "node:dgram"
import { once } from "node:events"
import { type AddressInfo, createServer, type Socket } from "node:net"
import { WebSocketServer } from "ws"
import { PseudoTerminal } from "../support/PseudoTerminal"
import type { Radio } from "./Radio"

export type Listening = { readonly port: number; readonly close: () => Promise<void> }

/** Any number of programs may connect. */
export async function listenTcp(vehicle: Radio, port = 0): Promise<Listening> {
  const sockets = new Set<Socket>()
  // A vehicle sends each message at once, however small.
  const server = createServer({ noDelay: true }, socket => {
    sockets.add(socket)
    const link = vehicle.link({ deliver: bytes => void socket.write(bytes), hangUp: () => socket.destroy() })
    socket.on("data", link.receive)
    socket.on("error", () => socket.destroy())
    socket.on("close", () => {
      sockets.delete(socket)
      link.close()
    })
  })
  server.listen(port, "127.0.0.1")
  await once(server, "listening")
  return {
    port: (server.address() as AddressInfo).port,
    close: async () => {
      for (const socket of sockets) socket.destroy()
      server.close()
      await once(server, "close")
    },
  }
}

/** Speaks to a program that listens on the given port, as a vehicle on a network does. */
export function speakUdp(vehicle: Radio, toPort: number): Promise<Listening> {
  return openUdp(vehicle, toPort)
}

/** Waits for a program to speak first, and answers whoever spoke last. */
export function listenUdp(vehicle: Radio): Promise<Listening> {
  return openUdp(vehicle, undefined)
}

async function openUdp(vehicle: Radio, toPort: number | undefined): Promise<Listening> {
  const socket = createSocket("udp4")
  socket.bind(0, "127.0.0.1")
  await once(socket, "listening")
  let peerPort = toPort
  const link = vehicle.link({
    deliver: bytes => peerPort !== undefined && socket.send(bytes, peerPort, "127.0.0.1"),
    hangUp: () => {},
  })
  socket.on("message", (bytes, sender) => {
    peerPort = toPort ?? sender.port
    link.receive(bytes)
  })
  return {
    port: socket.address().port,
    close: async () => {
      link.close()
      socket.close()
      await once(socket, "close")
    },
  }
}

/** A terminal stands in for the cable: open its path as a serial port. */
export async function plugIn(vehicle: Radio): Promise<{ readonly path: string; readonly close: () => void }> {
  const terminal = await PseudoTerminal.open()
  const link = vehicle.link({ deliver: bytes => terminal.send(bytes), hangUp: () => terminal.close() })
  terminal.onData(link.receive)
  return {
    path: terminal.path,
    close: () => {
      link.close()
      terminal.close()
    },
  }
}

/** Each binary message carries bytes of the link, as a bridge to a radio does. */
export async function listenWebSocket(vehicle: Radio, port = 0): Promise<Listening> {
  const server = new WebSocketServer({ host: "127.0.0.1", port })
  await once(server, "listening")
  server.on("connection", socket => {
    const link = vehicle.link({ deliver: bytes => socket.send(bytes), hangUp: () => socket.close() })
    socket.on("message", (data: Buffer) => link.receive(data))
    socket.on("close", link.close)
  })
  return {
    port: (server.address() as AddressInfo).port,
    close: async () => {
      for (const client of server.clients) client.terminate()
      server.close()
      await once(server, "close")
    },
  }
}
