import { beforeAll, expect, onTestFinished, test, vi } from "vitest"
import { meetVehicle } from "../../../test/support/meetVehicle"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import { takeSigningKeys } from "../../../test/vehicle/serialPorts"
import { LinkSecurityController } from "./LinkSecurityController"

beforeAll(loadWorkbookFromDisk)

const HEX_KEY = "0F".repeat(32)
const KEY = new Uint8Array(32).fill(15)
const DO_MOTOR_TEST = 209

async function bench(more: Readonly<Record<string, number>> = {}) {
  const parameters = { MAV2_OPTIONS: 0, MAV_GCS_SYSID: 255, SERIAL0_PROTOCOL: 2, SERIAL1_PROTOCOL: 5 }
  const meeting = await meetVehicle({ parameters: { ...parameters, ...more } })
  vi.setSystemTime(meeting.clock.nowUnixMs())
  onTestFinished(() => void vi.useRealTimers())
  const controller = new LinkSecurityController(meeting.clock)
  controller.attach(meeting.runtime)
  return { ...meeting, controller }
}

test("gives the vehicle the key, and shows that its messages arrive verified", async () => {
  const { clock, vehicle, controller } = await bench()
  controller.configure("hex", HEX_KEY, 3, false)
  await expect(controller.provision(false, false)).rejects.toThrow("请确认当前为直连 USB 或可信有线连接。")
  await controller.provision(false, true)
  const setups = vehicle.heard("SETUP_SIGNING")
  expect(setups).toHaveLength(2)
  expect(setups[0]).toMatchObject({ secret_key: KEY })
  expect(setups[1]).toEqual(setups[0])

  vehicle.signingKey = KEY
  await clock.passAsync(1000)
  const { verified, enabled, linkId } = controller.getSnapshot()
  expect(verified).toBeGreaterThan(10)
  expect({ enabled, linkId }).toEqual({ enabled: true, linkId: 3 })
})

test("a vehicle that only looks silent, because its key is another, can be given ours", async () => {
  const { clock, vehicle, controller } = await bench()
  takeSigningKeys(vehicle, "usb")
  vehicle.signingKey = new Uint8Array(32).fill(7)
  controller.configure("hex", HEX_KEY, 0, false)
  await clock.passAsync(6000)
  expect(controller.getSnapshot()).toMatchObject({ silent: true, lastRejection: "签名不匹配 · 1/1" })
  await controller.provision(false, true)
  await clock.passAsync(1100)
  expect(controller.getSnapshot().silent).toBe(false)
})

test("the key outlasts a restart of the vehicle", async () => {
  const { clock, vehicle, controller } = await bench()
  controller.configure("hex", HEX_KEY, 0, false)
  const { identity } = controller.getSnapshot()
  vehicle.reboot(500)
  await clock.passAsync(5000)
  expect(controller.getSnapshot()).toMatchObject({ identity: identity + 1, enabled: true })
})

test("erases the key on the vehicle and here", async () => {
  const { clock, vehicle, controller } = await bench()
  controller.configure("passphrase", " spoken word", 0, false)
  const cleared = controller.provision(true, true)
  await clock.passAsync(1000)
  await cleared
  expect(vehicle.heard("SETUP_SIGNING").at(-1)).toMatchObject({
    secret_key: new Uint8Array(32),
    initial_timestamp: 0n,
  })
  expect(controller.getSnapshot()).toMatchObject({ enabled: false, busy: false })
})

test.each([false, true])("keeps the key while the vehicle wants it (strict: %s)", async strict => {
  const { clock, vehicle, controller } = await bench()
  takeSigningKeys(vehicle, "radio")
  controller.configure("hex", HEX_KEY, 0, strict)
  await controller.provision(false, true)
  await clock.passAsync(1000)
  vehicle.whenHearing("SETUP_SIGNING", { lose: true, times: 2 })
  const lost = expect(controller.provision(true, true)).rejects.toThrow("清除未确认。请重试。")
  await clock.passAsync(4000)
  await lost
  expect(controller.getSnapshot()).toMatchObject({ enabled: true, busy: false })
  const cleared = controller.provision(true, true)
  await clock.passAsync(1000)
  await cleared
  expect(controller.getSnapshot()).toMatchObject({ enabled: false, error: "" })
})

test("a disconnect is signed to the end, so that the vehicle still takes the stop of a motor", async () => {
  const motor = { SERVO1_FUNCTION: 33, FRAME_CLASS: 1, FRAME_TYPE: 1 }
  const { clock, vehicle, runtime, controller } = await bench(motor)
  controller.configure("hex", HEX_KEY, 0, false)
  vehicle.signingKey = KEY
  const throttles: (number | undefined)[] = []
  vehicle.onCommand(DO_MOTOR_TEST, ([, , throttle]) => {
    throttles.push(throttle)
    return 0
  })
  void runtime.runMotorTest({ outputChannel: 1, throttlePercent: 10, durationSeconds: 5 })
  await clock.passAsync(100)
  controller.detach()
  const ended = runtime.disconnect()
  await clock.passAsync(1100)
  await ended
  runtime.destroy()
  expect(throttles).toEqual([10, 0])
})

test("a link that drops takes the key with it", async () => {
  const { clock, vehicle, runtime, controller } = await bench()
  controller.configure("hex", HEX_KEY, 0, true)
  const { identity } = controller.getSnapshot()
  vehicle.hangUp()
  await clock.passAsync(300)
  const after = controller.getSnapshot()
  expect(after).toMatchObject({ enabled: false, connected: false, notice: "", verified: 0 })
  expect(after.identity).not.toBe(identity)
  await runtime.connect()
  await clock.passAsync(1500)
  expect(controller.getSnapshot()).toMatchObject({ connected: true, enabled: false })
  expect(vehicle.heardFrames().at(-1)?.signed).toBe(false)
})

test.each<[string, Parameters<LinkSecurityController["configure"]>, string]>([
  [
    "a key that is too short",
    ["hex", HEX_KEY.slice(1), 0, false],
    "请输入恰好 64 个十六进制字符（32 字节）。",
  ],
  ["an empty phrase", ["passphrase", "   ", 0, false], "口令不能为空。"],
  ["a link id beyond a byte", ["hex", HEX_KEY, 256, false], "链路 ID 必须为 0–255 的整数。"],
])("refuses %s", async (_name, input, reason) => {
  const { controller } = await bench()
  expect(() => controller.configure(...input)).toThrow(reason)
  expect(controller.getSnapshot().enabled).toBe(false)
})

test("shows who may talk to the vehicle, and writes it only when disarmed and confirmed", async () => {
  const { clock, vehicle, controller } = await bench()
  const { fields, protocols } = controller.getSnapshot()
  expect(protocols).toEqual([{ id: "SERIAL0_PROTOCOL", value: 2 }])
  expect(fields.map(({ title }) => title)).toEqual(["地面站系统 ID 下限", "MAV2 遥测通道选项"])
  expect(fields[1]?.options[3]?.label).toBe("转发 CRC 校验失败的数据包")

  await expect(controller.setParameter("MAV2_OPTIONS", 1, false)).rejects.toThrow("请先确认通信配置修改。")
  const written = controller.setParameter("MAV2_OPTIONS", 1, true)
  await clock.passAsync(500)
  await written
  expect(vehicle.parameters.get("MAV2_OPTIONS")?.value).toBe(1)
  expect(controller.getSnapshot()).toMatchObject({ notice: "MAV2_OPTIONS 已写入并回读确认。" })

  vehicle.armed = true
  await clock.passAsync(1100)
  await expect(controller.setParameter("MAV2_OPTIONS", 0, true)).rejects.toThrow("飞控已解锁，请先上锁。")
})
