// The link to a vehicle: where one can be opened, how it stands, and whether it is signed.

import {
  booleanSchema,
  enumSchema,
  listSchema,
  nullableSchema,
  strictObjectSchema,
  stringSchema,
} from "../schema"
import { ContractError } from "./errors"
import { TargetIdentity } from "./identity"
import { Identifier, Revision, Timestamp, UnsignedSafeInteger } from "./scalars"

/**
 * Endpoints and platform descriptors share this list, so a kind added here is accepted in both.
 */
export const TransportKind = enumSchema(["serial", "usb-cdc", "websocket", "tcp", "udp", "demo", "replay"])

/**
 * Availability and permission are separate answers: an endpoint can be available while its
 * permission is still "prompt". Option values are text, so a number travels as "115200" and its
 * reader must parse it.
 */
export const EndpointDescriptor = strictObjectSchema({
  endpointId: Identifier,
  kind: TransportKind,
  label: stringSchema(256),
  available: booleanSchema(),
  permission: enumSchema(["granted", "prompt", "denied", "unavailable"]),
  options: listSchema(strictObjectSchema({ name: Identifier, value: stringSchema(1024) }), 64),
})

/**
 * Describes transports rather than single endpoints, so it can report on a kind for which no
 * endpoint is listed.
 */
export const PlatformCapabilityDescriptors = listSchema(
  strictObjectSchema({
    transport: TransportKind,
    available: booleanSchema(),
    permissions: listSchema(Identifier, 64),
    limitations: listSchema(Identifier, 64),
  }),
  64,
)

/**
 * The sessionId is required even when the state is "disconnected", whereas endpoint, target and
 * heartbeat may be null. The state alone does not guarantee them, so check each before use.
 */
export const ConnectionSnapshot = strictObjectSchema({
  sessionId: Identifier,
  generation: Revision,
  state: enumSchema(["disconnected", "connecting", "connected", "reconnecting", "error"]),
  endpointId: nullableSchema(Identifier),
  target: nullableSchema(TargetIdentity),
  lastHeartbeatAt: nullableSchema(Timestamp),
  reason: nullableSchema(ContractError),
})

/**
 * Support, enablement and policy are three separate fields, and none is derived from another here.
 * The credential appears by id only.
 */
export const SigningStatus = strictObjectSchema({
  sessionId: Identifier,
  supported: booleanSchema(),
  enabled: booleanSchema(),
  policy: enumSchema(["off", "sign", "sign-and-verify"]),
  rejectionCount: UnsignedSafeInteger,
  credentialId: nullableSchema(Identifier),
})
