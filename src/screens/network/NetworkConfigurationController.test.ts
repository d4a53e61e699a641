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
  const failure = expect(network.write(changes, true)).rejects.toThrow(
    /^已确认 NET_IPADDR0；其余写入未完成。/,
  )
  await Promise.all([failure, clock.passAsync(6000)])
  expect(writesHeard(vehicle)).toEqual(["NET_IPADDR0=10", "NET_IPADDR1=10"])
})

test("nothing is sent unconfirmed, or to an armed vehicle", async () => {
  const { runtime, vehicle, clock } = await meetVehicle({ parameters: { NET_ENABLE: 1 } })
  const network = new NetworkConfigurationController()
  network.attach(runtime)
  const changes = [{ id: "NET_ENABLE", value: 0, expected: 1 }]
  await expect(network.write(changes, false)).rejects.toThrow("请确认网络配置修改。")
  vehicle.armed = true
  await clock.passAsync(1100)
  await expect(network.write(changes, true)).rejects.toThrow("飞控上锁后操作。")
  expect(writesHeard(vehicle)).toEqual([])
})
