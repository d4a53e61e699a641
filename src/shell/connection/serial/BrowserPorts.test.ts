// A plain browser lends its ports one by one.
import { afterEach, expect, test, vi } from "vitest"
import { heartbeatOf, portSaying } from "../../../../test/support/serialPort"
import { createControllers } from "../../controllers"
import { createConnection } from "../createConnection"

/** The browser has granted some ports, and the user picks one more when he is asked. */
function openPage(granted: SerialPort[], picked?: SerialPort) {
  const requestPort = async () => {
    if (!picked) throw new Error("No port selected by the user.")
    // A port granted in the chooser must turn up in later getPorts calls too, because bind reads
    // the grants again right after the request.
    granted.push(picked)
    return picked
  }
  // The copy keeps a later push or splice on granted from changing a list that was handed out
  // earlier.
  vi.stubGlobal("navigator", { serial: { getPorts: async () => [...granted], requestPort } })
  return createConnection(createControllers())
}

afterEach(() => vi.unstubAllGlobals())

const usb = { usbVendorId: 0x1209, usbProductId: 0x5740 }

test("a first connect asks for a port, listens for a vehicle, and then offers to name it", async () => {
  const { port, calls } = portSaying(heartbeatOf(2), usb)
  const connection = openPage([], port)
  await connection.connect("serial", {})
  expect(connection.runtimeSnapshot()?.connection.kind).toBe("connected")
  // The first open and close are the probe that listens for a heartbeat; the second open is the
  // link itself.
  expect(calls).toEqual(["open at 115200", "close", "open at 115200"])
  expect([connection.takeSerialNamingPrompt(), connection.takeSerialNamingPrompt()]).toEqual([true, false])
  // The name takes effect before it is stored: rename sets it on the port, and only then does
  // storing fail. So the list below shows it in spite of the error.
  expect(() => connection.renameSerial("数传")).toThrow("名称已在本页生效，但浏览器未允许保存")
  expect(await connection.serialPorts()).toEqual([
    { id: "0", name: "数传", label: "数传 · USB 1209:5740 · MAVLink 已确认", selected: true },
  ])
  await connection.disconnect()
  expect(calls.at(-1)).toBe("close")
})

test("a board that was plugged in again is found by its new handle", async () => {
  const [before, after, other] = [
    portSaying(heartbeatOf(2), usb),
    portSaying(heartbeatOf(2), usb),
    portSaying(heartbeatOf(2)),
  ]
  const granted = [before.port]
  const connection = openPage(granted)
  await connection.connect("serial", {})
  // The old handle is gone and two ports are granted, so there is no single port to fall back on.
  // Only after.port shares the USB ids of the old one, and exactly one match is taken for the same
  // board.
  granted.splice(0, 1, other.port, after.port)
  await connection.connect("serial", {})
  expect(after.calls.at(-1)).toBe("open at 115200")
  await connection.disconnect()
})

test("of several ports none is guessed, but the one with a vehicle can be found", async () => {
  const silent = portSaying(Uint8Array.of())
  const vehicle = portSaying(heartbeatOf(2))
  const connection = openPage([vehicle.port, silent.port])
  // With two grants and no selection choosePort refuses, without opening the chooser.
  await expect(connection.connect("serial", {})).rejects.toThrow("存在多个已授权串口")
  await connection.identifySerial()
  // Unnamed ports are numbered from 1 although their ids start at 0, and without USB ids that part
  // drops out of the label.
  expect((await connection.serialPorts()).map(({ label, selected }) => [label, selected])).toEqual([
    ["未命名接口 1 · MAVLink 已确认", true],
    ["未命名接口 2 · 协议未确认", false],
  ])
})

test("a chooser that is closed, and a browser without ports, say so", async () => {
  // With nothing granted choosePort turns to bind, and the chooser's own error comes through
  // unchanged.
  await expect(openPage([]).connect("serial", {})).rejects.toThrow("No port selected by the user.")
  vi.stubGlobal("navigator", {})
  const connection = createConnection(createControllers())
  await expect(connection.bindSerial()).rejects.toThrow("浏览器不支持 Web Serial")
  expect(connection.transports().map(([kind]) => kind)).toEqual(["webusb", "websocket", "demo", "demo-plane"])
})
