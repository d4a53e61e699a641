/*
 * Checks how link targets and the switches in the page's address are read, and which transport
 * each kind of link yields. Tables feed text to the parsers and compare the results. The
 * transports are only created, never connected, and no desktop bridge is set up, so the browser
 * variants are chosen.
 */
import { expect, test } from "vitest"
import { createTransport, type LinkChoice } from "./createRuntime"
import { demoMotionEnabled, readDemoParamOverrides } from "./demoSwitches"
import { parseTcpTarget, parseUdpTarget } from "./linkTargets"

// A colon in first place means no host, so the rest is read as a local port. An unreadable port
// gives an empty target, with or without a host.
test.each([
  [":14550", { localPort: 14550 }],
  ["14550", { localPort: 14550 }],
  [" gcs.local:14550 ", { remoteHost: "gcs.local", remotePort: 14550 }],
  ["[fe80::1]:14550", { remoteHost: "[fe80::1]", remotePort: 14550 }],
  [":abc", {}],
  ["host:abc", {}],
])("UDP target %s", (text, target) => {
  expect(parseUdpTarget(text)).toEqual(target)
})

test.each([
  ["192.168.1.10:5761", { host: "192.168.1.10", port: 5761 }],
  [":5760", undefined],
  ["host:x", undefined],
  ["", undefined],
])("TCP target %s", (text, target) => {
  expect(parseTcpTarget(text)).toEqual(target)
})

// Pieces after the second are dropped, so A:1:2 sets 1. A bare name means null, and an item
// without a name or with a value that is no number is skipped.
test.each([
  [
    "BATT_CAPACITY:5200,ARMING_CHECK:null,FOO,:3,BAR:abc",
    [
      ["BATT_CAPACITY", 5200],
      ["ARMING_CHECK", null],
      ["FOO", null],
    ],
  ],
  [
    "A:1:2,B:0x10, C : -1.5e1 ",
    [
      ["A", 1],
      ["B", 16],
      ["C", -15],
    ],
  ],
  ["", undefined],
])("parameters changed by %s", (value, overrides) => {
  const search = `?${new URLSearchParams({ demoParamOverrides: value })}`
  expect(readDemoParamOverrides(search)).toEqual(overrides && new Map(overrides as [string, number | null][]))
})

test("only the word off stops the motion", () => {
  expect(["?demoMotion=%20OFF ", "?demoMotion=0", ""].map(demoMotionEnabled)).toEqual([false, true, true])
})

test.each<[LinkChoice, string, string]>([
  [{ kind: "tcp", target: "" }, "tcp", "browser-tcp"],
  [{ kind: "udp", target: ":14550" }, "udp", "browser-udp"],
  [{ kind: "websocket", url: "ws://127.0.0.1:1" }, "websocket", "browser-websocket"],
  [{ kind: "web-serial" }, "web-serial", "browser-serial"],
  [{ kind: "web-usb-serial" }, "web-usb-serial", "browser-usb-serial"],
  [{ kind: "demo-plane" }, "mock", "mock-arduplane"],
])("%j makes a link of kind %s", (link, kind, id) => {
  expect(createTransport(link)).toMatchObject({ kind, id })
})

test("a port of the desktop needs the desktop", () => {
  const link: LinkChoice = { kind: "native-serial", path: "/dev/ttyACM0", baudRate: 115200 }
  expect(() => createTransport(link)).toThrow("桌面串口服务不可用。")
})
