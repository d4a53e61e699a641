// An expert changes a parameter and replaces a script on a vehicle behind a real socket.
import { afterAll, beforeAll, expect, test } from "vitest"
import defaults from "../recordings/parameterDefaults.json"
import { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import { type Listening, listenTcp } from "../vehicle/sockets"
import { type Application, startApplication } from "./startApplication"

const vehicle = new ScriptedVehicle({
  version: [4, 6, 3, 255],
  parameters: defaults.Copter,
  files: { "/APM/scripts/hello.lua": "print('old')" },
})
let link: Listening
let app: Application

beforeAll(async () => {
  link = await listenTcp(vehicle)
  app = await startApplication()
  await app.page.evaluate(
    port => globalThis.corvaneLive?.connect("tcp", { host: "127.0.0.1", port: String(port) }),
    link.port,
  )
  await app.page.getByRole("switch", { name: "专家模式" }).click()
})

afterAll(async () => {
  await app.close()
  await link.close()
  vehicle.close()
})

test("a gain is found, changed, confirmed and read back", async () => {
  const { page } = app
  await page.getByRole("button", { name: "参数表", exact: true }).click()
  await page.getByText(`Copter · 4.6 · ${vehicle.parameters.size} 项`).waitFor()
  await page.getByRole("searchbox", { name: "搜索参数" }).fill("atc_rat_rll_d")
  await page.getByRole("textbox", { name: "ATC_RAT_RLL_D 预修改" }).fill("0.0042")
  await page.getByRole("button", { name: "统一写入" }).click()
  await page.getByText("ATC_RAT_RLL_D: 0.0036 → 0.0042").waitFor()
  await page.getByRole("button", { name: "写入并回读" }).click()
  await page.getByText("已写入并回读确认 1 项。").waitFor()
  expect(vehicle.parameters.get("ATC_RAT_RLL_D")?.value).toBe(Math.fround(0.0042))
})

test("the number of the ground station that the vehicle obeys is changed only after a warning", async () => {
  const { page } = app
  await page.getByRole("searchbox", { name: "搜索参数" }).fill("mav_gcs_sysid")
  await page.getByRole("textbox", { name: "MAV_GCS_SYSID 预修改" }).fill("250")
  await page.getByRole("button", { name: "统一写入" }).click()
  await page.getByText("经 USB 也无法用本软件改回").waitFor()
  await page.getByRole("button", { name: "取消", exact: true }).click()
  await page.getByRole("button", { name: "撤销全部" }).click()
  expect(vehicle.heard("PARAM_SET")).toHaveLength(1)
})

test("a script is replaced only when the user says so", async () => {
  const { page } = app
  await page.getByRole("button", { name: "MAVFTP 文件" }).click()
  await page.getByRole("main").getByRole("button", { name: "Lua 脚本" }).first().click()
  await page.getByText("hello.lua").waitFor()
  const chooseFile = page.waitForEvent("filechooser")
  await page.getByRole("button", { name: "上传文件" }).click()
  const script = { name: "hello.lua", mimeType: "text/plain", buffer: Buffer.from("print('new')") }
  await (await chooseFile).setFiles(script)
  await page.getByRole("button", { name: "覆盖", exact: true }).click()
  await page.getByText("已上传 hello.lua").waitFor()
  expect([...vehicle.files].map(([path, bytes]) => [path, new TextDecoder().decode(bytes)])).toEqual([
    ["/APM/scripts/hello.lua", "print('new')"],
  ])
})
