/*
 * Runs the file client against a scripted vehicle whose card is a map of paths and bytes, while
 * rules on that vehicle lose, delay, alter or refuse messages. meetDisk() supplies the client, the
 * vehicle and a clock that the tests read and advance, and finish() yields either the result of an
 * operation or the Error it failed with, which is why failures are compared as values. The checks
 * look at both ends: what the caller gets, and which files stand on the card afterwards. Rules
 * have to be in place before the operation whose messages they are to catch.
 */
import { expect, test } from "vitest"
import { loseFileMessages, meetDisk, someBytes } from "../../../test/support/meetDisk"
import { losing } from "../../../test/support/ParameterBench"
import { readFileMessage } from "../../../test/vehicle/files"
import type { ScriptedVehicle } from "../../../test/vehicle/ScriptedVehicle"
import type { Fields } from "../../../test/vehicle/wire"
import { MavftpAbortError } from "./errors"

const FILE_BYTES = 200_000
/**
 * Opcodes as readFileMessage() reports them: a request carries its own as operation, a reply names
 * the one it answers as answers.
 */
const OPEN = 4
const READ = 5
const CREATE = 6
const WRITE = 7
const RENAME = 13
const BURST = 15

/**
 * finish() may hand over an Error in place of bytes. The instanceof check turns that into a plain
 * false, where Buffer.compare would throw.
 */
const isSame = (received: unknown, expected: Uint8Array) =>
  received instanceof Uint8Array && Buffer.compare(received, expected) === 0

/** As for files that the firmware makes up while they are read. */
function estimateSizes(vehicle: ScriptedVehicle): void {
  // Overwrites the third byte of the size in the answer to an open, on a copy of the payload. A
  // file of 200,000 bytes (0x030D40) is then declared as 0x100D40, or 1,051,968 bytes, so the
  // download has to find the true end by itself. The figure stays below the client's 16 MiB cap,
  // which would otherwise refuse the file.
  const change = (said: Fields) => {
    const payload = (said.payload as Uint8Array).slice()
    payload[14] = 0x10
    return { ...said, payload }
  }
  vehicle.whenSaying("FILE_TRANSFER_PROTOCOL", {
    where: said => readFileMessage(said).answers === OPEN,
    change,
  })
}

test.each([
  ["without losses", 0, () => {}],
  ["with 5 % of the packets lost", 5, () => {}],
  ["with 30 % of the packets lost", 30, () => {}],
  ["whose size is an estimate", 5, estimateSizes],
])("a file comes down byte for byte %s", async (_name, percent, arrange) => {
  // The sizes surround the 239 bytes of a packet: less than one, exactly one, exactly two, 63
  // packets and 64 bytes more, and a long file.
  for (const size of [1, 239, 478, 15_121, 200_000]) {
    const bytes = someBytes(size)
    const { client, vehicle, finish } = await meetDisk({ "/log.bin": bytes })
    arrange(vehicle)
    loseFileMessages(vehicle, losing(percent))
    expect(isSame(await finish(client.downloadRemoteFileBurst("/log.bin")), bytes), `${size}`).toBe(true)
  }
})

test("losses cost a second reading of the gaps, not of the file", async () => {
  const { client, vehicle, finish } = await meetDisk({ "/log.bin": someBytes(FILE_BYTES) })
  const isLost = losing(5)
  let packets = 0
  // Counts the messages on their way to the verdict of losing(5), so lost ones are included.
  loseFileMessages(vehicle, () => {
    packets++
    return isLost()
  })
  expect(isSame(await finish(client.downloadRemoteFileBurst("/log.bin")), someBytes(FILE_BYTES))).toBe(true)
  // 200,000 bytes need 837 packets and the limit is about 1046. That leaves some 200 for repeated
  // pieces and for opening and closing, while a second full reading would need 1674.
  expect(packets).toBeLessThan((FILE_BYTES / 239) * 1.25)
})

test("a file goes up byte for byte, with 10 % of the packets lost, and no loss slows the rest", async () => {
  const { clock, client, vehicle, finish } = await meetDisk()
  loseFileMessages(vehicle, losing(10))
  const startMs = clock.nowMs()
  expect(await finish(client.uploadRemoteFile("/new.bin", someBytes(FILE_BYTES)))).toBeUndefined()
  // Measured on the test's clock. A lost message costs at least the 500 ms of the shortest
  // patience, so the limit holds only if waiting for one lost answer doesn't lengthen the patience
  // for those that follow.
  expect(clock.nowMs() - startMs).toBeLessThan(180_000)
  // The content may travel under a temporary name, which must be gone by the end.
  expect([...vehicle.files.keys()]).toEqual(["/new.bin"])
  expect(isSame(vehicle.files.get("/new.bin"), someBytes(FILE_BYTES))).toBe(true)
})

test("a vehicle that takes its time for each answer is not asked twice", async () => {
  const { client, vehicle, finish } = await meetDisk()
  // The first request is still repeated, since patience starts at 500 ms. Once an answer has been
  // measured at 900 ms, patience is 3 × 900 = 2700 ms and repetitions stop.
  vehicle.whenSaying("FILE_TRANSFER_PROTOCOL", { delayMs: 900 })
  expect(await finish(client.uploadRemoteFile("/new.bin", someBytes(10_000)))).toBeUndefined()
  expect(vehicle.heard("FILE_TRANSFER_PROTOCOL").length).toBeLessThan(60)
})

const cannot =
  (...refused: readonly string[]) =>
  (vehicle: ScriptedVehicle) => {
    // 0 lets an operation through; 7 is the refusal that the client reports as "Unknown FTP
    // command".
    vehicle.refuseFile = operation => (refused.includes(operation) ? 7 : 0)
  }

/** As while another ground station has a file open. It can't rename, so a new file is written in place. */
function beBusy(vehicle: ScriptedVehicle): void {
  // Opening fails with 1, which doesn't tell whether the file exists. An upload that may not
  // replace must therefore not conclude that the path is free.
  vehicle.refuseFile = operation => ({ open: 1, rename: 7 })[operation as string] ?? 0
}

/** The link carries two pieces of the file and their answers, and then nothing any more. */
function fallSilent(vehicle: ScriptedVehicle): void {
  // The count never goes back, so from the third write on every request is lost, including those
  // that would close or tidy up. A repeated write counts too. Two pieces of 200 bytes explain the
  // 400 bytes in the cases below.
  let writes = 0
  vehicle.whenHearing("FILE_TRANSFER_PROTOCOL", {
    where: heard => {
      if (readFileMessage(heard).operation === WRITE) writes++
      return writes > 2
    },
    lose: true,
  })
}

// What stands on the card afterwards: each file's name and size.
test.each<[string, (vehicle: ScriptedVehicle) => void, boolean, string, string]>([
  ["replaces a file", () => {}, true, "/a.lua 900", ""],
  ["replaces a file on a vehicle that can't rename", cannot("rename"), true, "/a.lua 900", ""],
  ["that may not replace leaves the file", () => {}, false, "/a.lua 300", "File already exists"],
  [
    "that may not replace takes no busy vehicle for an empty one",
    beBusy,
    false,
    "/a.lua 300",
    "Unknown FTP failure",
  ],
  ["that the card refuses leaves the old file", cannot("write"), true, "/a.lua 300", "原文件未改动。"],
  [
    "whose last renaming fails puts the old file back",
    vehicle => {
      // Refuses just the step from the new name to the final one, and only after the old file has
      // been set aside. The renaming that puts the old file back starts from another path and gets
      // through.
      vehicle.refuseFile = (operation, path) =>
        operation === "rename" && path === "/a.lua.new~" && vehicle.files.has("/a.lua.old~") ? 1 : 0
    },
    true,
    "/a.lua 300",
    "原文件未改动。",
  ],
  [
    "whose last renaming is done, but never answered, has succeeded",
    vehicle => {
      // The two names stand side by side only after the last renaming, so the answer to the first
      // one still arrives. Repeated answers are lost as well while both files exist.
      const where = (said: Fields) =>
        readFileMessage(said).answers === RENAME &&
        vehicle.files.has("/a.lua.old~") &&
        vehicle.files.has("/a.lua")
      vehicle.whenSaying("FILE_TRANSFER_PROTOCOL", { where, lose: true })
    },
    true,
    "/a.lua 900",
    "",
  ],
  [
    "that is refused at its end on a vehicle that can't rename says that the old file is gone",
    cannot("rename", "terminate"),
    true,
    "",
    "Unknown FTP command 原文件已被覆盖。飞控上没有留下该文件。",
  ],
  [
    "that is refused at its beginning on a vehicle that can't rename leaves the old file",
    cannot("rename", "create"),
    true,
    "/a.lua 300",
    "原文件未改动。",
  ],
  [
    "that such a vehicle refuses once it has removed the old file doesn't call that unchanged",
    vehicle => {
      // Looked up anew for each operation: creating is refused with 8 while the old file is there,
      // and with 7 once it has been removed. The upload thus loses the old file before it learns
      // that it can't create the new one.
      vehicle.refuseFile = (operation, path) =>
        ({ create: vehicle.files.has(path) ? 8 : 7, rename: 7 })[operation] ?? 0
    },
    true,
    "",
    "请检查 /a.lua，必要时重新上传。",
  ],
  [
    "whose beginning such a vehicle never answers doesn't call the old file unchanged",
    vehicle => {
      cannot("rename")(vehicle)
      // The vehicle does create the file, hence the 0 bytes; the client merely never hears of it
      // and can't say what became of the old content.
      const where = (said: Fields) => readFileMessage(said).answers === CREATE
      vehicle.whenSaying("FILE_TRANSFER_PROTOCOL", { where, lose: true })
    },
    true,
    "/a.lua 0",
    "请检查 /a.lua，必要时重新上传。",
  ],
  [
    "of a new file that such a vehicle refuses leaves nothing",
    vehicle => {
      vehicle.files.delete("/a.lua")
      cannot("rename", "create")(vehicle)
    },
    true,
    "",
    "Unknown FTP command 飞控上没有留下该文件。",
  ],
  [
    "that a lost link ends on such a vehicle has cost the old file",
    vehicle => {
      cannot("rename")(vehicle)
      fallSilent(vehicle)
    },
    true,
    "/a.lua 400",
    "原文件已被覆盖。/a.lua 可能不完整，请删除或重新上传。",
  ],
  [
    "that a lost link ends leaves the old file",
    fallSilent,
    true,
    "/a.lua 300, /a.lua.new~ 400",
    "原文件未改动。未完成的内容可能名为 /a.lua.new~。",
  ],
])("an upload %s", async (_name, arrange, overwrite, after, message) => {
  const { client, vehicle, finish } = await meetDisk({ "/a.lua": someBytes(300) })
  arrange(vehicle)
  const outcome = await finish(client.uploadRemoteFile("/a.lua", someBytes(900), { overwrite }))
  expect([...vehicle.files].map(([path, bytes]) => `${path} ${bytes.length}`).join(", ")).toBe(after)
  expect(outcome instanceof Error ? outcome.message : "").toContain(message)
  // An empty expected message stands for success. toContain("") holds for any text, so this line
  // is what tells success from failure.
  expect(outcome instanceof Error).toBe(message !== "")
})

test("a download that is aborted ends at once and keeps what it had", async () => {
  const { client, finish } = await meetDisk({ "/log.bin": someBytes(10_000) })
  const abort = new AbortController()
  const onProgress = ({ bytesReceived }: { bytesReceived: number }) => {
    // 956 bytes are four packets of 239. Nothing is lost here, so progress passes through exactly
    // this number.
    if (bytesReceived === 956) abort.abort()
  }
  const options = { signal: abort.signal, onProgress }
  const outcome = await finish(client.downloadRemoteFileBurst("/log.bin", options))
  expect(outcome).toBeInstanceOf(MavftpAbortError)
  expect(outcome).toHaveProperty("partialTransfer.bytes.length", 956)
})

test("a file with a gap that never arrives is no file", async () => {
  const { client, vehicle, finish } = await meetDisk({ "/log.bin": someBytes(2000) })
  const where = (said: Fields) => {
    const { answers, offset } = readFileMessage(said)
    // Loses the third packet both from the burst and from the single reads that try to fill the
    // gap.
    return [READ, BURST].includes(answers) && offset === 478
  }
  vehicle.whenSaying("FILE_TRANSFER_PROTOCOL", { where, lose: true })
  const message = "MAVFTP burst left a gap at 478/2000 bytes after 6 retries."
  expect(await finish(client.downloadRemoteFileBurst("/log.bin"))).toMatchObject({ message })
})

test("a vehicle that falls silent ends the download, and the queue goes on", async () => {
  const { client, vehicle, finish } = await meetDisk({ "/a.txt": someBytes(500), "/b.txt": someBytes(10) })
  const first = client.downloadRemoteFileBurst("/a.txt", { timeoutMs: 1000 })
  const second = client.readRemoteFile("/b.txt")
  // Opening and closing still work, so the first download can end its session and leave the queue
  // to the second.
  const where = (heard: Fields) => [READ, BURST].includes(readFileMessage(heard).operation)
  const hearAgain = vehicle.whenHearing("FILE_TRANSFER_PROTOCOL", { where, lose: true })
  const message = "No MAVFTP burst data arrived after 1000ms and 6 retries."
  expect(await finish(first)).toMatchObject({ message })
  // Withdraws the rule, so that reads are heard again for the second file.
  hearAgain()
  expect(isSame(await finish(second), someBytes(10))).toBe(true)
})

test("what was meant for one vehicle is not carried out on the next", async () => {
  const { clock, client, vehicle, finish } = await meetDisk({ "/a.lua": someBytes(300), "/b.lua": "b" })
  cannot("rename")(vehicle)
  // Without renaming the file is written in place, and 100,000 bytes keep the upload busy while
  // the other two operations wait behind it.
  const upload = client.uploadRemoteFile("/a.lua", someBytes(100_000))
  const formatted: string[] = []
  const waiting = Promise.allSettled([
    client.deleteRemotePath("/b.lua"),
    client.formatStorage(async () => formatted.push("SD")),
  ])
  await clock.passAsync(100, 10)
  client.cancelAll(new Error("Another vehicle answers."))
  // Stands for the card of the next vehicle, on which nothing of the old operations may be carried
  // out.
  vehicle.files.set("/a.lua", someBytes(5))
  expect(await finish(upload)).toHaveProperty("message", expect.stringContaining("/a.lua 可能不完整"))
  expect(await finish(waiting)).toMatchObject([{ status: "rejected" }, { status: "rejected" }])
  // Had the formatting run, "SD" would follow the paths; had the deletion run, /b.lua would be
  // missing.
  expect([...vehicle.files.keys(), ...formatted]).toEqual(["/a.lua", "/b.lua"])
  // The same deletion, asked for after the cancelling, goes through: the client remains usable.
  expect(await finish(client.deleteRemotePath("/b.lua"))).toBeUndefined()
})

test("a file without a known size is read until its end", async () => {
  const { client, finish } = await meetDisk({ "@SYS/empty.txt": "", "@SYS/tasks.txt": someBytes(450) })
  expect(await finish(client.downloadRemoteFileBurst("@SYS/empty.txt"))).toEqual(new Uint8Array())
  // The limit of 201 bytes takes precedence over the declared size, so the read ends inside the
  // first packet.
  const prefix = await finish(client.readRemoteFilePrefix("@SYS/tasks.txt", 201))
  expect(isSame(prefix, someBytes(201))).toBe(true)
})

test.each([2, 7, 10])("the packed parameters are found behind a listing that fails with %i", async code => {
  const { client, vehicle, finish } = await meetDisk()
  // Only listing fails. The client must confirm the file by reading its beginning before it
  // reports an entry.
  vehicle.refuseFile = operation => (operation === "list" ? code : 0)
  expect(await finish(client.listRemoteDirectory("@PARAM"))).toMatchObject([{ name: "param.pck" }])
})

test("a directory is listed in pages, whatever its entries are named", async () => {
  const logs = Array.from({ length: 30 }, (_, index) => `LOG${index + 1}.BIN`)
  const names = ["<img src=x>", "..", "a\\b", "日志.txt", ...logs]
  const { client, finish } = await meetDisk(Object.fromEntries(names.map(name => [`/LOGS/${name}`, "123"])))
  const entries = await finish(client.listRemoteDirectory("/LOGS/"))
  // ".." and "a\b" are left out, and the logs follow their numbers, with LOG2 before LOG10. A
  // failed listing would make the left side false.
  expect(Array.isArray(entries) && entries.map(entry => entry.name)).toEqual([
    "<img src=x>",
    ...logs,
    "日志.txt",
  ])
})
