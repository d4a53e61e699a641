/*
 * Checks the contract's schemas through its index, by the exact text of the issue that a value
 * raises. The tables pair a schema and a value with the string that issueOf makes of the attempt,
 * so accepted and refused values are compared in the same way. Further down stand complete valid
 * records; their cases spread one and change a field, so that a refusal can come from that change
 * alone. The last table tries each event against several sessions, to show which of them its
 * payload allows.
 */
import { expect, test } from "vitest"
import * as contract from "./index"

const { ContractValidationError, Identifier, nullableSchema, plainDataSchema, Uint8Value } = contract

/**
 * Gives "passes", or a line "path code: expected" for each issue. As the tables compare the whole
 * string, a second issue would fail a case: they also fix which fault is reported when a value has
 * several.
 */
function issueOf(work: () => unknown): string {
  try {
    work()
    return "passes"
  } catch (error) {
    // Another kind of error is a fault in a schema, not in the data. Taken for an issue, it could
    // pass as a refusal.
    if (!(error instanceof ContractValidationError)) throw error
    return error.issues.map(({ path, code, expected }) => `${path} ${code}: ${expected}`).join("\n")
  }
}

/**
 * The order of the fields matters here: a stands before b, and the tests below give b first to
 * show that the declaration decides both the order of checking and the order of the result.
 */
const Pair = contract.strictObjectSchema({
  a: nullableSchema(Uint8Value),
  b: contract.listSchema(Identifier, 2),
})
const MISSING = "missing: required field (null where allowed)"
const SYNTAX = "format: documented string syntax"

// Several values break two rules at once to pin the order of the checks: 129 underscores are too
// long and also badly spelt, and the length is reported. The name constructor exists on every
// ordinary object, so a lookup that heeds inherited names would take it for declared. The pattern
// a|b must cover the whole text; anchors put round it without a group would still let "ab"
// through. The integers stand at the edges: 2^64 - 1 passes and 2^64 doesn't, -2^63 passes and
// 2^63 doesn't.
test.each<[string, contract.Schema<unknown>, unknown, string]>([
  [
    "an unknown field before a missing one",
    Pair,
    { b: [], constructor: 1 },
    "$.constructor unknown-field: declared field",
  ],
  ["a nullable field that is absent", Pair, { b: [] }, `$.a ${MISSING}`],
  ["a field that is only inherited", Pair, Object.create({ a: 1, b: [] }), `$.a ${MISSING}`],
  ["undefined for null", Pair, { a: undefined, b: [] }, "$.a type: finite number"],
  ["the first declared field first", Pair, { b: 1, a: 1.5 }, "$.a range: safe integer 0..255"],
  ["a list as a record", Pair, [], "$ type: object"],
  ["too many entries", Pair, { a: null, b: [1, 2, 3] }, "$.b range: at most 2 entries"],
  ["a gap in a list", Pair, { a: null, b: new Array(1) }, "$.b[0] type: string"],
  ["a bad element", Pair, { a: 255, b: ["x", "_x"] }, `$.b[1] ${SYNTAX}`],
  ["length before pattern", Identifier, "_".repeat(129), "$ range: at most 128 UTF-16 code units"],
  ["a pattern that fits only a part", contract.stringSchema(9, /a|b/), "ab", `$ ${SYNTAX}`],
  ["a bound of one side", contract.numberSchema(0), -1, "$ range: 0..1.7976931348623157e+308"],
  ["a text outside the list", contract.Direction, "up", "$ enum: in,out"],
  ["no variant", contract.ScalarValue, [], "$ type: one documented variant"],
  ["the last revision", contract.Revision, "18446744073709551615", "passes"],
  ["one more", contract.Revision, "18446744073709551616", "$ format: unsigned 64-bit decimal string"],
  ["the lowest integer", contract.Int64Text, "-9223372036854775808", "passes"],
  ["its opposite", contract.Int64Text, "9223372036854775808", "$ format: signed 64-bit decimal string"],
  ["minus zero", contract.Int64Text, "-0", "$ format: signed 64-bit decimal string"],
])("%s", (_name, schema, value, expected) => {
  expect(issueOf(() => schema.parse(value))).toBe(expected)
})

// The list inside must be a new one too, or a caller who later changes what was given would change
// the checked record.
test("a record comes back as a copy, in the declared order", () => {
  const given = { b: ["x"], a: 1 }
  const checked = Pair.parse(given)
  expect(JSON.stringify(checked)).toBe('{"a":1,"b":["x"]}')
  expect(checked.b).not.toBe(given.b)
})

// BigInt("x") throws a SyntaxError. A union that caught every error would go on to Identifier,
// which accepts "x", and the fault would stay hidden.
test("a union does not take a fault of ours for bad data", () => {
  const faulty = contract.refinedSchema(Identifier, text => BigInt(text) > 0n, "")
  expect(() => contract.unionSchema(faulty, Identifier).parse("x")).toThrow(SyntaxError)
})

/**
 * The depth counts the lists round the number: nested(2) is [[1]]. With 65 of them the refused
 * path has 65 steps and so points at the number itself.
 */
const nested = (depth: number): unknown => (depth === 0 ? 1 : [nested(depth - 1)])
const cycle: unknown[] = []
// The list is its own first entry, so it is met again at $[0], and the check has to stop there
// rather than run on to the limit of depth.
cycle.push(cycle)
/**
 * Used twice side by side below, which is no cycle: a check that refused whatever it had seen
 * before, and not just what encloses the value, would fail that case.
 */
const child = { text: "🚁" }
/**
 * Fails the test if it is read, so the check must look at the property's descriptor before its
 * value. It is enumerable because defineProperty hides a property otherwise, and a walk over the
 * visible keys would miss it.
 */
const getter = { enumerable: true, get: () => expect.unreachable("the getter was called") }

// A case without a path is one that passes. The list with a gap has length 1 and one key, "more",
// so comparing the number of keys with the length wouldn't find the gap. Cutting one unit off the
// helicopter leaves the second half of a surrogate pair. JSON.parse is needed for __proto__, as it
// makes an own field of that name, while an object literal would treat it as setting the
// prototype.
test.each<[string, unknown, string | undefined]>([
  ["one record in two places", { a: child, b: child, c: null }, undefined],
  ["64 levels", nested(64), undefined],
  ["65 levels", nested(65), `$${"[0]".repeat(65)}`],
  ["a cycle", cycle, "$[0]"],
  ["minus zero", { a: [0, -0] }, "$.a[1]"],
  ["undefined", { a: undefined }, "$.a"],
  ["half a character", { a: "🚁".slice(1) }, "$.a"],
  ["bytes", { a: new Uint8Array() }, "$.a"],
  ["a gap made up for by a field", Object.assign(new Array(1), { more: 1 }), "$"],
  ["a getter", Object.defineProperty({}, "a", getter), "$.a"],
  ["a getter in a list", Object.defineProperty([], 0, getter), "$[0]"],
  ["the name __proto__", JSON.parse('{"__proto__":1}'), "$.__proto__"],
])("plain data: %s", (_name, value, path) => {
  const refusal = `${path} type: plain finite JSON data; no handles, functions, accessors or cycles`
  expect(issueOf(() => plainDataSchema.parse(value))).toBe(path ? refusal : "passes")
})

// QQ== is the single byte 0x41. R differs from Q in its lowest bit, which lies beyond that byte,
// so QR== would decode to the same byte and is refused as a second spelling. In QUJ= the two spare
// bits are 01; QUI= would be the canonical text.
test.each([
  ["", "passes"],
  ["QQ==", "passes"],
  ["QR==", "$.base64 format: zero base64 padding bits"],
  ["QUJ=", "$.base64 format: zero base64 padding bits"],
  ...["QQ", "Q===", "QQ==QUJD", "QUJ\n", "QU-_"].map(text => [text, "$.base64 format: canonical base64"]),
])("base64 %j", (text, expected) => {
  expect(issueOf(() => contract.decodeCanonicalBase64(text))).toBe(expected)
})

// The size divides by three, so the text has 8388608 characters and no padding, long enough to
// upset a pattern that repeats groups. Bytes of 0xfb encode as +/v7 over and over, which brings in
// both signs of the alphabet. The wrong length of 3 shows that byteLength is compared with the
// data.
test("the largest block of bytes passes, with its true length only", () => {
  const byteLength = 6 * 2 ** 20
  const bytes = { encoding: "base64", data: Buffer.alloc(byteLength, 0xfb).toString("base64"), byteLength }
  expect(issueOf(() => contract.Bytes.parse(bytes))).toBe("passes")
  expect(issueOf(() => contract.Bytes.parse({ ...bytes, byteLength: 3 }))).toBe(
    "$ format: canonical base64 matching byteLength",
  )
})

const capability = { featureId: "F01", maturity: "stable", gates: [], reasonCodes: [] }
const descriptor = { artifactId: "a", name: "", mediaType: "", byteLength: 3, sha256: null }
/**
 * Length and data are given apart, so that a case can choose both. In the table below QQ== with
 * length 1 agrees with itself and contradicts only the descriptor, which says 3.
 */
const inline = (data: string, byteLength: number) => ({
  kind: "inline",
  bytes: { encoding: "base64", data, byteLength },
})

// Each row holds a valid record and the fields that spoil it. Every changed field is well formed
// by itself, so only a rule across fields can refuse it: 5 of 10 goes with a ratio of 0.5 and not
// 0.51, and 0 of 0 goes with 0 and not 1.
test.each<[contract.Schema<unknown>, object, object]>([
  [contract.Measurement, { value: null, unit: "volt", observedAt: null, valid: false }, { valid: true }],
  [
    contract.CapabilityDescriptor,
    { ...capability, capabilityId: "C64", status: "available" },
    { capabilityId: "C65" },
  ],
  [contract.TaskProgress, { phase: "a", completed: 10, total: 10, ratio: null }, { completed: 11 }],
  [contract.TaskProgress, { phase: "a", completed: 5, total: 10, ratio: 0.5 }, { ratio: 0.51 }],
  [contract.TaskProgress, { phase: "a", completed: 0, total: 0, ratio: 0 }, { ratio: 1 }],
  [contract.DataArtifact, { descriptor, content: inline("QUJD", 3) }, { content: inline("QQ==", 1) }],
  [
    contract.DataArtifact,
    { descriptor, content: { kind: "reference", artifact: descriptor } },
    { descriptor: { ...descriptor, name: "b" } },
  ],
])("a record whose fields contradict one another is refused (%#)", (schema, valid, change) => {
  // Without this check a sample that had become invalid for another reason could make the refusal
  // below look right.
  expect(schema.parse(valid)).toEqual(valid)
  // The path $ shows that the rule belongs to the whole record, not to one field. The wording
  // after the code is left open, since it differs between the schemas.
  expect(issueOf(() => schema.parse({ ...valid, ...change }))).toMatch(/^\$ format: /)
})

const target = {
  family: "multirotor",
  frame: null,
  systemId: 1,
  componentId: 1,
  board: { uid: null, boardType: null, vendorId: null, productId: null, name: null },
  firmware: { name: "ArduCopter", version: null, gitHash: null, channel: "stable" },
}

// Six and eight parameters fail in different places: six get through the list, which has an upper
// bound only, and are refused by the rule on top of it, while eight already exceed the list's
// bound. The type written on the result also makes the type checker confirm that the field's own
// schema yields numbers.
test("an operation's own schema for a field holds over the catalogue's", () => {
  const { input } = contract.CONTRACT_OPERATIONS["mavlink.command"]
  const command = (count: number) => ({
    sessionId: "s",
    target,
    command: 400,
    parameters: Array(count).fill(0),
    timeoutMs: 1,
  })
  const parameters: readonly number[] = input.parse(command(7)).parameters
  expect(parameters).toHaveLength(7)
  expect(issueOf(() => input.parse(command(6)))).toBe("$.parameters format: seven MAVLink command parameters")
  expect(issueOf(() => input.parse(command(8)))).toBe("$.parameters range: at most 7 entries")
})

const session = { target, generation: "1", sessionId: "s" }
/**
 * Each variant departs from the session in one respect, so the table below can tell which parts of
 * it a rule compares. The keys are the names used there.
 */
const SESSIONS = {
  same: session,
  none: null,
  reconnected: { ...session, generation: "2" },
  otherVehicle: { ...session, target: { ...target, systemId: 2 } },
  otherSession: { ...session, sessionId: "t" },
}
const handle = { taskId: "t", requestId: "r", owner: "o", operation: "x", session, createdAtUnixMs: 0 }
const task = {
  handle,
  revision: "1",
  status: "running",
  updatedAtUnixMs: 0,
  progress: { phase: "a", completed: null, total: null, ratio: null },
  cancellation: { capability: "supported", safePoint: null, deviceStopConfirmation: "required" },
}

// The last column lists the variants that may accompany the payload, parted by blanks. Signing
// status carries nothing but the session's id, so a new generation or another vehicle under the
// same id passes. A list of frames names no session and goes with all five. A task without a
// session goes only with an event that has none.
test.each<[string, unknown, string]>([
  ["task.updated", task, "same"],
  ["task.updated", { ...task, handle: { ...handle, session: null } }, "none"],
  ["drafts.updated", { session, revision: "1", entries: [] }, "same"],
  ["capabilities.updated", { revision: "1", target: session, capabilities: [] }, "same"],
  [
    "exercise.updated",
    {
      task: handle,
      revision: "1",
      state: "idle",
      stepId: null,
      observations: [],
      resultPlan: null,
      error: null,
    },
    "same",
  ],
  [
    "connection.changed",
    { ...session, state: "connected", endpointId: null, lastHeartbeatAt: null, reason: null },
    "same none",
  ],
  [
    "signing.changed",
    { sessionId: "s", supported: true, enabled: true, policy: "sign", rejectionCount: 0, credentialId: null },
    "same reconnected otherVehicle",
  ],
  ["can.frames", [], Object.keys(SESSIONS).join(" ")],
])("the sessions in which %s may be published (%#)", (kind, payload, allowed) => {
  const event = {
    contractVersion: "1.0.0",
    streamId: "a",
    sequence: "0",
    emittedAt: { basis: "unix-ms", value: 0 },
    kind,
    payload,
  }
  const refusal = "$ format: event and payload must identify the same session/generation/target"
  // All variants are tried, not just the allowed ones, so a rule that became too lax fails as
  // surely as one that became too strict. The name is given to expect as its message, to show
  // which variant failed.
  for (const [name, session] of Object.entries(SESSIONS)) {
    const issue = issueOf(() => contract.ContractEvent.parse({ ...event, session }))
    expect(issue, name).toBe(allowed.split(" ").includes(name) ? "passes" : refusal)
  }
})
