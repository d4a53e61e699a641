// Commands against a vehicle that refuses, answers late, or loses what it hears.
import { beforeAll, expect, test } from "vitest"
import { linkVehicle, meetVehicle } from "../../../test/support/meetVehicle"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import type { ScriptedVehicle } from "../../../test/vehicle/ScriptedVehicle"
import { encodeFrame } from "../../../test/vehicle/wire"
import type { CommandParams } from "../../contracts/services"

const COMMAND = 42_000
const NOTHING: CommandParams = [0, 0, 0, 0, 0, 0, 0]
const GROUND = { system: 255, component: 190 }
const IN_PROGRESS = 5

/** Sends a command and tells how it ended, and after how many seconds. */
async function command(
  prepare: (vehicle: ScriptedVehicle) => void,
  options: { readonly requireFinalAck?: boolean; readonly rejectAckOnFailure?: boolean } = {},
): Promise<string> {
  const { clock, vehicle, runtime } = await meetVehicle({ parameters: { A: 1 } })
  prepare(vehicle)
  const startMs = clock.nowUnixMs()
  let end = "still waiting"
  const tell = (how: string) => {
    end = `${Math.round((clock.nowUnixMs() - startMs) / 1000)} s: ${how}`
  }
  runtime.sendCommand(COMMAND, NOTHING, { waitForAck: true, ...options }).then(
    ack => tell(`result ${ack?.result}`),
    (error: Error) => tell(error.message),
  )
  await clock.passAsync(10_000)
  return end
}

const later = (vehicle: ScriptedVehicle, ms: number, result: number) =>
  vehicle.later(() => vehicle.acknowledge(COMMAND, result, GROUND), ms)

test.each<[string, Parameters<typeof command>, string | RegExp]>([
  ["accepted", [vehicle => vehicle.onCommand(COMMAND, 0)], "0 s: result 0"],
  [
    "refused, with the reason that the vehicle gave",
    [
      vehicle =>
        vehicle.onCommand(COMMAND, () => {
          vehicle.text("Battery too low", 4)
          return 2
        }),
    ],
    /^1 s: Autopilot rejected COMMAND\(42000\) \(DENIED\)\. Reason from autopilot: Battery too low/,
  ],
  [
    "refused, with the reason that follows",
    [
      vehicle =>
        vehicle.onCommand(COMMAND, () => {
          vehicle.later(() => vehicle.text("Trim too large", 4), 900)
          return 4
        }),
    ],
    /\(FAILED\)\. Reason from autopilot: Trim too large/,
  ],
  [
    "refused, for a caller who judges the result himself",
    [vehicle => vehicle.onCommand(COMMAND, 2), { rejectAckOnFailure: false }],
    "0 s: result 2",
  ],
  [
    "lost",
    [vehicle => void vehicle.whenHearing("COMMAND_LONG", { lose: true })],
    /^3 s: Timed out waiting for COMMAND\(42000\) acknowledgment after 3000ms\. Recent COMMAND_ACKs received: /,
  ],
  [
    "answered too late",
    [
      vehicle =>
        vehicle.onCommand(COMMAND, () => {
          later(vehicle, 3500, 0)
          return undefined
        }),
    ],
    /^3 s: Timed out/,
  ],
  [
    "at work for a while, then done",
    [
      vehicle =>
        vehicle.onCommand(COMMAND, () => {
          later(vehicle, 2500, IN_PROGRESS)
          later(vehicle, 5000, 0)
          return IN_PROGRESS
        }),
    ],
    "5 s: result 0",
  ],
  ["at work, then silent", [vehicle => vehicle.onCommand(COMMAND, IN_PROGRESS)], "3 s: result 5"],
  [
    "at work, then silent, where the end matters",
    [vehicle => vehicle.onCommand(COMMAND, IN_PROGRESS), { requireFinalAck: true }],
    /^3 s: Timed out/,
  ],
  [
    "answered to another ground station",
    [
      vehicle =>
        vehicle.onCommand(COMMAND, () => {
          vehicle.acknowledge(COMMAND, 0, { system: 254, component: 190 })
          return undefined
        }),
    ],
    /^3 s: Timed out/,
  ],
  [
    "answered by somebody else, whom the error names",
    [
      vehicle =>
        vehicle.onCommand(COMMAND, () => {
          const sender = { system: 2, component: 1, sequence: 0 }
          vehicle.sayBytes(encodeFrame("COMMAND_ACK", { command: COMMAND, result: 0 }, sender))
          return undefined
        }),
    ],
    /COMMAND\(42000\) result=ACCEPTED from sys=2 comp=1 \(ignored: not the vehicle\) 3s ago/,
  ],
])("a command is %s", async (_name, story, expected) => {
  expect(await command(...story)).toMatch(expected)
})

test("one lost answer doesn't cost the next command its own, though the vehicle names nobody", async () => {
  const { clock, vehicle, runtime } = await meetVehicle({ parameters: { A: 1 } })
  vehicle.onCommand(COMMAND, 0)
  vehicle.whenSaying("COMMAND_ACK", {
    change: answer => ({ ...answer, target_system: 0, target_component: 0 }),
  })
  const send = (first: number) =>
    runtime.sendCommand(COMMAND, [first, 0, 0, 0, 0, 0, 0], { waitForAck: true }).then(
      () => "accepted",
      () => "unanswered",
    )
  const hearAgain = vehicle.whenHearing("COMMAND_LONG", { lose: true })
  const ends = [send(1)]
  await clock.passAsync(8000)
  hearAgain()
  for (const first of [2, 3]) {
    ends.push(send(first))
    await clock.passAsync(8000)
  }
  expect(await Promise.all(ends)).toEqual(["unanswered", "accepted", "accepted"])
})

test("of five commands of one number, each hears its own answer, however late, and a lost one hears none", async () => {
  const { clock, vehicle, runtime } = await meetVehicle({ parameters: { A: 1 } })
  vehicle.onCommand(COMMAND, ([first]) => first)
  vehicle.whenHearing("COMMAND_LONG", { lose: true, where: ({ params }) => (params as number[])[0] === 2 })
  vehicle.whenSaying("COMMAND_ACK", { delayMs: 2000 })
  // More than there are names to ask in. Nobody waits for the first.
  const ends = [0, 1, 2, 3, 4].map(first =>
    runtime
      .sendCommand(COMMAND, [first, 0, 0, 0, 0, 0, 0], { waitForAck: first > 0, rejectAckOnFailure: false })
      .then(
        answer => answer?.result,
        () => "unanswered",
      ),
  )
  await clock.passAsync(4000)
  expect(await Promise.all(ends)).toEqual([undefined, 1, "unanswered", 3, 4])
})

test("the stops of four motors are confirmed at once, though those before them were lost", async () => {
  const { clock, vehicle, runtime } = await meetVehicle({ parameters: { A: 1 } })
  vehicle.onCommand(COMMAND, 0)
  const hearAgain = vehicle.whenHearing("COMMAND_LONG", { lose: true })
  const options = { waitForAck: true, meaning: "stop", ackTimeoutMs: 400 }
  const stops = () =>
    Promise.allSettled(
      [1, 2, 3, 4].map(motor => runtime.sendCommand(COMMAND, [motor, 0, 0, 0, 0, 0, 0], options)),
    )
  const ends = [stops()]
  await clock.passAsync(400)
  hearAgain()
  ends.push(stops())
  await clock.passAsync(400)
  const statuses = (await Promise.all(ends)).map(end => end.map(({ status }) => status))
  expect(statuses).toEqual([Array(4).fill("rejected"), Array(4).fill("fulfilled")])
})

test("our own status lines are not quoted as the vehicle's reason", async () => {
  const { clock, runtime } = await meetVehicle({ parameters: { A: 1 } })
  await clock.passAsync(3000)
  runtime.appendStatusEntry("info", "Verified parameter A = 1.")
  const refusal = runtime.sendCommand(COMMAND, NOTHING, { waitForAck: true }).catch(String)
  await clock.passAsync(2000)
  expect(await refusal).toBe("Error: Autopilot rejected COMMAND(42000) (UNSUPPORTED).")
})

test("a link that ends fails the command with the link's own words", async () => {
  const { clock, vehicle, runtime } = await meetVehicle({ parameters: { A: 1 } })
  vehicle.silent = true
  const sent = runtime.sendCommand(COMMAND, NOTHING, { waitForAck: true })
  vehicle.hangUp()
  await expect(sent).rejects.toThrow("The vehicle hung up.")
  await clock.passAsync(10)
  expect(runtime.getCommandDiagnostics()).toEqual({ pendingAcknowledgements: 0 })
})

test("refused streams are counted in a warning", async () => {
  const { clock, vehicle, runtime } = await linkVehicle()
  const isRare = ([id = 0]: readonly number[]) => id === 310 || id === 100
  vehicle.onCommand(511, params => (isRare(params) ? 3 : 0))
  await clock.passAsync(1500)
  const warnings = runtime.getSnapshot().statusTexts.filter(({ text }) => text.includes("refused"))
  expect(warnings.map(({ text }) => text.slice(0, text.indexOf(".")))).toEqual([
    "The autopilot refused 2 live telemetry stream requests (UNSUPPORTED)",
    "The autopilot refused a live telemetry stream request (UNSUPPORTED)",
  ])
})

beforeAll(loadWorkbookFromDisk)

test("a pass-through counts only when the vehicle confirms it anew", async () => {
  const parameters = { SERIAL_PASS1: 0, SERIAL_PASS2: -1, SERIAL_PASSTIMO: 15 }
  const { clock, vehicle, runtime } = await meetVehicle({ parameters })
  vehicle.text("Passthru enabled")
  await clock.passAsync(100)
  const unconfirmed = runtime.enableSerialPassthrough(4).catch((error: Error) => error.message)
  await clock.passAsync(6000)
  expect(await unconfirmed).toMatch("waiting for STATUSTEXT containing")

  vehicle
    .nextHeard("PARAM_SET", ({ param_id }) => param_id === "SERIAL_PASS2")
    .then(() => vehicle.text("Passthru enabled"))
  const enabled = runtime.enableSerialPassthrough(5, { timeoutSeconds: 30 })
  await clock.passAsync(6000)
  await enabled
  expect(runtime.getSnapshot().statusTexts[0]?.text).toBe(
    "Serial pass-through enabled (Serial0 ↔ Serial5, 30s timeout).",
  )
  expect(vehicle.parameters.get("SERIAL_PASS2")?.value).toBe(5)
})
