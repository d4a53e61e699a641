import { expect, test } from "vitest"
import { type LinkAddressFields, normalizeLinkAddress } from "./normalizeLinkAddress"

type Kind = Parameters<typeof normalizeLinkAddress>[0]

const BAD_URL = "请输入有效的 ws:// 或 wss:// 地址及端口"
const BAD_PORT = "端口必须是 1–65535 的整数"
const BAD_HOST = "请输入有效主机名或 IP 地址"

test.each<[Kind, LinkAddressFields, string]>([
  ["websocket", { url: "  ws://10.0.0.2:14550 " }, "ws://10.0.0.2:14550"],
  ["websocket", { url: "wss://[fe80::1]:443/mavlink?id=1" }, "wss://[fe80::1]:443/mavlink?id=1"],
  ["websocket", { url: "ws://drone.local" }, "ws://drone.local"],
  ["tcp", { host: " 127.0.0.1 ", port: "05760" }, "127.0.0.1:5760"],
  ["tcp", { host: "[::1]", port: "5760" }, "[::1]:5760"],
  ["udp", { port: "14550", udpMode: "listen" }, ":14550"],
  ["udp", { host: "gcs_2.lan", port: "14550", udpMode: "client" }, "gcs_2.lan:14550"],
])("%s %j becomes %s", (kind, fields, address) => {
  expect(normalizeLinkAddress(kind, fields)).toBe(address)
})

test.each<[Kind, LinkAddressFields, string]>([
  ["websocket", { url: "http://10.0.0.2" }, BAD_URL],
  ["websocket", { url: "ws://10.0.0.2:0" }, BAD_URL],
  ["websocket", { url: "ws://user@host:80" }, BAD_URL],
  ["websocket", { url: "ws://fe80::1:80" }, BAD_URL],
  ["tcp", { host: "127.0.0.1", port: "65536" }, BAD_PORT],
  ["tcp", { host: "127.0.0.1", port: "5760x" }, BAD_PORT],
  ["tcp", { host: "fe80::1", port: "5760" }, BAD_HOST],
  ["udp", { host: "", port: "14550", udpMode: "client" }, BAD_HOST],
])("refuses %s %j", (kind, fields, reason) => {
  expect(() => normalizeLinkAddress(kind, fields)).toThrow(reason)
})
