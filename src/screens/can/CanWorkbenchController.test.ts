// The workbench and the bus service together, against nodes that are as strict as the real ones.
import { readFileSync } from "node:fs"
import { gunzipSync } from "node:zlib"
import { expect, test } from "vitest"
import recordedNodes from "../../../test/recordings/canNodes.json"
import { fromHex } from "../../../test/support/fromHex"
import { meetVehicle } from "../../../test/support/meetVehicle"
import { readTlog } from "../../../test/support/readTlog"
import { nodeImage, serveCanBus } from "../../../test/vehicle/canBus"
import type { RadioOptions } from "../../../test/vehicle/Radio"
import type { Fields } from "../../../test/vehicle/wire"
import { sameBytes } from "../../basics/bytes"
import type { CanNode } from "../../contracts/services"
import { ESC_STATUS_SIGNATURE, ESC_STATUS_TYPE_ID } from "../../protocol/droneCan/payloads"
import { buildMessageTransferFrames } from "../../protocol/droneCan/transfers"
import { formatCanParameterValue } from "../../runtime/can/canValues"
import { CanWorkbenchController, type ConfirmRange } from "./CanWorkbenchController"

/**
 * The node that most tests act on: node() looks for it by default, and write and update address
 * it.
 */
const GPS = 125
/**
 * Rows of name, tag and value from the recording, in the order in which a walk is expected to list
 * them.
 */
const RECORDED = recordedNodes[1]?.parameters ?? []
const RECORDED_NAMES = RECORDED.map(([name]) => name)
/**
 * Compared word for word in one test and turned into a pattern in another.
 */
const NO_FIRMWARE = "节点 125 没有可运行的固件，请选择适用于此节点的固件重新更新。"
const names = (node: CanNode | undefined) => node?.parameters.map(({ name }) => name)

/** An expert looks at the screen; nothing is forwarded yet. */
async function openScreen(confirm: ConfirmRange = async () => true, radio: RadioOptions = {}) {
  // Only the first port has a driver, so a start of bus 2 is refused by the vehicle. The tests on
  // a refused bus rest on this.
  const meeting = await meetVehicle({ parameters: { CAN_P1_DRIVER: 1 }, ...radio })
  const { clock, vehicle, runtime } = meeting
  // Comes before the workbench, so that the nodes are on the bus when the first start asks for
  // them.
  const bus = serveCanBus(vehicle)
  const workbench = new CanWorkbenchController(clock, confirm)
  workbench.attach(runtime)
  workbench.setExpertMode(true)
  workbench.setActive(true)
  const pass = (ms: number) => clock.passAsync(ms, 2)
  return {
    ...meeting,
    ...bus,
    workbench,
    pass,
    shown: workbench.getSnapshot,
    // Looks into a fresh snapshot at each call. A node kept from an earlier one would not show
    // what has arrived since.
    node: (id = GPS) => workbench.getSnapshot().bus.nodes.find(({ nodeId }) => nodeId === id),
    // Time has to pass while the start is under way, as the vehicle's answer needs the clock to
    // move. Bus 1 gets 100 ms and the refused bus 2 gets 2000.
    start: (which = 1) => Promise.all([workbench.start(which), pass(which === 1 ? 100 : 2000)]),
    // Stages the values, then reviews and applies them in one go. The list of requests is emptied
    // before the apply, so a test can compare it with exactly what the write has sent. Without
    // values there is nothing to write, and only a SAVE goes out.
    write(values: Readonly<Record<string, string>>) {
      for (const [name, raw] of Object.entries(values)) workbench.stage(GPS, name, raw)
      bus.gps.requests.length = 0
      return workbench.apply(workbench.review(GPS))
    },
    // Takes the revision of this moment. Tests about an outdated revision call the controller's
    // firmware method themselves.
    update: (image: Uint8Array) =>
      workbench.firmware(GPS, "gps.BIN", image, workbench.getSnapshot().revision),
  }
}

type Bench = Awaited<ReturnType<typeof openScreen>>

/** The GPS node's parameters are read. */
async function readBus(confirm?: ConfirmRange): Promise<Bench> {
  const bench = await openScreen(confirm)
  await bench.start()
  // Three seconds are enough for the whole walk when no frame is lost, so the tests that follow
  // begin with a complete list.
  await bench.pass(3000)
  return bench
}

test("a node that still asks for its id is not listed", async () => {
  const { start, say, pass, shown } = await openScreen()
  await start()
  expect(shown().notice).toContain("等待节点数据")
  // Source 0 means a sender without a node id of its own. Its status must neither add a node to
  // the list nor hide the two real ones.
  const status = { messageTypeId: 341, signature: 0n, sourceNodeId: 0, transferId: 0 }
  say(buildMessageTransferFrames(status, new Uint8Array(7)))
  await pass(1000)
  expect(shown().bus.nodes.map(({ nodeId }) => nodeId)).toEqual([10, 125])
  expect(shown().notice).toBe("")
})

test("the frames of a real bus give its nodes and their values", async () => {
  const { vehicle, start, pass, shown, node } = await openScreen()
  // Silences the simulated nodes, so that names and values can come from the recorded bytes alone.
  vehicle.whenSaying("CAN_FRAME", { lose: true })
  await start()
  const frames = readTlog(gunzipSync(readFileSync("test/recordings/canBus.tlog.gz")))
  // Keeps the vehicle's frames out of a log that also holds other traffic. Byte 5 of a MAVLink 2
  // frame is the system id and byte 7 the lowest byte of the message id, here 386 & 255 = 130.
  const isCanFrameOfVehicle = (frame: Uint8Array) => frame[5] === 1 && frame[7] === (386 & 255)
  for (const frame of frames.filter(isCanFrameOfVehicle)) vehicle.sayBytes(frame)
  await pass(600)
  expect(shown().bus.nodes.map(({ nodeId, name }) => [nodeId, name])).toEqual(
    recordedNodes.map(({ nodeId, name }) => [nodeId, name]),
  )
  // Three parameters whose values in the log differ from those in the JSON recording. They take
  // precedence in the expected list below.
  const written = new Map<unknown, unknown>([
    ["GPS1_RATE_MS", "100"],
    ["GPS1_POS_X", 0.1],
    ["GPS_MIN_ELEV", "44"],
  ])
  const expected = RECORDED.map(([name, tag, recorded]) => {
    const value = written.get(name) ?? recorded
    // Reals travel in 32 bits, so the expected value is rounded in the same way: 0.1 becomes
    // 0.10000000149011612. An int64 stays as text, because a number could lose digits.
    return [name, tag, tag === "int64" ? value : String(Math.fround(Number(value)))]
  })
  expect(
    node()?.parameters.map(({ name, value }) => [name, value.tag, formatCanParameterValue(value)]),
  ).toEqual(expected)
  expect(node()?.paramFetch.status).toBe("complete")
})

test("a walk finds every parameter once, through lost frames and answers to the autopilot", async () => {
  const { vehicle, gps, start, pass, node } = await openScreen()
  let frames = 0
  // One counter serves both directions, so every 25th frame is lost whether it is spoken or heard.
  // The condition counts as it is asked and must therefore be the one place that does.
  const lossy = { where: () => ++frames % 25 === 0, lose: true } as const
  vehicle.whenSaying("CAN_FRAME", lossy)
  vehicle.whenHearing("CAN_FRAME", lossy)
  // Answers meant for the autopilot cross the walk every 310 ms, now with a name and now with an
  // empty one. Taken for the walk's own, they would bring a duplicate or end it early.
  vehicle.every(() => gps.answerAutopilot(frames % 2 ? "GPS_TYPE" : ""), 310)
  await start()
  await pass(45_000)
  expect(names(node())).toEqual(RECORDED_NAMES)
  // The next index equals the number of parameters, which shows that the walk reached the end and
  // didn't stop at an empty answer.
  expect(node()?.paramFetch).toEqual({
    status: "complete",
    nextIndex: 377,
    lastAttemptAtMs: expect.any(Number),
  })
  // Node 10 doesn't answer the walk. Its failure is noted on that node and leaves the GPS node's
  // list untouched.
  expect(node(10)?.paramFetch.error).toBe(
    "Stopped after 0 parameter(s): node 10 stopped responding to the parameter walk.",
  )
})

test("ESCs whose reports fill a radio are heard only while they can turn, and all parameters come in", async () => {
  // The radio carries 5760 bytes a second, and the ESC reports, one every 17 ms, compete with the
  // walk for them.
  const { vehicle, say, filter, start, pass, node } = await openScreen(undefined, { bytesPerS: 5760 })
  const status = { messageTypeId: ESC_STATUS_TYPE_ID, signature: ESC_STATUS_SIGNATURE, sourceNodeId: 50 }
  vehicle.every(() => say(buildMessageTransferFrames({ ...status, transferId: 0 }, new Uint8Array(14))), 17)
  await start()
  await pass(40_000)
  expect(names(node())).toEqual(RECORDED_NAMES)
  // While the vehicle is disarmed the reports are kept out of the filter, which leaves the radio
  // to the parameters. Arming lets them in within four seconds.
  expect(filter()).not.toContain(ESC_STATUS_TYPE_ID)
  vehicle.armed = true
  await pass(4000)
  expect(filter()).toContain(ESC_STATUS_TYPE_ID)
})

test("a node that restarts between two words is read again", async () => {
  const { vehicle, gps, pass, node } = await readBus()
  gps.requests.length = 0
  // Three quiet seconds without a request come first. What is asked afterwards can then be put
  // down to the restart.
  await pass(3000)
  expect(gps.requests).toEqual([])
  // Sets the node's uptime back to zero without any silence on the bus, so the restart can be told
  // from the uptime alone.
  gps.startedAtMs = vehicle.upMs
  await pass(4000)
  expect(gps.requests.slice(0, 2)).toEqual(["info", "read 0"])
  expect(names(node())).toEqual(RECORDED_NAMES)
})

test("a walk that is begun anew takes no answer of the one before", async () => {
  const { vehicle, workbench, pass, node } = await readBus()
  // With the delay, answers to the first walk are still on their way when the second begins. One
  // taken by mistake would put a parameter in the wrong place or list it twice.
  vehicle.whenSaying("CAN_FRAME", { delayMs: 10 })
  await workbench.refresh(GPS)
  await pass(600)
  await workbench.refresh(GPS)
  await pass(7000)
  expect(names(node())).toEqual(RECORDED_NAMES)
})

test.each([
  ["no answer", true],
  ["only broken answers", false],
])("a walk that was given up after %s goes on where it ended", async (_why, isSilent) => {
  const { vehicle, gps, workbench, start, pass, node } = await openScreen()
  // In the silent case the request arrives but its answer is lost each time, so the walk gets
  // stuck at index 60.
  gps.losesAnswer = request => isSilent && request === "read 60"
  // The last byte of a CAN frame's data is the tail byte, with start and end of the transfer in
  // its top two bits. 0x80 >> 6 is 2, the first of several frames; a transfer of one frame gives 3
  // and isn't matched.
  const isStart = ({ len, data }: Fields) =>
    data instanceof Uint8Array && (data[Number(len) - 1] ?? 0) >> 6 === 2
  const breaks = () => !isSilent && gps.requests.at(-1) === "read 60"
  // Losing the first frame leaves the rest of the answer without its beginning. The walk then
  // hears the node, but gets nothing that it can use. The returned function lifts the rule again.
  const mend = vehicle.whenSaying("CAN_FRAME", { where: said => isStart(said) && breaks(), lose: true })
  await start()
  await pass(14_000)
  expect(node()?.paramFetch.error).toMatch(/^Stopped after 60 parameter/)
  mend()
  gps.losesAnswer = () => false
  gps.requests.length = 0
  await workbench.refresh(GPS)
  await pass(3000)
  // The node is asked who it is, and then the walk resumes at 60. A "read 0" here would mean that
  // the 60 parameters already read were thrown away.
  expect(gps.requests.slice(0, 2)).toEqual(["info", "read 60"])
  expect(names(node())).toEqual(RECORDED_NAMES)
  expect(node()?.paramFetch).toMatchObject({ status: "complete", nextIndex: 377 })
})

test("a snapshot shares all that has not changed", async () => {
  const { runtime, pass } = await readBus()
  const before = runtime.getSnapshot().canBus
  // toBe compares identity. Two snapshots with nothing in between must be the same object, and
  // after a second of traffic the list of parameters must still be, so that a view can tell by
  // reference that nothing has changed.
  expect(runtime.getSnapshot().canBus).toBe(before)
  await pass(1000)
  expect(runtime.getSnapshot().canBus.nodes[1]?.parameters).toBe(before.nodes[1]?.parameters)
})

test("ten writes whose first echoes are lost are confirmed, and only then saved and read anew", async () => {
  const { gps, write, pass, shown, node } = await readBus()
  const ten = RECORDED.filter(([, tag]) => tag === "int64").slice(1, 11)
  const writes = ten.map(([name]) => `write ${name}`)
  // The request is already in the list when its answer is judged, so a length of up to 10 covers
  // the ten first writes. The repeats make it 11 and more and are answered.
  gps.losesAnswer = () => gps.requests.length <= 10
  // This number lies beyond what a JavaScript number holds exactly. It must go out and come back
  // as text without losing its last digit.
  await write(Object.fromEntries(ten.map(([name]) => [name, "-9223372036854775807"])))
  await pass(3000)
  // The order is the point: all ten, all ten again, then one SAVE, then a new walk. A SAVE before
  // the last echo would store a half-written set.
  expect(gps.requests.slice(0, 22)).toEqual([...writes, ...writes, "save", "read 0"])
  expect(shown()).toMatchObject({ pending: false, drafts: [], notice: "节点已确认保存参数。" })
  expect(node()?.parameters[1]?.value).toEqual({ tag: "int64", int64: "-9223372036854775807" })
  expect(names(node())).toEqual(RECORDED_NAMES)
})

test.each([
  ["cuts", "44", "节点的值与写入的不同：GPS_MIN_ELEV = 44。请核对后重新保存。"],
  ["doesn't answer for", "-100", "参数写入未收到匹配回读，未保存。"],
])("a value that the node %s is sent five times, and no SAVE follows", async (how, listed, error) => {
  const { gps, workbench, write, pass, shown, node } = await readBus()
  // In the cutting case the node does answer, but with another value: 300 comes back as 44, which
  // is 300 − 256. In the other case the echo is lost and the list keeps the −100 read before.
  gps.losesAnswer = request => how !== "cuts" && request === "write GPS_MIN_ELEV"
  await write({ GPS_MIN_ELEV: "300", GPS1_POS_X: "0.1" })
  await pass(5000)
  // The other parameter's writes are left out of the comparison. Neither "save" nor "read 0" may
  // appear among the rest.
  expect(gps.requests.filter(request => request !== "write GPS1_POS_X")).toEqual(
    Array(5).fill("write GPS_MIN_ELEV"),
  )
  expect(formatCanParameterValue(node()?.parameters.find(({ name }) => name === "GPS_MIN_ELEV")?.value)).toBe(
    listed,
  )
  expect(shown()).toMatchObject({ pending: false, error })
  // Both drafts remain, also the one whose value was taken, since nothing has been saved. The hold
  // on closing the page stays with them.
  expect(shown().drafts).toHaveLength(2)
  expect(workbench.held().closing).toContain("尚未写入")
})

test.each([
  ["refused", 1, "节点拒绝 SAVE。"],
  ["unanswered", 3, "节点未确认 SAVE，请重试。"],
])("a SAVE that is %s is no success", async (how, sends, error) => {
  const { gps, write, pass, shown } = await readBus()
  // The refusal is set in both cases, but in the second its answer is lost. A refusal ends the
  // matter after one SAVE; silence leads to three.
  gps.refusesSave = true
  gps.losesAnswer = () => how === "unanswered"
  await write({})
  // Long enough for the three unanswered tries to run out, so a fourth would show up in the list.
  await pass(15_500)
  expect(gps.requests).toEqual(Array(sends).fill("save"))
  expect(shown()).toMatchObject({ pending: false, error, notice: "" })
})

test.each<[string, (bench: Bench) => unknown, string]>([
  ["arming", ({ vehicle }) => (vehicle.armed = true), "飞控已解锁，不能修改节点。"],
  ["a silent node", ({ gps }) => (gps.silent = true), "节点离线或数据已过期。"],
  ["a stop", ({ workbench }) => void workbench.stop(), "请先连接 CAN 总线。"],
  ["a lost link", ({ vehicle }) => vehicle.hangUp(), "请在专家模式下连接飞控并打开 DroneCAN 页面。"],
  ["another draft", ({ workbench }) => workbench.stage(GPS, "DEBUG", "1"), "请重新确认。"],
])("after %s during a question, a yes reaches no node", async (_, happen, sentence) => {
  let revision = 0
  const bench: Bench = await readBus(async () => {
    // Kept from the time before the event. The restart and the update below use it, so they carry
    // the revision that the user saw when asked.
    revision = bench.shown().revision
    await happen(bench)
    // More than six seconds go by before the yes, so a silent node has time to count as offline.
    await bench.pass(6100)
    return true
  })
  const { workbench, gps, write, pass, shown } = bench
  // A small first value that passes without a question. The change to 0.5 after it is large enough
  // to call the confirm function, in which the event takes place.
  await write({ GPS1_POS_X: "0.1" })
  await pass(2000)
  await expect(write({ GPS1_POS_X: "0.5" })).rejects.toThrow(sentence)
  await expect(workbench.restart(GPS, revision)).rejects.toThrow(sentence)
  await expect(workbench.firmware(GPS, "gps.bin", nodeImage(10), revision)).rejects.toThrow(sentence)
  // The list was emptied when the second write began, so it would show a write, a restart or an
  // update that slipped through.
  expect(gps.requests).toEqual([])
  expect(shown().pending).toBe(false)
})

test("a no to a large change writes none of the drafts", async () => {
  const { gps, write, pass } = await readBus(async () => false)
  await write({ GPS1_POS_X: "0.1" })
  await pass(2000)
  // DEBUG comes first and needs no question of its own, but it must not go out ahead of the
  // refused value. The drafts are written together or not at all.
  await expect(write({ DEBUG: "1", GPS1_POS_X: "0.5" })).rejects.toThrow("GPS1_POS_X：已取消参数写入。")
  await pass(1000)
  expect(gps.requests).toEqual([])
})

test.each<[string, (bench: Bench) => unknown, string]>([
  ["expert mode is off", ({ workbench }) => workbench.setExpertMode(false), "请在专家模式下"],
  ["the page is left", ({ workbench }) => workbench.setActive(false), "请在专家模式下"],
  ["a write is unconfirmed", ({ write }) => write({ DEBUG: "1" }), "请等待当前节点操作完成"],
  ["an update runs", ({ update }) => update(nodeImage(300_000)), "请等待当前节点操作完成"],
])("while %s, no bus is started and no node restarted", async (_, begin, sentence) => {
  const bench = await readBus()
  const { workbench, shown } = bench
  await begin(bench)
  // Both calls are made with valid arguments and a current revision, so the refusal can only come
  // from the state that the case has set up.
  await expect(workbench.start(2)).rejects.toThrow(sentence)
  await expect(workbench.restart(GPS, shown().revision)).rejects.toThrow(sentence)
})

test("the vehicle's yes to the end of one bus is no yes to another", async () => {
  const { runtime, start, shown, isForwarding } = await readBus()
  // Bus 1 is being forwarded and has to end first. The vehicle accepts that end and then refuses
  // bus 2, whose driver isn't set. The first answer must not be counted for the second request.
  await start(2)
  expect(shown()).toMatchObject({ pending: false, notice: "", bus: { status: "idle", nodes: [] } })
  expect(shown().error).toMatch(/^CAN 转发未被飞控确认接受。.*CAN_P2_DRIVER/)
  expect(isForwarding()).toBe(false)
  // Shows that the end of bus 1 did reach the vehicle, so there was an acceptance that could have
  // been mistaken.
  expect(runtime.getSnapshot().statusTexts[0]?.text).toBe("CAN: forwarding stopped.")
})

test("a bus that the vehicle refuses is not forwarded, however late it answers the buttons before", async () => {
  const { vehicle, workbench, pass, shown } = await openScreen()
  // The answers to the first start and the stop arrive 1.6 seconds late, when the start of bus 2
  // is already waiting for its own.
  vehicle.whenSaying("COMMAND_ACK", { delayMs: 1600 })
  void workbench.start(1)
  await pass(100)
  void workbench.stop()
  void workbench.start(2)
  await pass(6000)
  expect(shown()).toMatchObject({ pending: false, notice: "", bus: { status: "idle" } })
  expect(shown().error).toMatch(/^CAN 转发未被飞控确认接受/)
})

test("the vehicle forwards only what is read, and all again for whoever comes next", async () => {
  const { vehicle, workbench, pass, filter, isForwarding } = await readBus()
  // The message and service types that are read while the vehicle is disarmed. The order counts,
  // as toEqual compares the list place by place.
  const isRead = [341, 1034, 1, 5, 10, 11, 40, 48]
  expect(filter()).toEqual(isRead)
  // The first command of the stop is lost, so after one second the forwarding must still be on
  // with its filter. Only a repeat can end it.
  vehicle.whenHearing("COMMAND_LONG", { lose: true, times: 1 })
  void workbench.stop()
  await pass(1000)
  // With && the expression is false if the forwarding has ended, and the comparison fails. With ||
  // below it is true if the forwarding still runs. One line thus checks the forwarding and the
  // filter together.
  expect(isForwarding() && filter()).toEqual(isRead)
  await pass(5000)
  expect(isForwarding() || filter()).toEqual([])
})

test("a start that is never answered leaves neither a forwarding nor a filter behind", async () => {
  const { vehicle, workbench, pass, filter, isForwarding } = await openScreen()
  // The vehicle carries the commands out, but its answers are lost. The workbench can't know that
  // forwarding began and must undo it all the same.
  vehicle.whenSaying("COMMAND_ACK", { lose: true })
  void workbench.start(1)
  await pass(100)
  expect(isForwarding() && filter()).toHaveLength(8)
  await pass(8000)
  expect(isForwarding() || filter()).toEqual([])
})

test("a stop undoes a start whose answer comes later", async () => {
  const { vehicle, workbench, pass, shown, isForwarding } = await openScreen()
  // The stop is pressed at 100 ms and the start is answered at 500. That late yes must not bring
  // the bus back to active.
  vehicle.whenSaying("COMMAND_ACK", { delayMs: 500 })
  void workbench.start(1)
  await pass(100)
  void workbench.stop()
  await pass(3000)
  expect(shown()).toMatchObject({
    pending: false,
    notice: "CAN 转发已停止，MAVLink 连接保持。",
    bus: { status: "idle" },
  })
  expect(isForwarding()).toBe(false)
})

test("an image arrives whole through lost answers while the user is away, and then the forwarding stops", async () => {
  const { gps, workbench, update, pass, shown, isForwarding } = await readBus()
  const image = nodeImage(300_000)
  let answers = 0
  gps.bootloader.startsAfterMs = 2000
  // Every 20th answer to a read is lost, so the node asks again for pieces all through the image.
  gps.bootloader.losesPiece = () => ++answers % 20 === 0
  await update(image)
  await pass(15_000)
  expect(shown().bus.firmwareUpdate?.status).toBe("in_progress")
  expect(workbench.held().closing).toContain("正在升级 CAN 节点固件")
  // Leaving the page would normally end the forwarding. It has to go on until the image is
  // through, and must then end without anyone looking.
  workbench.setActive(false)
  await pass(35_000)
  expect(sameBytes(gps.bootloader.flashed ?? new Uint8Array(), image)).toBe(true)
  expect(isForwarding()).toBe(false)
  expect(shown().notice).toMatch(/^节点 125 · 传输结束/)
})

test("a node that waits in its bootloader has no part in the update of another", async () => {
  const { vehicle, gps, workbench, pass, shown } = await readBus()
  // Node 10 never hears of its update, so every read is the GPS node's.
  vehicle.whenHearing("CAN_FRAME", { lose: true })
  // Puts the GPS node into its bootloader, where it asks for a file on its own account. Serving it
  // would load it with the image chosen for node 10.
  gps.bootloader.begin()
  await workbench.firmware(10, "other.bin", nodeImage(612), shown().revision)
  await pass(2000)
  // No byte has been served, and the update still waits for the node it was meant for.
  expect(shown().bus.firmwareUpdate).toMatchObject({ status: "starting", bytesServed: 0 })
})

test.each([512, 5120])(
  "firmware that follows one cancelled at %i bytes is read from its first",
  async stuckAt => {
    const { gps, workbench, update, pass, shown } = await readBus()
    const right = nodeImage(20_000)
    // The node gets stuck at this offset, so the cancelled image ends at a known place, either
    // early or after several pieces.
    gps.bootloader.losesPiece = offset => offset >= stuckAt
    // The reversed image differs from the right one, so a piece left over from it would show in
    // the flashed bytes.
    await update(nodeImage(300_000).reverse())
    await pass(300)
    workbench.cancelFirmware()
    gps.bootloader.losesPiece = () => false
    await update(right)
    await pass(8000)
    // The count matches the second image exactly, so nothing served for the first is carried over.
    expect(shown().bus.firmwareUpdate).toMatchObject({ status: "completed", bytesServed: 20_000 })
    expect(gps.bootloader.flashed).toEqual(right)
  },
)

test.each<[string, string, number, RegExp | undefined, string?]>([
  ["of the node's own board", "40A2E4F164689106", 26, undefined],
  ["of another board", "40A2E4F164689106", 26, /用于板号 1064，节点 125 的板号是 3/],
  ["signed for another board", "41A3E5F265699207", 102, /用于板号 1064/],
  ["for a node that hasn't named its board", "40A2E4F164689106", 26, /尚未收到节点 125 的硬件版本/, "info"],
])("an image %s is sent only if it fits", async (_, descriptor, boardAt, refusal, lost) => {
  const { gps, start, update, pass, shown } = await openScreen()
  // Set before the start, as the board is learned from the "info" answer. In the cases without a
  // lost request the comparison with undefined matches nothing.
  gps.losesAnswer = request => request === lost
  await start()
  await pass(3000)
  const image = nodeImage(4000)
  image.set(fromHex(descriptor), 1000)
  // The board number has its low byte first: 0x28, 0x04 is 0x0428, or 1064, while 3, 0 is the
  // node's own board 3. Its distance from the start of the descriptor depends on the kind of
  // descriptor.
  image.set(refusal ? [0x28, 0x04] : [3, 0], 1000 + boardAt)
  gps.requests.length = 0
  await update(image)
  await pass(100)
  // A refused image must not even send the request for the update, as that alone would put the
  // node into its bootloader.
  expect(gps.requests).toEqual(refusal ? [] : ["update"])
  if (refusal) expect(shown().bus.error).toMatch(refusal)
})

test("a node whose new firmware doesn't run is said to have none, and can be given another", async () => {
  const { gps, update, pass, shown, node } = await readBus()
  await update(nodeImage(20_000).reverse())
  await pass(4000)
  expect(shown().bus.firmwareUpdate).toMatchObject({ status: "error", error: NO_FIRMWARE })
  // Version 2.0 is what the node reports while its firmware doesn't run. After the good image it
  // is 1.10 again, so the version is read anew each time.
  expect(node()?.swVersion).toMatchObject({ major: 2, minor: 0 })
  // Makes the node's list differ from the one already read. DEBUG can only vanish from the screen
  // if the walk is repeated after the update.
  gps.parameters.delete("DEBUG")
  await update(nodeImage(20_000))
  await pass(6000)
  expect(shown().bus.firmwareUpdate).toMatchObject({ status: "completed" })
  expect(gps.bootloader.flashed).toEqual(nodeImage(20_000))
  expect(node()?.swVersion).toMatchObject({ major: 1, minor: 10 })
  expect(names(node())).toEqual(RECORDED_NAMES.filter(name => name !== "DEBUG"))
})

test("a piece that is asked for again long after the last one is still served", async () => {
  const { gps, workbench, update, pass, shown } = await readBus()
  let losses = 2
  gps.bootloader.repeatsAfterMs = 6000
  // The image of 612 bytes has a second piece at offset 256, whose answer is lost twice. The
  // countdown runs only for that offset.
  gps.bootloader.losesPiece = offset => offset === 256 && losses-- > 0
  await update(nodeImage(612))
  await pass(500)
  // All bytes count as served after half a second, though the node still lacks the second piece.
  // Being completed must not end the answers to its reads.
  expect(shown().bus.firmwareUpdate).toMatchObject({ status: "completed", bytesServed: 612 })
  workbench.setExpertMode(false)
  // Covers two waits of six seconds. Expert mode is off meanwhile, and the bus must still be kept
  // up for the node until it has the piece.
  await pass(13_000)
  expect(gps.bootloader.flashed).toEqual(nodeImage(612))
  workbench.setExpertMode(true)
  await pass(8000)
  expect(shown().bus.status).toBe("active")
})

test.each<[string, number, (bench: Bench) => unknown, RegExp]>([
  ["never reads", 0, ({ gps }) => (gps.silent = true), /^Node 125 did not start reading/],
  ["is busy with another", 0, ({ gps }) => (gps.bootloader.refusal = 2), /\(IN_PROGRESS\)\.$/],
  ["falls silent", 100, ({ gps }) => (gps.silent = true), /stalled \(no read for 15s\)/],
  ["has less room", 0, ({ gps }) => (gps.bootloader.flashBytes = 10_000), new RegExp(NO_FIRMWARE)],
  ["is cancelled at once", 10, ({ workbench }) => workbench.cancelFirmware(), /^Update cancelled/],
  ["is cancelled", 100, ({ workbench }) => workbench.cancelFirmware(), /^更新已取消.*请重新更新。$/],
  ["loses its link", 100, ({ vehicle }) => vehicle.hangUp(), /^固件传输已中断/],
  ["sits behind a vehicle that restarts", 100, ({ vehicle }) => vehicle.reboot(), /^固件传输已中断/],
])("the update of a node that %s ends as failed", async (_, afterMs, happen, sentence) => {
  const bench = await readBus()
  const { vehicle, gps, update, pass, shown } = bench
  vehicle.stream("ATTITUDE", 250)
  // The event is set on the vehicle's clock before the update begins. With 0 or 10 ms it strikes
  // before or at the start, with 100 ms in the middle of the transfer.
  vehicle.later(() => happen(bench), afterMs)
  await update(nodeImage(300_000))
  await pass(16_000)
  // Some failures are told by the workbench and others by the update itself, so the first text
  // that isn't empty is compared.
  expect(shown().error || shown().bus.firmwareUpdate?.error).toMatch(sentence)
  // A lost link may leave no update in the snapshot at all, and that counts as ended. What must
  // not remain is one that seems to run.
  expect(shown().bus.firmwareUpdate?.status ?? "error").toBe("error")
  expect(gps.bootloader.flashed).toBeUndefined()
})

test.each<[string, (bench: Bench) => unknown]>([
  ["start", ({ workbench }) => void Promise.all([workbench.stop(), workbench.start(1)])],
  ["walk", ({ workbench }) => workbench.refresh(GPS)],
  ["write", ({ write }) => write({ DEBUG: "1" })],
  ["SAVE", ({ write }) => write({})],
])("a link that is lost during a %s leaves nothing pending", async (_, begin) => {
  const bench = await readBus()
  const { vehicle, gps, pass, shown, node } = bench
  // Neither the nodes nor the vehicle's acknowledgements get through, so whatever was begun is
  // still waiting when the link goes.
  gps.losesAnswer = () => true
  vehicle.whenSaying("COMMAND_ACK", { lose: true })
  await begin(bench)
  await pass(600)
  vehicle.hangUp()
  // Twenty seconds let the repeats and time limits of the interrupted work run out. None of them
  // may bring back an error or a pending state.
  await pass(20_000)
  expect(shown()).toMatchObject({
    connected: false,
    pending: false,
    error: "",
    drafts: [],
    notice: "连接已断开，显示最后收到的数据。",
  })
  // The walk must end in some state other than fetching, or the node would look as if it were
  // being read with no link to read it through.
  expect(node()?.paramFetch.status).not.toBe("fetching")
})
