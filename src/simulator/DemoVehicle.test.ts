/*
 * Talks to a demo vehicle as a ground station would, in encoded frames, and lets its time pass on
 * a fake clock. Requests go through say or command, which return the decoded answers; what the
 * vehicle sends unasked is gathered in heard once connect is called. Several tests empty heard
 * halfway, so that they count only what follows. The vehicle remembers parameters, missions and
 * calibration, so each test gets a new one.
 */
import { beforeEach, describe, expect, test } from "vitest"
import { FakeScheduler } from "../../test/support/FakeScheduler"
import type { MavlinkMessage } from "../contracts/messages"
import { MavlinkCodec } from "../protocol/MavlinkCodec"
import { MAVLINK_MESSAGE_IDS as IDS } from "../protocol/messageCatalogue"
import type { DemoVehicle } from "./DemoVehicle"
import { createDemoCopter } from "./demoVehicles"

/**
 * The same address twice, because mission messages spell their target fields differently from the
 * others.
 */
const TO_VEHICLE = { targetSystem: 1, targetComponent: 1 }
const PLAN = { target_system: 1, target_component: 1 }

let clock: FakeScheduler
let copter: DemoVehicle
/** Everything that the vehicle sends by itself, in short words. */
let heard: MavlinkMessage[]

beforeEach(() => {
  clock = new FakeScheduler()
  // The tests below count on these periods: something befalls the vehicle every 7 s, so a test
  // that lets less time pass sees no such event.
  copter = createDemoCopter({ scheduler: clock, dynamicCadenceMs: 7000, guidedMotionCadenceMs: 250 })
  heard = []
})

/**
 * A new codec for each frame, so that no state carries over from one to the next.
 */
const decode = (frame: Uint8Array) => new MavlinkCodec().push(frame)[0]
const encode = (message: MavlinkMessage) =>
  new MavlinkCodec().encode({ header: { systemId: 255, componentId: 190, sequence: 7 }, message })

/**
 * A frame that can't be decoded is left out, so it shows as a missing answer.
 */
function say(message: MavlinkMessage): MavlinkMessage[] {
  return copter.respondToOutbound(encode(message)).flatMap(frame => decode(frame)?.message ?? [])
}

const command = (number: number, ...params: number[]) =>
  say({ type: "COMMAND_LONG", ...TO_VEHICLE, command: number, confirmation: 0, params })

/**
 * Gives back the function that stops the vehicle. Tests that ignore it leave their timers on a
 * clock that the next test replaces.
 */
const connect = () =>
  copter.attachDynamicEmitter(frame => {
    const message = decode(frame)?.message
    if (message) heard.push(message)
  })

/** Status texts as they are, in pieces when they are long; answers with their result; the rest by name. */
const brief = (message: MavlinkMessage): string => {
  if (message.type === "STATUSTEXT") return message.text
  if (message.type === "COMMAND_ACK") return `ack ${message.result}`
  return message.type === "COMMAND_LONG" ? `posture ${message.params[0]}` : message.type
}

const count = (type: MavlinkMessage["type"]) => heard.filter(message => message.type === type).length

describe("parameters", () => {
  test("are listed in order, with fixed sequence numbers", () => {
    const frames = copter.respondToOutbound(encode({ type: "PARAM_REQUEST_LIST", ...TO_VEHICLE }))
    // One frame for each parameter. The sequence number is the index plus 10, so the first has 10.
    expect(frames).toHaveLength(1248)
    expect(decode(frames[0] ?? new Uint8Array())).toMatchObject({
      header: { systemId: 1, componentId: 1, sequence: 10 },
      message: { paramId: "FRAME_CLASS", paramIndex: 0, paramCount: 1248, paramType: 9 },
    })
    // Byte 4 of a MAVLink 2 frame is its sequence number. Index 246 gives 246 + 10 = 256, which is
    // 0 in one byte.
    expect(frames[246]?.[4]).toBe(0)
  })

  test("take new values and new names, for this vehicle alone", () => {
    const set = (paramId: string, paramValue: number) =>
      say({ type: "PARAM_SET", ...TO_VEHICLE, paramId, paramValue, paramType: 9 })
    // A name that wasn't there is added at the end: 1248 parameters become 1249, and the new index
    // is 1248.
    expect(set("XYZ", 3)[0]).toMatchObject({ paramValue: 3, paramCount: 1249, paramIndex: 1248 })
    expect(set("SERIAL_PASS2", 0).map(brief).at(-1)).toBe("Passthru enabled")
    // A second vehicle has neither the new name nor the one taken away: 1248 - 1 = 1247. Had XYZ
    // leaked into the shared set, there would be 1248.
    copter = createDemoCopter({ parameterOverrides: new Map([["RNGFND1_TYPE", null]]) })
    expect(say({ type: "PARAM_REQUEST_LIST", ...TO_VEHICLE })).toHaveLength(1247)
  })
})

// Each row holds a name, the number of the command, its parameters and the answers in short. A
// status text carries at most 50 characters, so the longer motor test answer breaks after "at 12".
// In the CompassMot row the fifth parameter, which alone starts the accelerometers, is set too,
// and the sixth wins. The last row expects silence: not even an acknowledgement.
test.each<[string, number, number[], string[]]>([
  [
    "a motor test by board order",
    209,
    [3, 0, 12.25, 2, 1, 2],
    ["ack 0", "Motor test accepted for M3 at 12.3% for 2s."],
  ],
  [
    "a motor test in sequence",
    209,
    [3, 0, 12.25, 2, 4, 2],
    ["ack 0", "Motor test accepted for 4 motors in sequence at 12", ".3% for 2s each."],
  ],
  [
    "CompassMot before the accelerometers",
    241,
    [0, 0, 0, 0, 1, 1],
    ["ack 0", "CompassMot calibration started.", "CompassMot: raise throttle to 50-75%."],
  ],
  ["the begin of a radio calibration", 241, [0, 0, 0, 1], ["ack 3"]],
  ["its end", 241, [0], ["ack 3"]],
  ["an order that scripting doesn't know", 42701, [0], ["ack 2", "Scripting stopped"]],
  ["a request for its version", 512, [IDS.AUTOPILOT_VERSION], ["ack 0", "AUTOPILOT_VERSION"]],
  ["a request for a message that it has", 512, [IDS.HOME_POSITION], ["ack 0", "HOME_POSITION"]],
  ["a request for one that it hasn't", 512, [IDS.OPTICAL_FLOW], ["ack 4"]],
  ["a command that it doesn't know", 400, [1], []],
])("answers %s", (_name, number, params, answers) => {
  expect(command(number, ...params).map(brief)).toEqual(answers)
})

test("passes over bytes that are not exactly one frame", () => {
  const request = encode({ type: "PARAM_REQUEST_LIST", ...TO_VEHICLE })
  // Two whole frames in one call are refused as well: neither is answered.
  expect(copter.respondToOutbound(Uint8Array.of(...request, ...request))).toEqual([])
  expect(copter.respondToOutbound(request.subarray(3))).toEqual([])
})

test("repeats its request for a posture until it is confirmed, six times, and is then done", () => {
  const confirm = () =>
    say({ type: "COMMAND_ACK", ...TO_VEHICLE, command: 0, result: 1, progress: 0, resultParam2: 0 }).map(
      brief,
    )
  const stop = connect()
  expect(command(241, 0, 0, 0, 0, 1).map(brief).at(-1)).toBe("posture 1")
  // The open request goes out with each heartbeat, so 3 s bring it three times.
  clock.pass(3000)
  expect(heard.map(brief).filter(text => text === "posture 1")).toHaveLength(3)
  // Five confirmations lead from posture 2 to 6, and the sixth ends the calibration.
  for (const posture of [2, 3, 4, 5, 6]) expect(confirm().at(-1)).toBe(`posture ${posture}`)
  expect(confirm()).toEqual(["Accelerometer calibration complete."])
  heard = []
  // No telemetry was asked for, and only 6 s have passed in all, less than the 7 s of the first
  // event. So heartbeats alone remain.
  clock.pass(3000)
  expect(heard.map(brief)).toEqual(["HEARTBEAT", "HEARTBEAT", "HEARTBEAT"])
  expect(confirm()).toEqual([])
  stop()
  // A timer left behind would go on sending into a closed link.
  expect(clock.waiting).toBe(0)
})

describe("telemetry", () => {
  // The interval is in microseconds: 100,000 are 100 ms.
  const ask = (messageId: number, intervalUs = 100_000) => command(511, messageId, intervalUs)

  test("keeps coming as long as it is wanted, the motion sensors ten times a second", () => {
    connect()
    for (const id of [IDS.ATTITUDE, IDS.SCALED_IMU, IDS.SYS_STATUS, IDS.GPS_RAW_INT, IDS.RC_CHANNELS]) ask(id)
    // At one report each 100 ms, 2 s give 20. The other three come on slower timers of different
    // periods, so they have only a lower bound.
    clock.pass(2000)
    expect(count("HEARTBEAT")).toBe(2)
    expect([count("ATTITUDE"), count("SCALED_IMU")]).toEqual([20, 20])
    for (const type of ["SYS_STATUS", "GPS_RAW_INT", "RC_CHANNELS"] as const)
      expect(count(type)).toBeGreaterThanOrEqual(2)
    // An interval of -1 ends the reports of that message.
    ask(IDS.ATTITUDE, -1)
    heard = []
    clock.pass(1000)
    expect(count("ATTITUDE")).toBe(0)
  })

  test("begins with a level vehicle, then tilts it, and the sensors agree", () => {
    // The first answer is the acknowledgement; the second is a reading that comes at once, before
    // connect.
    expect(ask(IDS.SCALED_IMU)[1]).toMatchObject({
      accelMg: { x: 31, y: -7, z: -969 },
      temperatureCdeg: 3562,
    })
    ask(IDS.ATTITUDE)
    connect()
    clock.pass(5000)
    const tilted = heard.findLast(message => message.type === "ATTITUDE")
    const felt = heard.findLast(message => message.type === "SCALED_IMU")
    expect(tilted?.pitchRad).toBeCloseTo((-22 * Math.PI) / 180)
    // At a pitch of -22° gravity adds to the level reading of 31: 969 · sin 22° is about 363, so x
    // becomes 31 - 363 = -332.
    expect(felt?.accelMg.x).toBe(31 - 363)
    const speeds = heard.flatMap(message =>
      message.type === "ATTITUDE" ? Math.abs(message.pitchSpeedRadS) : [],
    )
    // The tilt is a movement, not a jump: the pitch speed rises above 0.3 rad/s on the way and is
    // back at 0 once the posture is reached.
    expect(Math.max(...speeds)).toBeGreaterThan(0.3)
    expect(speeds.at(-1)).toBeCloseTo(0)
  })

  test("tells of a lost radio, a failing estimate and a battery that runs low, one step every 7 s", () => {
    connect()
    ask(IDS.SYS_STATUS)
    ask(IDS.RC_CHANNELS)
    const story: string[] = []
    // Each pass is one period of 7 s, so the number before a text tells when it came: step 3 is 21
    // s after connecting.
    for (let step = 1; step <= 17; step++) {
      heard = []
      clock.pass(7000)
      for (const message of heard) if (message.type === "STATUSTEXT") story.push(`${step} ${message.text}`)
    }
    expect(story).toEqual([
      "3 RC link lost: failsafe triggered.",
      "4 RC link recovered.",
      "4 EKF variance: FS_EKF_ACTION=1 engaged.",
      "5 EKF variance cleared.",
      "12 Battery 1 low: switch to land soon.",
      "15 Battery 1 critical: land immediately.",
      "16 Landed safely. Battery sag held at critical thresh",
      "16 old.",
    ])
    // heard was emptied at the start of each step, so this is a report of step 17, after the
    // landing: the battery no longer falls.
    const last = heard.findLast(message => message.type === "SYS_STATUS")
    expect(last).toMatchObject({ voltageBatteryMv: 13800, batteryRemaining: 8 })
  })
})

test("keeps a mission and a fence apart, and gives them back", () => {
  // The vehicle leads the transfer: it answers the count with a request for item 0, each item with
  // a request for the next, and the last with an acknowledgement. For [7, 8] that is two requests,
  // then the acknowledgement.
  const write = (mission_type: number, places: readonly number[]) => {
    let answers = say({ type: "MISSION_COUNT", ...PLAN, mission_type, count: places.length })
    for (const [seq, x] of places.entries()) {
      expect(answers).toMatchObject([{ type: "MISSION_REQUEST_INT", seq, mission_type }])
      // The same for every place; only x tells them apart when they are read back.
      const rest = {
        frame: 3,
        command: 16,
        current: 0,
        autocontinue: 1,
        param1: 0,
        param2: 0,
        param3: 0,
        param4: 0,
      }
      answers = say({ type: "MISSION_ITEM_INT", ...PLAN, ...rest, mission_type, seq, x, y: 0, z: 20 })
    }
    expect(answers).toMatchObject([{ type: "MISSION_ACK", result: 0, mission_type }])
  }
  const read = (mission_type: number) => {
    const [size] = say({ type: "MISSION_REQUEST_LIST", ...PLAN, mission_type })
    return Array.from({ length: size?.type === "MISSION_COUNT" ? size.count : -1 }, (_, seq) => {
      const [item] = say({ type: "MISSION_REQUEST_INT", ...PLAN, mission_type, seq })
      return item?.type === "MISSION_ITEM_INT" ? item.x : undefined
    })
  }
  // Different lengths and values, so that a mix-up of the two lists would show.
  write(0, [1, 2, 3])
  write(1, [7, 8])
  expect([read(0), read(1)]).toEqual([
    [1, 2, 3],
    [7, 8],
  ])
  // Clears the mission alone; the fence must still be there.
  say({ type: "MISSION_CLEAR_ALL", ...PLAN, mission_type: 0 })
  expect([read(0), read(1)]).toEqual([[], [7, 8]])
})
