import { expect, test, vi } from "vitest"
import { manifestAt, sample } from "../../../test/firmware/samples"
import { COPTER_4_6_0, makeMatekH743, restartsAsked } from "../../../test/firmware/scriptedBoard"
import { linkVehicle } from "../../../test/support/meetVehicle"
import { readFileMessage } from "../../../test/vehicle/files"
import type { VehicleOptions } from "../../../test/vehicle/ScriptedVehicle"
import { FIRMWARE_SERVER_ORIGIN } from "../../basics/outsideAddresses"
import type { DesktopBridge } from "../../contracts/desktop"
import { createBrowserPlatform } from "../../shell/platform/createBrowserPlatform"
import { parseFirmwareManifest } from "../builds/manifest"
import { createFirmwareWorkflow } from "../createFirmwareWorkflow"
import { DownloadCache } from "./DownloadCache"

const OLD_FILE = Uint8Array.of(1, 2, 3)

async function meetBoard({ usb = false, ...options }: VehicleOptions & { usb?: boolean } = {}) {
  const { entries } = parseFirmwareManifest(manifestAt(FIRMWARE_SERVER_ORIGIN))
  const server = {
    list: vi.fn(async () => ({ entries, releaseTypes: [] })),
    download: vi.fn(async (address: string) => sample(address.slice(address.lastIndexOf("/") + 1))),
  }
  const platform = {
    ...createBrowserPlatform(),
    getDesktopBridge: () => ({ firmware: server }) as unknown as DesktopBridge,
  }
  const { session: firmware } = createFirmwareWorkflow(platform, async () => firmware.detach())
  const { clock, vehicle, runtime } = await linkVehicle({
    ...COPTER_4_6_0,
    files: { "/ardupilot.abin": OLD_FILE },
    ...options,
  })
  makeMatekH743(vehicle)
  firmware.attach(runtime, usb)
  firmware.setActive(true)
  await Promise.all([
    runtime.requestParameterList({ strategy: "parameter-protocol" }),
    clock.passAsync(4000, 10),
  ])
  /** The failure's text, or none. */
  const finish = async (operation: Promise<void>) =>
    (await Promise.all([operation.then(() => "", String), clock.passAsync(10_000, 5)]))[0]
  const download = () => firmware.downloadBuild(firmware.getSnapshot().builds[0]?.url ?? "")
  return { clock, vehicle, firmware, server, finish, download }
}

type Board = Awaited<ReturnType<typeof meetBoard>>

test.each<[string, Parameters<typeof meetBoard>[0], string]>([
  ["an old copter on a radio", {}, "Copter sd V4.6.3"],
  ["a copter that is up to date, on USB", { version: [4, 6, 3, 255], usb: true }, "Copter usb undefined"],
  ["a helicopter", { type: 4 }, "Heli sd V4.6.3"],
  ["a multicopter with a helicopter's frame", { parameters: { FRAME_CLASS: 6 } }, "Copter sd V4.6.3"],
  ["a submarine", { type: 12 }, "Copter sd undefined"],
])("chooses and offers what suits %s", async (_name, options, expected) => {
  const { firmware } = await meetBoard(options)
  const { target, vehicle, mode, update } = firmware.getSnapshot()
  expect([target?.name, `${vehicle} ${mode} ${update?.version}`]).toEqual(["MatekH743", expected])
})

test("the target follows the board last connected, and what was loaded for the one before goes, with a word", async () => {
  const { firmware, download } = await meetBoard({ usb: true })
  firmware.configure({ mode: "dfu" })
  await download()
  expect(firmware.getSnapshot().loaded?.kind).toBe("hex")
  const next = await linkVehicle(COPTER_4_6_0)
  next.vehicle.banner = [...next.vehicle.banner, "Pixhawk6X 00280030 3335510E 39363634"]
  firmware.attach(next.runtime, true)
  await Promise.all([
    next.runtime.requestParameterList({ strategy: "parameter-protocol" }),
    next.clock.passAsync(4000, 10),
  ])
  firmware.detach()
  expect(firmware.getSnapshot()).toMatchObject({
    target: { name: "Pixhawk6X" },
    loaded: undefined,
    notice: expect.stringContaining("先前载入的固件已移除"),
  })
})

test("another kind of vehicle with the same board is offered its own firmware, and only official files go", async () => {
  const { firmware, download } = await meetBoard()
  const meet = async (type: number) => {
    const next = await linkVehicle({ ...COPTER_4_6_0, type })
    makeMatekH743(next.vehicle)
    firmware.attach(next.runtime, false)
    await next.clock.passAsync(4000, 10)
    return next
  }
  await download()
  const plane = await meet(1)
  expect(firmware.getSnapshot()).toMatchObject({ vehicle: "Plane", loaded: undefined })
  // What is chosen while its parameters are read stays.
  firmware.configure({ vehicle: "Rover" })
  await Promise.all([
    plane.runtime.requestParameterList({ strategy: "parameter-protocol" }),
    plane.clock.passAsync(4000, 10),
  ])
  expect(firmware.getSnapshot().vehicle).toBe("Rover")
  await firmware.loadFile("own.apj", sample("arducopter.apj"))
  await meet(2)
  expect(firmware.getSnapshot()).toMatchObject({ vehicle: "Copter", loaded: { name: "own.apj" } })
})

test("asks once for a board that has no builds, and drops an update that is found after the link has ended", async () => {
  const { clock, firmware, server } = await meetBoard()
  server.list.mockClear().mockResolvedValueOnce({ entries: [], releaseTypes: [] })
  firmware.configure({ target: " pixhawk6x " })
  await clock.passAsync(3000, 10)
  expect(server.list).toHaveBeenCalledOnce()
  const checked = firmware.checkUpdate()
  firmware.detach()
  await checked
  expect(firmware.getSnapshot()).toMatchObject({ update: undefined, current: { name: "MatekH743" } })
})

const [WRITE_FILE, BURST_READ] = [7, 15]
const duringUpload = ({ vehicle }: Board, happen: () => void) =>
  vehicle.whenHearing("FILE_TRANSFER_PROTOCOL", {
    where: said => readFileMessage(said).operation === WRITE_FILE && [happen()].length === 0,
  })

test.each<[string, (board: Board) => unknown, string]>([
  [
    "a wrong read-back",
    ({ vehicle }) =>
      vehicle.whenHearing("FILE_TRANSFER_PROTOCOL", {
        where: said =>
          readFileMessage(said).operation === BURST_READ &&
          !vehicle.files.get("/ardupilot-upload.tmp")?.fill(0, 200, 201),
      }),
    "SD 卡回读与固件内容不一致",
  ],
  ["a lost link", board => duringUpload(board, () => board.vehicle.hangUp()), "Error"],
  [
    "arming",
    board =>
      duringUpload(board, () => board.vehicle.say("HEARTBEAT", { type: 2, autopilot: 3, base_mode: 209 })),
    "飞控已解锁",
  ],
  [
    "a folder in the way",
    ({ vehicle }) => vehicle.directories.add("/ardupilot-upload.tmp"),
    "升级目标路径不是文件",
  ],
])(
  "after %s, the old file on the SD card is untouched and no restart is asked for",
  async (_name, mishap, failure) => {
    const board = await meetBoard()
    await board.download()
    mishap(board)
    expect(await board.finish(board.firmware.flash({ confirmed: true }))).toContain(failure)
    expect([board.vehicle.files.get("/ardupilot.abin"), restartsAsked(board.vehicle)]).toEqual([OLD_FILE, []])
    expect(board.firmware.getSnapshot()).toMatchObject({ busy: "", notice: "", sdReady: true })
  },
)

test("a write holds the link and the window, and a refused restart says that the file is in place", async () => {
  const { vehicle, firmware, download, finish } = await meetBoard()
  await download()
  vehicle.onCommand(246, 4)
  const flashed = finish(firmware.flash({ confirmed: true }))
  expect([firmware.getSnapshot().writing, firmware.held().closing]).toEqual([true, expect.any(String)])
  expect(await flashed).toContain("再次上电可能触发升级")
})

test.each<[string, (board: Board) => void]>([
  ["name", ({ vehicle }) => vehicle.text("MatekH743-bdshot 00280030 3335510E 39363634")],
  [
    "id",
    ({ vehicle }) =>
      vehicle.say("AUTOPILOT_VERSION", { ...vehicle.autopilotVersion, board_version: 140 << 16 }),
  ],
])("a build doesn't go onto the SD card of a board with another %s", async (_name, introduce) => {
  const board = await meetBoard()
  introduce(board)
  await board.clock.passAsync(100, 10)
  board.firmware.configure({ target: "MatekH743" })
  await board.firmware.refreshBuilds()
  await board.download()
  expect(await board.finish(board.firmware.flash({ confirmed: true }))).toContain("必须匹配当前飞控准确型号")
})

test("a HEX file without a bootloader is not loaded: a full erase would leave a board that can't start", async () => {
  const { firmware } = await meetBoard({ usb: true })
  const behindBootloader = new TextEncoder().encode(":020000040802F0\n:0100000000FF\n:00000001FF")
  await expect(firmware.loadFile("arducopter.hex", behindBootloader)).rejects.toThrow("包含 Bootloader")
  expect(firmware.getSnapshot().loaded).toBeUndefined()
})

test("the user's own file passes for an official build only if it holds the same image", async () => {
  const { firmware } = await meetBoard()
  const other = JSON.stringify({ board_id: 1013, image: "eJxjZGJmAQAAGAAL" })
  await firmware.loadFile("own.apj", Buffer.from(other))
  await firmware.probeSd("")
  expect(firmware.getSnapshot()).toMatchObject({
    sdReady: false,
    sdStatus: expect.stringContaining("镜像不一致"),
  })
  expect(firmware.getSnapshot().loaded).not.toHaveProperty("source")
  await firmware.loadFile("own.apj", sample("arducopter.apj"))
  await firmware.probeSd("")
  expect(firmware.getSnapshot()).toMatchObject({ sdReady: true, loaded: { version: "V4.6.3" } })
})

test("fetches the form that the mode needs, each once, and only official files for its own vehicles", async () => {
  const { firmware, server, download } = await meetBoard({ usb: true })
  server.download.mockImplementationOnce(async () => {
    // Only a write holds the link and the window.
    expect([firmware.getSnapshot().writing, firmware.held().closing]).toEqual([false, undefined])
    firmware.detach()
    return sample("arducopter.apj")
  })
  for (const mode of ["usb", "dfu", "sd", "dfu"] as const) {
    firmware.configure({ mode })
    await download()
  }
  expect(firmware.getSnapshot()).toMatchObject({ cache: { count: 3 }, loaded: { kind: "hex", size: 1325 } })
  const [build] = firmware.getSnapshot().builds
  for (const url of [
    `${FIRMWARE_SERVER_ORIGIN}.example/Copter/a.apj`,
    `${FIRMWARE_SERVER_ORIGIN}/Copter/../Sub/a.apj`,
  ]) {
    server.list.mockResolvedValueOnce({ entries: build ? [{ ...build, url }] : [], releaseTypes: [] })
    await firmware.refreshBuilds()
    await expect(download()).rejects.toThrow("仅允许官方")
  }
  expect(server.download).toHaveBeenCalledTimes(3)
})

test.each([
  ["bootloader", 0, "", false],
  ["bootloader", 4, "Error", false],
  ["reboot", 4, "Error", true],
  ["reset", 4, "参数已请求恢复默认，但重启未确认", true],
] as const)(
  "the command %s, answered with %i, ends with %j; still connected: %s",
  async (kind, result, failure, connected) => {
    const { vehicle, firmware, finish } = await meetBoard({ usb: true })
    vehicle.onCommand(246, result)
    const outcome = await finish(firmware.command(kind, true))
    expect([failure ? outcome.includes(failure) : outcome === "", firmware.getSnapshot().connected]).toEqual([
      true,
      connected,
    ])
  },
)

test("a factory reset whose answer is lost may have happened, and says so", async () => {
  const { vehicle, firmware, finish } = await meetBoard({ usb: true })
  vehicle.whenSaying("COMMAND_ACK", { where: ({ command }) => command === 245, lose: true })
  expect(await finish(firmware.command("reset", true))).toContain("参数可能已清除，下次启动后恢复默认")
  expect(restartsAsked(vehicle)).toEqual([])
})

test("refuses what would cut a radio link for good, or take a port that is in use", async () => {
  const onRadio = await meetBoard()
  expect(() => onRadio.firmware.configure({ mode: "usb" })).toThrow("非 USB 连接仅支持 SD 卡升级。")
  await expect(onRadio.firmware.command("dfu", true)).rejects.toThrow("该入口仅用于 USB 连接")
  const { firmware, download } = await meetBoard({ usb: true })
  await download()
  await expect(firmware.flash({ confirmed: true })).rejects.toThrow("请先点击“进入 Bootloader”")
  firmware.configure({ mode: "dfu" })
  await expect(firmware.flash({ confirmed: true, eraseConfirmed: true })).rejects.toThrow("请先进入 DFU")
  firmware.detach()
  await expect(firmware.flash({ confirmed: true })).rejects.toThrow("请确认清除全部配置")
})

test("the cache gives up its oldest files for a new one, and takes none that is too large", () => {
  const cache = new DownloadCache()
  for (const [address, mib] of Object.entries({ a: 60, b: 60, c: 10, d: 70 }))
    cache.add(address, new Uint8Array(mib * 2 ** 20))
  expect([..."abcd"].filter(address => cache.get(address))).toEqual(["b", "c"])
})
