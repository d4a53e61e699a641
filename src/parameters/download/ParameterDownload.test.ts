import { expect, test } from "vitest"
import { losing, manyParameters, ParameterBench } from "../../../test/support/ParameterBench"
import { InconsistentParamPackError, type ParamPack } from "../paramPack"

const packOf = (bench: ParameterBench): ParamPack => {
  const entries = bench.parameters.map(parameter => ({ ...parameter, nonDefault: false, defaultValue: 1 }))
  const { length: numParams } = entries
  const lookups = { nonDefaultParamIds: new Set<string>(), defaultsByParamId: new Map<string, number>() }
  return { withDefaults: true, numParams, totalParams: numParams, entries, ...lookups }
}

test.each([
  ["without losses", 0],
  ["with 5 % of the packets lost", 5],
  ["with 30 % of the packets lost", 30],
])("the stream brings the whole table %s", async (_name, percent) => {
  const bench = new ParameterBench(manyParameters(1000))
  bench.loses = losing(percent)
  await bench.domain.requestParameterList()
  const complete = bench.domain.waitForParameterSync()
  await bench.scheduler.passAsync(60_000)
  await expect(complete).resolves.toMatchObject({
    status: "complete",
    downloaded: 1000,
    total: 1000,
    progress: 1,
  })
  expect(bench.domain.getParameters().size).toBe(1000)
  expect(bench.domain.getParameter("P_999")?.value).toBe(Math.fround(99.9))
  expect(bench.actions["request-parameters"].status).toBe("succeeded")
  expect(bench.scheduler.waiting).toBe(0)
})

test("a slow link brings the whole table, though its end comes only with the second stream", async () => {
  const bench = new ParameterBench(manyParameters(300))
  bench.valueMs = 110
  const isLost = (index: number) => index > 292 && bench.countSent("PARAM_REQUEST_LIST") < 2
  bench.loses = message => message.type === "PARAM_VALUE" && isLost(message.paramIndex)
  await bench.domain.requestParameterList()
  const complete = bench.domain.waitForParameterSync()
  await bench.scheduler.passAsync(90_000)
  await expect(complete).resolves.toMatchObject({ status: "complete", downloaded: 300 })
})

test("a link that drops the most of what comes at once brings the whole table", async () => {
  const bench = new ParameterBench(manyParameters(1000))
  let [atMs, count] = [0, 0]
  bench.loses = ({ type }) => {
    if (type !== "PARAM_VALUE") return false
    const nowMs = bench.scheduler.nowMs()
    count = nowMs === atMs ? count + 1 : 1
    atMs = nowMs
    return count > 90
  }
  await bench.domain.requestParameterList()
  await bench.scheduler.passAsync(30_000)
  expect(bench.domain.getStats()).toMatchObject({ status: "complete", downloaded: 1000 })
})

test("a silent stream is asked again after ever longer waits, by index and in full in turn", async () => {
  const bench = new ParameterBench(manyParameters(100))
  bench.loses = message => message.type === "PARAM_VALUE" && message.paramIndex >= 90
  await bench.domain.requestParameterList()
  await bench.scheduler.passAsync(100)
  bench.loses = () => true
  const requests: string[] = []
  const startMs = bench.scheduler.nowUnixMs()
  for (
    let seen = bench.sent.length;
    bench.scheduler.nowUnixMs() - startMs < 24_000;
    seen = bench.sent.length
  ) {
    await bench.scheduler.passAsync(100)
    const [first] = bench.sent.slice(seen)
    const seconds = Math.round((bench.scheduler.nowUnixMs() - startMs) / 500) / 2
    if (first) requests.push(`${seconds} ${first.type === "PARAM_REQUEST_LIST" ? "table" : "missing"}`)
  }
  expect(requests).toEqual([
    "1.5 missing",
    "3 table",
    "4.5 missing",
    "6 table",
    "9 missing",
    "15 table",
    "23 missing",
  ])
})

test("the packed file brings the table, however slowly, and newer values win over it", async () => {
  const bench: ParameterBench = new ParameterBench(manyParameters(300), {
    downloadParameterPack: async ({ onProgress }) => {
      const pack = packOf(bench)
      for (const bytesReceived of [100, 200]) {
        await new Promise<void>(resolve => bench.scheduler.schedule(resolve, 10_000))
        onProgress({ bytesReceived, totalBytes: 300 })
      }
      bench.domain.processParamValue({
        paramId: "P_7",
        paramValue: 42,
        paramType: 9,
        paramCount: 300,
        paramIndex: 65535,
      })
      return pack
    },
  })
  void bench.domain.requestParameterList()
  await bench.scheduler.passAsync(20_000)
  expect(bench.domain.getStats()).toMatchObject({ status: "complete", downloaded: 300, total: 300 })
  expect(bench.domain.getParameter("P_7")).toMatchObject({ value: 42, defaultValue: 1, index: 7 })
  expect(bench.domain.getParameterPackState()).toMatchObject({ phase: "complete", withDefaults: true })
  expect(bench.sent).toEqual([])
})

test("a packed file that a starting vehicle changed meanwhile is asked for again", async () => {
  const files = [
    () => Promise.reject(new InconsistentParamPackError("Extra entries")),
    async () => packOf(bench),
  ]
  const bench: ParameterBench = new ParameterBench(manyParameters(10), {
    downloadParameterPack: () => files.shift()?.() ?? Promise.reject(new Error("No more")),
  })
  await bench.domain.requestParameterList()
  expect(bench.domain.getStats()).toMatchObject({ status: "complete", downloaded: 10 })
  expect(bench.sent).toEqual([])
})

test.each([
  ["fails", () => Promise.reject(new Error("File not found")), "File not found"],
  ["never comes", () => new Promise<never>(() => {}), "Param pack download timed out."],
])("the stream takes over when the packed file %s", async (_name, downloadParameterPack, reason) => {
  const bench = new ParameterBench(manyParameters(10), { downloadParameterPack })
  void bench.domain.requestParameterList()
  await bench.scheduler.passAsync(15_100)
  expect(bench.domain.getStats().status).toBe("complete")
  expect(bench.domain.getParameterPackState()).toMatchObject({ phase: "fallback", reason })

  const strict = bench.domain
    .requestParameterList({ strategy: "param-pack" })
    .catch((error: Error) => error.message)
  await bench.scheduler.passAsync(15_100)
  expect(await strict).toBe(reason)
  expect(bench.domain.getStats().status).toBe("idle")
})

test("the stream takes over when a value contradicts the packed file", async () => {
  const bench: ParameterBench = new ParameterBench(manyParameters(10), {
    downloadParameterPack: async () => {
      bench.domain.processParamValue({
        paramId: "P_7",
        paramValue: 1,
        paramType: 9,
        paramCount: 10,
        paramIndex: 6,
      })
      return packOf(bench)
    },
  })
  await bench.domain.requestParameterList()
  expect(bench.statusLines.at(-1)).toMatch(
    /using parameter protocol: Parameter table changed during pack download\./,
  )
  expect(bench.countSent("PARAM_REQUEST_LIST")).toBe(1)
})

test("a download goes on where a lost link stopped it", async () => {
  const bench = new ParameterBench(manyParameters(1000))
  bench.loses = message => message.type === "PARAM_VALUE" && message.paramIndex >= 800
  await bench.domain.requestParameterList()
  await bench.scheduler.passAsync(100)
  bench.domain.rejectPending(new Error("Link lost."))
  bench.domain.reset()
  expect(bench.domain.getRetained()).toMatchObject({ downloaded: 800, total: 1000 })
  expect(bench.domain.getStats()).toMatchObject({ status: "idle", total: 1000 })

  bench.loses = () => false
  await bench.scheduler.passAsync(600_000, 60_000)
  await bench.domain.requestParameterList()
  await bench.scheduler.passAsync(100)
  expect(bench.domain.getStats()).toMatchObject({ status: "complete", downloaded: 1000 })
  expect(bench.countSent("PARAM_REQUEST_LIST")).toBe(1)
  expect(bench.countSent("PARAM_REQUEST_READ")).toBe(200)
})

test.each([
  ["the wait was too long", {}, async (bench: ParameterBench) => bench.scheduler.pass(600_001)],
  ["a fresh table is wanted", { fresh: true }, async () => {}],
  [
    "another vehicle answers",
    {},
    async (bench: ParameterBench) => {
      bench.vehicle = {
        firmware: "ArduPilot",
        vehicle: "ArduPlane",
        systemId: 1,
        componentId: 1,
        armed: false,
        flightMode: "",
        systemStatus: "standby",
      }
      bench.domain.heartbeat(bench.vehicle)
    },
  ],
])("a download starts again when %s", async (_name, options, happen) => {
  const bench = new ParameterBench(manyParameters(100))
  bench.loses = message => message.type === "PARAM_VALUE" && message.paramIndex >= 80
  await bench.domain.requestParameterList()
  await bench.scheduler.passAsync(100)
  bench.domain.reset()
  await happen(bench)
  await bench.domain.requestParameterList(options)
  expect(bench.domain.getStats()).toMatchObject({ status: "requesting", downloaded: 0, total: 0 })
  expect(bench.countSent("PARAM_REQUEST_LIST")).toBe(2)
})

test("a resumed download starts again when the vehicle has another table now", async () => {
  const bench = new ParameterBench(manyParameters(100))
  bench.loses = message => message.type === "PARAM_VALUE" && message.paramIndex >= 80
  await bench.domain.requestParameterList()
  await bench.scheduler.passAsync(100)
  bench.domain.reset()
  bench.loses = () => false
  bench.parameters.unshift({ name: "NEW", value: 1, paramType: 9 })
  await bench.domain.requestParameterList()
  await bench.scheduler.passAsync(100)
  expect(bench.domain.getStats()).toMatchObject({ status: "complete", downloaded: 101, total: 101 })
  expect(bench.statusLines.at(-1)).toMatch(/now reports 101 parameters \(was 100\)/)
})

test("cancelling ends every wait, and later values change the table only", async () => {
  const bench = new ParameterBench(manyParameters(100))
  bench.loses = message => message.type === "PARAM_VALUE" && message.paramIndex >= 50
  await bench.domain.requestParameterList()
  const waiting = bench.domain.waitForParameterSync().catch((error: Error) => error.message)
  await bench.scheduler.passAsync(100)
  bench.domain.cancelParameterSync()
  expect(await waiting).toBe("Parameter sync cancelled.")
  bench.loses = () => false
  bench.report(70)
  await bench.scheduler.passAsync(30_000)
  expect(bench.domain.getParameter("P_70")).toBeDefined()
  expect(bench.domain.getStats()).toMatchObject({ status: "idle", downloaded: 0 })
  expect(bench.countSent("PARAM_REQUEST_LIST")).toBe(1)
  expect(bench.scheduler.waiting).toBe(0)
})

test("a wait ends after a silence, not after a time", async () => {
  const bench = new ParameterBench(manyParameters(5))
  bench.loses = () => true
  await bench.domain.requestParameterList()
  const waiting = bench.domain
    .waitForParameterSync({ timeoutMs: 2000 })
    .catch((error: Error) => error.message)
  const settled = { value: "" }
  waiting.then(message => (settled.value = String(message)))
  bench.loses = () => false
  for (const index of [0, 1, 2]) {
    await bench.scheduler.passAsync(1400)
    bench.report(index)
  }
  await bench.scheduler.passAsync(100)
  bench.loses = () => true
  expect(settled.value).toBe("")
  await bench.scheduler.passAsync(2000)
  expect(settled.value).toBe("Timed out waiting for parameter sync: no progress for 2000ms.")
})
