// Flight modes over a weak link: the user's buttons, a pilot with a switch of his own, refusals, lost messages, and a
// board that names itself late.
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

playStories(
  "whoever chose last has the vehicle, and no mode is called accepted that it doesn't have",
  40,
  async story => {
    const { clock, chance, pick, tell } = story
    const { vehicle, planner, loseTouch, latencyMs } = await meetInFlight(story)
    let chosen = vehicle.mode
    let choices = 0

    const click = async (mode: number): Promise<void> => {
      const choice = ++choices
      tell(`the user asks for ${mode}`)
      try {
        if (isRescue(mode)) await planner.makeWay()
        await planner.setMode(mode)
        tell(`${mode} is called accepted`)
        if (choice === choices) chosen = mode
      } catch (failure) {
        tell(String(failure))
        await clock.passAsync(700)
        if (choice === choices && String(failure).includes("再次点击")) await click(mode)
      }
    }
    /** What left the program before a heartbeat could tell of him may still take the vehicle: he switches again. */
    const takeOver = async (): Promise<void> => {
      choices++
      const seen = [vehicle.mode, planner.getSnapshot().mode]
      chosen = [LOITER, ALT_HOLD, STABILIZE].find(mode => !seen.includes(mode)) ?? LOITER
      tell(`the pilot switches to ${chosen}`)
      do {
        vehicle.mode = chosen
        await clock.passAsync(100)
      } while (planner.getSnapshot().mode !== chosen)
      await clock.passAsync(latencyMs)
      vehicle.mode = chosen
    }

    for (let scene = 0; scene < 4; scene++) {
      for (const pauseMs of [pick(PAUSES_MS), pick(PAUSES_MS), 12_000]) {
        const { busy } = planner.getSnapshot()
        if (chance(0.5)) loseTouch(pick([1500, 5000]))
        // He takes over where the program doesn't help.
        if (chance(busy ? 0.7 : 0.1)) await takeOver()
        else void click(busy ? pick([RETURN, LAND]) : pick([RETURN, LAND, LOITER, AUTO]))
        await clock.passAsync(pauseMs)
      }
      expect(vehicle.mode).toBe(chosen)
    }
  },
)

async function meetInFlight({ clock, chance, pick, tell }: Story) {
  const latencyMs = pick([5, 100, 300])
  const version = pick([[4, 7, 0, 255] as const, [4, 1, 0, 255] as const])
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
  let deafUntilMs = 0
  vehicle.whenSaying("*", { lose: true, where: () => chance(loss) })
  const isUnheard = () => clock.nowMs() < deafUntilMs || chance(loss)
  vehicle.whenHearing("COMMAND_LONG", { lose: true, where: isUnheard })
  vehicle.whenHearing("COMMAND_LONG", { delayMs: latencyMs })
  const loseTouch = (ms: number) => {
    tell("the vehicle no longer hears")
    deafUntilMs = clock.nowMs() + ms
  }
  while (planner.getSnapshot().stale) await clock.passAsync(100)
  return { vehicle, planner, loseTouch, latencyMs }
}
