/*
 * Checks when the user is asked about the propellers before something reaches the vehicle. Each
 * test meets a simulated vehicle and keeps a story, in which questions, outgoing messages and
 * failures land in the order in which they happen. Comparing the whole story therefore shows both
 * that a question came first and that nothing else was asked or sent.
 */
import { beforeAll, expect, test } from "vitest"
import { meetVehicle } from "../../../test/support/meetVehicle"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"

const PARAMETERS = { FS_THR_VALUE: 975, BATT_LOW_VOLT: 10.5, SERVO1_FUNCTION: 33, SERVO1_TRIM: 1500 }

beforeAll(loadWorkbookFromDisk)

/** Notes in one line what is asked ("?") and what reaches the vehicle. */
async function meet(answer: boolean) {
  const { runtime, clock, vehicle } = await meetVehicle({ parameters: PARAMETERS })
  const story: string[] = []
  runtime.propellers.askThrough(async () => {
    story.push("?")
    return answer
  })
  // Other commands are left out, as they would upset the exact comparisons.
  runtime.onSentMessage(({ message }) => {
    if (message.type === "PARAM_SET") story.push(message.paramId)
    if (message.type === "COMMAND_LONG")
      if ([245, 246, 42701].includes(message.command)) story.push("command")
  })
  // The action is started, then the clock moves, and only then is the action awaited: awaiting it
  // first could hang on a clock that stands still. A failure becomes a line of the story instead
  // of ending the test.
  const attempt = async (action: () => Promise<unknown>) => {
    const done = action().catch((failure: Error) => story.push(failure.message))
    await clock.passAsync(500)
    await done
  }
  return { runtime, clock, vehicle, story, attempt }
}

/**
 * The message with which a refused action fails; attempt() puts it into the story.
 */
const NO = "已取消。请先拆下全部桨叶，再重试。"

test("one yes holds until the screen is left or the vehicle restarts, and harmless writes need none", async () => {
  const { runtime, vehicle, clock, story, attempt } = await meet(true)
  await attempt(() => runtime.setParameter("BATT_LOW_VOLT", 10.6))
  await attempt(() => runtime.setParameter("FS_THR_VALUE", 970))
  await attempt(() => runtime.setParameter("SERVO1_TRIM", 1510))
  // splice(0) also empties the story, so the next comparison starts afresh.
  expect(story.splice(0)).toEqual(["BATT_LOW_VOLT", "?", "FS_THR_VALUE", "SERVO1_TRIM"])
  runtime.propellers.forget()
  await attempt(() => runtime.setParameter("FS_THR_VALUE", 975))
  expect(story.splice(0)).toEqual(["?", "FS_THR_VALUE"])
  // The yes to the write of 975 would still hold here; the restart is what ends it.
  vehicle.reboot(500)
  await clock.passAsync(10_000)
  await attempt(() => runtime.setParameter("FS_THR_VALUE", 980))
  expect(story).toEqual(["?", "FS_THR_VALUE"])
})

test.each([
  ["a write", "setParameter"],
  ["a restart", "reboot"],
  ["a restart of its scripts", "restartScripting"],
  ["a factory reset", "resetParametersToDefaults"],
  ["the bootloader", "rebootToBootloader"],
  ["DFU", "rebootToDfu"],
] as const)("a no to %s sends nothing", async (_name, action) => {
  const { runtime, story, attempt } = await meet(false)
  await attempt(() => (action === "setParameter" ? runtime[action]("FS_THR_VALUE", 970) : runtime[action]()))
  // The refusal follows the question directly, so nothing noted went out between them.
  expect(story).toEqual(["?", NO])
})

test("a run asks for all its values before the first, and a release never asks", async () => {
  const { runtime, story, attempt } = await meet(true)
  const together = ["BATT_LOW_VOLT", "FS_THR_VALUE"]
  // BATT_LOW_VOLT needs no question on its own. It gets one here because FS_THR_VALUE is in the
  // same run.
  await attempt(() => runtime.setParameter("BATT_LOW_VOLT", 10.6, { together }))
  runtime.propellers.forget()
  // The yes was forgotten in the middle of the run, yet its second value doesn't ask again.
  await attempt(() => runtime.setParameter("FS_THR_VALUE", 970, { together }))
  expect(story.splice(0)).toEqual(["?", ...together])
  await attempt(() => runtime.setParameter("FS_THR_VALUE", 975, { isRelease: true }))
  expect(story).toEqual(["FS_THR_VALUE"])
})

test("a question that opens anyway asks about the propellers too", async () => {
  const { runtime, story, attempt } = await meet(true)
  const asked: string[] = []
  // push() returns the new length, so this notes the question and always answers yes.
  const ask = async (question: string) => asked.push(question) > 0
  runtime.setParameterRangeConfirmation(async (_risk, propellers) => ask(propellers))
  await attempt(() => runtime.setParameter("SERVO1_TRIM", 3000))
  runtime.propellers.forget()
  // A no must not count as an answer for later: the next question still has to mention the
  // propellers.
  await runtime.propellers.askAlong("restart", "", async () => false)
  await runtime.propellers.askAlong("restart", "重启飞控？", ask)
  await attempt(() => runtime.reboot())
  // There is no "?" because the yes to each wider question covered the propellers, for the restart
  // too.
  expect(story).toEqual(["SERVO1_TRIM", "command"])
  expect(asked).toEqual([expect.stringContaining("桨叶"), expect.stringMatching(/^重启飞控？\n\n.*桨叶/)])
})
