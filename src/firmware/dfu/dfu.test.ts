/*
 * Runs whole DFU attempts against a simulated device, then reads its flash, erase count, stalls
 * and start. The `flash` helper starts an attempt, runs the fake clock out, checks that the device
 * was closed, and turns success or failure into a text to compare. Two tests change the device's
 * options between attempts to show that a failed one can be repeated. The last test needs no
 * device: it reads sector maps from their text.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { type DfuDeviceOptions, StandInDfuDevice } from "../../../test/firmware/StandInDfuDevice"
import { holdsOnly, sample } from "../../../test/firmware/samples"
import { parseIntelHex, type Segment } from "../images/intelHex"
import { type DfuRunOptions, flashSegmentsOverDfu } from "./runDfuFlash"
import { parseDfuMemoryLayout } from "./sectors"

// The waits between status requests, and the minute until a busy device is given up, pass without
// real waiting.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const { segments: FIRMWARE } = parseIntelHex(String(sample("arducopter_with_bl.hex")))
const IMAGE = FIRMWARE[0]?.data ?? new Uint8Array()

async function flash(
  device: StandInDfuDevice,
  segments = FIRMWARE,
  options: DfuRunOptions = { fullErase: true },
) {
  // Both outcomes are handled before the timers run, so a failure during them isn't reported as an
  // unhandled rejection.
  const outcome = flashSegmentsOverDfu(segments, () => {}, { ...options, device }).then(
    ({ deviceName }) => deviceName,
    (failure: Error) => failure.message,
  )
  await vi.runAllTimersAsync()
  // Holds for failed attempts too, so the tests that use this helper also check that the device is
  // released.
  expect(device.opened).toBe(false)
  return outcome
}

test.each<[string, DfuDeviceOptions]>([
  ["with", {}],
  ["without", { withoutMap: true }],
])(
  "a device %s a sector map gets the image, loses all else, and starts without a stall",
  async (_name, options) => {
    const device = new StandInDfuDevice(options)
    expect(await flash(device)).toBe(device.productName)
    // The length is pinned as well, since an empty image would make the comparison of the flash
    // worthless.
    expect([IMAGE.length, holdsOnly(device.flash, IMAGE), device.started, device.stalls]).toEqual([
      1325,
      true,
      true,
      0,
    ])
  },
)

test.each<[string, DfuDeviceOptions, DfuRunOptions, string]>([
  ["a full erase leaves out a protected sector", { lockedSectors: [2] }, { fullErase: true }, "90 255"],
  ["any other erases only under the image", {}, {}, "90 90"],
])("%s", async (_name, options, erasing, others) => {
  const device = new StandInDfuDevice(options)
  await flash(device, FIRMWARE, erasing)
  // These offsets begin sectors 2 and 3, beyond the 1325 bytes of the image. 90 is the old content
  // and 255 is erased flash: a full erase spares the locked sector 2 but not sector 3, and an
  // erase under the image spares both.
  expect([device.started, `${device.flash[2048]} ${device.flash[3072]}`]).toEqual([true, others])
})

// The map covers 4096 bytes, so 4097 is one too many. In the second row a good segment comes
// first, which mustn't be enough to start the erase.
test.each<[string, DfuDeviceOptions, readonly Segment[], RegExp]>([
  ["that ends one byte beyond the map", {}, [{ address: 0x08000000, data: new Uint8Array(4097) }], /outside/],
  ["with a piece elsewhere", {}, [...FIRMWARE, { address: 0x90000000, data: IMAGE }], /outside/],
  ["on a protected sector", { lockedSectors: [1] }, FIRMWARE, /^1 flash sector.*0x8000400 \(1 KiB\)/],
  ["without bytes", {}, [], /Nothing to flash/],
])("an image %s erases nothing", async (_name, options, segments, failure) => {
  const device = new StandInDfuDevice(options)
  expect(await flash(device, segments)).toMatch(failure)
  // The message alone wouldn't show whether the refusal came before the erase.
  expect(device.erases).toBe(0)
})

test("one flipped bit fails the verify, and the device stays for another attempt", async () => {
  // 1324 is the last byte of the image, so the whole length must be compared to find it. The
  // object is kept in a variable because deleting the key later repairs the same device.
  const options: { flippedAddress?: number } = { flippedAddress: 0x08000000 + 1324 }
  const device = new StandInDfuDevice(options)
  expect(await flash(device)).toMatch("Verification failed at 0x8000400")
  expect(device.started).toBe(false)
  delete options.flippedAddress
  // The device was left in the middle of being read, so this attempt has to bring it back to idle
  // by itself, and without a stall.
  await flash(device)
  expect([holdsOnly(device.flash, IMAGE), device.started, device.stalls]).toEqual([true, true, 0])
})

test("a device that stays busy fails after a minute, and its next attempt takes up where it stands", async () => {
  const options = { neverReady: true }
  const device = new StandInDfuDevice(options)
  expect(await flash(device)).toMatch("still busy after 60 s")
  // Changed on the object that the device already holds. The second attempt meets the operation
  // that the first gave up on and waits for it to end.
  options.neverReady = false
  await flash(device)
  expect(device.started).toBe(true)
})

// "02*016Kg" is two sectors of 16 KiB that may be read, erased and written; the letter "a" allows
// reading only. In the second row a blank unit means bytes, the parts without a usable address are
// skipped, and a missing letter allows everything. Without the leading "@" nothing is read.
test.each([
  ["@Internal Flash  /0x08000000/02*016Kg,01*001Ma", "8000000:16384:rew 8004000:16384:rew 8008000:1048576:r"],
  ["@Two /0x100/02*128 e,junk/nowhere/1*1K/0x900/1*1K", "100:128:rw 180:128:rw 900:1024:rew"],
  ["Internal Flash /0x08000000/02*016Kg", ""],
])("reads the sectors of %s", (name, expected) => {
  const sectors = parseDfuMemoryLayout(name).map(
    ({ start, size, readable, erasable, writable }) =>
      `${start.toString(16)}:${size}:${readable ? "r" : ""}${erasable ? "e" : ""}${writable ? "w" : ""}`,
  )
  expect(sectors.join(" ")).toBe(expected)
})
