/*
 * Checks the shorthand file byte by byte, then writes and reads it through a test vehicle. The
 * decoder is fed damaged copies of one valid file, and the last test shows what is lost on the
 * way.
 */
import { expect, test } from "vitest"
import { meetVehicle } from "../../../test/support/meetVehicle"
import { decodeOsdShorthand, encodeOsdShorthand } from "./shorthandBlob"

/**
 * 34 bytes: header 4, one entry 26, checksum 4. `with` copies, so no case spoils the file for the
 * next.
 */
const FILE = encodeOsdShorthand({ entries: [{ from: "PreArm:", to: "PA:" }] })

test("the empty table has its known bytes", () => {
  expect(Buffer.from(encodeOsdShorthand({ entries: [] })).toString("hex")).toBe("4f530100c3e996b4")
})

test.each([
  ["OSD shorthand blob too short for its header.", FILE.subarray(0, 7)],
  ["OSD shorthand bad magic 0x5354.", FILE.with(0, 0x54)],
  ["Unsupported OSD shorthand version 2.", FILE.with(2, 2)],
  ["OSD shorthand count 17 exceeds 16.", FILE.with(3, 17)],
  ["OSD shorthand blob truncated.", FILE.subarray(0, -1)],
  ["OSD shorthand CRC mismatch.", FILE.with(6, 0)],
])("%s", (message, bytes) => expect(() => decodeOsdShorthand(bytes)).toThrow(message))

test("the vehicle gets as much as its file can hold", async () => {
  const { runtime, clock } = await meetVehicle({})
  // Work and clock run side by side, because work that waits for the clock cannot end before it
  // moves.
  const finish = async <Result>(work: Promise<Result>) =>
    (await Promise.all([work, clock.passAsync(2000)]))[0]
  expect(await finish(runtime.readOsdShorthand())).toBeUndefined()
  await finish(
    runtime.writeOsdShorthand({ entries: Array(20).fill({ from: "12345678901234567890", to: "ab  " }) }),
  )
  const table = await finish(runtime.readOsdShorthand())
  // Of 16 bytes, 15 hold text.
  expect(table?.entries).toEqual(Array(16).fill({ from: "123456789012345", to: "ab" }))
})
