// Flashes an ExpressLRS receiver through a port that reaches its CRSF input: its firmware is told to jump into the
// loader in the chip's ROM, and that one takes the image. After a failure it waits there until its power is cut.
import { md5 } from "@noble/hashes/legacy.js"
import { bytesToHex } from "@noble/hashes/utils.js"
import type { ESPLoader } from "esptool-js"
import { sleep } from "../../basics/deadlines"
import { requireEspImage } from "./ElrsOptions"

export type ElrsProgress = {
  readonly phase: "bootloader" | "connect" | "flash" | "done"
  readonly message?: string
  readonly written?: number
  readonly total?: number
}

type Log = (text: string) => void

export type ElrsFlashRequest = {
  readonly port: SerialPort
  readonly firmware: Uint8Array
  readonly onProgress?: (progress: ElrsProgress) => void
  readonly onLog?: Log
  readonly crsfBaud?: number
}

export type ElrsHost = {
  readonly sleep: (ms: number) => Promise<void>
  readonly createLoader: (
    port: SerialPort,
    baud: number,
    log?: Log,
  ) => Promise<{
    readonly loader: Pick<ESPLoader, "main" | "writeFlash">
    readonly disconnect: () => Promise<void>
  }>
}

const CRSF_BAUD = 420_000
const ROM_BAUD = 115_200
const JUMP_MS = 500
/** To the receiver, four bytes: a command, "bl", and their CRC-8. */
const JUMP_FRAME = Uint8Array.of(0xec, 0x04, 0x32, 0x62, 0x6c, 0x0a)
/** The ROM measures the baud rate by it. */
const SYNC_BURST = Uint8Array.of(0x07, 0x07, 0x12, 0x20, ...new Uint8Array(32).fill(0x55))
/** On the larger chips a bootloader and a table of partitions come first. */
const ESP32_ADDRESS = 0x10000

export async function sendElrsBootloaderCommand(
  port: SerialPort,
  baudRate: number,
  host: Pick<ElrsHost, "sleep">,
) {
  await port.open({ baudRate })
  try {
    const writer = port.writable?.getWriter()
    if (!writer) throw new Error("serial port is not writable for the bootloader jump")
    try {
      await writer.write(JUMP_FRAME)
      await writer.write(SYNC_BURST)
    } finally {
      writer.releaseLock()
    }
    await host.sleep(JUMP_MS)
  } finally {
    await port.close().catch(() => {})
  }
}

export async function flashElrsImage(
  request: ElrsFlashRequest,
  host: ElrsHost,
): Promise<{ chipName: string }> {
  const { port, firmware, onProgress = () => {}, onLog, crsfBaud = CRSF_BAUD } = request
  requireEspImage(firmware)
  onProgress({ phase: "bootloader", message: "Sending ELRS bootloader command…" })
  await sendElrsBootloaderCommand(port, crsfBaud, host)
  onProgress({ phase: "connect", message: "Syncing with the ESP bootloader…" })
  const { loader, disconnect } = await host.createLoader(port, ROM_BAUD, onLog)
  try {
    const chipName = await loader.main("no_reset")
    onProgress({ phase: "flash", message: `Flashing ${chipName}…`, written: 0, total: firmware.length })
    await loader.writeFlash({
      fileArray: [{ data: firmware, address: /8266|8285/.test(chipName) ? 0 : ESP32_ADDRESS }],
      flashMode: "keep",
      flashFreq: "keep",
      flashSize: "detect",
      eraseAll: false,
      compress: true,
      reportProgress: (_file, written, total) => onProgress({ phase: "flash", written, total }),
      // With it, the loader compares what the chip holds afterwards.
      calculateMD5Hash: image => bytesToHex(md5(image)),
    })
    onProgress({ phase: "done", message: `Flashed ${chipName}.` })
    return { chipName }
  } finally {
    await disconnect().catch(() => {})
  }
}

export const flashElrsReceiver = (request: ElrsFlashRequest) =>
  flashElrsImage(request, { sleep, createLoader })

const createLoader: ElrsHost["createLoader"] = async (port, baudrate, log) => {
  const { ESPLoader, Transport } = await import("esptool-js")
  const transport = new Transport(port, false)
  const terminal = log && { clean() {}, writeLine: log, write: log }
  return {
    loader: new ESPLoader({ transport, baudrate, enableTracing: false, ...(terminal && { terminal }) }),
    disconnect: () => transport.disconnect(),
  }
}
