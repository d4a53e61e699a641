/*
 * Drives the simulated FTP server through encoded payloads, just as a ground station would, and
 * checks what comes back after decoding. Requests go through one helper that fills in the header
 * fields, and two small readers turn replies into text or the name of an error. The cases cover
 * listings, refusals, a burst, a write followed by a rename, and the checksums of two generated
 * files.
 */
import { beforeEach, expect, test } from "vitest"
import { decodeFtpPayload, encodeFtpPayload, type FtpPayload } from "../../parameters/mavftp/payload"
import { MAV_FTP_ERR, MAV_FTP_OPCODE } from "../../protocol/enumerations"
import { createDemoFtpFiles } from "./demoFiles"
import { FtpServer } from "./FtpServer"

let server: FtpServer
// Some tests create, write and rename files in the map that the server holds, so each test starts
// from a new one.
beforeEach(() => {
  server = new FtpServer(createDemoFtpFiles())
})

type Opcode = keyof typeof MAV_FTP_OPCODE
type Asked = Partial<Pick<FtpPayload, "session" | "offset" | "size">> & { readonly text?: string }

/**
 * The size defaults to the byte length of the text, which suits requests that carry a path or
 * content. Reads carry no text and must give their own size, which wins because the asked fields
 * are spread last.
 */
function ask(opcode: Opcode, { text = "", ...asked }: Asked = {}): FtpPayload[] {
  const data = new TextEncoder().encode(text)
  const request = {
    session: 0,
    offset: 0,
    reqOpcode: 0,
    burstComplete: false,
    size: data.length,
    data,
    ...asked,
  }
  const replies = server.answer(
    encodeFtpPayload({ ...request, seqNumber: 9, opcode: MAV_FTP_OPCODE[opcode] }),
  )
  return replies.map(decodeFtpPayload)
}

const textOf = (reply: FtpPayload | undefined) => new TextDecoder().decode(reply?.data)
/**
 * Opcode 129 is a NAK, whose first data byte is the error code. Any other reply counts as code 0,
 * which reads as NONE.
 */
const errorOf = ([reply]: readonly FtpPayload[]) =>
  Object.entries(MAV_FTP_ERR).find(([, code]) => code === (reply?.opcode === 129 ? reply.data[0] : 0))?.[0]

test.each([
  ["", "Dscripts\0Fflash.bin\t98304\0Ftimers.txt\t63\0Fuarts.txt\t951"],
  ["/APM/", "DLOGS\0Dscripts"],
  ["/", "DAPM"],
  ["@VTX", "Fvtxtable.dat\t87"],
  ["@OSD", "Fshorthand.dat\t86"],
])("lists %j", (path, listing) => {
  expect(textOf(ask("LIST_DIRECTORY", { text: path })[0])).toBe(listing)
})

test.each<[string, Opcode, Asked, string]>([
  ["a listing beyond its end", "LIST_DIRECTORY", { text: "@SYS", offset: 4 }, "EOF"],
  ["a directory that isn't there", "LIST_DIRECTORY", { text: "@MISSION" }, "FILE_NOT_FOUND"],
  ["the packed parameters", "OPEN_FILE_RO", { text: "@PARAM/param.pck?withdefaults=1" }, "FILE_NOT_FOUND"],
  ["a new file without a directory", "CREATE_FILE", { text: "/ardupilot-upload.tmp" }, "FILE_NOT_FOUND"],
  ["a new file in the place of another", "CREATE_FILE", { text: "@SYS/uarts.txt" }, "FILE_EXISTS"],
  ["a session that was never opened", "READ_FILE", { session: 3, size: 10 }, "INVALID_SESSION"],
  ["a directory with files", "REMOVE_DIRECTORY", { text: "/APM/LOGS" }, "FAIL"],
  ["a new name that is taken", "RENAME", { text: "@SYS/timers.txt\0@SYS/uarts.txt" }, "FILE_EXISTS"],
  ["a directory inside itself", "RENAME", { text: "/APM/LOGS\0/APM/LOGS/old" }, "FAIL"],
  ["a request that it doesn't know", "CALC_FILE_CRC32", {}, "UNKNOWN_COMMAND"],
])("refuses %s", (_name, opcode, asked, error) => {
  expect(errorOf(ask(opcode, asked))).toBe(error)
})

test("sends a file in one burst", () => {
  const [opened] = ask("OPEN_FILE_RO", { text: "/APM/LOGS/00000001.BIN" })
  // The length of a stored file comes as a little-endian 32-bit number; for a path that starts
  // with @ it would be 0.
  expect(opened && new DataView(opened.data.buffer).getUint32(0, true)).toBe(600)
  // 600 bytes in steps of 239 make two full replies and one of 122, and only that last one says
  // that the burst is complete.
  const burst = ask("BURST_READ_FILE", { session: opened?.session ?? 0, size: 239 })
  expect(burst.map(({ size, offset, burstComplete }) => [offset, size, burstComplete])).toEqual([
    [0, 239, false],
    [239, 239, false],
    [478, 122, true],
  ])
})

test("keeps what is written, and finds it under its new name", () => {
  const [created] = ask("CREATE_FILE", { text: "/APM/scripts/mine.lua" })
  // Writing at offset 2 of an empty file leaves two zero bytes in front, which the read below
  // expects.
  ask("WRITE_FILE", { session: created?.session ?? 0, offset: 2, text: "abc" })
  // The rename names only the directory, yet the new file has to move with it.
  expect(errorOf(ask("RENAME", { text: "/APM/scripts\0/APM/lua" }))).toBe("NONE")
  const [opened] = ask("OPEN_FILE_RO", { text: "/APM/lua/mine.lua" })
  expect(textOf(ask("READ_FILE", { session: opened?.session ?? 0, size: 100 })[0])).toBe("\0\0abc")
  expect(errorOf(ask("OPEN_FILE_RO", { text: "/APM/scripts/mine.lua" }))).toBe("FILE_NOT_FOUND")
})

// The checksums are those that the editors of these files expect.
test.each([
  ["@VTX/vtxtable.dat", 0x2ae6c9c4],
  ["@OSD/shorthand.dat", 0x8669c35a],
])("%s ends with its checksum", (path, checksum) => {
  const file = createDemoFtpFiles().get(path)
  expect(file && new DataView(file.buffer).getUint32(file.length - 4, true)).toBe(checksum)
})
