/*
 * Drives the MSP client and its frame decoder against a simulated board, partly with recorded
 * answers of a real autopilot. The client and the link share one fake clock, so replies and
 * time-outs happen only as a test lets time pass. Boards answer from a list in the order in which
 * requests arrive, which makes the order of the client's requests part of what is tested. Failures
 * are mostly compared as message texts, like ordinary results.
 */
import { expect, test, vi } from "vitest"
import recorded from "../../../test/recordings/msp.json"
import { FakeScheduler } from "../../../test/support/FakeScheduler"
import { fromHex } from "../../../test/support/fromHex"
import { MockTransport } from "../links/MockTransport"
import { MspFrameDecoder, mspChecksum } from "./frames"
import { MspClient } from "./MspClient"
import { DEFAULT_MSP_HOST } from "./MspHost"
import { decodeBoardInfo } from "./payloads"

const { encode, decode } = DEFAULT_MSP_HOST.codec

/** Text, a start whose checksum is wrong, and half a start. */
const NOISE = fromHex("6f 6b 24 4d 3e 02 09 00 24")

/**
 * Size and checksum are derived from the payload, so these frames are well-formed. For command 68
 * with payload 0 the checksum is 1 ^ 68 ^ 0 = 69.
 */
function answer(direction: ">" | "!", command: number, ...payload: number[]): Uint8Array {
  const checksum = mspChecksum(payload.length, command, Uint8Array.from(payload))
  return Uint8Array.of(...encode(`$M${direction}`), payload.length, command, ...payload, checksum)
}

/** A board whose replies arrive byte by byte. */
async function connect(respondToOutbound: (bytes: Uint8Array) => Uint8Array[], frameIntervalMs = 0) {
  const scheduler = new FakeScheduler()
  const link = new MockTransport("board", {
    scheduler,
    respondToOutbound,
    chunkSize: 1,
    responseDelayMs: 0,
    frameIntervalMs,
  })
  const client = new MspClient(link, { ...DEFAULT_MSP_HOST, scheduler })
  await client.connect()
  /** The result, or the text of the failure, once so much time has passed. */
  const outcome = async (work: Promise<unknown>, ms = 1000) => {
    // Stays "waiting" if the promise has not settled in time, which lets a test assert that
    // something is still pending.
    let ended: unknown = "waiting"
    // Handling the rejection here also keeps an expected failure from surfacing as an unhandled
    // one.
    work.then(
      result => {
        ended = result
      },
      (error: Error) => {
        ended = error.message
      },
    )
    await scheduler.passAsync(ms)
    return ended
  }
  return { client, link, scheduler, outcome }
}

test("a real autopilot's answers are read through noise", async () => {
  const answers = recorded.values()
  // The false frame in the noise claims two payload bytes and so takes the "$" of the real answer
  // for its checksum. A decoder that dropped the whole false frame would lose the answer behind
  // it.
  const { client, link, outcome } = await connect(() => [NOISE, fromHex(answers.next().value?.answer ?? "")])
  expect(await outcome(client.readIdentity())).toStrictEqual({
    fcVariant: "ARDU",
    fcVersion: "4.2.0",
    apiVersion: "1.42",
    boardIdentifier: "ARDU",
    targetName: "ArduCopter V4.7.0-dev (8264a9b4)",
  })
  expect(await outcome(client.readSerialConfig())).toEqual([])
  // The method resolves without a value; a failure would show up here as its message.
  expect(await outcome(client.rebootToBootloader())).toBeUndefined()
  expect(link.outboundFrames()).toEqual(recorded.map(({ request }) => fromHex(request)))
})

test("the same frames are found wherever the stream is cut", () => {
  const stream = Uint8Array.from(recorded.flatMap(({ answer }) => [...NOISE, ...fromHex(answer)]))
  // Both ends are included, so one of the two pieces is also empty once each way.
  for (let cut = 0; cut <= stream.length; cut++) {
    const decoder = new MspFrameDecoder()
    const frames = [...decoder.push(stream.subarray(0, cut)), ...decoder.push(stream.subarray(cut))]
    expect(frames.map(({ command }) => command)).toEqual([2, 3, 1, 4, 54, 68])
  }
})

test("an empty or cut-off text of the board is absent, and reading goes on behind its length", () => {
  // The bytes 1, 2 are the revision, low byte first: 1 + 2 × 256 = 513. The last zero before the 2
  // is the length of an empty text, and the 9 announces more bytes than the single one that
  // follows.
  const payload = Uint8Array.of(...encode("F7\0\0"), 1, 2, 0, 0, 0, 2, ...encode("AB"), 9, 67)
  expect(decodeBoardInfo(payload)).toStrictEqual({
    boardIdentifier: "F7",
    hardwareRevision: 513,
    boardName: "AB",
  })
})

test("what a board refuses or leaves unanswered is missing from its identity", async () => {
  // In the order of the requests: a refusal, silence, a proper version, and a board description
  // that is too short. The silence costs the full 2000 ms, hence the 3000 ms below.
  const replies = [[answer("!", 2, ...encode("BTFL"))], [], [answer(">", 1, 0, 1, 46)], [answer(">", 4, 1)]]
  const { client, outcome } = await connect(() => replies.shift() ?? [])
  expect(await outcome(client.readIdentity(), 3000)).toStrictEqual({ apiVersion: "1.46" })
})

// The refused serial configuration carries seven bytes, enough for one port, so its empty result
// must come from the error flag. In the last case the trailing 99 begins an entry that never
// completes and is left out.
test.each([
  ["rebootToBootloader", answer("!", 68), "The flight controller refused the DFU reboot request."],
  [
    "rebootToBootloader",
    answer(">", 68, 0),
    "The flight controller acknowledged a different reboot mode (0), not DFU.",
  ],
  ["readSerialConfig", answer("!", 54, 1, 2, 3, 4, 5, 6, 7), []],
  [
    "readSerialConfig",
    answer(">", 54, 20, 1, 2, 3, 4, 5, 6, 99),
    [
      {
        identifier: 20,
        functionMask: 513,
        mspBaudIndex: 3,
        gpsBaudIndex: 4,
        telemetryBaudIndex: 5,
        blackboxBaudIndex: 6,
      },
    ],
  ],
] as const)("%s (%#)", async (call, reply, expected) => {
  const { client, outcome } = await connect(() => [reply])
  expect(await outcome(client[call]())).toEqual(expected)
})

test("a request that can't be sent leaves nothing behind", async () => {
  const { client, link, scheduler } = await connect(() => [])
  vi.spyOn(link, "send").mockRejectedValue(new Error("Unplugged."))
  await expect(client.request(3)).rejects.toThrow("Unplugged.")
  // Getting as far as the size check proves that the failed request has freed its command;
  // otherwise the error would be "already in flight".
  await expect(client.request(3, new Uint8Array(256))).rejects.toThrow("MSP v1 payload too large: 256 > 255")
  expect(scheduler.waiting).toBe(0)
})

test("a command waits once, and a time-out from before a reconnect leaves the new request alone", async () => {
  const { client, link, outcome } = await connect(() => [])
  const old = client.request(3)
  await expect(client.request(3)).rejects.toThrow("MSP command 3 is already in flight")
  expect(await outcome(old, 1500)).toBe("waiting")
  await client.disconnect()
  await client.connect()
  // The old request times out 500 ms from here. If its cleanup removed whatever waits for command
  // 3, the answer below would find nobody.
  const fresh = client.request(3)
  expect(await outcome(old, 500)).toBe("MSP command 3 timed out after 2000 ms")
  link.queueInboundFrame(answer(">", 3), 0)
  expect(await outcome(fresh)).toMatchObject({ command: 3 })
})

const PROMPT = ["\r\nEntering CLI Mode\r\n\r\n# "]
/**
 * Holds "# " at the start of a comment, which must not pass for the final prompt, and characters
 * of several bytes, which arrive in pieces.
 */
const FIRST_HALF = "diff\r\n\r\n# version\r\nset name = 穿越机\r\n"

test.each([
  [
    "arrives whole over a pause",
    [PROMPT, [FIRST_HALF, "save\n\r\n# "]],
    2000,
    "# version\r\nset name = 穿越机\r\nsave\r\n",
  ],
  [
    "that breaks off is no success",
    [PROMPT, [FIRST_HALF]],
    15_300,
    'Timed out waiting for the output of "diff".',
  ],
  ["needs a command line", [], 3100, "Timed out waiting for the Betaflight CLI prompt."],
])("a diff %s", async (_name, replies: string[][], ms, expected) => {
  // The 1100 ms between replies exceed the 400 ms of quiet that end a capture, so quiet alone must
  // not be taken for the end.
  const { client, link, outcome } = await connect(() => replies.shift()?.map(encode) ?? [], 1100)
  const diff = client.readCliDiff()
  expect(await outcome(diff, ms - 600)).toBe("waiting")
  expect(await outcome(diff, 600)).toBe(expected)
  // Holds for success and both time-outs alike: the board is told to leave its command line in
  // each case.
  expect(link.outboundFrames().map(decode).at(-1)).toBe("exit noreboot\r\n")
})
