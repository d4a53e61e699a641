import { expect, test, vi } from "vitest"
import { FakeScheduler } from "../../../test/support/FakeScheduler"
import type { SerialPortEntry } from "../connection/operations"
import type { CorvaneLive } from "../facade"
import { ConnectionBar } from "./ConnectionBar"

const port: SerialPortEntry = { id: "COM3", label: "COM3" }

/** A desktop with one port, which never opens. */
function startBar() {
  const scheduler = new FakeScheduler()
  let ports = [port]
  const connect = vi.fn(() => Promise.reject(new Error("gone")))
  const live = { desktop: true, transports: () => [], serialPorts: async () => ports, connect }
  const ignore = () => {}
  const bar = new ConnectionBar({
    live: live as unknown as CorvaneLive,
    scheduler,
    onState: ignore,
    onChange: ignore,
  })
  const unplug = () => {
    ports = []
    bar.start()
  }
  const canConnectAfter = async (listed: SerialPortEntry[]) => {
    ports = listed
    await scheduler.passAsync(2000)
    return bar.facts().canConnect
  }
  bar.start()
  return { bar, scheduler, connect, unplug, canConnectAfter }
}

test("a port that was unplugged can be connected again as soon as it is back", async () => {
  const { scheduler, unplug, canConnectAfter } = startBar()
  expect(await canConnectAfter([port])).toBe(true)
  unplug()
  expect(await canConnectAfter([])).toBe(false)
  expect(await canConnectAfter([port])).toBe(true)
  expect(scheduler.waiting).toBe(0)
})

test("a port that goes missing while a failure is shown isn't tried, and is looked for all the same", async () => {
  const { bar, scheduler, connect, unplug, canConnectAfter } = startBar()
  await canConnectAfter([port])
  bar.requestConnect()
  await scheduler.passAsync(1)
  expect(bar.link.state).toBe("failed")
  unplug()
  await scheduler.passAsync(1)
  bar.requestConnect()
  expect(connect).toHaveBeenCalledOnce()
  await scheduler.passAsync(3000)
  expect(await canConnectAfter([])).toBe(false)
  expect(await canConnectAfter([port])).toBe(true)
})
