/*
 * Runs the reading controller against a scripted vehicle while the test moves the clock by hand.
 * `linkVehicle` makes the connection, `loseTable` silences both ways the table could arrive, and
 * the outcome is read from the published snapshot after `read` has settled.
 */
import { expect, test } from "vitest"
import { linkVehicle, type Meeting } from "../../../test/support/meetVehicle"
import { ParameterReadingController } from "./ParameterReadingController"

const lose = { lose: true } as const

function loseTable({ vehicle }: Meeting): void {
  vehicle.whenSaying("PARAM_VALUE", lose)
  vehicle.whenSaying("FILE_TRANSFER_PROTOCOL", lose)
}

const STALLED = "Timed out waiting for parameter sync: no progress for 20000ms."

// What the status bar shows half a minute after the connect.
test.each<[string, (meeting: Meeting) => void, (reading: ParameterReadingController) => void, object]>([
  ["a complete table", () => {}, () => {}, { parameterCount: 2, defaultCount: 2 }],
  ["why a silent vehicle was given up", loseTable, () => {}, { parameterCount: 0, error: STALLED }],
  ["nothing after the user has cancelled", loseTable, reading => reading.cancel(), { parameterCount: 0 }],
])("shows %s", async (_name, arrange, act, expected) => {
  const meeting = await linkVehicle({ parameters: { RC1_MIN: 1100, RC1_MAX: 1900 } })
  const { clock, runtime } = meeting
  arrange(meeting)
  const reading = new ParameterReadingController()
  reading.attach(runtime)
  const read = reading.read()
  // Long enough for the download to be under way, so that `act` meets a running reading.
  await clock.passAsync(1500)
  act(reading)
  // Well past the 20 seconds without progress after which a reading is given up.
  await clock.passAsync(50_000)
  await read
  // With the two big records taken out, `toEqual` also fails on an `error` that nobody expected.
  const { stats, pack, ...shown } = reading.getSnapshot()
  expect(shown).toEqual({ connected: true, busy: false, defaultCount: 0, ...expected })
  expect(stats?.status).toBe(pack?.phase === "cancelled" ? "idle" : "complete")
})

test("a lost link ends the reading and leaves no error behind", async () => {
  const meeting = await linkVehicle({ parameters: { RC1_MIN: 1100 } })
  loseTable(meeting)
  const reading = new ParameterReadingController()
  reading.attach(meeting.runtime)
  const read = reading.read()
  await meeting.clock.passAsync(1500)
  meeting.vehicle.hangUp()
  // Settles without throwing although the link is gone.
  await read
  await meeting.clock.passAsync(500)
  expect(reading.getSnapshot()).toMatchObject({ connected: false, busy: false })
  expect(reading.getSnapshot()).not.toHaveProperty("error")
})
