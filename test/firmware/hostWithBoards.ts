// The real host, with the ports, USB devices and firmware server of a test in place of the world's. Workbench.ts
// builds and starts it, and answers its questions.
import { deserialize, serialize } from "node:v8"
import { FIRMWARE_SERVER_ORIGIN } from "../../src/basics/outsideAddresses"
import type { UsbDevice } from "../../src/contracts/usb"
import { DesktopStartup } from "../../src/host/DesktopStartup"
import type { AttachedUsbDevice } from "../../src/host/firmware/usbAccess"
import { readStartOptions } from "../../src/host/startOptions"

const workbench = process.env.WORKBENCH_ORIGIN ?? ""
const realFetch = fetch

async function ask(question: string, ...args: unknown[]) {
  const response = await realFetch(`${workbench}/ask`, { method: "POST", body: serialize([question, args]) })
  const { value, failure } = deserialize(Buffer.from(await response.arrayBuffer()))
  if (failure) throw failure
  return value
}

globalThis.fetch = async (address, options) =>
  realFetch(String(address).replace(FIRMWARE_SERVER_ORIGIN, await ask("firmwareOrigin")), options)

async function connect(): Promise<UsbDevice> {
  const call =
    (name: string) =>
    (...args: unknown[]) =>
      ask("usb", name, args)
  return new Proxy(await ask("usbFacts"), {
    get: (facts, name: string) => (name in facts || name === "then" ? facts[name] : call(name)),
  })
}

const application = new DesktopStartup(
  readStartOptions(process.argv.slice(2), process.env, process.cwd()),
  "1.0.0",
  {
    listSerialPorts: () => ask("serialPorts"),
    listUsbDevices: async () =>
      (await ask("usbDevices")).map((device: AttachedUsbDevice) => ({ ...device, connect })),
  },
)
process.on("SIGTERM", () => void application.quit(0))
await application.run()
