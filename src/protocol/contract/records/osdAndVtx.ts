// The on-screen display with its table of short texts, and the video transmitter's table of bands.

import {
  booleanSchema,
  enumSchema,
  integerSchema,
  listSchema,
  nullableSchema,
  strictObjectSchema,
  stringSchema,
} from "../schema"
import { CapabilityDescriptor } from "./capabilities"
import { ContractError } from "./errors"
import { SessionContext } from "./identity"
import { Identifier, Revision, Uint8Value, Uint16Value } from "./scalars"

/**
 * These records describe an on-screen layout, a table of text replacements and a table of
 * transmitter bands, as checked by the schema builders. The layout and the two drafts each carry a
 * session and a revision, so a copy can be matched to the connection and the state it was taken
 * from. Both drafts share one set of load statuses. Every field is checked by itself, and no
 * schema here relates the status to the error or to the content beside it.
 */
export const ScreenId = integerSchema(0, 15)

/**
 * Positions run from 0 to 255 and grid sizes from 1 to 256, so 255 is the last cell of the largest
 * grid. The two are not compared: x 60 in a grid of 30 columns still parses.
 */
export const OsdLayoutModel = strictObjectSchema({
  session: SessionContext,
  revision: Revision,
  screenId: ScreenId,
  columns: integerSchema(1, 256),
  rows: integerSchema(1, 256),
  elements: listSchema(
    strictObjectSchema({
      id: Identifier,
      enabled: booleanSchema(),
      x: Uint8Value,
      y: Uint8Value,
      parameterIds: listSchema(Identifier, 8),
    }),
    4096,
  ),
  capability: CapabilityDescriptor,
})

export const TextMapping = strictObjectSchema({ from: stringSchema(1024), to: stringSchema(1024) })

const LoadStatus = enumSchema(["idle", "loading", "ready", "unavailable", "failed"])

export const ShorthandDraft = strictObjectSchema({
  session: SessionContext,
  revision: Revision,
  dirty: booleanSchema(),
  entries: listSchema(TextMapping, 4096),
  status: LoadStatus,
  error: nullableSchema(ContractError),
})

/**
 * The limit of one counts UTF-16 code units. An empty letter passes, while a character outside the
 * basic plane takes two units and fails with "range".
 */
export const ContractVtxTable = strictObjectSchema({
  version: integerSchema(1, 255),
  bands: listSchema(
    strictObjectSchema({
      name: stringSchema(64),
      letter: stringSchema(1),
      factory: booleanSchema(),
      frequenciesMHz: listSchema(Uint16Value, 64),
    }),
    64,
  ),
  powerLevels: listSchema(strictObjectSchema({ value: Uint16Value, label: stringSchema(64) }), 64),
})

/**
 * Without a table the field must still be there and hold null, because an absent field fails as
 * "missing".
 */
export const VtxTableDraft = strictObjectSchema({
  session: SessionContext,
  revision: Revision,
  dirty: booleanSchema(),
  writable: booleanSchema(),
  table: nullableSchema(ContractVtxTable),
  status: LoadStatus,
  error: nullableSchema(ContractError),
})
