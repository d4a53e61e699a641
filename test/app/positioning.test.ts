// A user feeds the vehicle corrections, moves an antenna, and sends the Remote ID data.

import { once } from "node:events"
import { type AddressInfo, createServer } from "node:net"
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest"
import { WebSocketServer } from "ws"
import { CORRECTIONS, carriedBytes, RECORDED_MESSAGES } from "../support/corrections"
import { recordedCopter } from "../support/recordedCopter"
import { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import { type Listening, listenTcp, plugIn } from "../vehicle/sockets"
import { type Application, startApplication } from "./startApplication"
import { connectOverTcp, userOf, waitForParameters } from "./user"

const vehicle = new ScriptedVehicle({
  version: [4, 6, 3, 255],
  parameters: { ...recordedCopter, DID_ENABLE: 1 },
})
const PATIENT = { timeout: 20_000 }
let link: Listening
let app: Application

const { press } = userOf(() => app.page)
const entry = (label: string) => app.page.getByLabel(label, { exact: true })
const shows = (text: string) => app.page.getByText(text).waitFor()

beforeAll(async () => {
  link = await listenTcp(vehicle)
  app = await startApplication()
  await connectOverTcp(app.page, link.port)
  await waitForParameters(app.page)
  await press("RTK")
})

afterAll(async () => {
  await app.close()
  await link.close()
  vehicle.close()
})

test("corrections from a caster reach the vehicle, and the password stays in its field", async () => {
  let request = ""
  let correct = () => {}
  const caster = createServer(socket =>
    socket.once("data", bytes => {
      request = String(bytes)
      socket.write("ICY 200 OK\r\n$GNTXT,a base that surveys itself in\r\n")
      correct = () => void socket.write(CORRECTIONS)
    }),
  ).listen(0, "127.0.0.1")
  onTestFinished(() => void caster.close())
  await once(caster, "listening")
  const { port } = caster.address() as AddressInfo
  await app.page.selectOption("#source-kind", "ntrip")
  const typed = {
    密码: "pass",
    "Caster 主机": "127.0.0.1",
    端口: String(port),
    挂载点: "/RTCM3",
    用户名: "user",
  }
  for (const [label, text] of Object.entries(typed)) await entry(label).fill(text)
  await press("开始注入")
  await shows("尚未收到 RTCM3 差分帧")
  correct()
  await shows("已发送 10 帧 / 3804 字节")
  await shows("1005 × 1 · 1006 × 1 · 1033 × 1 · 1077 × 7")
  expect(request).toBe(
    `GET /RTCM3 HTTP/1.0\r\nHost: 127.0.0.1:${port}\r\nUser-Agent: NTRIP Corvane/1.0\r\nAccept: */*\r\n` +
      "Authorization: Basic dXNlcjpwYXNz\r\nConnection: close\r\n\r\n",
  )
  await expect.poll(() => vehicle.heard("GPS_RTCM_DATA"), PATIENT).toEqual(RECORDED_MESSAGES)
  expect(await entry("密码").inputValue()).toBe("pass")
  expect(await app.page.content()).not.toMatch(/["'>]pass["'<]/)
  await press("停止注入")
})

test("so do those from a bridge, until it sends text", async () => {
  const bridge = new WebSocketServer({ host: "127.0.0.1", port: 0 })
  onTestFinished(() => bridge.close())
  await once(bridge, "listening")
  bridge.on("connection", socket => socket.send(CORRECTIONS))
  await app.page.selectOption("#source-kind", "websocket")
  await entry("二进制 RTCM 网桥 URL").fill(`ws://127.0.0.1:${(bridge.address() as AddressInfo).port}`)
  await press("开始注入")
  await expect
    .poll(() => carriedBytes(vehicle.heard("GPS_RTCM_DATA").slice(28)), PATIENT)
    .toEqual(CORRECTIONS)
  for (const socket of bridge.clients) socket.send("hello")
  await shows("网桥必须提供二进制 RTCM 数据。")
})

test("a parameter is written only after a yes", async () => {
  const field = app.page.locator("#param-GPS1_POS_X")
  const propose = async () => {
    await field.fill("0.07")
    await field.press("Enter")
    await shows("GPS1_POS_X：0 → 0.07")
  }
  await propose()
  await press("取消")
  await expect.poll(() => field.inputValue(), PATIENT).toBe("0")
  expect(vehicle.heard("PARAM_SET")).toEqual([])
  await propose()
  await press("确认")
  await shows("已写入并回读确认。")
  expect(vehicle.parameters.get("GPS1_POS_X")?.value).toBe(Math.fround(0.07))
  await expect.poll(() => field.inputValue(), PATIENT).toBe("0.07")
})

test("Remote ID goes on behind another screen, and the next link knows nothing of it", async () => {
  await press("RID")
  await entry("UAS ID").fill("SN1234567890")
  await entry("操作员纬度（°）").fill("31.2304")
  await entry("操作员经度（°）").fill("121.4737")
  await entry("操作员 WGS84 高度（m；未知 -1000）").fill("-1000")
  await press("确认并开始发送")
  await press("确认")
  await app.page.getByText("每秒发送", { exact: true }).waitFor()
  await press("飞控信息")
  expect(await vehicle.nextHeard("OPEN_DRONE_ID_SYSTEM")).toMatchObject({ operator_latitude: 312304000 })

  await connectOverTcp(app.page, link.port)
  await waitForParameters(app.page)
  await press("RID")
  await shows("已发送 0 条消息")
  expect(await entry("UAS ID").inputValue()).toBe("")
})

test("the vehicle's own port is refused as a base", async () => {
  const onCable = new ScriptedVehicle({ parameters: { RC1_MIN: 1100 } })
  const { path, close } = await plugIn(onCable)
  onTestFinished(() => {
    close()
    onCable.close()
  })
  await app.page.evaluate(path => corvaneLive?.connect("serial", { path }), path)
  await waitForParameters(app.page)
  const starting = app.page.evaluate(
    path => corvaneLive?.positioningAdapter.start({ kind: "serial", path, baud: 115_200 }),
    path,
  )
  await expect(starting).rejects.toThrow("基站必须使用独立串口，不能占用当前飞控连接。")
})
