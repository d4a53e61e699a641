/*
 * Checks the camera path from the splitting of JPEG bytes up to the saved list, mostly through a
 * real relay and real sockets. Most relay tests put a small Node script or `cat` in the decoder's
 * place, while one needs ffmpeg itself on the machine. `relayWith` starts a relay that closes with
 * its test, and `watch` connects a client to it. A client's `end` joins the last text message and
 * the close code, so a single string checks both the reason and the code.
 */
import { spawn } from "node:child_process"
import { once } from "node:events"
import { readFile, stat, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import { type ClientOptions, WebSocket } from "ws"
import { bridgeSender } from "../../../test/support/bridgeSender"
import { StandInCamera } from "../../../test/support/StandInCamera"
import { scratchFolder } from "../../../test/support/scratchFolder"
import { normalizeVideoStreamConfig } from "../../basics/videoStreamConfig"
import { MjpegFrameSplitter } from "./MjpegFrameSplitter"
import { RelayedStream } from "./RelayedStream"
import { startVideoRelay, type VideoRelay, type VideoRelayOptions } from "./VideoRelay"
import { VideoService } from "./VideoService"

const WAIT = { timeout: 40_000 }
const ORIGIN = "http://127.0.0.1:4000"
const CAMERA = "rtsp://camera/live"

// With one byte at a time, each two-byte marker is cut in half; 99 exceeds the stream's 25 bytes,
// so everything comes at once.
test.each([1, 2, 3, 5, 99])("finds the pictures in chunks of %i bytes", size => {
  // Around the three pictures lie traps: an end marker before any start, a doubled ff before a
  // marker, a stray d8 between pictures, a d9 without its ff inside one, and a last picture that
  // never ends and so must not be found.
  const stream = Buffer.from(
    "00ffd9ff" + "ffd801ffffd9" + "d8" + "ffd8ffd9" + "ffd8d9ff00ffd9" + "ffd802",
    "hex",
  )
  const splitter = new MjpegFrameSplitter()
  const found: Buffer[] = []
  for (let at = 0; at < stream.length; at += size)
    found.push(...splitter.push(stream.subarray(at, at + size)))
  expect(found.map(image => image.toString("hex"))).toEqual(["ffd801ffffd9", "ffd8ffd9", "ffd8d9ff00ffd9"])
})

async function relayWith(options: Partial<VideoRelayOptions> = {}): Promise<VideoRelay> {
  // Allowed as a page's address with its path, though the sockets send the bare origin: the relay
  // has to compare origins.
  const relay = await startVideoRelay({ allowedOrigins: [`${ORIGIN}/corvane.html`], ...options })
  onTestFinished(() => relay.close())
  return relay
}

/** A program in ffmpeg's place. It has `picture(bytes)`, and never ends unless it is killed. */
const decoder = (script: string): Partial<VideoRelayOptions> => ({
  spawnProcess: (_program, _args, options) => {
    // The empty SIGTERM handler makes the script outlive the polite request, so only SIGKILL ends
    // it. Latin-1 keeps \xff a single byte, where UTF-8 would write two; picture(1) thus sends
    // five bytes.
    const start = `process.on("SIGTERM", () => {}); setInterval(() => {}, 1000)
      const picture = bytes => process.stdout.write(Buffer.from("\\xff\\xd8" + "-".repeat(bytes) + "\\xff\\xd9", "latin1"))`
    return spawn(process.execPath, ["-e", `${start}\n${script}`], options)
  },
})

function watch(relay: VideoRelay, url: string, token = relay.token) {
  const socket = new WebSocket(relay.url, { origin: ORIGIN })
  const said: string[] = []
  const watcher = {
    socket,
    pictures: 0,
    end: once(socket, "close").then(([code]) => `${said.at(-1)} ${code}`),
  }
  socket.on("open", () => socket.send(JSON.stringify({ type: "start", token, url })))
  // Binary messages are pictures. Of a text message the first field is dropped and the rest
  // joined, which gives lines such as "error <reason>".
  socket.on("message", (data, isBinary) => {
    if (isBinary) watcher.pictures += 1
    else
      said.push(
        Object.values(JSON.parse(String(data)))
          .slice(1)
          .join(" "),
      )
  })
  return watcher
}

test.each<[string, string, ClientOptions]>([
  ["a foreign origin", "", { origin: "https://example.com" }],
  ["no origin", "", {}],
  ["a query", "?x", { origin: ORIGIN }],
  ["another name", "", { origin: ORIGIN, headers: { host: "evil.example" } }],
])("refuses %s", async (_name, query, options) => {
  // The ws client reports a refused upgrade as an error whose text carries the HTTP status.
  const [failure] = await once(new WebSocket((await relayWith()).url + query, options), "error")
  expect(failure.message).toContain("403")
})

test("starts no decoder for a wrong token or address, and tells its token under its own name alone", async () => {
  const relay = await relayWith()
  expect(await watch(relay, CAMERA, "x".repeat(32)).end).toBe("denied 本地中继连接码无效。 1008")
  expect(await watch(relay, "file:///etc/passwd").end).toBe(
    "invalid 仅支持 rtsp:// 或 rtsps:// 视频源。 1008",
  )
  expect(await watch(relay, `${CAMERA} -i x`).end).toBe("invalid 请输入有效的 RTSP 地址。 1008")
  expect(relay.getStats().processes).toBe(0)
  const { port } = new URL(relay.url)
  expect(await (await fetch(`http://127.0.0.1:${port}/`)).text()).toContain(relay.token)
  expect((await fetch(`http://localhost:${port}/`)).status).toBe(403)
})

test("shares one decoder, keeps to its cap, and kills a decoder that won't end", async () => {
  // The script sends a single picture, so the idle limit must be long, or the stream would end as
  // silent in the middle of the test.
  const relay = await relayWith({ ...decoder("picture(1)"), maxStreams: 1, idleFrameTimeout: 60_000 })
  const first = watch(relay, CAMERA)
  await expect.poll(() => first.pictures, WAIT).toBe(1)
  // Normalises to the first address, so it joins the running decoder; as a stream of its own it
  // would break the cap of 1. The decoder sent its only picture earlier, so the relay must have
  // kept it for newcomers.
  const second = watch(relay, "RTSP://camera/a/../live")
  await expect.poll(() => second.pictures, WAIT).toBe(1)
  expect(await watch(relay, `${CAMERA}2`).end).toBe(
    "error 中继最多同时解码 1 路视频，请停止其他流后重试。 1013",
  )
  first.socket.close()
  await expect.poll(() => relay.getStats(), WAIT).toEqual({ streams: 1, clients: 1, processes: 1 })
  second.socket.close()
  // Reaches zero processes only through the SIGKILL, since the script ignores SIGTERM.
  await expect.poll(() => relay.getStats(), WAIT).toEqual({ streams: 0, clients: 0, processes: 0 })
})

test("a client that stops reading misses pictures, and costs the others none", async () => {
  // `cat` repeats its input, so the test decides when each picture leaves the decoder.
  const decoding = spawn("cat")
  const relay = await relayWith({ spawnProcess: () => decoding })
  const [slow, quick] = [watch(relay, CAMERA), watch(relay, CAMERA)]
  // Nothing has been written to the decoder yet, so these first messages are text and don't count
  // as pictures.
  await Promise.all([once(slow.socket, "message"), once(quick.socket, "message")])
  slow.socket.pause()
  for (let sent = 0; sent < 60; sent++) {
    // 500,004 bytes each, about 30 MB over 60 rounds, so that data piles up for the paused client.
    decoding.stdin.write(Buffer.concat([Buffer.of(0xff, 0xd8), Buffer.alloc(500_000), Buffer.of(0xff, 0xd9)]))
    // Keeps the quick client in step, so that it has no backlog of its own.
    await once(quick.socket, "message")
  }
  decoding.stdin.end()
  // A paused socket would never read the close, and `slow.end` would wait forever.
  slow.socket.resume()
  await slow.end
  expect([quick.pictures, slow.pictures < 60]).toEqual([60, true])
})

test.each([
  ["is missing", { ffmpegPath: "/nowhere/ffmpeg" }, "无法启动 FFmpeg，请检查本地视频中继安装。"],
  ["stays silent", { ...decoder(""), firstFrameTimeout: 1 }, "等待视频超时，请检查 RTSP 地址和网络。"],
  ["falls silent", { ...decoder("picture(1)"), idleFrameTimeout: 1 }, "视频已中断，正在等待重连。"],
  // A busy machine takes longer over it than a camera may.
  [
    "sends an endless picture",
    { ...decoder("picture(2 ** 26)"), firstFrameTimeout: 60_000 },
    "视频帧过大或格式异常。",
  ],
])("says so when the decoder %s", async (_name, options, reason) => {
  expect(await watch(await relayWith(options), CAMERA).end).toBe(`error ${reason} 1011`)
})

// The idle limit is 12,000 ms. A lone picture at 10,100 must not restart it, so the stream ends at
// 12,000, before the clock stops at 13,100. Two pictures do restart it, which moves the end to
// 22,100, past the test.
test.each([
  ["a lone picture is left over in the decoder", 1, true],
  ["two pictures are a camera that is back", 2, false],
])("after ten silent seconds, %s", (_name, pictures, hasEnded) => {
  // Must come before the stream is built, or its limits would run on the real clock.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const [child, onEnded] = [spawn("cat"), vi.fn()]
  const stream = new RelayedStream(child, { firstFrameTimeout: 20_000, idleFrameTimeout: 12_000 }, onEnded)
  onTestFinished(() => stream.end(""))
  child.stdout.emit("data", Buffer.from("ffd8ffd9", "hex"))
  vi.advanceTimersByTime(10_100)
  child.stdout.emit("data", Buffer.from("ffd8ffd9".repeat(pictures), "hex"))
  vi.advanceTimersByTime(3000)
  expect(onEnded.mock.calls.length > 0).toBe(hasEnded)
})

test("with the real ffmpeg: tells a wrong password from a wrong path, outlives wrong time stamps, and notices a new size", async () => {
  const camera = new StandInCamera()
  onTestFinished(() => camera.close())
  camera.login = "admin:right"
  const address = (await camera.start()).replace("//", "//admin:right@")
  const relay = await relayWith()
  // The path "cam401" puts a 401 into ffmpeg's error output that has nothing to do with the login,
  // and must not be explained as one.
  const [wrongPassword, wrongPath] = [address.replace("right", "wrong"), address.replace("live", "cam401")]
  expect(await watch(relay, wrongPassword).end).toBe("error 摄像头认证失败，请检查用户名和密码。 1011")
  expect(await watch(relay, wrongPath).end).toBe("error RTSP 连接已断开，请检查地址或摄像头。 1011")
  let sent = 0
  // Swings between +15 and -15 ms, then drops by two seconds from call 61 on: that call gives 15 -
  // 2000 = -1985.
  camera.clockErrorMs = () => (++sent % 2 ? 15 : -15) - (sent > 60 ? 2000 : 0)
  const watcher = watch(relay, address)
  await expect.poll(() => watcher.pictures, WAIT).toBeGreaterThan(100)
  camera.show("1920x1080")
  expect(await watcher.end).toBe("error 视频已中断，正在等待重连。 1011")
})

test("keeps the list in a file of the user's own, whole after many saves at once", async () => {
  const userDataFolder = scratchFolder()
  const file = join(userDataFolder, "video-streams.json")
  const service = new VideoService({ userDataFolder, serviceOrigin: "" }, () => Promise.reject())
  const { "video.load": load, "video.save": save } = service.handlers()
  const sender = bridgeSender("nimbrelDesktop", "#main")
  expect(await load?.(sender)).toBeNull()
  const streams = Array.from({ length: 8 }, (_, index) => normalizeVideoStreamConfig({}, index))
  // Saves lists of eight records down to one, all at once. The last one asked for must win, whole,
  // which is the single record of slice(7).
  await Promise.all(streams.map((_, index) => save?.(sender, streams.slice(index))))
  expect([await load?.(sender), (await stat(file)).mode & 0o777]).toEqual([streams.slice(7), 0o600])

  await expect(save?.(sender, [null as never])).rejects.toThrow("视频配置无效。")
  // 600 records stay under the limit of 2000, but 600 × 2048 = 1,228,800 characters exceed
  // 1,048,576, so it is the length that fails.
  await expect(save?.(sender, Array(600).fill({ url: "x".repeat(2048) }))).rejects.toThrow("视频配置过大。")
  await expect(load?.(bridgeSender("nimbrelDesktop", "/index.html"))).rejects.toThrow("视频窗口来源无效。")
  // Cuts off the first byte, so the text no longer parses; the error must be the general one,
  // without the parser's words.
  await writeFile(file, (await readFile(file)).subarray(1))
  await expect(load?.(sender)).rejects.toThrow("无法读取桌面视频配置。")
})
