import { expect, test } from "vitest"
import { SpeakingPeer } from "./SpeakingPeer"

test("stays with the first vehicle until that one has fallen silent", () => {
  const peer = new SpeakingPeer()
  const first = { host: "192.168.4.1", port: 14555 }
  const second = { host: "192.168.4.2", port: 14555 }
  expect(peer.admits(first, 0)).toBe(true)
  expect(peer.admits(second, 500)).toBe(false)
  expect(peer.admits(first, 4000)).toBe(true)
  expect(peer.admits(second, 8999)).toBe(false)
  expect(peer.address).toEqual(first)
  expect(peer.admits(second, 9000)).toBe(true)
  expect(peer.address).toEqual(second)
})
