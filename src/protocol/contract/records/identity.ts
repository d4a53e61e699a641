// Which vehicle a record speaks of, and over which connection.

import { enumSchema, nullableSchema, strictObjectSchema, stringSchema } from "../schema"
import { CodedValue, Identifier, Revision, Uint8Value, Uint16Value, Uint32Value } from "./scalars"

export const VehicleFamily = enumSchema([
  "multirotor",
  "fixed-wing",
  "legacy-rover",
  "legacy-sub",
  "legacy-helicopter",
  "unknown",
])

export const FirmwareIdentity = strictObjectSchema({
  name: stringSchema(128),
  version: nullableSchema(stringSchema(128)),
  gitHash: nullableSchema(stringSchema(128)),
  channel: enumSchema(["stable", "beta", "dev", "unknown"]),
})

export const BoardIdentity = strictObjectSchema({
  uid: nullableSchema(stringSchema(256)),
  boardType: nullableSchema(Uint32Value),
  vendorId: nullableSchema(Uint16Value),
  productId: nullableSchema(Uint16Value),
  name: nullableSchema(stringSchema(128)),
})

export const TargetIdentity = strictObjectSchema({
  family: VehicleFamily,
  frame: nullableSchema(CodedValue),
  systemId: Uint8Value,
  componentId: Uint8Value,
  board: BoardIdentity,
  firmware: FirmwareIdentity,
})

/** One connection to one vehicle. The generation counts how often the session has reconnected. */
export const SessionContext = strictObjectSchema({
  sessionId: Identifier,
  generation: Revision,
  target: TargetIdentity,
})

export const RevisionExpectation = strictObjectSchema({ session: SessionContext, expectedRevision: Revision })

/** Names a stored credential, which itself never travels. */
export const CredentialReference = strictObjectSchema({
  credentialId: Identifier,
  purpose: enumSchema(["signing", "ai", "upload"]),
})
