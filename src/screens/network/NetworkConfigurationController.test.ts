import { beforeAll, expect, test } from "vitest"
import { writesHeard } from "../../../test/app/user"
import { meetVehicle } from "../../../test/support/meetVehicle"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import { loseEcho } from "../../../test/vehicle/parameters"
import { NetworkConfigurationController } from "./NetworkConfigurationController"

beforeAll(loadWorkbookFromDisk)

test("an address is written byte by byte, and a failure names what was confirmed", async () => {
  const { runtime, vehicle, clock } = await meetVehicle({
    parameters: { NET_ENABLE: 1, NET_IPADDR0: 9, NET_IPADDR1: 9, NET_IPADDR2: 9 },
  })
  const network = new NetworkConfigurationController()
  network.attach(runtime)
  const changes = [0, 1, 2].map(index => ({ id: `NET_IPADDR${index}`, value: 10, expected: 9 }))
  const outdated = [...changes.slice(0, 2), { id: "NET_IPADDR2", value: 10, expected: 8 }]
  await expect(network.write(outdated, true)).rejects.toThrow("NET_IPADDR2：当前值已改变，请重新编辑。")
  loseEcho(vehicle, 2)
  await Promise.all([expect(network.write(changes, true)).rejects.toThrow(), clock.passAsync(6000)])
  expect(writesHeard(vehicle)).toEqual(["NET_IPADDR0=10", "NET_IPADDR1=10"])
  expect(network.getSnapshot().error).toMatch(/^已确认 NET_IPADDR0；其余写入未完成。/)
})
