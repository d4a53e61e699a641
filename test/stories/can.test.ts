// A CAN bus that is chosen, changed and left in a hurry, over links that lose and delay.
import { expect } from "vitest"
import { linkVehicle } from "../support/meetVehicle"
import { playStories } from "./playStories"

const CAN_FORWARD = 32000
const FAILED = 4
/** A vehicle ends a forwarding that nobody renews. */
const FORWARDS_MS = 5000

playStories("the CAN bus that was chosen last is shown, and forwarded", 40, async story => {
  const latencyMs = story.pick([5, 60, 300, 900])
  const loss = latencyMs === 60 ? 0.1 : 0
  const hasSecondBus = story.chance(0.5)
  story.tell(`${latencyMs} ms, ${loss} lost, ${hasSecondBus ? "two buses" : "one bus"}`)
  const { clock, vehicle, runtime } = await linkVehicle({ latencyMs }, {}, story.clock)
  let forwarded = 0
  let untilMs = 0
  vehicle.onCommand(CAN_FORWARD, ([bus = 0]) => {
    if (bus === 2 && !hasSecondBus) return FAILED
    forwarded = bus
    untilMs = clock.nowMs() + FORWARDS_MS
    return 0
  })
  vehicle.wayUp = { bytesPerS: Number.POSITIVE_INFINITY, latencyMs }
  await clock.passAsync(6000)
  const weak = { where: () => story.chance(loss), lose: true } as const
  const getGood = [vehicle.whenHearing("*", weak), vehicle.whenSaying("COMMAND_ACK", weak)]

  let chosen = 0
  for (let step = 0; step < 6; step++) {
    chosen = story.pick([0, 1, 2])
    story.tell(chosen ? `starts ${chosen}` : "stops")
    if (chosen) runtime.startCanBusForward(chosen).catch(() => {})
    else void runtime.stopCanBusForward()
    await clock.passAsync(story.pick([0, 100, 700, 3500]))
  }
  await clock.passAsync(5000)
  // Two lost renewals in a row interrupt a forwarding until the next one.
  for (const end of getGood) end()
  await clock.passAsync(4000)
  const { status, bus } = runtime.getSnapshot().canBus
  vehicle.close()
  expect(["active", "idle"]).toContain(status)
  const shown = status === "active" ? bus : 0
  const mayFail = loss > 0 || (chosen === 2 && !hasSecondBus)
  expect(mayFail ? [chosen, 0] : [chosen]).toContain(shown)
  expect(clock.nowMs() < untilMs ? forwarded : 0, "what the vehicle forwards").toBe(shown)
})
