// The controller and its sources, with the scripted vehicle behind a real runtime.
import { beforeAll, expect, test, vi } from "vitest"
import { CORRECTIONS, carriedBytes, cutEvery, RECORDED_MESSAGES } from "../../../test/support/corrections"
import { meetVehicle } from "../../../test/support/meetVehicle"
import { loadWorkbookFromDisk } from "../../../test/support/workbook"
import type { Fields } from "../../../test/vehicle/wire"
import { encodeFrame } from "../../../test/vehicle/wire"
import { joinBytes } from "../../basics/bytes"
import type { SocketBridge } from "../../contracts/desktop"
import type { TransportStatus } from "../../contracts/link"
import { type CorrectionSourceConfig, createPositioningAdapter } from "./PositioningAdapter"
import { type RemoteIdIdentity, validateRemoteIdIdentity } from "./remoteId"
import { RtcmFrameExtractor } from "./rtcm"

// Parameter definitions, steps and options are judged against the workbook, so it must be loaded
// before any test writes a parameter.
beforeAll(loadWorkbookFromDisk)

/**
 * `as const` keeps `kind` a literal, which the union of source configurations needs to tell its
 * members apart.
 */
const CASTER = { kind: "ntrip", host: "caster", port: 2101, mount: "M", user: "", password: "" } as const
/**
 * With `gga` off the caster gets no position, so the coordinates only matter to the tests that
 * switch it on.
 */
const NTRIP = { ...CASTER, gga: false, latitude: 31, longitude: 121, altitude: 10 }
/**
 * Valid as it stands. The refusal cases at the end spread one fault over it, so each refusal can
 * be put down to that fault. The altitude of -1000 is the lowest accepted there, as -1000.5 is
 * refused.
 */
const IDENTITY: RemoteIdIdentity = {
  idType: 1,
  uaType: 2,
  uasId: "SN1234567890",
  operatorId: "",
  description: "survey",
  descriptionType: 0,
  locationType: 2,
  latitude: 31.2304,
  longitude: 121.4737,
  altitude: -1000,
  classification: 0,
  category: 0,
  uaClass: 0,
}

/** The host's sockets, with a peer that the test plays. */
class Peer implements SocketBridge {
  /**
   * One entry for each send, decoded to text, so a test can look for a sentence by its beginning.
   */
  readonly heard: string[] = []
  isOpen = false
  /** An open waits until it is broken off. */
  hangs = false
  /**
   * Does nothing until an open hangs, so `close` can call it without asking whether one is
   * waiting.
   */
  #breakOff = (_reason: Error) => {}
  #onBytes = (_bytes: Uint8Array) => {}
  #onStatus = (_status: TransportStatus) => {}

  /**
   * Only the latest subscriber is kept, and unsubscribing does nothing. Bytes said after a stop
   * therefore still arrive at the old handler, which has to ignore them itself.
   */
  readonly subscribe: SocketBridge["subscribe"] = (_id, onBytes, onStatus) => {
    this.#onBytes = onBytes
    this.#onStatus = onStatus
    return () => {}
  }
  readonly open = async () => {
    // Set before the wait, so a hanging open already counts as open and a test can see whether the
    // stop closed it.
    this.isOpen = true
    if (this.hangs) await new Promise((_resolve, reject) => (this.#breakOff = reject))
  }
  readonly close = async () => {
    this.isOpen = false
    // Rejects an open that still waits. If that promise is already settled, the second call has no
    // effect.
    this.#breakOff(new Error("aborted"))
  }
  readonly send = async (_id: string, bytes: Uint8Array) =>
    void this.heard.push(new TextDecoder().decode(bytes))

  /**
   * Delivers synchronously, so what the handler does right away is done when this returns.
   */
  say(what: string | Uint8Array): void {
    this.#onBytes(typeof what === "string" ? new TextEncoder().encode(what) : what)
  }
  /**
   * Reports the loss through the status handler alone and leaves `isOpen` as it is. It turns false
   * only when the code under test closes the socket.
   */
  hangUp(): void {
    this.#onStatus({ kind: "disconnected", reason: "closed" })
  }
}

/**
 * Gives a vehicle with Remote ID on and one receiver, joined to the positioning session.
 * `parameters` is spread last and so overrides these defaults. `now` is a function that reads the
 * snapshot of the moment, so it must be called again after each step.
 */
async function bench(parameters: Readonly<Record<string, number>> = {}) {
  const meeting = await meetVehicle({
    version: [4, 6, 3, 255],
    parameters: {
      DID_ENABLE: 1,
      GPS1_TYPE: 1,
      GPS2_TYPE: 0,
      GPS_AUTO_SWITCH: 1,
      GPS1_POS_X: 0,
      ...parameters,
    },
  })
  const peer = new Peer()
  // The platform gets the same clock as the vehicle. Timers of the source and of the link thus
  // advance together, and only when a test passes time.
  const platform = {
    browserScheduler: meeting.clock,
    getDesktopBridge: () => ({ socket: peer }),
    devices: { getWebSerialNavigator: () => undefined },
    files: { readBytes: async (file: Blob) => new Uint8Array(await file.arrayBuffer()) },
  }
  // COM3 is given as the vehicle's own port, which is why a correction source on "com3" is refused
  // further down.
  const adapter = createPositioningAdapter(platform, () => ({ path: "COM3" }))
  const positioning = adapter.session
  positioning.attach(meeting.runtime)
  return { ...meeting, positioning, adapter, peer, now: positioning.getSnapshot }
}
type Bench = Awaited<ReturnType<typeof bench>>

/** The link takes the next message and doesn't say so, until the answer is called. */
function stallLink({ runtime }: Bench): () => void {
  let goOn = () => {}
  // The executor runs at once, so `goOn` is already the resolver when it is returned.
  const stalled = new Promise<void>(resolve => (goOn = resolve))
  // Only the next call is caught, and its message never reaches the vehicle. Later calls go
  // through to the real method, as a spy does by default.
  vi.spyOn(runtime, "sendPositioning").mockReturnValueOnce(stalled)
  return goOn
}

// ---- Corrections

/** Only such lines stand among the vehicle's messages. */
const forPilot = (text: string) => expect.objectContaining({ text, source: "PROGRAM" })

test("the vehicle gets what a real one understood, and the sequence goes on in the next run", async () => {
  const { clock, vehicle, adapter, peer, now } = await bench()
  await adapter.start(NTRIP)
  peer.say("ICY 200 OK\r\n")
  // The pieces ignore where frames begin and end, so frames have to be put together across several
  // arrivals.
  for (const piece of cutEvery(333, CORRECTIONS)) peer.say(piece)
  // Longer than the 15 seconds after which a source without data is given up, and the run is still
  // active: once data has come, that limit no longer ends it.
  await clock.passAsync(20_000)
  expect(vehicle.heard("GPS_RTCM_DATA")).toEqual(RECORDED_MESSAGES)
  expect(now().injection).toMatchObject({ active: true, source: "NTRIP", frames: 10, bytes: 3804 })

  adapter.stop()
  // Not awaited here, because the file is sent by the scripted clock and would never finish if the
  // test stopped to wait for it.
  const wholeFile = adapter.file(new Blob([CORRECTIONS]))
  // Reading the Blob takes real turns of the event loop, which passing scripted time doesn't
  // replace.
  await vi.waitUntil(() => now().injection.active)
  await clock.passAsync(1000)
  await wholeFile
  // The first run took 28 messages, so the rest belong to the file.
  const second = vehicle.heard("GPS_RTCM_DATA").slice(28)
  expect(carriedBytes(second)).toEqual(CORRECTIONS)
  // The sequence number sits above the three low bits of the flags: 12 << 3 is 96. The second run
  // starts at 12 and not at 0, and its first message is not a fragment, as the low bits are zero.
  expect(second[0]?.flags).toBe(12 << 3)
  expect(now().injection).toMatchObject({ active: false, frames: 10 })
})

test.each<[string, (bench: Bench) => unknown, string]>([
  ["a refusal", ({ peer }) => peer.say("HTTP/1.0 401 Unauthorized\r\n"), "NTRIP 拒绝连接"],
  ["a header without data", ({ peer }) => peer.say("ICY 200 OK\r\n"), "差分来源 15 秒内未返回数据"],
  ["a caster that hangs up", ({ peer }) => peer.hangUp(), "差分来源连接已断开。"],
  [
    "a link that takes no more bytes",
    async bench => {
      // The stall must be in place before the first corrections, or the link would take them and
      // nothing would pile up.
      const goOn = stallLink(bench)
      bench.peer.say("ICY 200 OK\r\n")
      // Eighteen copies of 3804 bytes are 68,472 bytes, all while one send is pending. They take
      // 180 ms in sum, so the limit of 15 seconds plays no part.
      for (let copy = 0; copy < 18; copy++) {
        bench.peer.say(CORRECTIONS)
        await bench.clock.passAsync(10)
      }
      // Frees the pending send after the run has ended, so the next run also shows that this late
      // answer does no harm.
      goOn()
    },
    "差分输入积压",
  ],
])("%s ends the run, and nothing of it reaches the next", async (_name, happen, reason) => {
  const made = await bench()
  const { clock, vehicle, runtime, adapter, peer, now } = made
  await adapter.start(NTRIP)
  await happen(made)
  // Needed in full by the caster that sends a header and then nothing. The other cases have ended
  // earlier.
  await clock.passAsync(15_000)
  expect([now().injection.active, peer.isOpen]).toEqual([false, false])
  expect(now().error).toContain(reason)
  // The failure must also stand among the vehicle's messages, where the pilot sees it on other
  // screens.
  expect(runtime.getSnapshot().statusTexts).toContainEqual(forPilot(now().error))

  // The next run uses another kind of source, without a header. Starting it clears the old error.
  await adapter.start({ kind: "serial", path: "COM4", baud: 115_200 })
  peer.say(CORRECTIONS)
  await clock.passAsync(2000)
  // Covers all that the vehicle has heard, so a single leftover byte of the failed run would break
  // the equality.
  expect(carriedBytes(vehicle.heard("GPS_RTCM_DATA"))).toEqual(CORRECTIONS)
  expect(now().error).toBe("")
})

test("what finds no room on the link in time is left out in whole frames, and then new ones come", async () => {
  const { clock, vehicle, adapter, peer, now } = await bench()
  const heard = () => carriedBytes(vehicle.heard("GPS_RTCM_DATA"))
  await adapter.start(NTRIP)
  peer.say("ICY 200 OK\r\n")
  await clock.passAsync(1000)
  // The vehicle's TIMESYNC answers are lost from here on, so the link can't tell that earlier
  // bytes have arrived. The returned function ends the loss.
  const answerAgain = vehicle.whenSaying("TIMESYNC", { lose: true })
  peer.say(CORRECTIONS)
  await clock.passAsync(1000)
  peer.say(CORRECTIONS)
  await clock.passAsync(2500)
  // A fresh extractor reads back what arrived. If joining its frames gives the same bytes, nothing
  // was cut in the middle. Twenty frames were offered, and fewer than ten may come through.
  const frames = new RtcmFrameExtractor().push(heard())
  expect(frames.length).toBeLessThan(10)
  expect(joinBytes(frames)).toEqual(heard())
  // The run stays active although frames were dropped, and it counts only those that were sent.
  expect(now().injection).toMatchObject({
    active: true,
    frames: frames.length,
    leftOutAgeMs: expect.any(Number),
  })

  answerAgain()
  await clock.passAsync(1000)
  // Measured after the link has recovered, so the comparison covers the new copy alone. It must
  // arrive complete, with no old frames before it.
  const before = heard().length
  peer.say(CORRECTIONS)
  await clock.passAsync(1000)
  expect(heard().subarray(before)).toEqual(CORRECTIONS)
})

test("a file is never on its way as a whole: commands would wait behind it", async () => {
  const { clock, vehicle, adapter, now } = await bench()
  // Spares the messages whose `ts1` is 0 and loses the others. `Number` is there because the field
  // need not be a plain number.
  const isLater = ({ ts1 }: Fields) => Number(ts1) > 0
  const answerAgain = vehicle.whenSaying("TIMESYNC", { where: isLater, lose: true })
  const wholeFile = adapter.file(new Blob([CORRECTIONS]))
  await vi.waitUntil(() => now().injection.active)
  await clock.passAsync(5000)
  // The same file takes 28 messages in the first test. Fewer than 12 after five seconds means that
  // sending waits for the link and doesn't hand over everything.
  expect(vehicle.heard("GPS_RTCM_DATA").length).toBeLessThan(12)
  answerAgain()
  // With answers coming again, the rest follows by itself and no byte is missing.
  await clock.passAsync(3000)
  await wholeFile
  expect(carriedBytes(vehicle.heard("GPS_RTCM_DATA"))).toEqual(CORRECTIONS)
})

test("a send that hangs on a lost link doesn't hold up the next link", async () => {
  const made = await bench()
  const { clock, positioning, adapter } = made
  // Left unawaited for good, since this send hangs on the old link.
  void adapter.file(new Blob([CORRECTIONS]))
  await vi.waitUntil(() => made.now().injection.active)
  stallLink(made)
  await clock.passAsync(200)
  // The second vehicle runs on the same clock, so time passed from here on moves both links.
  const next = await meetVehicle({}, {}, clock)
  // Attaching the new runtime has to free the session from the pending send. Otherwise the next
  // file would wait for an answer that never comes.
  positioning.attach(next.runtime)
  const wholeFile = adapter.file(new Blob([CORRECTIONS]))
  await vi.waitUntil(() => made.now().injection.active)
  await clock.passAsync(5000)
  await wholeFile
  // Only the new vehicle is asked, and it must get the whole file from its first byte.
  expect(carriedBytes(next.vehicle.heard("GPS_RTCM_DATA"))).toEqual(CORRECTIONS)
})

test("the caster hears the position at once and every ten seconds, until the stop", async () => {
  const { clock, adapter, peer } = await bench()
  const sentences = () => peer.heard.filter(text => text.startsWith("$GPGGA")).length
  await adapter.start({ ...NTRIP, gga: true })
  // The first sentence goes out at the start. The next is due at 10,000 ms, so 9900 ms show one
  // and 10,100 ms show two. The 20 seconds after the stop add none.
  await clock.passAsync(9900)
  expect(sentences()).toBe(1)
  await clock.passAsync(200)
  adapter.stop()
  await clock.passAsync(20_000)
  expect(sentences()).toBe(2)
})

test("a stop breaks off a connect, and that is no failure", async () => {
  const { adapter, peer, now } = await bench()
  // Must be set before the start, because `open` looks at it only once.
  peer.hangs = true
  const starting = adapter.start(NTRIP)
  // A start is refused while another is still connecting, not just when one is running.
  await expect(adapter.start(NTRIP)).rejects.toThrow("请先停止当前差分连接。")
  adapter.stop()
  // Resolves although the socket's open was rejected: the stop was asked for, so no error is left
  // and no request was sent to the caster.
  await starting
  expect([peer.isOpen, peer.heard, now().error]).toEqual([false, [], ""])
})

// The port is compared without regard to case, as "com3" meets COM3. The first Blob is one byte
// too long. The second is exactly 4 MiB and so passes the size check. Its bytes alternate between
// D3 and 03, so each second byte looks like the start of an RTCM3 frame, and only a complete check
// can refuse it.
test.each<[CorrectionSourceConfig | Blob, string]>([
  [{ kind: "serial", path: "com3", baud: 115_200 }, "基站必须使用独立串口"],
  [{ kind: "serial", path: "COM4", baud: 1199 }, "串口波特率无效。"],
  [{ ...NTRIP, gga: true, latitude: 91 }, "GGA 坐标无效。"],
  [{ kind: "websocket", url: "wss://user@host/rtcm" }, "请填写 ws:// 或 wss:// 网桥地址。"],
  [new Blob([new Uint8Array(4 * 1024 * 1024 + 1)]), "RTCM 文件最多 4 MiB。"],
  [new Blob([new Uint16Array(2 * 1024 * 1024).fill(0x03d3)]), "文件不包含完整且 CRC 正确的 RTCM3 帧。"],
])("the source %j is refused: %s", async (source, reason) => {
  const { adapter, peer, now } = await bench()
  await expect(source instanceof Blob ? adapter.file(source) : adapter.start(source)).rejects.toThrow(reason)
  // The refusal comes before the socket is opened, so nothing has to be undone.
  expect([peer.isOpen, now().injection.active]).toEqual([false, false])
})

// ---- Reports

test("reports count from the vehicle alone, the module's status from its whole system, and they grow old", async () => {
  const { clock, vehicle, now } = await bench()
  // The raw values show the conversions: 312304000 / 1e7 is 31.2304 degrees, 150 / 100 is a VDOP
  // of 1.5, and 14 mm are 0.014 m. An `eph` of 65535 means unknown and becomes undefined. A `yaw`
  // of 36000 hundredths of a degree is north and becomes 0.
  vehicle.say("GPS2_RAW", { fix_type: 6, lat: 312304000, eph: 65535, epv: 150, yaw: 36000, h_acc: 14 })
  vehicle.say("GPS2_RTK", { baseline_mm: [1, 2, 3] })
  await clock.passAsync(10)
  const from = (system: number, component: number) => ({ system, component, sequence: 0 })
  // Component 236 belongs to the vehicle's system but isn't the autopilot, so its fix of 1 must
  // not replace the 6. Its Remote ID status counts all the same, while the one from system 2 is
  // ignored.
  vehicle.sayBytes(encodeFrame("GPS2_RAW", { fix_type: 1 }, from(1, 236)))
  vehicle.sayBytes(encodeFrame("OPEN_DRONE_ID_ARM_STATUS", { status: 0 }, from(1, 236)))
  vehicle.sayBytes(encodeFrame("OPEN_DRONE_ID_ARM_STATUS", { status: 1 }, from(2, 1)))
  expect(now()).toMatchObject({
    gps: [{ fix: 6 }, { fix: 6, latitude: 31.2304, hdop: undefined, vdop: 1.5, yaw: 0, hAcc: 0.014 }],
    baseline: [undefined, { baseline_c_mm: 3, stale: false }],
    ridStatus: { status: 0, component: 236, stale: false },
  })
  // The reports sent once are stale by now, while the first receiver's still count as fresh.
  await clock.passAsync(5600)
  expect(now()).toMatchObject({ gps: [{ stale: false }, { stale: true }], ridStatus: { stale: true } })
})

// ---- Parameters

test.each([
  ["GPS1_TYPE", 17, 1, { GPS_AUTO_SWITCH: 2 }, "移动基线定向不能使用 GPS 混合（Blend）。"],
  ["GPS_AUTO_SWITCH", 2, 1, { GPS2_TYPE: 18 }, "移动基线定向不能使用 GPS 混合（Blend）。"],
  ["GPS1_TYPE", 2, 5, {}, "GPS1_TYPE：当前值已变化。"],
  ["GPS1_POS_X", 0.075, 0, {}, "GPS1_POS_X：数值不符合工作簿步进 0.01"],
  ["RC1_MIN", 1000, 1100, { RC1_MIN: 1100 }, "RC1_MIN：缺少当前版本的精确参数定义。"],
])("%s is not set to %d", async (id, value, expected, parameters, reason) => {
  // The case's parameters are what the vehicle holds before the write. For the first two, one half
  // of the forbidden pair is already set there and the change would add the other half.
  const { vehicle, positioning } = await bench(parameters)
  // Confirmed with `true`, so the refusal comes from the check of the change and not from a
  // missing yes.
  await expect(positioning.write([{ id, value, expected }], true)).rejects.toThrow(reason)
  // No message at all may have gone out, because the whole list is checked before the first write.
  expect(vehicle.heard("PARAM_SET")).toEqual([])
})

test.each([
  ["without a yes", false, false],
  ["to an armed vehicle", true, true],
])("nothing is written %s", async (_name, confirmed, armed) => {
  const { clock, vehicle, positioning } = await bench()
  vehicle.armed = armed
  // The runtime learns of the arming only from what the vehicle sends, so some time must pass
  // before the write.
  await clock.passAsync(1100)
  const writing = positioning.write([{ id: "GPS1_TYPE", value: 2, expected: 1 }], confirmed)
  await expect(writing).rejects.toThrow("请等待参数完成、飞控上锁并确认修改。")
  expect(vehicle.heard("PARAM_SET")).toEqual([])
})

test("a write that fails tells what was confirmed before it", async () => {
  const { clock, vehicle, positioning, now } = await bench()
  // Loses the write of one parameter on its way, so the vehicle never confirms that one.
  vehicle.whenHearing("PARAM_SET", { where: ({ param_id }) => param_id === "GPS1_TYPE", lose: true })
  // The order matters: GPS1_POS_X is written and confirmed first, and the error has to name it
  // because it stays changed on the vehicle.
  const changes = [
    { id: "GPS1_POS_X", value: 0.07, expected: 0 },
    { id: "GPS1_TYPE", value: 2, expected: 1 },
  ]
  // The handler is attached before time passes. Otherwise the rejection would come while nobody
  // listens and would count as unhandled.
  const failure = positioning.write(changes, true).catch(String)
  await clock.passAsync(6000)
  expect(await failure).toContain("飞控未确认")
  expect(now()).toMatchObject({ busy: false, error: expect.stringMatching(/^已确认 GPS1_POS_X；飞控未确认/) })
})

// ---- Remote ID

test("four messages go out in order once a second, also after arming", async () => {
  const { clock, vehicle, positioning, now } = await bench()
  await positioning.startRid(IDENTITY, true)
  // Armed only after the start, because a start needs a disarmed vehicle. The running broadcast
  // must go on, while the second start below is refused.
  vehicle.armed = true
  // Cycles go out at 0, 1000 and 2000 ms, which makes three of four messages each and a count of
  // 12.
  await clock.passAsync(2500)
  await expect(positioning.startRid(IDENTITY, true)).rejects.toThrow("请在上锁状态确认身份与位置。")
  // A name without the prefix splits into one part, and `slice(1)` leaves nothing of it. Other
  // frames thus vanish, and the order of the rest is kept.
  const names = vehicle.heardFrames().flatMap(({ name }) => name.split("OPEN_DRONE_ID_").slice(1))
  expect(names).toEqual(Array(3).fill(["BASIC_ID", "OPERATOR_ID", "SELF_ID", "SYSTEM"]).flat())
  expect(vehicle.heard("OPEN_DRONE_ID_SYSTEM")[0]).toMatchObject({
    target_system: 1,
    target_component: 0,
    operator_latitude: 312304000,
    operator_longitude: 1214737000,
    operator_altitude_geo: -1000,
  })
  expect(now()).toMatchObject({ ridActive: true, ridCount: 12 })
})

test.each<[string, (bench: Bench) => void, string]>([
  [
    "is exchanged",
    ({ vehicle }) => vehicle.exchange({ type: 1 }, 500),
    "飞控已重启或更换，差分注入和 Remote ID 发送",
  ],
  ["loses its link", ({ vehicle }) => vehicle.hangUp(), "飞控连接断开，差分注入和 Remote ID 发送"],
  [
    "loses its link with only one of them",
    ({ adapter, vehicle }) => {
      // The injection is stopped by hand first, so the message may speak of the Remote ID
      // broadcast alone.
      adapter.stop()
      vehicle.hangUp()
    },
    "飞控连接断开，Remote ID 发送",
  ],
])(
  "broadcast and injection end when the vehicle %s, and every screen hears of it",
  async (_name, happen, what) => {
    const made = await bench()
    const { clock, runtime, positioning, adapter, peer, now } = made
    await positioning.startRid(IDENTITY, true)
    await adapter.start(NTRIP)
    happen(made)
    // Time for the loss or the exchange to be noticed.
    await clock.passAsync(6000)
    expect([now().ridActive, now().injection.active, peer.isOpen]).toEqual([false, false, false])
    const told = `${what}已停止。请重新开始。`
    expect(runtime.getSnapshot().statusTexts).toContainEqual(forPilot(told))
    // Attaching the same runtime again clears the error, but the notice of what was interrupted
    // must outlast it.
    positioning.attach(runtime)
    expect([now().error, now().interruption]).toEqual(["", told])
  },
)

test("what a restart has ended is told until it is started again", async () => {
  const { clock, vehicle, runtime, positioning, adapter, now } = await bench()
  await positioning.startRid(IDENTITY, true)
  await adapter.start(NTRIP)
  // After each restart only the injection is started again. The second restart finds the broadcast
  // already stopped, and the notice must still name it.
  for (const _restart of [1, 2]) {
    vehicle.reboot()
    await clock.passAsync(6000)
    await adapter.start(NTRIP)
    expect(now().interruption).toBe("飞控已重启或更换，Remote ID 发送已停止。请重新开始。")
  }
  // A start of the broadcast depends on DID_ENABLE, so the parameters are read again after the
  // restart. The request isn't awaited because it needs the clock to move.
  void runtime.requestParameterList({ strategy: "parameter-protocol" })
  await clock.passAsync(2000)
  await positioning.startRid(IDENTITY, true)
  expect(now().interruption).toBe("")
})

test("broadcast and injection outlast a silence, in which they send nothing", async () => {
  const { clock, vehicle, positioning, adapter, peer, now } = await bench()
  await positioning.startRid(IDENTITY, true)
  await adapter.start(NTRIP)
  peer.say("ICY 200 OK\r\n")
  vehicle.silent = true
  await clock.passAsync(6000)
  // Counted after six seconds of silence, so frames sent before the silence was noticed don't
  // spoil the comparison.
  const before = vehicle.heardFrames().length
  // These corrections arrive while the vehicle is silent and are not kept for later: at the end
  // the vehicle has heard just one copy, the one said after it came back.
  peer.say(CORRECTIONS)
  await clock.passAsync(3000)
  expect(
    vehicle
      .heardFrames()
      .slice(before)
      .filter(({ name }) => /DRONE_ID|RTCM/.test(name)),
  ).toEqual([])
  vehicle.silent = false
  await clock.passAsync(1500)
  peer.say(CORRECTIONS)
  await clock.passAsync(1000)
  expect(carriedBytes(vehicle.heard("GPS_RTCM_DATA"))).toEqual(CORRECTIONS)
  const { ridCount, error } = now()
  await clock.passAsync(1000)
  // One second brings one cycle of four messages, so the broadcast went on by itself at its normal
  // pace.
  expect([now().ridCount - ridCount, error]).toEqual([4, ""])
})

test("a stop in the middle of a cycle sends no more of it", async () => {
  const made = await bench()
  // Catches the first message of the first cycle, so the stop falls between it and the other
  // three.
  const goOn = stallLink(made)
  const starting = made.positioning.startRid(IDENTITY, true)
  // Two more cycles would be due in this time. The count of 1 shows that they don't start beside
  // the pending one.
  await made.clock.passAsync(2500)
  made.positioning.stopRid()
  goOn()
  await starting
  // The message that was under way still counts once the link answers, and nothing follows it.
  expect(made.now().ridCount).toBe(1)
})

test("nothing is broadcast to a vehicle whose Remote ID is off", async () => {
  // The identity is valid and the start confirmed, so the refusal rests on the parameter alone.
  const { positioning } = await bench({ DID_ENABLE: 0 })
  await expect(positioning.startRid(IDENTITY, true)).rejects.toThrow("请先启用飞控 RID 子系统并重启。")
})

// The first case has two faults and shows the order: text lengths are judged before the
// enumerations. The Chinese description is short enough and fails for not being ASCII. Coordinates
// of 0 and 0 count as not filled in.
test.each<[Partial<RemoteIdIdentity>, string]>([
  [{ uasId: "1".repeat(21), uaType: 16 }, "身份字段须为至多 20 个 ASCII 字符。"],
  [{ description: "测绘" }, "身份字段须为至多 23 个 ASCII 字符。"],
  [{ uasId: " " }, "请填写 UAS ID。"],
  [{ uaType: 16 }, "RID 枚举值无效。"],
  [{ locationType: 1 }, "固定坐标不能标记为实时动态位置。"],
  [{ latitude: 0, longitude: 0 }, "请填写有效操作员坐标"],
  [{ altitude: -1000.5 }, "请填写有效操作员坐标"],
])("an identity with %j is refused", (fault, reason) => {
  // Wrapped in a function, because `expect` can catch the error only if it makes the call itself.
  expect(() => validateRemoteIdIdentity({ ...IDENTITY, ...fault })).toThrow(reason)
})
