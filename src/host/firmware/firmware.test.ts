import { gzipSync } from "node:zlib"
import { afterEach, expect, test, vi } from "vitest"
import { StandInBootloader } from "../../../test/firmware/StandInBootloader"
import { StandInDfuDevice } from "../../../test/firmware/StandInDfuDevice"
import { holdsOnly, manifestAt, PADDED_IMAGE } from "../../../test/firmware/samples"
import { bridgeSender } from "../../../test/support/bridgeSender"
import type { RequestHandlers } from "../bridge/answerRequest"
import { NativeSocketManager } from "../links/NativeSocketManager"
import { type AttachedDevices, desktopFirmwareService } from "./DesktopFirmwareService"
import { FirmwareServer } from "./FirmwareServer"
import { readManifest } from "./manifestByBoard"

// `fetch` and the clock are replaced globally, and are put back here even when a test fails
// halfway.
afterEach(() => {
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

/**
 * Devices that a test doesn't name are simply absent. `Required` lets the tests call handlers
 * without first asking whether they exist.
 */
function serviceWith(devices: Partial<AttachedDevices>) {
  const none = { listSerialPorts: async () => [], listUsbDevices: async () => [] }
  return desktopFirmwareService(new NativeSocketManager(), {
    ...none,
    ...devices,
  }) as Required<RequestHandlers>
}

/**
 * `go` calls all listeners registered so far. It returns an array, which is truthy even when
 * empty, and the flash test below relies on that.
 */
function pageThatGoes() {
  const listeners: (() => void)[] = []
  const page = { ...bridgeSender(), onGone: (listener: () => void) => void listeners.push(listener) }
  return { page, go: () => listeners.map(listener => listener()) }
}

/**
 * Well formed as it stands. Tests spread their change over it, and the spread is shallow, so a
 * changed `image` has to bring its board id along.
 */
const REQUEST = { id: "firmware-1", path: "/dev/ttyS0", image: { boardId: 1013, image: PADDED_IMAGE } }

// The first three fail on their form: 65 characters where 64 are allowed, board 0, and an empty
// image. The last two are well formed but fail on the port: one isn't listed, the other is listed
// without a USB vendor id.
test.each([
  [{ id: `firmware-${"a".repeat(65)}` }, "无效的固件刷写请求。"],
  [{ image: { boardId: 0, image: PADDED_IMAGE } }, "无效的固件刷写请求。"],
  [{ image: { boardId: 1013, image: new Uint8Array() } }, "无效的固件刷写请求。"],
  [{ path: "/etc/passwd" }, "请选择当前可用的 USB 串口。"],
  [{ path: "/dev/ttyS0" }, "请选择当前可用的 USB 串口。"],
])("refuses flash request %#", async (change, refusal) => {
  const service = serviceWith({ listSerialPorts: async () => [{ path: "/dev/ttyS0" }] })
  await expect(service["firmware.flashSerial"](bridgeSender(), { ...REQUEST, ...change })).rejects.toThrow(
    refusal,
  )
})

test("a page that goes during the erase ends its flash at once, and the same port serves the next one", async () => {
  const board = new StandInBootloader({ flashSize: 4096 })
  const cable = await board.plugIn()
  const service = serviceWith({ listSerialPorts: async () => [{ path: cable.path, vendorId: "1209" }] })
  const flash = (page = bridgeSender()) =>
    service["firmware.flashSerial"](page, { ...REQUEST, path: cable.path })
  const { page, go } = pageThatGoes()
  // For command 0x23 the page goes, and `!go()` makes the callback return false. For all other
  // commands it returns true without calling `go`.
  board.onCommand = command => command !== 0x23 || !go()
  try {
    // Not awaited, because the next flash must meet it under way: the flag is set before the first
    // wait in the handler. `catch` is attached right away so that the rejection is never left
    // unhandled.
    const first = flash(page).catch(String)
    await expect(flash()).rejects.toThrow("已有固件刷写正在进行。")
    expect(await first).toMatch(/USB 串口已/)
    board.onCommand = () => true
    // Succeeds only if the first flash has both cleared the flag and let go of the port.
    await flash()
    expect(holdsOnly(board.flash, PADDED_IMAGE)).toBe(true)
  } finally {
    cable.close()
  }
})

test("lends a DFU device alone, to the page that chose it, and takes it back when that page goes", async () => {
  const device = new StandInDfuDevice()
  const attached = (deviceId: string, productId: number) => ({
    deviceId,
    vendorId: 0x0483,
    productId,
    connect: async () => device,
  })
  const service = serviceWith({
    listUsbDevices: async () => [attached("other", 0x5740), attached("dfu", 0xdf11)],
  })
  const { page, go } = pageThatGoes()
  await expect(service["firmware.dfuScan"](bridgeSender("nimbrelVideo"))).rejects.toThrow(
    "DFU 操作仅允许主窗口。",
  )
  expect(await service["firmware.dfuScan"](page)).toMatchObject([{ deviceId: "dfu" }])
  await expect(service["firmware.dfuSelect"](page, "other")).rejects.toThrow("DFU 端口已离线")
  await service["firmware.dfuSelect"](page, "dfu")
  await service["firmware.dfuOpen"](page)
  // This handler throws directly instead of rejecting, hence the wrapping function and no
  // `rejects`.
  expect(() => service["firmware.dfuClaimInterface"](bridgeSender(), 0)).toThrow("请选择 DFU 端口。")
  expect(device.opened).toBe(true)
  go()
  // Another page's close doesn't close anything, but it waits for the closing that `go` began.
  // Without it the next line could look too early.
  await service["firmware.dfuClose"](bridgeSender())
  expect(device.opened).toBe(false)
})

const ORIGIN = "https://firmware.example"

/**
 * The answer depends on the path alone. The manifest is read in the test's own thread, without the
 * worker that the service uses.
 */
function serverThat(answer: (path: string) => Response) {
  const fetch = vi.fn(async (url: URL) => answer(url.pathname))
  vi.stubGlobal("fetch", fetch)
  return { fetch, server: new FirmwareServer(ORIGIN, async packed => readManifest(packed)) }
}

const redirect = (location: string) => new Response(null, { status: 302, headers: { location } })
/** "/3" leads to "/2", and "/0" is the file. */
const countDown = (path: string) =>
  path === "/0" ? new Response("file") : redirect(`/${Number(path.slice(1)) - 1}`)
/**
 * Hands out 16 MiB at every pull, without an end and without a content length, so that nothing but
 * counting the bytes as they arrive can stop it.
 */
const endless = () =>
  new Response(new ReadableStream({ pull: body => body.enqueue(new Uint8Array(2 ** 24)) }))

// The last column is the number of requests. "/5" takes five redirects and then gets the file, six
// in all. "/6" is still being redirected at the sixth, from "/1", and gives up. A wrong port or a
// user name is refused with none, a redirect to plain HTTP after one.
test.each<[string, (path: string) => Response, string, requests: number]>([
  [`${ORIGIN}/5`, countDown, "file", 6],
  [`${ORIGIN}/6`, countDown, "Too many firmware redirects.", 6],
  [`${ORIGIN}:8443/0`, countDown, "Refusing firmware download", 0],
  ["https://user@firmware.example/0", countDown, "Refusing firmware download", 0],
  [`${ORIGIN}/plain`, () => redirect("http://firmware.example/0"), "Only the official HTTPS", 1],
  [`${ORIGIN}/missing`, () => new Response("no", { status: 404 }), "Firmware download failed (HTTP 404).", 1],
  [
    `${ORIGIN}/large`,
    () => new Response("", { headers: { "content-length": "67108865" } }),
    "67108865 bytes",
    1,
  ],
  [`${ORIGIN}/endless`, endless, "Firmware download is too large.", 1],
])("downloading %s", async (address, answer, outcome, requests) => {
  const { fetch, server } = serverThat(answer)
  // Success and failure both become text, so one column of expected outcomes serves for both.
  expect(await server.downloadFirmware(address).then(String, String)).toContain(outcome)
  expect(fetch).toHaveBeenCalledTimes(requests)
})

test("refuses a manifest that unpacks to more than it may", () => {
  // The limit of 100 bytes below applies to the unpacked text, so a small sample is enough to
  // exceed it.
  const packed = gzipSync(manifestAt(ORIGIN))
  expect(() => readManifest(packed, 100)).toThrow("固件清单过大")
})

test("fetches the manifest once for all who ask within the hour, and keeps no failure", async () => {
  // Just the `performance` clock is faked, so other timers and promises run as usual.
  vi.useFakeTimers({ toFake: ["performance"] })
  // Makes a new response for each request, because a body can be read only once.
  const { fetch, server } = serverThat(() => new Response(gzipSync(manifestAt(ORIGIN))))
  fetch.mockResolvedValueOnce(new Response(null, { status: 503 }))
  await expect(server.listBoardFirmware(1013)).rejects.toThrow("Firmware manifest fetch failed (HTTP 503).")
  const [copter, nodes] = await Promise.all([
    server.listBoardFirmware(1013, "Copter"),
    server.listDronecanFirmware(1013),
  ])
  expect([copter.releaseTypes.join(" "), nodes.entries]).toEqual([
    "OFFICIAL BETA DEV STABLE-4.6.3 STABLE-4.5.7",
    [],
  ])
  // One request for the failure and one that the two simultaneous listings shared.
  expect(fetch).toHaveBeenCalledTimes(2)
  // 61 minutes, just past the hour, so the next listing has to fetch again.
  vi.advanceTimersByTime(61 * 60_000)
  await server.listBoardFirmware(1013)
  expect(fetch).toHaveBeenCalledTimes(3)
})
