// Boards on a USB cable, in a plain browser.
import { expect, test } from "vitest"
import type { TransportStatus } from "../../contracts/link"
import { describeUsbClaimError, findCdcInterfaces, selectCdcInterface, usbReadLength } from "./cdcInterfaces"
import { WebSerialTransport } from "./WebSerialTransport"
import { WebUsbSerialTransport } from "./WebUsbSerialTransport"

const endpoint = (direction: "in" | "out", endpointNumber: number) => ({
  direction,
  endpointNumber,
  type: "bulk",
  packetSize: 64,
})
const both = [endpoint("in", 1), endpoint("out", 2)]

/** A USB configuration from [class, endpoints] for each interface. */
function configurationOf(...interfaces: [number, ReturnType<typeof endpoint>[]][]): USBConfiguration {
  return {
    configurationValue: 1,
    interfaces: interfaces.map(([interfaceClass, endpoints], interfaceNumber) => {
      const alternate = { alternateSetting: 0, interfaceClass, endpoints }
      // The one setting is numbered 0, so a link on this configuration has no need of
      // selectAlternateInterface, which the fake board lacks.
      return { interfaceNumber, alternate, alternates: [alternate], claimed: false }
    }),
  } as unknown as USBConfiguration
}

// Each row expects pairs of interface number and control interface number. In the second,
// interface 1 has no outgoing endpoint and is skipped without using up control 0, which goes to
// interface 2. In the third, class 3 is ignored despite its endpoints, and control 2 belongs to
// interface 3.
test.each([
  ["a control and a data interface", configurationOf([2, []], [10, both]), [[1, 0]]],
  [
    "a data interface without a way out",
    configurationOf([2, []], [10, both.slice(0, 1)], [10, both]),
    [[2, 0]],
  ],
  [
    "two ports, one without control",
    configurationOf([10, both], [3, both], [2, []], [10, both]),
    [
      [0, undefined],
      [3, 2],
    ],
  ],
])("finds the serial ports of %s", (_name, configuration, expected) => {
  const found = findCdcInterfaces(configuration)
  expect(found.map(port => [port.interfaceNumber, port.controlInterfaceNumber])).toEqual(expected)
  expect(selectCdcInterface(found, 3)).toBe(found[0])
})

// Size, packet size and result. 100 bytes need two packets of 64, hence 128. With packet size 0
// the size is just rounded down, but to no less than 1, so 0.5 gives 1.
test.each([
  [512, 64, 512],
  [100, 64, 128],
  [4096, 0, 4096],
  [0.5, 0, 1],
])("reads %d bytes in packets of %d as %d", (size, packetSize, expected) => {
  expect(usbReadLength(size, packetSize)).toBe(expected)
})

test("says what a refused USB interface means", () => {
  expect(describeUsbClaimError(new Error("Interface busy"))).toContain("another driver or tab already owns")
  expect(describeUsbClaimError(new Error("Access denied."))).toContain("USB permission was refused")
})

/** A board with two data interfaces, of which another program has taken the first. */
function usbBoard() {
  const calls: string[] = []
  // Replaced by each transferIn, so that it ends the read now pending.
  let feed = (_bytes: number[]) => {}
  const device = {
    opened: false,
    configuration: configurationOf([2, []], [10, both], [10, both]),
    open: async () => {
      device.opened = true
    },
    close: async () => {
      device.opened = false
      calls.push("close")
    },
    claimInterface: async (number: number) => {
      // Refused before anything is logged, so the attempt on interface 1 doesn't show in calls.
      if (number === 1) throw new Error("Access denied.")
      calls.push(`claim ${number}`)
    },
    releaseInterface: async (number: number) => void calls.push(`release ${number}`),
    controlTransferOut: async ({ request, index }: USBControlTransferParameters) =>
      void calls.push(`set ${request} on ${index}`),
    transferOut: async (number: number, bytes: Uint8Array) => {
      calls.push(`send ${bytes} to ${number}`)
      return { status: "ok" }
    },
    transferIn: () =>
      new Promise(resolve => {
        feed = bytes => resolve({ status: "ok", data: new DataView(Uint8Array.from(bytes).buffer) })
      }),
  }
  // The wrapper looks up feed at the time of the call. Handing out feed itself would give the
  // tests the empty function from the start.
  return { device: device as unknown as USBDevice, calls, feed: (...bytes: number[]) => feed(bytes) }
}

test("a USB link takes the next interface when the first is taken, and sets up its line", async () => {
  const { device, calls, feed } = usbBoard()
  const link = new WebUsbSerialTransport("usb", { device: () => device })
  const received: Uint8Array[] = []
  link.onFrame(bytes => received.push(bytes))
  await link.connect()
  // The read loop has issued its first transferIn by the time connect resolves, so these bytes
  // have a read to end.
  feed(1, 2)
  await expect.poll(() => received).toEqual([Uint8Array.of(1, 2)])
  await link.send(Uint8Array.of(5))
  // Not awaited yet, because the link waits for its pending read. The empty feed ends that read at
  // once and spares the test the wait of up to 1000 ms.
  const closing = link.disconnect()
  feed()
  await closing
  // Interface 0 is claimed as control for interface 1 and given back when that fails. Interface 2
  // has no control of its own, so the line requests 0x20 and 0x22, logged as 32 and 34, go to it
  // directly.
  expect(calls).toEqual([
    "claim 0",
    "release 0",
    "claim 2",
    "set 32 on 2",
    "set 34 on 2",
    "send 5 to 2",
    "release 2",
    "close",
  ])
  expect(link.getStatus()).toEqual({ kind: "disconnected", reason: "USB serial link closed." })
})

test("a USB link that is given up while it opens leaves the board to others", async () => {
  const { device, calls } = usbBoard()
  const link = new WebUsbSerialTransport("usb", { device })
  const connecting = expect(link.connect()).rejects.toThrow("WebUSB connect aborted by disconnect.")
  await link.disconnect()
  await connecting
  // No line request appears, as the abort comes before the line is set up. There is one close,
  // since disconnect finds the device closed already.
  expect(calls).toEqual(["claim 0", "release 0", "claim 2", "release 2", "close"])
  expect(link.getStatus().kind).toBe("disconnected")
})

/** A port whose reads are fed by hand. An old handle no longer opens. */
function serialPort({ stale = false } = {}) {
  let controller: ReadableStreamDefaultController<Uint8Array> | undefined
  const newStream = () =>
    new ReadableStream<Uint8Array>({
      start: created => {
        controller = created
      },
    })
  const port = {
    readable: null as ReadableStream<Uint8Array> | null,
    writable: null as WritableStream<Uint8Array> | null,
    open: async () => {
      if (stale) throw new Error("The device has been lost.")
      port.readable = newStream()
      port.writable = new WritableStream()
    },
    close: async () => {
      // Fails while a reader or writer still holds a stream, so a link has to release its locks
      // before closing.
      if (port.readable?.locked || port.writable?.locked) throw new Error("The port is locked.")
    },
  }
  return {
    port: port as unknown as SerialPort,
    feed: (...bytes: number[]) => controller?.enqueue(Uint8Array.from(bytes)),
    breakLine: () => {
      // Creating the new stream overwrites controller, so the old one is kept to be failed
      // afterwards. By then readable already offers the replacement.
      const broken = controller
      port.readable = newStream()
      broken?.error(new Error("Break received"))
    },
    end: (message: string) => controller?.error(new Error(message)),
  }
}

test("a serial link survives a break, and closes its port in the end", async () => {
  const board = serialPort()
  const link = new WebSerialTransport("serial", { port: board.port, baudRate: 115200 })
  const received: number[] = []
  link.onFrame(bytes => received.push(...bytes))
  await link.connect()
  board.feed(1)
  await expect.poll(() => received).toEqual([1])
  board.breakLine()
  // The replacement starts unlocked, so a lock shows that the link has taken it up.
  await expect.poll(() => board.port.readable?.locked).toBe(true)
  board.feed(2)
  await expect.poll(() => received).toEqual([1, 2])
  await link.disconnect()
  expect(link.getStatus()).toEqual({ kind: "disconnected", reason: "Serial port closed." })
})

test("a serial link takes the port that stands there now when the old one is gone", async () => {
  const boards = [serialPort({ stale: true }), serialPort()]
  const statuses: TransportStatus[] = []
  // Hands out the stale port first and the working one at the next call.
  const link = new WebSerialTransport("serial", { port: () => boards.shift()?.port, baudRate: 115200 })
  link.onStatus(status => statuses.push(status))
  // Taken before connect, which shifts the ports out of the list.
  const [, current] = boards
  await link.connect()
  current?.end("The device has been lost.")
  await expect.poll(() => statuses.at(-1)).toEqual({ kind: "error", message: "The device has been lost." })
})
