// Flight modes over a weak link: the user's buttons, a pilot with a switch of his own, refusals, messages that get lost,
// overtake each other or are held back for seconds, and a board that names itself late.
import { expect } from "vitest"
import { FlightPlannerController } from "../../src/screens/planner/FlightPlannerController"
import { linkVehicle } from "../support/meetVehicle"
import { playStories, type Story } from "./playStories"

const SET_MODE = 176
const [STABILIZE, ALT_HOLD, AUTO, LOITER, RETURN, LAND] = [0, 2, 3, 5, 6, 9] as const
const isRescue = (mode: number) => mode === RETURN || mode === LAND
const FAILED = 4
/** Between two clicks lies a question. */
const PAUSES_MS = [700, 1500, 3000] as const
/** After a click, a command goes out for so long at the most. */
const SENT_FOR_MS = 3000

playStories(
  "whoever chose last has the vehicle, and no mode is called accepted that it doesn't have",
  40,
  async story => {
    const { clock, chance, pick, tell } = story
    const { vehicle, planner, disturb, longestWayMs } = await meetInFlight(story)
    /** More than one mode while nobody can know whether the vehicle has heard the last click. */
    let chosen: readonly number[] = [vehicle.mode]
    let choices = 0
    let clickedAtMs = 0

    const click = async (mode: number): Promise<void> => {
      const choice = ++choices
      const before = chosen
      chosen = [...before, mode]
      clickedAtMs = clock.nowMs()
      tell(`the user asks for ${mode}`)
      try {
        if (isRescue(mode)) await planner.makeWay()
        await planner.setMode(mode)
        tell(`${mode} is called accepted`)
        if (choice === choices) chosen = [mode]
      } catch (failure) {
        tell(String(failure))
        if (choice === choices && String(failure).includes("MAV_RESULT")) chosen = before
        await clock.passAsync(700)
        if (choice === choices && String(failure).includes("再次点击")) await click(mode)
      }
    }
    /** What left the program before a heartbeat could tell of him may still take the vehicle: he switches again. */
    const takeOver = async (): Promise<void> => {
      choices++
      const seen = [vehicle.mode, planner.getSnapshot().mode]
      const mode = [LOITER, ALT_HOLD, STABILIZE].find(mode => !seen.includes(mode)) ?? LOITER
      tell(`the pilot switches to ${mode}`)
      do {
        vehicle.mode = mode
        await clock.passAsync(100)
      } while (planner.getSnapshot().mode !== mode)
      await clock.passAsync(longestWayMs())
      vehicle.mode = mode
      chosen = [mode]
    }
    /** Nobody sees that he did, and yet nothing that was clicked before may take the vehicle. */
    const takeOverUnseen = async (): Promise<void> => {
      choices++
      await clock.passAsync(Math.max(0, clickedAtMs + SENT_FOR_MS - clock.nowMs()) + longestWayMs())
      const { mode } = vehicle
      tell(`the pilot switches away from ${mode} and back`)
      vehicle.mode = STABILIZE
      await clock.passAsync(200)
      vehicle.mode = mode
      chosen = [mode]
    }

    for (let scene = 0; scene < 4; scene++) {
      for (const pauseMs of [pick(PAUSES_MS), pick(PAUSES_MS), 12_000]) {
        const { busy } = planner.getSnapshot()
        if (chance(0.5)) disturb()
        // He takes over where the program doesn't help.
        if (chance(busy ? 0.7 : 0.1)) await (chance(0.7) ? takeOver() : takeOverUnseen())
        else void click(busy ? pick([RETURN, LAND]) : pick([RETURN, LAND, LOITER, AUTO]))
        await clock.passAsync(pauseMs)
      }
      expect(chosen).toContain(vehicle.mode)
    }
  },
)

async function meetInFlight({ clock, random, chance, pick, tell }: Story) {
  const latencyMs = pick([5, 100, 300])
  const namesAsker = chance(0.5)
  const version = namesAsker ? ([4, 7, 0, 255] as const) : ([4, 1, 0, 255] as const)
  const { vehicle, runtime } = await linkVehicle({ version, latencyMs }, {}, clock)
  vehicle.armed = true
  const planner = new FlightPlannerController(clock, true)
  planner.attach(runtime)
  const refused = chance(0.5) ? LOITER : undefined
  vehicle.onCommand(SET_MODE, ([, mode = 0]) => {
    if (mode === refused) return FAILED
    vehicle.mode = mode
    return 0
  })
  if (chance(0.5)) vehicle.whenSaying("AUTOPILOT_VERSION", { lose: true, times: pick([1, 3, 6]) })
  const loss = pick([0, 0.1])
  const mostLateMs = pick([0, 500])
  /** Until then the way up, or down, loses or holds back all messages. */
  const untilMs = { upLoses: 0, downLoses: 0, bothHold: 0 }
  const heldMs = () => Math.max(0, untilMs.bothHold - clock.nowMs())
  const isLost = (way: "upLoses" | "downLoses") => () => clock.nowMs() < untilMs[way] || chance(loss)
  vehicle.whenSaying("*", { lose: true, where: isLost("downLoses") })
  vehicle.whenSaying("*", {
    get delayMs() {
      return Math.max(heldMs(), Math.floor(mostLateMs * random()))
    },
  })
  vehicle.whenHearing("*", { lose: true, where: isLost("upLoses") })
  // A command that is overtaken by the next one has the vehicle, and nobody can know.
  vehicle.whenHearing("*", {
    get delayMs() {
      return Math.max(heldMs(), latencyMs)
    },
  })
  const disturb = () => {
    // Late answers that don't name who asked can't be told apart.
    const what = pick<keyof typeof untilMs>([
      "upLoses",
      "upLoses",
      "downLoses",
      namesAsker ? "bothHold" : "upLoses",
    ])
    const ms = pick([1500, 4000])
    tell(`${what} for ${ms} ms`)
    untilMs[what] = Math.max(untilMs[what], clock.nowMs() + ms)
  }
  while (planner.getSnapshot().stale) await clock.passAsync(100)
  return { vehicle, planner, disturb, longestWayMs: () => heldMs() + latencyMs + mostLateMs }
}
