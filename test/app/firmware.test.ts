// A user finds, fetches and writes firmware, in each of the three ways, and tries again after a failure.
import type { ServerResponse } from "node:http"
import { deflateSync } from "node:zlib"
import { afterAll, afterEach, beforeAll, expect, test } from "vitest"
import { StandInBootloader } from "../firmware/StandInBootloader"
import { StandInDfuDevice } from "../firmware/StandInDfuDevice"
import { holdsOnly, sample, samplePath } from "../firmware/samples"
import { COPTER_4_6_0, makeMatekH743, restartsAsked } from "../firmware/scriptedBoard"
import { Workbench } from "../firmware/Workbench"
import { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import { connectVehicle } from "./user"

let bench: Workbench
const endings: (() => unknown)[] = []
beforeAll(async () => {
  bench = await Workbench.start()
})
afterEach(async () => {
  await bench.app.page.reload()
  for (const end of endings.splice(0)) await end()
})
afterAll(() => bench.close())

const at = (selector: string) => bench.app.page.locator(selector)
const press = (name: string) => bench.app.page.getByRole("button", { name, exact: true }).click()
const says = (selector: string, text: string) => at(selector).filter({ hasText: text }).waitFor()
const FLASHED = "固件已写入并校验，已请求启动。请重新连接确认版本。"

async function openPage(): Promise<void> {
  await at("[data-page=settings]").click()
  await press("固件升级与刷写")
}

async function importFile(name: string): Promise<void> {
  await at("#fw-file:enabled").setInputFiles(samplePath(name))
  await says("#fw-loaded", name)
}

async function flashOverUsb(board: StandInBootloader) {
  const cable = await board.plugIn()
  endings.push(() => cable.close())
  bench.ports = [cable.path]
  await press("刷新端口")
  await at("#fw-port").selectOption(cable.path)
  await press("开始 USB 刷写")
  await press("开始刷写")
  return cable
}

/** Resolves when the board has taken a first piece, and leaves that one unanswered. */
const stopsInMidWrite = (board: StandInBootloader) =>
  new Promise<void>(resolve => {
    board.onCommand = command => {
      if (command !== 0x27) return true
      board.onCommand = () => true
      resolve()
      return false
    }
  })

test("a newer firmware is announced, listed, and placed on the SD card over a link that loses messages", async () => {
  const vehicle = makeMatekH743(new ScriptedVehicle({ ...COPTER_4_6_0, files: { "/ardupilot.abin": "old" } }))
  endings.push(await connectVehicle(bench.app.page, vehicle))
  await bench.app.page.getByTitle("发现 MatekH743 新版固件 V4.6.3").click()

  const builds = at("#fw-build option")
  await expect.poll(() => builds.count(), { timeout: 30_000 }).toBe(5)
  expect(await builds.first().textContent()).toContain("V4.8.0-dev")
  expect(await at("#fw-build option:checked").textContent()).toContain("V4.6.3")
  await at("#fw-vehicle").selectOption("Heli")
  await expect.poll(() => builds.count(), { timeout: 30_000 }).toBe(2)
  await at("#fw-vehicle").selectOption("Copter")
  await press("下载所选固件")
  await says("#fw-sd-status", "此构建提供 ABIN")

  let onCardAtRestart: Uint8Array | undefined
  vehicle.onCommand(246, () => {
    onCardAtRestart = vehicle.files.get("/ardupilot.abin")
    return 0
  })
  let answers = 0
  vehicle.whenSaying("FILE_TRANSFER_PROTOCOL", { where: () => ++answers % 20 === 5, lose: true })
  await press("上传并启动 SD 升级")
  await press("开始刷写")
  await says("#fw-feedback", "已上传校验并请求 SD 升级")
  expect(onCardAtRestart && Buffer.from(onCardAtRestart)).toEqual(sample("arducopter.abin"))
  expect(restartsAsked(vehicle)).toEqual([3])
  await says(".page-head", "当前未连接")
  expect(await at("#link-status").textContent()).toBe("未连接")
})

test("over USB, the page and the link are held; after a pulled cable or a page that went, the next attempt succeeds", async () => {
  const board = new StandInBootloader()
  await openPage()
  await importFile("arducopter.apj")
  let stopped = stopsInMidWrite(board)
  const cable = await flashOverUsb(board)
  await stopped
  const held = await bench.app.page.evaluate(async () => {
    document.querySelector<HTMLElement>("[data-page=docs]")?.click()
    const refusal = await corvaneLive?.connect("demo", {}).catch((failure: Error) => failure.message)
    return [document.querySelector("h1")?.textContent, refusal]
  })
  expect(held).toEqual(["固件升级与刷写", "请等待固件操作完成。"])
  cable.close()
  await at("#fw-feedback.fw-error").waitFor()

  stopped = stopsInMidWrite(board)
  await flashOverUsb(board)
  await stopped
  // As when it crashes: a user who wants to leave now is asked.
  await bench.app.page.evaluate(() => {
    BeforeUnloadEvent.prototype.preventDefault = () => undefined
  })
  await bench.app.page.reload()
  expect(board.started).toBe(false)

  await openPage()
  await importFile("arducopter.apj")
  await flashOverUsb(board)
  await says("#fw-feedback", FLASHED)
  expect(holdsOnly(board.flash, sample("image.bin"))).toBe(true)
})

test("over DFU, nothing starts before the tick for this very file, and the device leaves DFU without a stall", async () => {
  const device = new StandInDfuDevice()
  bench.dfuDevice = device
  await openPage()
  await importFile("arducopter_with_bl.hex")
  await press("刷新端口")
  await at("#fw-dfu").selectOption({ label: "STM32  BOOTLOADER · 200364500000" })
  await at("#fw-dfu:enabled").waitFor()
  expect(await at("#fw-dfu option").count()).toBe(2)
  expect(await at("#fw-flash").isDisabled()).toBe(true)
  await at("#fw-erase").check()
  await importFile("arducopter_with_bl.hex")
  await at("#fw-erase:enabled:not(:checked)").waitFor()
  await at("#fw-erase").check()
  await press("开始 DFU 刷写")
  await says("dialog", "将刷写 arducopter_with_bl.hex（版本未知）至 所选 DFU 设备")
  await press("开始刷写")
  await says("#fw-feedback", "已写入并校验 STM32")
  expect(holdsOnly(device.flash.subarray(1024), sample("image.bin"))).toBe(true)
  expect(device).toMatchObject({ started: true, stalls: 0, opened: false })
})

test("a download that goes wrong ends with a sentence and nothing loaded, and can be repeated", async () => {
  await openPage()
  await at("#fw-target").fill("matekh743")
  await at("#fw-target").press("Enter")
  await at("#fw-download:enabled").waitFor()
  const bomb = JSON.stringify({
    board_id: 1013,
    image: deflateSync(Buffer.alloc(2 ** 24 + 1)).toString("base64"),
  })
  const mishaps: [string, (response: ServerResponse) => unknown][] = [
    [
      "Only the official HTTPS",
      response => response.writeHead(302, { location: "https://localhost/a.apj" }).end(),
    ],
    [
      "无法从固件服务器完成下载",
      response => response.writeHead(200, { "content-length": 900 }).write("{", () => response.destroy()),
    ],
    ["safety cap during decompression", response => response.end(bomb)],
    ["certificate", response => response.end(sample("arducopter.apj"))],
  ]
  for (const [sentence, answer] of mishaps) {
    bench.serve = (_path, response) => [answer(response)]
    bench.untrusted = sentence === "certificate"
    await press("下载所选固件")
    await says("#fw-feedback.fw-error", sentence)
    expect(await at("#fw-loaded").textContent()).toBe("尚未载入固件")
  }
  bench.untrusted = false
  await press("下载所选固件")
  await says("#fw-loaded", "Board ID 1013")
})
