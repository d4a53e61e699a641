import { describe, expect, test, vi } from "vitest"
import { meetVehicle } from "../../../test/support/meetVehicle"
import type { Mishap } from "../../../test/vehicle/Radio"
import type { ScriptedVehicle, VehicleOptions } from "../../../test/vehicle/ScriptedVehicle"
import { encodeFrame, type Fields } from "../../../test/vehicle/wire"
import { FlightPlannerController } from "./FlightPlannerController"
import { FLIGHT_BUTTONS, LISTED_ACTIONS } from "./flight/flightActions"
import { circleZone, polygonZone } from "./plan/edits"
import { FENCE, MISSION, plannerCommands, planPoint } from "./plan/missionItems"

const ALL_COMMANDS = [
  { ...planPoint(30, 120, 0), frame: 0 },
  ...plannerCommands.map(({ id }) => ({ ...planPoint(30.001, 120, 30, id), param1: id === 177 ? 1 : 0 })),
]
/** What the vehicle makes of its radio's four sticks. */
const STICKS = Object.fromEntries(
  [1, 2, 3, 4].flatMap(channel => [
    [`RC${channel}_MIN`, 1100],
    [`RC${channel}_TRIM`, 1500],
    [`RC${channel}_MAX`, 1900],
    [`RC${channel}_REVERSED`, 0],
  ]),
)
const PLACES = [planPoint(30, 120), planPoint(30.01, 120), planPoint(30, 120.01)]
const ALL_ZONES = [false, true].flatMap(out => [...polygonZone(PLACES, out), ...circleZone(PLACES, out)])

async function meet(options: VehicleOptions = {}) {
  const { clock, vehicle, runtime } = await meetVehicle({ parameters: STICKS, ...options })
  const planner = new FlightPlannerController(clock, true)
  planner.attach(runtime)
  planner.setPlan(ALL_COMMANDS)
  planner.setPlan(ALL_ZONES, FENCE)
  await clock.passAsync(1100)
  /** What the user is told once that much time has passed. */
  const outcome = async (work: Promise<unknown>, ms = 4000) => {
    let told = "still running"
    work.then(
      () => (told = planner.getSnapshot().status),
      failure => (told = failure.message),
    )
    await clock.passAsync(ms)
    return told
  }
  const commands = () =>
    vehicle
      .heard("COMMAND_LONG")
      .filter(({ command }) => Number(command) <= 400)
      .map(({ command, params }) => [command, ...(params as number[]).slice(0, 2)].join(" "))
  return { clock, vehicle, runtime, planner, outcome, commands }
}

type Meeting = Awaited<ReturnType<typeof meet>>

describe("transfers", () => {
  const late = { delayMs: 1500, times: 1 }
  const fourth = ({ seq }: Fields) => seq === 3

  test.each([
    ["on a good link", "HEARTBEAT", {}],
    ["when the first request is late", "MISSION_REQUEST", late],
    ["when two requests in a row are late", "MISSION_REQUEST", { ...late, times: 2, where: fourth }],
    ["when the acceptance is late", "MISSION_ACK", late],
    ["when the acceptance is lost", "MISSION_ACK", { lose: true, times: 1 }],
    ["when an item of the read-back is late", "MISSION_ITEM_INT", { ...late, where: fourth }],
  ] as const)("every command and every zone is written and proven %s", async (_name, message, mishap) => {
    const { vehicle, planner, outcome } = await meet()
    for (const kind of [MISSION, FENCE] as const) {
      const mend = vehicle.whenSaying(message, mishap)
      expect(await outcome(planner.upload(kind))).toBe("写入并回读校验通过")
      mend()
    }
    expect(vehicle.missions.get(MISSION)?.[1]).toMatchObject({ x: 300_010_000, y: 1_200_000_000, z: 30 })
  })

  test("a radio so slow that everything is sent twice still gets there", async () => {
    const { vehicle, planner, outcome } = await meet()
    planner.setPlan(ALL_COMMANDS.slice(0, 3))
    for (const name of ["MISSION_REQUEST", "MISSION_ACK", "MISSION_COUNT"])
      vehicle.whenSaying(name, { delayMs: 1500 })
    expect(await outcome(planner.upload(), 15_000)).toBe("写入并回读校验通过")
  })

  test("an altitude that comes back 12 mm off fails the check", async () => {
    const { vehicle, planner, outcome } = await meet()
    vehicle.whenSaying("MISSION_ITEM_INT", { where: fourth, change: item => ({ ...item, z: 30.012 }) })
    expect(await outcome(planner.upload())).toBe("回读与草稿不一致，请重新读取核对。（第 3 项）")
    expect(planner.getSnapshot()).toMatchObject({
      status: "校验失败",
      busy: false,
      plans: { 0: ALL_COMMANDS },
    })
  })

  test("what is read shows as it was typed", async () => {
    const { planner, outcome } = await meet()
    planner.setPlan([...ALL_COMMANDS.slice(0, 1), planPoint(30, 120, 584.09)])
    await outcome(planner.upload())
    await outcome(planner.download())
    expect(planner.getSnapshot().plans[MISSION][1]).toMatchObject({ alt: 584.09 })
  })

  test("an empty draft never wipes the vehicle's mission", async () => {
    const { planner, outcome } = await meet()
    planner.setPlan([])
    expect(await outcome(planner.upload())).toBe("草稿为空；请添加航点或使用清空飞控。")
  })

  test("a refused write is told, and so is what it leaves behind", async () => {
    const { planner, outcome } = await meet()
    planner.setPlan([...ALL_COMMANDS, planPoint(0, 0, 0, 177)])
    expect(await outcome(planner.upload())).toBe("飞控拒绝任务，MISSION_RESULT 1（第 15 项）")
    expect(planner.getSnapshot().halfWritten).toEqual({ 0: true, 1: false })
    expect(await outcome(planner.download())).toBe("已从飞控读取")
    expect(planner.getSnapshot().halfWritten[0]).toBe(false)
  })

  test("a question is asked five times, and then the vehicle is told that it is over", async () => {
    const { vehicle, planner, outcome } = await meet()
    vehicle.whenHearing("MISSION_COUNT", { lose: true })
    // Neither an early acceptance ends it, nor a refusal for another station or of the other plan.
    const writing = planner.upload()
    vehicle.say("MISSION_ACK", { type: 0 })
    vehicle.say("MISSION_ACK", { type: 4, target_system: 254 })
    vehicle.say("MISSION_ACK", { type: 4, mission_type: FENCE })
    expect(await outcome(writing, 6200)).toBe("飞控响应超时，请重新读取核实。")
    expect(vehicle.heard("MISSION_COUNT")).toHaveLength(5)
    expect(vehicle.heard("MISSION_ACK")).toMatchObject([{ type: 15 }])
  })

  test("a link that is cut in mid-write keeps the draft", async () => {
    const { vehicle, planner, outcome } = await meet()
    vehicle.later(() => vehicle.hangUp(), 5)
    const writing = outcome(planner.upload())
    expect(() => planner.setPlan([])).toThrow("传输中不能编辑。")
    expect(await writing).toMatch(/^连接改变；本地草稿保留|not connected/)
    expect(planner.getSnapshot()).toMatchObject({
      status: "未确认完成",
      busy: false,
      plans: { 0: ALL_COMMANDS },
    })
  })

  test("a clear counts only when nothing comes back", async () => {
    const { vehicle, planner, outcome } = await meet()
    await outcome(planner.upload(FENCE))
    await outcome(planner.upload(MISSION))
    expect(await outcome(planner.clear(MISSION))).toBe("飞控任务已清空并回读")
    vehicle.on("MISSION_CLEAR_ALL", () => vehicle.say("MISSION_ACK", { mission_type: FENCE }))
    expect(await outcome(planner.clear(FENCE))).toBe("清空后仍有任务，请重新读取。")
    expect(planner.getSnapshot().plans).toEqual({ 0: [], 1: ALL_ZONES })
  })

  test("an armed vehicle is read but not changed, and a silent one is left alone", async () => {
    const { clock, vehicle, planner, outcome } = await meet()
    vehicle.armed = true
    await clock.passAsync(1100)
    for (const work of [() => planner.upload(), () => planner.clear()])
      expect(await outcome(work())).toBe("请先上锁再更改飞控任务或围栏。")
    expect(await outcome(planner.download())).toBe("已从飞控读取")
    vehicle.silent = true
    await clock.passAsync(4100)
    expect(await outcome(planner.command(400, [0]))).toBe("请连接多旋翼或固定翼并等待实时心跳。")
  })
})

describe("what the vehicle holds", () => {
  const proven = "写入并回读校验通过"
  const edited = "本地草稿 · 尚未写入"
  const changed = "飞控上的任务已改变；请重新读取核对。"
  const tellTotal = (total: number) => (meeting: Meeting) => {
    meeting.vehicle.say("MISSION_CURRENT", { seq: 0, total: ALL_COMMANDS.length - 1 })
    meeting.vehicle.say("MISSION_CURRENT", { seq: 0, total })
  }

  test.each<[string, boolean, string, (meeting: Meeting) => unknown]>([
    ["the same total", true, proven, tellTotal(ALL_COMMANDS.length - 1)],
    ["another fence", true, edited, ({ planner }) => planner.setPlan([], FENCE)],
    ["an edit", false, edited, ({ planner }) => planner.setPlan(ALL_COMMANDS.toSpliced(2, 1))],
    ["another total", false, changed, tellTotal(3)],
    ["no mission any more", false, changed, tellTotal(0)],
    ["another vehicle", false, "本地草稿", ({ vehicle }) => vehicle.exchange({ uid: 50 })],
  ])("after a proven write and %s, a jump to an item is sent: %s", async (_name, isSent, status, happens) => {
    const meeting = await meet()
    const { clock, vehicle, planner, outcome, commands } = meeting
    await outcome(planner.upload())
    vehicle.onCommand(224, 0)
    happens(meeting)
    await clock.passAsync(8000)
    expect(planner.getSnapshot().status).toBe(status)
    // Starting it then asks with a warning.
    expect(planner.showsOtherMission).toBe(!isSent)
    await outcome(planner.setCurrent(1))
    expect(commands()).toEqual(isSent ? ["224 1 0"] : [])
  })

  test("the window asks before it throws away a plan that neither the vehicle nor a file has", async () => {
    const { planner, outcome } = await meet()
    const asks = () => planner.held().closing !== undefined
    await outcome(planner.upload(MISSION))
    expect(asks()).toBe(true)
    planner.keepPlan(planner.getSnapshot().plans[FENCE])
    expect(asks()).toBe(false)
    planner.setPlan(ALL_COMMANDS.slice(0, 3))
    expect(asks()).toBe(true)
    planner.setPlan(ALL_COMMANDS.slice(0, 1))
    expect(asks()).toBe(false)
  })

  test("the warning of mixed items waits for the vehicle that holds them", async () => {
    const { clock, vehicle, planner, outcome } = await meet()
    vehicle.whenHearing("MISSION_ITEM_INT", { lose: true })
    await outcome(planner.upload(), 7000)
    const warnings: boolean[] = []
    for (const uid of [50, 1]) {
      vehicle.exchange({ uid })
      await clock.passAsync(12_000)
      warnings.push(planner.getSnapshot().halfWritten[MISSION])
    }
    expect(warnings).toEqual([false, true])
  })
})

describe("commands", () => {
  test.each([
    ["a copter starts its mission in AUTO", 2, 5, 300, [], ["176 1 3", "300 0 0"]],
    ["a copter takes off in GUIDED", 2, 0, 22, [], ["176 1 4", "22 0 0"]],
    ["a pause needs no mode", 2, 5, 193, [], ["193 0 0"]],
    ["a plane continues in AUTO", 1, 5, 193, [1], ["176 1 10", "193 1 0"]],
    ["a change of speed keeps AUTO", 1, 10, 178, [0, 20], ["178 0 20"]],
    ["a change of speed needs GUIDED otherwise", 1, 5, 178, [0, 20], ["176 1 15", "178 0 20"]],
  ])("%s", async (_name, type, mode, id, params, sent) => {
    const { clock, vehicle, planner, outcome, commands } = await meet({ type })
    vehicle.mode = mode
    vehicle.onCommand(id, 0)
    await clock.passAsync(1100)
    expect(await outcome(planner.command(id, params))).toBe("飞控已接受命令 · 以实时状态为准")
    expect(commands()).toEqual(sent)
  })

  test.each([
    ["returnHome", "176 1 11"],
    ["land", "189 0 0"],
  ] as const)("a plane's button %s sends %s", async (name, sent) => {
    const { vehicle, planner, outcome, commands } = await meet({ type: 1 })
    vehicle.onCommand(189, 0)
    const situation = { planner, isPlane: true, isCopter: false, chosenMode: 0, value: 0, selectedItem: 0 }
    await outcome(FLIGHT_BUTTONS[name].run(situation))
    expect(commands()).toEqual([sent])
  })

  test.each([
    ["a disarmed copter", 2, false, true],
    ["an armed copter", 2, true, false],
    ["a disarmed plane", 1, false, false],
  ])(
    "only a copter that would stay on the ground is told to arm before its mission: %s",
    async (_name, type, armed, tells) => {
      const { clock, vehicle, planner } = await meet({ type })
      vehicle.armed = armed
      await clock.passAsync(1100)
      const isPlane = type === 1
      const situation = { planner, isPlane, isCopter: !isPlane, chosenMode: 0, value: 0, selectedItem: 0 }
      const note = LISTED_ACTIONS.find(({ label }) => label === "开始任务")?.note?.(situation)
      expect(note?.includes("先解锁")).toBe(tells)
    },
  )

  test.each([
    [39.92, false],
    [30, true],
  ])("the question before a mission at %i° N tells how far off it is: %s", async (lat, tells) => {
    const { planner } = await meet()
    planner.setPlan([{ ...planPoint(30, 120, 0), frame: 0 }, planPoint(lat, 116.4)])
    const situation = { planner, isPlane: false, isCopter: true, chosenMode: 3, value: 0, selectedItem: 0 }
    const note = LISTED_ACTIONS.find(({ label }) => label === "开始任务")?.note?.(situation)
    for (const question of [note, FLIGHT_BUTTONS.mode.question(situation)])
      expect(question?.includes("规划的第一个点距飞控 1101 km")).toBe(tells)
  })

  test("only this vehicle's answer to this command counts, and nothing else starts meanwhile", async () => {
    const { vehicle, planner, outcome } = await meet()
    vehicle.whenHearing("COMMAND_LONG", { lose: true })
    const arming = planner.command(400, [1])
    vehicle.say("COMMAND_ACK", { command: 176, result: 0 })
    vehicle.acknowledge(400, 0, { system: 254, component: 190 })
    for (const [system, component] of [
      [2, 1],
      [1, 154],
    ] as const)
      vehicle.sayBytes(
        encodeFrame("COMMAND_ACK", { command: 400, result: 0 }, { system, component, sequence: 0 }),
      )
    expect(await outcome(planner.command(400, [0]), 10)).toBe("请等待当前操作完成。")
    expect(await outcome(planner.download(), 10)).toBe("已有任务正在进行。")
    expect(() => planner.startControl()).toThrow("请先结束任务操作。")
    expect(await outcome(arming, 10_200)).toBe("命令超时，执行结果未知，请检查遥测。")
  })

  test.each<[string, (planner: FlightPlannerController) => unknown, boolean, string]>([
    ["times out", () => {}, false, "400 1 0,400 0 0"],
    ["is cancelled", planner => planner.cancel(), false, "400 1 0,400 0 0"],
    ["times out, but a heartbeat shows it done", () => {}, true, "400 1 0"],
  ])("an arming that %s: %s", async (_name, end, armed, sent) => {
    const { clock, vehicle, planner, outcome, commands } = await meet()
    vehicle.whenHearing("COMMAND_LONG", { lose: true })
    const arming = planner.command(400, [1])
    vehicle.armed = armed
    await clock.passAsync(2000)
    end(planner)
    await outcome(arming, 8300)
    expect(commands().join()).toBe(sent)
  })

  test.each<[string, boolean, (meeting: Meeting) => unknown]>([
    ["another copter after a silence", true, ({ vehicle }) => vehicle.exchange({ uid: 50 }, 6000, 90_000)],
    ["another one after a moment", true, ({ vehicle }) => vehicle.exchange({ uid: 50 }, 2000, 90_000)],
    ["the same, restarted in the air", true, ({ vehicle }) => vehicle.reboot(500)],
    ["the same after a silence", false, ({ vehicle }) => vehicle.reboot(6000, 90_000)],
  ])("an armed vehicle's place taken by %s: commands wait for the user: %s", async (_name, waits, happen) => {
    const meeting = await meet({ upMs: 60_000 })
    const { clock, vehicle, planner, outcome, commands } = meeting
    vehicle.armed = true
    await clock.passAsync(2000)
    happen(meeting)
    await clock.passAsync(9000)
    expect(planner.getSnapshot()).toMatchObject({ replaced: waits, stale: false })
    if (!waits) return
    expect(await outcome(planner.setMode(9))).toContain("请先在飞行概览上方核对并确认")
    expect(commands()).toEqual([])
    planner.acceptReplacement()
    void planner.setMode(9)
    await clock.passAsync(100)
    expect(commands()).toEqual(["176 1 9"])
  })

  test("a disarmed vehicle may be exchanged without a question", async () => {
    const { clock, vehicle, planner } = await meet()
    vehicle.exchange({ uid: 50 })
    await clock.passAsync(9000)
    expect(planner.getSnapshot()).toMatchObject({ replaced: false, stale: false })
  })

  test("a rover is not commanded: its modes have other numbers", async () => {
    const { planner, outcome, commands } = await meet({ type: 10 })
    expect(planner.getSnapshot().modes).toEqual([])
    expect(await outcome(planner.command(176, [1, 6]))).toBe("请连接多旋翼或固定翼并等待实时心跳。")
    expect(commands()).toEqual([])
  })

  test.each<[string, (planner: FlightPlannerController) => Promise<unknown>, string]>([
    ["a command whose answer is lost", planner => planner.setMode(5), "176 1 5"],
    ["the mode step of another command", planner => planner.command(300), "176 1 3"],
    ["a transfer", planner => planner.upload(), ""],
  ])("a landing ends %s, and nothing follows but the landing", async (_name, begin, sent) => {
    const { vehicle, planner, outcome, commands } = await meet()
    vehicle.onCommand(176, 5)
    vehicle.whenSaying("MISSION_REQUEST", { where: ({ seq }) => seq === 3, lose: true })
    const ended = outcome(begin(planner), 300)
    await ended
    const landing = planner.makeWay().then(() => planner.setMode(9))
    expect(await outcome(landing, 300)).toBe("still running")
    const itemsSent = vehicle.heard("MISSION_ITEM_INT").length
    vehicle.mode = 9
    vehicle.acknowledge(176, 0, { system: 255, component: 190 })
    expect(await outcome(landing, 1100)).toBe("飞控已接受命令 · 以实时状态为准")
    expect(commands()).toEqual([sent, "176 1 9"].filter(Boolean))
    expect(vehicle.heard("MISSION_ITEM_INT")).toHaveLength(itemsSent)
    expect(planner.getSnapshot()).toMatchObject({ busy: false, halfWritten: { [MISSION]: itemsSent > 0 } })
  })

  test.each([0, 4])("a late answer %i to an ended command says nothing of the next", async result => {
    const { vehicle, planner, outcome } = await meet()
    vehicle.onCommand(176, 5)
    void planner.setMode(5).catch(() => {})
    await planner.makeWay()
    const returning = planner.setMode(6)
    vehicle.acknowledge(176, result, { system: 255, component: 190 })
    expect(await outcome(returning, 2000)).toBe("still running")
    vehicle.mode = 6
    expect(await outcome(returning, 1100)).toBe("飞控已接受命令 · 以实时状态为准")
  })

  test.each<[string, number, number, readonly number[], Mishap, number, string, number?]>([
    ["a copter's return", 2, 176, [1, 6], { times: 2 }, 3, "飞控已接受命令"],
    ["a plane's landing", 1, 189, [], { times: 1 }, 2, "飞控已接受命令"],
    ["a disarming", 2, 400, [0], { times: 4 }, 5, "飞控已接受命令"],
    ["a return that nobody hears", 2, 176, [1, 6], {}, 7, "请再次点击"],
    ["a landing whose pilot takes over", 2, 176, [1, 9], {}, 4, "请再次点击", 2],
    ["a disarming, whoever changes the mode,", 2, 400, [0], { times: 4 }, 5, "飞控已接受命令", 9],
    ["any other mode", 2, 176, [1, 5], {}, 1, "命令超时"],
  ])("%s goes out until it is heard, for three seconds at most", async (...story) => {
    const [, type, id, params, mishap, times, text, pilotsMode] = story
    const { clock, vehicle, planner, outcome, commands } = await meet({ type })
    // In AUTO a plane may land already, or fly its mission.
    if (type === 1) vehicle.mode = 10
    await clock.passAsync(1100)
    vehicle.onCommand(189, 0)
    vehicle.whenHearing("COMMAND_LONG", { lose: true, where: ({ command }) => command === id, ...mishap })
    const told = planner.command(id, params)
    told.catch(() => {})
    await clock.passAsync(1500)
    vehicle.mode = pilotsMode ?? vehicle.mode
    expect(await outcome(told, 8700)).toContain(text)
    expect(commands()).toHaveLength(times)
  })

  test("a return that the vehicle has begun to carry out isn't sent again", async () => {
    const { vehicle, planner, outcome, commands } = await meet()
    vehicle.onCommand(176, 5)
    await outcome(planner.setMode(6), 5000)
    expect(commands()).toEqual(["176 1 6"])
  })

  test.each<[string, number, number, readonly number[], number]>([
    ["a copter's Loiter", 2, 176, [1, 5], 6],
    ["a plane's landing", 1, 189, [], 11],
  ])("a return that follows %s before any heartbeat goes out until it is heard, too", async (...all) => {
    const [, type, id, params, home] = all
    const { vehicle, planner, outcome, commands } = await meet({ type })
    vehicle.onCommand(189, () => {
      vehicle.mode = 10
      return 0
    })
    expect(await outcome(planner.command(id, params), 100)).toBe("飞控已接受命令 · 以实时状态为准")
    vehicle.whenHearing("COMMAND_LONG", { lose: true, times: 3, where: ({ command }) => command === 176 })
    expect(await outcome(planner.setMode(home), 3500)).toBe("飞控已接受命令 · 以实时状态为准")
    expect(commands().slice(1)).toEqual(Array(4).fill(`176 1 ${home}`))
  })

  test("a vehicle whose heartbeats get lost can be called home as long as it speaks", async () => {
    const { clock, vehicle, planner, outcome, commands } = await meet()
    vehicle.whenSaying("HEARTBEAT", { lose: true })
    await clock.passAsync(8000)
    expect(await outcome(planner.setMode(6), 100)).toBe("飞控已接受命令 · 以实时状态为准")
    vehicle.silent = true
    await clock.passAsync(4100)
    expect(await outcome(planner.setMode(6), 100)).toBe("请连接多旋翼或固定翼并等待实时心跳。")
    expect(commands()).toEqual(["176 1 6"])
  })

  test("a return isn't repeated once nothing tells whether the pilot has taken over", async () => {
    const { clock, vehicle, planner, outcome } = await meet()
    const before = vehicle.mode
    const hearAgain = vehicle.whenSaying("*", { lose: true })
    const returning = planner.setMode(6)
    await clock.passAsync(1200)
    expect(vehicle.mode).toBe(6)
    // He flips his switch away and back.
    vehicle.mode = before
    await clock.passAsync(2000)
    hearAgain()
    expect(await outcome(returning, 1100)).toContain("请再次点击")
    expect(vehicle.mode).toBe(before)
  })

  test("a heartbeat proves a mode whose answer was lost, unless the vehicle was in it before", async () => {
    const { vehicle, planner, outcome } = await meet()
    vehicle.whenSaying("COMMAND_ACK", { lose: true })
    expect(await outcome(planner.setMode(5), 1100)).toBe("飞控已接受命令 · 以实时状态为准")
    expect(await outcome(planner.setMode(5), 10_200)).toBe("命令超时，执行结果未知，请检查遥测。")
  })

  test("what a silent vehicle has accepted before is no answer to the next press", async () => {
    const { clock, vehicle, planner, outcome } = await meet()
    expect(await outcome(planner.setMode(5), 100)).toContain("飞控已接受命令")
    vehicle.silent = true
    await clock.passAsync(5000)
    expect(planner.getSnapshot()).toMatchObject({ status: "本地草稿", error: "" })
  })

  test("an answer goes with its vehicle, but what broke off with it is told", async () => {
    const { clock, vehicle, planner, outcome } = await meet()
    for (const [result, text] of [
      [0, "飞控已接受命令"],
      [4, "执行失败"],
    ] as const) {
      vehicle.onCommand(179, result)
      expect(await outcome(planner.command(179, [1]), 100)).toContain(text)
      vehicle.exchange({ uid: 50 + result })
      await clock.passAsync(9000)
      expect(planner.getSnapshot()).toMatchObject({ connected: true, error: "", status: "本地草稿" })
    }
    vehicle.onCommand(179, 5)
    void outcome(planner.command(179, [1]))
    vehicle.exchange({ uid: 60 })
    await clock.passAsync(9000)
    expect(planner.getSnapshot().error).toContain("连接改变")
  })

  test("late answers to a return that went out three times say nothing of the next mode", async () => {
    const { vehicle, planner, outcome, commands } = await meet()
    vehicle.onCommand(176, 0)
    vehicle.whenSaying("COMMAND_ACK", { delayMs: 1400 })
    expect(await outcome(planner.setMode(6), 1450)).toBe("飞控已接受命令 · 以实时状态为准")
    vehicle.whenHearing("COMMAND_LONG", { lose: true })
    expect(await outcome(planner.setMode(5), 5000)).toBe("still running")
    expect(commands()).toEqual(["176 1 6", "176 1 6", "176 1 6", "176 1 5"])
  })

  test("an accepted mode that no heartbeat shows stops the command behind it", async () => {
    const { vehicle, planner, outcome, commands } = await meet()
    vehicle.mode = 5
    vehicle.onCommand(176, 0)
    const starting = planner.command(300)
    expect(await outcome(starting, 9900)).toBe("still running")
    expect(await outcome(starting, 300)).toBe("未确认飞控进入目标模式，已停止后续动作；请检查实时状态。")
    expect(commands()).toEqual(["176 1 3"])
  })

  test.each([
    ["a copter that is armed already, and may fly", 2, true],
    ["a plane, which may fly and not know it", 1, false],
  ])("the arming of %s is never taken back", async (_name, type, armed) => {
    const { clock, vehicle, planner, outcome, commands } = await meet({ type })
    vehicle.armed = armed
    await clock.passAsync(1100)
    vehicle.whenHearing("COMMAND_LONG", { lose: true })
    const arming = planner.command(400, [1])
    planner.cancel()
    await outcome(arming, 100)
    expect(commands()).toEqual(["400 1 0"])
  })

  test("an arming that was held back, as the vehicle is in doubt, needs no way back", async () => {
    const { clock, vehicle, planner, outcome, commands } = await meet()
    vehicle.whenSaying("AUTOPILOT_VERSION", { lose: true })
    vehicle.silent = true
    await clock.passAsync(6000)
    vehicle.silent = false
    await clock.passAsync(1500)
    expect(await outcome(planner.command(400, [1]), 100)).toContain("操作未发送")
    expect(commands()).toEqual([])
  })

  test.each([
    [4, "飞控执行失败命令（MAV_RESULT 4）；请检查飞行模式和飞控消息。"],
    [5, "命令超时，执行结果未知，请检查遥测。"],
  ])("result %i is no success, and nothing is sent again", async (result, text) => {
    const { vehicle, planner, outcome, commands } = await meet()
    vehicle.onCommand(179, result)
    expect(await outcome(planner.command(179, [1]), 10_200)).toBe(text)
    expect(commands()).toEqual(["179 1 0"])
  })

  test.each([
    [0, "当前机型不支持该模式。"],
    [1, "飞控已接受命令 · 以实时状态为准"],
  ])("a plane with Q_ENABLE %i is asked to hover", async (Q_ENABLE, text) => {
    const { planner, outcome } = await meet({ type: 1, parameters: { Q_ENABLE } })
    expect(await outcome(planner.setMode(18))).toBe(text)
  })
})

describe("manual control", () => {
  test.each<[string, (meeting: Meeting) => unknown, number, number]>([
    ["no more inputs", () => {}, 500, 10],
    ["a command", ({ planner }) => planner.command(400, [0]), 10, 10],
    ["a transfer", ({ planner }) => planner.download(), 10, 10],
    ["a disconnect", ({ planner }) => planner.detach(), 10, 1],
  ])("%s hands the sticks back, though a release may get lost", async (_name, end, withinMs, releases) => {
    const meeting = await meet()
    const { clock, vehicle, planner } = meeting
    planner.startControl()
    await expect(planner.controlInput(0, 0, 0, 1.5)).rejects.toThrow("操控输入无效。")
    await planner.controlInput(1, -0.5, 0, 0.25)
    end(meeting)
    await clock.passAsync(withinMs)
    expect(planner.getSnapshot().control).toBe(false)
    await expect(planner.controlInput(0, 0, 0, 1)).rejects.toThrow()
    planner.stopControl()
    await clock.passAsync(1000)
    expect(vehicle.heard("MANUAL_CONTROL")).toMatchObject([{ x: -500, y: 1000, r: 0, z: 250 }])
    expect(vehicle.heard("RC_CHANNELS_OVERRIDE")).toMatchObject(
      Array(releases).fill({ channels: Array(8).fill(0), channels_9_to_18: Array(10).fill(65534) }),
    )
  })

  test.each<[string, Record<string, number>, object]>([
    ["on plain channels", {}, { x: 1000, y: 1000, r: -1000, z: 250 }],
    ["with pitch and throttle reversed", { RC2_REVERSED: 1, RC3_REVERSED: 1 }, { x: -1000, z: 750 }],
    [
      "where RCMAP has moved a reversed pitch",
      { RCMAP_PITCH: 1, RCMAP_ROLL: 2, RC1_REVERSED: 1 },
      { x: -1000 },
    ],
    ["on a plane that brakes with the lower half", { THR_MIN: -50 }, { z: 625 }],
    ["where a switch decides about braking", { THR_MIN: -50, RC7_OPTION: 64 }, { z: 250 }],
  ])("W, D, Q and a quarter of throttle mean so %s", async (_name, changes, message) => {
    const { vehicle, planner } = await meet({ parameters: { ...STICKS, ...changes } })
    planner.startControl()
    await planner.controlInput(1, 1, -1, 0.25)
    expect(vehicle.heard("MANUAL_CONTROL")).toMatchObject([message])
  })

  test("a centre that lies off the middle is met", async () => {
    const { vehicle, planner } = await meet({ parameters: { ...STICKS, RC1_TRIM: 1300, RC2_TRIM: 1300 } })
    planner.startControl()
    await planner.controlInput(0, 0, 0, 0)
    expect(vehicle.heard("MANUAL_CONTROL")).toMatchObject([{ x: 500, y: -500, r: 0, z: 0 }])
  })

  test("without the channels' settings, or before a new map counts, there is no control; after a restart there is", async () => {
    const { clock, vehicle, runtime, planner } = await meet({ parameters: { ...STICKS, RCMAP_ROLL: 1 } })
    const held = vehicle.parameters.get("RC2_REVERSED")
    vehicle.parameters.delete("RC2_REVERSED")
    vehicle.changeParameter("RCMAP_ROLL", 2)
    await clock.passAsync(100)
    expect(() => planner.startControl()).toThrow("遥控通道映射已更改；请重启飞控后再启用操控。")
    void runtime.requestParameterList({ strategy: "parameter-protocol", fresh: true })
    await clock.passAsync(30)
    expect(() => planner.startControl()).toThrow("遥控通道设置未知；请等待参数读取完成后再启用操控。")
    if (held) vehicle.parameters.set("RC2_REVERSED", held)
    vehicle.reboot()
    await clock.passAsync(9000)
    planner.startControl()
  })

  test("sticks don't queue up behind a slow link", async () => {
    const { runtime, planner } = await meet()
    const send = vi.spyOn(runtime, "sendFlightPlanner").mockReturnValue(new Promise(() => {}))
    planner.startControl()
    void planner.controlInput(0, 0, 0, 0.5)
    void planner.controlInput(0, 0, 0, 1)
    expect(send).toHaveBeenCalledOnce()
  })
})

test.each<[string, number, (vehicle: ScriptedVehicle) => unknown]>([
  ["has no fix", 500, vehicle => (vehicle.telemetry.GLOBAL_POSITION_INT = {})],
  ["has told none for 5 s", 5500, vehicle => vehicle.whenSaying("GLOBAL_POSITION_INT", { lose: true })],
])("a vehicle that %s has no position", async (_name, ms, happen) => {
  const { clock, vehicle, planner } = await meet()
  expect(planner.getSnapshot().position).toMatchObject({ lat: 39.9, lon: 116.4, heading: 90 })
  happen(vehicle)
  await clock.passAsync(ms)
  expect(planner.getSnapshot().position).toBeNull()
})
