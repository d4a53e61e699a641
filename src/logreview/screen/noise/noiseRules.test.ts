import { beforeAll, expect, test } from "vitest"
import { NOTCH_PARAMETERS } from "../../../../test/support/analysisLogs"
import { loadWorkbookFromDisk } from "../../../../test/support/workbook"
import type { NoiseAnalysis } from "../../../contracts/spectrum"
import type { NoiseVehicle } from "../../../contracts/tuning"
import { stageFilterWrite } from "./filterWrite"
import { checkVehicleWrite, lowpassWarning, readiness, validateEditedValues } from "./noiseRules"

beforeAll(loadWorkbookFromDisk)

const exportable = { usable: true, exportable: true } as NoiseAnalysis
const recommended = {
  INS_HNTCH_FREQ: 80,
  INS_HNTCH_BW: 40,
  INS_GYRO_FILTER: 40,
  INS_HNTCH_HMNCS: 3,
  INS_HNTCH_OPTS: 22,
}

/** On a processor with room for exactly the recommended 24 notches. */
function validate(edits: Record<string, number>, changed = "") {
  const parameters = Object.entries(NOTCH_PARAMETERS).map(([name, value]) => ({
    name,
    value,
    changes: Number(name === changed),
  }))
  const values = new Map(Object.entries({ ...recommended, ...edits }))
  validateEditedValues(exportable, values, { parameters, firmware: ["ArduCopter V4.6.3"] }, { mcu: "F4" })
}

test.each([{}, { INS_HNTCH_BW: 155 }, { INS_HNTCH_HMNCS: 7, INS_HNTCH_OPTS: 7 }])("accepts %o", edits => {
  expect(() => validate(edits)).not.toThrow()
})

test.each([
  [{ INS_GYRO_FILTER: Number.NaN }, /^INS_GYRO_FILTER：请输入有效数值。$/],
  [{ INS_HNTCH_FREQ: 82 }, /5 Hz 的整数倍/],
  [{ INS_HNTCH_BW: 160 }, /两倍/],
  [{ INS_HNTCH_OPTS: 17 }, /互斥/],
  [{ INS_HNTCH_OPTS: 64 }, /互斥/],
  [{ INS_HNTCH_HMNCS: 0 }, /至少启用一个谐波/],
  [{ INS_HNTCH_HMNCS: 7 }, /超出容量/],
])("refuses %o", (edits, reason) => {
  expect(() => validate(edits)).toThrow(reason)
})

test("refuses a parameter that changed during the log", () => {
  expect(() => validate({}, "INS_HNTCH_BW")).toThrow("INS_HNTCH_BW：日志中该参数发生变化")
})

test("a board that nobody knows can't be written to until the user names its processor", () => {
  const analysis = (mcu: string | null) => ({ ...exportable, capacity: { mcu } }) as NoiseAnalysis
  expect([readiness(analysis(null)), readiness(analysis("F4"))]).toEqual([
    "未识别主控，请先在“主控确认”中选择 MCU",
    "可审阅后写入",
  ])
})

const values = new Map(Object.entries(recommended))

/** Its `apply` only tells that it was called. */
function vehicleWith(parameters: Record<string, number>, state = {}) {
  const fields = [...values.keys()].map(id => ({ id, editable: true }))
  const snapshot = {
    blocked: "",
    fields,
    drafts: [{}],
    context: { vehicle: "Copter", version: "4.6" },
    ...state,
  }
  const apply = () => Promise.reject(new Error("written"))
  return {
    tuning: { getSnapshot: () => snapshot, discard: () => {}, stageValues: () => {}, apply },
    noiseContext: () => ({ parameters: { ...NOTCH_PARAMETERS, ...parameters }, firmware: ["airbotf4"] }),
  } as unknown as NoiseVehicle
}

test.each<[string, NoiseVehicle, string]>([
  [
    "has more motors than the log's",
    vehicleWith({ SERVO5_FUNCTION: 37 }),
    "当前飞控的陷波容量无法确认或已超限",
  ],
  [
    "hides the parameters of its notch",
    vehicleWith({ INS_HNTCH_ENABLE: 0 }, { fields: [] }),
    "INS_HNTCH_FREQ 在已连接飞控上不可编辑。谐波陷波未启用",
  ],
  ["is armed", vehicleWith({}, { blocked: "飞控已解锁" }), "飞控已解锁"],
])("nothing is written to a vehicle that %s", (_name, vehicle, reason) => {
  expect(() => checkVehicleWrite(vehicle, values, {})).toThrow(reason)
})

test.each([
  ["INS_HNTCH_MODE", "连接或参数已变化，请重新审阅。"],
  ["STAT_RUNTIME", "written"],
  ["BARO1_GND_PRESS", "written"],
])("when %s changes during the review, the end is: %s", async (id, end) => {
  const parameters = { [id]: 3 }
  const write = stageFilterWrite(vehicleWith(parameters), () => ({ values, choices: {} }))
  parameters[id] = 1
  await expect(write?.confirm()).rejects.toThrow(end)
})

test.each([
  ["INS_GYRO_FILTER", 10, true],
  ["INS_GYRO_FILTER", 20, false],
  ["INS_HNTCH_BW", 10, false],
])("%s at %i Hz makes a vehicle oscillate: %s", (id, value, isRisky) => {
  expect(lowpassWarning([{ id, value }]) !== "").toBe(isRisky)
})
