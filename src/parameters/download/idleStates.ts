// A vehicle whose parameters nobody has asked for yet.
import type { ParameterPackState, ParameterSyncState } from "../../contracts/parameters"

export const idleParameterSyncState = (): ParameterSyncState => ({
  status: "idle",
  downloaded: 0,
  total: 0,
  duplicateFrames: 0,
})

export const idleParameterPackState = (): ParameterPackState => ({
  phase: "idle",
  bytesReceived: 0,
  totalBytes: 0,
  withDefaults: false,
})
