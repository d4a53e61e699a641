// The vehicle must itself be right: here it meets the product's protocol layer over every kind of link.
import { connect } from "node:net"
import { expect, test } from "vitest"
import type { MavlinkMessage, MavlinkMessageType, MessageOf } from "../../src/contracts/messages"
import { MavlinkCodec } from "../../src/protocol/MavlinkCodec"
import { MavlinkSession } from "../../src/protocol/MavlinkSession"
import { FakeScheduler } from "../support/FakeScheduler"
import { connectInProcess } from "./inProcess"
import { ScriptedVehicle, type VehicleOptions } from "./ScriptedVehicle"
import { listenTcp } from "./sockets"

const toVehicle = { targetSystem: 1, targetComponent: 1 }

/**
 * Vehicle and session share one fake clock, so nothing that waits for time happens until a test
 * calls clock.pass(). The options are spread after the clock, so a clock among them would win.
 */
async function meet(options: VehicleOptions) {
  const clock = new FakeScheduler()
  const vehicle = new ScriptedVehicle({ clock, ...options })
  const session = new MavlinkSession(connectInProcess(vehicle), new MavlinkCodec(), undefined, {
    scheduler: clock,
  })
  const received: MavlinkMessage[] = []
  // Listens before connecting, so that a message sent during the connection is kept too.
  session.onMessage(({ message }) => received.push(message))
  await session.connect()
  // Filters what has arrived up to the call, in order of arrival. Call it after the clock has
  // passed, as an earlier result doesn't grow.
  const all = <T extends MavlinkMessageType>(type: T) =>
    received.filter((message): message is MessageOf<T> & MavlinkMessage => message.type === type)
  return { clock, vehicle, session, all }
}

test("lists, reads and writes its parameters", async () => {
  const parameters = { RC1_MIN: 1100.5, FRAME_CLASS: ["INT8", 1] } as const
  const { clock, vehicle, session, all } = await meet({ parameters })
  await session.send({ type: "PARAM_REQUEST_LIST", ...toVehicle })
  // A negative index makes the vehicle look the parameter up by its name.
  await session.send({ type: "PARAM_REQUEST_READ", ...toVehicle, paramIndex: -1, paramId: "RC1_MIN" })
  // FRAME_CLASS is an INT8, so 2.2 can't be kept as it is: the echo and the stored value are both
  // expected to be 2.
  await session.send({
    type: "PARAM_SET",
    ...toVehicle,
    paramId: "FRAME_CLASS",
    paramValue: 2.2,
    paramType: 2,
  })
  clock.pass(10)
  const rc = { paramId: "RC1_MIN", paramValue: 1100.5, paramType: 9, paramCount: 2 }
  const frame = { paramId: "FRAME_CLASS", paramType: 2, paramCount: 2 }
  // Two parameters fit into the first beat of the list, so both come before the other answers, and
  // FRAME_CLASS is still 1 there. The read and the write are answered by name, hence the index
  // 65535.
  expect(all("PARAM_VALUE")).toMatchObject([
    { ...rc, paramIndex: 0 },
    { ...frame, paramValue: 1, paramIndex: 1 },
    { ...rc, paramIndex: 65535 },
    { ...frame, paramValue: 2, paramIndex: 65535 },
  ])
  expect(vehicle.parameters.get("FRAME_CLASS")?.value).toBe(2)
  // Nothing that the session sent was counted as garbage by the vehicle.
  expect(vehicle.garbageBytes).toBe(0)
})

test("answers commands, refuses what it is told to refuse, and streams what was asked for", async () => {
  const { clock, vehicle, session, all } = await meet({})
  // Sets the result for command 400 to 2. Nothing is set for 999, which is answered with 3,
  // unsupported.
  vehicle.onCommand(400, 2)
  // 511 sets the interval of message 30, ATTITUDE, to 100,000 microseconds, and 512 asks once for
  // message 148, AUTOPILOT_VERSION.
  for (const [command, ...params] of [[511, 30, 100_000], [400, 1], [999], [512, 148]] as const)
    await session.send({ type: "COMMAND_LONG", ...toVehicle, command, confirmation: 0, params })
  clock.pass(1000)
  expect(all("COMMAND_ACK").map(({ command, result }) => [command, result])).toEqual([
    [511, 0],
    [400, 2],
    [999, 3],
    [512, 0],
  ])
  expect(all("ATTITUDE")).toHaveLength(9)
  expect(all("AUTOPILOT_VERSION")).toMatchObject([{ flightSwVersion: 0x040700ff }])
})

test("loses, repeats, delays and changes messages on request", async () => {
  const { clock, vehicle, all } = await meet({})
  // Makes a rule apply to one severity only, so that the four rules below don't touch each other's
  // texts.
  const severity = (value: number) => ({
    where: (fields: object) => "severity" in fields && fields.severity === value,
  })
  // Used up by the first text of severity 1: "lost" disappears, and "heard", of the same severity,
  // gets through.
  vehicle.whenSaying("STATUSTEXT", { ...severity(1), lose: true, times: 1 })
  vehicle.whenSaying("STATUSTEXT", { ...severity(2), repeat: 1 })
  vehicle.whenSaying("STATUSTEXT", { ...severity(3), delayMs: 50 })
  vehicle.whenSaying("STATUSTEXT", { ...severity(4), change: () => ({ text: "lie" }) })
  for (const [text, level] of [
    ["lost", 1],
    ["late", 3],
    ["heard", 1],
    ["twice", 2],
    ["truth", 4],
  ] as const)
    vehicle.text(text, level)
  // Longer than the delay of 50 ms. "late" is said second but arrives last, while the others keep
  // their order.
  clock.pass(100)
  expect(all("STATUSTEXT").map(({ text }) => text)).toEqual(["heard", "twice", "twice", "lie", "late"])
})

test("keeps files, and hands them out in bursts", async () => {
  // Values wrap at 256, so the byte at 256 is 0 again. 300 bytes are more than one packet of 239
  // holds, which makes the burst send two pieces.
  const notes = Uint8Array.from({ length: 300 }, (_, index) => index)
  const { clock, vehicle, session, all } = await meet({
    files: { "/APM/notes.txt": notes, "/APM/LOGS/1.BIN": "x" },
  })
  let sequence = 0
  // Builds a request of the MAVLink file transfer: sequence in byte 0, operation in 3, size of the
  // data in 4, offset from 8, data from 12. Sequence and offset fill a single byte here, so both
  // must stay below 256.
  const ask = async (operation: number, data: string, offset = 0) => {
    const payload = new Uint8Array(251)
    payload.set([sequence++, 0, 0, operation, data.length, 0, 0, 0, offset])
    payload.set(new TextEncoder().encode(data), 12)
    await session.send({ type: "FILE_TRANSFER_PROTOCOL", targetNetwork: 0, ...toVehicle, payload })
    clock.pass(1)
  }
  await ask(3, "/APM") // list
  await ask(4, "/APM/notes.txt") // open
  await ask(15, "") // read in a burst
  await ask(6, "/APM/new.lua") // create
  await ask(7, "print(1)") // write
  await ask(4, "/nowhere")
  // Keeps the operation and only as many data bytes as the size in byte 4 announces, without the
  // padding behind them.
  const answers = all("FILE_TRANSFER_PROTOCOL").map(({ payload }) => [
    payload[3],
    payload.slice(12, 12 + (payload[4] ?? 0)),
  ])
  // 128 is an ACK and 129 a NAK. Six requests get eight answers, since the burst alone gives
  // three: 239 bytes, the other 61, and NAK 6 for the end of the file. Opening tells the size in
  // little endian, 44 + 1 * 256 = 300. NAK 10 means that the file wasn't found.
  expect(answers).toEqual([
    [128, new TextEncoder().encode("DLOGS\0Fnotes.txt\t300\0")],
    [128, Uint8Array.of(44, 1, 0, 0)],
    [128, notes.slice(0, 239)],
    [128, notes.slice(239)],
    [129, Uint8Array.of(6)],
    [128, new Uint8Array()],
    [128, new Uint8Array()],
    [129, Uint8Array.of(10)],
  ])
  expect(new TextDecoder().decode(vehicle.files.get("/APM/new.lua"))).toBe("print(1)")
})

test("takes a mission, asking again for an item that got lost, and gives it back", async () => {
  const { clock, vehicle, session, all } = await meet({})
  const target = { target_system: 1, target_component: 1 }
  const point = { param1: 0, param2: 0, param3: 0, param4: 0, x: 0, y: 0, z: 0 }
  const item = { ...target, ...point, frame: 3, command: 16, current: 0, autocontinue: 1 }
  // Only the first item is lost on its way to the vehicle, so its second sending is taken.
  vehicle.whenHearing("MISSION_ITEM_INT", { lose: true, times: 1 })
  // Plays the sending side: each request is answered with the item of that seq, and x tells the
  // items apart (item 1 has 7).
  session.onMessage(({ message }) => {
    if (message.type === "MISSION_REQUEST")
      void session.send({ type: "MISSION_ITEM_INT", ...item, x: message.seq * 7, seq: message.seq })
  })
  await session.send({ type: "MISSION_COUNT", ...target, count: 2 })
  // Enough for the one repeated request after 1000 ms, which gives the requests 0, 0, 1.
  clock.pass(1500)
  expect(all("MISSION_REQUEST").map(({ seq }) => seq)).toEqual([0, 0, 1])
  expect(all("MISSION_ACK")).toMatchObject([{ result: 0, mission_type: 0 }])
  // Item 0 would come back as the vehicle's Home, so item 1 is the one that shows what was stored.
  await session.send({ type: "MISSION_REQUEST_INT", ...target, seq: 1 })
  clock.pass(1)
  expect(all("MISSION_ITEM_INT")).toMatchObject([{ seq: 1, x: 7, command: 16 }])
})

test("lists its logs and sends them in pieces", async () => {
  const log = Uint8Array.from({ length: 2000 }, (_, index) => index)
  const { clock, session, all } = await meet({ logs: [{ id: 7, bytes: log, timeUtc: 1_700_000_000 }] })
  // The list must be asked for before the data, because the vehicle ignores list requests while it
  // streams a log.
  await session.send({ type: "LOG_REQUEST_LIST", ...toVehicle, start: 0, end: 0xffff })
  // The count reaches far past the end and is cut to the log's length. From offset 90 that leaves
  // 1910 bytes: 21 packets of 90 and a last one of 20.
  await session.send({ type: "LOG_REQUEST_DATA", ...toVehicle, id: 7, ofs: 90, count: 0xffffffff })
  clock.pass(20)
  expect(all("LOG_ENTRY")).toMatchObject([{ id: 7, size: 2000, numLogs: 1, lastLogNum: 7 }])
  const pieces = all("LOG_DATA")
  // The first piece starts at 90 and each next one 90 further, so a lost, doubled or swapped piece
  // would show.
  expect(pieces.map(({ ofs }) => ofs)).toEqual(pieces.map((_, index) => 90 * (index + 1)))
  // The data field has a fixed length in MAVLink, so count tells how much of the last piece
  // belongs to the log.
  const bytes = pieces.flatMap(({ data, count }) => [...data.subarray(0, count)])
  expect(bytes).toEqual([...log.subarray(90)])
})

test("signs with the key that it was given, and then ignores whoever has none", async () => {
  const { clock, vehicle, session, all } = await meet({ parameters: { A: 1 } })
  const secretKey = new Uint8Array(32).fill(7)
  // Set on the vehicle alone at first, so the session's next request goes out unsigned and must
  // stay unanswered.
  vehicle.signingKey = secretKey
  const ask = () => session.send({ type: "PARAM_REQUEST_LIST", ...toVehicle })
  await ask()
  clock.pass(10)
  expect(all("PARAM_VALUE")).toHaveLength(0)
  // Now both sides have the same key. With requireSigned the session also insists on signed
  // answers, so the one value that arrives shows that the vehicle signs, and the count of 0 that
  // no signature was rejected.
  session.setSigningConfig({ secretKey, requireSigned: true, clock: () => 0 })
  await ask()
  clock.pass(10)
  expect(all("PARAM_VALUE")).toHaveLength(1)
  expect(session.getSignatureRejectionCount()).toBe(0)
})

test("speaks over TCP", async () => {
  // No fake clock here: a real socket needs real time, so the test waits for the answer itself.
  const vehicle = new ScriptedVehicle({ parameters: { A: 1 } })
  const listening = await listenTcp(vehicle)
  const socket = connect(listening.port, "127.0.0.1")
  const codec = new MavlinkCodec()
  const header = { systemId: 255, componentId: 190, sequence: 0 }
  socket.write(codec.encode({ header, message: { type: "PARAM_REQUEST_LIST", ...toVehicle } }))
  const answer = await new Promise<MavlinkMessage>(resolve => {
    // TCP keeps no message borders, so a chunk may hold part of a message or several. The codec
    // collects the bytes, and the first PARAM_VALUE settles the promise.
    socket.on("data", bytes => {
      for (const { message } of codec.push(bytes)) if (message.type === "PARAM_VALUE") resolve(message)
    })
  })
  expect(answer).toMatchObject({ paramId: "A", paramValue: 1 })
  // Closing the listener also destroys the vehicle's end of the connection.
  await listening.close()
  vehicle.close()
})
