import { expect, test } from "vitest"
import { FtpBench, someBytes } from "../../../test/support/FtpBench"
import { losing } from "../../../test/support/ParameterBench"
import { MavftpAbortError, partialTransferOf } from "./errors"

const MEGABYTE = 1_000_000

const same = (received: unknown, expected: Uint8Array) =>
  received instanceof Uint8Array && Buffer.compare(received, expected) === 0

test.each([
  ["without losses", 0, false, 500],
  ["with 5 % of the packets lost", 5, false, 500],
  ["with 30 % of the packets lost", 30, false, 500],
  ["whose size is an estimate", 5, true, 500],
  ["in short bursts", 5, false, 7],
])("a file comes down byte for byte %s", async (_name, percent, sizesAreEstimates, packetsPerBurst) => {
  for (const size of [1, 239, 478, 15_121, 200_000]) {
    const bytes = someBytes(size)
    const bench = new FtpBench({ "/log.bin": bytes })
    Object.assign(bench, { sizesAreEstimates, packetsPerBurst, loses: losing(percent) })
    expect(same(await bench.finish(bench.client.downloadRemoteFileBurst("/log.bin")), bytes), `${size}`).toBe(
      true,
    )
    expect(bench.scheduler.waiting).toBe(0)
  }
})

test("losses cost a second reading of the gaps, not of the file", async () => {
  const bench = new FtpBench({ "/log.bin": someBytes(MEGABYTE) })
  let packets = 0
  const isLost = losing(5)
  bench.loses = () => {
    packets++
    return isLost()
  }
  expect(
    same(await bench.finish(bench.client.downloadRemoteFileBurst("/log.bin")), someBytes(MEGABYTE)),
  ).toBe(true)
  expect(packets).toBeLessThan((MEGABYTE / 239) * 1.25)
})

test("a file goes up byte for byte, with 5 % of the packets lost", async () => {
  const bench = new FtpBench()
  bench.loses = losing(5)
  expect(await bench.finish(bench.client.uploadRemoteFile("/new.bin", someBytes(MEGABYTE)))).toBeUndefined()
  expect([...bench.files.keys()]).toEqual(["/new.bin"])
  expect(same(bench.files.get("/new.bin"), someBytes(MEGABYTE))).toBe(true)
})

const WRITE = 7
const RENAME = 13

const cannot = (opcode: number) => (bench: FtpBench) => void bench.unknownOpcodes.add(opcode)

/** The link carries two pieces of the file and their answers, and then nothing any more. */
function fallSilent(bench: FtpBench): void {
  let writes = 0
  bench.loses = opcode => {
    if (opcode === WRITE) writes++
    return writes > 4
  }
}

// What stands on the card afterwards: each file's name and size.
test.each([
  ["replaces a file", () => {}, true, "/a.lua 900", ""],
  ["replaces a file on a vehicle that can't rename", cannot(RENAME), true, "/a.lua 900", ""],
  ["that may not replace leaves the file", () => {}, false, "/a.lua 300", "File already exists"],
  ["that the card refuses leaves the old file", cannot(WRITE), true, "/a.lua 300", "原文件未改动。"],
  [
    "that a lost link ends leaves the old file",
    fallSilent,
    true,
    "/a.lua 300, /a.lua.new~ 400",
    "原文件未改动。未完成的内容可能名为 /a.lua.new~。",
  ],
])("an upload %s", async (_name, arrange, overwrite, after, message) => {
  const bench = new FtpBench({ "/a.lua": someBytes(300) })
  arrange(bench)
  const outcome = await bench.finish(bench.client.uploadRemoteFile("/a.lua", someBytes(900), { overwrite }))
  expect([...bench.files].map(([path, bytes]) => `${path} ${bytes.length}`).join(", ")).toBe(after)
  expect(outcome instanceof Error ? outcome.message : "").toContain(message)
  expect(outcome instanceof Error).toBe(message !== "")
})

test("a download that is aborted ends at once and keeps what it had", async () => {
  const bench = new FtpBench({ "/log.bin": someBytes(10_000) })
  const abort = new AbortController()
  const onProgress = ({ bytesReceived }: { bytesReceived: number }) => {
    if (bytesReceived === 956) abort.abort()
  }
  const outcome = await bench.finish(
    bench.client.downloadRemoteFileBurst("/log.bin", { signal: abort.signal, onProgress }),
  )
  expect(outcome).toBeInstanceOf(MavftpAbortError)
  expect(outcome instanceof Error && partialTransferOf(outcome)?.bytes.length).toBe(956)
})

test("a vehicle that falls silent ends the download, and the queue goes on", async () => {
  const bench = new FtpBench({ "/a.txt": someBytes(500), "/b.txt": someBytes(10) })
  const first = bench.client.downloadRemoteFileBurst("/a.txt", { timeoutMs: 1000 })
  const second = bench.client.readRemoteFile("/b.txt")
  bench.loses = opcode => opcode === 15 || opcode === 5
  expect(await bench.finish(first)).toMatchObject({
    message: "No MAVFTP burst data arrived after 1000ms and 6 retries.",
  })
  bench.loses = () => false
  expect(same(await bench.finish(second), someBytes(10))).toBe(true)
})

test("a file without a known size is read until its end", async () => {
  const bench = new FtpBench({ "@SYS/empty.txt": new Uint8Array(), "@SYS/tasks.txt": someBytes(450) })
  expect(await bench.finish(bench.client.downloadRemoteFileBurst("@SYS/empty.txt"))).toEqual(new Uint8Array())
  const prefix = await bench.finish(bench.client.readRemoteFilePrefix("@SYS/tasks.txt", 201))
  expect(same(prefix, someBytes(201))).toBe(true)
})

test("a directory is listed in pages, whatever its entries are named", async () => {
  const names = ["LOG10.BIN", "LOG2.BIN", "<img src=x>", "..", "a/b", "日志.txt", "LOG1.BIN"]
  const bench = new FtpBench(Object.fromEntries(names.map(name => [`/LOGS/${name}`, new Uint8Array(3)])))
  const entries = await bench.finish(bench.client.listRemoteDirectory("/LOGS/"))
  expect(Array.isArray(entries) && entries.map(entry => entry.path)).toEqual([
    "/LOGS/<img src=x>",
    "/LOGS/LOG1.BIN",
    "/LOGS/LOG2.BIN",
    "/LOGS/LOG10.BIN",
    "/LOGS/日志.txt",
  ])
})
