// What a runtime publishes for a copter that is connected, disarmed and completely read. A test names only what
// matters to it:
//   readySnapshot({ FRAME_CLASS: 1, SERVO1_FUNCTION: 33 }, { vehicle: { ...COPTER, armed: true } })
import type { ParameterEntry } from "../../src/contracts/parameters"
import type { RuntimeSnapshot } from "../../src/contracts/vehicle"
import { createInitialGuidedActions } from "../../src/parameters/guidedActions"
import { IDLE_UARTS_FILE } from "../../src/runtime/board/UartsFileWatch"
import { IDLE_MOTOR_TEST } from "../../src/runtime/motorTest/motorTestStates"
import { EMPTY_LIVE_VERIFICATION } from "../../src/runtime/telemetry/liveVerification"
import { COPTER } from "./ParameterBench"

export { COPTER }

export function readySnapshot(
  values: Readonly<Record<string, number>> = {},
  changes: Partial<RuntimeSnapshot> = {},
): RuntimeSnapshot {
  const parameters = listParameters(values)
  return {
    connection: { kind: "connected" },
    vehicle: COPTER,
    vehicleSilent: false,
    vehicleRevision: 0,
    hardware: { uartsFile: IDLE_UARTS_FILE },
    availableModes: [],
    parameterStats: {
      status: "complete",
      downloaded: parameters.length,
      total: parameters.length,
      duplicateFrames: 0,
    },
    parameters,
    setupSections: [],
    guidedActions: createInitialGuidedActions(),
    motorTest: IDLE_MOTOR_TEST,
    liveVerification: EMPTY_LIVE_VERIFICATION,
    preArmStatus: { healthy: true, issues: [] },
    statusTexts: [],
    canNodes: [],
    canBus: { status: "idle", framesReceived: 0, nodes: [], escTelemetry: [], parameterSaves: [] },
    ...changes,
  }
}

export function listParameters(values: Readonly<Record<string, number>>): readonly ParameterEntry[] {
  const count = Object.keys(values).length
  return Object.entries(values).map(([id, value], index) => ({ id, value, index, count }))
}
