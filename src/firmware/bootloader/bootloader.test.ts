/*
 * Runs flashes through flashViaBootloader against StandInBootloader and checks the outcome, the
 * commands sent and what the board holds afterwards. The flash helper puts a SocketChannel over a
 * fake socket: each write goes to a hear function, and its answer returns a millisecond later on a
 * fake clock, so that long timeouts pass at once. Another test goes through BootloaderSerialPort
 * and real streams instead. The rules for boards and the erase timeout are called directly, with
 * values on both sides of their limits.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { type BootloaderOptions, StandInBootloader } from "../../../test/firmware/StandInBootloader"
import { holdsOnly, PADDED_IMAGE, sample } from "../../../test/firmware/samples"
import type { FlashImage } from "../../contracts/desktop"
import { chipEraseTimeoutMs, firmwareCrc } from "./BootloaderClient"
import { BootloaderSerialPort } from "./BootloaderSerialPort"
import { checkBoardCompatibility } from "./compatibility"
import { flashViaBootloader } from "./flashViaBootloader"
import { type SerialSocket, SocketChannel } from "./SocketChannel"

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const FIRMWARE = { boardId: 1013, image: PADDED_IMAGE }
/**
 * Looks up performance.now at each call, so it follows the clock that is installed at that moment.
 */
const HOST = { nowMs: () => performance.now(), codec: new TextDecoder() }
const ERASE = 0x23
/**
 * The lookahead leaves no space at the end: bytes 0x23 and 0x20 become "23 20", as in the
 * recording.
 */
const spaced = (bytes: Uint8Array) =>
  Buffer.from(bytes)
    .toString("hex")
    .replace(/..(?!$)/g, "$& ")

/** Answers with the identity or the failure's text, and with all that was said on the line. */
async function flash(hear: (write: Uint8Array) => Uint8Array | "unplugged", firmware: FlashImage = FIRMWARE) {
  const dialogue: string[] = []
  let listeners: Parameters<SerialSocket["open"]>[1]
  const close = vi.fn(async () => {})
  const socket: SerialSocket = {
    open: async (_options, given) => {
      // Kept for send, which needs them for its answers, so the channel has to be opened first.
      listeners = given
    },
    async send(bytes) {
      const answer = hear(bytes)
      // The write itself succeeds; the loss shows only through the status, while the client is
      // waiting for an answer.
      if (answer === "unplugged") return listeners.onStatus({ kind: "disconnected", reason: "" })
      dialogue.push(`> ${spaced(bytes)}`, `< ${spaced(answer)}`)
      setTimeout(() => listeners.onFrame(answer), 1)
    },
    close,
  }
  const channel = new SocketChannel(socket, { overlap: "overlap", timeout: () => "silence" })
  await channel.open("port")
  // The catch is attached before any timer runs, so a failure never counts as an unhandled
  // rejection. It turns the error into its text, which the tables match.
  const outcome = flashViaBootloader(channel, firmware, () => {}, HOST).catch(
    (failure: Error) => failure.message,
  )
  // Moves the fake clock through all answers and timeouts until none is left.
  await vi.runAllTimersAsync()
  // Holds for success and failure alike: the line is closed, and just once.
  expect(close).toHaveBeenCalledOnce()
  return { outcome: await outcome, dialogue }
}

const erasesOf = (board: StandInBootloader) => board.commands.filter(command => command === ERASE).length

test("a whole write is, byte for byte, the one recorded with a real bootloader", async () => {
  const board = new StandInBootloader()
  const { outcome, dialogue } = await flash(write => board.hear(write))
  // Takes the part after the first "##" and drops its heading line. What is left is one line for
  // each write and each answer.
  const recorded = String(sample("bootloader.txt")).split("##")[1]?.trim().split("\n").slice(1)
  expect(dialogue).toEqual(recorded)
  expect(outcome).toMatchObject({ boardId: 1013, flashSize: 1703936, bootloaderVersion: "8264a9b4a205c152" })
  // The image is much shorter than this flash, so the number also covers the erased bytes behind
  // it.
  expect(firmwareCrc(PADDED_IMAGE, 1703936)).toBe(0xfbb6778f)
})

// The last column counts erases: 2 means that the whole write was repeated. The version of 33
// characters is one over the limit, and 304 bytes are exactly the length of the image.
test.each<[string, BootloaderOptions, erases: number]>([
  ["doesn't answer the question for its version", { version: "", flashSize: 983040 }, 1],
  ["tells a version that is too long", { version: "x".repeat(33) }, 1],
  ["has just room for the image", { flashSize: 304 }, 1],
  ["gets the first write wrong", { badWrites: 1 }, 2],
  ["is too old for a CRC, and gets the first write wrong", { revision: 2, badWrites: 1 }, 2],
])("a board that %s ends up running the image", async (_name, options, erases) => {
  const board = new StandInBootloader({ flashSize: 4096, ...options })
  expect((await flash(write => board.hear(write))).outcome).toMatchObject({ boardId: 1013 })
  expect([holdsOnly(board.flash, PADDED_IMAGE), board.started, erasesOf(board)]).toEqual([true, true, erases])
})

// An erase count of 0 shows that the refusal came in time. Two bad writes stop at 2, since there
// is no third attempt, and a refused start is not repeated at all.
test.each<[string, BootloaderOptions, Partial<FlashImage>, RegExp, erases: number]>([
  [
    "another board",
    { boardId: 140 },
    {},
    /^固件与 Bootloader 板卡 ID 不匹配。Refusing.*1013 \(MATEKH743\).*140 \(CUBEORANGE\)/,
    0,
  ],
  ["too large an image", { flashSize: 300 }, {}, /304 bytes.*only 300 bytes.*still has its firmware\.$/, 0],
  ["an unaligned image", {}, { image: sample("image.bin") }, /4-byte aligned/, 0],
  ["an unknown revision", { revision: 6 }, {}, /revision 6 \(supported 2-5\)/, 0],
  ["two wrong CRCs", { badWrites: 2 }, {}, /CRC verify failed/, 2],
  ["two wrong read-backs", { revision: 2, badWrites: 2 }, {}, /verify failed at offset 0x12b/, 2],
  ["first bytes that can't be written", { cannotStart: true }, {}, /未确认固件写入完成.*OPERATION FAILED/, 1],
])("%s fails the flash", async (_name, options, firmware, failure, erases) => {
  const board = new StandInBootloader({ flashSize: 4096, ...options })
  expect((await flash(write => board.hear(write), { ...FIRMWARE, ...firmware })).outcome).toMatch(failure)
  expect([board.started, erasesOf(board)]).toEqual([false, erases])
})

// The board behaves normally until the given command, which gets the given answer instead. The
// flood is one byte more than the receive buffer holds, and 1, 2, 3, 4 is a wrong CRC with a good
// ending.
test.each<[string, command: number, Uint8Array | "unplugged", RegExp]>([
  ["speaks MAVLink", 0x21, Uint8Array.of(0xfd, 9, 0, 0), /expected INSYNC \(0x12\), got 0xfd/],
  ["never ends its erase", ERASE, Uint8Array.of(), /timed out waiting for chip erase/],
  ["refuses to erase", ERASE, Uint8Array.of(0x12, 0x11), /chip erase FAILED/],
  ["is unplugged during the erase", ERASE, "unplugged", /USB 串口已断开/],
  ["floods the line", 0x27, new Uint8Array(2 ** 20 + 1), /接收缓存溢出/],
  ["doesn't answer the reboot", 0x30, Uint8Array.of(), /未确认固件写入完成/],
  ["stops halfway through erasing its external flash", 0x34, Uint8Array.of(0x12, 0x10, 50), /extflash erase/],
  [
    "gets its external flash wrong",
    0x37,
    Uint8Array.of(1, 2, 3, 4, 0x12, 0x10),
    /extflash CRC verify failed/,
  ],
])("a board that %s is told nothing more", async (_name, command, answer, failure) => {
  const board = new StandInBootloader({ flashSize: 4096 })
  const sent: unknown[] = []
  // The push returns the new length, which is at least 1, so the comparison after it is always
  // reached.
  const hear = (write: Uint8Array) =>
    sent.push(write[0]) && write[0] === command ? answer : board.hear(write)
  // Eight bytes are two whole words, enough to bring the commands for the external flash into the
  // dialogue.
  expect((await flash(hear, { ...FIRMWARE, extf: new Uint8Array(8) })).outcome).toMatch(failure)
  // The first time the command was sent is also the last entry: it was neither repeated nor
  // followed by another.
  expect(sent.indexOf(command)).toBe(sent.length - 1)
})

test("through a browser's port, the external flash is written before the main one is touched", async () => {
  // Nothing here moves a fake clock on, so the real one is put back first.
  vi.useRealTimers()
  const board = new StandInBootloader({ flashSize: 4096 })
  // Stands for the cable: what the client writes goes to the board, and the answer comes out on
  // the readable side.
  const line = new TransformStream<Uint8Array, Uint8Array>({
    transform: (write, answers) => answers.enqueue(board.hear(write)),
  })
  const port = {
    readable: line.readable,
    writable: line.writable,
    open: async () => {},
    close: vi.fn(async () => {}),
  }
  // The same bytes in the opposite order, so that a mix-up of the two flashes would show.
  const extf = PADDED_IMAGE.toReversed()
  // A set keeps the order in which phases first appeared, however often each is reported.
  const phases = new Set<string>()
  const io = await BootloaderSerialPort.open(port as unknown as SerialPort)
  await flashViaBootloader(io, { ...FIRMWARE, extf }, phase => phases.add(phase), HOST)
  expect([...phases].join(" ")).toBe("extf-erase extf-program extf-verify erase program verify")
  expect([[...board.external], board.started]).toEqual([[...extf], true])
  // An unlocked stream shows that the reading loop has ended and given its lock back.
  expect([line.readable.locked, port.close.mock.calls.length]).toEqual([false, 1])
})

// The size must be above 1032192, so one byte decides between the third row and the fifth. The
// last row shows that the exception for 255 on 9 doesn't hold the other way round.
test.each([
  [33, 9, 4, 0, true],
  [9, 33, 4, 0, true],
  [255, 9, 5, 1032193, true],
  [255, 9, 4, 2 ** 21, false],
  [255, 9, 5, 1032192, false],
  [9, 255, 5, 2 ** 21, false],
])("firmware %i on board %i of revision %i with %i bytes: %s", (firmware, board, revision, size, ok) => {
  expect(checkBoardCompatibility(firmware, board, revision, size).ok).toBe(ok)
})

test("a larger flash may take longer to erase", () => {
  // The values are exactly 2 MiB, one byte more, 16 MiB and an unknown size.
  expect([2 ** 21, 2 ** 21 + 1, 2 ** 24, 0].map(chipEraseTimeoutMs)).toEqual([20_000, 24_000, 76_000, 40_000])
})
