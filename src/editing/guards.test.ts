import { expect, test } from "vitest"
import { COPTER, readySnapshot } from "../../test/support/readySnapshot"
import type { RuntimeSnapshot } from "../contracts/vehicle"
import { initialGuidedAction } from "../parameters/guidedActions"
import { parameterToolGateText } from "./guards"

const armed = { vehicle: { ...COPTER, armed: true } }
const staleLink = { sinceMs: 0, vehicle: COPTER, downloaded: 1, total: 1 }
const reading = { ...readySnapshot().parameterStats, status: "streaming" } as const
const calibrating = {
  ...readySnapshot().guidedActions,
  "calibrate-level": { ...initialGuidedAction("calibrate-level"), status: "running" },
} as const
const rereading = {
  ...readySnapshot().guidedActions,
  "request-parameters": { ...initialGuidedAction("request-parameters"), status: "running" },
} as const

test.each<[string, Partial<RuntimeSnapshot>, string]>([
  ["nothing speaks against it", {}, ""],
  ["the link is gone, and the vehicle was armed", { ...armed, staleLink }, "请连接飞控并等待链路恢复。"],
  ["the table is being read", { parameterStats: reading }, "请等待参数读取完成。"],
  ["it is a rover", { vehicle: { ...COPTER, vehicle: "ArduRover" } }, "此页面支持多旋翼与固定翼。"],
  ["the vehicle is armed", armed, "飞控已解锁，请先上锁。"],
  ["the table is being read anew", { guidedActions: rereading }, "请等待参数读取完成。"],
  ["a calibration runs", { guidedActions: calibrating }, "请先结束电机测试或校准。"],
])("tells whether parameters can be written when %s", (_name, changes, text) => {
  expect(parameterToolGateText(readySnapshot({}, changes), () => true)).toBe(text)
})
