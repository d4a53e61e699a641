import { beforeAll, describe, expect, test } from "vitest"
import { writesHeard } from "../../../test/app/user"
import { linkVehicle, meetVehicle } from "../../../test/support/meetVehicle"
import { recordedCopter } from "../../../test/support/recordedCopter"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import {
  feel,
  SENSOR_IDS,
  SENSOR_SWITCHES,
  saveParameter,
  teachPostures,
  teachTemperature,
} from "../../../test/vehicle/calibrations"
import { loseEcho } from "../../../test/vehicle/parameters"
import type { VehicleOptions } from "../../../test/vehicle/ScriptedVehicle"
import { VehicleRestart } from "../../editing/VehicleRestart"
import { CalibrationController } from "./CalibrationController"
import type { CalibrationTool } from "./CalibrationHost"
import { compasses } from "./compasses"

beforeAll(loadWorkbookFromDisk)

const sensors = Object.entries(recordedCopter).filter(([id]) =>
  /^(?:INS|COMPASS|AHRS|GPS|RNGFND1|LOG)/.test(id),
)
const COPTER = { parameters: { ...Object.fromEntries(sensors), ...SENSOR_IDS }, switches: SENSOR_SWITCHES }

const UNTOLD = { parameters: { AHRS_ORIENTATION: 0 } }

async function openTool(tool: CalibrationTool, options: VehicleOptions = COPTER) {
  const { clock, vehicle, runtime } = await meetVehicle(options)
  runtime.showPage("calibration")
  const restart = new VehicleRestart(async () => {})
  restart.attach(runtime)
  const calibration = new CalibrationController(clock, restart.restart)
  calibration.attach(runtime)
  calibration.open(tool)
  await clock.passAsync(500)
  /** Lets time pass while the work goes on. Answers why it failed, or nothing. */
  const run = async (work: Promise<unknown>, ms = 500) => {
    const outcome = work.then(
      () => "",
      (failure: Error) => failure.message,
    )
    await clock.passAsync(ms)
    return Promise.race([outcome, "unfinished"])
  }
  const commands = (id: number) => vehicle.heard("COMMAND_LONG").filter(({ command }) => command === id)
  return { clock, vehicle, runtime, restart, calibration, run, commands, now: calibration.getSnapshot }
}
type Bench = Awaited<ReturnType<typeof openTool>>

describe("six postures", () => {
  test.each<[string, (bench: Bench) => unknown, string]>([
    ["the user cancels", ({ calibration }) => calibration.cancel(), "已取消静止检测，未发送校准命令。"],
    ["the link drops", ({ vehicle }) => vehicle.hangUp(), "连接已断开，未发送校准命令。"],
    ["the vehicle arms", ({ vehicle }) => Object.assign(vehicle, { armed: true }), "飞控已解锁，请先锁定。"],
  ])("nothing is sent when %s before it lies still", async (_name, happen, expected) => {
    const bench = await openTool("accelerometer")
    bench.vehicle.telemetry.ATTITUDE = { yawspeed: 0.1 }
    const start = bench.calibration.start("accelerometer")
    expect(await bench.run(start, 3000)).toBe("unfinished")
    happen(bench)
    bench.vehicle.telemetry.ATTITUDE = {}
    expect(await bench.run(start, 3000)).toBe(expected)
    expect(bench.commands(241)).toEqual([])
  })

  test("confirms each by itself after five seconds, and offers no reboot after a failure", async () => {
    const { clock, vehicle, calibration, run, now } = await openTool("accelerometer")
    teachPostures(vehicle).fails = true
    calibration.autoConfirm.setAuto(true)
    await run(calibration.start("accelerometer"), 5500)
    expect(now()).toMatchObject({ countdown: 1, action: { step: 0 } })
    await clock.passAsync(30_000)
    expect(vehicle.heard("COMMAND_ACK")).toHaveLength(6)
    expect(now()).toMatchObject({ rebootRequired: false, active: false, action: { status: "failed" } })
  })

  test("a new start confirms no posture for which a given-up calibration still asks", async () => {
    const { clock, vehicle, calibration, run, now } = await openTool("accelerometer")
    teachPostures(vehicle)
    vehicle.whenSaying("COMMAND_ACK", { lose: true, times: 1, where: ({ command }) => command === 241 })
    expect(await run(calibration.start("accelerometer"), 3000)).toBe("")
    const findVehicle = vehicle.whenSaying("COMMAND_LONG", { lose: true })
    await clock.passAsync(95_000)
    findVehicle()
    await clock.passAsync(1500)
    expect(now().action).toMatchObject({ status: "failed" })
    await run(calibration.start("accelerometer"), 3000)
    expect(now()).toMatchObject({ active: true, note: "", action: { step: 0, canNext: true } })
    expect(vehicle.heard("COMMAND_ACK")).toEqual([])
  })

  test("offers no reboot after a pulled cable", async () => {
    const { clock, vehicle, calibration, run, now } = await openTool("accelerometer")
    teachPostures(vehicle)
    await run(calibration.start("accelerometer"), 2000)
    vehicle.hangUp()
    await clock.passAsync(500)
    expect(now()).toMatchObject({ rebootRequired: false, active: false, action: { status: "failed" } })
  })
})

test("where no parameter tells, as on a simulated vehicle, a success opens the other tools, there only", async () => {
  const { clock, vehicle, calibration, run, now } = await openTool("accelerometer", UNTOLD)
  teachPostures(vehicle)
  calibration.autoConfirm.setAuto(true)
  expect(() => calibration.open("level")).toThrow("无法确认加速度计校准状态")
  await run(calibration.start("accelerometer"), 40_000)
  expect(now()).toMatchObject({ completedTool: "accelerometer", accelVerdict: "calibrated" })
  calibration.open("level")
  calibration.attach((await meetVehicle({ ...UNTOLD, uid: 9 })).runtime)
  await clock.passAsync(500)
  expect(now().accelVerdict).toBe("unknown")
})

test("after a success, a second try that fails still needs the restart, but completes nothing", async () => {
  const { vehicle, calibration, run, now } = await openTool("level")
  const postures = teachPostures(vehicle)
  await run(calibration.start("level"), 3000)
  expect(now()).toMatchObject({ rebootRequired: true, completedTool: "level" })
  postures.levelResult = 4
  await run(calibration.start("level"), 3000)
  expect(now()).toMatchObject({ rebootRequired: true, completedTool: null })
})

test.each<[string, (bench: Bench) => unknown, string]>([
  ["the vehicle never heard of it", () => {}, "飞控仍在运行，没有重启。请重试。"],
  ["the user disconnects", ({ restart }) => restart.detach(), "自动重连已取消。"],
])("no restart is reported when %s", async (_name, happen, expected) => {
  const bench = await openTool("level")
  const { vehicle, calibration, run, now } = bench
  await run(calibration.start("level"), 3000)
  vehicle.whenHearing("COMMAND_LONG", { lose: true, where: ({ command }) => command === 246 })
  const restart = calibration.rebootAfterCalibration()
  await run(restart)
  happen(bench)
  expect(await run(restart, 3000)).toBe(expected)
  expect(now()).toMatchObject({ rebootRequired: true, note: "", restarting: false })
})

test("a restart that a silent radio kept from the vehicle is still asked for, until it has happened", async () => {
  const { clock, vehicle, calibration, run, now } = await openTool("level")
  await run(calibration.start("level"), 3000)
  const reachAgain = vehicle.whenHearing("COMMAND_LONG", { lose: true })
  vehicle.silent = true
  clock.schedule(() => (vehicle.silent = false), 4000)
  expect(await run(calibration.rebootAfterCalibration(), 3500)).toBe("")
  reachAgain()
  await clock.passAsync(4000)
  expect(now()).toMatchObject({ rebootRequired: true, note: "已重新连接飞控。" })
  vehicle.reboot()
  await clock.passAsync(8000)
  expect(now().rebootRequired).toBe(false)
})

test.each([
  [0, "succeeded"],
  [1, "failed"],
  [4, "failed"],
])("levelling with result %i has %s", async (result, status) => {
  const { vehicle, calibration, run, now } = await openTool("level")
  teachPostures(vehicle).levelResult = result
  await run(calibration.start("level"), 3000)
  expect(now()).toMatchObject({ tool: "level", rebootRequired: result === 0, action: { status } })
})

test.each([
  [
    "is not turned",
    [
      [0, 0, -9.8],
      [0, 0, -9.8],
    ],
    "两面数据无法确定",
  ],
  [
    "lies on the wrong side at last",
    [
      [0, 0, -9.8],
      [-9.8, 0, 0],
      [0, 9.8, 0],
    ],
    "第三面验证失败",
  ],
])("no mounting is written for a vehicle that %s", async (_name, readings, error) => {
  const { clock, vehicle, calibration, run, now } = await openTool("orientation")
  await run(calibration.orientation.startOrientation(), 50)
  expect(() => calibration.orientation.nextOrientation()).toThrow("加速度数据不足或过期")
  for (const reading of readings) {
    feel(vehicle, ...reading)
    await clock.passAsync(2000)
    calibration.orientation.nextOrientation()
  }
  expect(now().error).toContain(error)
  await run(calibration.orientation.applyOrientation())
  expect(writesHeard(vehicle)).toEqual([])
})

describe("compasses", () => {
  test("are switched by priority, and turned by slot", async () => {
    const { vehicle, calibration, run } = await openTool("compass")
    await run(calibration.compass.saveCompassEnabled(true, [2]))
    await run(calibration.compass.saveCompass("manual", { COMPASS_ORIENT2: 4 }))
    await run(calibration.compass.setCompassAutomatic("COMPASS_LEARN", true))
    expect(writesHeard(vehicle)).toEqual([
      "COMPASS_USE2=0",
      "COMPASS_AUTO_ROT=0",
      "COMPASS_ORIENT2=4",
      "COMPASS_LEARN=3",
    ])
    expect(await run(calibration.compass.startLargeCompass(0, true))).toContain("请先关闭自动学习偏移")
  })

  test.each([
    ["a simulated vehicle, which has no ids", { COMPASS_USE: 1, COMPASS_USE2: 1 }, [1]],
    ["a vehicle that found none", { COMPASS_USE: 1, COMPASS_DEV_ID: 0, COMPASS_PRIO1_ID: 0 }, []],
  ])("can be used as told by %s", (_name, values: Readonly<Record<string, number>>, slots) => {
    const usable = compasses(id => values[id]).filter(({ enabled }) => enabled)
    expect(usable.map(({ slot }) => slot)).toEqual(slots)
  })

  test("are asked for their offsets until they have come, also when only the answer got lost", async () => {
    const { clock, vehicle, runtime, calibration, run } = await openTool("compass")
    vehicle.onCommand(42006, () => {
      vehicle.setParameter("COMPASS_OFS_X", 123)
      return undefined
    })
    vehicle.whenSaying("PARAM_VALUE", {
      where: ({ param_id }) => param_id === "COMPASS_OFS_X",
      lose: true,
      times: 2,
    })
    expect(await run(calibration.compass.startLargeCompass(90, true), 10_500)).toContain("Timed out")
    expect(runtime.getSnapshot().parameterStats).toMatchObject({ unknownIds: ["COMPASS_OFS_X"] })
    await clock.passAsync(2500)
    expect(runtime.getSnapshot().parameterStats.status).toBe("complete")
    expect(runtime.getParameter("COMPASS_OFS_X")?.value).toBe(123)
  })

  test("take no report of the last calibration for the new one", async () => {
    const { clock, vehicle, calibration, run, now } = await openTool("compass")
    vehicle.onCommand(42424, () => {
      vehicle.say("MAG_CAL_REPORT", { compass_id: 1, cal_mask: 3, cal_status: 4 })
      return 0
    })
    await run(calibration.start("compass"))
    vehicle.say("MAG_CAL_PROGRESS", { compass_id: 0, cal_mask: 3, cal_status: 2, completion_pct: 12 })
    await clock.passAsync(200)
    expect(now().compass.progress.map(({ slot, percent }) => [slot, percent])).toEqual([
      [2, 12],
      [1, 0],
    ])
  })
})

test("positions: a run of writes that fails says how far it came, and to its own vehicle alone", async () => {
  const { clock, vehicle, calibration, run, now } = await openTool("bias")
  loseEcho(vehicle, 3)
  const changes = { INS_POS1_X: 0.1, INS_POS1_Y: 0.2, INS_POS1_Z: 0.3, GPS1_POS_X: 0.4, RNGFND1_POS_X: 0.5 }
  expect(await run(calibration.offsets.saveBias(changes), 10_000)).toMatch(/^已确认 2 项；其余未完成。./)
  expect(writesHeard(vehicle)).toHaveLength(3)
  expect(now().error).toMatch(/^已确认 2 项/)
  vehicle.exchange({ uid: 50 })
  await clock.passAsync(8000)
  expect(now().error).toBe("")
})

test("positions: a write that its link broke off is still told after the next connect", async () => {
  const { vehicle, calibration, run, now } = await openTool("bias")
  vehicle.whenHearing("PARAM_SET", { where: () => [vehicle.hangUp()].length === 0 })
  await run(calibration.offsets.saveBias({ INS_POS1_X: 0.1 }), 1000)
  calibration.attach((await meetVehicle(COPTER)).runtime)
  expect(now().error).toContain("连接已变化")
})

describe("temperature", () => {
  const request = (minutes = 0) => ({ targets: new Map([[1, 40]]), minutes, settings: [] })

  async function prepare(minutes = 0) {
    const bench = await openTool("temperature")
    await bench.run(bench.calibration.thermal.startThermal(request(minutes)))
    return bench
  }

  test("a dropout starts nothing; a restart does, also unannounced and without a UID", async () => {
    const { clock, vehicle, runtime, calibration, run, commands, now } = await openTool("temperature")
    Object.defineProperty(vehicle, "autopilotVersion", { value: { ...vehicle.autopilotVersion, uid2: [0] } })
    vehicle.reboot()
    await clock.passAsync(6000)
    await run(calibration.thermal.startThermal(request(1)))
    expect(now().thermal?.owner.uid).toBe("")
    vehicle.silent = true
    await clock.passAsync(8000)
    vehicle.silent = false
    await clock.passAsync(3000)
    expect(now().thermal).toMatchObject({ phase: "awaiting-reboot", remainingSeconds: 60 })

    const streamRequests = () => commands(511).filter(({ params }) => (params as number[])[0] === 27).length
    const before = streamRequests()
    vehicle.reboot()
    await clock.passAsync(8000)
    expect(now().thermal).toMatchObject({ phase: "running", identityMatches: true })
    expect(streamRequests()).toBeGreaterThan(before)
    await clock.passAsync(62_000)
    expect(now()).toMatchObject({ locked: false, rebootRequired: false, thermal: { phase: "stopped" } })
    expect(runtime.getParameter("INS_TCAL1_ENABLE")?.value).toBe(1)
  })

  test("a new link to a vehicle that has not restarted starts nothing", async () => {
    const { clock, vehicle, runtime, calibration, run, now } = await prepare()
    vehicle.hangUp()
    await clock.passAsync(500)
    calibration.attach(runtime)
    await runtime.connect()
    await run(runtime.requestParameterList(), 5000)
    expect(now()).toMatchObject({ ready: true, thermal: { phase: "awaiting-reboot", identityMatches: true } })
  })

  test.each([
    [2, { locked: true, thermal: { phase: "running" } }],
    [1, { locked: false, rebootRequired: true, thermal: { phase: "complete" } }],
  ])(
    "a vehicle that has learned while the computer slept, with its switch at %i by now",
    async (enable, expected) => {
      const { clock, vehicle, runtime, calibration, run, now } = await prepare()
      vehicle.hangUp()
      await clock.passAsync(500)
      clock.correctWallClock(3_600_000)
      vehicle.reboot(0, 2_400_000)
      vehicle.setParameter("INS_TCAL1_ENABLE", enable)
      calibration.attach(runtime)
      await runtime.connect()
      await run(runtime.requestParameterList(), 5000)
      expect(now()).toMatchObject(expected)
    },
  )

  test("another vehicle gets no write and no reboot, and the run can be given up once its stop was asked for", async () => {
    const { clock, vehicle, calibration, run, now } = await prepare()
    vehicle.exchange({ uid: 50 })
    await clock.passAsync(8000)
    expect(await run(calibration.thermal.rebootThermal())).toBe("飞控身份不匹配，未发送重启。")
    calibration.thermal.abandonRun()
    await run(calibration.cancel(), 8000)
    expect(now()).toMatchObject({ locked: true, error: "连接的飞控身份未确认或不匹配，未发送终止参数。" })
    calibration.thermal.abandonRun()
    await clock.passAsync(8000)
    expect(now()).toMatchObject({ locked: false, thermal: null, error: "" })
    expect(writesHeard(vehicle)).toEqual(["INS_TCAL1_ENABLE=2", "INS_TCAL1_TMAX=40"])
  })

  test("a vehicle is not restarted into learning once the stop was asked for", async () => {
    const { vehicle, runtime, calibration, run, commands } = await prepare()
    calibration.detach()
    await calibration.cancel()
    calibration.attach(runtime)
    expect(await run(calibration.thermal.rebootThermal())).toBe("当前温度校准阶段不允许重启。")
    expect(commands(246)).toEqual([])
    expect(writesHeard(vehicle).at(-1)).toBe("INS_TCAL1_ENABLE=1")
  })

  test("a stop is not called confirmed while the table is unknown", async () => {
    const { clock, calibration, run, now } = await prepare()
    const unread = await linkVehicle(COPTER)
    await unread.clock.passAsync(2000)
    calibration.attach(unread.runtime)
    await run(calibration.cancel())
    await clock.passAsync(4000)
    expect(now()).toMatchObject({ locked: true, thermal: { stopRequested: true, identityMatches: true } })
  })

  test("a preparation whose echo is lost is taken back, once the vehicle says what it holds", async () => {
    const { clock, vehicle, calibration, run, now } = await openTool("temperature")
    vehicle.whenSaying("PARAM_VALUE", { lose: true, times: 1 })
    const mend = vehicle.whenHearing("PARAM_REQUEST_READ", { lose: true })
    await run(calibration.thermal.startThermal(request()), 12_000)
    expect(now().thermal?.phase).toBe("stopping")
    mend()
    await clock.passAsync(4000)
    expect(now().thermal?.phase).toBe("stopped")
    expect(now().error).not.toBe("")
    expect(vehicle.parameters.get("INS_TCAL1_ENABLE")?.value).toBe(1)
  })

  test("a failed fit ends the run, with the vehicle's words and no reboot", async () => {
    const { clock, vehicle, now } = await prepare()
    teachTemperature(vehicle)
    vehicle.reboot()
    await clock.passAsync(8000)
    vehicle.text("TCAL[1]: failed fit", 4)
    await clock.passAsync(500)
    saveParameter(vehicle, "INS_TCAL1_ENABLE", 0)
    await clock.passAsync(4000)
    expect(now()).toMatchObject({
      rebootRequired: false,
      error: "飞控报告温度校准失败：TCAL[1]: failed fit",
      thermal: { phase: "failed" },
    })
    expect(writesHeard(vehicle)).toHaveLength(2)
  })
})
