// Work that takes time answers with a handle and reports through snapshots. Devices that tasks share are leased.

import { deepFreeze } from "../../../basics/snapshotStore"
import {
  booleanSchema,
  enumSchema,
  type FieldSchemas,
  type Infer,
  listSchema,
  literalSchema,
  nullableSchema,
  refinedSchema,
  strictObjectSchema,
  unionSchema,
} from "../schema"
import { ArtifactDescriptor } from "./artifacts"
import { ContractError, ContractErrors } from "./errors"
import { SessionContext } from "./identity"
import { Identifier, Ratio, Revision, UnsignedSafeInteger } from "./scalars"

/**
 * A handle identifies a piece of work, and snapshots report on it under one status at a time. Each
 * snapshot variant adds to the shared fields just what its status needs, and the transition table
 * names the statuses that may follow. Cancelling gets a receipt at once, while the final word on
 * the device comes with a later snapshot. Leases are separate records that name a resource and its
 * owner.
 */
export const TaskHandle = strictObjectSchema({
  taskId: Identifier,
  requestId: Identifier,
  owner: Identifier,
  operation: Identifier,
  session: nullableSchema(SessionContext),
  createdAtUnixMs: UnsignedSafeInteger,
})

export const TaskProgress = refinedSchema(
  strictObjectSchema({
    phase: Identifier,
    completed: nullableSchema(UnsignedSafeInteger),
    total: nullableSchema(UnsignedSafeInteger),
    ratio: nullableSchema(Ratio),
  }),
  ({ completed, total, ratio }) => {
    // With either quantity unknown there is nothing to compare, so a ratio of 0.4 beside a null
    // total passes.
    if (completed === null || total === null) return true
    // Five of four is refused. This also keeps the quotient below within 0 to 1, the range of
    // Ratio.
    if (completed > total) return false
    if (ratio === null) return true
    // With a total of 0 the division would give NaN and the comparison would fail for every ratio,
    // so 0 is the one ratio accepted. Otherwise the ratio must be nearly exact: for 1 of 3, 0.333
    // is off by about 0.0003 and fails, while 0.3333333333 passes.
    return total === 0 ? ratio === 0 : Math.abs(ratio - completed / total) < 1e-9
  },
  "consistent bounded progress; unknown quantities are null",
)

export const TaskResult = strictObjectSchema({ resultType: Identifier, artifact: ArtifactDescriptor })

const EVERY_TASK = {
  handle: TaskHandle,
  revision: Revision,
  progress: TaskProgress,
  cancellation: strictObjectSchema({
    capability: enumSchema(["supported", "best-effort", "not-supported"]),
    safePoint: nullableSchema(Identifier),
    deviceStopConfirmation: enumSchema(["required", "not-applicable", "unavailable"]),
  }),
  updatedAtUnixMs: UnsignedSafeInteger,
}

/**
 * The const type parameter keeps the status as a literal type, so a check of the status narrows a
 * snapshot to its variant. The extra fields are spread last and would replace a shared field of
 * the same name.
 */
const taskWith = <const Status extends string, Fields extends FieldSchemas>(status: Status, fields: Fields) =>
  strictObjectSchema({ ...EVERY_TASK, status: literalSchema(status), ...fields })

/**
 * The literals differ, so at most one variant can accept a value. When none does, the error names
 * the snapshot as a whole: a "failed" snapshot without its error is reported as "one documented
 * variant", not as a missing field.
 */
export const TaskSnapshot = unionSchema(
  taskWith("queued", {}),
  taskWith("running", {}),
  taskWith("cancelling", { requestedAtUnixMs: UnsignedSafeInteger }),
  taskWith("succeeded", { result: nullableSchema(TaskResult) }),
  taskWith("partial", { result: TaskResult, error: ContractError }),
  taskWith("failed", { error: ContractError, result: nullableSchema(TaskResult) }),
  taskWith("cancelled", {
    result: nullableSchema(TaskResult),
    deviceStop: enumSchema(["confirmed", "unconfirmed", "not-applicable"]),
  }),
)

/**
 * Taken from the union, so a new variant makes the table below fail to compile until it has a row
 * for that status.
 */
type TaskStatus = Infer<typeof TaskSnapshot>["status"]

/** The statuses that a task may move to. */
export const TASK_STATUS_TRANSITIONS = deepFreeze<Readonly<Record<TaskStatus, readonly TaskStatus[]>>>({
  queued: ["running", "cancelling", "failed", "cancelled"],
  running: ["running", "cancelling", "succeeded", "partial", "failed", "cancelled"],
  cancelling: ["cancelling", "cancelled", "succeeded", "partial", "failed"],
  succeeded: [],
  partial: [],
  failed: [],
  cancelled: [],
})

/**
 * A request for cancelling never claims that the device has stopped; that is told by deviceStop in
 * the "cancelled" snapshot. The terminal statuses here are the ones with empty rows in the
 * transition table, and the two must be kept in step.
 */
export const CancellationReceipt = unionSchema(
  strictObjectSchema({
    taskId: Identifier,
    status: literalSchema("requested"),
    deviceStop: literalSchema("unconfirmed"),
  }),
  strictObjectSchema({
    taskId: Identifier,
    status: literalSchema("already-terminal"),
    terminalStatus: enumSchema(["succeeded", "partial", "failed", "cancelled"]),
  }),
  strictObjectSchema({ taskId: Identifier, status: literalSchema("not-cancellable"), reason: ContractError }),
)

/**
 * The session is required here, whereas a task handle may have none.
 */
export const Lease = strictObjectSchema({
  leaseId: Identifier,
  resourceId: Identifier,
  owner: Identifier,
  session: SessionContext,
  purpose: Identifier,
  state: enumSchema(["active", "handoff", "released"]),
})

export const ReleaseResult = strictObjectSchema({
  leaseId: Identifier,
  released: booleanSchema(),
  error: nullableSchema(ContractError),
})

export const ShutdownResult = strictObjectSchema({
  completed: booleanSchema(),
  pendingTaskIds: listSchema(Identifier, 1024),
  errors: ContractErrors,
})
