// Motors and servos: what each output does, and the tests that move them.

import {
  booleanSchema,
  enumSchema,
  integerSchema,
  listSchema,
  nullableSchema,
  numberSchema,
  strictObjectSchema,
} from "../schema"
import { CapabilityIds } from "./capabilities"
import { ContractError, ContractErrors } from "./errors"
import { SessionContext, TargetIdentity } from "./identity"
import { ChannelNumber, CodedValue, Identifier, Revision, Uint16Value } from "./scalars"

/**
 * These records cover which outputs exist, whether one may be driven, what a test asks for and how
 * a stop ended. Eligibility is embedded in each mapped output, so the mapping tells for every
 * channel why it may or may not move. Channels run from 1 to 32, and the lists of channels are
 * capped at 32 entries. The cap limits length only: a list may be empty or name a channel twice.
 */
export const OutputChannels = listSchema(ChannelNumber, 32)

export const ActuatorEligibility = strictObjectSchema({
  eligible: booleanSchema(),
  capabilityIds: CapabilityIds,
  reasons: ContractErrors,
  requiredAcknowledgements: listSchema(Identifier, 64),
})

/**
 * Both ends of the throttle range are allowed, and so are fractions such as 12.5. The duration has
 * a lower bound of 0 and no limit of its own above that.
 */
export const OutputTestRequest = strictObjectSchema({
  outputs: OutputChannels,
  order: enumSchema(["single", "sequential", "simultaneous"]),
  throttlePercent: numberSchema(0, 100),
  durationSeconds: numberSchema(0),
  expertMode: booleanSchema(),
})

export const OutputMapping = strictObjectSchema({
  session: SessionContext,
  revision: Revision,
  target: TargetIdentity,
  quadPlaneEnabled: booleanSchema(),
  outputs: listSchema(
    strictObjectSchema({
      channel: ChannelNumber,
      function: CodedValue,
      motorNumber: nullableSchema(integerSchema(1, 32)),
      reversed: nullableSchema(booleanSchema()),
      minimumMicroseconds: nullableSchema(Uint16Value),
      maximumMicroseconds: nullableSchema(Uint16Value),
      trimmedMicroseconds: nullableSchema(Uint16Value),
      eligibility: ActuatorEligibility,
    }),
    32,
  ),
})

/**
 * The answer to the stop command and the stop of the device are separate facts. "accepted"
 * together with "unconfirmed" is a valid result, so an accepted command must not be read as a
 * motor at rest.
 */
export const MotorStopResult = strictObjectSchema({
  taskId: Identifier,
  acknowledgement: enumSchema(["accepted", "rejected", "timeout", "not-sent"]),
  deviceStop: enumSchema(["confirmed", "unconfirmed"]),
  stoppedOutputs: OutputChannels,
  unconfirmedOutputs: OutputChannels,
  error: nullableSchema(ContractError),
})

export const OutputPosition = strictObjectSchema({
  outputId: ChannelNumber,
  positionId: Identifier,
  reversed: nullableSchema(booleanSchema()),
})
