// What a client of the services learns of them as a whole.

import {
  booleanSchema,
  listSchema,
  literalSchema,
  nullableSchema,
  strictObjectSchema,
  stringSchema,
} from "../schema"
import { CapabilitySnapshot } from "./capabilities"
import { ConnectionSnapshot } from "./connection"
import { SessionContext } from "./identity"
import { ParameterSnapshot } from "./parameters"
import { ContractVersion, Identifier, Revision } from "./scalars"
import { TaskHandle } from "./tasks"
import { TelemetrySnapshot } from "./telemetry"

export const ClientSnapshot = strictObjectSchema({
  session: nullableSchema(SessionContext),
  revision: Revision,
  connection: ConnectionSnapshot,
  telemetry: nullableSchema(TelemetrySnapshot),
  parameters: nullableSchema(ParameterSnapshot),
  capabilities: CapabilitySnapshot,
  activeTasks: listSchema(TaskHandle, 1024),
})

/** The answer of every operation that observes. The changes themselves come as events of this stream. */
export const EventSubscription = strictObjectSchema({
  subscriptionId: Identifier,
  streamId: Identifier,
  session: nullableSchema(SessionContext),
  nextSequence: Revision,
  replayAvailable: booleanSchema(),
})

export const CompatibilityDescriptor = strictObjectSchema({
  contractVersion: ContractVersion,
  apiDesignVersion: literalSchema("1.0.0-design"),
  supportedVersions: listSchema(stringSchema(32), 32),
  implementedModules: listSchema(Identifier, 128),
})
