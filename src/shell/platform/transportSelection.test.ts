/*
 * Checks which link is offered again after a restart, with a made-up browser in place of the real
 * one. `openPage` stubs the globals first and then builds the selection, which reads some of them
 * at that moment. The tests go through the returned functions and look at the kept entries where a
 * removal matters. All stubs are undone after each test.
 */
import { afterEach, expect, test, vi } from "vitest"
import type { DesktopBridge } from "../../contracts/desktop"
import { createTransportSelection } from "./transportSelection"

/** What a browser has, and what it has kept. */
function openPage(stored: Readonly<Record<string, string>>, browser: object = {}, desktop = false) {
  const kept = new Map(Object.entries(stored))
  vi.stubGlobal("localStorage", {
    // Real storage also answers null for a key that it doesn't hold.
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
    removeItem: (key: string) => kept.delete(key),
  })
  vi.stubGlobal("navigator", browser)
  vi.stubGlobal("nimbrelDesktop", desktop ? ({ socket: {} } as DesktopBridge) : undefined)
  // Built last, because support for sockets is settled during this call; a later stub of the
  // desktop would have no effect on it.
  return { kept, selection: createTransportSelection() }
}

afterEach(() => vi.unstubAllGlobals())

/**
 * An empty `usb` is enough, since support is judged by its presence alone.
 */
const android = { usb: {}, userAgent: "Mozilla/5.0 (Linux; Android 15)" }

// Each row gives the name, the stored mode, the navigator, whether the desktop is there, whether
// serial ports are available, and the expected mode.
test.each<[string, string, object, boolean, boolean, string]>([
  ["a kind that is still offered", "demo-sub", {}, false, false, "demo-sub"],
  ["TCP on the desktop", "tcp", {}, true, false, "tcp"],
  ["TCP in a browser", "tcp", {}, false, true, "web-serial"],
  ["serial ports that are gone", "web-serial", {}, false, false, "demo"],
  ["nonsense on a phone", "carrier pigeon", android, false, true, "web-usb-serial"],
])("remembers %s", (_name, mode, browser, desktop, serialAvailable, expected) => {
  const { selection } = openPage({ "nimbrel:transport-mode": mode }, browser, desktop)
  expect(selection.readStoredTransportMode(serialAvailable)).toBe(expected)
})

test("remembers addresses and the port that was used last", async () => {
  const ports = [
    { usbVendorId: 1, usbProductId: 2 },
    { usbVendorId: 1, usbProductId: 3 },
  ].map(info => ({
    getInfo: () => info,
  }))
  const browser = { serial: { getPorts: async () => ports } }
  const { kept, selection } = openPage({ "nimbrel:tcp-target": "   " }, browser)
  // Three blanks trim to nothing, so the fallback is used.
  expect(selection.readStoredTarget(selection.TCP_TARGET_STORAGE_KEY, "fallback")).toBe("fallback")
  selection.persistSerialPortInfo({ usbVendorId: 1, usbProductId: 3 })
  const stored = selection.readStoredSerialPortInfo()
  expect(await selection.probeSerialPort(true, stored)).toEqual({ port: ports[1], matched: true })
  // Without ids the entry is removed, and the next probe falls back to the first port, unmatched.
  selection.persistSerialPortInfo({})
  expect(kept.has(selection.SERIAL_PORT_INFO_STORAGE_KEY)).toBe(false)
  expect(await selection.probeSerialPort(true, undefined)).toEqual({ port: ports[0], matched: false })
})

test("a browser without storage forgets, and nothing fails", () => {
  const { selection } = openPage({})
  // Taken away after the selection was built, so the failure strikes when storage is used.
  vi.stubGlobal("localStorage", undefined)
  selection.persistTransportMode("tcp")
  expect(selection.readStoredWebsocketUrl()).toBe("ws://127.0.0.1:14550")
})
