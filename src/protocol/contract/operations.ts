// The services of the system and what each offers. A read returns its record at once; observing returns a
// subscription; work that takes time returns a task handle. A change of the vehicle's configuration takes two
// operations: one returns a plan, and the other names that plan and carries the user's confirmation.

import { operation, service } from "./operation"
import { ContractCanValue } from "./records/canDevices"
import { TextMapping } from "./records/osdAndVtx"
import { Identifier } from "./records/scalars"
import { enumSchema, listSchema, numberSchema, refinedSchema, strictObjectSchema } from "./schema"

/**
 * The list sets only an upper bound, so the exact count needs the rule on top: six numbers, or
 * none, pass the list and are refused by the rule, while eight are refused by the list before the
 * rule is asked. mavlink.command hands this schema over as a field of its own instead of naming
 * the catalogue's parameters, so its input is typed as numbers and held to seven.
 */
const CommandParameters = refinedSchema(
  listSchema(numberSchema(), 7),
  parameters => parameters.length === 7,
  "seven MAVLink command parameters",
)

/**
 * Three operations take a field called edits, each with another shape: can-devices.planChanges
 * takes these pairs of name and value, osd.editShorthand takes text mappings, and parameters.stage
 * takes what the catalogue has under that name. Changing the catalogue's entry therefore reaches
 * only the last of them. The pairs are strict, so an edit with a further field is refused.
 */
const CanEdits = listSchema(strictObjectSchema({ name: Identifier, value: ContractCanValue }))

/**
 * One flat map from full name to input and output schema: command under mavlink becomes
 * mavlink.command. The prefix lets several services have a remove or a cancel, but a service
 * spread in twice would silently replace entries of the same name. A text among the fields must be
 * a key of the input catalogue, and the second argument a key of the results, or the code doesn't
 * compile; an object brings its own schema. The freeze covers only the map, and operation freezes
 * each entry. A full name must fit the 128 characters that the envelopes allow.
 */
export const CONTRACT_OPERATIONS = Object.freeze({
  ...service("contracts", {
    describeVersion: operation(["contractVersion"], "CompatibilityDescriptor"),
  }),
  ...service("task-resource-coordinator", {
    getTask: operation(["taskId"], "TaskSnapshot"),
    observeTask: operation(["taskId", "afterRevision"], "TaskEvents"),
    cancelTask: operation(["taskId", "requestId", "reason"], "CancellationReceipt"),
    acquire: operation(["sessionId", "resourceId", "purpose", "requestId"], "Lease"),
    release: operation(["leaseId"], "ReleaseResult"),
    handoff: operation(["leaseId", "targetPurpose", "requestId"], "TaskHandle"),
  }),
  ...service("mavlink", {
    encode: operation(["message", "header"], "Bytes"),
    pushBytes: operation(["sessionId", "bytes"], "DecodedEnvelopes"),
    command: operation(
      ["sessionId", "target", "command", { parameters: CommandParameters }, "timeoutMs"],
      "TaskHandle",
    ),
    request: operation(["sessionId", "target", "message", "correlation", "timeoutMs"], "TaskHandle"),
    observeMessages: operation(["sessionId", "direction", "filter"], "MessageEvents"),
    configureLocalSigning: operation(["sessionId", "keyReference", "policy"], "SigningStatus"),
  }),
  ...service("msp", {
    query: operation(["leaseId", "command", "payload", "timeoutMs"], "TaskHandle"),
    readCliDiff: operation(["leaseId", "timeoutMs"], "TaskHandle"),
    rebootDfu: operation(["leaseId", "confirmation"], "TaskHandle"),
  }),
  ...service("dronecan-protocol", {
    request: operation(["leaseId", "nodeId", "service", "payload", "timeoutMs"], "TaskHandle"),
    observeFrames: operation(["leaseId", "filter"], "CanFrameEvents"),
  }),
  ...service("signing", {
    getStatus: operation(["sessionId"], "SigningStatus"),
    configure: operation(["sessionId", "secretInput", "policy"], "SigningStatus"),
    provisionVehicle: operation(["sessionId", "keyReference", "confirmation"], "TaskHandle"),
    clear: operation(["sessionId"], "SigningStatus"),
    observeRejections: operation(["sessionId"], "SignatureRejectionEvents"),
  }),
  ...service("connection-session", {
    listEndpoints: operation(["transportKind"], "EndpointDescriptors"),
    connect: operation(["endpointId", "transportOptions", "requestId"], "TaskHandle"),
    getState: operation(["sessionId"], "ConnectionSnapshot"),
    observe: operation(["sessionId", "afterRevision"], "ConnectionEvents"),
    disconnect: operation(["sessionId", "reason", "requestId"], "TaskHandle"),
    reconnect: operation(["sessionId", "expectedIdentity", "requestId"], "TaskHandle"),
    record: operation(["sessionId", "recordingOptions"], "TaskHandle"),
    openReplay: operation(["recordingArtifact", "speed", "policy"], "TaskHandle"),
  }),
  ...service("telemetry", {
    getSnapshot: operation(["sessionId", "fields"], "TelemetrySnapshot"),
    observe: operation(["sessionId", "fields", "rateLimit"], "TelemetryEvents"),
    getNotices: operation(["sessionId", "filter"], "NoticeRecords"),
    waitForNotice: operation(["sessionId", "filter", "timeoutMs"], "TaskHandle"),
    clearNotices: operation(["sessionId"], "NoticeRecords"),
    refreshPreArm: operation(["sessionId"], "TaskHandle"),
  }),
  ...service("metadata-capabilities", {
    resolve: operation(["vehicleIdentity", "firmwareIdentity", "reportedParameterIds"], "CapabilitySnapshot"),
    getParameters: operation(["capabilityRevision", "parameterIds"], "ParameterDefinitions"),
    getDefaults: operation(["vehicleIdentity", "firmwareIdentity"], "TaskHandle"),
    getCatalog: operation(["capabilityRevision", "domain"], "DomainCatalog"),
  }),
  ...service("parameters", {
    getSnapshot: operation(["sessionId", "parameterIds"], "ParameterSnapshot"),
    observe: operation(["sessionId", "afterRevision"], "ParameterEvents"),
    synchronize: operation(["sessionId", { mode: enumSchema(["resume", "fresh"]) }], "TaskHandle"),
    discardRetained: operation(["sessionId"], "ParameterSnapshot"),
    stage: operation(["sessionId", "expectedRevision", "edits", "origin"], "DraftSnapshot"),
    removeDrafts: operation(["sessionId", "draftRevision", "parameterIds"], "DraftSnapshot"),
    planWrite: operation(["sessionId", "draftRevision", "scope", "overrideSelections"], "ParameterWritePlan"),
    apply: operation(["planId", "sessionId", "confirmation", "requestId"], "TaskHandle"),
    reconcile: operation(["sessionId", "writeResultId"], "TaskHandle"),
  }),
  ...service("configuration-library", {
    list: operation(["libraryKind", "filter"], "LibraryRecords"),
    save: operation(["libraryKind", "record", "expectedRevision"], "LibraryRecord"),
    remove: operation(["libraryKind", "recordId", "confirmation"], "RemovalResult"),
    export: operation(["libraryKind", "recordIds", "format"], "DataArtifact"),
    previewImport: operation(["libraryKind", "artifact", "options"], "ImportReview"),
    importReviewed: operation(["reviewId", "confirmation"], "LibraryRecords"),
    captureBackup: operation(["sessionId", "label", "includeDrafts"], "DataArtifact"),
    planRestore: operation(
      ["sessionId", "recordId", "exclusions", "serialRemap", "overrideSelections"],
      "RestorePlan",
    ),
    stageRestore: operation(["restorePlanId", "confirmation"], "DraftSnapshot"),
  }),
  ...service("setup-workflow", {
    getState: operation(["sessionId"], "SetupWorkflowSnapshot"),
    confirmStep: operation(
      ["sessionId", "stepId", "evidenceRevision", "confirmation"],
      "SetupWorkflowSnapshot",
    ),
    startExercise: operation(["sessionId", "exerciseKind", "options", "confirmation"], "TaskHandle"),
    recordObservation: operation(["taskId", "observation", "expectedRevision"], "ExerciseSnapshot"),
    resetProgress: operation(["sessionId", "confirmation"], "SetupWorkflowSnapshot"),
    restoreProgress: operation(["sessionId", "storedProgress"], "SetupWorkflowSnapshot"),
  }),
  ...service("calibration", {
    getAvailability: operation(["sessionId", "kind"], "CalibrationEligibility"),
    plan: operation(["sessionId", "kind", "measurements"], "CalibrationPlan"),
    start: operation(["sessionId", "kind", "planId", "confirmation"], "TaskHandle"),
    submitObservation: operation(["taskId", "observation"], "CalibrationSnapshot"),
    cancel: operation(["taskId", "requestId"], "CancellationReceipt"),
  }),
  ...service("vehicle-configuration", {
    derive: operation(["capabilityRevision", "parameterSnapshot", "domain"], "ConfigurationModel"),
    planChange: operation(["sessionId", "domain", "changeIntent"], "ParameterChangePlan"),
    stageChange: operation(["planId", "confirmation"], "DraftSnapshot"),
  }),
  ...service("receiver-modes", {
    derive: operation(["sessionId", "parameterSnapshot", "telemetrySnapshot"], "ReceiverModeModel"),
    planChange: operation(["sessionId", "intent"], "ParameterChangePlan"),
    stageChange: operation(["planId", "confirmation"], "DraftSnapshot"),
    startCapture: operation(["sessionId", "kind", "options"], "TaskHandle"),
    confirmCapture: operation(["taskId", "observation", "expectedRevision"], "CaptureResult"),
    bind: operation(["sessionId", "protocol", "confirmation"], "TaskHandle"),
    requestModes: operation(["sessionId"], "TaskHandle"),
  }),
  ...service("actuator-output", {
    deriveMapping: operation(["sessionId", "parameterSnapshot"], "OutputMapping"),
    getEligibility: operation(["sessionId", "testRequest"], "ActuatorEligibility"),
    startTest: operation(["sessionId", "testRequest", "confirmation", "requestId"], "TaskHandle"),
    stopTest: operation(["sessionId", "taskId", "requestId"], "MotorStopResult"),
    startReorder: operation(["sessionId", "options", "confirmation"], "TaskHandle"),
    observePosition: operation(["taskId", "outputId", "observedPosition"], "ReorderSnapshot"),
    planAssignment: operation(["sessionId", "mappingOrReversal"], "ParameterChangePlan"),
    recordVerification: operation(
      ["taskId", "observationOrThreshold", "expectedRevision"],
      "VerificationSnapshot",
    ),
    startVerification: operation(["sessionId", "kind", "outputs", "confirmation"], "TaskHandle"),
  }),
  ...service("osd", {
    getModel: operation(["sessionId", "screenId"], "OsdLayoutModel"),
    planLayout: operation(["sessionId", "layoutEdits"], "ParameterChangePlan"),
    editShorthand: operation(
      ["sessionId", "expectedRevision", { edits: listSchema(TextMapping, 4096) }],
      "ShorthandDraft",
    ),
    loadShorthand: operation(["sessionId"], "TaskHandle"),
    saveShorthand: operation(["sessionId", "table", "confirmation"], "TaskHandle"),
    suggestMessages: operation(["sourceCatalog", "currentTable"], "MessageSuggestions"),
  }),
  ...service("vtx", {
    getModel: operation(["sessionId", "parameterSnapshot"], "VtxModel"),
    planPower: operation(["sessionId", "powerSelection"], "ParameterChangePlan"),
    editTable: operation(["sessionId", "expectedRevision", "editsOrReset"], "VtxTableDraft"),
    loadTable: operation(["sessionId"], "TaskHandle"),
    saveTable: operation(["sessionId", "table", "confirmation"], "TaskHandle"),
    restoreDefaultTable: operation(["sessionId", "confirmation"], "TaskHandle"),
  }),
  ...service("tuning", {
    derive: operation(["sessionId", "parameterSnapshot", "options"], "TuningModel"),
    plan: operation(["sessionId", "kind", "inputs"], "TuningPlan"),
    stagePlan: operation(["planId", "confirmation"], "DraftSnapshot"),
    observeLearning: operation(["sessionId", "kind"], "LearningEvents"),
    planAutotuneReset: operation(["sessionId", "beforeGains", "currentGains"], "ParameterChangePlan"),
  }),
  ...service("onboard-logs", {
    list: operation(["sessionId", "options"], "TaskHandle"),
    read: operation(["sessionId", "logId", "options"], "TaskHandle"),
    cancel: operation(["taskId"], "CancellationReceipt"),
    erase: operation(["sessionId", "confirmation"], "TaskHandle"),
  }),
  ...service("log-analysis", {
    parse: operation(["artifact", "format", "options"], "TaskHandle"),
    analyze: operation(["parsedArtifact", "analysisKind", "options"], "TaskHandle"),
    getResult: operation(["taskId"], "AnalysisResult"),
  }),
  ...service("artifact-sync", {
    signIn: operation(["provider", "credentialInput", "remember"], "TaskHandle"),
    getState: operation(["uploadSessionId"], "UploadSessionSnapshot"),
    enqueue: operation(["uploadSessionId", "artifactIds", "metadata"], "UploadQueueSnapshot"),
    start: operation(["uploadSessionId", "queueRevision"], "TaskHandle"),
    signOut: operation(["uploadSessionId"], "SignOutResult"),
  }),
  ...service("remote-files", {
    list: operation(["sessionId", "path"], "TaskHandle"),
    read: operation(["sessionId", "path", "transferOptions"], "TaskHandle"),
    write: operation(["sessionId", "path", "artifact", "confirmation"], "TaskHandle"),
    remove: operation(["sessionId", "path", "confirmation"], "TaskHandle"),
    cancel: operation(["taskId"], "CancellationReceipt"),
  }),
  ...service("scripting", {
    list: operation(["sessionId"], "TaskHandle"),
    planInstall: operation(["sessionId", "scriptArtifact", "options"], "ScriptInstallPlan"),
    install: operation(["planId", "confirmation"], "TaskHandle"),
    remove: operation(["sessionId", "path", "confirmation"], "TaskHandle"),
    control: operation(
      ["sessionId", { action: enumSchema(["stop", "restart"]) }, "confirmation"],
      "TaskHandle",
    ),
  }),
  ...service("can-devices", {
    getSnapshot: operation(["sessionId"], "CanSnapshot"),
    forward: operation(["sessionId", "bus", "action"], "TaskHandle"),
    refreshNode: operation(["sessionId", "nodeId"], "TaskHandle"),
    fetchParameters: operation(["sessionId", "nodeId"], "TaskHandle"),
    planChanges: operation(["sessionId", "nodeId", { edits: CanEdits }], "CanParameterPlan"),
    applyAndSave: operation(["planId", "confirmation"], "TaskHandle"),
    restartNode: operation(["sessionId", "nodeId", "confirmation"], "TaskHandle"),
    updateFirmware: operation(["sessionId", "nodeId", "artifact", "confirmation"], "TaskHandle"),
  }),
  ...service("traffic-inspector", {
    getSnapshot: operation(["sessionId", "filter"], "MessageStatistics"),
    observeSamples: operation(["sessionId", "fieldSelection", "limits"], "SampleEvents"),
    setRate: operation(["sessionId", "messageId", "rateHz"], "TaskHandle"),
    requestOnce: operation(["sessionId", "messageId"], "TaskHandle"),
    record: operation(["sessionId", "action", "limits"], "RecordingSnapshot"),
    export: operation(["sessionId", "kind", "selection"], "DataArtifact"),
  }),
  ...service("networking-config", {
    derive: operation(["sessionId", "parameterSnapshot"], "NetworkingModel"),
    planChange: operation(["sessionId", "networkInputs"], "ParameterChangePlan"),
    stageChange: operation(["planId", "confirmation"], "DraftSnapshot"),
  }),
  ...service("firmware-update", {
    listFirmware: operation(["boardIdentity", "vehicle", "channel"], "TaskHandle"),
    inspect: operation(["artifact", "boardIdentity"], "FirmwareInspection"),
    readBootloaderImages: operation(["sessionId"], "TaskHandle"),
    enterBootloader: operation(
      ["sessionId", { kind: enumSchema(["serial", "dfu"]) }, "confirmation"],
      "TaskHandle",
    ),
    flash: operation(["leaseId", "artifact", "inspectionId", "confirmation"], "TaskHandle"),
    updateEmbeddedBootloader: operation(["sessionId", "inspectionId", "confirmation"], "TaskHandle"),
  }),
  ...service("migration-tools", {
    readBetaflight: operation(["endpointId", "options"], "TaskHandle"),
    planImport: operation(["betaflightBackup", "targetIdentity"], "MigrationPlan"),
    handoffDfu: operation(["taskId", "confirmation"], "TaskHandle"),
    getElrsCapability: operation(["sessionId"], "DisabledCapability"),
    prepareElrs: operation(["sessionId", "options", "confirmation"], "TaskHandle"),
    flashElrs: operation(["leaseId", "artifact", "options", "confirmation"], "TaskHandle"),
  }),
  ...service("ai-assistant", {
    configure: operation(["providerSettings", "credentialReference"], "AssistantState"),
    listModels: operation(["providerSettings"], "TaskHandle"),
    send: operation(["conversationId", "text", "sessionContext"], "TaskHandle"),
    reviewProposal: operation(["proposalId", "sessionId"], "ProposalReview"),
    applyProposal: operation(["proposalReviewId", "confirmation", "requestId"], "TaskHandle"),
    clearConversation: operation(["conversationId"], "AssistantState"),
  }),
  ...service("device-commands", {
    reboot: operation(["sessionId", "confirmation"], "TaskHandle"),
    resetDefaults: operation(["sessionId", "confirmation"], "TaskHandle"),
    setPassthrough: operation(["sessionId", "endpoints", "confirmation"], "TaskHandle"),
    fakeGps: operation(["sessionId", "action", "location", "confirmation"], "TaskHandle"),
  }),
  ...service("preferences-progress", {
    read: operation(["namespace", "identity"], "StoredRecord"),
    write: operation(["namespace", "identity", "expectedRevision", "value"], "StoredRecord"),
    remove: operation(["namespace", "identity"], "RemovalResult"),
  }),
  ...service("platform-adapters", {
    getCapabilities: operation(["platformContext"], "PlatformCapabilityDescriptors"),
    readArtifact: operation(["artifactId", "range"], "Bytes"),
    writeArtifact: operation(["artifactId", "bytes", "options"], "ArtifactDescriptor"),
  }),
  ...service("composition", {
    getSnapshot: operation(["sessionId", "sections"], "ClientSnapshot"),
    observe: operation(["sessionId", "sections", "rateLimit"], "ClientEvents"),
    shutdown: operation(["reason"], "ShutdownResult"),
  }),
})
