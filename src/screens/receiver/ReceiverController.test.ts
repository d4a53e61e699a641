import { beforeAll, describe, expect, test } from "vitest"
import { meetCopterWithRadio } from "../../../test/support/meetCopterWithRadio"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import { loseEcho } from "../../../test/vehicle/parameters"
import { encodeFrame, type Fields } from "../../../test/vehicle/wire"
import { ReceiverController } from "./ReceiverController"

beforeAll(loadWorkbookFromDisk)

const meet = (parameters = {}, type = 2) => meetCopterWithRadio(ReceiverController, parameters, { type })
type Bench = Awaited<ReturnType<typeof meet>>

const isCalibrationCommand = ({ command }: Fields) => command === 241
/** 1 for each block, 0 for each lift. */
const orders = ({ vehicle }: Pick<Bench, "vehicle">) =>
  vehicle
    .heard("COMMAND_LONG")
    .filter(isCalibrationCommand)
    .map(({ params }) => (params as number[])[3])
    .join("")

async function mapSticks(
  { controller, finish, hold }: Bench,
  ends: readonly (readonly [channel: number, pwm: number])[],
) {
  await finish(controller.startMapping())
  controller.next()
  for (const [channel, pwm] of ends) {
    await hold({ [channel]: pwm }, 3300)
    await hold({ [channel]: channel === 3 ? 1000 : 1500 })
  }
}

async function sweep({ controller, finish, hold }: Bench, pitch = [1010, 1990]) {
  await hold({ 3: 1010 })
  await finish(controller.startCalibration(), 10_500)
  await hold({ 1: 1010, 2: pitch[0] ?? 0, 4: 1010 })
  await hold({ 1: 1990, 2: pitch[1] ?? 0, 3: 1990, 4: 1990 })
  await hold({ 4: 1500 })
}

describe("the mapping wizard", () => {
  test("finds swapped and reversed sticks, and writes only what differs", async () => {
    const bench = await meet()
    await mapSticks(bench, [
      [2, 1900],
      [1, 1100],
      [3, 1900],
      [4, 1100],
    ])
    expect(await bench.finish(bench.controller.save())).toBe("RCMAP_ROLL=2 RCMAP_PITCH=1 RC4_REVERSED=1")
    expect(bench.controller.getSnapshot()).toMatchObject({
      wizard: undefined,
      note: "已写入并回读确认 3 项。通道映射需重启飞控后生效。",
    })
    expect(orders(bench)).toBe("10")
  })

  test("asks for the arming gesture without the vehicle arming, which it can afterwards", async () => {
    const bench = await meet()
    const { controller, vehicle, hold } = bench
    await mapSticks(bench, [
      [1, 1900],
      [2, 1100],
      [3, 1900],
      [4, 2000],
    ])
    expect(controller.getSnapshot()).toMatchObject({ wizard: { phase: "review" }, plan: [] })
    expect(vehicle.armed).toBe(false)
    controller.cancel()
    await hold({ 4: 2000 }, 2500)
    expect(vehicle.armed).toBe(true)
  })

  test("counts no hold on a frame that stands still", async () => {
    const { controller, vehicle, clock, finish, hold } = await meet()
    await finish(controller.startMapping())
    controller.next()
    await hold({ 1: 1900 }, 2000)
    vehicle.stream("RC_CHANNELS", 0)
    await clock.passAsync(1500)
    vehicle.stream("RC_CHANNELS", 50)
    await clock.passAsync(1500)
    expect(controller.getSnapshot().wizard).toMatchObject({ step: 0, candidate: 1 })
  })
})

describe("the calibration wizard", () => {
  test("keeps every trim, and names those that the new range leaves out", async () => {
    const bench = await meet({ RC3_TRIM: 1000 })
    const { controller, finish } = bench
    bench.transmitter.move({ 3: 1010 })
    await sweep(bench)
    controller.next()
    const trimWarning = "CH 3 的 Trim 超出新范围，请调整后再解锁。"
    expect(controller.getSnapshot()).toMatchObject({
      trimWarning,
      note: "未充分移动的辅助通道保持原值：CH 5、CH 6、CH 7、CH 8",
    })
    expect(await finish(controller.save(), 2000)).toBe(
      [1, 2, 3, 4].map(n => `RC${n}_MIN=1010 RC${n}_MAX=1990`).join(" "),
    )
    expect(controller.getSnapshot().note).toBe(`已写入并回读确认 8 项。${trimWarning}`)
  })

  test("goes on capturing when a stick has not travelled, and when the receiver is called unhealthy", async () => {
    const bench = await meet()
    await sweep(bench, [1500, 1650])
    expect(() => bench.controller.next()).toThrow("CH 2 行程不足，请移动到两个极限。")
    bench.transmitter.switchOff()
    await bench.clock.passAsync(3000)
    expect(bench.controller.getSnapshot()).toMatchObject({ receiverLost: true, wizard: { phase: "capture" } })
  })

  test.each<[string, (bench: Bench) => void, string]>([
    ["an echo is lost", ({ vehicle }) => loseEcho(vehicle, 2), "已确认 1 / 8 项；"],
    [
      "a value is lost",
      ({ vehicle }) => vehicle.whenHearing("PARAM_SET", { lose: true, times: 1 }),
      "已确认 0 / 8 项；",
    ],
    [
      "the vehicle falls silent",
      ({ vehicle }) => {
        vehicle.silent = true
        vehicle.later(() => {
          vehicle.silent = false
        }, 8000)
      },
      "连接中断，后续写入已停止",
    ],
  ])("keeps its result when %s, and saving again finishes it", async (_name, disturb, error) => {
    const bench = await meet()
    const { controller, vehicle, clock, transmitter, finish } = bench
    await sweep(bench)
    controller.next()
    disturb(bench)
    await finish(controller.save(), 12_000)
    expect(controller.getSnapshot()).toMatchObject({ wizard: { phase: "review" }, busy: false })
    expect(controller.getSnapshot().error).toMatch(new RegExp(`^${error}.*结果已保留，可再次保存。$`))
    expect(transmitter.refusesToArm).toBe(true)
    await finish(controller.save(), 3000)
    expect(controller.getSnapshot()).toMatchObject({ wizard: undefined, note: "已写入并回读确认 8 项。" })
    await clock.passAsync(500)
    expect([vehicle.parameters.get("RC1_MIN")?.value, vehicle.parameters.get("RC4_MAX")?.value]).toEqual([
      1010, 1990,
    ])
    expect(transmitter.refusesToArm).toBe(false)
  })
})

test("an armed vehicle is not changed, and opens no wizard", async () => {
  const { controller, vehicle, clock } = await meet()
  vehicle.armed = true
  await clock.passAsync(1100)
  await expect(controller.setField("RC3_REVERSED", 1)).rejects.toThrow("请先锁定飞控。")
  await expect(controller.startMapping()).rejects.toThrow("请先锁定飞控。")
})

describe("the arming block", () => {
  /** Yaw held right, as a wizard asks for. */
  async function openWithYawHeld(parameters = {}, pwm = 2000, type = 2) {
    const bench = await meet(parameters, type)
    await bench.finish(bench.controller.startMapping())
    bench.controller.next()
    await bench.hold({ 4: pwm })
    return { ...bench, heldBy: () => bench.controller.getSnapshot().armingHeldBy }
  }

  test.each<[string, (bench: Bench) => unknown, string]>([
    [
      "a gap in the frames",
      async ({ vehicle, clock }) => {
        const hearAgain = vehicle.whenSaying("RC_CHANNELS", { lose: true })
        await clock.passAsync(2600)
        hearAgain()
      },
      "遥控输入未收到或已过期，请检查接收机。",
    ],
    [
      "a change from elsewhere",
      ({ runtime }) => runtime.setParameter("RC9_DZ", 5),
      "接收机参数已变化，请重新采集。",
    ],
    [
      "a cut link",
      async ({ vehicle, runtime, clock }) => {
        vehicle.hangUp()
        await clock.passAsync(1000)
        void runtime.connect()
        const ready = runtime.requestParameterList({ strategy: "parameter-protocol" })
        await clock.passAsync(2000)
        await ready
      },
      "请先连接飞控。",
    ],
  ])("stays after %s until the user is done and the stick released", async (_name, end, error) => {
    const { controller, vehicle, clock, transmitter, hold, heldBy, ...bench } = await openWithYawHeld()
    await Promise.all([
      end({ controller, vehicle, clock, transmitter, hold, ...bench }),
      clock.passAsync(6000, 10),
    ])
    expect(controller.getSnapshot()).toMatchObject({ wizard: undefined, error: `${error} 本次采集已停止。` })
    await hold({ 4: 1500 }, 1000)
    await hold({ 4: 2000 }, 3000)
    expect([heldBy(), vehicle.armed]).toEqual(["user", false])
    controller.allowArming()
    await clock.passAsync(3000)
    expect([heldBy(), vehicle.armed]).toEqual(["stick", false])
    await hold({ 4: 1500 })
    expect([heldBy(), transmitter.refusesToArm]).toEqual([undefined, false])
  })

  test.each<[string, object, number, (bench: Bench) => unknown, string]>([
    ["is held", {}, 2000, () => {}, "stick"],
    ["is held on a reversed channel", { RC4_REVERSED: 1 }, 1000, () => {}, "stick"],
    [
      "is moved there again after a lost lift",
      {},
      1500,
      ({ vehicle, transmitter }) => {
        vehicle.whenHearing("COMMAND_LONG", { lose: true, times: 1, where: ({ command }) => command === 241 })
        vehicle.later(() => transmitter.move({ 4: 2000 }), 500)
      },
      "stick",
    ],
    [
      "is not heard of",
      {},
      2000,
      ({ vehicle }) => vehicle.whenSaying("RC_CHANNELS", { lose: true }),
      "unknown stick",
    ],
    [
      "can't be judged while the parameters are read again",
      {},
      2000,
      ({ vehicle, runtime }) => {
        vehicle.whenSaying("PARAM_VALUE", { lose: true })
        runtime.requestParameterList({ strategy: "parameter-protocol" }).catch(() => {})
      },
      "unknown stick",
    ],
  ])("outlasts a cancel while the stick %s", async (_name, parameters, pwm, disturb, holder) => {
    const bench = await openWithYawHeld(parameters, pwm)
    const { controller, vehicle, clock, heldBy } = bench
    disturb(bench)
    controller.cancel()
    await clock.passAsync(4000)
    expect([heldBy(), vehicle.armed]).toEqual([holder, false])
  })

  test("counts a rover's steering, by which it arms", async () => {
    const { controller, heldBy } = await openWithYawHeld({ RCMAP_ROLL: 4, RCMAP_YAW: 1 }, 2000, 10)
    controller.cancel()
    expect(heldBy()).toBe("stick")
  })

  test("counts the sticks of both mappings: a plane follows the new one at once, a copter after a restart", async () => {
    const bench = await meet()
    const { controller, hold, finish } = bench
    await mapSticks(bench, [
      [1, 1900],
      [2, 1100],
      [3, 1900],
      [5, 1900],
    ])
    await hold({ 5: 2000 })
    await finish(controller.save(), 2000)
    expect(controller.getSnapshot()).toMatchObject({ wizard: undefined, armingHeldBy: "stick" })
    await hold({ 5: 1500 })
    expect(controller.getSnapshot().armingHeldBy).toBeUndefined()
    await finish(controller.startMapping())
    await hold({ 4: 2000 })
    controller.cancel()
    expect(controller.getSnapshot().armingHeldBy).toBe("stick")
  })

  test("is lifted by a disconnect, though the first three attempts are lost", async () => {
    const { controller, vehicle, runtime, transmitter, clock, finish } = await meet()
    await finish(controller.startMapping())
    vehicle.whenHearing("COMMAND_LONG", { where: isCalibrationCommand, lose: true, times: 3 })
    controller.detach()
    await Promise.all([runtime.disconnect(), clock.passAsync(2500, 10)])
    expect([transmitter.refusesToArm, controller.armingBlock.isLeft]).toEqual([false, false])
  })

  test("stays after a disconnect with the stick held, and is forgotten once the vehicle has restarted", async () => {
    const { controller, vehicle, runtime, transmitter, clock, hold } = await openWithYawHeld()
    controller.detach()
    await Promise.all([runtime.disconnect(), clock.passAsync(2500, 10)])
    expect([transmitter.refusesToArm, controller.armingBlock.isLeft]).toEqual([true, true])
    await hold({ 4: 1500 })
    vehicle.reboot()
    await clock.passAsync(5000)
    controller.attach(runtime)
    void runtime.connect()
    await clock.passAsync(1500)
    expect(controller.armingBlock.isLeft).toBe(false)
    expect(orders({ vehicle })).toBe("1")
  })

  test("is lifted although a second vehicle has started on the same link", async () => {
    const bench = await meet()
    const { controller, vehicle, clock, finish } = bench
    await finish(controller.startMapping())
    await clock.passAsync(5000)
    const sender = { system: 2, component: 1, sequence: 0 }
    vehicle.sayBytes(encodeFrame("RC_CHANNELS", { time_boot_ms: 100 }, sender))
    controller.cancel()
    await clock.passAsync(1000)
    expect(orders(bench)).toBe("10")
  })

  test.each<[string, (bench: Bench) => unknown]>([
    ["refused", ({ vehicle }) => vehicle.onCommand(241, 4)],
    [
      "obeyed, but not answered",
      ({ vehicle }) =>
        vehicle.whenSaying("COMMAND_ACK", { where: isCalibrationCommand, lose: true, times: 1 }),
    ],
  ])("opens no wizard and is taken back when it is %s", async (_name, misbehave) => {
    const bench = await meet()
    misbehave(bench)
    await expect(bench.finish(bench.controller.startCalibration(), 3500)).rejects.toThrow(
      "飞控未确认暂停解锁，助手未启动。",
    )
    await bench.clock.passAsync(3500)
    expect(bench.controller.getSnapshot()).toMatchObject({ wizard: undefined, busy: false })
    expect(orders(bench)).toBe("10")
  })

  test("is not lifted by a repeat that was meant for the wizard before", async () => {
    const bench = await meet()
    const { controller, vehicle, finish } = bench
    await finish(controller.startMapping())
    vehicle.whenHearing("COMMAND_LONG", { where: isCalibrationCommand, lose: true, times: 1 })
    controller.cancel()
    await finish(controller.startMapping(), 5000)
    expect(controller.getSnapshot().wizard).toBeDefined()
    expect(bench.transmitter.refusesToArm).toBe(true)
  })

  test("is lifted after a motor test that armed the vehicle meanwhile", async () => {
    const { controller, vehicle, transmitter, clock, finish } = await meet()
    await finish(controller.startMapping())
    vehicle.whenHearing("COMMAND_LONG", { where: isCalibrationCommand, lose: true, times: 1 })
    controller.cancel()
    await clock.passAsync(500)
    vehicle.armed = true
    await clock.passAsync(3000)
    vehicle.armed = false
    await clock.passAsync(3000)
    expect([transmitter.refusesToArm, controller.getSnapshot().armingHeldBy]).toEqual([false, undefined])
  })

  test("is owned up to while the vehicle is out of reach, and lifted when it is back", async () => {
    const { controller, vehicle, transmitter, clock, finish } = await meet()
    await finish(controller.startMapping())
    vehicle.silent = true
    controller.cancel()
    await clock.passAsync(4500)
    expect(controller.getSnapshot().isArmingLost).toBe(true)
    vehicle.silent = false
    await clock.passAsync(2000)
    expect(transmitter.refusesToArm).toBe(false)
  })
})

describe("settings", () => {
  test("the hidden RSSI fields appear with their type, and a protocol with its own RSSI takes over", async () => {
    const { controller, finish } = await meet()
    const low = () => controller.getSnapshot().configuration.find(({ id }) => id === "RSSI_CHAN_LOW")
    await finish(controller.setConfigurationBit("RC_PROTOCOLS", 3, true))
    expect(low()?.value).toBeUndefined()
    await finish(controller.setConfiguration("RSSI_TYPE", 2))
    expect(low()).toMatchObject({ value: 1000, disabledReason: "" })
    await finish(controller.setConfiguration("RSSI_CHAN_LOW", 1100))
    expect(await finish(controller.setConfigurationBit("RC_PROTOCOLS", 9, true))).toBe(
      "RC_PROTOCOLS=8 RSSI_TYPE=2 RSSI_CHAN_LOW=1100 RC_PROTOCOLS=512 RSSI_TYPE=3",
    )
  })

  test("a bit is changed alone", async () => {
    const { controller, finish } = await meet({ RC_OPTIONS: 2 ** 20, PILOT_THR_BHV: 6 })
    await finish(controller.setConfigurationBit("RC_OPTIONS", 4, true))
    expect(await finish(controller.setThrottle(true))).toBe("RC_OPTIONS=1048592 PILOT_THR_BHV=7")
  })

  test.each<[string, (receiver: ReceiverController) => Promise<void>]>([
    ["须满足 low ≤ trim ≤ high", receiver => receiver.setField("RC3_MIN", 1600)],
    ["RC3_MAX 数值超出参数允许范围。", receiver => receiver.setField("RC3_MAX", 2300)],
    ["RC17_MIN 未提供", receiver => receiver.setField("RC17_MIN", 1000)],
    ["四个主通道必须各不相同。", receiver => receiver.setMapping([1, 2, 3, 3])],
    ["只能选择 All（1）", receiver => receiver.setConfiguration("RC_PROTOCOLS", 2 ** 18)],
    ["未识别位须保留", receiver => receiver.setConfiguration("RC_OPTIONS", 2 ** 20)],
    ["当前 RSSI_TYPE 不使用此参数。", receiver => receiver.setConfiguration("RSSI_CHANNEL", 8)],
    ["电压上限为 3.3 V", receiver => receiver.setConfiguration("RSSI_PIN_HIGH", 3.4)],
    ["范围或步进", receiver => receiver.setConfiguration("RSSI_PIN_LOW", 1.234)],
  ])("refuses with %s", async (refusal, change) => {
    const { controller, vehicle } = await meet({ RC_PROTOCOLS: 8, RSSI_TYPE: 1, RSSI_ANA_PIN: 103 })
    await expect(change(controller)).rejects.toThrow(refusal)
    expect(vehicle.heard("PARAM_SET")).toEqual([])
  })
})
