import { beforeAll, describe, expect, test } from "vitest"
import { writesHeard } from "../../../test/app/user"
import { meetVehicle } from "../../../test/support/meetVehicle"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import { motorCommandsHeard, quadParameters, testMotors } from "../../../test/vehicle/motors"
import { loseEcho } from "../../../test/vehicle/parameters"
import type { ScriptedVehicle } from "../../../test/vehicle/ScriptedVehicle"
import type { WriteReview } from "../../contracts/pages"
import { changeText } from "../../ui/parts/feedback"
import { MotorMixingController } from "./MotorMixingController"

beforeAll(loadWorkbookFromDisk)

const DSHOT = { MOT_PWM_TYPE: 6, SERVO_DSHOT_ESC: 1 }
const MOTOR_TEST = 209

async function meet(parameters: Record<string, number> = {}, minor = 7) {
  const meeting = await meetVehicle({
    parameters: { ...quadParameters(), ...parameters },
    version: [4, minor, 3, 255],
  })
  const { clock, vehicle, runtime } = meeting
  const motors = new MotorMixingController(clock, async () => {})
  motors.attach(runtime)
  motors.acknowledge()
  const finish = async <Result>(work: Promise<Result>, ms = 200): Promise<Result> => {
    work.catch(() => {})
    await clock.passAsync(ms)
    return work
  }
  const answer = async (...answers: (number | boolean)[]) => {
    for (const each of answers) {
      await clock.passAsync(2100)
      await finish(motors.answerAndContinue(each))
    }
    await clock.passAsync(1100)
  }
  return {
    ...meeting,
    motors,
    finish,
    answer,
    /** No command of a motor test gets through, until what this answers is called. */
    deafen: () =>
      vehicle.whenHearing("COMMAND_LONG", { where: ({ command }) => command === MOTOR_TEST, lose: true }),
    changeFromElsewhere: () => vehicle.changeParameter("SERVO8_FUNCTION", 1),
    shown: motors.getSnapshot,
    heard: () => motorCommandsHeard(vehicle).join(" "),
  }
}

const outputsOf = (functions: readonly number[]) =>
  Object.fromEntries(functions.map((value, index) => [`SERVO${index + 1}_FUNCTION`, value]))

type Bench = Awaited<ReturnType<typeof meet>>

const planOf = ({ plan }: WriteReview) =>
  plan.map(change => `${change.id.replace("_FUNCTION", "")} ${changeText(change)}`).join(", ")

describe("plans", () => {
  test.each<[string, Record<string, number>, (motors: MotorMixingController) => WriteReview, string]>([
    [
      "a bicopter has its throttles crosswise, and no reversal",
      { SERVO_BLH_RVMASK: 2 },
      motors => motors.reviewFrame(10, 0),
      "FRAME_CLASS 1 → 10, FRAME_TYPE 1 → 0, SERVO1 33 → 74, SERVO2 34 → 73, SERVO3 35 → 0, SERVO4 36 → 0, SERVO_BLH_RVMASK 2 → 0",
    ],
    [
      "a frame that was written only in part is finished",
      { SERVO3_FUNCTION: 0, SERVO4_FUNCTION: 0 },
      motors => motors.reviewFrame(1, 1),
      "SERVO3 0 → 35, SERVO4 0 → 36",
    ],
    [
      "a frame that still has a motor of the one before loses it",
      { SERVO8_FUNCTION: 40 },
      motors => motors.reviewFrame(1, 1),
      "SERVO8 40 → 0",
    ],
    [
      "a tricopter that has not got its yaw servo gets it",
      { FRAME_CLASS: 7, SERVO3_FUNCTION: 0 },
      motors => motors.reviewFrame(7, 1),
      "SERVO7 0 → 39",
    ],
    [
      "a tricopter gets its yaw servo",
      {},
      motors => motors.reviewFrame(7, 1),
      "FRAME_CLASS 1 → 7, SERVO3 35 → 0, SERVO7 0 → 39",
    ],
    [
      "a coaxial copter keeps four flaps",
      {},
      motors => motors.reviewFrame(9, 1),
      "FRAME_CLASS 1 → 9, SERVO5 0 → 37, SERVO6 0 → 38",
    ],
    [
      "one of two yaw servos stays",
      { FRAME_CLASS: 7, SERVO6_FUNCTION: 39, SERVO7_FUNCTION: 39 },
      motors => motors.reviewTricopter(7, { SERVO7_TRIM: 1520 }),
      "SERVO7_TRIM 1500 → 1520, SERVO6 39 → 0",
    ],
    [
      "a motor moves to a free output, reversed",
      DSHOT,
      motors => motors.reviewManual({ 1: 8, 2: 2, 3: 3, 4: 4 }, { 8: true }),
      "SERVO1 33 → 0, SERVO8 0 → 33, SERVO_BLH_RVMASK 0 → 128",
    ],
    [
      "DShot brings its companions",
      { SERVO_BLH_OTYPE: 0, SERVO_BLH_MASK: 0 },
      motors => motors.reviewProtocol(motors.protocolSelection(6)),
      "MOT_PWM_TYPE 0 → 6, SERVO_BLH_OTYPE 0 → 6, SERVO_BLH_BDMASK 0 → 15, SERVO_BLH_MASK 0 → 15, SERVO_DSHOT_ESC 0 → 3",
    ],
    [
      "a motor leaves no DShot behind on its output",
      { ...DSHOT, SERVO_BLH_OTYPE: 6, SERVO_BLH_MASK: 15 },
      motors => motors.reviewManual({ 1: 8, 2: 2, 3: 3, 4: 4 }, {}),
      "SERVO1 33 → 0, SERVO8 0 → 33, SERVO_BLH_OTYPE 6 → 0",
    ],
    [
      "no override keeps DShot on the motors when it is given up",
      { ...DSHOT, SERVO_BLH_OTYPE: 6, SERVO_BLH_MASK: 15 },
      motors => motors.reviewProtocol(motors.protocolSelection(0)),
      "MOT_PWM_TYPE 6 → 0, SERVO_BLH_OTYPE 6 → 0",
    ],
  ])("%s", async (_name, parameters, review, expected) => {
    expect(planOf(review((await meet(parameters)).motors))).toBe(expected)
  })

  test.each<[string, (motors: MotorMixingController) => unknown]>([
    ["配置未变化。", motors => motors.reviewProtocol({ MOT_SPIN_MIN: 0.15 })],
    ["需满足：解锁怠速", motors => motors.reviewProtocol({ MOT_SPIN_ARM: 0.15 })],
    ["最小 PWM 必须低于最大 PWM。", motors => motors.reviewProtocol({ MOT_PWM_MIN: 2000 })],
    ["无法准确写入", motors => motors.reviewProtocol({ SERVO_BLH_BDMASK: 2 ** 30 + 1 })],
    ["3D 输出仅在专家模式中设置。", motors => motors.reviewProtocol({ SERVO_BLH_3DMASK: 1 })],
    ["每个电机必须对应一个不同输出。", motors => motors.reviewManual({ 1: 2, 2: 2, 3: 3, 4: 4 })],
    [
      "4.6.3 的 3D 输出不能使用反转位。",
      motors => motors.reviewManual({ 1: 1, 2: 2, 3: 3, 4: 4 }, { 3: true }),
    ],
    ["4.6.3 的 3D 输出不能使用反转位。", motors => motors.beginAutomatic("both", 6)],
  ])("refuses: %s", async (text, act) => {
    const { motors, heard } = await meet({ ...DSHOT, SERVO_BLH_3DMASK: 4 }, 6)
    expect(() => act(motors)).toThrow(text)
    expect(heard()).toBe("")
  })

  test("only the newest review is written, and only onto the vehicle that it saw", async () => {
    const { motors, vehicle, finish, changeFromElsewhere } = await meet()
    const older = motors.reviewFrame(2, 1)
    const newer = motors.reviewFrame(2, 1)
    await expect(motors.apply(older.token)).rejects.toThrow("确认已失效")
    changeFromElsewhere()
    await finish(Promise.resolve())
    await expect(motors.apply(newer.token)).rejects.toThrow("参数已变化")
    expect(writesHeard(vehicle)).toEqual([])
  })

  test.each<[string, (vehicle: ScriptedVehicle) => unknown, string]>([
    ["an armed copter", vehicle => (vehicle.armed = true), "飞控已解锁，请先锁定。"],
    ["a helicopter", vehicle => vehicle.exchange({ type: 4 }), "该机架需使用专用电机配置流程。"],
  ])("%s gets no other frame", async (_name, change, text) => {
    const { motors, vehicle, clock } = await meet()
    change(vehicle)
    await clock.passAsync(7000)
    motors.acknowledge()
    expect(() => motors.reviewFrame(2, 1)).toThrow(text)
  })

  test.each<[string, (vehicle: ScriptedVehicle) => void]>([
    ["a value is lost", vehicle => vehicle.whenHearing("PARAM_SET", { lose: true, times: 1 })],
    ["an echo is lost", vehicle => loseEcho(vehicle, 3)],
  ])("a frame change that breaks off when %s is finished by the same button", async (_name, disturb) => {
    const octa = { FRAME_CLASS: 3, ...outputsOf([33, 34, 35, 36, 37, 38, 39, 40]) }
    const { motors, vehicle, finish } = await meet(octa)
    const { token } = motors.reviewFrame(1, 1)
    disturb(vehicle)
    await expect(finish(motors.apply(token), 7000)).rejects.toThrow(/^已确认 \d \/ 5 项；后续写入停止。/)
    await finish(motors.apply(token), 2000)
    const held = ["FRAME_CLASS", ...[4, 5, 6, 7, 8].map(output => `SERVO${output}_FUNCTION`)]
    expect(held.map(id => vehicle.parameters.get(id)?.value)).toEqual([1, 36, 0, 0, 0, 0])
    expect(motors.getSnapshot()).toMatchObject({ note: "已写入并回读 5 项。", rebootRequired: true })
  })

  test("leaving the screen ends a write after the value that is on its way", async () => {
    const { motors, vehicle, finish } = await meet()
    const writing = motors.apply(motors.reviewFrame(2, 1).token)
    motors.leave()
    await expect(finish(writing)).rejects.toThrow("已确认 1 / 3 项；后续写入停止。操作已取消。")
    expect(writesHeard(vehicle)).toEqual(["FRAME_CLASS=2"])
  })
})

describe("tests", () => {
  test("a sequence goes by the test order while the copter calls itself armed, and its output follows", async () => {
    const { motors, clock, runtime, finish, heard, shown } = await meet()
    await finish(motors.startTest("sequence", 10, 2), 3500)
    expect(runtime.getSnapshot().vehicle?.armed).toBe(true)
    expect(motors.liveMotors().outputs.map(({ percent }) => percent)).toEqual([0, 10, 0, 0])
    await clock.passAsync(8000)
    expect([heard(), shown().note, shown().testBlocked]).toEqual(["1:10 3:10 4:10 2:10", "测试已结束。", ""])
  })

  test("nothing spins without the user's word, or for longer than allowed", async () => {
    const { motors, runtime, heard } = await meet()
    runtime.propellers.askThrough(async () => false)
    await expect(motors.startTest("all", 10, 6)).rejects.toThrow("时间须为 0.1–5 秒。")
    expect(runtime.propellers.sentenceFor("restart")).toBe("")
    motors.acknowledge(false)
    expect(runtime.propellers.sentenceFor("restart")).toContain("桨叶")
    await expect(motors.startTest("all", 10, 2)).rejects.toThrow("桨叶已移除")
    await expect(motors.startSpinMeasurement([1])).rejects.toThrow("桨叶已移除")
    expect(() => motors.beginAutomatic("order", 6)).toThrow("桨叶已移除")
    expect(heard()).toBe("")
  })

  test("a refused start tells the vehicle's reason", async () => {
    const { motors, vehicle, finish, shown } = await meet()
    vehicle.onCommand(MOTOR_TEST, () => {
      vehicle.later(() => vehicle.text("Motor Test: RC not calibrated", 2), 20)
      return 4
    })
    await expect(finish(motors.startTest("single", 10, 2, 1), 2000)).rejects.toThrow()
    expect(shown()).toMatchObject({ testing: false, error: expect.stringContaining("RC not calibrated") })
  })

  test.each(["stop", "leave"] as const)(
    "a stop that nobody answers is never called one, and goes on after %s",
    async end => {
      const { motors, clock, finish, heard, shown, deafen } = await meet()
      await finish(motors.startTest("single", 10, 5, 2))
      const hear = deafen()
      await finish(Promise.resolve(motors[end]()), 3200)
      expect(shown()).toMatchObject({ error: "停止指令未获确认，请检查电机。", note: "", mayBeTurning: true })
      expect(motors.held()).toHaveProperty("release")
      hear()
      await clock.passAsync(500)
      expect(motors.held()).toEqual({})
      expect(heard()).toMatch(/^3:10( 3:0)+$/)
      expect(shown()).toMatchObject({ error: "", note: "已停止。", mayBeTurning: false })
    },
  )

  test("a vehicle that falls silent is told to stop, and the user is asked again", async () => {
    const { motors, vehicle, clock, finish, heard, shown } = await meet()
    motors.setExpertMode(true)
    await finish(motors.startTest("single", 10, 30, 1))
    vehicle.whenSaying("HEARTBEAT", { lose: true })
    await clock.passAsync(9000)
    expect(heard()).toBe("1:10 1:0")
    expect(shown()).toMatchObject({ acknowledged: false, error: "连接中断，请重新确认桨叶已移除。" })
  })
})

describe("the wizard", () => {
  test("gives each output the position at which its motor was found, and reverses by output", async () => {
    const { motors, finish, answer, heard, shown } = await meet({ ...DSHOT, SERVO_BLH_RVMASK: 8 })
    await finish(motors.beginAutomatic("both", 6))
    await answer(2, 3, 1, 4, false, true, true, false)
    // The second pass begins with position 1, whose motor hangs on output 3.
    expect(heard().replaceAll(/ \d:0/g, "")).toBe("1:6 3:6 4:6 2:6 4:6 1:6 3:6 2:6")
    const review = motors.reviewWizard()
    expect(planOf(review)).toBe("SERVO1 33 → 34, SERVO2 34 → 35, SERVO3 35 → 33, SERVO_BLH_RVMASK 8 → 4")
    await finish(motors.apply(review.token), 1000)
    const restart = "请先重启飞控并重新连接。"
    expect(shown()).toMatchObject({ wizard: undefined, testBlocked: restart, wizardBlocked: restart })
  })

  test("stops its motor at once when the screen is left", async () => {
    const { motors, clock, finish, heard, shown } = await meet()
    await finish(motors.beginAutomatic("order", 6))
    motors.leave()
    await clock.passAsync(200)
    expect([heard(), shown().wizard]).toEqual(["1:6 1:0", undefined])
  })

  test("asks nothing after a stop that got no answer", async () => {
    const { motors, clock, finish, shown, deafen } = await meet()
    await finish(motors.beginAutomatic("order", 6))
    deafen()
    await clock.passAsync(5500)
    expect(shown()).toMatchObject({ wizard: undefined, error: "停止未获确认，请检查电机。" })
  })

  test("spins no further motor once the outputs have changed", async () => {
    const { motors, finish, answer, heard, changeFromElsewhere } = await meet()
    await finish(motors.beginAutomatic("order", 6))
    changeFromElsewhere()
    await expect(answer(1)).rejects.toThrow("参数已变化，请重启助手。")
    expect(heard()).toBe("1:6 1:0")
  })

  test("takes no position twice, and writes nothing when all is right", async () => {
    const { motors, finish, answer, shown } = await meet()
    await finish(motors.beginAutomatic("order", 6))
    await expect(answer(1, 1)).rejects.toThrow("请选择尚未分配的电机位置。")
    await answer(2, 3, 4)
    expect([motors.reviewWizard().plan, shown().note]).toEqual([[], "检查完成，顺序与转向无需修改。"])
  })
})

test("a motor that another screen has moved spins only after a restart", async () => {
  const { motors, runtime, finish, shown } = await meet()
  await finish(runtime.setParameter("SERVO8_FUNCTION", 1))
  expect(shown().rebootRequired).toBe(false)
  await finish(runtime.setParameter("SERVO1_FUNCTION", 0))
  await finish(runtime.setParameter("SERVO8_FUNCTION", 33))
  await expect(motors.startTest("single", 5, 2, 1)).rejects.toThrow("请先重启飞控并重新连接。")
})

describe("the measurement", () => {
  test("waits for the copter to disarm before it proposes the values", async () => {
    const { motors, vehicle, finish, heard, shown } = await meet()
    vehicle.onCommand(MOTOR_TEST, testMotors(vehicle, 1000))
    await finish(motors.startSpinMeasurement([1, 2]), 15_000)
    const review = await finish(motors.recordSpinMeasurement(), 2500)
    expect(planOf(review)).toBe("MOT_SPIN_ARM 0.1 → 0.07, MOT_SPIN_MIN 0.15 → 0.09")
    await finish(motors.apply(review.token), 3000)
    expect(heard()).toMatch(/^1:1 3:1 1:2 .* 1:7 3:7 1:0 3:0$/)
    expect(shown()).toMatchObject({ rebootRequired: false, note: "已写入并回读 2 项。" })
  })

  test.each<[string, (bench: Bench) => unknown]>([
    ["测量已停止：飞控状态或配置发生变化。", ({ changeFromElsewhere }) => changeFromElsewhere()],
    [
      "停止未获确认，未生成写入方案。",
      ({ motors, deafen }) => {
        deafen()
        return motors.recordSpinMeasurement().catch(() => {})
      },
    ],
  ])("rises no further and proposes nothing: %s", async (error, disturb) => {
    const bench = await meet()
    await bench.finish(bench.motors.startSpinMeasurement([1]), 2500)
    await Promise.all([disturb(bench), bench.clock.passAsync(8000)])
    expect(bench.shown()).toMatchObject({ measurement: undefined, pending: undefined, error })
    expect(bench.heard()).not.toContain("1:2")
  })

  test("gives up at its limit", async () => {
    const { motors, finish, heard, shown } = await meet()
    await finish(motors.startSpinMeasurement([1]), 48_000)
    expect(heard()).toMatch(/ 1:20 1:0$/)
    expect(shown().note).toBe("达到测量上限 20%，已停止；未记录或写入参数。")
  })
})

test("an ESC's telemetry reaches its output, and grows old", async () => {
  const { motors, vehicle, clock } = await meet()
  const second = (value: number) => [0, value, 0, 0]
  vehicle.say("ESC_TELEMETRY_1_TO_4", {
    voltage: second(1600),
    current: second(250),
    rpm: second(4200),
    count: second(1),
  })
  await clock.passAsync(100)
  expect(motors.liveMotors().outputs[1]?.telemetry).toMatchObject({ fresh: true, rpm: 4200, power: 40 })
  await clock.passAsync(2000)
  expect(motors.liveMotors().outputs[1]?.telemetry).toEqual({ fresh: false })
})
