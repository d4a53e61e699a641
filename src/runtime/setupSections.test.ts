import { expect, test } from "vitest"
import { listParameters } from "../../test/support/readySnapshot"
import type { LiveSignal, SetupSection } from "../contracts/profiles"
import { judgeSetupSection } from "./setupSections"

const section = (changes: Partial<SetupSection>): SetupSection => ({
  id: "step",
  title: "Step",
  description: "",
  requiredParameters: ["A"],
  ...changes,
})

const CALIBRATION = section({
  completionStatusTexts: ["Calibration successful"],
  completionEvidenceNonZeroParameters: ["OFS_X", "OFS_Y"],
})
const RADIO = section({ requiredLiveSignals: ["rc-input", "battery-telemetry"] })

test.each<
  [string, SetupSection, Record<string, number>, string, readonly LiveSignal[], string, readonly string[]]
>([
  ["everything is there", section({}), { A: 0 }, "", [], "complete", []],
  ["nothing is there yet", section({}), {}, "", [], "attention", ["Missing parameter: A"]],
  [
    "a value is still 0",
    section({ requiredNonZeroParameters: ["A"] }),
    { A: 0 },
    "",
    [],
    "in-progress",
    ["Parameter unset (value 0): A"],
  ],
  [
    "one of two must be set",
    section({ requiredAnyNonZeroParameters: ["B", "C"] }),
    { A: 1, B: 0 },
    "",
    [],
    "in-progress",
    ["At least one of B / C must be assigned"],
  ],
  [
    "no proof of a calibration",
    CALIBRATION,
    { A: 1, OFS_X: 0 },
    "",
    [],
    "in-progress",
    ["Pending confirmation: Calibration successful"],
  ],
  ["proved by an offset", CALIBRATION, { A: 1, OFS_Y: -12 }, "", [], "complete", []],
  [
    "proved by the vehicle's word",
    CALIBRATION,
    { A: 1 },
    "Mag: Calibration successful, reboot",
    [],
    "complete",
    [],
  ],
  [
    "a signal is missing",
    RADIO,
    { A: 1 },
    "",
    ["rc-input"],
    "in-progress",
    ["Pending live verification: battery telemetry"],
  ],
  [
    "a signal is there before any parameter",
    RADIO,
    {},
    "",
    ["battery-telemetry"],
    "in-progress",
    ["Missing parameter: A", "Pending live verification: RC input telemetry"],
  ],
])("%s", (_name, definition, values, said, satisfiedSignals, status, notes) => {
  const state = judgeSetupSection(definition, {
    metadata: { setupSections: [definition] },
    parameters: new Map(listParameters(values).map(entry => [entry.id, entry])),
    statusTexts: said === "" ? [] : [{ severity: "info", text: said, receivedAtMs: 0, dateMs: 0 }],
    liveVerification: { satisfiedSignals },
  })
  expect([state.status, state.notes]).toEqual([status, notes])
})
