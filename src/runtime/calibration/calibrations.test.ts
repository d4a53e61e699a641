// The calibrations as a user meets them, over a link to a vehicle that does not always play along. Whatever
// happens, the screens are told what it was, and parameters can be written again.
import { beforeAll, expect, test } from "vitest"
import { type Meeting, meetVehicle } from "../../../test/support/meetVehicle"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import type { GuidedActionId } from "../../contracts/guidedActions"

beforeAll(loadWorkbookFromDisk)

const ACCEL = "calibrate-accelerometer"
const LEVEL = "calibrate-level"
const COMPASS = "calibrate-compass"
const ACCEPTED = 0
const DENIED = 2
/**
 * Level calibration asks for a final acknowledgement, so this result alone must not complete it;
 * the action fails when the wait runs out.
 */
const IN_PROGRESS = 5
const PREFLIGHT_CALIBRATION = 241
const START_MAG_CAL = 42424
const CANCEL_MAG_CAL = 42426

/**
 * RC1_MIN begins at 1100, so the 1090 that canWrite sends is a real change.
 */
const meet = () => meetVehicle({ parameters: { RC1_MIN: 1100, COMPASS_USE: 1, COMPASS_DEV_ID: 97539 } })

const told = ({ runtime }: Meeting, actionId: GuidedActionId) => {
  const { status, summary } = runtime.getSnapshot().guidedActions[actionId]
  return `${status}: ${summary}`
}

/**
 * Serves for the first step and for confirming a posture, since both go through the same call. The
 * promise is not awaited because it may settle only after the clock has moved further than the 100
 * ms given here.
 */
async function start({ clock, runtime }: Meeting, actionId: GuidedActionId): Promise<void> {
  // Who starts an action that fails is told so, too. Here it counts what the snapshot says.
  runtime.runGuidedAction(actionId).catch(() => undefined)
  await clock.passAsync(100)
}

/** Confirms each posture until the vehicle waits for this one. */
async function reachPosture(meeting: Meeting, posture: string): Promise<void> {
  // The text is checked before each step, so the posture looked for is left unconfirmed. The limit
  // of six keeps a vehicle that never gets there from looping forever.
  for (let step = 0; step < 6 && !told(meeting, ACCEL).includes(posture); step++) {
    await start(meeting, ACCEL)
    await meeting.clock.passAsync(1000)
  }
}

/**
 * A write that is still blocked rejects, so the test then fails with that error instead of getting
 * false.
 */
async function canWrite({ clock, runtime }: Meeting): Promise<boolean> {
  const writing = runtime.setParameter("RC1_MIN", 1090)
  await clock.passAsync(100)
  return (await writing).confirmedValue === 1090
}

test.each([true, false])("six postures to the end, confirmed by the user alone: %s", async manual => {
  const meeting = await meet()
  // Has to come before the start, because the switch throws while an action is active.
  if (manual) meeting.runtime.useManualCalibrationSteps()
  const shown = new Set<string>()
  // A state without a label is entered as an empty string. The set drops repeats, so its size
  // counts distinct labels, not updates.
  meeting.runtime.subscribe(({ guidedActions }) => shown.add(guidedActions[ACCEL].ctaLabel ?? ""))
  await start(meeting, ACCEL)
  await expect(meeting.runtime.setParameter("RC1_MIN", 1090)).rejects.toThrow("blocked")
  // The start above only opens the dialogue; these six calls confirm one posture each.
  for (let posture = 1; posture <= 6; posture++) await start(meeting, ACCEL)
  expect(told(meeting, ACCEL)).toBe("succeeded: Accelerometer calibration complete.")
  expect(shown.size).toBe(7)
  expect(await canWrite(meeting)).toBe(true)
})

type Mishap = (meeting: Meeting) => void | Promise<void>
/**
 * Builds a step that fixes the vehicle's result for one command. With the result left out the
 * handler returns undefined, which the rows named "doesn't answer" use to bring about a timeout.
 */
const answers =
  (command: number, result?: number): Mishap =>
  ({ vehicle }) =>
    vehicle.onCommand(command, () => result)

// The first step of a row prepares the vehicle before the action starts, the second disturbs it
// 100 ms after the start. Whatever the row does, the action must end as failed with the expected
// words, and must no longer block parameter writes.
test.each<[string, GuidedActionId, before: Mishap, after: Mishap, expected: string]>([
  ["refuses to start", ACCEL, answers(PREFLIGHT_CALIBRATION, DENIED), () => {}, "DENIED"],
  ["doesn't answer", ACCEL, answers(PREFLIGHT_CALIBRATION), () => {}, "Timed out"],
  [
    "never asks for a posture",
    ACCEL,
    answers(PREFLIGHT_CALIBRATION, ACCEPTED),
    () => {},
    "No accelerometer calibration messages",
  ],
  [
    "falls silent before the third posture",
    ACCEL,
    () => {},
    async meeting => {
      await reachPosture(meeting, "right side")
      // Set only once the posture is reached, since the earlier confirmations had to get through.
      // The next one is lost, and only the silence limit can end the action.
      meeting.vehicle.whenHearing("COMMAND_ACK", { lose: true })
      await start(meeting, ACCEL)
    },
    "No accelerometer calibration messages",
  ],
  [
    "gives up",
    ACCEL,
    () => {},
    ({ vehicle }) => vehicle.say("COMMAND_LONG", { command: 42429, params: [16777216, 0, 0, 0, 0, 0, 0] }),
    "Accelerometer calibration failed.",
  ],
  ["refuses to start", LEVEL, answers(PREFLIGHT_CALIBRATION, DENIED), () => {}, "DENIED"],
  ["doesn't answer", LEVEL, answers(PREFLIGHT_CALIBRATION), () => {}, "Timed out"],
  [
    "begins and never ends",
    LEVEL,
    answers(PREFLIGHT_CALIBRATION, IN_PROGRESS),
    () => {},
    "PREFLIGHT_CALIBRATION",
  ],
  ["refuses to start", COMPASS, answers(START_MAG_CAL, DENIED), () => {}, "DENIED"],
  ["doesn't answer", COMPASS, answers(START_MAG_CAL), () => {}, "Timed out"],
  [
    "says nothing about its progress",
    COMPASS,
    answers(START_MAG_CAL, ACCEPTED),
    () => {},
    "No compass calibration guidance",
  ],
  [
    "stops half-way",
    COMPASS,
    ({ vehicle }) =>
      void vehicle.whenSaying("MAG_CAL_PROGRESS", {
        lose: true,
        // Progress up to and including 50 percent still arrives, so guidance has begun and it is
        // the later silence that ends the action. The report is lost too, or it could finish the
        // calibration.
        where: said => Number(said.completion_pct) > 50,
      }),
    ({ vehicle }) => void vehicle.whenSaying("MAG_CAL_REPORT", { lose: true }),
    "No compass calibration messages arrived for 90 seconds",
  ],
])("a vehicle that %s: %s", async (_name, actionId, before, after, expected) => {
  const meeting = await meet()
  await before(meeting)
  await start(meeting, actionId)
  await after(meeting)
  // 110 seconds outlast the default silence limit of 90 seconds as well as the shorter command
  // timeouts.
  await meeting.clock.passAsync(110_000, 1000)
  expect(told(meeting, actionId)).toContain("failed: ")
  expect(told(meeting, actionId)).toContain(expected)
  expect(await canWrite(meeting)).toBe(true)
})

// The third entry sets up the vehicle before the start, so that the link breaks in the phase that
// the row names.
test.each<[string, GuidedActionId, reach: Mishap]>([
  ["before the answer", ACCEL, answers(PREFLIGHT_CALIBRATION)],
  ["while a posture waits", ACCEL, () => {}],
  [
    "while a posture is recorded",
    ACCEL,
    ({ vehicle }) => void vehicle.whenHearing("COMMAND_ACK", { lose: true }),
  ],
  ["before the answer", LEVEL, answers(PREFLIGHT_CALIBRATION)],
  ["before the answer", COMPASS, answers(START_MAG_CAL)],
  ["in the middle", COMPASS, () => {}],
])("a link that is lost %s: %s", async (phase, actionId, reach) => {
  const meeting = await meet()
  await reach(meeting)
  await start(meeting, actionId)
  // Only this phase needs a second call: it confirms the waiting posture, and as the confirmation
  // is lost the action stays there.
  if (phase.includes("recorded")) await start(meeting, actionId)
  meeting.vehicle.hangUp()
  await meeting.clock.passAsync(1000)
  // The failure has to remain visible while there is no link; only the new connection below
  // returns the action to idle.
  expect(told(meeting, actionId)).toContain("failed: Disconnected during")
  expect(meeting.runtime.getSnapshot().statusTexts[0]?.text).toContain("Disconnected during")
  await meeting.runtime.connect()
  // Awaited only after the clock has moved, because the exchange needs time to pass.
  const ready = meeting.runtime.requestParameterList({ strategy: "parameter-protocol" })
  await meeting.clock.passAsync(3000)
  await ready
  expect(told(meeting, actionId)).toContain("idle: ")
  expect(await canWrite(meeting)).toBe(true)
})

// Here the link is still up when the user leaves, so the reset can send a cancel, unlike after a
// lost link.
test("a disconnect ends the compass calibration on the vehicle, whatever its system id", async () => {
  const parameters = { COMPASS_USE: 1, COMPASS_DEV_ID: 97539 }
  const meeting = await meetVehicle({ system: 7, parameters })
  await start(meeting, COMPASS)
  await meeting.runtime.disconnect()
  // The cancel must be the last command heard, and must carry the vehicle's own system id 7
  // instead of a fixed one.
  expect(meeting.vehicle.heard("COMMAND_LONG").at(-1)).toMatchObject({
    command: CANCEL_MAG_CAL,
    target_system: 7,
  })
})
