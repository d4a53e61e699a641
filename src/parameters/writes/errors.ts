// How a parameter write fails once it has left for the vehicle.
import type { ParameterBatchResult } from "../../contracts/parameters"

/** The vehicle never said the value back. It may hold it or not. */
export class ParameterVerifyTimeoutError extends Error {
  override readonly name = "ParameterVerifyTimeoutError"
  readonly paramId: string
  readonly requestedValue: number

  constructor(message: string, paramId: string, requestedValue: number, cause: unknown) {
    super(message, { cause })
    this.paramId = paramId
    this.requestedValue = requestedValue
  }
}

export type ParameterBatchDiagnostics = {
  readonly failedParameterId: string
  readonly rollback: "not-needed" | "no-known-prior-value" | "blocked" | "attempted"
  readonly rollbackFailedParameterIds: readonly string[]
}

/** A batch that ended early, with what it had done until then. */
export class ParameterBatchWriteError extends Error {
  override readonly name = "ParameterBatchWriteError"
  readonly result: ParameterBatchResult
  readonly diagnostics: ParameterBatchDiagnostics

  constructor(
    message: string,
    result: ParameterBatchResult,
    cause: unknown,
    diagnostics: ParameterBatchDiagnostics,
  ) {
    super(message, { cause })
    this.result = result
    this.diagnostics = diagnostics
  }
}
