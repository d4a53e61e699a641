// Every record that an operation may return, by the name under which operations know it.

import { ArtifactDescriptor, Bytes, DataArtifact } from "./records/artifacts"
import { AssistantState, ProposalReview } from "./records/assistant"
import { CanParameterPlan, CanSnapshot } from "./records/canDevices"
import { CapabilitySnapshot, DisabledCapability, DomainCatalog } from "./records/capabilities"
import { ClientSnapshot, CompatibilityDescriptor, EventSubscription } from "./records/client"
import { ConfigurationModel } from "./records/configuration"
import {
  ConnectionSnapshot,
  EndpointDescriptor,
  PlatformCapabilityDescriptors,
  SigningStatus,
} from "./records/connection"
import { FirmwareInspection, MigrationPlan, ScriptInstallPlan } from "./records/firmware"
import { ImportReview, LibraryRecord, RemovalResult, RestorePlan, StoredRecord } from "./records/libraries"
import { AnalysisResult, SignOutResult, UploadSessionSnapshot } from "./records/logs"
import { OsdLayoutModel, ShorthandDraft, TextMapping, VtxTableDraft } from "./records/osdAndVtx"
import { ActuatorEligibility, MotorStopResult, OutputMapping } from "./records/outputs"
import {
  ContractParameterDefinition,
  DraftSnapshot,
  ParameterChangePlan,
  ParameterSnapshot,
  ParameterWritePlan,
} from "./records/parameters"
import { Identifier } from "./records/scalars"
import { CalibrationPlan, CalibrationSnapshot, SetupWorkflowSnapshot } from "./records/setup"
import {
  CancellationReceipt,
  Lease,
  ReleaseResult,
  ShutdownResult,
  TaskHandle,
  TaskSnapshot,
} from "./records/tasks"
import { NoticeRecord, TelemetrySnapshot } from "./records/telemetry"
import { DecodedMessage, MessageStatistics, RecordingSnapshot } from "./records/traffic"
import { listSchema, named } from "./schema"

/**
 * Maps each result name to the schema that checks it, so a caller can look up a name and parse a
 * value with what it finds. Names spread in through named() share a single schema object:
 * "CaptureResult" accepts exactly what "CalibrationSnapshot" does, and a change to that schema
 * reaches all its names. Shorthand entries take their key from the import, so renaming an import
 * renames the result. Keys must stay distinct, since a later one replaces an earlier one. The
 * freeze covers this table, and createSchema freezes the schemas in it.
 */
export const CONTRACT_RESULT_SCHEMAS = Object.freeze({
  EndpointId: Identifier,
  EndpointDescriptors: listSchema(EndpointDescriptor, 1024),
  ...named(EventSubscription, [
    "CanFrameEvents",
    "ClientEvents",
    "ConnectionEvents",
    "LearningEvents",
    "MessageEvents",
    "ParameterEvents",
    "SampleEvents",
    "SignatureRejectionEvents",
    "TaskEvents",
    "TelemetryEvents",
  ]),
  ...named(ConfigurationModel, [
    "ConfigurationModel",
    "NetworkingModel",
    "ReceiverModeModel",
    "TuningModel",
    "VtxModel",
  ]),
  ...named(CalibrationSnapshot, [
    "CalibrationSnapshot",
    "CaptureResult",
    "ExerciseSnapshot",
    "ReorderSnapshot",
    "VerificationSnapshot",
  ]),
  ...named(ActuatorEligibility, ["ActuatorEligibility", "CalibrationEligibility"]),
  ...named(ParameterChangePlan, ["ParameterChangePlan", "TuningPlan"]),
  ...named(UploadSessionSnapshot, ["UploadSessionSnapshot", "UploadQueueSnapshot"]),
  LibraryRecords: listSchema(LibraryRecord),
  DecodedEnvelopes: listSchema(DecodedMessage),
  MessageSuggestions: listSchema(TextMapping, 4096),
  NoticeRecords: listSchema(NoticeRecord, 10000),
  ParameterDefinitions: listSchema(ContractParameterDefinition),
  AnalysisResult,
  ArtifactDescriptor,
  AssistantState,
  Bytes,
  CalibrationPlan,
  CanParameterPlan,
  CanSnapshot,
  CancellationReceipt,
  CapabilitySnapshot,
  ClientSnapshot,
  CompatibilityDescriptor,
  ConnectionSnapshot,
  DataArtifact,
  DisabledCapability,
  DomainCatalog,
  DraftSnapshot,
  FirmwareInspection,
  ImportReview,
  Lease,
  LibraryRecord,
  MessageStatistics,
  MigrationPlan,
  MotorStopResult,
  OsdLayoutModel,
  OutputMapping,
  ParameterSnapshot,
  ParameterWritePlan,
  PlatformCapabilityDescriptors,
  ProposalReview,
  RecordingSnapshot,
  ReleaseResult,
  RemovalResult,
  RestorePlan,
  ScriptInstallPlan,
  SetupWorkflowSnapshot,
  ShorthandDraft,
  ShutdownResult,
  SignOutResult,
  SigningStatus,
  StoredRecord,
  TaskHandle,
  TaskSnapshot,
  TelemetrySnapshot,
  VtxTableDraft,
})
