// The order in which links open and close when calls overtake each other, told by a host that takes its time.
import { setImmediate as settle } from "node:timers/promises"
import { afterEach, expect, test, vi } from "vitest"
import { heartbeatOf } from "../../../test/support/serialPort"
import type { DesktopBridge, SocketBridge } from "../../contracts/desktop"
import { createControllers } from "../controllers"
import { createConnection } from "./createConnection"
import type { ConnectionOperations } from "./operations"

/**
 * Lets a test decide when each opening or closing completes, and see in which order they were
 * asked for.
 */
type Host = {
  /** "open 1", "opened 1", "close 1", "closed 1", in the order in which they happened. */
  readonly told: string[]
  readonly connection: ConnectionOperations
  readonly controllers: ReturnType<typeof createControllers>
  /** The vehicle speaks. */
  readonly deliver: (bytes: Uint8Array) => void
  /** How often the parameters were asked for. */
  readonly readings: () => number
  /** The peer answers, or the port lets go. With a reason the step fails. */
  readonly finish: (step: string, failure?: string) => Promise<void>
}

/**
 * Builds a real connection and real controllers on a desktop bridge whose sockets do nothing by
 * themselves. Each opening and closing hangs until the test finishes it.
 */
function startHost(): Host {
  const told: string[] = []
  const links: string[] = []
  const waiting = new Map<string, { resolve: () => void; reject: (reason: Error) => void }>()
  // Notes the step when it begins, and leaves its promise in the map for finish to settle.
  const step = (name: string) => {
    told.push(name)
    return new Promise<void>((resolve, reject) => waiting.set(name, { resolve, reject }))
  }
  // Numbers the link ids in the order in which they first appear. push returns the new length, so
  // the first id gets 1, and later calls with it get index 0 plus 1.
  const number = (id: string) => (links.includes(id) ? links.indexOf(id) + 1 : links.push(id))
  const socket: SocketBridge = {
    open: vi.fn(id => step(`open ${number(id)}`)),
    close: async id => {
      // Closing a socket that is still opening makes the opening fail. If it was already finished,
      // its entry is gone and nothing happens.
      waiting.get(`open ${number(id)}`)?.reject(new Error("aborted"))
      await step(`close ${number(id)}`)
    },
    send: async () => {},
    subscribe: (_id, onFrame) => {
      deliver = onFrame
      return () => {}
    },
  }
  let deliver = (_bytes: Uint8Array) => {}
  let readings = 0
  const controllers = createControllers()
  // The reading is only counted. No parameter traffic runs.
  vi.spyOn(controllers.parameterReading, "read").mockImplementation(async () => {
    readings++
  })
  globalThis.nimbrelDesktop = { socket, listSerialPorts: async () => [] } as unknown as DesktopBridge
  return {
    told,
    connection: createConnection(controllers),
    controllers,
    deliver: bytes => deliver(bytes),
    readings: () => readings,
    // Waits a turn before, so that the step has had time to begin, and a turn after, so that its
    // consequences have run when the test goes on. A step that nobody waits for is passed over.
    finish: async (name, failure) => {
      await settle()
      if (failure === undefined) waiting.get(name)?.resolve()
      else waiting.get(name)?.reject(new Error(failure))
      waiting.delete(name)
      await settle()
    },
  }
}

afterEach(() => {
  // The bridge is a global that decides which links are offered and how they open, so one test
  // must not leave it to the next.
  globalThis.nimbrelDesktop = undefined
})

// "c" connects, "d" disconnects; the others are steps that the host finishes.
test.each([
  ["a link opens and closes", "c, open 1, d, close 1", "open 1, close 1"],
  ["a disconnect ends a connect that still waits", "c, d, close 1", "open 1, close 1"],
  [
    "a connect waits for the port of the link before",
    "c, open 1, d, c, close 1, open 2",
    "open 1, close 1, open 2",
  ],
  ["a connect ends a link that still lives", "c, open 1, c, close 1, open 2", "open 1, close 1, open 2"],
  ["of two connects only the second opens", "c, open 1, c, c, close 1, open 2", "open 1, close 1, open 2"],
  ["nothing opens after the last disconnect", "c, open 1, d, c, d, close 1", "open 1, close 1"],
])("%s", async (_name, story, expected) => {
  const { told, connection, finish } = startHost()
  const calls: Promise<void>[] = []
  // In "c, open 1, c, c, close 1, open 2" the second connect ends link 1, and the third finds no
  // runtime to end. Both wait for close 1. Then the second sees that it was overtaken, and only
  // the third opens, as link 2.
  for (const event of story.split(", ")) {
    if (event === "c") calls.push(connection.connect("tcp", { host: "vehicle", port: "5760" }))
    else if (event === "d") calls.push(connection.disconnect())
    else await finish(event)
    await settle()
  }
  // Also checks that overtaken connects end quietly. In "c, d, close 1" the opening is aborted,
  // yet connect must resolve, as one rejection would fail the test here.
  await Promise.all(calls)
  expect(told.join(", ")).toBe(expected)
  expect(connection.runtimeSnapshot()?.connection.kind).toBe(
    story.endsWith("open 2") ? "connected" : undefined,
  )
})

test.each([
  ["tcp", { host: "[::1]", port: "5760" }, { remoteHost: "::1", remotePort: 5760 }, "ECONNREFUSED"],
  [
    "serial",
    { path: "COM3" },
    { path: "COM3" },
    "串口连接失败，请确认设备仍连接，且未被 Mission Planner、其他程序或网页占用。 ECONNREFUSED",
  ],
] as const)(
  "a link of kind %s that fails says why and leaves nothing",
  async (kind, settings, target, reason) => {
    const { connection, finish } = startHost()
    // The expectation is attached before the failure is triggered, so the rejection is never left
    // without a handler.
    const refused = expect(connection.connect(kind, settings)).rejects.toThrow(new Error(reason))
    await settle()
    await finish("open 1", "ECONNREFUSED")
    // connect rejects only after the failed link has been closed, so without this step the test
    // would hang.
    await finish("close 1")
    await refused
    const { open } = globalThis.nimbrelDesktop?.socket ?? {}
    expect(open).toHaveBeenCalledWith(expect.anything(), expect.objectContaining(target))
    expect(connection.runtimeSnapshot()).toBeUndefined()
  },
)

test("the link stays as it is while firmware is written, but not while a file is fetched", async () => {
  const { told, connection, controllers } = startHost()
  // Run without the last argument, this doesn't count as writing, and the disconnect passes. There
  // is no link yet, so it closes nothing.
  await controllers.firmware.run("下载固件", () => connection.disconnect())
  const tryBoth = async () => {
    await expect(connection.connect("tcp", { host: "vehicle", port: "5760" })).rejects.toThrow(
      "请等待固件操作完成。",
    )
    await expect(connection.disconnect()).rejects.toThrow("固件操作进行中，请等待完成。")
  }
  await controllers.firmware.run("刷写", tryBoth, true)
  expect(told).toEqual([])
})

test("whoever disconnects wants no reconnect", async () => {
  const { told, connection, finish } = startHost()
  await expect(connection.reconnectLastLink()).rejects.toThrow("没有可用于重连的连接设置。")
  const connected = connection.connect("tcp", { host: "vehicle", port: "5760" })
  await settle()
  await finish("open 1")
  await connected
  const cancelled = () => expect(connection.reconnectLastLink()).rejects.toThrow("自动重连已取消。")
  // Here the disconnect comes while the reconnect still waits for close 1. The reconnect then
  // finds a higher revision and stops before its first attempt.
  const early = cancelled()
  const left = connection.disconnect()
  await finish("close 1")
  await Promise.all([early, left])

  // This time no link is left to close, so the first attempt begins and asks for open 2. The
  // disconnect has to cancel a running attempt, which closes link 2.
  const late = cancelled()
  await settle()
  const leftAgain = connection.disconnect()
  await finish("close 2")
  await Promise.all([late, leftAgain])
  expect(told).toEqual(["open 1", "close 1", "open 2", "close 2"])
})

test("the parameters are read when the link is up, and when a vehicle comes later", async () => {
  const { connection, finish, deliver, readings } = startHost()
  const connected = connection.connect("tcp", { host: "vehicle", port: "5760" })
  await settle()
  await finish("open 1")
  await connected
  expect(readings()).toBe(1)
  // The first heartbeat makes the vehicle known, and that starts the second reading.
  deliver(heartbeatOf(2))
  await expect.poll(readings).toBe(2)
  const left = connection.disconnect()
  await finish("close 1")
  await left
})
