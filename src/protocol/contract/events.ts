// What services publish on their event streams. An event and its payload must speak of the same session.
import { AssistantState } from "./records/assistant"
import { CanFrameRecord, CanSnapshot } from "./records/canDevices"
import { CapabilitySnapshot } from "./records/capabilities"
import { ConfigurationModel } from "./records/configuration"
import { ConnectionSnapshot, SigningStatus } from "./records/connection"
import { SessionContext } from "./records/identity"
import { UploadSessionSnapshot } from "./records/logs"
import { OsdLayoutModel, ShorthandDraft, VtxTableDraft } from "./records/osdAndVtx"
import { DraftSnapshot, ParameterSnapshot, ParameterWriteOutcome } from "./records/parameters"
import { ContractVersion, Identifier, Revision, Timestamp } from "./records/scalars"
import { CalibrationSnapshot, SetupWorkflowSnapshot } from "./records/setup"
import { TaskSnapshot } from "./records/tasks"
import { NoticeRecord, TelemetrySnapshot } from "./records/telemetry"
import { DecodedMessage, FieldSample, RecordingSnapshot } from "./records/traffic"
import {
  type Infer,
  listSchema,
  literalSchema,
  nullableSchema,
  refinedSchema,
  type Schema,
  sameCheckedValue,
  strictObjectSchema,
  unionSchema,
} from "./schema"

/**
 * Kept as plain fields, not as a schema, so that the header alone and each kind of event can
 * spread them. The sequence is a decimal string because it may run to 2^64 - 1, beyond what a
 * number holds exactly.
 */
const HEADER = {
  contractVersion: ContractVersion,
  streamId: Identifier,
  sequence: Revision,
  session: nullableSchema(SessionContext),
  emittedAt: Timestamp,
}

export const EventHeader = strictObjectSchema(HEADER)

/**
 * The const type parameter keeps the kind as a literal type. That is what lets the switch in
 * keepsSessionRule narrow the payload by its kind.
 */
const event = <const Kind extends string, Payload>(kind: Kind, payload: Schema<Payload>) =>
  strictObjectSchema({ ...HEADER, kind: literalSchema(kind), payload })

/**
 * A new kind of event needs an entry here. If its payload keeps its session elsewhere than in a
 * field named session, it also needs a case in keepsSessionRule, or the default lets it through
 * unchecked.
 */
const AnyEvent = unionSchema(
  event("connection.changed", ConnectionSnapshot),
  event("telemetry.updated", TelemetrySnapshot),
  event("parameters.updated", ParameterSnapshot),
  event("drafts.updated", DraftSnapshot),
  event("parameter-write.completed", ParameterWriteOutcome),
  event("task.updated", TaskSnapshot),
  event("capabilities.updated", CapabilitySnapshot),
  event("domain.updated", ConfigurationModel),
  event("notice.appended", NoticeRecord),
  event("messages.received", listSchema(DecodedMessage, 4096)),
  event("samples.updated", listSchema(FieldSample, 4096)),
  event("signing.changed", SigningStatus),
  event("can.updated", CanSnapshot),
  event("can.frames", listSchema(CanFrameRecord, 4096)),
  event("exercise.updated", CalibrationSnapshot),
  event("setup.updated", SetupWorkflowSnapshot),
  event("assistant.updated", AssistantState),
  event("upload.updated", UploadSessionSnapshot),
  event("osd.updated", OsdLayoutModel),
  event("shorthand.updated", ShorthandDraft),
  event("vtx-table.updated", VtxTableDraft),
  event("recording.updated", RecordingSnapshot),
)

/**
 * The session rule comes on top of the union, so it sees values whose shape has been checked. It
 * can be named before its declaration because functions are hoisted.
 */
export const ContractEvent = refinedSchema(
  AnyEvent,
  keepsSessionRule,
  "event and payload must identify the same session/generation/target",
)

function keepsSessionRule({ kind, session, payload }: Infer<typeof AnyEvent>): boolean {
  switch (kind) {
    // The snapshot holds the parts of its session side by side with its own fields, so they are
    // compared one by one. An event without a session passes, whatever the snapshot says.
    case "connection.changed":
      return (
        session === null ||
        (session.sessionId === payload.sessionId &&
          session.generation === payload.generation &&
          sameCheckedValue(session.target, payload.target))
      )
    case "task.updated":
      return sameCheckedValue(session, payload.handle.session)
    // This target is the whole session context, not the vehicle inside it, so the generation and
    // the session id count too.
    case "capabilities.updated":
      return sameCheckedValue(session, payload.target)
    // The status names its session by id alone, so generation and target can't be compared.
    // Without a session the left side is undefined, which equals no id, and the event is refused.
    case "signing.changed":
      return session?.sessionId === payload.sessionId
    case "exercise.updated":
      return sameCheckedValue(session, payload.task.session)
    // The in operator also works on the payloads that are lists, which have no such field and
    // pass. It throws on a bare text or number, so a payload has to stay a record or a list.
    default:
      // The other payloads name their session themselves, or belong to none.
      return !("session" in payload) || sameCheckedValue(session, payload.session)
  }
}
