// Behind a UDP link that stays up, the vehicle restarts and is exchanged for another.
import { createSocket } from "node:dgram"
import { once } from "node:events"
import { afterAll, beforeAll, expect, test } from "vitest"
import defaults from "../recordings/parameterDefaults.json"
import { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import { type Listening, speakUdp } from "../vehicle/sockets"
import { type Application, startApplication } from "./startApplication"

/**
 * Keeps one UDP link and one application through all the tests, while the vehicle behind the link
 * reboots or becomes another. No test connects again, so the page has to notice each change by
 * itself. The tests depend on their order: the vehicle remembers the writes it has heard, and the
 * second test expects the first one's among them.
 */
const vehicle = new ScriptedVehicle({ version: [4, 6, 3, 255], parameters: defaults.Copter })
let link: Listening
let app: Application

beforeAll(async () => {
  app = await startApplication()
  const port = await freeUdpPort()
  link = await speakUdp(vehicle, port)
  await app.page.evaluate(port => globalThis.corvaneLive?.connect("udp", { localPort: port }), String(port))
  await app.page.getByRole("switch", { name: "专家模式" }).click()
  await app.page.getByRole("button", { name: "参数表", exact: true }).click()
  await tableOf("Copter")
})

afterAll(async () => {
  await app.close()
  await link.close()
  vehicle.close()
})

/**
 * Port 0 lets the system choose a free port, which is known once the socket listens. The socket is
 * closed before the number is returned, so that the application can bind the port itself.
 */
async function freeUdpPort(): Promise<number> {
  const socket = createSocket("udp4").bind(0, "127.0.0.1")
  await once(socket, "listening")
  const { port } = socket.address()
  await once(socket.close(), "close")
  return port
}

/**
 * The size is read from the vehicle at each call, so this waits for a table as long as the
 * vehicle's present list, under the right kind.
 */
const tableOf = (kind: string) =>
  app.page.getByText(`${kind} · 4.6 · ${vehicle.parameters.size} 项`).waitFor()

/**
 * Stages without sending: the vehicle hears nothing before writeStaged.
 */
async function stage(id: string, value: string): Promise<void> {
  await app.page.getByRole("searchbox", { name: "搜索参数" }).fill(id)
  await app.page.getByRole("textbox", { name: `${id} 预修改` }).fill(value)
}

async function writeStaged(): Promise<void> {
  await app.page.getByRole("button", { name: "统一写入" }).click()
  await app.page.getByRole("button", { name: "写入并回读" }).click()
  await app.page.getByText(/已写入并回读确认 \d+ 项。/).waitFor()
}

test("after a restart the table is read anew and can be written", async () => {
  // With one parameter fewer, the heading from before the restart no longer fits. If there were N,
  // tableOf now waits for N − 1, which a table that was not read anew can't show.
  vehicle.parameters.delete("ACRO_BAL_ROLL")
  vehicle.reboot(500)
  await tableOf("Copter")
  await stage("RC1_MIN", "1090")
  await writeStaged()
  expect(vehicle.parameters.get("RC1_MIN")?.value).toBe(1090)
})

test("a plane in the copter's place has its own table, and gets nothing that was staged for the copter", async () => {
  await stage("RC2_MIN", "1080")
  vehicle.exchange({ type: 1, uid: 50, parameters: defaults.Plane }, 500)
  await tableOf("Plane")
  await stage("RC6_MIN", "1070")
  await writeStaged()
  // RC1_MIN is left from the test before. RC2_MIN was staged for the copter and must be missing,
  // though a write was confirmed after it.
  await expect
    .poll(() => vehicle.heard("PARAM_SET").map(({ param_id }) => param_id))
    .toEqual(["RC1_MIN", "RC6_MIN"])
})

test("a question whether to clear the card goes away with its vehicle", async () => {
  await app.page.getByRole("button", { name: "MAVFTP 文件", exact: true }).click()
  await app.page.getByRole("button", { name: "格式化存储器" }).click()
  const question = app.page.getByRole("button", { name: "格式化并清空" })
  // The question must be seen first, since waiting for "detached" succeeds at once when nothing is
  // there.
  await question.waitFor()
  vehicle.exchange({ uid: 60 })
  await question.waitFor({ state: "detached" })
})
