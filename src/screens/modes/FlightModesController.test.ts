import { beforeAll, expect, test } from "vitest"
import { meetCopterWithRadio } from "../../../test/support/meetCopterWithRadio"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import { FlightModesController } from "./FlightModesController"

beforeAll(loadWorkbookFromDisk)

const meet = (parameters = {}, options = {}) =>
  meetCopterWithRadio(FlightModesController, parameters, options)
type Bench = Awaited<ReturnType<typeof meet>>
const TWO_SWITCHES = { RC7_OPTION: 153, RC9_OPTION: 41 }

test("the arming switch moves to a channel that is seen low, the old ones going first", async () => {
  const { controller, hold, finish } = await meet(TWO_SWITCHES)
  expect(controller.getSnapshot()).toMatchObject({
    armChannel: 0,
    conflict: expect.stringContaining("多个解锁开关"),
  })
  await hold({ 8: 1000 })
  expect(await finish(controller.setArmChannel(8, false))).toBe("RC7_OPTION=0 RC9_OPTION=0 RC8_OPTION=153")
  expect(controller.getSnapshot()).toMatchObject({
    armChannel: 8,
    armHigh: false,
    conflict: "",
    note: "已写入并回读确认 3 项。",
  })
})

test.each<[string, object, (bench: Bench) => unknown, string]>([
  ["in its middle", {}, ({ hold }) => hold({ 8: 1200 }), "CH 8 未处于低位（当前 1200 μs）"],
  [
    "with the transmitter off",
    {},
    ({ transmitter }) => transmitter.switchOff(),
    "CH 8 遥控输入缺失、无效或已过期",
  ],
  [
    "without frames",
    {},
    ({ vehicle }) => vehicle.stream("RC_CHANNELS", 0),
    "CH 8 遥控输入缺失、无效或已过期",
  ],
  ["that is reversed", { RC_OPTIONS: 128, RC8_REVERSED: 1 }, () => {}, "（已启用反向，PWM > 1800 μs）"],
])("a switch %s gets no arming function", async (_name, parameters, change, refusal) => {
  const bench = await meet({ ...TWO_SWITCHES, ...parameters })
  await bench.hold({ 8: 1000 })
  await Promise.all([change(bench), bench.clock.passAsync(2500)])
  for (const arming of [41, 153, 154, 165])
    await expect(bench.controller.setFunction(8, arming)).rejects.toThrow(refusal)
  expect(await bench.finish(bench.controller.setSlot(1, 2))).toBe("FLTMODE1=2")
})

test.each<[string, (modes: FlightModesController) => Promise<void>]>([
  ["CH 7 未处于低位", modes => modes.setArmChannel(0, false)],
  ["CH 7 未处于低位", modes => modes.setModeChannel(7)],
  ["仅允许“不执行功能”", modes => modes.setFunction(3, 7)],
  ["解锁通道不可占用", modes => modes.setArmChannel(5, false)],
  ["FLTMODE2 不支持此选项。", modes => modes.setSlot(2, 8)],
  ["RC6_OPTION 不支持此选项。", modes => modes.setFunction(6, 316)],
])("refuses with %s", async (refusal, change) => {
  const { controller, vehicle } = await meet({ RC7_OPTION: 154 })
  await expect(change(controller)).rejects.toThrow(refusal)
  expect(vehicle.heard("PARAM_SET")).toEqual([])
})

test.each<[string, (bench: Bench) => void, string]>([
  [
    "the switch is thrown",
    ({ vehicle }) => vehicle.say("RC_CHANNELS", { channels: Array(18).fill(2000), chancount: 8 }),
    "CH 8 未处于低位",
  ],
  [
    "a stick is mapped anew",
    ({ vehicle }) => vehicle.changeParameter("RCMAP_YAW", 8),
    "配置已被其他操作修改",
  ],
])("the run stops when meanwhile %s", async (_name, meanwhile, reason) => {
  const bench = await meet({ RC7_OPTION: 153 })
  await bench.hold({ 8: 1000 })
  bench.vehicle.stream("RC_CHANNELS", 0)
  const work = bench.controller.setArmChannel(8, true)
  meanwhile(bench)
  expect(await bench.finish(work)).toBe("RC7_OPTION=0")
  expect(bench.controller.getSnapshot().error).toContain(`已确认 1 / 2 项；${reason}`)
})

test.each<[string, object, number, boolean]>([
  ["high", {}, 2000, true],
  ["low", {}, 1000, false],
  ["high, reversed without the option that allows it", { RC7_REVERSED: 1 }, 2000, true],
  ["low, and reversed", { RC_OPTIONS: 128, RC7_REVERSED: 1 }, 1000, true],
  ["high, and reversed", { RC_OPTIONS: 128, RC7_REVERSED: 1 }, 2000, false],
])(
  "an arming switch that stands %s is shown as the vehicle reads it",
  async (_name, options, pwm, armHigh) => {
    const { controller, hold } = await meet({ RC7_OPTION: 153, ...options })
    await hold({ 7: pwm })
    expect(controller.getSnapshot()).toMatchObject({ armPwm: pwm, armHigh })
  },
)

test("an armed copter keeps its modes", async () => {
  const { controller, vehicle, clock } = await meet()
  vehicle.armed = true
  await clock.passAsync(1100)
  await expect(controller.setSlot(1, 2)).rejects.toThrow("飞控已解锁，请先锁定后修改配置。")
})

test("a link that drops ends the run, and says so", async () => {
  const { controller, vehicle, finish } = await meet({ RC6_OPTION: 4 })
  vehicle.whenSaying("PARAM_VALUE", { lose: true })
  vehicle.later(() => vehicle.hangUp(), 200)
  expect(await finish(controller.setModeChannel(6))).toBe("RC6_OPTION=0")
  expect(controller.getSnapshot()).toMatchObject({
    busy: false,
    error: "连接中断，后续写入已停止。请重新读取参数。",
  })
})

test("firmware that is not documented takes what it is offered", async () => {
  const { controller, finish } = await meet({}, { version: [5, 0, 0, 255] })
  expect(await finish(controller.setFunction(6, 316))).toBe("RC6_OPTION=316")
})
