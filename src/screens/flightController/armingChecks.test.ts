import { beforeAll, expect, test } from "vitest"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import type { TableReference } from "../../contracts/reference"
import { maskWithCheck, readArmingChecks } from "./armingChecks"
import { listCores, listSettingFields } from "./settingFields"

beforeAll(loadWorkbookFromDisk)

const copter = (version: TableReference["version"]): TableReference => ({ vehicle: "Copter", version })
const table = (values: Readonly<Record<string, number>>) =>
  new Map(Object.entries(values).map(([id, value]) => [id, { id, value, index: 0, count: 0 }]))

test.each([
  ["leaves 'all' and keeps an unlisted bit", "4.6", 1 + 2 ** 22, false, 1048058 + 2 ** 22],
  ["adds one check", "4.6", 8, true, 12],
  ["skips one more, and keeps an unlisted bit", "4.7", 2 ** 22, false, 4 + 2 ** 22],
  ["no longer skips it", "4.7", 12, true, 8],
] as const)("switching the compass check %s", (_name, version, mask, on, expected) => {
  const checks = readArmingChecks(table({ ARMING_CHECK: mask, ARMING_SKIPCHK: mask }), copter(version))
  expect(checks.options.find(({ bit }) => bit === 2)?.enabled).toBe(!on)
  expect(maskWithCheck(checks, 2, on)).toBe(expected)
})

test("the sticks' dead zones follow the channel map, each once", () => {
  const map = { RCMAP_ROLL: 2, RCMAP_PITCH: 2, RCMAP_THROTTLE: 3, RCMAP_YAW: 4 }
  const values = table({ ARMING_SKIPCHK: 0, ...map, RC1_DZ: 20, RC2_DZ: 20, RC3_DZ: 30, RC4_DZ: 20 })
  const check = readArmingChecks(values, copter("4.7")).options.find(each => each.original === "RC Channels")
  expect(check?.thresholds.map(({ id, title }) => `${id} ${title}`)).toEqual([
    "RC2_DZ 横滚通道死区",
    "RC4_DZ 偏航通道死区",
    "RC3_DZ 油门通道死区",
  ])
})

test("cores are numbered through the chosen IMUs", () => {
  const fields = listSettingFields(table({ EK3_IMU_MASK: 5, EK3_PRIMARY: 1 }), copter("4.6"))
  expect(listCores(fields)).toEqual([
    { index: 0, imu: 1, primary: false },
    { index: 1, imu: 3, primary: true },
  ])
})
