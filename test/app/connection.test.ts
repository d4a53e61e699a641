// A user reaches a vehicle over every kind of link, loses it, and finds it again.
import { createSocket } from "node:dgram"
import { once } from "node:events"
import { afterAll, afterEach, beforeAll, expect, test } from "vitest"
import { ScriptedVehicle, type VehicleOptions } from "../vehicle/ScriptedVehicle"
import { listenTcp, listenUdp, listenWebSocket, plugIn, speakUdp } from "../vehicle/sockets"
import { type Application, startApplication } from "./startApplication"

let app: Application
/** What each test leaves behind. */
const endings: (() => unknown)[] = []
beforeAll(async () => {
  app = await startApplication()
})
afterEach(async () => {
  await app.page.reload()
  for (const end of endings.splice(0)) await end()
})
afterAll(() => app.close())

const parameters = {
  ATC_RAT_RLL_D: 0.0036,
  ...Object.fromEntries(Array.from({ length: 200 }, (_, index) => [`TEST_${index}`, index])),
}

function meetVehicle(options: VehicleOptions = {}): ScriptedVehicle {
  const vehicle = new ScriptedVehicle({ parameters, ...options })
  endings.push(() => vehicle.close())
  return vehicle
}

/** What the user chooses in the list, and types into the form. */
type Address = { readonly kind: string; readonly form?: Readonly<Record<string, string>> }

async function overTcp(vehicle: ScriptedVehicle): Promise<Address> {
  const { port, close } = await listenTcp(vehicle)
  endings.push(close)
  return { kind: "tcp", form: { 目标主机地址: "127.0.0.1", 目标端口: String(port) } }
}

async function overUdpListening(vehicle: ScriptedVehicle): Promise<Address> {
  const socket = createSocket("udp4").bind(0)
  await once(socket, "listening")
  const { port } = socket.address()
  socket.close()
  endings.push((await speakUdp(vehicle, port)).close)
  return { kind: "udp", form: { 本地监听端口: String(port) } }
}

async function overUdpSpeaking(vehicle: ScriptedVehicle): Promise<Address> {
  const { port, close } = await listenUdp(vehicle)
  endings.push(close)
  return { kind: "udpout", form: { 目标主机地址: "127.0.0.1", 目标端口: String(port) } }
}

async function overWebSocket(vehicle: ScriptedVehicle): Promise<Address> {
  const { port, close } = await listenWebSocket(vehicle)
  endings.push(close)
  return { kind: "websocket", form: { "WebSocket 地址": `ws://127.0.0.1:${port}` } }
}

async function overSerialPort(vehicle: ScriptedVehicle): Promise<Address> {
  const { path, close } = await plugIn(vehicle)
  endings.push(close)
  // A terminal is a port like any other, but the system doesn't list it.
  await app.page.evaluate(path => {
    const serialPorts = async () => [{ id: path, label: path }]
    Object.assign(globalThis.corvaneLive ?? {}, { serialPorts })
  }, path)
  // The focus asks for the ports, but joins a listing that is under way, such as the one of the start.
  const list = connectionBar().getByLabel("连接方式")
  const lookAgain = async () => {
    await list.blur()
    await list.focus()
    return list.textContent()
  }
  await expect.poll(lookAgain, { timeout: 30_000 }).toContain(path)
  return { kind: `serial:${path}` }
}

const connectionBar = () => app.page.getByRole("region", { name: "连接" })
const press = (name: string) => connectionBar().getByRole("button", { name }).click()

async function connect({ kind, form }: Address): Promise<void> {
  await connectionBar().getByLabel("连接方式").selectOption(kind)
  if (form) {
    await press("连接设置")
    for (const [label, text] of Object.entries(form)) await app.page.getByLabel(label).fill(text)
    await app.page.getByRole("button", { name: "完成" }).click()
  }
  await press("连接飞控")
}

/** The whole table, in the words of the status bar. */
const allRead = ({ parameters: { size } }: ScriptedVehicle) =>
  app.page.getByText(`${size} / ${size} · 100%`).waitFor()

test.each([
  ["TCP", overTcp],
  ["UDP, listening", overUdpListening],
  ["UDP, speaking first", overUdpSpeaking],
  ["a WebSocket", overWebSocket],
  ["a serial port", overSerialPort],
])("over %s a vehicle is reached, read, changed, left and reached again", async (_name, offer) => {
  const vehicle = meetVehicle()
  await connect(await offer(vehicle))
  await allRead(vehicle)
  await app.page.evaluate(async () => {
    const table = globalThis.corvaneLive?.parameterTable
    table?.setExpertMode(true)
    table?.stage("ATC_RAT_RLL_D", "0.004")
    await table?.apply(table.review().token)
  })
  expect(vehicle.parameters.get("ATC_RAT_RLL_D")?.value).toBe(Math.fround(0.004))
  await press("断开连接")
  await press("连接飞控")
  await allRead(vehicle)
})

test("a value far from the one before is written only when the user says so, while the link lasts", async () => {
  const vehicle = meetVehicle()
  const write = (value = "0.5") =>
    app.page.evaluate(value => {
      const table = globalThis.corvaneLive?.parameterTable
      table?.setExpertMode(true)
      table?.stage("ATC_RAT_RLL_D", value)
      void table?.apply(table.review().token)
    }, value)
  await connect(await overTcp(vehicle))
  await allRead(vehicle)
  await write()
  await app.page.getByRole("dialog").getByRole("button", { name: "取消", exact: true }).click()
  await write()
  expect(vehicle.parameters.get("ATC_RAT_RLL_D")?.value).toBe(0.0036)
  await app.page.getByRole("button", { name: "确认写入 ATC_RAT_RLL_D = 0.5" }).click()
  await expect.poll(() => vehicle.parameters.get("ATC_RAT_RLL_D")?.value).toBe(0.5)
  // The vehicle holds the value a moment before its answer is here.
  await app.page.waitForFunction(() => corvaneLive?.parameterTable.getSnapshot().busy === false)
  await write("2")
  await app.page.getByRole("dialog").waitFor()
  vehicle.hangUp()
  await app.page.getByRole("dialog").waitFor({ state: "detached" })
})

test.each([
  ["demo", "ArduCopter"],
  ["demo-plane", "ArduPlane"],
])("the simulated vehicle %s is reached and read the same way", async (kind, firmware) => {
  await connect({ kind })
  await app.page.getByText(`${firmware} / SYS 1 / COMP 1`).waitFor()
  await app.page.getByText("模拟数据").waitFor()
  await app.page.getByText("参数表 · 加载完成").waitFor()
})

test("a vehicle that dies while it lists its parameters is missed, and one press finds it again", async () => {
  const vehicle = meetVehicle()
  const NO_SUCH_FILE = 10
  vehicle.refuseFile = () => NO_SUCH_FILE
  const stopDying = vehicle.whenSaying("PARAM_VALUE", {
    where: ({ param_index }) => {
      vehicle.silent ||= param_index === 100
      return false
    },
  })
  await connect(await overTcp(vehicle))
  await app.page.getByText("数据已过期").waitFor()
  vehicle.hangUp()
  await app.page.getByText("连接意外断开").first().waitFor()
  stopDying()
  vehicle.silent = false
  await press("重新连接")
  await allRead(vehicle)
})

test("telemetry goes on after a restart, and a link that dropped with it is opened again", async () => {
  const vehicle = meetVehicle()
  await connect(await overTcp(vehicle))
  await allRead(vehicle)
  vehicle.reboot(5500)
  vehicle.telemetry = { ...vehicle.telemetry, SYS_STATUS: { voltage_battery: 12340 } }
  await app.page.getByText("12.34").first().waitFor()

  vehicle.silent = true
  vehicle.hangUp()
  await app.page.getByText("连接意外断开").first().waitFor()
  await app.page.exposeFunction("hearAttempt", (attempt: number) => {
    vehicle.silent = attempt < 2
  })
  await app.page.evaluate(() =>
    globalThis.corvaneLive?.reconnectLastLink(attempt => Reflect.get(globalThis, "hearAttempt")(attempt)),
  )
  await allRead(vehicle)
})

test("an impatient user ends with one link, or with none", async () => {
  const vehicle = meetVehicle()
  const pressTenTimes = () =>
    app.page.evaluate(async () => {
      const button = document.getElementById("connect")
      const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
      for (let press = 0; press < 20; press++) {
        button?.click()
        await pause(press * 5)
      }
      await pause(100)
      return button?.textContent
    })
  await connect(await overTcp(vehicle))
  if ((await pressTenTimes()) === "连接飞控") await press("连接飞控")
  await allRead(vehicle)
  expect(vehicle.linkCount).toBe(1)
  if ((await pressTenTimes()) !== "连接飞控") await app.page.locator("#connect").click()
  await app.page.getByText("未连接", { exact: true }).waitFor()
  await expect.poll(() => vehicle.linkCount).toBe(0)
})

test.each([
  ["飞控信息", "11.11", "22.22"],
  ["参数表", "0.0011", "0.0022"],
])("the open page %s never shows what the vehicle before said", async (page, before, after) => {
  const meet = (system: number, voltage_battery: number, ATC_RAT_RLL_D: number) => {
    const vehicle = meetVehicle({ system, parameters: { ATC_RAT_RLL_D } })
    vehicle.telemetry = { ...vehicle.telemetry, SYS_STATUS: { voltage_battery } }
    return vehicle
  }
  const second = await listenTcp(meet(2, 22220, 0.0022))
  endings.push(second.close)
  const openPage = () => app.page.getByRole("button", { name: page, exact: true }).click()
  await connect(await overTcp(meet(1, 11110, 0.0011)))
  await app.page.getByRole("switch", { name: "专家模式" }).click()
  await openPage()
  await app.page.getByText(before).first().waitFor()
  const sightings = await app.page.evaluateHandle(before => {
    const sightings: string[] = []
    new MutationObserver(() => {
      const text = document.body.textContent ?? ""
      if (text.includes("SYS 2") && text.includes(before)) sightings.push(text)
    }).observe(document.body, { subtree: true, childList: true, characterData: true, attributes: true })
    return sightings
  }, before)
  await app.page.evaluate(port => {
    void globalThis.corvaneLive?.connect("tcp", { host: "127.0.0.1", port: String(port) })
  }, second.port)
  await app.page.getByText("SYS 2").first().waitFor()
  await openPage()
  await app.page.getByText(after).first().waitFor()
  expect(await sightings.jsonValue()).toEqual([])
})
