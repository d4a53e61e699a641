import { beforeAll, expect, test, vi } from "vitest"
import { meetVehicle } from "../../../test/support/meetVehicle"
import { type BenchParameter, COPTER, ParameterBench } from "../../../test/support/ParameterBench"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import type { ParameterWriteOptions } from "../../contracts/parameters"

const PARAMETERS: readonly BenchParameter[] = [
  ["ATC_RAT_RLL_D", 0.0036],
  ["ATC_RAT_RLL_P", 0.135],
  ["GPS1_TYPE", 1, 2],
  ["SYSID_THISMAV", 1, 4],
  ["LOG_BITMASK", 176126, 6],
]
const COPTER_46 = { vehicle: "Copter", version: "4.6" } as const

beforeAll(loadWorkbookFromDisk)

/** Writes one value, lets 6 seconds pass, and tells what came of it. */
async function write(bench: ParameterBench, id: string, value: number, options?: ParameterWriteOptions) {
  const outcome = bench.domain.setParameter(id, value, options).then(
    result => result,
    (error: Error) => `${error.name}: ${error.message}`,
  )
  await bench.scheduler.passAsync(6000)
  return outcome
}

// [what happens, the name that is asked for, the name that is sent, the value]
test.each([
  ["a gain", "ATC_RAT_RLL_P", "ATC_RAT_RLL_P", 0.15],
  ["a gain that changes in its last digit", "ATC_RAT_RLL_D", "ATC_RAT_RLL_D", 0.00365],
  ["a mask that changes by one bit", "LOG_BITMASK", "LOG_BITMASK", 176127],
  ["a former name, under the current one", "GPS_TYPE", "GPS1_TYPE", 2],
  ["a current name, under the former one that the vehicle uses", "MAV_SYSID", "SYSID_THISMAV", 7],
])("a write counts when the vehicle says it back: %s", async (_name, id, sentId, value) => {
  const bench = await ParameterBench.loaded(PARAMETERS)
  const before = bench.domain.getParameter(id)?.value
  expect(await write(bench, id, value)).toMatchObject({
    paramId: id,
    previousValue: before,
    requestedValue: value,
    confirmedValue: Math.fround(value),
  })
  expect(bench.sent.filter(message => message.type === "PARAM_SET")).toMatchObject([{ paramId: sentId }])
  expect(bench.domain.getParameter(id)?.value).toBe(Math.fround(value))
  expect(bench.scheduler.waiting).toBe(0)
})

test.each([
  ["says nothing", () => undefined],
  ["says its old value", () => Math.fround(0.0036)],
  ["says nearly the same", () => Math.fround(0.00366)],
])("a write fails when the vehicle %s, and nothing is sent twice", async (_name, echo) => {
  const bench = await ParameterBench.loaded(PARAMETERS)
  bench.echo = echo
  const timeout = "Timed out waiting for ATC_RAT_RLL_D readback after 5000ms."
  expect(await write(bench, "ATC_RAT_RLL_D", 0.00365)).toBe(`ParameterVerifyTimeoutError: ${timeout}`)
  expect(bench.countSent("PARAM_SET")).toBe(1)
  expect(bench.statusLines.at(-1)).toBe(`Failed to verify parameter ATC_RAT_RLL_D: ${timeout}`)
})

// [what is lost, how many answers, whether the write succeeds, the table while it is unknown, then the value]
test.each([
  ["the echo alone", 1, "complete", 0],
  ["all that is said for seven seconds", 7, "confirming", 0],
] as const)("a value is asked for until the vehicle tells it: %s", async (_name, lost, later, value) => {
  const { vehicle, runtime, clock } = await meetVehicle({ parameters: { FS_THR_ENABLE: 1 } })
  vehicle.whenSaying("PARAM_VALUE", { lose: true, times: lost })
  const outcome = runtime.setParameter("FS_THR_ENABLE", 0).then(
    ({ confirmedValue }) => confirmedValue,
    (failure: Error) => failure.message,
  )
  await clock.passAsync(5500)
  expect(await outcome).toEqual(lost === 1 ? 0 : expect.stringContaining("Timed out"))
  const { status, unknownIds } = runtime.getSnapshot().parameterStats
  expect([status, unknownIds]).toEqual([later, later === "complete" ? undefined : ["FS_THR_ENABLE"]])
  await clock.passAsync(2500)
  expect(runtime.getSnapshot().parameterStats.status).toBe("complete")
  expect(runtime.getParameter("FS_THR_ENABLE")?.value).toBe(value)
  expect(vehicle.heard("PARAM_SET")).toHaveLength(1)
})

test("an unknown value is never passed over as held, nor put back", async () => {
  const bench = await ParameterBench.loaded(PARAMETERS)
  bench.loses = ({ type }) => type === "PARAM_VALUE"
  await write(bench, "ATC_RAT_RLL_P", 0.15)
  bench.loses = () => false
  const batch = bench.domain.setParameters([{ paramId: "ATC_RAT_RLL_P", paramValue: 0.135 }])
  await bench.scheduler.passAsync(500)
  expect((await batch).applied).toMatchObject([{ requestedValue: 0.135 }])
  expect((await batch).applied[0]).not.toHaveProperty("previousValue")
})

test("an old value that the written one has overtaken doesn't stay in the table", async () => {
  const { vehicle, runtime, clock } = await meetVehicle({ parameters: { BATT_LOW_VOLT: 10.5 } })
  // It is asked for once before the write gets there, and once after the old value has come.
  vehicle.whenHearing("PARAM_SET", { delayMs: 1500, times: 1 })
  vehicle.whenSaying("PARAM_VALUE", { delayMs: 1000, times: 1 })
  const writing = runtime.setParameter("BATT_LOW_VOLT", 11)
  await clock.passAsync(1800)
  expect((await writing).confirmedValue).toBe(11)
  vehicle.whenHearing("PARAM_REQUEST_READ", { lose: true, times: 1 })
  await clock.passAsync(1700)
  expect(runtime.getParameter("BATT_LOW_VOLT")?.value).toBe(11)
})

test("a vehicle that tells of its own changes leaves the table complete, although the question gets lost", async () => {
  const { vehicle, runtime, clock } = await meetVehicle({ parameters: { STAT_RUNTIME: 100 } })
  vehicle.whenHearing("PARAM_REQUEST_READ", { lose: true, times: 3 })
  vehicle.changeParameter("STAT_RUNTIME", 130)
  await clock.passAsync(2500)
  expect(runtime.getSnapshot().parameterStats.status).toBe("complete")
  expect(runtime.getParameter("STAT_RUNTIME")?.value).toBe(130)
})

test("a restart ends the questions about a value, as all are read anew", async () => {
  const { vehicle, runtime, clock } = await meetVehicle({ parameters: { FS_THR_ENABLE: 1 } })
  vehicle.whenHearing("PARAM_SET", { lose: true })
  vehicle.whenHearing("PARAM_REQUEST_READ", { lose: true })
  const failed = expect(runtime.setParameter("FS_THR_ENABLE", 0)).rejects.toThrow("restarted")
  await clock.passAsync(2500)
  vehicle.reboot(500)
  await clock.passAsync(10_000)
  await failed
  expect(runtime.getSnapshot().parameterStats.status).toBe("complete")
})

test("another parameter with the same value confirms nothing", async () => {
  const bench = await ParameterBench.loaded([...PARAMETERS, ["ATC_RAT_PIT_P", 0.15]])
  bench.echo = () => void bench.report(PARAMETERS.length, 65535)
  expect(await write(bench, "ATC_RAT_RLL_P", 0.15)).toContain("Timed out")
})

test.each<[string, () => Promise<ParameterBench>, string]>([
  [
    "during a motor test",
    () => ParameterBench.loaded(PARAMETERS, { hasActiveMotorTest: () => true }),
    "motor test",
  ],
  ["before the table is complete", async () => new ParameterBench(PARAMETERS), "completed parameter sync"],
])("nothing is sent %s", async (_name, prepare, reason) => {
  const bench = await prepare()
  expect(await write(bench, "ATC_RAT_RLL_P", 0.14)).toContain(reason)
  expect(bench.countSent("PARAM_SET")).toBe(0)
})

test.each([
  ["loads", () => new Promise<never>(() => {}), "wait for the parameter reference"],
  ["has failed", () => Promise.reject(new Error("disk gone")), "reference did not load (disk gone)"],
])("nothing is sent while the reference %s", async (_name, read, reason) => {
  vi.resetModules()
  const { loadWorkbook } = await import("../../metadata/workbookData")
  void loadWorkbook(read)
  const unloaded = await import("../../../test/support/ParameterBench")
  const bench = await unloaded.ParameterBench.loaded(PARAMETERS)
  expect(await write(bench, "ATC_RAT_RLL_P", 0.14)).toContain(reason)
  expect(bench.countSent("PARAM_SET")).toBe(0)
})

test.each([
  ["a vehicle that is armed", "ATC_RAT_RLL_P", 0.14, "blocked while the vehicle is armed"],
  ["a value outside of the documented range", "GPS1_TYPE", 127, "GPS1_TYPE："],
  ["a value that its type can't hold", "GPS1_TYPE", 300, "数值超出参数类型范围"],
  ["a whole number that would arrive as another one", "LOG_BITMASK", 16777217, "飞控会收到 16777216"],
])("nothing is sent for %s", async (name, id, value, reason) => {
  const bench = await ParameterBench.loaded(PARAMETERS)
  if (name.includes("armed") && bench.vehicle) bench.vehicle = { ...bench.vehicle, armed: true }
  expect(await write(bench, id, value, { tableReference: COPTER_46 })).toContain(reason)
  expect(bench.countSent("PARAM_SET")).toBe(0)
})

test.each([
  ["is refused", false, () => {}, "已取消数值变化写入。"],
  ["is accepted", true, () => {}, undefined],
  [
    "is accepted after the value has changed",
    true,
    (bench: ParameterBench) => bench.report(1),
    "请重新确认。",
  ],
  [
    "is accepted after the vehicle was armed",
    true,
    (bench: ParameterBench) => {
      bench.vehicle = { ...COPTER, armed: true }
    },
    "blocked while the vehicle is armed",
  ],
  [
    "is accepted after the table was read again",
    true,
    (bench: ParameterBench) => {
      bench.domain.rejectPending(new Error("gone"))
    },
    "请重新确认。",
  ],
])("a large change that %s", async (_name, answer, meanwhile, refusal) => {
  const bench = await ParameterBench.loaded(PARAMETERS)
  bench.domain.setRangeConfirmation(
    async request => {
      expect(request).toMatchObject({ id: "ATC_RAT_RLL_P", value: 0.3, outOfRange: false })
      const parameter = bench.parameters[1]
      if (parameter) parameter.value = Math.fround(0.2)
      meanwhile(bench)
      await new Promise<void>(resolve => bench.scheduler.schedule(resolve, 100))
      return answer
    },
    () => COPTER_46,
  )
  const outcome = await write(bench, "ATC_RAT_RLL_P", 0.3)
  if (refusal === undefined) expect(outcome).toMatchObject({ confirmedValue: Math.fround(0.3) })
  else expect(outcome).toContain(refusal)
  expect(bench.countSent("PARAM_SET")).toBe(refusal === undefined ? 1 : 0)
})

test("a batch leaves out what is there already, and goes on past a value that never comes back", async () => {
  const bench = await ParameterBench.loaded(PARAMETERS)
  bench.echo = (name, value) => (name === "ATC_RAT_RLL_P" ? undefined : value)
  const progress: number[] = []
  const rows = [
    { paramId: "GPS1_TYPE", paramValue: 1 },
    { paramId: "ATC_RAT_RLL_P", paramValue: 0.14 },
    { paramId: "ATC_RAT_RLL_D", paramValue: 0.00365 },
  ]
  const batch = bench.domain.setParameters(rows, {}, ({ completed }) => progress.push(completed))
  await bench.scheduler.passAsync(6000)
  const { applied, unconfirmed } = await batch
  expect(applied.map(result => result.paramId)).toEqual(["ATC_RAT_RLL_D"])
  expect(unconfirmed.map(row => row.paramId)).toEqual(["ATC_RAT_RLL_P"])
  expect(progress).toEqual([1, 2, 3])
  expect(bench.countSent("PARAM_SET")).toBe(2)
})

test("a batch that fails puts back what it had changed, unless the vehicle is armed by then", async () => {
  const rows = [
    { paramId: "ATC_RAT_RLL_P", paramValue: 0.14 },
    { paramId: "ATC_RAT_RLL_D", paramValue: 0.0037 },
    { paramId: "GPS1_TYPE", paramValue: 300 },
  ]
  for (const isArmedLater of [false, true]) {
    const bench = await ParameterBench.loaded(PARAMETERS)
    const batch = bench.domain
      .setParameters(rows, {}, ({ completed }) => {
        if (completed === 2 && isArmedLater && bench.vehicle)
          bench.vehicle = { ...bench.vehicle, armed: true }
      })
      .catch(error => error)
    await bench.scheduler.passAsync(6000)
    const { name, diagnostics, result } = await batch
    expect(name).toBe("ParameterBatchWriteError")
    expect(diagnostics).toEqual({
      failedParameterId: "GPS1_TYPE",
      rollback: isArmedLater ? "blocked" : "attempted",
      rollbackFailedParameterIds: [],
    })
    const restored = isArmedLater ? [] : ["ATC_RAT_RLL_D", "ATC_RAT_RLL_P"]
    expect(result.rolledBack.map((row: { paramId: string }) => row.paramId)).toEqual(restored)
    expect(bench.domain.getParameter("ATC_RAT_RLL_P")?.value).toBe(Math.fround(isArmedLater ? 0.14 : 0.135))
  }
})

test("a batch puts nothing back into a vehicle that was exchanged while its question was open", async () => {
  const bench = await ParameterBench.loaded(PARAMETERS)
  const exchangeMeanwhile = async () => {
    bench.domain.readAnew()
    await new Promise<void>(resolve => bench.scheduler.schedule(resolve, 1000))
    return true
  }
  bench.domain.setRangeConfirmation(exchangeMeanwhile, () => COPTER_46)
  const rows = [
    { paramId: "ATC_RAT_RLL_D", paramValue: 0.0037 },
    { paramId: "ATC_RAT_RLL_P", paramValue: 0.3 },
  ]
  const batch = bench.domain.setParameters(rows).catch(error => error.diagnostics.rollback)
  await bench.scheduler.passAsync(6000)
  expect([await batch, bench.countSent("PARAM_SET")]).toEqual(["blocked", 1])
})
