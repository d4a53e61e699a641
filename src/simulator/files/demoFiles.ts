// The files of a simulated vehicle, as they are when it is switched on. There are no directories: a directory
// exists as long as the path of a file leads through it.
import type { RemoteEntry } from "../../contracts/files"
import { compareRemoteEntries } from "../../parameters/mavftp/listing"
import { joinRemotePath, normalizeRemotePath } from "../../parameters/mavftp/paths"
import { buildDemoOsdShorthandFile, buildDemoVtxTableFile } from "./videoFiles"

/**
 * The keys are full paths in the form that normalizeRemotePath gives, because lookups compare them
 * as plain strings.
 */
export type DemoFiles = Map<string, Uint8Array>

const HELLO_SCRIPT = "gcs:send_text(6, 'hello from @SYS/scripts/hello.lua')\n"

const TIMERS = ["TIMERV1", "TIM5  CLK= 200Mhz MODE=  PWM FREQ= 8000000 TGT= 8000000"]

const SILENT = "TX =      0 RX =      0 TXBD=     0"
const UARTS: readonly (readonly [port: string, traffic: string])[] = [
  ["OTG1  ", "TX =    120 RX =     18 TXBD=     0"],
  ["UART7 ", "TX =    802 RX =    155 TXBD=     0"],
  ["UART5 ", "TX*=     63 RX*=      0 TXBD=   128"],
  ["USART1", SILENT],
  ["UART8 ", SILENT],
  ["USART2", SILENT],
  ["UART4 ", SILENT],
  ["USART3", SILENT],
  ["OTG2  ", "TX =      4 RX =      0 TXBD=     0"],
]

export function createDemoFtpFiles(): DemoFiles {
  // A new map with new arrays on each call, so what is written on one vehicle doesn't show up on
  // another. The order doesn't matter, as listings are sorted.
  return new Map([
    ["@SYS/uarts.txt", lines(["UARTV1", ...UARTS.map(describeUart)])],
    ["@OSD/shorthand.dat", buildDemoOsdShorthandFile()],
    ["@VTX/vtxtable.dat", buildDemoVtxTableFile()],
    ["@SYS/timers.txt", lines(TIMERS)],
    ["@ROMFS/bootloader.bin", image(48, 0xe1)],
    ["@SYS/flash.bin", image(96, 0xd0)],
    ["@SYS/scripts/autorun.lua", lines(["gcs:send_text(6, 'autorun bootstrap active')", "return true"])],
    ["@SYS/scripts/hello.lua", lines([HELLO_SCRIPT])],
    ["/APM/scripts/hello.lua", lines([HELLO_SCRIPT])],
    ["/APM/LOGS/00000001.BIN", counting(600, 1)],
    ["/APM/LOGS/00000002.BIN", counting(528, 2)],
  ])
}

/** Nothing when there is no such directory. */
export function listDemoDirectory(files: DemoFiles, path: string): RemoteEntry[] | undefined {
  const directory = normalizeRemotePath(path)
  if (!directoryExists(files, directory)) return undefined
  const prefix = prefixOf(directory)
  // Keyed by name, so that a directory with several files below it is listed once.
  const entries = new Map<string, RemoteEntry>()
  for (const [filePath, { length: sizeBytes }] of files) {
    if (!filePath.startsWith(prefix)) continue
    const [name = "", ...deeper] = filePath.slice(prefix.length).split("/")
    if (name === "") continue
    const entry = { name, path: joinRemotePath(directory, name) }
    entries.set(name, deeper.length ? { ...entry, kind: "directory" } : { ...entry, kind: "file", sizeBytes })
  }
  return [...entries.values()].sort(compareRemoteEntries)
}

export function directoryExists(files: DemoFiles, directory: string): boolean {
  if (["@SYS", "@VTX", "@OSD"].includes(directory)) return true
  return [...files.keys()].some(path => path.startsWith(prefixOf(directory)))
}

/**
 * The root already ends in a slash; a second one would match no path.
 */
export const prefixOf = (directory: string): string => (directory === "/" ? "/" : `${directory}/`)

const lines = (texts: readonly string[]): Uint8Array => new TextEncoder().encode(texts.join("\n"))

const describeUart = ([port, traffic]: readonly [string, string], index: number): string =>
  `SERIAL${index} ${port}  ${traffic} RXBD=     0 RXDRP=       0 FE=0 OE=0 NE=0 FlowCtrl=0`

/**
 * The array keeps only the low eight bits, so the count wraps: starting from 1, the byte at index
 * 255 is 0 and the next is 1 again. A piece read from a wrong place shows, unless it is off by a
 * multiple of 256.
 */
const counting = (length: number, first: number): Uint8Array =>
  Uint8Array.from({ length }, (_, index) => index + first)

/** Something that takes as long to read as the real thing. */
function image(kibibytes: number, firstByte: number): Uint8Array {
  const bytes = counting(kibibytes * 1024, 90)
  bytes[0] = firstByte
  return bytes
}
