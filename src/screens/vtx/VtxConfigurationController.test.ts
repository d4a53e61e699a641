/*
 * Runs the controller against a simulated vehicle and judges it by the parameter writes the
 * vehicle heard, the files it holds and the snapshot shown. `meet` attaches the controller,
 * activates it and lets a second pass, so that the table has been read, where it can be, before a
 * test begins. Time stands still unless a test moves it, so work that talks to the vehicle goes
 * through `finish`. Refusals that come before anything is sent need no clock and are awaited
 * directly. The large table of mishaps near the end breaks one and the same write at different
 * moments.
 */
import { beforeAll, expect, test } from "vitest"
import { writesHeard } from "../../../test/app/user"
import { meetVehicle } from "../../../test/support/meetVehicle"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import { readFileMessage } from "../../../test/vehicle/files"
import { loseEcho } from "../../../test/vehicle/parameters"
import { stockVtx } from "../../../test/vehicle/videoEquipment"
import { createDefaultVtxTable } from "../../runtime/vtx/bands"
import { encodeVtxTable, VTX_TABLE_PATH } from "../../runtime/vtx/tableBlob"
import { buildDemoVtxTableFile } from "../../simulator/files/videoFiles"
import { VTX_USER_BAND_PARAMETERS } from "./userBands"
import { VtxConfigurationController } from "./VtxConfigurationController"
import { POWER_PARAMETERS } from "./vtxParameters"

beforeAll(loadWorkbookFromDisk)

const FILE = { [VTX_TABLE_PATH]: buildDemoVtxTableFile() }
/**
 * Empty slots for user bands: no frequencies, and a REPL of -1, so that they replace no standard
 * band.
 */
const USER_BANDS = Object.fromEntries(VTX_USER_BAND_PARAMETERS.map(id => [id, id.endsWith("REPL") ? -1 : 0]))

async function meet(changes = {}, files = {}) {
  const meeting = await meetVehicle({ ...stockVtx(changes), files })
  const { clock, runtime } = meeting
  const refreshParameters = async () => {
    await runtime.requestParameterList({ strategy: "parameter-protocol", fresh: true })
    await runtime.waitForParameterSync()
  }
  const vtx = new VtxConfigurationController()
  // Extends the runtime itself instead of a copy, so the controller and the test hold the same
  // object.
  vtx.attach(Object.assign(runtime, { refreshParameters }))
  vtx.setActive(true)
  await clock.passAsync(1000)
  // The vehicle's answers and the timeouts come as the clock moves, so awaiting the work alone
  // would hang. A rejection of the work still reaches the test.
  const finish = (work: Promise<unknown>) => Promise.all([work, clock.passAsync(30_000)])
  return { ...meeting, vtx, finish }
}

type Bench = Awaited<ReturnType<typeof meet>>

test("a stock transmitter is switched on, and takes band, channel and power", async () => {
  const { vtx, vehicle, finish } = await meet({ VTX_ENABLE: 0 })
  // While the transmitter is off no table is read, so the source stays "pending". Switching it on
  // reads the parameters anew, and then the table.
  expect(vtx.getSnapshot()).toMatchObject({ source: "pending", configurationAvailable: false })
  await finish(vtx.setEnabled(true))
  expect(vtx.getSnapshot()).toMatchObject({ source: "builtin", error: "", busy: false, rebootRequired: true })
  // This vehicle has neither user bands nor a table file, and the built-in table can't be edited.
  expect(() => vtx.editTable()).toThrow("飞控未提供可编辑频段表。")
  for (const [id, value] of Object.entries({ VTX_ENABLE: 0, VTX_BAND: 4, VTX_CHANNEL: 7, VTX_POWER: 25 }))
    vtx.stageParameter(id, value)
  await finish(vtx.apply())
  // The first write is the switch itself, the other four are the plan. Although VTX_ENABLE=0 was
  // staged first it goes last, after the settings.
  expect(writesHeard(vehicle).join(" ")).toBe(
    "VTX_ENABLE=1 VTX_POWER=25 VTX_BAND=4 VTX_CHANNEL=7 VTX_ENABLE=0",
  )
  expect(vtx.getSnapshot()).toMatchObject({
    note: "已写入并回读确认 4 项。",
    dirty: false,
    rebootRequired: false,
  })
})

test("a switch whose answer got lost waits for a restart, too", async () => {
  const { vtx, vehicle, finish } = await meet({ VTX_ENABLE: 0 })
  loseEcho(vehicle)
  await finish(vtx.setEnabled(true))
  // The write may have arrived although its echo did not, so the notice about the restart stands
  // beside the error.
  expect(vtx.getSnapshot()).toMatchObject({ rebootRequired: true, error: expect.stringMatching(/./) })
})

test("pit mode while disarmed brings pit mode now, and holds it", async () => {
  const { vtx, vehicle, finish } = await meet()
  await finish(vtx.setOptionBit(2))
  await finish(vtx.setOptionBit(0))
  // 5 is bit 2 (4) with bit 0 (1), which is forced along with it. The second call clears bit 0,
  // gets it forced back, and so finds the value that the vehicle already holds: nothing is sent.
  expect(writesHeard(vehicle)).toEqual(["VTX_OPTIONS=5"])
})

test("with user bands, a changed band becomes nine writes and no file", async () => {
  const { vtx, vehicle, finish } = await meet(USER_BANDS, FILE)
  vtx.editTable()
  vtx.setFrequency(4, 0, 5660)
  await finish(vtx.apply())
  const channels = [5660, 5695, 5732, 5769, 5806, 5843, 5880, 5917].map(
    (mhz, at) => `VTX_BND1_CH${at + 1}=${mhz}`,
  )
  // One REPL that points the slot at band 4, and eight channels. The seven unchanged frequencies
  // are written too, since the slot held zeros.
  expect(writesHeard(vehicle)).toEqual(["VTX_BND1_REPL=4", ...channels])
  expect(vehicle.files.get(VTX_TABLE_PATH)).toEqual(buildDemoVtxTableFile())
  // The current table is made from the parameters, so it shows the write without another reading.
  expect(vtx.getSnapshot().current?.bands[4]?.frequencies[0]).toBe(5660)
})

test("a table of the vehicle's own may have a twelfth band", async () => {
  const { version, numChannels, bands } = createDefaultVtxTable()
  const own = { name: "OWN", letter: "O", isFactory: false, frequencies: Array(8).fill(5600) }
  const file = encodeVtxTable({ version, numChannels, bands: [...bands, own] })
  const { vtx, vehicle, finish } = await meet({}, { [VTX_TABLE_PATH]: file })
  // Bands count from 0, so 11 is the twelfth.
  vtx.stageParameter("VTX_BAND", 11)
  await finish(vtx.apply())
  expect(writesHeard(vehicle)).toEqual(["VTX_BAND=11"])
})

test("the second user band wins over the first, and a disabled channel can't be chosen", async () => {
  const first = { VTX_BND1_REPL: 4, VTX_BND1_CH1: 5700, VTX_BND1_CH3: -1 }
  const { vtx } = await meet({ ...USER_BANDS, ...first, VTX_BND2_REPL: 4, VTX_BND2_CH1: 5720, VTX_BAND: 4 })
  // Channel 1 has 5700 in the first slot and 5720 in the second. Channel 2 is 0 in both, which
  // leaves the standard 5695. The -1 on channel 3 disables it, shown as 0.
  expect(vtx.getSnapshot().current?.bands[4]?.frequencies.slice(0, 3)).toEqual([5720, 5695, 0])
  // Staging accepts it, because 2 is a valid channel number. Only the plan sees that band 4 has no
  // frequency there.
  vtx.stageParameter("VTX_CHANNEL", 2)
  await expect(vtx.apply()).rejects.toThrow("所选频段与频道未启用，请选择有效频道。")
})

const importOf = (bands: readonly string[], ...more: string[]) =>
  [...bands.map((band, at) => `band ${at + 1} NAME ${band} 5800`), ...more]
    .map(line => `vtxtable ${line}`)
    .join("\n")

test.each([
  [["Q FACTORY"], "频段 Q 不能映射到固件的标准频段。"],
  [["A FACTORY", "A FACTORY"], "重复的标准频段映射。"],
  [["Y CUSTOM", "Y CUSTOM"], "重复的自定义频段标识。"],
  [["A FACTORY", "B FACTORY", "Q CUSTOM"], "当前固件最多保存两个自定义频段；导入需要 3 个，不能完整写入。"],
])("%j don't fit into the user bands", async (bands, planError) => {
  const { vtx } = await meet(USER_BANDS)
  // The text itself is well formed, so the import is taken, and the conflict shows up in the plan.
  vtx.importText(importOf(bands))
  expect(vtx.getSnapshot().planError).toBe(planError)
})

test("a power that the vehicle can't hold is refused when it is entered, though the user may leave a range", async () => {
  // INT16 ends at 32767. The user's consent may lift a documented range, but not the limit of the
  // type.
  const { vtx, runtime } = await meet({ VTX_PWRTBL1: ["INT16", -1] })
  runtime.setParameterRangeConfirmation(async () => true)
  expect(() => vtx.stageParameter("VTX_PWRTBL1", 100_000)).toThrow("数值超出参数类型范围 -32768～32767。")
})

test("an import keeps band Y in its slot, and fills the power table before it is switched on", async () => {
  const powers = Object.fromEntries(POWER_PARAMETERS.map(id => [id, id.endsWith("EN") ? 0 : -1]))
  const { vtx, vehicle, finish } = await meet({ ...USER_BANDS, ...powers })
  vtx.importText(importOf(["A FACTORY", "Y CUSTOM"], "powervalues 0 1", "powerlabels 25 MAX"))
  // The label "25" gives its own milliwatts, "MAX" gives none, so level 1 has to be filled in by
  // hand.
  expect(vtx.getSnapshot().planError).toBe("请为每个导入功率确认 mW 数值，或取消导入功率。")
  vtx.setImportPower(1, 600)
  await finish(vtx.apply())
  // Y takes slot 1 although A comes first in the text, and A goes to slot 2 with REPL=0. Writes of
  // -1 merely mark what is unused and are left out here.
  expect(
    writesHeard(vehicle)
      .filter(write => !write.endsWith("=-1"))
      .join(" "),
  ).toBe("VTX_BND1_CH1=5800 VTX_BND2_REPL=0 VTX_BND2_CH1=5800 VTX_PWRTBL1=25 VTX_PWRTBL2=600 VTX_PWRTBL_EN=1")
})

/**
 * Operation numbers of MAVLink's file transfer.
 */
const CREATE = 6
const TERMINATE = 1

const arm = ({ vehicle }: Bench) => {
  vehicle.armed = true
  // The controller learns of the arming from the heartbeat, not from the flag.
  vehicle.beat()
}

/** The mishap begins when the upload does. */
const duringUpload = (mishap: (bench: Bench) => void) => (bench: Bench) =>
  bench.vehicle.whenHearing("FILE_TRANSFER_PROTOCOL", {
    // By the time a file is created, the comparison with the vehicle's table has passed, so the
    // mishap strikes the upload or what follows it.
    where: heard => readFileMessage(heard).operation === CREATE,
    change: heard => {
      mishap(bench)
      // Handed on unchanged: the vehicle still carries out the request.
      return heard
    },
  })

test.each<[string, (bench: Bench) => void, number, RegExp]>([
  [
    "a table changed meanwhile",
    ({ vehicle }) => vehicle.files.set(VTX_TABLE_PATH, encodeVtxTable(createDefaultVtxTable())),
    0,
    /^飞控频段表已经变化，请撤销后重新读取。$/,
  ],
  [
    "a file refused at its close",
    duringUpload(({ vehicle }) => {
      vehicle.refuseFile = operation => Number(operation === "terminate")
    }),
    0,
    /^This autopilot cannot store a custom band table/,
  ],
  [
    "silence at the file's close",
    duringUpload(({ vehicle }) =>
      vehicle.whenSaying("FILE_TRANSFER_PROTOCOL", {
        where: said => readFileMessage(said).answers === TERMINATE,
        lose: true,
      }),
    ),
    0,
    /^Timed out/,
  ],
  [
    "a file that is not kept",
    duringUpload(({ vehicle }) => {
      vehicle.refuseFile = () => {
        // Refuses nothing, but puts the old table back at every file operation, so the upload
        // seems to succeed and the reading back differs.
        vehicle.files.set(VTX_TABLE_PATH, buildDemoVtxTableFile())
        return 0
      }
    }),
    0,
    /^频段表回读不一致，请重新读取确认。$/,
  ],
  ["arming", duringUpload(arm), 0, /^已确认 1 项；其余未完成。飞控已解锁，配置暂不可修改。$/],
  ["arming during the comparison", arm, 0, /^飞控已解锁，配置暂不可修改。$/],
  ["a lost echo", ({ vehicle }) => loseEcho(vehicle), 1, /^已确认 1 项；其余未完成。./],
  ["a lost link", duringUpload(({ vehicle }) => vehicle.hangUp()), 0, /^$/],
])("%s ends the writing", async (name, mishap, sent, error) => {
  const bench = await meet({}, FILE)
  const { vtx, vehicle, finish } = bench
  vtx.editTable()
  vtx.setFrequency(1, 0, 5660)
  vtx.stageParameter("VTX_BAND", 1)
  // Mishaps without `duringUpload` are set up here, yet `apply()` still passes its first checks;
  // they are noticed while it runs.
  mishap(bench)
  await finish(vtx.apply())
  // The table goes first. Unless it is confirmed, VTX_BAND is never sent; after a lost echo it has
  // been sent once.
  expect(writesHeard(vehicle)).toHaveLength(sent)
  // A lost link ends the work without an error and takes the drafts with it. After the other
  // failures they stay for another try.
  const dirty = name !== "a lost link"
  expect(vtx.getSnapshot()).toMatchObject({
    error: expect.stringMatching(error),
    note: "",
    busy: false,
    dirty,
  })
})

test("a draft over a value that has changed since is not written", async () => {
  const { vtx, vehicle, clock } = await meet()
  vtx.stageParameter("VTX_POWER", 25)
  vehicle.changeParameter("VTX_POWER", 100)
  // Lets the new value arrive, so that it differs from the one remembered when the draft was made.
  await clock.passAsync(100)
  await expect(vtx.apply()).rejects.toThrow("VTX_POWER 在草稿期间发生变化，请撤销后重新编辑。")
})
