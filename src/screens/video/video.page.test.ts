/*
 * Checks the video player, the stream list, the screen and the overlays in a real browser page,
 * against sockets that connect nowhere. Each test gets an empty `sockets` list, saved relay
 * settings and its own `root`, and leaves none of them behind. Streams are put into localStorage
 * before a store is made over them. Player tests run on fake time and decide themselves when a
 * decoding ends; the screen and overlay tests use real time and poll.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { page, userEvent } from "vitest/browser"
import { normalizeVideoStreamConfig } from "../../basics/videoStreamConfig"
import { saveVideoRelaySettings, validateRelayUrl } from "./relayAccess"
import { createVideoPlayer } from "./VideoPlayer"
import { VideoScreen } from "./VideoScreen"
import { VideoStreamStore } from "./VideoStreamStore"
import { placeVideoOverlay, showVideoOverlays } from "./videoOverlays"

const RELAY = { url: "ws://127.0.0.1:4198/video", token: "0123456789abcdef" }
const STREAM = normalizeVideoStreamConfig({ id: "a", url: "rtsp://camera/live", enabled: true }, 0)
const KEY = "corvane.video.streams.v1"

/**
 * In order of creation: the last one is the current connection, and the length counts the attempts
 * to connect.
 */
let sockets: StandInSocket[]
class StandInSocket {
  isClosed = false
  onmessage = (_event: { data: unknown }) => {}
  onclose = () => {}
  constructor() {
    sockets.push(this)
  }
  /**
   * Doesn't call `onclose`, so a test that wants the connection to end calls that itself.
   */
  close() {
    this.isClosed = true
  }
  /**
   * The reason comes first and the close right after it, so the player has to remember the reason
   * to show it while it waits.
   */
  say(state: string, message: string) {
    this.onmessage({ data: JSON.stringify({ type: "status", state, message }) })
    this.onclose()
  }
}

let root: HTMLElement
beforeEach(() => {
  sockets = []
  vi.stubGlobal("WebSocket", StandInSocket)
  saveVideoRelaySettings(RELAY)
  root = document.body.appendChild(document.createElement("div"))
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  localStorage.clear()
  root.remove()
})

/** A player whose time and decoder the test moves. */
async function startPlayer() {
  vi.useFakeTimers()
  // Made before the stub below replaces `createImageBitmap`.
  const picture = await createImageBitmap(new ImageData(4, 3))
  const decodings: (() => void)[] = []
  vi.stubGlobal("createImageBitmap", () => new Promise(resolve => decodings.push(() => resolve(picture))))
  const player = createVideoPlayer(root, STREAM)
  onTestFinished(() => player.close())
  // Even 0 ms lets promises and timers that are due run, which the first connection needs.
  const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
  await pass()
  return {
    player,
    picture,
    decodings,
    pass,
    // An empty Blob will do, since the stub never looks at it.
    sendPicture: () => sockets.at(-1)?.onmessage({ data: new Blob() }),
  }
}

test("waits longer after each failure, with its reason in view until a picture comes", async () => {
  const { decodings, pass, sendPicture } = await startPlayer()
  // The wait doubles up to a limit: 2, 4, 8, then 15 instead of 16, and 15 again.
  for (const seconds of [2, 4, 8, 15, 15]) {
    sockets.at(-1)?.say("error", "密码错误。")
    expect(root.textContent).toBe(`密码错误。视频连接中断，${seconds} 秒后重连…`)
    await pass(seconds * 1000)
  }
  // The first socket and five reconnections make six.
  expect([sockets.length, root.textContent]).toEqual([6, "密码错误。正在连接本地中继…"])
  sendPicture()
  sendPicture()
  // The second picture came while the first was still being decoded, and started no decoding of
  // its own.
  expect(decodings).toHaveLength(1)
  decodings[0]?.()
  await pass(30_000)
  expect(root.textContent).toBe("直播 · 4 × 3")
  // The picture has reset both the wait, back to 2 s, and the remembered reason.
  sockets.at(-1)?.onclose()
  expect(root.textContent).toBe("视频连接中断，2 秒后重连…")
})

test("a picture that is decoded after its connection has ended is released, not shown as live", async () => {
  const { picture, decodings, pass, sendPicture } = await startPlayer()
  sendPicture()
  sockets[0]?.onclose()
  decodings[0]?.()
  await pass(2000)
  // A closed ImageBitmap has width 0, which proves the release. The second socket is the
  // reconnection after 2 s.
  expect([picture.width, root.dataset.frames, sockets.length]).toEqual([0, "0", 2])
})

test("doesn't repeat what was refused, nor connect again for a new size; gives up after 25 s", async () => {
  const { player, pass } = await startPlayer()
  sockets[0]?.say("denied", "本地中继连接码无效。")
  player.update({ ...STREAM, width: 999 })
  await pass(60_000)
  expect([sockets.length, root.textContent]).toEqual([1, "本地中继连接码无效。"])
  // Saving the settings ends the refusal, even with the same values. The new socket stays silent,
  // so the time limit closes it.
  saveVideoRelaySettings(RELAY)
  await pass(25_000)
  expect([sockets[1]?.isClosed, root.textContent]).toEqual([
    true,
    expect.stringMatching(/^连接超时.*2 秒后重连…$/),
  ])
})

test.each([
  "ws://localhost:1/video",
  "ws://127.0.0.1/video",
  "ws://127.0.0.1:1/video?x",
  "ws://127.0.0.1:1@a/video",
])("sends no camera's address to %s", address => {
  expect(() => validateRelayUrl(address)).toThrow("中继地址必须是 ws://127.0.0.1:端口/video。")
})

test.each([
  ["gets the local list while it has no file", null, ["a"], 1],
  ["wins with its file", [{ ...STREAM, id: "b" }], ["b"], 0],
])("the host %s", async (_name, file, ids, saves) => {
  // The same id twice: the list keeps one of them.
  localStorage.setItem(KEY, JSON.stringify([STREAM, STREAM]))
  const save = vi.fn(async () => {})
  const store = new VideoStreamStore({ load: async () => file, save })
  await store.videoReady
  expect([store.listVideoStreams().map(({ id }) => id), save.mock.calls.length]).toEqual([ids, saves])
})

test("a change from elsewhere and another page keep a half-typed address, and a wrong one changes nothing", async () => {
  const store = new VideoStreamStore(undefined)
  const first = new VideoScreen(root, store, {})
  await page.getByRole("button", { name: "添加视频流" }).click()
  const address = page.getByLabelText("RTSP 地址")
  await expect.element(address).toHaveFocus()
  await address.fill("http://cam")
  await page.getByLabelText("显示地址").click()
  // The second screen shares just the store and the page with the first. The typed text survives
  // the change, but the address is hidden again.
  first.close()
  onTestFinished(new VideoScreen(root, store, {}).close)
  await expect.element(address).toHaveAttribute("type", "password")
  await page.getByLabelText("显示地址").click()
  store.updateVideoStream(store.listVideoStreams()[0]?.id ?? "", { url: "rtsp://other/", name: "机头" })
  await expect.element(page.getByLabelText("名称")).toHaveValue("机头")
  await expect.element(address).toHaveValue("http://cam")
  await page.getByRole("button", { name: "应用并播放" }).click()
  await expect.element(page.getByText("仅支持有效的 RTSP 视频地址。")).toBeVisible()
  expect([store.listVideoStreams()[0]?.enabled, root.querySelector("a")]).toEqual([false, null])
})

test("overlays show the marked streams within their area, and stop with it", async () => {
  const wide = { x: 5000, y: 0, width: 320, height: 210 }
  expect(placeVideoOverlay(wide, { width: 100, height: 100 })).toEqual({
    x: 0,
    y: 0,
    width: 100,
    height: 100,
  })
  // Both streams are enabled but only `b` is marked, hence one socket. Its x of 5000 is cut to
  // 1000 - 320 = 680.
  localStorage.setItem(KEY, JSON.stringify([STREAM, { ...STREAM, id: "b", overview: true, x: 5000 }]))
  root.style.cssText = "position:relative;width:1000px;height:700px"
  const end = showVideoOverlays(root, new VideoStreamStore(undefined))
  await expect.poll(() => sockets.length).toBe(1)
  expect(root.querySelector("section")?.offsetLeft).toBe(680)
  end()
  expect([sockets[0]?.isClosed, root.children.length]).toEqual([true, 0])
})

test("an overlay that was never moved leaves the HUD's corner free, and the arrow keys move it", async () => {
  localStorage.setItem(KEY, JSON.stringify([{ ...STREAM, enabled: false, overview: true }]))
  root.style.cssText = "position:relative;width:1000px;height:700px"
  const store = new VideoStreamStore(undefined)
  const end = showVideoOverlays(root, store)
  await expect.poll(() => root.querySelector("section")?.offsetTop).toBe(258)
  root.querySelector("header")?.focus()
  await userEvent.keyboard("{ArrowRight}{ArrowRight}{ArrowDown}")
  // From (8, 258), two steps of 16 to the right give 40, and one down gives 274. The title must
  // keep its focus through the redraws between the keys.
  expect(store.listVideoStreams()).toMatchObject([{ x: 40, y: 274 }])
  end()
})
