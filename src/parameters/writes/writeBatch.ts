// Many writes in a row. One that the vehicle never says back is noted and the rest goes on; any other failure
// ends the batch, and what it had changed until then is put back, newest first.

import { errorText } from "../../basics/errorText"
import type {
  ParameterBatchProgress,
  ParameterBatchResult,
  ParameterBatchRow,
  ParameterWriteOptions,
  ParameterWriteResult,
} from "../../contracts/parameters"
import { parameterValuesEqual } from "../values"
import {
  type ParameterBatchDiagnostics,
  ParameterBatchWriteError,
  ParameterVerifyTimeoutError,
} from "./errors"
import type { ParameterWriter, ParameterWriterPort } from "./ParameterWriter"

export type BatchPort = Pick<ParameterWriterPort, "host" | "table" | "unanswered"> & {
  readonly writer: ParameterWriter
  readonly blockReason: () => string | undefined
}

export async function writeBatch(
  port: BatchPort,
  rows: readonly ParameterBatchRow[],
  options: ParameterWriteOptions = {},
  onProgress: (progress: ParameterBatchProgress) => void = () => {},
): Promise<ParameterBatchResult> {
  const { host, table, unanswered, writer, blockReason } = port
  const applied: ParameterWriteResult[] = []
  const unconfirmed: { paramId: string; requestedValue: number; reason: string }[] = []
  const together = rows.map(({ paramId, paramValue }) => ({ id: paramId, value: paramValue }))
  host.beginBatch()
  try {
    for (const [position, { paramId, paramValue }] of rows.entries()) {
      const live = table.get(paramId)
      const isThere =
        live !== undefined &&
        !unanswered.isUnknown(live.aliasedFrom ?? paramId) &&
        parameterValuesEqual(live.value, paramValue, live.paramType)
      try {
        if (!isThere) applied.push(await writer.write(paramId, paramValue, { together, ...options }))
      } catch (error) {
        if (!(error instanceof ParameterVerifyTimeoutError) || blockReason() !== undefined) {
          const { rolledBack, story, diagnostics } = await rollBack(port, applied, options)
          throw new ParameterBatchWriteError(
            `Batch write failed on ${paramId}: ${errorText(error, "Unknown batch write error.")} ${story} The parameter that failed (${paramId}) was not confirmed and may or may not have been applied; re-sync parameters to confirm the vehicle state.`,
            { applied, rolledBack, unconfirmed },
            error,
            Object.freeze({ failedParameterId: paramId, ...diagnostics }),
          )
        }
        const reason = error.message
        unconfirmed.push({ paramId, requestedValue: paramValue, reason })
        const told = `Could not confirm ${paramId} (${reason}); left as written and continued the batch.`
        host.appendStatusEntry("warning", told)
      }
      onProgress({ completed: position + 1, total: rows.length, paramId })
    }
  } finally {
    host.endBatch()
  }
  if (unconfirmed.length > 0) {
    const ids = unconfirmed.map(row => row.paramId).join(", ")
    host.appendStatusEntry(
      "warning",
      `${applied.length} parameter(s) written; ${unconfirmed.length} could not be confirmed and were left as written (firmware-managed or live values that never echo the set value): ${ids}. re-sync parameters to confirm the vehicle state.`,
    )
    host.emit()
  }
  return { applied, rolledBack: [], unconfirmed }
}

type Rollback = {
  readonly rolledBack: readonly ParameterWriteResult[]
  /** What became of the earlier changes, for the error's message. */
  readonly story: string
  readonly diagnostics: Omit<ParameterBatchDiagnostics, "failedParameterId">
}

async function rollBack(
  { host, writer, blockReason }: BatchPort,
  applied: readonly ParameterWriteResult[],
  options: ParameterWriteOptions,
): Promise<Rollback> {
  const restorable = applied.filter(result => result.previousValue !== undefined).reverse()
  const untouched = (rollback: ParameterBatchDiagnostics["rollback"], story: string): Rollback => ({
    rolledBack: [],
    story,
    diagnostics: { rollback, rollbackFailedParameterIds: Object.freeze([]) },
  })
  if (applied.length === 0) return untouched("not-needed", "No earlier parameter writes needed rollback.")
  if (restorable.length === 0)
    return untouched(
      "no-known-prior-value",
      `${applied.length} applied change(s) had no previously known value and were left as written — restore from a snapshot to recover a known state.`,
    )
  const count = restorable.length
  const block = blockReason()
  if (block !== undefined) {
    host.appendStatusEntry(
      "error",
      `Could not roll back ${count} applied parameter change(s): ${block} They remain on the vehicle exactly as written — reconnect and restore from a snapshot to recover a known state.`,
    )
    return untouched(
      "blocked",
      `Rollback NOT attempted (${block}) — ${count} applied change(s) remain on the vehicle as written; reconnect and restore from a snapshot.`,
    )
  }

  const rolledBack: ParameterWriteResult[] = []
  const failed: string[] = []
  for (const { paramId, previousValue } of restorable)
    try {
      if (previousValue !== undefined)
        rolledBack.push(await writer.write(paramId, previousValue, { ...options, isRelease: true }))
    } catch (error) {
      failed.push(paramId)
      const reason = errorText(error, "Unknown rollback error.")
      host.appendStatusEntry("error", `Rollback failed for ${paramId} after batch write error: ${reason}`)
    }
  const story =
    failed.length === 0
      ? `Rolled back ${count} previously applied parameter change(s).`
      : `Rolled back ${rolledBack.length} of ${count} previously applied parameter change(s); the rest could not be restored — verify the vehicle and restore from a snapshot.`
  return {
    rolledBack,
    story,
    diagnostics: { rollback: "attempted", rollbackFailedParameterIds: Object.freeze(failed) },
  }
}
