// What the receiver screen is told: the settings, which change rarely, and the sticks, which change all the time.
import { clamp, wholeNumbers } from "../../basics/numbers"
import type { PwmList } from "../../contracts/vehicle"
import { countChannelRows, validPwm } from "../../editing/receiverInput"
import type { ReferenceRelease } from "../../editing/vehicleFacts"
import type { BlockHolder } from "./ArmingBlock"
import type { RcCalibrationWizard } from "./calibrationWizard"
import type { RcMappingWizard } from "./mappingWizard"
import {
  CHANNEL_FIELDS,
  type ChannelField,
  RC_CHANNEL_REFERENCE,
  RCMAP_PARAMS,
  RECEIVER_CONFIGURATION_PARAMS,
  RECEIVER_MAPPING_PROMPTS,
  RECEIVER_REFERENCE,
  type ReceiverReferenceEntry,
} from "./receiverReference"
import { configurationDisabledReason, type ReceiverValues, type ReceiverWriteItem } from "./receiverRules"

export type ReceiverWizard = RcMappingWizard | RcCalibrationWizard
/**
 * One of the two additions is always idle: a mapping has no time remaining, and a calibration has
 * an empty prompt.
 */
export type ShownWizard = ReceiverWizard & { readonly prompt: string; readonly remaining: number }

/**
 * `value` is undefined when the vehicle lacks the parameter, `meta` when the release is unknown or
 * its reference has no such entry. The two are independent.
 */
type Field = { readonly value: number | undefined; readonly meta: ReceiverReferenceEntry | undefined }

/**
 * An empty `disabledReason` means that the field may be edited.
 */
export type ReceiverConfigurationField = Field & { readonly id: string; readonly disabledReason: string }

export type ReceiverChannelRow = {
  readonly number: number
  readonly pwm: number | undefined
  readonly fields: Readonly<Record<ChannelField, Field>>
}

export type ReceiverSettings = {
  /**
   * Empty while the release is unknown; every `meta` is then undefined too.
   */
  readonly version: ReferenceRelease | ""
  /** Another list whenever any of the settings has changed, those of the rows too. */
  readonly configuration: readonly ReceiverConfigurationField[]
  /** The channels of roll, pitch, throttle and yaw. */
  readonly mapping: readonly (number | undefined)[]
  /**
   * The value of PILOT_THR_BHV, not a stick position. The wizard's card derives from it whether
   * the throttle rests in the centre or at the bottom.
   */
  readonly throttle: number | undefined
  readonly throttleDz: number | undefined
}

export type ReceiverSnapshot = ReceiverSettings & {
  readonly session: number
  readonly blocked: string
  readonly busy: boolean
  readonly error: string
  readonly note: string
  readonly progress: string
  readonly fresh: boolean
  /** The frames may only repeat what the transmitter sent last. */
  readonly receiverLost: boolean
  readonly wizard: ShownWizard | undefined
  /**
   * Empty when the review found nothing to change, which the card then says in words.
   */
  readonly plan: readonly ReceiverWriteItem[]
  /** What the reviewed plan would leave wrong. */
  readonly trimWarning: string
  /** What keeps the vehicle from arming. */
  readonly armingHeldBy: BlockHolder | undefined
  /** The vehicle was told that it may arm again, and has not answered. */
  readonly isArmingLost: boolean
  readonly rows: readonly ReceiverChannelRow[]
  /** Each from -1 to 1. */
  readonly attitude: readonly [roll: number, pitch: number, yaw: number]
}

/**
 * Parameters that the vehicle lacks keep their place with an undefined value, so the lists have
 * the same length and order for every vehicle. Each call builds new lists; whoever relies on
 * `configuration` staying the same object must call this only after a change.
 */
export function listSettings(
  values: ReceiverValues,
  release: ReferenceRelease | undefined,
  expert: boolean,
): ReceiverSettings {
  return {
    version: release ?? "",
    configuration: RECEIVER_CONFIGURATION_PARAMS.map(id => ({
      id,
      value: values.get(id),
      meta: release && RECEIVER_REFERENCE[release][id],
      disabledReason: configurationDisabledReason(id, values, expert),
    })),
    mapping: RCMAP_PARAMS.map(id => values.get(id)),
    throttle: values.get("PILOT_THR_BHV"),
    throttleDz: values.get("THR_DZ"),
  }
}

/**
 * The pulse width is left out because it changes with the frames, while these fields follow the
 * parameters. The caller has to add it to get a full row.
 */
export function listRows(
  values: ReceiverValues,
  release: ReferenceRelease | undefined,
  channelCount: number,
): readonly Omit<ReceiverChannelRow, "pwm">[] {
  const field = (id: string): Field => ({
    value: values.get(id),
    meta: release && RC_CHANNEL_REFERENCE[release][id],
  })
  const count = countChannelRows(channelCount, id => values.has(id), "MIN")
  return wholeNumbers(1, count).map(number => {
    // `Object.fromEntries` forgets which keys it was given. The cast below holds because the keys
    // come from CHANNEL_FIELDS itself, as in RC4_TRIM for channel 4.
    const fields = Object.fromEntries(CHANNEL_FIELDS.map(name => [name, field(`RC${number}_${name}`)]))
    return { number, fields: fields as ReceiverChannelRow["fields"] }
  })
}

/**
 * Turns the pulse widths into shares of the stick's travel, using the vehicle's own mapping and
 * calibration. An axis that can't be worked out rests at 0 and doesn't disturb the others.
 */
export function stickAttitude(values: ReceiverValues, channels: PwmList): ReceiverSnapshot["attitude"] {
  const deflection = (role: string) => {
    // If RCMAP_ROLL is 2, roll is read from channel 2 and the RC2_ fields. Without a mapping the
    // names below match no parameter, and the axis stays at 0.
    const channel = values.get(`RCMAP_${role}`)
    const pwm = validPwm(channels, channel)
    // Taken by position: CHANNEL_FIELDS must begin with reversed, low, trim and high in this
    // order, or limits and direction get mixed up.
    const [reversed, low, trim, high] = CHANNEL_FIELDS.map(field => values.get(`RC${channel}_${field}`))
    if (pwm === undefined || low === undefined || trim === undefined || high === undefined) return 0
    // Each side of the trim has its own scale. With 1100, 1500 and 1900, a pulse of 1700 gives 200
    // / 400 = 0.5 and 1200 gives -0.75, while 2000 is cut from 1.25 to 1. The lower bound of 1
    // prevents a division by zero where the trim sits at an end.
    const share = clamp((pwm - trim) / Math.max(1, pwm >= trim ? high - trim : trim - low), -1, 1)
    // A missing REVERSED counts as not reversed.
    return reversed === 1 ? -share : share
  }
  return [deflection("ROLL"), deflection("PITCH"), deflection("YAW")]
}

/**
 * Seconds are rounded up, so 2300 ms show as 3 and 0 appears only once the time is due. After that
 * it stays at 0 rather than turning negative.
 */
export const showWizard = (wizard: ReceiverWizard, nowMs: number): ShownWizard =>
  wizard.kind === "mapping"
    ? { ...wizard, prompt: RECEIVER_MAPPING_PROMPTS[wizard.step] ?? "", remaining: 0 }
    : { ...wizard, prompt: "", remaining: Math.max(0, Math.ceil((wizard.due - nowMs) / 1000)) }
