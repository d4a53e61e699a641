// Which values the receiver's parameters may take, and which must be written together.
import { unlistedBits } from "../../basics/bits"
import { refuse } from "../../editing/guards"
import type { ReferenceRelease } from "../../editing/vehicleFacts"
import {
  RC_CHANNEL_REFERENCE,
  RECEIVER_REFERENCE,
  type ReceiverReferenceEntry,
  RSSI_FIELD_TYPES,
  usesPinChannelProtocols,
} from "./receiverReference"

/** The receiver's parameters, as far as the vehicle has them. */
export type ReceiverValues = ReadonlyMap<string, number>
export type WantedValues = readonly (readonly [id: string, value: number])[]
export type ReceiverWriteItem = {
  readonly id: string
  readonly value: number
  readonly before: number | undefined
}

export type RuleContext = {
  /**
   * The vehicle's present values, which both validation and the comparison in `changes` read. A
   * parameter absent here can't be written, whatever the flags say.
   */
  readonly values: ReceiverValues
  readonly release: ReferenceRelease | undefined
  readonly expert: boolean
  /**
   * Lifts the reference's range alone. Step, choices, bits and the fixed limits below hold all the
   * same.
   */
  readonly allowOutOfRange: boolean
}

const RSSI_FROM_PROTOCOL = 3
const SBUS_PIN = 103
const SBUS_PIN_MAX_V = 3.3

/** Empty for a field that may be edited. */
export function configurationDisabledReason(id: string, values: ReceiverValues, expert: boolean): string {
  // Only fields listed in RSSI_FIELD_TYPES depend on RSSI_TYPE. Any other field is open at once,
  // and so is every field in expert mode.
  const types = RSSI_FIELD_TYPES[id]
  if (expert || !types) return ""
  if (!usesPinChannelProtocols(values.get("RC_PROTOCOLS")))
    return "当前协议选择包含表外协议或自动识别，Pin/Channel 设置已禁用。"
  // A vehicle without RSSI_TYPE is looked up as -1, so its field stays disabled unless the list
  // names -1.
  return types.includes(values.get("RSSI_TYPE") ?? -1) ? "" : "当前 RSSI_TYPE 不使用此参数。"
}

export function validate(id: string, value: number, context: RuleContext): void {
  // Whatever the configuration reference doesn't know falls through to the channel rules. Without
  // a release that is every id, and `channelProblem` then finds a problem with each.
  const entry = context.release && RECEIVER_REFERENCE[context.release][id]
  refuse(entry ? configurationProblem(id, value, entry, context) : channelProblem(id, value, context))
}

/** Validates all, and keeps what differs from the vehicle's values. */
export function changes(wanted: WantedValues, context: RuleContext): readonly ReceiverWriteItem[] {
  // Unchanged values are checked as well, because this runs before the filter below drops them.
  for (const [id, value] of wanted) validate(id, value, context)
  // Both sides are rounded to 32-bit floats before they are compared. A wanted 0.1 thus equals a
  // stored 0.10000000149011612 and isn't written again.
  return wanted
    .map(([id, value]) => ({ id, value, before: context.values.get(id) }))
    .filter(({ value, before }) => before === undefined || Math.fround(value) !== Math.fround(before))
}

/** A protocol that carries the signal strength itself becomes its source. */
export function configurationValues(id: string, value: number, values: ReceiverValues): WantedValues {
  // Choosing the same protocol again, or 0, leaves RSSI_TYPE alone. Otherwise a protocol outside
  // the pin and channel group gives two pairs, RC_PROTOCOLS first and then RSSI_TYPE with 3.
  const isNewProtocol = id === "RC_PROTOCOLS" && value !== values.get(id) && value > 0
  const bringsRssi = isNewProtocol && !usesPinChannelProtocols(value) && values.has("RSSI_TYPE")
  return [[id, value], ...(bringsRssi ? [["RSSI_TYPE", RSSI_FROM_PROTOCOL] as const] : [])]
}

/** What speaks against one field of a channel, beside the others of that channel. */
export function fieldProblem(id: string, value: number, values: ReceiverValues): string | undefined {
  if (id === "THR_DZ") return undefined
  // RC3_TRIM gives the prefix RC3_, with which the other fields of channel 3 are read.
  const prefix = /^(RC\d+_)(?:MIN|MAX|TRIM|DZ|REVERSED)$/.exec(id)?.[1]
  if (!prefix) return "不是接收机字段。"
  // Every comparison with a field that the vehicle lacks is false.
  const read = (field: string) => (prefix + field === id ? value : (values.get(prefix + field) ?? Number.NaN))
  // The field being edited counts with its new value, the others with the vehicle's. With MIN 1100
  // and MAX 1900, a new TRIM of 1000 is a problem because 1000 < 1100.
  const [low, trim, high] = [read("MIN"), read("TRIM"), read("MAX")]
  return low >= high || trim < low || trim > high ? "须满足 low ≤ trim ≤ high，且 low < high。" : undefined
}

/**
 * Steps count from zero, not from the low end of the range. With step 0.1, 0.3 divides to
 * 2.9999999999999996, which the tolerance accepts, while 0.25 divides to 2.5 and is off.
 */
export const isOffStep = (value: number, step: number | undefined): boolean =>
  step !== undefined && Math.abs(value / step - Math.round(value / step)) > 1e-6

function configurationProblem(
  id: string,
  value: number,
  entry: ReceiverReferenceEntry,
  context: RuleContext,
): string | undefined {
  const { values, expert } = context
  const live = values.get(id)
  if (live === undefined) return `${id} 当前固件未提供。`
  const disabledReason = configurationDisabledReason(id, values, expert)
  if (disabledReason) return disabledReason
  // NaN has to be caught by name, since every range and step comparison with it is false and would
  // let it through.
  if (!Number.isFinite(value) || isOutOfRange(value, entry, context) || isOffStep(value, entry.step))
    return `${id} 数值超出参数允许范围或步进。`
  if (entry.choices.length > 0 && !entry.allowCustom && !entry.choices.some(choice => choice.value === value))
    return `${id} 不支持该选项。`
  if ((id === "RSSI_CHANNEL" || id === "RSSI_ANA_PIN") && !Number.isInteger(value))
    return `${id} 必须是整数编号。`
  // The pin is the one the vehicle holds now. Neither expert mode nor `allowOutOfRange` lifts this
  // limit.
  if (id.startsWith("RSSI_PIN_") && value > SBUS_PIN_MAX_V && values.get("RSSI_ANA_PIN") === SBUS_PIN)
    return "引脚 103 的 RSSI 电压上限为 3.3 V。"
  return entry.bits.length > 0 ? maskProblem(id, value, live, entry) : undefined
}

function maskProblem(
  id: string,
  value: number,
  live: number,
  { bits }: ReceiverReferenceEntry,
): string | undefined {
  // Bits are listed by position, so bit 3 stands for the value 8. A sum such as 9 matches no
  // single bit and is refused.
  if (id === "RC_PROTOCOLS")
    return bits.some(bit => 2 ** bit.value === value)
      ? undefined
      : "RC_PROTOCOLS 只能选择 All（1）或一个当前版本支持的协议。"
  // Bitwise operators work on signed 32-bit integers, where 2 ** 31 would turn negative.
  const isMask = Number.isInteger(value) && value >= 0 && value < 2 ** 31
  // If bits 0 and 1 are listed and the vehicle holds 9, then 10 passes because it keeps the
  // unlisted 8, and 2 doesn't.
  return isMask && unlistedBits(value, bits) === unlistedBits(live, bits)
    ? undefined
    : `${id} 只能修改当前版本定义的位，未识别位须保留。`
}

function channelProblem(id: string, value: number, context: RuleContext): string | undefined {
  const entry = context.release && RC_CHANNEL_REFERENCE[context.release][id]
  const live = context.values.get(id)
  if (!entry || live === undefined) return `${id} 未提供或没有对应版本的参数依据。`
  if (!Number.isSafeInteger(value) || isOutOfRange(value, entry, context))
    return `${id} 数值超出参数允许范围。`
  // Needed beside the range, which may be missing or lifted.
  if (id.endsWith("_REVERSED") && value !== 0 && value !== 1) return "正反向仅支持 0 / 1。"
  // Setting bit 0 on both sides hides it from the comparison, so every other bit must match. From
  // 6 the value may go to 7, but not to 4, since 5 differs from 7.
  if (id === "PILOT_THR_BHV" && (value < 0 || (value | 1) !== (live | 1))) return "仅允许修改油门回中位。"
  return undefined
}

/**
 * Both ends belong to the range, and an entry without one accepts any number.
 */
const isOutOfRange = (value: number, { range }: ReceiverReferenceEntry, context: RuleContext): boolean =>
  !context.allowOutOfRange && range !== undefined && (value < range[0] || value > range[1])
