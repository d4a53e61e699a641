// The table in the hands of an expert, on a real copter's 1,363 parameters.
import { beforeAll, expect, test } from "vitest"
import { linkVehicle } from "../../../test/support/meetVehicle"
import { losing } from "../../../test/support/ParameterBench"
import { recordedCopter, recordedPack } from "../../../test/support/recordedCopter"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import type { ScriptedVehicle, VehicleOptions } from "../../../test/vehicle/ScriptedVehicle"
import { createParameterFileCodec } from "./ParameterFileCodec"
import { ParameterTableModel } from "./ParameterTableModel"

// The table looks up its definitions and its read-only marks in the workbook, so it has to be
// there before a table is opened.
beforeAll(loadWorkbookFromDisk)

type Table = Awaited<ReturnType<typeof openTable>>
type Strategy = "param-pack" | "parameter-protocol"

/**
 * Links a scripted copter, reads its whole table and hands back the meeting together with a table
 * in expert mode, ready for drafts.
 */
async function openTable(
  strategy: Strategy = "param-pack",
  arrange: (vehicle: ScriptedVehicle) => void = () => {},
  options: VehicleOptions = {},
) {
  // `options` are spread last, so a test can replace the version or the parameters given here.
  const meeting = await linkVehicle({ version: [4, 6, 3, 255], parameters: recordedCopter, ...options })
  const { clock, runtime, vehicle } = meeting
  // Comes before the download is asked for, so that lost packets and spoiled values already count
  // for the reading itself.
  arrange(vehicle)
  // Answers yes to the question about values outside their range; without it such a write would
  // have nobody to allow it.
  runtime.setParameterRangeConfirmation(async () => true)
  const table = new ParameterTableModel(createParameterFileCodec())
  table.setExpertMode(true)
  table.attach(runtime)
  // Not awaited yet: time passes only while the loop below moves the clock, so waiting here would
  // stand still. The loop gives up after 60 steps of one second.
  const read = runtime.requestParameterList({ strategy }).then(() => runtime.waitForParameterSync())
  for (let seconds = 0; seconds < 60 && !table.getSnapshot().complete; seconds++) await clock.passAsync(1000)
  await read
  await clock.passAsync(1000)
  return { ...meeting, table }
}

/** Lines of a file that holds another allowed value for so many parameters. */
function otherValues(table: ParameterTableModel, count: number): readonly string[] {
  // A float shrinks by one percent, 0.135 to 0.13365, and anything else goes up by one, 1100 to
  // 1101. A float of zero takes the second way too, since 0 × 0.99 would change nothing.
  const candidates = recordedPack.entries.map(({ name, value, paramType }) => {
    const isFloat = paramType === 9 && value !== 0
    return `${name},${isFloat ? Number((value * 0.99).toPrecision(5)) : value + 1}`
  })
  // The table itself sorts the candidates: what it finds invalid or excluded doesn't come back as
  // "changed" and drops out. The loaded file stays as the preview until another takes its place.
  table.loadImport("all.parm", candidates.join("\n"))
  const rows = table.getSnapshot().importPreview?.rows.filter(row => row.status === "changed") ?? []
  return rows.slice(0, count).map(({ id, value }) => `${id},${value}`)
}

test.each<[Strategy]>([["param-pack"], ["parameter-protocol"]])(
  "the table is complete by %s, though every twentieth packet is lost",
  async strategy => {
    const { table } = await openTable(strategy, vehicle => {
      // Used for both directions, so requests go missing as well as answers.
      const loss = { where: losing(5), lose: true } as const
      for (const name of ["PARAM_VALUE", "FILE_TRANSFER_PROTOCOL"]) vehicle.whenSaying(name, loss)
      for (const name of ["PARAM_REQUEST_READ", "FILE_TRANSFER_PROTOCOL"]) vehicle.whenHearing(name, loss)
    })
    // Keyed by id, so the equal size together with the loop shows that nothing is missing and
    // nothing was added. The values are compared without any tolerance.
    const values = new Map(table.getSnapshot().rows.map(({ id, current }) => [id, current]))
    expect(values.size).toBe(recordedPack.entries.length)
    for (const { name, value } of recordedPack.entries) expect(values.get(name), name).toBe(value)
  },
)

test("an import of 300 changes that ends at the 150th leaves the rest staged", async () => {
  const { clock, vehicle, table } = await openTable()
  const lines = otherValues(table, 300)
  table.loadImport("other.parm", [...lines, "NOT_HERE,1"].join("\n"))
  expect(table.getSnapshot().importPreview?.counts).toMatchObject({ changed: 300, missing: 1, invalid: 0 })
  table.stageImport()
  const { rows, token } = table.review()
  expect(rows).toHaveLength(300)

  // The first rule lets 149 answers through; then the second swallows five, which leaves the 150th
  // write unconfirmed.
  vehicle.whenSaying("PARAM_VALUE", { times: 149 })
  vehicle.whenSaying("PARAM_VALUE", { lose: true, times: 5 })
  const writing = table.apply(token)
  await clock.passAsync(20_000)
  await writing
  // Of 300 drafts 149 are confirmed and gone, which leaves 151. One of them equals what the
  // vehicle already holds and counts as unchanged, hence 150.
  const { stagedCount, error, pendingMissing } = table.getSnapshot()
  // The 150th has arrived: only the answers were lost. Its draft stays, with nothing left to write.
  expect(stagedCount).toBe(150)
  expect(error).toMatch(/^已确认 149 项，其余预修改保留。飞控未确认 \w+ 的新值/)
  expect(pendingMissing?.ids).toEqual(["NOT_HERE"])

  const rest = table.apply(table.review().token)
  await clock.passAsync(20_000)
  await rest
  // The one draft left is that of the 150th parameter: a review takes staged rows alone, so it was
  // neither written again nor cleared.
  expect(table.getSnapshot()).toMatchObject({ stagedCount: 0, dirtyCount: 1, error: "" })
  for (const line of lines) {
    const [name = "", value] = line.split(",")
    // The vehicle holds 32-bit floats, so the decimal text has to be rounded the same way before
    // comparing.
    expect(vehicle.parameters.get(name)?.value, name).toBe(Math.fround(Number(value)))
  }

  // A different board: what the first one lacked is no longer offered.
  vehicle.exchange({ uid: 9 })
  await clock.passAsync(10_000)
  expect(table.getSnapshot()).not.toHaveProperty("pendingMissing")
})

const FIRST = "ATC_RAT_PIT_P"
const SECOND = "ATC_RAT_RLL_P"

// What happens between the review of two drafts and their writing, or while the first is being written.
test.each([
  [
    "a value that somebody else has changed",
    "before",
    ({ runtime }: Table) => void runtime.setParameter(SECOND, 0.2),
    `${SECOND} 已被其他操作更改，请撤销该项后重新编辑。`,
    0,
  ],
  [
    "a draft that was edited after the review",
    "before",
    ({ table }: Table) => table.stage(SECOND, "0.15"),
    "预修改、模式或连接已变化，请重新确认。",
    0,
  ],
  ["the user's stop", "during", ({ table }: Table) => table.cancel(), "写入已停止。", 1],
  ["the end of expert mode", "during", ({ table }: Table) => table.setExpertMode(false), "写入已停止。", 1],
  [
    "a vehicle that was armed",
    "during",
    ({ vehicle }: Table) => {
      vehicle.armed = true
      vehicle.say("HEARTBEAT", { type: 2, autopilot: 3, base_mode: 209, mavlink_version: 3 })
    },
    "请先上锁，再修改参数。",
    1,
  ],
])("%s ends the writing", async (_name, when, happen, reason, written) => {
  const opened = await openTable()
  const { clock, table, vehicle } = opened
  table.stage(FIRST, "0.14")
  table.stage(SECOND, "0.14")
  const { token } = table.review()
  // The token has been taken by now, so this falls between review and writing. The 100 ms below
  // give a foreign write time to be answered.
  if (when === "before") happen(opened)
  await clock.passAsync(100)
  // What is wrong before the first write makes `apply` reject; what happens during the run ends up
  // in the snapshot's `error`. The check below joins both texts, so one expectation serves either
  // way.
  const writing = table.apply(token).catch((error: Error) => error.message)
  if (when === "during") happen(opened)
  await clock.passAsync(1000)
  expect(`${await writing}${table.getSnapshot().error}`).toContain(reason)
  // Counted by value, because the foreign write of 0.2 goes out as a `PARAM_SET` too and is not
  // the table's.
  expect(
    vehicle.heard("PARAM_SET").filter(({ param_value }) => param_value === Math.fround(0.14)),
  ).toHaveLength(written)
  expect(table.getSnapshot().dirtyCount).toBe(2 - written)
})

test("a write that the link's end broke off says what was confirmed, also after reconnecting", async () => {
  const { clock, runtime, table, vehicle } = await openTable()
  table.stage(FIRST, "0.14")
  table.stage(SECOND, "0.14")
  // The second write gets lost on its way, so it is still waiting for an answer when the link
  // ends.
  vehicle.whenHearing("PARAM_SET", { where: ({ param_id }) => param_id === SECOND, lose: true })
  const writing = table.apply(table.review().token)
  await clock.passAsync(1000)
  // Side by side, because the clock stands still unless the test moves it while the runtime
  // disconnects.
  await Promise.all([runtime.disconnect(), clock.passAsync(2000)])
  await writing
  // The end of the link has cleared the drafts; the farewell note has to outlive that and the new
  // attachment.
  table.attach(runtime)
  expect(table.getSnapshot()).toMatchObject({
    dirtyCount: 0,
    note: "连接已断开，未写入的预修改已清除。此前已写入并确认 1 项。",
  })
})

test("a new number of the vehicle is written last, and then the user must connect again", async () => {
  // Starts at 1, so that the draft of 0 is a real change.
  const parameters = { ...recordedCopter, ARMING_REQUIRE: 1 }
  const { clock, table, vehicle } = await openTable("param-pack", undefined, { parameters })
  table.stage("MAV_SYSID", "7")
  table.stage("ARMING_REQUIRE", "0")
  table.stage("RC1_TRIM", "1510")
  // From now on the vehicle speaks under its new number.
  vehicle.whenSaying("PARAM_VALUE", { where: ({ param_id }) => param_id === "MAV_SYSID", lose: true })
  // With its answer lost, the last write ends as failed though it was sent. For the vehicle's
  // number the model turns that into a note and drops the draft.
  const writing = table.apply(table.review().token)
  await clock.passAsync(10_000)
  await writing
  // Exactly the reverse of the order in which they were staged, and `MAV_SYSID` is sent a single
  // time.
  expect(vehicle.heard("PARAM_SET").map(({ param_id }) => param_id)).toEqual([
    "RC1_TRIM",
    "ARMING_REQUIRE",
    "MAV_SYSID",
  ])
  expect(table.getSnapshot()).toMatchObject({
    dirtyCount: 0,
    error: "",
    note: expect.stringContaining("请断开并重新连接"),
  })
})

test("a typed value is judged at once", async () => {
  const { table } = await openTable()
  // Replaces the draft of that id and reads its row back. A good value has an empty error, hence
  // the `trim`.
  const judge = (id: string, text: string) => {
    table.stage(id, text)
    const row = table.getSnapshot().rows.find(candidate => candidate.id === id)
    return `${row?.status} ${row?.error}`.trim()
  }
  expect(judge(SECOND, "1.4e-1")).toBe("staged")
  expect(judge(SECOND, "0.135")).toBe("unchanged")
  // `Number` would read this as 16; the table takes no hexadecimal.
  expect(judge(SECOND, "0x10")).toBe("invalid 请输入有效数值。")
  // 16777217 is 2^24 + 1, the first whole number that a 32-bit float can't hold exactly.
  expect(judge("LOG_BITMASK", "16777217")).toMatch(/^invalid /)
  expect(() => table.stage("NOT_HERE", "1")).toThrow("飞控未提供 NOT_HERE。")
  // The refused `NOT_HERE` has left no draft; it is the invalid texts from above that stop the
  // review.
  expect(() => table.review()).toThrow("请先修正无效的预修改值。")
})

test.each([
  ["A,1,2", "参数文件第 1 行格式无效。"],
  ["# only\n\nA,x", "参数文件第 3 行格式无效。"],
  ["A,1\na,1", "参数文件含无效或重复项目：a"],
  ["A,1\nA,2", "参数文件含无效或重复项目：A"],
  ["# nothing", "参数文件为空。"],
  [
    '{"schemaVersion":1,"application":"Nimbrel","firmware":"ArduPlane","parameters":[{"id":"A","value":1}]}',
    "参数文件机型与当前飞控不一致。",
  ],
  ["# Corvane Configurator\n# Firmware: ArduPlane 4.6.3\nA,1", "参数文件机型与当前飞控不一致。"],
  ["# Onboard parameters\n# Vehicle: Fixed Wing\nA,1", "参数文件机型与当前飞控不一致。"],
  ["# Onboard parameters\n# Vehicle: Helicopter\nA,1", "参数文件机型与当前飞控不一致。"],
  [
    '{"schemaVersion":1,"application":"Nimbrel","parameters":[{"id":"<img>","value":1}]}',
    "参数文件含无效或重复项目：<img>",
  ],
])("the file %j is refused", async (text, reason) => {
  const { table } = await openTable()
  expect(() => table.loadImport("x.parm", text)).toThrow(reason)
})

test("what the firmware keeps for itself can't be written, neither from a file nor by hand", async () => {
  const { table } = await openTable()
  const ids = ["FENCE_TOTAL", "FORMAT_VERSION", "MIS_TOTAL", "RALLY_TOTAL"]
  // With this off, the exclusion below can't come from the setting that skips what is tied to one
  // vehicle.
  table.setSkipPortable(false)
  table.loadImport("plane.param", ids.map(id => `${id},13`).join("\n"))
  expect(table.getSnapshot().importPreview?.counts).toMatchObject({ excluded: ids.length })
  for (const id of ids) expect(() => table.stage(id, "13")).toThrow("由固件管理，不能修改。")
})

test.each<[string, VehicleOptions, string, string]>([
  ["a copter before 4.4", { version: [4, 3, 7, 255] }, "FS_THR_ENABLE,7", "固件 4.4 起才支持此动作"],
  ["a helicopter", { type: 4 }, "FRAME_CLASS,2", "直升机固件只支持直升机机架"],
  ["a multicopter", {}, "FRAME_CLASS,6", "多旋翼固件不支持直升机机架"],
])("%s takes no value that its firmware can't carry out", async (_name, options, line, reason) => {
  // The same parameters in each case; the version or type in `options` decides what the firmware
  // can do.
  const { table } = await openTable("param-pack", undefined, options)
  table.loadImport("other.parm", line)
  const [row] = table.getSnapshot().importPreview?.rows ?? []
  // The file as such is accepted, and the refusal stands in the row with its reason.
  expect(row).toMatchObject({ status: "invalid", reason: expect.stringContaining(reason) })
})

test("a value that reads NaN spoils no file, and can be replaced", async () => {
  // Only the value is replaced; the record keeps its type and whatever else it holds.
  const { clock, table, vehicle } = await openTable("parameter-protocol", ({ parameters }) => {
    const broken = parameters.get(FIRST)
    if (broken) parameters.set(FIRST, { ...broken, value: Number.NaN })
  })
  // Passes when neither format makes the export or the reading throw.
  for (const format of ["parm", "json"] as const) table.loadImport("own", table.export(format).text)
  // Outside its range, so that the user is asked in between.
  table.stage(FIRST, "0.9")
  const writing = table.apply(table.review().token)
  await clock.passAsync(1000)
  await writing
  expect(table.getSnapshot()).toMatchObject({ error: "", dirtyCount: 0 })
  expect(vehicle.parameters.get(FIRST)?.value).toBe(Math.fround(0.9))
})

test("an exported table leaves out what belongs to this airframe, and changes nothing when it comes back", async () => {
  const { table } = await openTable()
  for (const format of ["parm", "json"] as const) {
    const { name, text, count } = table.export(format)
    expect(name).toBe(`parameters-Copter.${format}`)
    expect(text).not.toMatch(/COMPASS_OFS_X|STAT_RUNTIME|INS_ACCOFFS_X/)
    table.loadImport(name, text)
    // Every exported line must come back as unchanged, so no value may lose digits on its way
    // through the text.
    expect(table.getSnapshot().importPreview).toMatchObject({
      isCutOff: false,
      counts: { unchanged: count, changed: 0, invalid: 0 },
    })
  }
  // Takes off the final line end, which is how a file that broke off in its last line is told from
  // a whole one.
  table.loadImport("broken.parm", table.export("parm").text.trimEnd())
  expect(table.getSnapshot().importPreview?.isCutOff).toBe(true)
})
