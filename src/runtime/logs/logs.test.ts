import { describe, expect, test } from "vitest"
import type { FakeScheduler } from "../../../test/support/FakeScheduler"
import { linkVehicle, type Meeting, meetVehicle } from "../../../test/support/meetVehicle"
import { readFileMessage } from "../../../test/vehicle/files"
import { connectInProcess } from "../../../test/vehicle/inProcess"
import type { ScriptedVehicle } from "../../../test/vehicle/ScriptedVehicle"
import { encodeFrame, type Fields } from "../../../test/vehicle/wire"
import type { MavlinkMessage } from "../../contracts/messages"
import { crc32 } from "../../protocol/crc32"
import { MavlinkCodec } from "../../protocol/MavlinkCodec"
import { MavlinkSession } from "../../protocol/MavlinkSession"
import { mavftpLogEntries } from "./onboardLogs"
import { VerifiedLogReader } from "./VerifiedLogReader"

const LOG = Uint8Array.from({ length: 9050 }, (_, at) => at * 7 + (at >> 8))
const TIME = 1_600_000_000
const logs = [
  { id: 1, bytes: LOG, timeUtc: TIME },
  { id: 2, bytes: new Uint8Array() },
  { id: 3, bytes: LOG, timeUtc: TIME, open: true },
]
const meet = () =>
  meetVehicle({ logs, parameters: { A: 1 }, files: { "/APM/LOGS/1.BIN": LOG, "/APM/LOGS/LASTLOG.TXT": "3" } })

async function outcome<Value>(clock: FakeScheduler, work: Promise<Value>): Promise<Value> {
  let isOver = false
  const over = () => {
    isOver = true
  }
  work.then(over, over)
  for (let ms = 0; !isOver && ms < 100_000; ms += 10) {
    clock.pass(10)
    await new Promise(setImmediate)
  }
  return work
}

const download = ({ clock, runtime }: Meeting, id = 1, size = LOG.length, timeUtc = TIME) =>
  outcome(clock, runtime.downloadVerifiedOnboardLog(id, size, undefined, { timeUtc }))
const lastLogRequest = (vehicle: ScriptedVehicle) =>
  vehicle.heardFrames().findLast(({ name }) => name.startsWith("LOG_"))?.name
const at =
  (...offsets: number[]) =>
  (said: Record<string, unknown>) =>
    offsets.includes(Number(said.ofs))

describe("a verified download", () => {
  test("asks again for just what got lost, the last packet too", async () => {
    const meeting = await meet()
    meeting.vehicle.whenSaying("LOG_DATA", { where: at(90, 180, 4500, 9000), lose: true, times: 4 })
    meeting.vehicle.whenSaying("LOG_DATA", { where: at(900), repeat: 1 })
    const { bytes, report } = await download(meeting)
    expect(bytes).toEqual(LOG)
    expect(report).toMatchObject({
      verification: "log-coverage",
      transferRetries: 3,
      crc32: crc32(LOG).toString(16).padStart(8, "0"),
    })
    expect(meeting.vehicle.heard("LOG_REQUEST_DATA").map(({ ofs, count }) => [ofs, count])).toEqual([
      [0, 0xffffffff],
      [9000, 50],
      [90, 180],
      [4500, 90],
    ])
  })

  test("fills gaps that lie near each other at once, where an answer takes long", async () => {
    const bytes = new Uint8Array(90_000)
    const meeting = await meetVehicle({
      latencyMs: 200,
      logs: [{ id: 1, bytes, timeUtc: TIME }, ...logs.slice(1)],
    })
    const isTenth = ({ ofs }: Record<string, unknown>) => Number(ofs) % 900 === 0
    meeting.vehicle.whenSaying("LOG_DATA", { where: isTenth, lose: true, times: 100 })
    expect((await download(meeting, 1, bytes.length)).bytes).toEqual(bytes)
    expect(meeting.vehicle.heard("LOG_REQUEST_DATA").length).toBeLessThan(10)
  })

  test("gets over a silence of seconds while it fills the gaps", async () => {
    const meeting = await meet()
    meeting.vehicle.whenSaying("LOG_DATA", { where: at(90), lose: true, times: 11 })
    expect((await download(meeting)).bytes).toEqual(LOG)
  })

  test("lets the vehicle answer, however long a full radio holds that back", async () => {
    const meeting = await meet()
    meeting.vehicle.logHeldMs = 1200
    meeting.vehicle.whenSaying("LOG_DATA", { where: at(90, 4500), lose: true, times: 3 })
    expect((await download(meeting)).bytes).toEqual(LOG)
  })

  test("ends what the vehicle still streams for somebody else, though the word gets lost at first", async () => {
    const bytes = new Uint8Array(900_000)
    const meeting = await meetVehicle({ logs: [...logs.slice(0, 2), { id: 3, bytes, timeUtc: TIME }] })
    const { vehicle } = meeting
    vehicle.logPacketsPerBeat = 1
    const other = vehicle.link({ deliver: () => {}, hangUp: () => {} })
    const wanted = { target_system: 1, target_component: 1, id: 3, count: bytes.length }
    other.receive(encodeFrame("LOG_REQUEST_DATA", wanted, { system: 254, component: 1, sequence: 0 }))
    vehicle.whenHearing("LOG_REQUEST_END", { lose: true, times: 1 })
    expect((await download(meeting)).bytes).toEqual(LOG)
  })

  test("closes a log that is still open, and takes the size that it has then", async () => {
    const meeting = await meet()
    const { bytes, report } = await download(meeting, 3, 5000, 1_700_000_000)
    expect(bytes).toEqual(LOG)
    expect(report.selection).toEqual({ id: 3, sizeBytes: LOG.length, timeUtc: TIME })
    await expect(download(meeting, 3, LOG.length + 1)).rejects.toThrow(
      "Log directory changed; refresh selection",
    )
  })

  const midway = (act: (meeting: Meeting) => void) => (meeting: Meeting) =>
    void meeting.vehicle
      .nextHeard("LOG_REQUEST_DATA")
      .then(() => meeting.clock.schedule(() => act(meeting), 15))

  test("takes nothing from another sender on the same link", async () => {
    const meeting = await meet()
    const foreign = { id: 1, ofs: 0, count: 90, data: new Uint8Array(90).fill(1) }
    const frame = encodeFrame("LOG_DATA", foreign, { system: 1, component: 100, sequence: 0 })
    midway(({ vehicle }) => vehicle.sayBytes(frame))(meeting)
    expect((await download(meeting)).bytes).toEqual(LOG)
  })

  const spoil =
    (change: Record<string, number>) =>
    ({ vehicle }: Meeting) =>
      void vehicle.whenSaying("LOG_DATA", {
        where: at(900),
        change: said => ({ ...said, ...change }),
        times: 1,
      })

  test.each<[string, (meeting: Meeting) => void, string]>([
    ["a byte comes twice with two values", spoil({ ofs: 0 }), "Conflicting duplicate"],
    ["the card can't be read", spoil({ count: 0 }), "Unexpected EOF before declared log size"],
    ["a packet reaches beyond the end", spoil({ ofs: 9000 }), "data outside declared file size"],
    [
      "nothing comes",
      ({ vehicle }) => vehicle.whenSaying("LOG_DATA", { lose: true }),
      "stalled with missing bytes",
    ],
    [
      "the log changes",
      midway(({ vehicle }) => Object.assign(vehicle, { logs: [{ id: 1, bytes: LOG, timeUtc: 5 }] })),
      "refresh selection",
    ],
    ["it is cancelled", midway(({ runtime }) => runtime.cancelOnboardLogDownload()), "日志下载已取消。"],
    [
      "the vehicle is armed",
      midway(({ vehicle }) => {
        vehicle.armed = true
      }),
      "飞控状态已改变，日志下载已停止。",
    ],
  ])("fails, and ends the transfer, when %s", async (_, mishap, text) => {
    const meeting = await meet()
    mishap(meeting)
    await expect(download(meeting)).rejects.toThrow(text)
    expect(lastLogRequest(meeting.vehicle)).toBe("LOG_REQUEST_END")
  })

  test("tells a vehicle again that has missed the end of a cancelled download", async () => {
    const meeting = await meetVehicle({
      logs: [{ id: 1, bytes: new Uint8Array(90_000), timeUtc: TIME }, ...logs.slice(1)],
    })
    const { vehicle, clock, runtime } = meeting
    vehicle.logPacketsPerBeat = 1
    midway(() => {
      vehicle.whenHearing("LOG_REQUEST_END", { lose: true, times: 2 })
      runtime.cancelOnboardLogDownload()
    })(meeting)
    await expect(download(meeting, 1, 90_000)).rejects.toThrow("日志下载已取消。")
    await clock.passAsync(3000)
    let streamed = 0
    runtime.onMessage(({ message }) => void (message.type === "LOG_DATA" && streamed++))
    await clock.passAsync(1000)
    expect(streamed).toBe(0)
  })

  test("never asks for a log of no size, and keeps the other engine out", async () => {
    const meeting = await meet()
    await expect(download(meeting, 2, 0)).rejects.toThrow("Invalid file size: 0")
    expect(meeting.vehicle.heard("LOG_REQUEST_DATA")).toEqual([])
    const running = download(meeting)
    await expect(meeting.runtime.eraseOnboardLogs()).rejects.toThrow("日志任务正在执行，请稍候。")
    expect((await running).bytes).toEqual(LOG)
  })
})

describe("the plain engine", () => {
  test("lists all, though one or each got lost, and resumes a read behind what it has", async () => {
    const { clock, runtime, vehicle } = await meet()
    for (const lost of [{ where: ({ id }: Fields) => id === 2, times: 1 }, { times: logs.length }]) {
      vehicle.whenSaying("LOG_ENTRY", { ...lost, lose: true })
      const sizes = (await outcome(clock, runtime.listOnboardLogs())).map(log => log.sizeBytes)
      expect(sizes).toEqual([9050, 0, 9050])
    }
    vehicle.whenSaying("LOG_DATA", { where: at(900), lose: true, times: 1 })
    expect(await outcome(clock, runtime.downloadOnboardLog(1, LOG.length))).toEqual(LOG)
    expect(vehicle.heard("LOG_REQUEST_DATA").map(({ ofs }) => ofs)).toEqual([0, 900])
    expect(lastLogRequest(vehicle)).toBe("LOG_REQUEST_END")
  })

  test("lists many logs over a radio that drops the most of what comes at once, as the other engine does", async () => {
    const many = Array.from({ length: 60 }, (_, at) => ({ id: at + 1, bytes: LOG.slice(0, 90) }))
    const { clock, runtime } = await linkVehicle({ logs: many, bytesPerS: 3500, latencyMs: 60 })
    await clock.passAsync(30_000)
    expect(await outcome(clock, runtime.listOnboardLogs())).toHaveLength(60)
    expect((await outcome(clock, runtime.downloadVerifiedOnboardLog(60, 90))).bytes).toHaveLength(90)
  })

  test("is left alone while it reads a log that was just downloaded, and so is another station", async () => {
    const bytes = new Uint8Array(45_000).fill(7)
    const meeting = await meetVehicle({ logs: [{ id: 1, bytes, timeUtc: TIME }] })
    const { clock, runtime, vehicle } = meeting
    await download(meeting, 1, bytes.length)
    vehicle.logPacketsPerBeat = 1
    const requestsBefore = vehicle.heard("LOG_REQUEST_DATA").length
    expect(await outcome(clock, runtime.downloadOnboardLog(1, bytes.length))).toEqual(bytes)
    expect(vehicle.heard("LOG_REQUEST_DATA")).toHaveLength(requestsBefore + 1)
    const endsBefore = vehicle.heard("LOG_REQUEST_END").length
    await clock.passAsync(3000)
    vehicle.every(
      () => vehicle.say("LOG_DATA", { id: 1, ofs: 0, count: 90, data: bytes.subarray(0, 90) }),
      100,
    )
    await clock.passAsync(3000)
    expect(vehicle.heard("LOG_REQUEST_END")).toHaveLength(endsBefore)
  })

  test("doesn't pass zeros off as a log that the vehicle couldn't read", async () => {
    const { clock, runtime } = await meet()
    await expect(outcome(clock, runtime.downloadOnboardLog(2, 500))).rejects.toThrow(
      "Unexpected EOF before declared log size",
    )
  })

  test("finds the logs among the card's files, and erases only when disarmed", async () => {
    const { clock, runtime, vehicle } = await meet()
    expect(mavftpLogEntries(await outcome(clock, runtime.listMavftpLogs()))).toMatchObject([
      { log: { id: 1, sizeBytes: 9050 } },
    ])
    vehicle.armed = true
    await clock.passAsync(1100)
    await expect(runtime.eraseOnboardLogs()).rejects.toThrow("Disarm the vehicle")
    expect(vehicle.heard("LOG_ERASE")).toEqual([])
  })
})

describe("the reader's other ways", () => {
  /** On a link of its own, with a wire that looks for messages once a millisecond. */
  async function meetReader() {
    const { clock, vehicle } = await meet()
    const session = new MavlinkSession(connectInProcess(vehicle), new MavlinkCodec(), undefined, {
      scheduler: clock,
    })
    const queue: MavlinkMessage[] = []
    session.onMessage(({ message }) => queue.push(message))
    await session.connect()
    const wire = {
      nowMs: clock.nowMs,
      encodeText: (text: string) => new TextEncoder().encode(text),
      decodeText: (bytes: Uint8Array) => new TextDecoder().decode(bytes),
      clear: () => void queue.splice(0),
      send: (message: MavlinkMessage) => session.send(message),
      next: async (ms: number) => {
        for (let waited = 0; queue.length === 0 && waited < ms; waited++) clock.pass(1)
        return queue.shift() ?? null
      },
    }
    return { vehicle, reader: new VerifiedLogReader(wire, { targetSystem: 1, targetComponent: 1 }) }
  }
  const selection = { id: 1, sizeBytes: LOG.length, timeUtc: TIME, path: "/APM/LOGS/1.BIN" }

  test.each([
    ["log", "independent-log-reread", 1],
    ["log-window", "independent-log-reread", 32],
    ["log-stream", "independent-log-reread", 101],
    ["ftp-read", "remote-crc32-before-after", null],
    ["ftp-burst", "remote-crc32-before-after", null],
  ] as const)(
    "%s gets over a lost packet, and notices a wrong one",
    async (method, verification, packets) => {
      const { vehicle, reader } = await meetReader()
      const secondPiece = (said: Parameters<typeof readFileMessage>[0]) =>
        readFileMessage(said).offset === 239
      vehicle.whenSaying("LOG_DATA", { where: at(90), lose: true, times: 1 })
      vehicle.whenSaying("FILE_TRANSFER_PROTOCOL", { where: secondPiece, lose: true, times: 1 })
      const { bytes, report } = await reader.download(selection, method)
      expect(bytes).toEqual(LOG)
      expect(report).toMatchObject({ verification, packets, transferRetries: 1 })

      const flipped = (data: unknown) =>
        (data as Uint8Array).map((byte, index) => (index === 20 ? ~byte : byte))
      vehicle.whenSaying("LOG_DATA", {
        where: at(90),
        change: said => ({ ...said, data: flipped(said.data) }),
        times: 1,
      })
      vehicle.whenSaying("FILE_TRANSFER_PROTOCOL", {
        where: secondPiece,
        change: said => ({ ...said, payload: flipped(said.payload) }),
      })
      await expect(reader.download(selection, method)).rejects.toThrow("mismatch")
    },
  )

  test("lists the log files of a directory", async () => {
    const { reader } = await meetReader()
    expect(await reader.listFiles("/APM/LOGS/")).toEqual([{ path: "/APM/LOGS/1.BIN", sizeBytes: 9050 }])
  })
})
