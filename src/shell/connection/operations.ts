// What the shell, the screens and the host ask of the vehicle link. One object does all of this for the life
// of the page; `corvaneLive` shows its members as its own.

import type { RuntimeSnapshot } from "../../contracts/vehicle"
import type { SerialLinkInUse } from "../../runtime/links/WebSerialTransport"

export type LinkKind = "serial" | "webusb" | "tcp" | "udp" | "udpout" | "websocket" | "demo" | "demo-plane"

/** As the user typed it. Which fields count depends on the kind. */
export type LinkSettings = {
  /** websocket */
  readonly url?: string
  /** tcp, udpout */
  readonly host?: string
  readonly port?: string
  /** udp: where to listen */
  readonly localPort?: string
  /** serial on the desktop */
  readonly path?: string
  readonly baudRate?: string
}

export type SerialPortEntry = {
  /** On the desktop the port's path, in a browser its place in the list. */
  readonly id: string
  readonly label: string
  /** In a browser: the name that the user gave; may be empty. */
  readonly name?: string
  readonly selected?: boolean
}

export type ConnectionOperations = {
  /** Goes up with every connect and disconnect. Screens compare it across their waits. */
  readonly connectionRevision: number
  /** The kinds that can be offered here, each with its label. */
  readonly transports: () => readonly (readonly [LinkKind, string])[]
  /** Completes when the link is up, or quietly when a later call has overtaken it. The vehicle comes after. */
  readonly connect: (
    kind: LinkKind,
    settings: LinkSettings,
    reconnecting?: boolean,
    signal?: AbortSignal,
  ) => Promise<void>
  /** Fails, and leaves the link as it is, while firmware is being written, unless it is forced. */
  readonly disconnect: (keepPendingReconnect?: boolean, force?: boolean) => Promise<void>
  /**
   * After a restart of the vehicle: tries for ten seconds to open the last link again, and calls with the
   * number of each attempt, and the first one waits for `pauseMs`. Fails when the vehicle doesn't come back, or the
   * user connects or disconnects.
   */
  readonly reconnectLastLink: (onAttempt?: (attempt: number) => void, pauseMs?: number) => Promise<void>
  /** A link is just being opened, or is about to be opened again. */
  readonly isConnecting: () => boolean
  /** What the current runtime says, or nothing while there is none. For the facade itself. */
  readonly runtimeSnapshot: () => RuntimeSnapshot | undefined
  readonly currentVehicleLink: () => SerialLinkInUse
  /** The current link leads to a vehicle that isn't there. */
  readonly isSimulated: () => boolean

  readonly serialPorts: () => Promise<readonly SerialPortEntry[]>
  /** The serial ports screen is open, and wants the vehicle's port file read again and again. */
  readonly setSerialPageActive: (active: boolean) => void
  /**
   * Another page is shown. It gets the telemetry that it needs, and what the user has said about the propellers on the
   * last one no longer holds.
   */
  readonly pageShown: (page: string) => void

  // In a plain browser, ports are granted one by one, and the user names them.
  readonly serialName: () => string
  readonly savedSerialNames: () => readonly string[]
  /** True once per port that has no name yet. */
  readonly takeSerialNamingPrompt: () => boolean
  readonly renameSerial: (name: string) => void
  readonly identifySerial: () => Promise<void>
  readonly bindSerial: () => Promise<void>
  readonly selectSerial: (id: string | number) => void
}
