import { beforeAll, expect, test } from "vitest"
import { writesHeard } from "../../../test/app/user"
import { finishWrites } from "../../../test/support/finishWrites"
import { meetVehicle } from "../../../test/support/meetVehicle"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import { loseEcho } from "../../../test/vehicle/parameters"
import { timePassthrough } from "../../../test/vehicle/serialPorts"
import { SerialConfigurationController } from "./SerialConfigurationController"

beforeAll(loadWorkbookFromDisk)

const OFF = { SERIAL_PASS1: 0, SERIAL_PASSTIMO: 15, SERIAL_PASS2: -1 }

async function meet(more: Readonly<Record<string, number>> = {}) {
  const ports = { SERIAL0_PROTOCOL: 2, SERIAL2_PROTOCOL: 2, SERIAL2_OPTIONS: 1 << 20 }
  const meeting = await meetVehicle({
    parameters: { ...ports, ...OFF, OSD_TYPE: 0, VTX_ENABLE: 0, VTX_TYPES: 0, ...more },
  })
  const controller = new SerialConfigurationController(async () => {})
  controller.attach(meeting.runtime)
  const finish = finishWrites(meeting)
  return { ...meeting, controller, finish }
}

test.each([
  [42, "OSD_TYPE=5 SERIAL2_PROTOCOL=42"],
  [37, "VTX_ENABLE=1 SERIAL2_PROTOCOL=37"],
  [5, "SERIAL2_PROTOCOL=5"],
  [2, ""],
])("protocol %i writes: %s", async (protocol, writes) => {
  const { controller, finish } = await meet()
  expect(await finish(controller.setAndApply("SERIAL2_PROTOCOL", protocol))).toBe(writes)
})

test.each([
  ["the console outside expert mode", "SERIAL0_PROTOCOL", 5, "该参数已锁定，请开启专家模式。"],
  ["a change of an unlisted bit", "SERIAL2_OPTIONS", 1, "不能改变未收录的选项位。"],
  ["what belongs to no port", "OSD_TYPE", 5, "该字段不属于可编辑串口参数。"],
])("refuses %s", async (_name, id, value, text) => {
  const { controller, vehicle } = await meet()
  await expect(controller.setAndApply(id, value)).rejects.toThrow(text)
  expect(writesHeard(vehicle)).toEqual([])
})

test("a lost echo keeps the protocol back", async () => {
  const { controller, vehicle, finish } = await meet()
  loseEcho(vehicle)
  expect(await finish(controller.setAndApply("SERIAL2_PROTOCOL", 42), 6000)).toBe("OSD_TYPE=5")
  expect(controller.getSnapshot()).toMatchObject({
    busy: false,
    note: "",
    plan: [],
    error: expect.stringContaining("已确认 0 / 2 项"),
  })
})

test("a review is void once something else is staged", async () => {
  const { controller } = await meet()
  controller.stage("SERIAL2_PROTOCOL", 5)
  const { token } = controller.review()
  controller.stage("SERIAL2_PROTOCOL", 42)
  await expect(controller.apply(token)).rejects.toThrow("配置已变化，请重新确认。")
})

test("a passthrough is switched on last, and shows its end by itself", async () => {
  const { controller, vehicle, clock, finish } = await meet()
  controller.setExpertMode(true)
  await expect(controller.applyPassthrough({ SERIAL_PASS2: 0 }, OFF)).rejects.toThrow(
    "透传的两个端口不能相同。",
  )
  void timePassthrough(vehicle)
  const changes = { SERIAL_PASS2: 2, SERIAL_PASSTIMO: 5, SERIAL_PASS1: 1 }
  expect(await finish(controller.applyPassthrough(changes, OFF))).toBe(
    "SERIAL_PASS1=1 SERIAL_PASSTIMO=5 SERIAL_PASS2=2",
  )
  await clock.passAsync(6500)
  expect(controller.getSnapshot().passthrough[2]?.current).toBe(-1)
})

test("a passthrough is switched off first", async () => {
  const { controller, finish } = await meet({ SERIAL_PASS2: 2 })
  controller.setExpertMode(true)
  const work = controller.applyPassthrough({ SERIAL_PASS1: 1, SERIAL_PASS2: -1 }, { ...OFF, SERIAL_PASS2: 2 })
  expect(await finish(work)).toBe("SERIAL_PASS2=-1 SERIAL_PASS1=1")
})

test("a passthrough needs expert mode, and the values that the user saw", async () => {
  const { controller } = await meet({ SERIAL_PASS1: 3 })
  const join = () => controller.applyPassthrough({ SERIAL_PASS2: 2 }, OFF)
  await expect(join()).rejects.toThrow("串口透传仅限专家模式。")
  controller.setExpertMode(true)
  await expect(join()).rejects.toThrow("SERIAL_PASS1 已变化，请放弃修改后重试。")
})

test("an armed vehicle is neither changed nor restarted", async () => {
  const { controller, vehicle, clock } = await meet()
  vehicle.armed = true
  await clock.passAsync(1100)
  await expect(controller.setAndApply("SERIAL2_PROTOCOL", 5)).rejects.toThrow(
    "飞控已解锁，不能修改串口配置。",
  )
  await expect(controller.reboot()).rejects.toThrow("飞控已解锁，不能修改串口配置。")
})
