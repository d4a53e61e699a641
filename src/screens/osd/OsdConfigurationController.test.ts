import { beforeAll, expect, test } from "vitest"
import { writesHeard } from "../../../test/app/user"
import { meetVehicle } from "../../../test/support/meetVehicle"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import { loseEcho } from "../../../test/vehicle/parameters"
import { stockOsd } from "../../../test/vehicle/videoEquipment"
import { OsdConfigurationController } from "./OsdConfigurationController"

beforeAll(loadWorkbookFromDisk)

async function meet(changes = {}) {
  const meeting = await meetVehicle(stockOsd(changes))
  const { clock, runtime } = meeting
  const osd = new OsdConfigurationController(clock)
  osd.attach(runtime)
  const finish = (work: Promise<unknown>, ms = 10_000) => Promise.all([work, clock.passAsync(ms)])
  const elementsOf = (screen: number) => osd.getSnapshot().screens[screen - 1]?.elements.length
  return { ...meeting, osd, finish, elementsOf }
}

type Bench = Awaited<ReturnType<typeof meet>>

test("a hidden screen is read by name, and switched on after its element has moved", async () => {
  const { osd, vehicle, finish, elementsOf } = await meet()
  await finish(osd.loadScreen(2))
  expect([elementsOf(1), elementsOf(2)]).toEqual([60, 1])

  osd.stageParameter("OSD2_ENABLE", 1)
  await finish(osd.loadScreen(2), 20_000)
  expect(elementsOf(2)).toBe(60)
  const asked = vehicle.heard("PARAM_REQUEST_READ").map(({ param_id }) => param_id)
  const times = (id: string) => asked.filter(other => other === id).length
  expect(["OSD2_LINK_Q_X", "OSD2_HOME_X", "OSD2_RC_LQ_X"].map(times)).toEqual([0, 1, 2])

  osd.moveElement(2, "HOME", 15, 1)
  await finish(osd.apply())
  expect(writesHeard(vehicle)).toEqual(["OSD2_HOME_X=15", "OSD2_ENABLE=1"])
  expect(osd.getSnapshot()).toMatchObject({ error: "", dirty: false, busy: false })
})

test("what a new reading of the list has dropped is asked for again", async () => {
  const { osd, runtime, finish, elementsOf } = await meet()
  osd.stageParameter("OSD2_ENABLE", 1)
  await finish(osd.loadScreen(2), 20_000)
  await finish(runtime.requestParameterList({ strategy: "parameter-protocol", fresh: true }))
  expect(elementsOf(2)).toBe(1)
  await finish(osd.loadScreen(2), 20_000)
  expect(elementsOf(2)).toBe(60)
})

test.each<[string, (osd: OsdConfigurationController) => void]>([
  ["不属于 OSD 配置。", osd => osd.stageParameter("RCMAP_ROLL", 2)],
  ["OSD2_HOME_X：飞控未提供参数。", osd => osd.moveElement(2, "HOME", 1, 1)],
  ["OSD1_HOME_Y：坐标和开关必须是整数。", osd => osd.moveElement(1, "HOME", 3, 1.5)],
  ["Betaflight 与 INAV 字体只能选择一种。", osd => osd.stageParameter("MSP_OPTIONS", 12)],
  ["未定义的 OSD 选项。", osd => osd.toggleBit("OSD_OPTIONS", 9)],
])("stages nothing: %s", async (refusal, change) => {
  const { osd } = await meet()
  expect(() => change(osd)).toThrow(refusal)
  expect(osd.getSnapshot().plan).toEqual([])
})

test("one font takes the place of the other, and the export knows no drafts", async () => {
  const { osd } = await meet({ MSP_OPTIONS: 5 })
  osd.toggleBit("MSP_OPTIONS", 3)
  expect(osd.getSnapshot().plan).toEqual([{ id: "MSP_OPTIONS", before: 5, value: 9 }])
  osd.stageParameter("OSD_W_ACRVOLT", 3.3)
  const { text } = osd.exportCurrent()
  expect(text).toContain("\nOSD_W_ACRVOLT,3.6\n")
  expect(text).not.toContain("MSP_OPTIONS")
})

test.each([
  [1500, ""],
  [1400, "页面 2 与其他已启用页面的 PWM 区间重叠。"],
  [2100, "页面 2 的 PWM 下限必须小于上限。"],
])("screen 2 from %i on, beside one up to 1500", async (minimum, planError) => {
  const { osd } = await meet({ OSD_SW_METHOD: 1, OSD_CHAN: 7, OSD1_CHAN_MAX: 1500, OSD2_ENABLE: 1 })
  osd.stageParameter("OSD2_CHAN_MIN", minimum)
  expect(osd.getSnapshot().planError).toBe(planError)
})

const afterFirstWrite = (mishap: (bench: Bench) => void) => (bench: Bench) => {
  // Its echo is late, so that the mishap is known before it.
  bench.vehicle.whenSaying("PARAM_VALUE", { where: said => said.param_id === "OSD1_HOME_X", delayMs: 1200 })
  void bench.vehicle.nextHeard("PARAM_SET").then(() => mishap(bench))
}

test.each<[string, (bench: Bench) => void, number, RegExp, string[]]>([
  ["a lost echo", ({ vehicle }) => loseEcho(vehicle, 2), 2, /^已确认 1 项，剩余修改保留。./, ["OSD1_HOME_Y"]],
  [
    "arming",
    afterFirstWrite(({ vehicle }) => Object.assign(vehicle, { armed: true })),
    1,
    /^已确认 1 项，剩余修改保留。飞控已解锁，配置暂不可修改。$/,
    ["OSD1_HOME_Y"],
  ],
  [
    "a value changed meanwhile",
    afterFirstWrite(({ vehicle }) => vehicle.changeParameter("OSD1_HOME_Y", 9)),
    1,
    /^已确认 1 项，剩余修改保留。OSD1_HOME_Y 已改变，停止剩余写入。$/,
    ["OSD1_HOME_Y"],
  ],
  ["a lost link", afterFirstWrite(({ vehicle }) => vehicle.hangUp()), 1, /^$/, []],
])("%s ends the writing", async (_, mishap, sent, error, left) => {
  const bench = await meet()
  const { osd, vehicle, finish } = bench
  osd.moveElement(1, "HOME", 15, 2)
  mishap(bench)
  await finish(osd.apply())
  expect(writesHeard(vehicle)).toHaveLength(sent)
  expect(osd.getSnapshot()).toMatchObject({ busy: false, progress: "", error: expect.stringMatching(error) })
  expect(osd.getSnapshot().plan.map(({ id }) => id)).toEqual(left)
})

test("a draft over a value that has changed since is not written", async () => {
  const { osd, clock, vehicle } = await meet()
  osd.moveElement(1, "HOME", 15, 2)
  vehicle.changeParameter("OSD1_HOME_Y", 9)
  await clock.passAsync(100)
  await expect(osd.apply()).rejects.toThrow("OSD1_HOME_Y 已被其他操作修改，请撤销草稿后重试。")
})
