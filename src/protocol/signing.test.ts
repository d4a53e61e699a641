import { expect, test } from "vitest"
import type { MavlinkMessage, SignatureRejection, SigningConfig } from "../contracts/messages"
import { MavlinkCodec } from "./MavlinkCodec"
import { FrameSigner, signingKeyFromPassphrase } from "./signing"

const secretKey = Uint8Array.from({ length: 32 }, (_, index) => index)
const heartbeat: MavlinkMessage = {
  type: "HEARTBEAT",
  vehicleType: 6,
  autopilot: 8,
  baseMode: 0,
  customMode: 0,
  systemStatus: 4,
}
const header = { systemId: 255, componentId: 190, sequence: 1 }
const MINUTE = 6_000_000

function codecWith(config: Partial<SigningConfig> = {}): MavlinkCodec {
  const codec = new MavlinkCodec()
  codec.setSigningConfig({ secretKey, clock: () => 0, ...config })
  return codec
}
const signedAt = (time: number, config: Partial<SigningConfig> = {}) =>
  codecWith({ clock: () => time, ...config }).encode({ header, message: heartbeat })
/** The 48 bits of time in the signature block of a heartbeat. */
const timeOf = (frame: Uint8Array) => Buffer.from(frame).readUIntLE(22, 6)

test("signs as the reference implementation does", () => {
  const hex = "fd09010001ffbe000000000000000608000403ca3e07004036e7bd20e2654ecb1615"
  expect(Buffer.from(signedAt(36_000_000_000_000, { linkId: 7 })).toString("hex")).toBe(hex)
})

test("derives the key of a pass phrase", () => {
  const digest = "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad"
  expect(Buffer.from(signingKeyFromPassphrase("abc")).toString("hex")).toBe(digest)
})

test("gives each frame of a stream a later time, and never one behind the vehicle's", () => {
  const codec = codecWith({ clock: () => 100 })
  const send = () => timeOf(codec.encode({ header, message: heartbeat }))
  expect([send(), send()]).toEqual([100, 101])
  codec.push(signedAt(5000))
  expect([send(), send()]).toEqual([5000, 5001])
})

// What arrives, on a link that signs with our key at time 10 minutes, and what becomes of it.
const later = 10 * MINUTE
const judged: [string, Partial<SigningConfig>, Uint8Array[], string[]][] = [
  ["accepts a good signature", {}, [signedAt(later)], ["verified"]],
  ["refuses a repeated frame", {}, [signedAt(later), signedAt(later)], ["verified", "replay-timestamp"]],
  [
    "keeps the times of two links apart",
    {},
    [signedAt(later), signedAt(later, { linkId: 1 })],
    ["verified", "verified"],
  ],
  ["refuses another key", {}, [signedAt(later, { secretKey: new Uint8Array(32) })], ["bad-signature"]],
  [
    "refuses a signature with any one byte wrong",
    {},
    [28, 29, 30, 31, 32, 33].map(wrong =>
      signedAt(later).map((byte, at) => (at === wrong ? byte ^ 1 : byte)),
    ),
    Array<string>(6).fill("bad-signature"),
  ],
  ["accepts what is a minute old", {}, [signedAt(later - MINUTE)], ["verified"]],
  ["refuses what is older, even at first", {}, [signedAt(later - MINUTE - 1)], ["timestamp-too-old"]],
  ["accepts unsigned frames", {}, [signedAt(0, { enabled: false })], ["unsigned"]],
  [
    "refuses them when told to",
    { requireSigned: true },
    [signedAt(0, { enabled: false })],
    ["refused unsigned"],
  ],
  ["looks at no signature while switched off", { enabled: false }, [signedAt(0)], ["unverified"]],
]

test.each(judged)("%s", (_name, config, frames, expected) => {
  const codec = codecWith({ clock: () => later, ...config })
  const outcomes: string[] = []
  const note = ({ reason }: SignatureRejection) =>
    outcomes.push(reason === "unsigned" ? "refused unsigned" : reason)
  codec.setSignatureRejectionHandler(note)
  for (const frame of frames)
    outcomes.push(...codec.push(frame).map(({ authentication }) => String(authentication)))
  expect(outcomes).toEqual(expected)
  const refused = expected.filter(outcome => !["verified", "unverified", "unsigned"].includes(outcome))
  expect(codec.getSignatureRejectionCount()).toBe(refused.length)
})

test("refuses a key of another length and goes on with the one it has", () => {
  const codec = codecWith()
  expect(() => codec.setSigningConfig({ secretKey: new Uint8Array(31) })).toThrow(
    "MAVLink signing secret key must be 32 bytes, got 31.",
  )
  expect(codec.encode({ header, message: heartbeat })).toHaveLength(34)
  codec.setSigningConfig(undefined)
  expect(codec.encode({ header, message: heartbeat })).toHaveLength(21)
  expect(secretKey[31]).toBe(31)
})

test("a link goes on with its times where the one before it has ended", () => {
  const lastSent = new Map<number, number>()
  const sendOnNewLink = (vehicleTime: number) => {
    const codec = new MavlinkCodec(new FrameSigner(lastSent))
    codec.setSigningConfig({ secretKey, clock: () => 0 })
    codec.push(signedAt(vehicleTime))
    return timeOf(codec.encode({ header, message: heartbeat }))
  }
  expect([sendOnNewLink(5000), sendOnNewLink(4000)]).toEqual([5000, 5001])
})
