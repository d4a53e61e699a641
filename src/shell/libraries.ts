// The libraries that no screen calls, or only in part: tables and plain functions that need no window and no vehicle.
// The host's build emits this module as dist/host/libraries.js, and nothing loads it at the start.
//   guidedReorder.invertGuidedReorderMapping({ 1: 3, 3: 1 })

export { parameterToolGateText } from "../editing/guards"
export * as draftReview from "../parameters/drafts/draftReview"
export * from "../parameters/presets/aircraftFacts"
export * from "../parameters/presets/applicability"
export * from "../parameters/presets/dependencyClasses"
export * from "../parameters/presets/detectDependencies"
export * from "../parameters/presets/serialPorts"
export * as snapshotReaders from "../parameters/snapshotReaders"
export * from "../runtime/libraryTools"
export * as guidedReorder from "../runtime/outputs/guidedReorder"
export * as motorReversal from "../runtime/outputs/motorReversal"
export * as outputMapping from "../runtime/outputs/outputMapping"
export * as planeControlSurfaces from "../runtime/outputs/planeControlSurfaces"
export * as planeParameterGroups from "../runtime/outputs/planeParameterGroups"
export * as vehicleOutputs from "../runtime/outputs/vehicleOutputs"
export { VTX_TABLE_SAMPLES } from "../runtime/vtx/sampleTables"
export * from "../screens/modes/library"
export { OSD_ITEM_CATALOG } from "../screens/osd/elements"
export { crc24q } from "../screens/positioning/rtcm"
export * from "../screens/tuning/library"
