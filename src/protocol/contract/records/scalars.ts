// The single values and small records that all others are made of. Numbers of 64 bits travel as decimal text.
import {
  booleanSchema,
  enumSchema,
  integerSchema,
  listSchema,
  literalSchema,
  nullableSchema,
  numberSchema,
  refinedSchema,
  strictObjectSchema,
  stringSchema,
  unionSchema,
} from "../schema"

export const CONTRACT_VERSION = "1.0.0"

export const ContractVersion = literalSchema(CONTRACT_VERSION)

export const ScalarValue = unionSchema(
  stringSchema(4096),
  numberSchema(),
  booleanSchema(),
  literalSchema(null),
)

export const FieldName = stringSchema(128, /^[A-Za-z0-9_.:-]+$/)

export const NamedValues = listSchema(strictObjectSchema({ name: FieldName, value: ScalarValue }), 1024)

export const Identifier = stringSchema(128, /^[A-Za-z0-9][A-Za-z0-9_.:-]{0,127}$/)

/** Counts, sizes in bytes, and times in milliseconds. */
export const UnsignedSafeInteger = integerSchema(0, Number.MAX_SAFE_INTEGER)
export const SafeInteger = integerSchema(Number.MIN_SAFE_INTEGER, Number.MAX_SAFE_INTEGER)
export const Uint8Value = integerSchema(0, 255)
export const Uint16Value = integerSchema(0, 65535)
export const Uint32Value = integerSchema(0, 4294967295)
export const Ratio = numberSchema(0, 1)

/** Of the receiver or of the outputs. */
export const ChannelNumber = integerSchema(1, 32)

/** Revisions, generations, sequence numbers and counters. */
export const Revision = refinedSchema(
  stringSchema(20, /^(0|[1-9][0-9]*)$/),
  text => BigInt(text) < 2n ** 64n,
  "unsigned 64-bit decimal string",
)

export const Int64Text = refinedSchema(
  stringSchema(20, /^-?(0|[1-9][0-9]*)$/),
  text => text !== "-0" && BigInt.asIntN(64, BigInt(text)) === BigInt(text),
  "signed 64-bit decimal string",
)

export const Timestamp = unionSchema(
  strictObjectSchema({ basis: literalSchema("unix-ms"), value: UnsignedSafeInteger }),
  strictObjectSchema({
    basis: literalSchema("monotonic-ms"),
    clockId: Identifier,
    value: UnsignedSafeInteger,
  }),
)

export const MeasurementUnit = enumSchema([
  "none",
  "ratio",
  "percent",
  "degree",
  "radian",
  "degree-per-second",
  "radian-per-second",
  "meter",
  "meter-per-second",
  "meter-per-second-squared",
  "centimeter",
  "millimeter",
  "volt",
  "ampere",
  "milliampere-hour",
  "watt",
  "pascal",
  "celsius",
  "hertz",
  "megahertz",
  "rpm",
  "microsecond",
  "millisecond",
  "second",
  "byte",
  "byte-per-second",
  "bitmask",
  "raw",
])

export const Measurement = refinedSchema(
  strictObjectSchema({
    value: nullableSchema(numberSchema()),
    unit: MeasurementUnit,
    observedAt: nullableSchema(Timestamp),
    valid: booleanSchema(),
  }),
  ({ valid, value }) => !valid || value !== null,
  "valid measurement must have a finite value",
)

export const NamedMeasurement = strictObjectSchema({ id: Identifier, measurement: Measurement })

/** A value of one of the vehicle's enumerations, such as a frame or a flight mode. */
export const CodedValue = strictObjectSchema({
  code: SafeInteger,
  known: booleanSchema(),
  label: nullableSchema(stringSchema(256)),
})
