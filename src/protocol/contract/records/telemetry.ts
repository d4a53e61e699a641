// What the vehicle tells of itself while it is connected.

import {
  booleanSchema,
  enumSchema,
  listSchema,
  nullableSchema,
  strictObjectSchema,
  stringSchema,
} from "../schema"
import { SessionContext } from "./identity"
import {
  ChannelNumber,
  CodedValue,
  Identifier,
  NamedMeasurement,
  Revision,
  Timestamp,
  Uint16Value,
} from "./scalars"

/**
 * These records give the vehicle's state at one moment, with its notices, channel pulses and
 * checks before arming. Null stands for a value that is not known and must not be read as false or
 * 0.
 */
export const NoticeRecord = strictObjectSchema({
  id: Identifier,
  severity: enumSchema(["info", "warning", "error"]),
  text: stringSchema(16384),
  receivedAt: nullableSchema(Timestamp),
  source: nullableSchema(Identifier),
})

export const ChannelPulse = strictObjectSchema({
  channel: ChannelNumber,
  pwmMicroseconds: nullableSchema(Uint16Value),
  observedAt: nullableSchema(Timestamp),
})

/**
 * Armed has three answers: true, false and null. The same goes for preArm.passing, which stands
 * beside the flags for reported and enabled, so a null there is neither a pass nor a failure.
 * Pulses for received channels and for outputs share one shape and are told apart only by their
 * list.
 */
export const TelemetrySnapshot = strictObjectSchema({
  session: SessionContext,
  revision: Revision,
  observedAt: Timestamp,
  armed: nullableSchema(booleanSchema()),
  flightMode: nullableSchema(CodedValue),
  systemStatus: nullableSchema(CodedValue),
  metrics: listSchema(NamedMeasurement, 10000),
  rcChannels: listSchema(ChannelPulse, 32),
  outputs: listSchema(ChannelPulse, 32),
  preArm: strictObjectSchema({
    reported: booleanSchema(),
    enabled: booleanSchema(),
    passing: nullableSchema(booleanSchema()),
    observedAt: nullableSchema(Timestamp),
    issues: listSchema(NoticeRecord, 10000),
  }),
})
