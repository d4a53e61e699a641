import { beforeAll, expect, test } from "vitest"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import { tuningAdvice } from "./tuningAdvice"
import { tuningGroupFor } from "./tuningGroups"
import { quickTuneMetadata } from "./tuningMetadata"
import { textToStage } from "./view/valueTexts"

const COPTER = { vehicle: "Copter", version: "4.6" } as const
const PLANE = { vehicle: "Plane", version: "4.6" } as const

beforeAll(loadWorkbookFromDisk)

test.each([
  ["QUIK_ENABLE", "quick", undefined, "quick"],
  ["INS_HNTC2_FREQ", "performance", "performance", "performance"],
  ["ATC_RAT_RLL_P", "roll", undefined, undefined],
  ["Q_A_RAT_RLL_P", undefined, undefined, "roll"],
  ["Q_M_THST_HOVER", undefined, undefined, "performance"],
  ["Q_AUTOTUNE_AXES", undefined, undefined, "autotune"],
  ["Q_P_POSXY_P", undefined, undefined, undefined],
  ["WP_LOITER_RAD", "waypoint", "loiter", "loiter"],
])("%s stands in %s on a copter, %s on a plane and %s on a QuadPlane", (id, ...groups) => {
  expect([
    tuningGroupFor(id, COPTER, false),
    tuningGroupFor(id, PLANE, false),
    tuningGroupFor(id, PLANE, true),
  ]).toEqual(groups)
})

test.each([
  ["ATC_RAT_PIT_D_FF", "俯仰角速度 · 目标变化率前馈增益"],
  ["PSC_ACCZ_IMAX", "垂直加速度 · 积分输出上限"],
  ["ATC_ANG_YAW_P", "偏航姿态角 P 增益"],
  ["INS_HNTCH_FM_RAT", "油门跟踪最低频率比"],
  ["QUIK_RP_PI_RATIO", "横滚/俯仰 P:I 比"],
])("%s is called %s", (id, title) => {
  const { translation } = quickTuneMetadata(id, COPTER)
  expect(translation.title).toBe(title)
  expect(translation.description).toMatch(/\p{Script=Han}/u)
})

test("a parameter's own advice goes before that of its kind and its group", () => {
  expect(tuningAdvice("MOT_THST_EXPO", "performance")).toContain("推力曲线")
  expect(tuningAdvice("ACRO_RP_EXPO", "acro")).toContain("杆端")
  expect(tuningAdvice("ATC_ANG_RLL_P", "roll")).toContain("横滚轴")
})

test.each([
  ["MOT_BAT_VOLT_MIN", "1.005", "1.01"],
  ["Q_M_BAT_VOLT_MAX", "11.104", "11.1"],
  ["MOT_BAT_VOLT_MIN", " ", " "],
  ["ATC_RAT_RLL_D", "0.00365", "0.00365"],
])("%s stages %j as %j", (id, typed, staged) => {
  expect(textToStage(id, typed)).toBe(staged)
})
