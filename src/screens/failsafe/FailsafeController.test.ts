/*
 * Tests the failsafe controller against a scripted vehicle, and the list of its groups against
 * plain parameter values. The controller's tests start from meet, which attaches a controller to
 * the runtime of a vehicle with known parameters; they judge the work by the writes that the
 * vehicle heard and by the controller's snapshot. The tests of the groups need neither vehicle nor
 * clock: they pass values, a vehicle type and a version straight to the listing.
 */
import { beforeAll, expect, test } from "vitest"
import { writesHeard } from "../../../test/app/user"
import { meetVehicle } from "../../../test/support/meetVehicle"
import { listParameters } from "../../../test/support/readySnapshot"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import { loseEcho } from "../../../test/vehicle/parameters"
import type { VehicleOptions } from "../../../test/vehicle/ScriptedVehicle"
import type { TableReference } from "../../contracts/reference"
import { parametersById } from "../../editing/vehicleFacts"
import { allWorkbookKeys } from "../../metadata/workbookData"
import { FailsafeController } from "./FailsafeController"
import { listFailsafeGroups } from "./failsafeGroups"

beforeAll(loadWorkbookFromDisk)

const groupsOf = (values: Readonly<Record<string, number>>, context: TableReference) =>
  listFailsafeGroups(parametersById({ parameters: listParameters(values) }), context)

/**
 * The options are spread last, so parameters given there replace this whole set instead of adding
 * to it.
 */
async function meet(options: VehicleOptions = {}) {
  const battery = { BATT_FS_LOW_ACT: 2, BATT_CRT_VOLT: 10, BATT_LOW_MAH: 0, BATT_LOW_VOLT: 10.5 }
  const others = { RC_OPTIONS: 6, BRD_OPTIONS: 5, FS_THR_ENABLE: 1, FENCE_TOTAL: 0 }
  const meeting = await meetVehicle({ parameters: { ...battery, ...others }, ...options })
  const failsafe = new FailsafeController()
  failsafe.attach(meeting.runtime)
  // Time has to pass while the work runs, as the work may wait on the test clock. A rejection is
  // swallowed here, so a failure shows only in the snapshot or in missing writes. The result holds
  // all the writes since the meeting, not just those of this call.
  const finish = async (work: Promise<void>, ms = 500) => {
    await Promise.allSettled([work, meeting.clock.passAsync(ms)])
    return writesHeard(meeting.vehicle).join(" ")
  }
  return { ...meeting, failsafe, finish }
}

test("a switch changes its own bit alone", async () => {
  const { failsafe, finish } = await meet()
  await finish(failsafe.setBit("RC_OPTIONS", 2, false))
  expect(failsafe.getSnapshot().rebootRequired).toBe(false)
  // 6 without bit 2 is 2, and 5 without bit 0 is 4. The first write is listed again because finish
  // reports them all. Only the second parameter asks for a reboot.
  expect(await finish(failsafe.setBit("BRD_OPTIONS", 0, false))).toBe("RC_OPTIONS=2 BRD_OPTIONS=4")
  expect(failsafe.getSnapshot().rebootRequired).toBe(true)
})

test.each([
  ["RC_OPTIONS", "7", "此控件仅允许修改对应保护位。"],
  ["FS_THR_ENABLE", "2", "此选项已被固件移除"],
  ["FENCE_TOTAL", "3", "飞控未提供可编辑的版本化参数定义。"],
  ["BATT_LOW_VOLT", " ", "BATT_LOW_VOLT：请输入有效数值。"],
])("refuses %s = '%s'", async (id, raw, text) => {
  const { failsafe, vehicle } = await meet()
  // The clock isn't moved, so the refusal must come without waiting for the vehicle, and before
  // anything is written.
  await expect(failsafe.setValue(id, raw)).rejects.toThrow(text)
  expect(writesHeard(vehicle)).toEqual([])
})

test.each([
  ["4.3.7", [4, 3, 7, 255], false],
  ["4.4.0", [4, 4, 0, 255], true],
] as const)("a copter with firmware %s brakes before it lands: %o", async (_name, version, isOffered) => {
  const { failsafe, finish } = await meet({ version })
  const [battery] = failsafe.getSnapshot().groups
  const action = battery?.fields.find(({ id }) => id === "BATT_FS_LOW_ACT")
  expect(action?.options.some(({ value }) => value === 7)).toBe(isOffered)
  // What isn't offered can't be written either: for 4.3.7 finish swallows the refusal, and the
  // empty string shows that no write was heard.
  expect(await finish(failsafe.setValue("BATT_FS_LOW_ACT", "7"))).toBe(isOffered ? "BATT_FS_LOW_ACT=7" : "")
})

test("a battery's protection is switched off thresholds first, and a failure names what is off already", async () => {
  const { failsafe, vehicle, finish } = await meet()
  // With the second echo lost, the write of BATT_CRT_VOLT stays unconfirmed. The work stops there,
  // so the action isn't touched, and the error lists only BATT_LOW_VOLT as done. The 6000 ms let
  // the wait for the echo run out.
  loseEcho(vehicle, 2)
  expect(await finish(failsafe.disableGroup("BATT"), 6000)).toBe("BATT_LOW_VOLT=0 BATT_CRT_VOLT=0")
  expect(failsafe.getSnapshot().error).toMatch(/ 已确认：BATT_LOW_VOLT；其余未完成，请检查当前值后重试。$/)
  // The repeated call gets to the end, with the action last. The pattern fixes only the last two
  // writes, since the earlier ones stand before them in the same text.
  expect(await finish(failsafe.disableGroup("BATT"))).toMatch(/ BATT_CRT_VOLT=0 BATT_FS_LOW_ACT=0$/)
  expect(failsafe.getSnapshot().groups[0]?.disabled).toBe(true)
})

test.each([
  [1, "电池 2 失控保护,电池 10 失控保护,QuadPlane 转换保护,失控响应与例外,QuadPlane 返航与降落"],
  [0, "电池 2 失控保护,电池 10 失控保护,失控响应与例外"],
])("the cards of a plane with Q_ENABLE %i", (Q_ENABLE, titles) => {
  // The Q_ parameters are there in both cases, so Q_ENABLE alone decides on the two QuadPlane
  // cards. BATTA is battery 10 and comes after battery 2, although it is listed first here.
  const values = {
    Q_ENABLE,
    Q_RTL_ALT: 1,
    FS_LONG_ACTN: 0,
    Q_TRANS_FAIL: 0,
    BATTA_LOW_VOLT: 0,
    BATT2_LOW_VOLT: 0,
    WP_RADIUS: 1,
  }
  expect(
    groupsOf(values, { vehicle: "Plane", version: "4.7" })
      .map(group => group.title)
      .join(),
  ).toBe(titles)
})

test("every documented field speaks Chinese, on both vehicles and in both releases", () => {
  // The first word of a workbook key is the parameter's name. Q_ENABLE has to follow the spread,
  // or its 0 would hide the QuadPlane groups from the test.
  const everything = {
    ...Object.fromEntries([...allWorkbookKeys()].map(key => [key.split(" ")[0], 0])),
    Q_ENABLE: 1,
  }
  const fields = (["Copter", "Plane"] as const).flatMap(vehicle =>
    (["4.6", "4.7"] as const).flatMap(version =>
      groupsOf(everything, { vehicle, version }).flatMap(group => group.fields),
    ),
  )
  const texts = fields
    .filter(field => field.meta.available)
    .flatMap(({ id, title, description, options }) =>
      [title, description, ...options.map(({ label }) => label)].map(text => `${id}: ${text}`),
    )
  // Without a lower bound, an empty list of texts would pass the check below.
  expect(texts.length).toBeGreaterThan(3000)
  // One Chinese character is enough, so names and units in Latin letters may stand beside it. The
  // id in front tells which field has failed.
  expect(texts.filter(text => !/\p{Script=Han}/u.test(text))).toEqual([])
})

test("an armed vehicle locks the screen", async () => {
  const { failsafe, vehicle, clock } = await meet()
  vehicle.armed = true
  // The controller learns of the arming only as time passes. The text that the screen shows is
  // also the one with which a change is refused.
  await clock.passAsync(1100)
  expect(failsafe.getSnapshot().blocked).toBe("飞控已解锁，请先上锁。")
  await expect(failsafe.disableGroup("BATT")).rejects.toThrow("飞控已解锁，请先上锁。")
})
