import { expect, test } from "vitest"
import { NETWORK_PARAMETER_PATTERN } from "./networkParameters"

test("the network screen shows the vehicle's own address and four endpoints, and nothing beyond", () => {
  const ids = "NET_ENABLE NET_IPADDR3 NET_P4_IP3 NET_MACADDR5 NET_P5_TYPE NET_MACADDR6 NET_IPADDR4 XNET_DHCP"
  expect(ids.split(" ").filter(id => NETWORK_PARAMETER_PATTERN.test(id))).toEqual([
    "NET_ENABLE",
    "NET_IPADDR3",
    "NET_P4_IP3",
    "NET_MACADDR5",
  ])
})
