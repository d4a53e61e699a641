/*
 * Runs the snapshot and provisioning tools from creation through text and back, with a fixed clock
 * and counted ids in place of a real host. The tools, one small backup and one untidy profile are
 * built once at the top level and shared, so tests spread them into new objects instead of
 * changing them. Some cases check that a value survives its file, others that a single wrong field
 * refuses the whole library.
 */
import { expect, test } from "vitest"
import { COPTER } from "../../../test/support/ParameterBench"
import { recordedPack } from "../../../test/support/recordedCopter"
import { createParameterProvisioningTools } from "./createParameterProvisioningTools"
import { createParameterSnapshotTools } from "./createParameterSnapshotTools"

/**
 * The count runs on across all tests, so expectations compare with the ids of made entries and not
 * with fixed numbers.
 */
let lastId = 0
const host = {
  // Months count from 0, so 4 is May: the clock stands at 2024-05-01 12:00 UTC.
  nowUnixMs: () => Date.UTC(2024, 4, 1, 12),
  nextId: (prefix: string) => `${prefix}-${++lastId}`,
}
const snapshots = createParameterSnapshotTools(host)
const profiles = createParameterProvisioningTools(host)

/**
 * Passes no label, so each captured snapshot gets the default one.
 */
const capture = (values: readonly { name: string; value: number }[]) =>
  snapshots.createParameterSnapshotFromLiveSnapshot({
    vehicle: COPTER,
    hardware: { uartsFile: { status: "idle", path: "", mappings: [] } },
    parameters: values.map(({ name, value }, index) => ({ id: name, value, index, count: values.length })),
  })
const { backup } = capture([
  { name: "A", value: 1 },
  { name: "C", value: 3 },
])

test("a real copter's table comes back from text with every value the same, but not from half of the text", () => {
  // The NaN entry must be gone from the snapshot, since JSON would write it as null and the file
  // would then be refused on reading.
  const snapshot = capture([...recordedPack.entries, { name: "BROKEN", value: Number.NaN }])
  const text = snapshots.serializeParameterSnapshotLibrary(
    snapshots.createParameterSnapshotLibrary(" ", [snapshot]),
  )
  const read = snapshots.resolveParameterSnapshotInput(snapshots.parseParameterSnapshotInput(text))
  expect(read).toEqual({
    ...snapshot,
    label: "ArduCopter snapshot 2024-05-01 12:00:00 UTC",
    source: "library",
  })
  // Parameters with these names are expected to be missing from the backup. The comparison goes
  // through maps, so the order of the parameters does not matter.
  const left = /^(?:STAT_.*|FORMAT_VERSION|FENCE_TOTAL|RALLY_TOTAL)$/
  const kept = recordedPack.entries.filter(({ name }) => !left.test(name))
  expect(new Map(read.backup.parameters.map(({ id, value }) => [id, value]))).toEqual(
    new Map(kept.map(({ name, value }) => [name, value])),
  )
  // Half of the text is no valid JSON, so both attempts fail and the message must carry both
  // reasons, the library's first.
  expect(() => snapshots.parseParameterSnapshotInput(text.slice(0, text.length / 2))).toThrow(
    /^Input is neither .* Library error: Snapshot library is not valid JSON: .* Backup error: Backup file is not valid JSON/,
  )
})

test("snapshots stand newest first, are replaced by id, and are found by id or label", () => {
  // The export time becomes the capture time. A bare year is enough because times are compared as
  // text.
  const made = (label: string, exportedAt: string) =>
    snapshots.createParameterSnapshot({ ...backup, exportedAt }, label)
  // B and A share a time, so their labels decide: A stands before Beta, and Old comes last.
  const [old, b, a] = [made("Old", "2023"), made("B", "2024"), made("A", "2024")]
  const first = snapshots.createParameterSnapshotLibrary("Shed", [old, b, a])
  const library = snapshots.upsertParameterSnapshotInLibrary(first, { ...b, label: "Beta" })
  expect(library.snapshots.map(({ label }) => label)).toEqual(["A", "Beta", "Old"])
  const find = (selector: object) =>
    snapshots.resolveParameterSnapshotInput({ kind: "library", library }, selector).id
  // No selector takes the first entry, a label matches regardless of case and outer spaces, and an
  // id wins over a label that fits another entry.
  expect([find({}), find({ label: " bETA " }), find({ id: old.id, label: "A" })]).toEqual([
    a.id,
    b.id,
    old.id,
  ])
  // An unknown id does not fall back to the label, although A exists.
  expect(() => find({ id: "x", label: "A" })).toThrow('Could not find id "x" in snapshot library "Shed".')
})

test.each(["A,1\n", '{"schemaVersion":1,"application":"Nimbrel","parameters":[{"id":"A","value":1}]}'])(
  "the single backup %j becomes a snapshot that a library can keep",
  text => {
    const input = snapshots.parseParameterSnapshotInput(text)
    const snapshot = snapshots.resolveParameterSnapshotInput(input)
    expect(snapshot).toMatchObject({ source: "imported", backup: { parameters: [{ id: "A", value: 1 }] } })
    // The imported snapshot must also pass the stricter check made when a library is read.
    const library = snapshots.createParameterSnapshotLibrary("", [snapshot])
    expect(
      snapshots.parseParameterSnapshotLibrary(snapshots.serializeParameterSnapshotLibrary(library)),
    ).toEqual(library)
    expect(() => snapshots.resolveParameterSnapshotInput(input, { label: "A" })).toThrow(
      "not a single backup file.",
    )
  },
)

/**
 * Untidy on purpose. The tags trim to b, "", a, b and end as b, a. In the overlay the second C
 * wins and the NaN is dropped.
 */
const profile = profiles.createParameterProvisioningProfile({ ...backup, exportedAt: "2020" }, " Sprayer ", {
  tags: [" b", "", "a", "b "],
  fleet: " ",
  overlayParameters: [
    { id: "C", value: 4 },
    { id: "B", value: 2, unit: " V " },
    { id: "C", value: 5 },
    { id: "A", value: Number.NaN },
  ],
  validationChecklist: [" Props off ", "", { label: "Compass", instruction: " " }],
})

test("a profile is tidied, survives its file, and lays its overlay over the base", () => {
  expect(profile).toMatchObject({ label: "Sprayer", source: "snapshot", tags: ["b", "a"], protected: false })
  expect(profile).not.toHaveProperty("fleet")
  // The second check is numbered by its place in the given list, so the blank item between them
  // leaves a gap: check-1, then check-3. The strict comparison also fails if an undefined
  // instruction is left behind.
  expect(profile.validationChecklist).toStrictEqual([
    { id: "check-1", label: "Props off" },
    { id: "check-3", label: "Compass" },
  ])
  const library = profiles.createParameterProvisioningLibrary("", [profile])
  expect(
    profiles.parseParameterProvisioningLibrary(profiles.serializeParameterProvisioningLibrary(library)),
  ).toEqual(library)
  // The base holds A 1 and C 3. The overlay adds B and turns C into 5, while A stays 1 because its
  // overlay value was NaN. That makes three parameters.
  expect(profiles.deriveProvisioningProfileBackup(profile)).toEqual({
    ...backup,
    exportedAt: profile.createdAt,
    parameterCount: 3,
    parameters: [
      { id: "A", value: 1 },
      { id: "B", value: 2, unit: "V" },
      { id: "C", value: 5 },
    ],
  })
})

// The source "captured" is valid for a snapshot but not for a profile. The empty label with a
// numeric time would make the default label call a text method on a number, were the file not
// refused first.
test.each([
  { tags: "a" },
  { model: 5 },
  { source: "captured" },
  { label: "", baseBackup: { ...backup, exportedAt: 5 } },
  { baseBackup: { ...backup, parameters: [null, null] } },
  { overlayParameters: [{ id: "A", value: 1, unit: 5 }] },
])("a profile with a field of the wrong type refuses its library (%#)", change => {
  const text = JSON.stringify({
    ...profiles.createParameterProvisioningLibrary(),
    profiles: [{ ...profile, ...change }],
  })
  expect(() => profiles.parseParameterProvisioningLibrary(text)).toThrow("does not match the expected")
})

test("a snapshot with a value that is no number refuses its library", () => {
  const library = snapshots.createParameterSnapshotLibrary("", [snapshots.createParameterSnapshot(backup)])
  // Uses plain JSON.stringify because the library's own serializer indents and writes a space
  // after the colon, so this replacement would find nothing.
  const text = JSON.stringify(library).replace('"value":3', '"value":"3"')
  expect(() => snapshots.parseParameterSnapshotLibrary(text)).toThrow("does not match the expected")
})
