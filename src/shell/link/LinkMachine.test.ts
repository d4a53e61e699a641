import { expect, test } from "vitest"
import { FakeScheduler } from "../../../test/support/FakeScheduler"
import { LinkMachine } from "./LinkMachine"

/** A link whose connects and disconnects end when the test says so. */
function startLink() {
  const scheduler = new FakeScheduler()
  const states: string[] = []
  const calls: { resolve: () => void; reject: (error: Error) => void }[] = []
  const call = () => new Promise<void>((resolve, reject) => calls.push({ resolve, reject }))
  const link = new LinkMachine({
    scheduler,
    connect: call,
    disconnect: call,
    onState: state => states.push(state),
    onChange: () => {},
  })
  const last = () => calls.at(-1)
  const acts: Record<string, () => unknown> = {
    connect: () => void link.connect("tcp", {}),
    end: () => void link.end(),
    done: () => last()?.resolve(),
    "first fails": () => calls[0]?.reject(new Error("first")),
    refused: () => last()?.reject(new Error("固件操作进行中，请等待完成。")),
    idle: () => link.hearOverview({ linkEnded: false, connected: false }),
    vehicle: () => link.hearOverview({ linkEnded: false, connected: true }),
    down: () => link.hearOverview({ linkEnded: true, connected: false }),
    disk: () => link.hearMassStorage("USB"),
    restart: () => void link.hearRestart(call()),
    "3 s": () => scheduler.pass(3000),
    "a moment": () => scheduler.pass(1),
  }
  return { link, states, scheduler, acts }
}

test.each([
  [
    "is connected when the vehicle says so, not when the call ends",
    "connect, done, idle, vehicle",
    "connecting connected",
  ],
  ["gives up by itself after a failure", "connect, refused, 3 s", "connecting failed offline"],
  ["fails when the link drops before a vehicle answered", "connect, done, down", "connecting failed"],
  ["tells a loss from a wish", "connect, vehicle, down", "connecting connected lost"],
  [
    "is offline when the user has ended it",
    "connect, vehicle, end, down, done",
    "connecting connected offline",
  ],
  ["doesn't wait for a slow end", "connect, vehicle, end, a moment", "connecting connected offline"],
  [
    "stays when the end is refused, and a later loss is a loss",
    "connect, vehicle, end, refused, vehicle, down",
    "connecting connected lost",
  ],
  [
    "drops the failure of an attempt that was cancelled",
    "connect, end, a moment, first fails",
    "connecting offline",
  ],
  [
    "drops the failure of an attempt that was overtaken",
    "connect, end, a moment, connect, first fails",
    "connecting offline connecting",
  ],
  [
    "lets the vehicle become a disk without calling it a loss",
    "connect, vehicle, disk, vehicle, down",
    "connecting connected offline",
  ],
  [
    "stays open for a vehicle that a page has restarted",
    "connect, vehicle, restart, down, vehicle, done",
    "connecting connected restarting connected",
  ],
  [
    "loses one that doesn't come back",
    "connect, vehicle, restart, down, refused",
    "connecting connected restarting lost",
  ],
  [
    "waits for no restart that the user has cancelled",
    "connect, vehicle, restart, down, end, done, idle",
    "connecting connected restarting offline",
  ],
])("%s", async (_name, story, expected) => {
  const { states, acts } = startLink()
  for (const act of story.split(", ")) {
    acts[act]?.()
    for (let turn = 0; turn < 5; turn += 1) await Promise.resolve()
  }
  expect(states.join(" ")).toBe(expected)
})

test("a refused end says why, until the next connect", async () => {
  const { link, acts } = startLink()
  acts.connect?.()
  acts.vehicle?.()
  acts.end?.()
  acts.refused?.()
  await expect.poll(() => link.refusal).toBe("固件操作进行中，请等待完成。")
  acts.connect?.()
  expect(link.refusal).toBe("")
})
