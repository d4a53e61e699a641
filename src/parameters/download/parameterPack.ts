// The quick way to the table: the packed parameter file, given up only when nothing more of it comes, and whole.
import type { TransferProgress } from "../../contracts/files"
import { abortableWait, createAbortHandle } from "../abort"
import type { ParameterDomainHost } from "../ParameterDomainHost"
import { NO_INDEX, type ReceivedParameter } from "../ParameterTable"
import { InconsistentParamPackError, type ParamPack } from "../paramPack"

/** The silence that is allowed: a slow radio takes far longer for the whole file. */
const PARAMETER_PACK_TIMEOUT_MS = 15_000
/** Value by value takes far longer than all of them. */
const TRIES = 3

export async function fetchParameterPack(
  { scheduler }: ParameterDomainHost,
  download: NonNullable<ParameterDomainHost["downloadParameterPack"]>,
  signal: AbortSignal,
  onProgress: (progress: TransferProgress) => void,
  timeoutMs = PARAMETER_PACK_TIMEOUT_MS,
): Promise<ParamPack> {
  const late = createAbortHandle()
  const awaitMore = () => scheduler.schedule(() => late.abort(), timeoutMs)
  let timer = awaitMore()
  let bytesReceived = 0
  const givenUp = AbortSignal.any([signal, late.signal])
  const report = (progress: TransferProgress) => {
    if (givenUp.aborted) return
    if (progress.bytesReceived > bytesReceived) {
      bytesReceived = progress.bytesReceived
      timer.cancel()
      timer = awaitMore()
    }
    onProgress(progress)
  }
  const fetch = (tries: number): Promise<ParamPack> => {
    bytesReceived = 0
    return abortableWait(download({ signal: givenUp, onProgress: report }), givenUp).catch(error => {
      if (tries === 1 || !(error instanceof InconsistentParamPackError)) throw error
      return fetch(tries - 1)
    })
  }
  try {
    return await fetch(TRIES)
  } catch (error) {
    throw late.signal.aborted ? new Error("Param pack download timed out.") : error
  } finally {
    timer.cancel()
  }
}

/** Throws unless the file is a full table and agrees with every value that came in while it was fetched. */
export function checkParameterPack(pack: ParamPack, updates: ReadonlyMap<string, ReceivedParameter>): void {
  const { numParams, totalParams, entries } = pack
  if (numParams === 0 || numParams !== totalParams || numParams !== entries.length)
    throw new Error("Incomplete param pack table.")
  const names = updates.size === 0 ? undefined : new Set(entries.map(entry => entry.name))
  for (const { paramId, paramIndex, paramCount } of updates.values()) {
    const hasMoved = paramIndex !== NO_INDEX && entries[paramIndex]?.name !== paramId
    const isResized = paramCount > 0 && paramCount !== totalParams
    if (hasMoved || isResized || !names?.has(paramId))
      throw new Error("Parameter table changed during pack download.")
  }
}
