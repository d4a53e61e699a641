import { beforeAll, expect, test } from "vitest"
import { writesHeard } from "../../../test/app/user"
import { meetVehicle } from "../../../test/support/meetVehicle"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import { quadParameters } from "../../../test/vehicle/motors"
import { ServoConfigurationController } from "./ServoConfigurationController"
import { parseTimersText } from "./timerGroups"

beforeAll(loadWorkbookFromDisk)

async function meet(parameters: Record<string, number> = {}, board = "Pixhawk6C") {
  const meeting = await meetVehicle({ parameters: { ...quadParameters(), ...parameters } })
  const { clock, vehicle, runtime } = meeting
  vehicle.text(`${board} 00340030 3132510F 36383835`)
  await clock.passAsync(500)
  const servos = new ServoConfigurationController(clock)
  servos.attach(runtime)
  return { ...meeting, servos }
}

test.each([
  [
    "without its second processor a board counts from 1",
    "Pixhawk6C",
    { BRD_IO_ENABLE: 0 },
    "1,2,3,4 5,6 7,8",
    "按 Pixhawk6C",
  ],
  ["that processor must be known to be on or off", "Pixhawk6C", {}, "", "等待 BRD_IO_ENABLE"],
  ["other pins may hang on other timers", "MatekH743", { BRD_ALT_CONFIG: 1 }, "", "备用引脚配置"],
  ["an unknown name is not replaced by the board's id", "HomeMade", {}, "", "飞控型号未收录"],
])("%s", async (_name, board, parameters, channels, text) => {
  const { groups, note } = (await meet(parameters, board)).servos.getSnapshot().timerGroups
  expect(groups.map(group => group.channels).join(" ")).toBe(channels)
  expect(note).toContain(text)
})

test("reads the modes with and without a blank before them", () => {
  const lines = [
    "TIMERV1",
    "TIM05 CLK= 200Mhz MODE=  PWM FREQ= 8000000 TGT= 8000000",
    "TIM15 CLK= 200Mhz MODE=DS600 FREQ= 4761904 TGT= 4800000",
  ]
  expect(Object.fromEntries(parseTimersText(lines.join("\r\n")))).toEqual({ TIM5: "PWM", TIM15: "DS600" })
  expect(() => parseTimersText(lines.slice(1).join("\n"))).toThrow("格式无法识别")
})

test("asks for the timers once, when the screen is shown", async () => {
  const { servos, vehicle, clock } = await meet()
  vehicle.files.set("@SYS/timers.txt", new TextEncoder().encode("TIMERV1\n"))
  expect(servos.getSnapshot().timerStatus).toBe("")
  servos.setActive(true)
  await clock.passAsync(2000)
  servos.setActive(false)
  servos.setActive(true)
  expect(servos.getSnapshot().timerStatus).toBe("timers.txt 未提供当前定时器模式。")
})

test.each([
  ["SERVO1_MIN", "1000.5", "请输入整数。"],
  ["SERVO1_TRIM", "1950", "需满足：最小值 ≤ 中位值 ≤ 最大值"],
  ["SERVO1_REVERSED", "1", "此功能不使用该设置"],
  ["SERVO5_MIN", "1000", "此功能不使用该设置"],
  ["SERVO6_FUNCTION", "5", "请选择工作簿列出的枚举值。"],
])("refuses %s = %s", async (id, text, reason) => {
  const { servos, vehicle } = await meet({ SERVO5_FUNCTION: 120 })
  await expect(servos.setValue(id, text)).rejects.toThrow(reason)
  expect(writesHeard(vehicle)).toEqual([])
})

test("a pulse grows old", async () => {
  const { servos, vehicle, clock } = await meet()
  expect(servos.liveOutputs()[0]).toMatchObject({ fresh: true, live: { pwm: 1000 } })
  vehicle.telemetry = {}
  await clock.passAsync(3200)
  expect(servos.liveOutputs()[0]?.fresh).toBe(false)
})
