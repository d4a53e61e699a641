import { beforeAll, describe, expect, test, vi } from "vitest"
import { LogBuilder } from "../../../test/support/LogBuilder"
import { meetVehicle } from "../../../test/support/meetVehicle"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import { loseEcho } from "../../../test/vehicle/parameters"
import type { VehicleOptions } from "../../../test/vehicle/ScriptedVehicle"
import { createAbortHandle } from "../../parameters/abort"
import { TlogRecorder } from "../../runtime/TlogRecorder"
import { LogRecordingController, logFileName } from "./LogRecordingController"
import { createLogsScreen } from "./LogsScreen"
import { withBitFlipped } from "./loggingRules"
import { guideBitColumns, LOG_MESSAGE_GUIDE_ROWS } from "./logMessageGuideRows"
import { readLogGpsTime } from "./logStartTime"

beforeAll(loadWorkbookFromDisk)

const gpsLog = (name: string, ...fixes: (readonly [status: number, week: number, weekMs: number])[]) =>
  fixes
    .reduce(
      (log, fix) => log.add(name, ...fix),
      new LogBuilder().raw(0xa3, 0x95, 7).define(9, name, "BHI", "Status,GWk,GMS"),
    )
    .build()

test.each([
  ["takes the leap seconds off", gpsLog("GPS", [3, 2200, 0]), "2022-03-05T23:59:42.000Z"],
  ["just before the last of them", gpsLog("GPS", [3, 1930, 17_000]), "2017-01-01T00:00:00.000Z"],
  ["and just after", gpsLog("GPS", [3, 1930, 18_000]), "2017-01-01T00:00:00.000Z"],
  [
    "waits for a fix and a possible date",
    gpsLog("GPS2", [2, 2100, 0], [3, 1, 0], [6, 2200, 18_000], [3, 2300, 0]),
    "2022-03-06T00:00:00.000Z",
  ],
  ["reads no other message", gpsLog("GPSB", [3, 2200, 0]), undefined],
  ["stops where the log was cut off", gpsLog("GPS", [3, 2200, 0]).subarray(0, -1), undefined],
])("a log's start time %s", (_, log, expected) => {
  const time = readLogGpsTime(log)
  expect(time && new Date(time).toISOString()).toBe(expected)
})

const LOG = Uint8Array.of(...gpsLog("GPS", [3, 2200, 0]), ...new Uint8Array(20_000).fill(1))
const parameters = {
  LOG_BITMASK: 176126,
  LOG_FILE_RATEMAX: 10,
  INS_LOG_BAT_MASK: 0,
  INS_LOG_BAT_OPT: 2,
  INS_LOG_BAT_CNT: 1024,
}

async function meet(options: VehicleOptions = {}) {
  const meeting = await meetVehicle({
    parameters,
    logs: [{ id: 1, bytes: LOG.subarray(0, 15_000), open: true }],
    ...options,
  })
  const saved: [string, Uint8Array][] = []
  const loss: unknown[] = []
  const logs = new LogRecordingController({
    scheduler: meeting.clock,
    createAbort: createAbortHandle,
    gpsTime: readLogGpsTime,
    saveFile: async (...file) => {
      loss.push(logs.held().closing)
      saved.push(file)
    },
  })
  logs.attach(meeting.runtime)
  const done = (work: Promise<void>, ms = 1000) => Promise.all([work, meeting.clock.passAsync(ms, 5)])
  await done(logs.list())
  return { ...meeting, logs, saved, loss, done }
}

describe("downloading", () => {
  test("saves a log that has grown since the list was read, under its GPS time, before the window closes", async () => {
    const { logs, vehicle, saved, loss, done } = await meet()
    vehicle.logs = [{ id: 1, bytes: LOG, open: true }]
    await done(logs.download(1))
    expect(saved).toEqual([[logFileName(Date.UTC(2022, 2, 5, 23, 59, 42)), LOG]])
    expect([loss, logs.held()]).toEqual([["日志尚未保存。现在关闭，可能需要重新下载。"], {}])
    expect(logs.getSnapshot()).toMatchObject({
      busy: false,
      logs: [{ sizeBytes: LOG.length }],
      message: expect.stringContaining("采用日志内 GPS 时间"),
    })
  })

  test("names a log that never had GPS by the computer's clock, though that was set right meanwhile", async () => {
    const { logs, clock, saved, done } = await meet({ logs: [{ id: 1, bytes: new Uint8Array(900).fill(1) }] })
    clock.correctWallClock(3_600_000)
    const name = logFileName(clock.nowUnixMs())
    await done(logs.download(1))
    expect(saved.map(([saved]) => saved)).toEqual([name])
  })

  test("saves nothing that is shorter than its report says", async () => {
    const { logs, runtime, saved, done } = await meet()
    const download = runtime.downloadVerifiedOnboardLog.bind(runtime)
    vi.spyOn(runtime, "downloadVerifiedOnboardLog").mockImplementation(async (...request) => {
      const { bytes, report } = await download(...request)
      return { bytes: bytes.subarray(1), report }
    })
    await done(logs.download(1))
    expect([saved, logs.getSnapshot().error]).toEqual([[], "日志完整性校验未通过，未保存文件。"])
  })

  test.each(["cancelDownload", "detach"] as const)(
    "%s saves nothing, and the vehicle hears the end",
    async stop => {
      const { logs, vehicle, clock, saved, done } = await meet()
      clock.schedule(() => logs[stop](), 60)
      await done(logs.download(1))
      expect(vehicle.heard("LOG_REQUEST_DATA")).toHaveLength(2)
      expect(vehicle.heardFrames().findLast(({ name }) => name.startsWith("LOG_"))?.name).toBe(
        "LOG_REQUEST_END",
      )
      expect(saved).toEqual([])
      expect(logs.getSnapshot()).toMatchObject({ busy: false, error: "", progress: undefined })
    },
  )
})

test("a log that could not be saved outlives its link, and is saved when the user asks", async () => {
  const { logs, saved, done } = await meet()
  const screen = createLogsScreen({
    logs,
    tlog: new TlogRecorder({ now: Date.now, prepare: vi.fn(), save: vi.fn() }),
  })
  const push = vi.spyOn(saved, "push").mockImplementationOnce(() => {
    throw new Error("请重新选择日志下载目录。")
  })
  await done(logs.download(1))
  expect(logs.getSnapshot().error).toBe("日志保存失败，数据已保留，请重试保存：请重新选择日志下载目录。")
  logs.detach()
  expect([logs.held().closing, screen.outlivesLink?.()]).toEqual([expect.stringContaining("尚未保存"), true])
  await logs.saveAgain()
  expect(push.mock.calls[1]).toEqual(push.mock.calls[0])
  expect([saved.length, logs.held(), screen.outlivesLink?.()]).toEqual([1, {}, false])
})

test("a recording that could not be saved is found without a link, too", async () => {
  const { logs } = await meet()
  const tlog = new TlogRecorder({
    now: Date.now,
    prepare: async () => true,
    save: () => Promise.reject(),
  })
  const screen = createLogsScreen({ logs, tlog })
  tlog.setConnected(true)
  await tlog.start()
  tlog.record(new Uint8Array(10), 1)
  expect(screen.outlivesLink?.()).toBe(false)
  await tlog.stop()
  expect(screen.outlivesLink?.()).toBe(true)
})

describe("erasing", () => {
  const files = { "/APM/LOGS/00000001.BIN": LOG }

  test.each([
    [
      "is believed when the card is empty",
      files,
      false,
      { message: "擦除后复查：存储器中未发现日志文件。", logs: [] },
    ],
    ["is not when the logs stay", files, true, { message: expect.stringContaining("复查仍发现 1 份日志") }],
    [
      "nor when the card can't be seen",
      {},
      true,
      { listed: false, error: "擦除状态未确认，请重新读取列表。File not found" },
    ],
  ])("%s", async (_, files, lose, expected) => {
    const { logs, vehicle, done } = await meet({ files })
    if (lose) vehicle.whenHearing("LOG_ERASE", { lose })
    await expect(logs.erase(false)).rejects.toThrow("请先确认")
    await done(logs.erase(true), 9000)
    expect(vehicle.heard("LOG_ERASE")).toHaveLength(1)
    expect(logs.getSnapshot()).toMatchObject(expected)
  })
})

describe("settings", () => {
  test("the recommended ones are written in order, and stop at the first without an echo", async () => {
    const { logs, vehicle, done } = await meet()
    const written = () => vehicle.heard("PARAM_SET").map(set => `${set.param_id}=${set.param_value}`)
    loseEcho(vehicle, 3)
    await expect(done(logs.applyFftLoggingSettings(), 8000)).rejects.toThrow(
      /^已确认 2 \/ 5 项，后续写入已停止；已写入值保留。/,
    )
    expect(written()).toEqual(["LOG_BITMASK=2242261", "LOG_FILE_RATEMAX=0", "INS_LOG_BAT_MASK=1"])
  })

  test.each([
    ["LOG_FILE_RATEMAX", 5, {}, "此参数仅在专家模式修改。"],
    ["INS_LOG_BAT_OPT", 6, {}, "只能选择一项"],
    ["LOG_BITMASK", 1, { type: 1 }, "当前参数表仅定义多旋翼的日志位选项。"],
  ])("%s = %d is refused before anything is sent", async (id, value, options, text) => {
    const { logs, vehicle } = await meet(options)
    await expect(logs.setParameter(id, value)).rejects.toThrow(text)
    expect(vehicle.heard("PARAM_SET")).toEqual([])
  })

  test("a value whose answer got lost waits for a restart, until it is set back", async () => {
    const { logs, vehicle, clock } = await meet()
    const set = (value: number) =>
      Promise.all([logs.setParameter("INS_LOG_BAT_MASK", value), clock.passAsync(9000)])
    loseEcho(vehicle)
    await set(1)
    expect(logs.getSnapshot().rebootRequired).toBe(true)
    await set(0)
    expect(logs.getSnapshot().rebootRequired).toBe(false)
  })

  test("an armed vehicle's are not touched", async () => {
    const { logs, vehicle, clock } = await meet()
    vehicle.armed = true
    await clock.passAsync(1100)
    await expect(logs.applyFftLoggingSettings()).rejects.toThrow("请先解除飞控解锁状态。")
    expect(logs.getSnapshot().fields.filter(field => field.editable)).toEqual([])
  })

  test("choosing one sampling stage clears the other", () => {
    expect([
      withBitFlipped("INS_LOG_BAT_OPT", 3, 2),
      withBitFlipped("INS_LOG_BAT_OPT", 5, 2),
      withBitFlipped("LOG_BITMASK", 3, 2),
    ]).toEqual([5, 1, 7])
  })
})

test("every condition of the guide has its bits", () => {
  const withoutBits = LOG_MESSAGE_GUIDE_ROWS.filter(
    ({ condition }) => guideBitColumns(condition).join() === "—,—",
  )
  expect(new Set(withoutBits.map(row => row.condition))).toEqual(new Set(["—"]))
  expect(guideBitColumns("导航数据与PID同时启用")).toEqual(["5 + 12", "4128"])
})
