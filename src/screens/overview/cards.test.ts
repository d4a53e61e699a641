/*
 * Checks the decisions and scales behind the cards as plain functions, without a page or a
 * controller. Tables of cases feed the altitude ticks, the pre-arm verdict and the sensor
 * descriptions, and a single test covers the ends of the climb scale. The pre-arm cases start from
 * a sample snapshot and replace some of its parts.
 */
import { expect, test } from "vitest"
import type { OverviewSnapshot } from "../../contracts/pages"
import { emptyOverview, sampleOverview } from "../../ui/gallery/sampleOverview"
import { sensorPlace } from "./identityCard"
import { preArmVerdict } from "./statusCards"
import { altitudeTicks, climbY } from "./tapes"

// The middle is y 80 and a metre takes 1.6 units, upwards being smaller. At 123.4 m the tick for
// 170 lies 46.6 m higher: 80 − 74.56 = 5.44.
test.each<[string, number | undefined, readonly [string, number], readonly [string, number]]>([
  ["the present altitude stands in the middle", 120, ["160", 16], ["80", 144]],
  ["ticks beyond the scale are left out", 123.4, ["170", 5.44], ["80", 149.44]],
  ["below the take-off point", -3, ["40", 11.2], ["-40", 139.2]],
  ["without an altitude the scale tells nothing", undefined, ["—", 16], ["—", 144]],
])("%s", (_name, altitudeM, top, bottom) => {
  // Rounded because the positions are fractions. Only the two ends are compared, which also fixes
  // the order from top to bottom.
  const ticks = altitudeTicks(altitudeM).map(({ label, y }) => [label, Number(y.toFixed(2))])
  expect([ticks[0], ticks.at(-1)]).toEqual([top, bottom])
})

test("a climb beyond the scale stays at its end", () => {
  // 7 units for each m/s around 80, so both ends, 10 and 150, are reached at 10 m/s.
  expect([climbY(0), climbY(5), climbY(15), climbY(-99)]).toEqual([80, 45, 10, 150])
})

const { issues } = sampleOverview.prearm
const armed = { ...sampleOverview.identity, armed: true }

// The cases fix which rule wins: stale results come before the armed state, and open issues before
// a reported pass.
test.each<[string, Partial<OverviewSnapshot>, string]>([
  ["what keeps it from arming", {}, "2 项待处理"],
  ["an armed vehicle is not judged", { identity: armed }, "飞控已解锁"],
  ["old results don't count", { identity: armed, prearm: { state: "stale", issues } }, "结果未知"],
  ["only an explicit pass counts", { prearm: { state: "passing", issues: [] } }, "检查通过"],
  ["a pass beside open issues is none", { prearm: { state: "passing", issues } }, "2 项待处理"],
  ["silence is no pass", { prearm: { state: "unknown", issues: [] } }, "结果未知"],
  ["without a vehicle", emptyOverview, "结果未知"],
])("pre-arm: %s", (_name, change, status) => {
  // The spread is shallow: a case that changes prearm replaces it whole and has to bring its own
  // issues.
  expect(preArmVerdict({ ...sampleOverview, ...change }).status).toBe(status)
})

// The same address is worded as a node on DroneCAN and as an address on SPI, and a device type of
// 0 there reads as not encoded.
test.each([
  ["on a bus", { bus: "SPI", busNumber: 1, address: 4, deviceType: 52 }, "SPI #1 · 地址 4 · 类型 52"],
  [
    "behind a CAN node",
    { bus: "DroneCAN", busNumber: 0, address: 125, deviceType: 0 },
    "DroneCAN #0 · 节点 125 · 传感器索引 未编码",
  ],
  ["that is no id", { status: "invalid" }, "设备 ID 无效"],
] as const)("a sensor %s", (_name, entry, place) => {
  const gyro = { parameter: "INS_GYR_ID", kind: "gyro", instance: 1, rawId: 1, status: "identified" } as const
  // The entry is spread last, so its invalid status overrides the identified one.
  expect(sensorPlace({ ...gyro, ...entry })).toBe(place)
})
