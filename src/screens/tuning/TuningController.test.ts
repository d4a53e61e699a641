/*
 * Runs the tuning controller against a scripted vehicle on a clock that the tests move by hand.
 * `meet` connects a vehicle, attaches a fresh controller and hands out helpers; a test then stages
 * values, starts a write and disturbs the vehicle or the link while it runs. What is judged is the
 * snapshot, the message of the failure and the number of PARAM_SET messages that the vehicle
 * heard. The last tests look at the first tune, which is only proposed and never written.
 */
import { beforeAll, expect, test } from "vitest"
import { meetVehicle } from "../../../test/support/meetVehicle"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import { loseEcho } from "../../../test/vehicle/parameters"
import type { VehicleOptions } from "../../../test/vehicle/ScriptedVehicle"
import { errorText } from "../../basics/errorText"
import { TuningController } from "./TuningController"

/**
 * ACRO_UNHEARD_OF exists on the vehicle but has no editable definition, which is what its refusal
 * test needs. ATC_ACCEL_R_MAX is the name that counts in centidegrees.
 */
const COPTER: NonNullable<VehicleOptions["parameters"]> = {
  ATC_RAT_RLL_P: 0.135,
  ATC_RAT_RLL_I: 0.135,
  ATC_RAT_RLL_D: 0.0036,
  ATC_ACCEL_R_MAX: 110000,
  INS_GYRO_FILTER: ["INT16", 20],
  INS_HNTCH_ENABLE: ["INT8", 0],
  ACRO_UNHEARD_OF: 1,
  QUIK_ENABLE: 0,
  QUIK_AXES: 7,
  QUIK_DOUBLE_TIME: 10,
}
const GAINS = [
  { id: "ATC_RAT_RLL_P", value: 0.15 },
  { id: "ATC_RAT_RLL_I", value: 0.15 },
  { id: "ATC_RAT_RLL_D", value: 0.00365 },
]

beforeAll(loadWorkbookFromDisk)

/**
 * `options` are spread last, so parameters given by a test replace COPTER as a whole and are not
 * merged with it.
 */
async function meet(options: VehicleOptions = {}) {
  const { clock, vehicle, runtime } = await meetVehicle({
    version: [4, 6, 3, 255],
    parameters: COPTER,
    ...options,
  })
  const tuning = new TuningController()
  tuning.attach(runtime)
  /** Answers with the words of the failure, if there is one. */
  const write = async (meanwhile = () => {}) => {
    // The promise is not awaited yet, but its failure is caught at once. A run that succeeds
    // answers with undefined.
    const ended = tuning.apply().catch(failure => errorText(failure, ""))
    // By now `apply` has run up to its first wait, so `meanwhile` meets a controller that is busy
    // with the first value.
    meanwhile()
    await clock.passAsync(6000)
    return ended
  }
  // A conflict hides the status, because it is worked out for each snapshot and stands beside the
  // status.
  const states = () => tuning.getSnapshot().drafts.map(draft => (draft.conflict ? "conflict" : draft.status))
  const sent = () => vehicle.heard("PARAM_SET").length
  return { clock, vehicle, tuning, write, states, sent }
}

type Met = Awaited<ReturnType<typeof meet>>

test.each([
  ["ATC_RAT_RLL_P", " ", "请输入有效数值。"],
  ["ATC_RAT_RLL_P", "0x1", "ATC_RAT_RLL_P：请输入有效数值。"],
  ["ATC_RAT_RLL_P", "9", "ATC_RAT_RLL_P：数值超出工作簿范围"],
  ["INS_GYRO_FILTER", "42.5", "INS_GYRO_FILTER 必须为整数。"],
  ["ACRO_UNHEARD_OF", "2", "ACRO_UNHEARD_OF：缺少当前版本的可编辑定义。"],
  ["QUIK_DOUBLE_TIME", "25", "数值超出官方 Lua 范围 5 to 20"],
  ["QUIK_AXES", "1.5", "位掩码必须为非负整数。"],
  ["QUIK_ENABLE", "2", "请选择列出的枚举值。"],
])("%s refuses %j", async (id, text, refusal) => {
  const { tuning } = await meet()
  // `stage` refuses synchronously. A string given to `toThrow` need only be a part of the message.
  expect(() => tuning.stage(id, text)).toThrow(refusal)
})

test("the value that a field shows takes its draft away, and one refused value leaves all as it was", async () => {
  const { tuning, states } = await meet()
  tuning.stage("ATC_RAT_RLL_P", "0.2")
  const before = tuning.getSnapshot().drafts
  // The bad value stands last, behind three good ones, so this fails if drafts are kept before all
  // have been checked.
  expect(() => tuning.stageValues([...GAINS, { id: "QUIK_AXES", value: -1 }])).toThrow("位掩码")
  expect(tuning.getSnapshot().drafts).toEqual(before)
  tuning.stage("ATC_RAT_RLL_P", "0.135")
  expect(states()).toEqual([])
})

test("a lost echo ends the run, and the next one goes on with what is not confirmed", async () => {
  const { vehicle, tuning, write, states, sent } = await meet()
  tuning.stageValues(GAINS)
  loseEcho(vehicle, 2)
  expect(await write()).toContain("飞控未确认")
  expect(states()).toEqual(["confirmed", "failed", "pending"])
  expect(tuning.getSnapshot().error).toMatch(
    /^已确认 1\/3 项（ATC_RAT_RLL_P）。飞控未确认 ATC_RAT_RLL_I 的新值.* 已写入项保留，不自动回滚。$/,
  )

  await write()
  expect(tuning.getSnapshot()).toMatchObject({
    error: "",
    notice: "2 项已写入并回读确认。",
    rebootRequired: false,
  })
  expect([sent(), vehicle.parameters.get("ATC_RAT_RLL_D")?.value]).toEqual([4, Math.fround(0.00365)])
})

test("a link that breaks in the middle of a run leaves the names of what was written", async () => {
  const { vehicle, tuning, write, states } = await meet()
  tuning.stageValues(GAINS)
  vehicle.whenHearing("PARAM_SET", {
    where: ({ param_id }) => param_id === "ATC_RAT_RLL_I" && [vehicle.hangUp()].length === 0,
  })
  const failure = await write()
  expect(failure).toContain("已确认 1/3 项（ATC_RAT_RLL_P）。")
  // The drafts went with the link, yet the report stays in the snapshot, and attaching to a new
  // runtime twice does not remove it.
  expect([tuning.getSnapshot().error, states()]).toEqual([failure, []])
  const reconnect = async () => {
    const { runtime } = await meetVehicle({ parameters: COPTER })
    tuning.attach(runtime)
    return tuning.getSnapshot().error
  }
  expect([await reconnect(), await reconnect()]).toEqual([failure, failure])
})

test.each([
  ["restarts", ({ vehicle }: Met) => vehicle.reboot(500), /^已确认 1\/3 项（ATC_RAT_RLL_P）。/],
  [
    "is exchanged",
    ({ vehicle }: Met) => vehicle.exchange({ uid: 50, parameters: COPTER }),
    /^已确认 1\/3 项（ATC_RAT_RLL_P）。连接已变化/,
  ],
])(
  "when a vehicle %s in the middle of a run, the user learns what was written",
  async (_name, happen, told) => {
    const met = await meet()
    met.tuning.stageValues(GAINS)
    // The missing second echo keeps the run waiting, so that what happens at 500 ms falls into the
    // middle of it.
    loseEcho(met.vehicle, 2)
    await met.write(() => met.clock.schedule(() => happen(met), 500))
    await met.clock.passAsync(10_000)
    expect(met.tuning.getSnapshot().error).toMatch(told)
  },
)

test("a stop lets the value in flight finish, and does not hold for the next run", async () => {
  const { tuning, write, states } = await meet()
  tuning.stageValues([...GAINS, { id: "QUIK_AXES", value: 8 }])
  const failure = await write(() => {
    expect(() => tuning.discard()).toThrow("写入期间不能清空。")
    expect(() => tuning.stage("QUIK_AXES", "1")).toThrow("正在写入，请稍候。")
    // The stop comes while P is in flight. P is still confirmed and the other three stay pending,
    // not failed, as they were never tried.
    tuning.cancel()
  })
  expect(failure).toContain("已停止后续写入。")
  expect(states()).toEqual(["confirmed", "pending", "pending", "pending"])
  expect(await write()).toBeUndefined()
})

test("a value that the vehicle has changed blocks writing until it is edited again", async () => {
  const { clock, vehicle, tuning, write, states, sent } = await meet()
  tuning.stageValues(GAINS)
  // Reporting the same value again is no conflict: values are compared, not the arrival of
  // messages.
  vehicle.changeParameter("ATC_RAT_RLL_P", 0.135)
  vehicle.changeParameter("ATC_RAT_RLL_I", 0.14)
  await clock.passAsync(500)
  expect(states()).toEqual(["pending", "conflict", "pending"])
  expect([await write(), sent()]).toEqual(["飞控参数已变化，请重新编辑冲突项。", 0])
  // Editing again takes 0.14 as the new starting value, which settles the conflict.
  tuning.stage("ATC_RAT_RLL_I", "0.15")
  expect(await write()).toBeUndefined()
})

test.each<[string, (met: Met) => void, string]>([
  [
    "changes the next value",
    ({ vehicle }) => vehicle.changeParameter("ATC_RAT_RLL_I", 0.14),
    "ATC_RAT_RLL_I 当前值已变化，请重新编辑。",
  ],
  [
    "is armed",
    ({ vehicle }) => {
      vehicle.armed = true
      // Setting `armed` changes only the script; the beat lets the controller hear of it before
      // the next value is due.
      vehicle.beat()
    },
    "飞控已解锁，请先上锁再修改调试参数。",
  ],
])("a vehicle that %s in the middle of a run gets no further value", async (_name, mishap, failure) => {
  const met = await meet()
  met.tuning.stageValues(GAINS)
  // The elements are evaluated in order, so the messages are counted after the run has ended. The
  // 1 is the P gain.
  expect([await met.write(() => mishap(met)), met.sent()]).toEqual([expect.stringContaining(failure), 1])
})

test("a confirmed value that counts only after a restart says so", async () => {
  const { tuning, write } = await meet({ parameters: { INS_HNTCH_HMNCS: ["INT32", 3] } })
  tuning.stage("INS_HNTCH_HMNCS", "7")
  await write()
  expect(tuning.getSnapshot().rebootRequired).toBe(true)
})

test("nothing is staged or written while the vehicle is armed", async () => {
  const { clock, vehicle, tuning, write, sent } = await meet()
  // The drafts have to be staged before arming, as staging is refused afterwards.
  tuning.stageValues(GAINS)
  vehicle.armed = true
  await clock.passAsync(1500)
  const refusal = "飞控已解锁，请先上锁再修改调试参数。"
  expect(() => tuning.stage("QUIK_AXES", "1")).toThrow(refusal)
  expect([await write(), sent()]).toEqual([refusal, 0])
})

test("a run that loses its link leaves nothing behind, and another vehicle gets no drafts or old errors", async () => {
  const first = await meet()
  first.tuning.stageValues(GAINS)
  // The caller of `apply` still gets the failure, although the detached controller shows no error.
  expect(await first.write(() => first.tuning.detach())).toContain("连接已变化，未确认结果。")
  expect(first.tuning.getSnapshot()).toMatchObject({ identity: "", drafts: [], busy: false, error: "" })

  const { clock, vehicle, tuning, write, states } = await meet()
  tuning.stageValues(GAINS)
  loseEcho(vehicle, 2)
  expect(await write()).toBe(tuning.getSnapshot().error)
  vehicle.exchange({ uid: 50, parameters: COPTER })
  await clock.passAsync(8000)
  expect([tuning.getSnapshot().error, states()]).toEqual(["", []])
})

test("the first tune uses the names and units that the vehicle has", async () => {
  const propose = async (options: VehicleOptions) => {
    const rows = (await meet(options)).tuning.previewInitial({ prop: 10, cells: 4, chemistry: "LiPo" })
    return Object.fromEntries(rows.filter(row => row.available).map(row => [row.id, row.value]))
  }
  // Ten inches give 116659.8, rounded to hundreds 116700, and a gyro filter of 42 Hz. The plane
  // below has the name that counts in degrees and so gets 1167; 4 cells × 3.3 V are 13.2 V.
  expect(await propose({})).toEqual({ ATC_ACCEL_R_MAX: 116700, INS_GYRO_FILTER: 42 })
  const parameters = { Q_ENABLE: 1, Q_A_ACC_R_MAX: 400, Q_A_RAT_YAW_FLTD: 5, Q_M_BAT_VOLT_MIN: 0 }
  expect(await propose({ type: 1, version: [4, 7, 1, 255], parameters })).toEqual({
    Q_A_ACC_R_MAX: 1167,
    Q_A_RAT_YAW_FLTD: 0,
    Q_M_BAT_VOLT_MIN: 13.2,
  })
  await expect(propose({ type: 1, parameters: { Q_ENABLE: 0 } })).rejects.toThrow("此初始配置用于多旋翼")
  await expect(propose({ type: 4 })).rejects.toThrow("此初始配置用于多旋翼")
})

test("the first tune of large propellers keeps to its limits", async () => {
  const rows = (await meet()).tuning.previewInitial({ prop: 40, cells: 12, chemistry: "Li-ion" })
  // At 40 inches the expo would be 0.82, the gyro filter 13 Hz and the yaw acceleration 0, so all
  // three end at their limits. The low voltage is (2.7 + 0.3) × 12 = 36, and arming adds 11 × 0.1.
  expect(Object.fromEntries(rows.map(({ id, value }) => [id, value]))).toMatchObject({
    MOT_THST_EXPO: 0.75,
    INS_GYRO_FILTER: 20,
    ATC_ACC_Y_MAX: 80,
    BATT_ARM_VOLT: 37.1,
    BATT_LOW_VOLT: 36,
    BATT_CRT_VOLT: 34.8,
  })
})
