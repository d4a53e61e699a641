// How a request and its response travel. An envelope asks only for plain data: what shape that must have is said
// by the operation that it names.

import { ContractEvent } from "./events"
import { plainDataSchema } from "./plainData"
import { ContractError } from "./records/errors"
import { ContractVersion, Identifier } from "./records/scalars"
import { literalSchema, strictObjectSchema, stringSchema } from "./schema"

/** A response repeats these from its request. */
const ADDRESS = { contractVersion: ContractVersion, requestId: Identifier, operation: stringSchema(128) }

export const RequestEnvelope = strictObjectSchema({ ...ADDRESS, payload: plainDataSchema })

export const SuccessEnvelope = strictObjectSchema({
  ...ADDRESS,
  status: literalSchema("succeeded"),
  result: plainDataSchema,
})

export const FailureEnvelope = strictObjectSchema({
  ...ADDRESS,
  status: literalSchema("failed"),
  error: ContractError,
})

export const CONTRACT_ENVELOPES = Object.freeze({
  RequestEnvelope,
  SuccessEnvelope,
  FailureEnvelope,
  ContractEvent,
})
