// How an operation reports failure. The text for the user is looked up by `messageKey`.

import { enumSchema, listSchema, nullableSchema, strictObjectSchema, stringSchema } from "../schema"
import { Identifier, NamedValues } from "./scalars"

export const ContractError = strictObjectSchema({
  code: enumSchema([
    "INVALID_CONTRACT",
    "UNSUPPORTED_VERSION",
    "UNSUPPORTED_CAPABILITY",
    "DISABLED_CAPABILITY",
    "OUT_OF_SCOPE",
    "PERMISSION_DENIED",
    "NOT_CONNECTED",
    "TARGET_MISMATCH",
    "STALE_SESSION",
    "STALE_REVISION",
    "CONFIRMATION_REQUIRED",
    "RESOURCE_BUSY",
    "ARMED",
    "CALIBRATION_BUSY",
    "INVALID_PARAMETER",
    "UNKNOWN_PARAMETER",
    "TIMEOUT",
    "COMMAND_REJECTED",
    "VERIFY_UNCONFIRMED",
    "PARTIAL_FAILURE",
    "CANCELLED",
    "NOT_CANCELLABLE",
    "NOT_FOUND",
    "STORAGE_UNAVAILABLE",
    "INCOMPATIBLE_ARTIFACT",
    "TRANSFER_FAILED",
    "PROVIDER_FAILED",
    "INTERNAL_ERROR",
  ]),
  messageKey: Identifier,
  retry: enumSchema(["never", "after-user-action", "after-reconnect", "safe-to-retry"]),
  details: NamedValues,
  /** The code of a lower layer. */
  causeCode: nullableSchema(stringSchema(128)),
})

/** The warnings, errors or reasons of a record. */
export const ContractErrors = listSchema(ContractError, 128)
