/*
 * Covers the way of a draft from typed text to its place in the writing order. The first table
 * checks the verdict on single texts, with and without the user insisting; the other tests check
 * the two ordering functions by the names they return.
 */
import { expect, test } from "vitest"
import type { ParameterDefinition } from "../../contracts/profiles"
import { deriveParameterDraftEntry } from "./draftEntries"
import { orderDrafts, orderDraftsByEnableGate } from "./writeOrder"

const definition = (more: Partial<ParameterDefinition>): ParameterDefinition => ({
  id: "X",
  label: "X",
  description: "",
  category: "test",
  ...more,
})
/**
 * MASK reads these values as bit positions, so its highest value is 1 + 2 + 16 = 19. CHOICE reads
 * them as the permitted values themselves, so 4 passes and 2 does not.
 */
const bits = [0, 1, 4].map(value => ({ value, label: "" }))
const LIMITED = definition({ minimum: 0, maximum: 10 })
const MASK = definition({ bitmask: true, options: bits })
const CHOICE = definition({ options: bits })

// The parameter holds 5 now.
test.each([
  ["12", LIMITED, "invalid", "Value is above the documented maximum of 10.", true],
  ["-1", LIMITED, "invalid", "Value is below the documented minimum of 0.", true],
  ["32", MASK, "invalid", "Value is above 19, the highest value these 3 bits can represent.", true],
  ["2", CHOICE, "invalid", "Value is outside the known enum values for this parameter.", true],
  ["1,5", LIMITED, "invalid", "Only finite numeric values can be written to the controller.", false],
  [" ", LIMITED, "invalid", "Enter a numeric value before staging this parameter.", false],
  ["5.0", LIMITED, "unchanged", "Draft matches the current controller value.", undefined],
  ["5.00001", LIMITED, "staged", undefined, undefined],
  ["0x4", CHOICE, "staged", undefined, undefined],
])("the draft %s", (text, limits, status, reason, overridable) => {
  const entry = { id: "X", value: 5, index: 0, count: 1, definition: limits }
  const draft = deriveParameterDraftEntry(entry, text, "X")
  expect([draft.status, draft.reason, draft.overridable]).toEqual([status, reason, overridable])
  // Only rows with a documented objection are tried again: insisting turns the same text into a
  // staged change.
  if (overridable) expect(deriveParameterDraftEntry(entry, text, "X", true).status).toBe("staged")
})

test("a family is switched on before its members are written", () => {
  const gate = { enableGate: true } as const
  const drafts = [
    { id: "FOO_P" },
    { id: "BAR_ENABLE", definition: gate },
    { id: "BAR_X" },
    { id: "FOO_ENABLE", definition: gate },
  ]
  // Both switches come first, in their given order. BAR_X then takes place 1 and FOO_P place 3,
  // where their switches stood, so BAR_X overtakes FOO_P.
  expect(orderDraftsByEnableGate(drafts).map(draft => draft.id)).toEqual([
    "BAR_ENABLE",
    "FOO_ENABLE",
    "BAR_X",
    "FOO_P",
  ])
})

// No draft has an enableGate here, so only the ranks decide: A has 0, SYSID_MYGCS 1,
// SYSID_ENFORCE=1 has 2, ARMING_REQUIRE 3 and MAV_SYSID 4. With the value 0, SYSID_ENFORCE drops
// to rank 0 and goes before SYSID_MYGCS.
test.each([
  [
    "MAV_SYSID=7 ARMING_REQUIRE=0 SYSID_ENFORCE=1 SYSID_MYGCS=255 A=1",
    "A SYSID_MYGCS SYSID_ENFORCE ARMING_REQUIRE MAV_SYSID",
  ],
  ["SYSID_MYGCS=250 SYSID_ENFORCE=0", "SYSID_ENFORCE SYSID_MYGCS"],
])("what may end the writing goes last: %s", (drafts, order) => {
  const planned = drafts.split(" ").map(draft => {
    const [id = "", value] = draft.split("=")
    return { id, value: Number(value) }
  })
  expect(
    orderDrafts(planned)
      .map(({ id }) => id)
      .join(" "),
  ).toBe(order)
})
