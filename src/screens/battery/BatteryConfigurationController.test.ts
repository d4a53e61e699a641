/*
 * Runs the battery page's controller against a scripted vehicle with a clock that the tests move.
 * `meet` brings up a vehicle with one enabled and one disabled monitor, sends a first voltage
 * report and attaches the controller. The tests then stage, write and calibrate, and look both at
 * what the vehicle heard and at what the snapshot tells. Lost answers, silence, arming and
 * restarts are used to show which edits survive and which are refused.
 */
import { beforeAll, expect, test } from "vitest"
import { writesHeard } from "../../../test/app/user"
import { finishWrites } from "../../../test/support/finishWrites"
import { meetVehicle } from "../../../test/support/meetVehicle"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import { loseEcho } from "../../../test/vehicle/parameters"
import type { ScriptedVehicle } from "../../../test/vehicle/ScriptedVehicle"
import { atRest } from "../../../test/vehicle/telemetry"
import { toHundredths } from "../../basics/numbers"
import { BatteryConfigurationController } from "./BatteryConfigurationController"

beforeAll(loadWorkbookFromDisk)

async function meet() {
  const first = {
    BATT_MONITOR: 4,
    BATT_CAPACITY: 3300,
    BATT_ARM_VOLT: 0,
    BATT_VOLT_MULT: 10.1,
    BATT_VOLT_PIN: 13,
  }
  // The second monitor is present but switched off, which the test of refusals relies on.
  const others = { BATT2_MONITOR: 0, BATT2_CAPACITY: 3300, MOT_BAT_VOLT_MAX: 12.6, MOT_BAT_VOLT_MIN: 9.9 }
  const meeting = await meetVehicle({ parameters: { ...others, ...first } })
  const { clock, vehicle, runtime } = meeting
  // From here on the voltages come from `report` alone, so a test decides how old a reading is.
  vehicle.telemetry = {}
  await clock.passAsync(50)
  const report = async (millivolts: number) => {
    // The message holds one voltage per cell. The whole pack goes into the first, and 65535 marks
    // a cell without a reading.
    vehicle.say("BATTERY_STATUS", {
      ...atRest.BATTERY_STATUS,
      voltages: [millivolts, ...Array(9).fill(65535)],
    })
    await clock.passAsync(50)
  }
  // 11.9 V, the reading that the calibration tests start from.
  await report(11_900)
  const battery = new BatteryConfigurationController(clock)
  battery.attach(runtime)
  const finish = finishWrites(meeting)
  return { ...meeting, battery, finish, report }
}

test("a measured voltage corrects the multiplier, but only against a fresh reading", async () => {
  const { battery, clock, finish, report } = await meet()
  const capture = () => battery.captureCalibration(1, "voltage")
  const tooOld = "等待该监测器的有效正值读数后重试。"
  capture()
  // 10.1 × 12.6 / 11.9 is about 10.69412; the digits heard are those of a 32-bit float.
  expect(await finish(battery.applyCalibration(12.6))).toBe("BATT_VOLT_MULT=10.6941185")
  // The 11.9 V were reported before the write and thus belong to the old multiplier. A report
  // after it is needed, which the next line sends.
  expect(capture).toThrow(tooOld)
  await report(12_600)
  expect(capture().reported).toBe(12.6)
  await clock.passAsync(5100)
  // Past five seconds the reading is dropped from the snapshot too, and capturing is refused
  // again.
  expect(battery.getSnapshot().monitors[0]?.telemetry).toMatchObject({ fresh: false, voltage: undefined })
  expect(capture).toThrow(tooOld)
})

// One case for each rule: a monitor that is off, a pin outside expert mode, a parameter that is
// not on this page, and a lower limit of 13 V above the vehicle's upper one of 12.6 V.
test.each([
  ["BATT2_CAPACITY", 5000, "请先启用该监测器并重新读取参数。"],
  ["BATT_VOLT_PIN", 14, "模拟引脚仅限专家模式修改。"],
  ["BATT_LOW_VOLT", 10, "该参数不属于电池配置。"],
  ["MOT_BAT_VOLT_MIN", 13, "电压补偿下限不能大于上限。"],
])("refuses %s = %d", async (id, value, text) => {
  const { battery, vehicle } = await meet()
  await expect(battery.setAndApply(id, value)).rejects.toThrow(text)
  // The refusal has to come before anything is sent.
  expect(writesHeard(vehicle)).toEqual([])
})

test("the compensation takes hundredths of a volt", async () => {
  const { battery, finish } = await meet()
  expect(await finish(battery.setAndApply("MOT_BAT_VOLT_MAX", 13.05))).toBe("MOT_BAT_VOLT_MAX=13.05")
  // Halves go up, and the noise of a 32-bit float, as in 16.799999, is rounded away.
  expect([16.805, 8.075, 16.799999].map(toHundredths)).toEqual([16.81, 8.08, 16.8])
})

test.each<[string, (meeting: Awaited<ReturnType<typeof meet>>) => unknown]>([
  ["its answer got lost", ({ vehicle }) => loseEcho(vehicle)],
  [
    "the vehicle fell silent behind it",
    ({ vehicle, clock }) => {
      // The answer is lost first, and the silence from 0.1 to 8 seconds then delays finding out
      // whether the write took effect.
      loseEcho(vehicle)
      clock.schedule(() => (vehicle.silent = true), 100)
      clock.schedule(() => (vehicle.silent = false), 8000)
    },
  ],
])(
  "a new source locks the monitor's other fields until the next start, also when %s",
  async (_name, disturb) => {
    const meeting = await meet()
    const { battery, vehicle, clock, finish } = meeting
    const first = () => battery.getSnapshot().monitors[0]
    disturb(meeting)
    await finish(battery.setAndApply("BATT_MONITOR", 3), 15_000)
    expect(battery.getSnapshot().rebootRequired).toBe(true)
    // The source itself stays open, so a wrong choice can be corrected before the restart.
    expect([first()?.source.editable, first()?.fields.some(field => field.editable)]).toEqual([true, false])
    await expect(battery.setAndApply("BATT_CAPACITY", 5000)).rejects.toThrow("监测器来源或引脚已变化")
    vehicle.telemetry = { ...atRest }
    await clock.passAsync(1000)
    vehicle.reboot(1000)
    await clock.passAsync(15_000)
    // The vehicle has restarted with the new source, so the lock is gone and the fields open
    // again.
    expect([battery.getSnapshot().rebootRequired, first()?.fields[0]?.editable]).toEqual([false, true])
  },
)

test("drafts that were not confirmed stay", async () => {
  const { battery, vehicle, finish } = await meet()
  battery.stage("BATT_CAPACITY", 5000)
  battery.stage("BATT_ARM_VOLT", 11)
  battery.stage("MOT_BAT_VOLT_MIN", 10)
  loseEcho(vehicle, 2)
  // The first value is confirmed and its draft goes. The second is heard, but its confirmation
  // fails, and the run ends before the third is sent. Both of these keep their drafts.
  expect(await finish(battery.apply(), 6000)).toBe("BATT_CAPACITY=5000 BATT_ARM_VOLT=11")
  const { drafts, error } = battery.getSnapshot()
  expect(drafts.map(({ id }) => id)).toEqual(["BATT_ARM_VOLT", "MOT_BAT_VOLT_MIN"])
  expect(error).toMatch(/^已确认 1 \/ 3 项；/)
})

test.each<[string, (vehicle: ScriptedVehicle) => unknown]>([
  ["falls silent", vehicle => (vehicle.silent = true)],
  ["loses its link", vehicle => vehicle.hangUp()],
])("drafts end when the vehicle %s, which is told until the user goes on", async (_name, happen) => {
  const { battery, vehicle, runtime, clock, finish } = await meet()
  battery.stage("BATT_CAPACITY", 5000)
  happen(vehicle)
  await clock.passAsync(8000)
  vehicle.silent = false
  // The note has to outlive the new connection and the new parameter list, as the user may not
  // have looked in between.
  battery.attach(runtime)
  await finish(runtime.connect(), 1000)
  await finish(runtime.requestParameterList(), 5000)
  expect(battery.getSnapshot()).toMatchObject({ drafts: [], note: "连接已中断，未写入的修改已清除。" })
  battery.stage("BATT_CAPACITY", 5000)
  expect(battery.getSnapshot().note).toBe("")
})

test("an armed vehicle locks every field", async () => {
  const { battery, vehicle, clock } = await meet()
  vehicle.armed = true
  // The controller learns of the arming only from the vehicle's messages, so time has to pass
  // first.
  await clock.passAsync(1100)
  expect(battery.getSnapshot().monitors[0]?.fields.some(field => field.editable)).toBe(false)
  await expect(battery.setAndApply("BATT_CAPACITY", 5000)).rejects.toThrow("飞控已解锁，不能修改电池配置。")
})

test("a sample is void once its multiplier has changed, and after two minutes", async () => {
  const { battery, runtime, clock, finish } = await meet()
  battery.captureCalibration(1, "voltage")
  // The multiplier is changed past the controller, while its sample still holds 10.1.
  await Promise.all([runtime.setParameter("BATT_VOLT_MULT", 11), clock.passAsync(100)])
  // Only the 11 from outside was heard; the calibrated value was never sent.
  expect(await finish(battery.applyCalibration(12.6))).toBe("BATT_VOLT_MULT=11")
  expect(battery.getSnapshot().error).toContain("BATT_VOLT_MULT 已变化")
  // The failed attempt kept the sample. With the time already gone by, it is now more than two
  // minutes old.
  await clock.passAsync(120_000)
  await expect(battery.applyCalibration(12.6)).rejects.toThrow("采样已失效，请重新采样。")
})
