import { describe, expect, test } from "vitest"
import { checkEndpoint } from "./endpointFields"
import { linkChoices, type PortListing, settledChoice } from "./linkChoices"

test.each([
  ["tcp", { host: " 10.0.0.2 ", port: "5760" }, { settings: { host: "10.0.0.2", port: "5760" } }],
  ["tcp", { host: "  ", port: "5760" }, { field: "host", message: "请填写目标主机地址" }],
  ["tcp", { host: "a", port: "65536" }, { field: "port", message: "目标端口须为 1–65535 之间的整数。" }],
  ["tcp", { host: "a", port: "1.5" }, { field: "port", message: "目标端口须为 1–65535 之间的整数。" }],
  ["udp", { localPort: "" }, { field: "localPort", message: "请填写或选择本地监听端口" }],
  ["websocket", { url: "ws://127.0.0.1:8765" }, { settings: { url: "ws://127.0.0.1:8765/" } }],
  ["websocket", { url: "http://a" }, { field: "url", message: "请输入有效的 ws:// 或 wss:// 地址" }],
  ["websocket", { url: "ws://me@a/#b" }, { field: "url", message: "请输入有效的 ws:// 或 wss:// 地址" }],
  ["demo", {}, { settings: {} }],
])("a link of kind %s to %o", (choice, typed, expected) => {
  expect(checkEndpoint(choice, typed)).toEqual(expected)
})

describe("the list of links on the desktop", () => {
  const kinds = [["tcp", "TCP"]] as const
  const show = (listing: PortListing, chosen: string) => {
    const choices = linkChoices(kinds, listing, chosen)
    const settled = settledChoice(choices, listing, chosen)
    return [...choices.map(({ label }) => label), `→ ${settled}`]
  }
  const com3 = { id: "COM3", label: "COM3 · ArduPilot" }

  test.each([
    ["waits for the ports", { ports: [], error: "", listed: false }, "", ["正在读取串口…", "TCP", "→ "]],
    ["goes on without ports", { ports: [], error: "", listed: true }, "", ["未发现串口", "TCP", "→ tcp"]],
    [
      "says that it failed",
      { ports: [], error: "串口列表读取失败", listed: true },
      "tcp",
      ["串口列表读取失败", "TCP", "→ tcp"],
    ],
    [
      "begins with the first port",
      { ports: [com3], error: "", listed: true },
      "",
      ["COM3 · ArduPilot", "TCP", "→ serial:COM3"],
    ],
    [
      "keeps a port that was unplugged",
      { ports: [com3], error: "", listed: true },
      "serial:COM7",
      ["COM7 · 端口不可用", "COM3 · ArduPilot", "TCP", "→ serial:COM7"],
    ],
  ])("%s", (_name, listing, chosen, expected) => {
    expect(show(listing, chosen)).toEqual(expected)
  })
})
