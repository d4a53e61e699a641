// Talks to a board that speaks MSP instead of MAVLink: asks what it is, reads its settings, and sends it into its
// bootloader. An answer names only its command, so each command has at most one request waiting.
import { withoutUndefined } from "../../basics/records"
import type { Transport } from "../../contracts/link"
import { Waits } from "../Waits"
import { captureCliOutput, cleanCliOutput } from "./cli"
import { encodeMspRequest, MSP_COMMANDS, MSP_REBOOT_MODES, type MspFrame, MspFrameDecoder } from "./frames"
import type { MspHost } from "./MspHost"
import {
  decodeApiVersion,
  decodeBoardInfo,
  decodeFcVariant,
  decodeFcVersion,
  decodeSerialConfig,
  type MspSerialPortConfig,
} from "./payloads"

/** What the board did not tell is absent. */
export type MspIdentity = {
  readonly fcVariant?: string
  readonly fcVersion?: string
  readonly apiVersion?: string
  readonly boardIdentifier?: string
  readonly targetName?: string
  readonly boardName?: string
  readonly manufacturerId?: string
}

export class MspClient {
  readonly #transport: Transport
  readonly #host: MspHost
  readonly #timeoutMs: number
  readonly #decoder = new MspFrameDecoder()
  readonly #waiters = new Map<number, Waits<MspFrame>>()
  #stopListening: (() => void) | undefined

  constructor(
    transport: Transport,
    host: MspHost,
    { timeoutMs = 2000 }: { readonly timeoutMs?: number } = {},
  ) {
    this.#transport = transport
    this.#host = host
    this.#timeoutMs = timeoutMs
  }

  async connect(): Promise<void> {
    this.#stopListening ??= this.#transport.onFrame(bytes => {
      for (const frame of this.#decoder.push(bytes)) this.#waiters.get(frame.command)?.resolveAll(frame)
    })
    await this.#transport.connect()
  }

  /** Requests that still wait run into their time-outs. */
  async disconnect(): Promise<void> {
    this.#stopListening?.()
    this.#stopListening = undefined
    this.#waiters.clear()
    this.#decoder.reset()
    await this.#transport.disconnect()
  }

  /** An error frame is an answer like any other: look at `isError`. */
  async request(command: number, payload?: Uint8Array): Promise<MspFrame> {
    if (this.#waiters.has(command)) throw new Error(`MSP command ${command} is already in flight`)
    const bytes = encodeMspRequest(command, payload)
    const waiter = new Waits<MspFrame>(this.#host.scheduler)
    const timedOut = () => new Error(`MSP command ${command} timed out after ${this.#timeoutMs} ms`)
    const answer = waiter.begin(this.#timeoutMs, timedOut)
    this.#waiters.set(command, waiter)
    try {
      // Both at once, so that a send which never ends is timed out too.
      const [frame] = await Promise.all([answer.result, this.#transport.send(bytes)])
      return frame
    } finally {
      answer.cancel(new Error("The request could not be sent."))
      // After a reconnect the command may have another waiter.
      if (this.#waiters.get(command) === waiter) this.#waiters.delete(command)
    }
  }

  async readIdentity(): Promise<MspIdentity> {
    const fcVariant = await this.#tryToRead(MSP_COMMANDS.FC_VARIANT, decodeFcVariant)
    const fcVersion = await this.#tryToRead(MSP_COMMANDS.FC_VERSION, decodeFcVersion)
    const api = await this.#tryToRead(MSP_COMMANDS.API_VERSION, decodeApiVersion)
    const board = await this.#tryToRead(MSP_COMMANDS.BOARD_INFO, decodeBoardInfo)
    return withoutUndefined({
      fcVariant,
      fcVersion,
      apiVersion: api && `${api.apiMajor}.${api.apiMinor}`,
      boardIdentifier: board?.boardIdentifier,
      targetName: board?.targetName,
      boardName: board?.boardName,
      manufacturerId: board?.manufacturerId,
    })
  }

  /** The settings that differ from the defaults. No request may be waiting: both share one stream of bytes. */
  async readCliDiff(): Promise<string> {
    return cleanCliOutput(await captureCliOutput(this.#transport, "diff", this.#host), "diff")
  }

  async readSerialConfig(): Promise<readonly MspSerialPortConfig[]> {
    const { isError, payload } = await this.request(MSP_COMMANDS.CF_SERIAL_CONFIG)
    return isError ? [] : decodeSerialConfig(payload)
  }

  /** Into the chip's own bootloader, which speaks DFU. */
  async rebootToBootloader(): Promise<void> {
    const wanted = MSP_REBOOT_MODES.BOOTLOADER_ROM
    const { isError, payload } = await this.request(MSP_COMMANDS.REBOOT, Uint8Array.of(wanted))
    if (isError) throw new Error("The flight controller refused the DFU reboot request.")
    const [mode = wanted] = payload
    if (mode !== wanted)
      throw new Error(`The flight controller acknowledged a different reboot mode (${mode}), not DFU.`)
  }

  async #tryToRead<Value>(
    command: number,
    decode: (payload: Uint8Array) => Value,
  ): Promise<Value | undefined> {
    const frame = await this.request(command).catch(() => undefined)
    return frame && !frame.isError ? decode(frame.payload) : undefined
  }
}
