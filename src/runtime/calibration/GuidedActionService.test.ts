import { beforeEach, describe, expect, test } from "vitest"
import { FakeScheduler, settle } from "../../../test/support/FakeScheduler"
import { COPTER } from "../../../test/support/ParameterBench"
import type { MavlinkMessage, MessageOf } from "../../contracts/messages"
import { CommandUnanswered } from "../commands/CommandRefusal"
import { GuidedActionService } from "./GuidedActionService"

const SUCCESS = 16777215
const FAILED = 16777216

// The service with a vehicle of which the test is the mind. A command waits until the test answers it.
let clock: FakeScheduler
let service: GuidedActionService
let connected: boolean
let compassId: number
let answer: (error?: Error) => Promise<void>
let sent: string[]
let notices: string[]

beforeEach(() => {
  clock = new FakeScheduler()
  connected = true
  compassId = 97539
  sent = []
  notices = []
  service = new GuidedActionService({
    scheduler: clock,
    session: { send: async (message: MavlinkMessage) => void sent.push(message.type) },
    getVehicle: () => COPTER,
    getParameters: () =>
      new Map([
        ["COMPASS_USE", { value: 1 }],
        ["COMPASS_DEV_ID", { value: compassId }],
      ]),
    getParameterSyncStatus: () => "complete",
    isConnected: () => connected,
    sendCommand: (command, params, options) =>
      new Promise((resolve, reject) => {
        sent.push(`${command} ${params.join(" ")}`)
        if (!options?.waitForAck) return resolve(undefined)
        answer = async error => {
          if (error) reject(error)
          else resolve(undefined)
          await settle()
        }
      }),
    appendStatusEntry: (_level, text) => void notices.push(text),
    emit: () => undefined,
  })
})

const posture = (position: number, componentId = 1) =>
  service.handleCommandLong(
    {
      type: "COMMAND_LONG",
      command: 42429,
      params: [position],
      confirmation: 0,
      targetSystem: 255,
      targetComponent: 190,
    },
    1,
    componentId,
  )

const progress = (completionPct: number) =>
  service.handleMagCalProgress({ completionPct } as MessageOf<"MAG_CAL_PROGRESS">)

const report = (id: number, calMask: number, calStatus: number, autosaved = 1) =>
  service.handleMagCalReport({ compassId: id, calMask, calStatus, autosaved } as MessageOf<"MAG_CAL_REPORT">)

/** Starts an action and lets the vehicle accept it. */
async function start(actionId: Parameters<typeof service.runCalibrationAction>[0]): Promise<void> {
  const running = service.runCalibrationAction(actionId)
  await answer()
  await running
}

const state = (actionId: Parameters<typeof service.getAction>[0]) => {
  const { status, summary } = service.getAction(actionId)
  return `${status}: ${summary}`
}

describe("accelerometer", () => {
  const ACCEL = "calibrate-accelerometer"

  test("follows the vehicle through six postures, each confirmed once, to its word of success", async () => {
    service.useManualFirmwareSteps()
    await start(ACCEL)
    for (let position = 1; position <= 6; position++) {
      posture(position)
      expect(service.getAction(ACCEL).ctaLabel).toBeDefined()
      await service.runCalibrationAction(ACCEL)
      posture(position) // crossed our answer on its way
      expect(state(ACCEL)).toContain("Hold still")
      clock.pass(1500)
    }
    clock.pass(60_000)
    expect(state(ACCEL)).toContain("running")
    posture(SUCCESS)
    expect(state(ACCEL)).toBe("succeeded: Accelerometer calibration complete.")
    expect(sent.filter(what => what === "COMMAND_ACK")).toHaveLength(6)
    expect(clock.waiting).toBe(0)
  })

  test("asks again when the vehicle didn't hear the confirmation", async () => {
    service.useManualFirmwareSteps()
    await start(ACCEL)
    posture(2)
    await service.runCalibrationAction(ACCEL)
    clock.pass(1000)
    posture(2)
    expect(service.getAction(ACCEL).ctaLabel).toBe("Confirm Left Side Position")
  })

  test("names the posture again after a line that sounds like another one", async () => {
    await start(ACCEL)
    posture(2)
    service.processStatusText("EKF3 lane fallback")
    expect(state(ACCEL)).toContain("on its back")
    posture(2)
    expect(state(ACCEL)).toContain("on its left side")
  })

  test("takes no word on a posture from another component", async () => {
    await start(ACCEL)
    posture(3, 100)
    expect(state(ACCEL)).toContain("Preparing")
  })

  // The vehicle goes on repeating how its last calibration ended.
  test("does not take the end of the last calibration for that of the new one", async () => {
    const running = service.runCalibrationAction(ACCEL)
    posture(SUCCESS)
    posture(FAILED)
    expect(state(ACCEL)).toContain("requested")
    await answer(new Error("Autopilot rejected PREFLIGHT_CALIBRATION (DENIED)."))
    await expect(running).rejects.toThrow("DENIED")
    posture(SUCCESS)
    expect(state(ACCEL)).toBe("failed: Autopilot rejected PREFLIGHT_CALIBRATION (DENIED).")
    await start(ACCEL)
    posture(1)
    posture(SUCCESS)
    expect(state(ACCEL)).toContain("running")
  })

  test("goes on by itself when the vehicle sends no requests, but never calls silence a success", async () => {
    await start(ACCEL)
    clock.pass(6000)
    expect(state(ACCEL)).toContain("level and keep it still")
    for (let step = 0; step < 6; step++) {
      await service.runCalibrationAction(ACCEL)
      clock.pass(1500)
    }
    expect(state(ACCEL)).toContain("Finalizing")
    clock.pass(89_000)
    expect(service.hasActiveAction()).toBe(true)
    clock.pass(1000)
    expect(state(ACCEL)).toContain("failed: No accelerometer calibration messages arrived for 90 seconds")
    expect(service.hasActiveAction()).toBe(false)
  })

  test("confirms a side posture that is held still, once, also while the vehicle repeats its request", async () => {
    await start(ACCEL)
    posture(2)
    const hold = (rollDeg: number, ms: number) => {
      for (let passed = 0; passed < ms; passed += 100) {
        clock.pass(100)
        if (passed % 1000 === 0) posture(2)
        service.handleAttitudeSample(rollDeg, 4)
      }
    }
    hold(-60, 3000)
    hold(-80, 1000)
    expect(sent).not.toContain("COMMAND_ACK")
    hold(-80, 300)
    await settle()
    hold(-80, 900)
    await settle()
    expect(sent.filter(what => what === "COMMAND_ACK")).toHaveLength(1)
  })
})

describe("compass", () => {
  const COMPASS = "calibrate-compass"

  test.each<[string, () => void, string, string[]]>([
    [
      "one compass, saved by the vehicle",
      () => report(0, 1, 4),
      "succeeded: Compass calibration complete (compass).",
      [],
    ],
    [
      "two compasses, one not saved",
      () => {
        report(0, 3, 4)
        expect(state(COMPASS)).toContain("compass 1: success; waiting for 1 more compass.")
        report(1, 3, 4, 0)
      },
      "succeeded: Compass calibration complete (all 2 compasses).",
      ["42425 0 0 0 0 0 0 0"],
    ],
    [
      "a compass that sits wrong",
      () => report(0, 1, 6),
      "failed: Compass calibration failed — compass 1: bad orientation. Check COMPASS/AHRS_ORIENTATION.",
      [],
    ],
    [
      "two compasses, of which one fails",
      () => {
        report(0, 3, 4)
        report(1, 3, 5)
      },
      "failed: Compass calibration failed — compass 2: failed",
      [],
    ],
    [
      "nothing at all",
      () => clock.pass(5000),
      "failed: No compass calibration guidance arrived",
      ["42426 0 0 0 0 0 0 0"],
    ],
    [
      "nothing after some progress",
      () => {
        progress(41.6)
        expect(state(COMPASS)).toContain("42%")
        clock.pass(90_000)
      },
      "failed: No compass calibration messages arrived for 90 seconds",
      ["42426 0 0 0 0 0 0 0"],
    ],
  ])("hears of %s", async (_name, tell, expected, commands) => {
    await start(COMPASS)
    tell()
    expect(state(COMPASS)).toContain(expected)
    expect(sent).toEqual(["42424 0 1 1 0 0 0 0", ...commands])
  })

  test("says a cancel until the vehicle has heard it, but never into the next calibration", async () => {
    const cancels = () => sent.filter(command => command.startsWith("42426")).length
    const unheard = () => answer(new Error("No answer."))
    await start(COMPASS)
    service.cancelAction(COMPASS)
    await unheard()
    await unheard()
    service.processStatusText("PreArm: Compass calibration running")
    await answer()
    expect(cancels()).toBe(3)
    expect(service.hasActiveAction()).toBe(false)

    await start(COMPASS)
    service.cancelAction(COMPASS)
    const unheardCancel = answer
    await start(COMPASS)
    await unheardCancel(new Error("No answer."))

    const abandoned = service.runCalibrationAction(COMPASS).catch(() => {})
    const unheardStart = answer
    await start(COMPASS)
    await unheardStart(new CommandUnanswered("No answer."))
    await abandoned
    expect(cancels()).toBe(4)

    service.cancelAction(COMPASS)
    await answer()
    const unanswered = service.runCalibrationAction(COMPASS).catch(() => {})
    await answer(new CommandUnanswered("No answer."))
    await unanswered
    expect(cancels()).toBe(6)
  })

  test("has begun when progress comes and only the answer was lost", async () => {
    const running = service.runCalibrationAction(COMPASS)
    progress(10)
    await answer(new CommandUnanswered("No answer."))
    await running
    report(0, 1, 4)
    expect(state(COMPASS)).toBe("succeeded: Compass calibration complete (compass).")
  })

  test("explains a compass that is switched on but was never found", async () => {
    compassId = 0
    await service.runCalibrationAction(COMPASS)
    expect(state(COMPASS)).toContain("failed: A compass is enabled")
    expect(sent).toEqual([])
  })

  test("lets go of a calibration that another ground station began and that falls silent", () => {
    service.processStatusText("Compass calibration started")
    expect(service.hasActiveAction()).toBe(true)
    clock.pass(90_000)
    expect(service.hasActiveAction()).toBe(false)
  })
})

describe("all actions", () => {
  test("level calibration and reboot", async () => {
    await start("calibrate-level")
    expect(state("calibrate-level")).toBe("succeeded: Board level calibration complete.")
    await service.runCalibrationAction("reboot-autopilot")
    expect(service.hasActiveAction()).toBe(true)
    connected = false
    service.reset()
    expect(state("reboot-autopilot")).toContain("idle")
  })

  test("a level calibration that the vehicle calls done stays done when its answer is lost", async () => {
    const running = service.runCalibrationAction("calibrate-level")
    service.processStatusText("Trim OK: roll=0.01 pitch=0.02 yaw=0.00")
    await answer(new Error("No answer."))
    await running
    expect(state("calibrate-level")).toBe("succeeded: Board level calibration complete.")
  })

  test("a late answer doesn't bring back what was cancelled", async () => {
    const running = service.runCalibrationAction("calibrate-level")
    service.cancelAction("calibrate-level")
    await answer()
    await running
    expect(state("calibrate-level")).toContain("idle")
  })
})
