import { expect, test } from "vitest"
import { FakeScheduler } from "../../../test/support/FakeScheduler"
import type { SerialPortEntry } from "../connection/operations"
import type { CorvaneLive } from "../facade"
import { ConnectionBar } from "./ConnectionBar"

test("a port that was unplugged can be connected again as soon as it is back", async () => {
  const scheduler = new FakeScheduler()
  const port: SerialPortEntry = { id: "COM3", label: "COM3" }
  let ports = [port]
  const live = { desktop: true, transports: () => [], serialPorts: async () => ports }
  const ignore = () => {}
  const bar = new ConnectionBar({
    live: live as unknown as CorvaneLive,
    scheduler,
    onState: ignore,
    onChange: ignore,
  })
  const canConnectAfter = async (listed: SerialPortEntry[]) => {
    ports = listed
    await scheduler.passAsync(2000)
    return bar.facts().canConnect
  }
  bar.start()
  expect(await canConnectAfter([port])).toBe(true)
  ports = []
  bar.start()
  expect(await canConnectAfter([])).toBe(false)
  expect(await canConnectAfter([port])).toBe(true)
  expect(scheduler.waiting).toBe(0)
})
