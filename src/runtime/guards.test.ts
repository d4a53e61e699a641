/*
 * Pins down which messages the flight planner and the positioning screen may send, and when
 * calibration by a known heading is refused. Each guard returns its reason as text, or undefined
 * for permission, so a table row without a last entry expects permission. The reasons are compared
 * word for word: a changed text in the guards must be changed here too. Time is passed in as a
 * constant, which keeps the age limits exact.
 */
import { expect, test } from "vitest"
import { COPTER, readySnapshot } from "../../test/support/readySnapshot"
import type { MavlinkMessage } from "../contracts/messages"
import type { GpsReceiver, RuntimeSnapshot } from "../contracts/vehicle"
import { refuseFixedYawCalibration, refuseFlightPlannerMessage, refusePositioningMessage } from "./guards"
import { EMPTY_LIVE_VERIFICATION } from "./telemetry/liveVerification"

/**
 * The guard reads only the command and its target, so empty params will do.
 */
const command = (number: number, targetComponent = 1): MavlinkMessage => ({
  type: "COMMAND_LONG",
  command: number,
  targetSystem: 1,
  targetComponent,
  confirmation: 0,
  params: [],
})
const toVehicle = { target_system: 1, target_component: 1 }
const MISSION_COUNT = { type: "MISSION_COUNT", count: 3, mission_type: 0, opaque_id: 0 } as const
/**
 * Carries a single target, the system, which the guard checks apart from the target_system and
 * target_component pair.
 */
const STICKS = { type: "MANUAL_CONTROL", x: 0, y: 0, z: 500, r: 0, buttons: 0 } as const

// Rebooting and arming another component give the same text, because command and target are judged
// in one condition. PARAM_SET is refused by its type, before its target matters.
test.each<[string, MavlinkMessage, string?]>([
  ["arm", command(400)],
  ["reboot", command(246), "不允许的飞行规划命令。"],
  ["arm another component", command(400, 2), "不允许的飞行规划命令。"],
  ["upload a mission", { ...MISSION_COUNT, ...toVehicle }],
  ["upload it elsewhere", { ...MISSION_COUNT, ...toVehicle, target_component: 2 }, "飞行规划目标不匹配。"],
  ["steer", { ...STICKS, target: 1 }],
  ["steer another vehicle", { ...STICKS, target: 2 }, "操控目标不匹配。"],
  [
    "write a parameter",
    { type: "PARAM_SET", targetSystem: 1, targetComponent: 1, paramId: "A", paramValue: 1, paramType: 9 },
    "不允许的飞行规划消息。",
  ],
])("the flight planner may %s?", (_name, message, reason) => {
  expect(refuseFlightPlannerMessage(message, COPTER)).toBe(reason)
})

test("corrections may go out, and Remote ID to a module of its own, but nothing else", () => {
  const remoteId = {
    type: "OPEN_DRONE_ID_SELF_ID",
    id_or_mac: new Uint8Array(20),
    description_type: 0,
    description: "",
  } as const
  const judge = (message: MavlinkMessage) => refusePositioningMessage(message, COPTER)
  // Corrections name no target, so the target check is skipped.
  expect(judge({ type: "GPS_RTCM_DATA", flags: 0, len: 0, data: new Uint8Array(180) })).toBeUndefined()
  // Another component is fine here, as only the system is compared.
  expect(judge({ ...remoteId, target_system: 1, target_component: 236 })).toBeUndefined()
  expect(judge({ ...remoteId, target_system: 2, target_component: 1 })).toBe("定位消息目标不匹配。")
  expect(judge(command(400))).toBe("不允许发送此定位消息。")
})

const NOW = 10_000
const NEEDS_GPS = "大机体校准需要有效且持续更新的 3D GPS 定位。"
const fix = (fixType: number, ageMs: number): GpsReceiver => ({
  detected: true,
  fixType,
  lastSeenAtMs: NOW - ageMs,
})

// The age limit is inclusive: 5000 ms passes, 5001 doesn't. The lost link has a perfect fix, which
// shows that the connection is judged first.
test.each<[string, GpsReceiver, boolean, Partial<RuntimeSnapshot>, string?]>([
  ["a fresh fix", fix(3, 5000), false, {}],
  ["an old fix", fix(3, 5001), false, {}, NEEDS_GPS],
  ["a flat fix", fix(2, 0), false, {}, NEEDS_GPS],
  ["a position of our own", fix(3, 0), true, {}, NEEDS_GPS],
  ["a lost link", fix(3, 0), false, { connection: { kind: "error", message: "" } }, "请先连接飞控。"],
])("calibrates by a known heading with %s?", (_name, gpsReceiver, fakeGpsActive, changes, reason) => {
  const liveVerification = { ...EMPTY_LIVE_VERIFICATION, gpsReceiver, fakeGpsActive }
  expect(refuseFixedYawCalibration(readySnapshot({}, { liveVerification, ...changes }), NOW)).toBe(reason)
})
