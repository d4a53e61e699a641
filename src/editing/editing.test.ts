import { beforeAll, expect, test, vi } from "vitest"
import { meetVehicle } from "../../test/support/meetVehicle"
import { loadWorkbookFromDisk } from "../../test/support/workbook"
import { loseEcho } from "../../test/vehicle/parameters"
import type { RuntimeSnapshot } from "../contracts/vehicle"
import { AT_REST, EditingController, type EditingSnapshot, type EditingState } from "./EditingController"
import { type Guard, guardText, isDisarmed, isVehicleThere, refuse, VEHICLE_SILENT } from "./guards"
import { awaitsRestart } from "./sinceStart"
import { parameterValue } from "./vehicleFacts"
import type { WriteItem, WriteRun } from "./writeRun"

const GUARD: Guard = [
  [isVehicleThere, "no link"],
  [isDisarmed, "armed"],
]
const ITEMS = ["A", "B", "C"].map(id => ({ id, before: 1, value: 0.1 }))

class Winch extends EditingController<
  EditingState,
  EditingSnapshot & { blocked: string; a: number | undefined }
> {
  parting: Promise<void> | undefined

  constructor() {
    super(AT_REST)
  }

  write(more: Partial<WriteRun<WriteItem>> = {}) {
    const texts = { changedText: (id: string) => `${id} changed`, mismatchText: () => "mismatch" }
    return this.writeRun({ items: ITEMS, guard: GUARD, ...texts, ...more })
  }

  protected describe(vehicle: RuntimeSnapshot | undefined) {
    const rebootRequired = awaitsRestart(vehicle, ({ id }) => id === "A")
    return {
      ...this.state,
      rebootRequired,
      blocked: guardText(GUARD, vehicle),
      a: parameterValue(vehicle, "A"),
    }
  }

  protected override lastWords() {
    return this.parting
  }
}

async function meet() {
  const meeting = await meetVehicle({ parameters: { A: 1, B: 1, C: 1, D: ["INT8", 1] } })
  const winch = new Winch()
  winch.attach(meeting.runtime)
  const sent: string[] = []
  meeting.runtime.onSentMessage(
    ({ message }) => void (message.type === "PARAM_SET" && sent.push(message.paramId)),
  )
  return { ...meeting, winch, sent }
}

type Scene = Awaited<ReturnType<typeof meet>>
const afterFirst = (happen: (scene: Scene) => unknown) => (scene: Scene) => ({
  onConfirmed: async ({ id }: WriteItem) => {
    if (id !== "A") return
    await happen(scene)
    await new Promise<void>(resolve => scene.clock.schedule(resolve, 6500))
  },
})

beforeAll(loadWorkbookFromDisk)

test.each<[string, (scene: Scene) => Partial<WriteRun<WriteItem>>, string, object]>([
  ["writes all, in order", () => ({}), "A B C", { end: "done" }],
  [
    "stops at a lost echo",
    ({ vehicle }) => ({ onBegin: () => loseEcho(vehicle, 2) }),
    "A B",
    { end: "failed", wasSent: true },
  ],
  [
    "stops when the vehicle is armed",
    afterFirst(({ vehicle }) => (vehicle.armed = true)),
    "A",
    { reason: "armed" },
  ],
  [
    "stops when it falls silent",
    afterFirst(({ vehicle }) => vehicle.reboot(60_000)),
    "A",
    { reason: VEHICLE_SILENT },
  ],
  ["stops when it restarts", afterFirst(({ vehicle }) => vehicle.reboot(500)), "A", { end: "overtaken" }],
  ["stops when the user disconnects", afterFirst(({ winch }) => winch.detach()), "A", { end: "overtaken" }],
  [
    "stops at a value changed meanwhile",
    afterFirst(({ runtime }) => runtime.setParameter("B", 7)),
    "A B",
    { reason: "B changed" },
  ],
  [
    "stops at a related value changed meanwhile",
    scene => ({
      ...afterFirst(({ runtime }) => runtime.setParameter("D", 7))(scene),
      related: { includes: () => true, changedText: id => `related ${id}` },
    }),
    "A D",
    { reason: "related D" },
  ],
  [
    "asks the screen's own rules again after a question",
    ({ runtime }) => {
      let wasAsked = false
      runtime.setParameterRangeConfirmation(async () => (wasAsked = true))
      return { check: () => refuse(wasAsked ? "late" : "") }
    },
    "",
    { reason: "late" },
  ],
  [
    "can pass over what is held",
    () => ({ items: [{ id: "A", value: 1 }, ...ITEMS.slice(2)], whenHeld: "skip" }),
    "C",
    { end: "done" },
  ],
])("a write run %s", async (_name, arrange, sent, outcome) => {
  const scene = await meet()
  const run = scene.winch.write(arrange(scene))
  expect(scene.winch.getSnapshot().busy).toBe(true)
  await scene.clock.passAsync(10_000)
  expect(await run).toMatchObject(outcome)
  expect(scene.sent.join(" ")).toBe(sent)
  expect(scene.winch.getSnapshot().busy).toBe(false)
})

test("an answer with another value confirms nothing, and ends the run", async () => {
  const { winch, runtime } = await meet()
  const answer = { paramId: "A", requestedValue: 0.1, confirmedValue: 0.2, confirmedAtMs: 0 }
  const setParameter = vi.spyOn(runtime, "setParameter").mockResolvedValue(answer)
  expect(await winch.write()).toMatchObject({ end: "failed", reason: "mismatch", confirmed: [] })
  expect(setParameter).toHaveBeenCalledOnce()
})

test.each([
  ["was answered", 9, 0.1, true],
  ["was not, but is there", 1, 0.1, true],
  ["did not arrive", 1, 1, false],
])("a restart is asked for after a value that %s", async (_name, nth, stored, expected) => {
  const { winch, clock, vehicle } = await meet()
  loseEcho(vehicle, nth)
  void winch.write({ items: ITEMS.slice(0, 1) })
  await clock.passAsync(50)
  vehicle.parameters.set("A", { ...vehicle.parameters.get("A"), value: stored } as never)
  await clock.passAsync(15_000)
  expect(winch.getSnapshot()).toMatchObject({ busy: false, rebootRequired: expected })
})

test("nothing is sent when the last item is refused", async () => {
  const { winch, sent } = await meet()
  await expect(winch.write({ check: ({ id }) => refuse(id === "C" ? "no C" : "") })).rejects.toThrow("no C")
  await expect(winch.write({ items: [...ITEMS, { id: "D", value: 300 }] })).rejects.toThrow("D")
  expect(sent).toEqual([])
})

test("telemetry that a screen doesn't show neither wakes it nor makes a new snapshot", async () => {
  const { winch, clock, vehicle } = await meet()
  const listener = vi.fn()
  winch.subscribe(listener)
  await clock.passAsync(1000)
  const before = winch.getSnapshot()
  listener.mockClear()
  await clock.passAsync(3000)
  expect(listener).not.toHaveBeenCalled()
  expect(winch.getSnapshot()).toBe(before)
  vehicle.armed = true
  await clock.passAsync(1100)
  expect(listener).toHaveBeenCalledOnce()
  expect(winch.getSnapshot().blocked).toBe("armed")
})

test.each<[string, (scene: Scene) => unknown, string]>([
  ["the vehicle falls silent", ({ vehicle }) => (vehicle.silent = true), "lost"],
  ["it restarts", ({ vehicle }) => vehicle.reboot(500), "lost new session"],
])("an open question is void as soon as %s", async (_name, happen, expected) => {
  const scene = await meet()
  const heard: string[] = []
  scene.winch.onVehicleLost(() => heard.push("lost"))
  scene.winch.onNewSession(() => heard.push("new session"))
  await happen(scene)
  await scene.clock.passAsync(6000)
  expect(heard.sort().join(" ")).toBe(expected)
})

test("the link waits for last words, but not for ever", async () => {
  const { winch, clock, runtime } = await meet()
  winch.parting = new Promise(() => {})
  winch.detach()
  void runtime.disconnect()
  await clock.passAsync(900)
  expect(runtime.getSnapshot().connection.kind).toBe("connected")
  await clock.passAsync(200)
  expect(runtime.getSnapshot().connection.kind).toBe("disconnected")
})
