import { expect, test } from "vitest"
import { NEW_MAPPING, observeMapping, type RcMappingWizard } from "./mappingWizard"

const REST = [1500, 1500, 1500, 1500]
const ROLL = { channel: 1, reversed: 0 } as const
const AFTER_ROLL = { step: 1, found: [ROLL] }
const AT_THROTTLE = { step: 2, found: [ROLL, { channel: 2, reversed: 0 } as const] }

type Story = { from?: Partial<RcMappingWizard>; gapMs?: number; forMs?: number; centred?: boolean }

test.each<[string, number[], Story, string]>([
  ["a hold of three seconds", [1900], {}, "1"],
  ["a hold a moment shorter", [1900], { gapMs: 1, forMs: 2999 }, ""],
  ["frames too far apart", [1900], { gapMs: 600, forMs: 9000 }, ""],
  ["a stick short of its end", [1800], {}, ""],
  ["a lead of 70 µs", [1900, 1830], {}, ""],
  ["pitch that rises", [1500, 1900], { from: AFTER_ROLL }, "2 reversed"],
  ["roll, a second time", [1900], { from: AFTER_ROLL }, ""],
  ["pitch before roll is back", [1590, 1100], { from: { ...AFTER_ROLL, awaitingNeutral: true } }, ""],
  ["pitch once roll is back", [1580, 1100], { from: { ...AFTER_ROLL, awaitingNeutral: true } }, "2"],
  ["a low throttle", [1500, 1500, 1150], { from: AT_THROTTLE }, ""],
  [
    "a low throttle that springs back",
    [1500, 1500, 1150],
    { from: AT_THROTTLE, centred: true },
    "3 reversed",
  ],
])("%s", (_name, sticks, { from, gapMs = 500, forMs = 3000, centred = false }, expected) => {
  const start: RcMappingWizard = { ...NEW_MAPPING, phase: "move", baseline: REST, ...from }
  const channels = REST.map((rest, index) => sticks[index] ?? rest)
  let wizard = start
  for (let ms = 0; ms <= forMs; ms += gapMs) wizard = observeMapping(wizard, channels, ms, centred)
  const found = wizard.found[start.step]
  expect(found ? `${found.channel}${found.reversed ? " reversed" : ""}` : "").toBe(expected)
})
