// A user reaches a vehicle over every kind of link, and over bad ones.
import { createSocket } from "node:dgram"
import { once } from "node:events"
import { afterAll, beforeAll, expect, test } from "vitest"
import { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import { listenTcp, listenUdp, listenWebSocket, plugIn, speakUdp } from "../vehicle/sockets"
import { type Application, startApplication } from "./startApplication"

let app: Application
beforeAll(async () => {
  app = await startApplication()
})
afterAll(() => app.close())

const parameters = {
  ATC_RAT_RLL_D: 0.0036,
  ...Object.fromEntries(Array.from({ length: 200 }, (_, index) => [`TEST_${index}`, index])),
}

/** What the user chooses in the list, and types into the form. */
type Address = { readonly kind: string; readonly form: Readonly<Record<string, string>> }
type Reachable = Address & { readonly close: () => unknown }

const connectionBar = () => app.page.getByRole("region", { name: "连接" })
const press = (name: string) => connectionBar().getByRole("button", { name }).click()

async function connect({ kind, form }: Address): Promise<void> {
  await connectionBar().getByLabel("连接方式").selectOption(kind)
  if (Object.keys(form).length > 0) {
    await press("连接设置")
    for (const [label, text] of Object.entries(form)) await app.page.getByLabel(label).fill(text)
    await app.page.getByRole("button", { name: "完成" }).click()
  }
  await press("连接飞控")
}

/** The whole table, in the words of the status bar. */
const allRead = (vehicle: ScriptedVehicle) =>
  app.page.getByText(`${vehicle.parameters.size} / ${vehicle.parameters.size} · 100%`).waitFor()

async function freeUdpPort(): Promise<number> {
  const socket = createSocket("udp4").bind(0)
  await once(socket, "listening")
  const { port } = socket.address()
  socket.close()
  return port
}

test.each<[string, (vehicle: ScriptedVehicle) => Promise<Reachable>]>([
  [
    "TCP",
    async vehicle => {
      const { port, close } = await listenTcp(vehicle)
      return { kind: "tcp", form: { 目标主机地址: "127.0.0.1", 目标端口: String(port) }, close }
    },
  ],
  [
    "UDP, listening",
    async vehicle => {
      const port = await freeUdpPort()
      const { close } = await speakUdp(vehicle, port)
      return { kind: "udp", form: { 本地监听端口: String(port) }, close }
    },
  ],
  [
    "UDP, speaking first",
    async vehicle => {
      const { port, close } = await listenUdp(vehicle)
      return { kind: "udpout", form: { 目标主机地址: "127.0.0.1", 目标端口: String(port) }, close }
    },
  ],
  [
    "a WebSocket",
    async vehicle => {
      const { port, close } = await listenWebSocket(vehicle)
      return { kind: "websocket", form: { "WebSocket 地址": `ws://127.0.0.1:${port}` }, close }
    },
  ],
  [
    "a serial port",
    async vehicle => {
      const { path, close } = await plugIn(vehicle)
      // A terminal is a port like any other, but the system doesn't list it.
      const serialPorts = (path: string) =>
        Object.assign(globalThis.corvaneLive ?? {}, { serialPorts: async () => [{ id: path, label: path }] })
      await app.page.evaluate(serialPorts, path)
      await connectionBar().getByLabel("连接方式").focus()
      return { kind: `serial:${path}`, form: {}, close }
    },
  ],
])("over %s a vehicle is reached, read, changed, left and reached again", async (_name, offer) => {
  const vehicle = new ScriptedVehicle({ parameters })
  const { close, ...address } = await offer(vehicle)
  await connect(address)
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
  await press("断开连接")
  await app.page.getByText("未连接", { exact: true }).waitFor()
  await close()
  vehicle.close()
})
