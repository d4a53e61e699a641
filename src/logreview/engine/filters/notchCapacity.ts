// How many notch filters a setting needs, and how many the board's processor is built to run.
import chipNames from "../../../../data/boards/mcus.json"
import { countBits } from "../../../basics/bits"
import { wholeNumbers } from "../../../basics/numbers"
import { withoutUndefined } from "../../../basics/records"
import type { NoiseContext, NotchCapacity, NotchComposite, ProcessorClass } from "../../../contracts/spectrum"
import { compositeCount, NOTCH_OPTIONS } from "./biquads"
import { TRACKING_MODES } from "./notchTracking"

/** From a build target's name in lower case to its processor. */
const FirmwareTargetMcuTable: ReadonlyMap<string, string> = new Map(Object.entries(chipNames))

export const PROCESSOR_CLASSES: readonly ProcessorClass[] = ["H7", "F7", "F4"]
/**
 * The limit covers both groups together, since the counts compared with it include the second
 * group's notches.
 */
const MOST_NOTCHES: Readonly<Record<ProcessorClass, number>> = { H7: 54, F7: 27, F4: 24 }
/**
 * Must ascend, because the last one that fits is taken as the largest. Five side by side is not
 * among the choices.
 */
const COMPOSITES: readonly NotchComposite[] = [1, 2, 3]
/**
 * Values of a servo's function that count as a motor output.
 */
const MOTOR_FUNCTIONS = [...wholeNumbers(33, 40), ...wholeNumbers(82, 85)]
const ONBOARD_FFT_PEAKS = 3

/**
 * An id above 0 marks a gyro as present, and its partner tells whether it is in use. From the
 * fourth on, the names follow another pattern.
 */
const GYROS: readonly (readonly [id: string, use: string])[] = [
  ["INS_GYR_ID", "INS_USE"],
  ["INS_GYR2_ID", "INS_USE2"],
  ["INS_GYR3_ID", "INS_USE3"],
  ...wholeNumbers(4, 9).map(imu => [`INS${imu}_GYR_ID`, `INS${imu}_USE`] as const),
]

/** The first group is counted with one notch for each source, as it is recommended. */
export function computeNotchCapacity(context: NoiseContext, harmonics: number): NotchCapacity {
  checkChoices(context)
  const { parameters } = context
  const identity = identifyProcessor(context)
  const limit = identity.mcu ? MOST_NOTCHES[identity.mcu] : undefined
  // Missing options count as 0 here so that counts can still be shown, but `described` below then
  // keeps the result from being called known.
  const options = parameters.get("INS_HNTCH_OPTS") ?? 0
  const sources = countSources(context, "INS_HNTCH_", options | NOTCH_OPTIONS.multiSource)
  const imus = countImus(context, options)
  const other = countOtherNotches(context)
  // Four sources on one IMU with two harmonics and triple notches give 4 × 1 × 2 × 3 = 24, plus
  // the second group. One unknown factor makes the count unknown, not 0.
  const countOf = (composite: number) =>
    sources && imus && other !== undefined ? sources * imus * harmonics * composite + other : undefined
  const counts = COMPOSITES.map(composite => withoutUndefined({ composite, count: countOf(composite) }))
  const described = parameters.has("INS_HNTCH_OPTS") && parameters.has("INS_HNTCH_MODE")
  const known = limit !== undefined && countOf(1) !== undefined && described
  // With a limit of 27, and 4 notches in the second group, a quadcopter's counts are 12, 20 and
  // 28, so pairs are selected. If not even single notches fit, nothing is selected and `remaining`
  // is left out, though `known` stays true.
  const fitting = known ? counts.findLast(({ count = 0 }) => count <= limit) : undefined
  const remaining = known && fitting?.count !== undefined ? limit - fitting.count : undefined
  const selected = fitting?.composite
  return withoutUndefined({ ...identity, limit, sources, imus, other, counts, selected, known, remaining })
}

function checkChoices({ sources, mcu }: NoiseContext): void {
  // Leaving the number out is allowed; the sources are then counted from the parameters.
  if (sources !== undefined && !(Number.isInteger(sources) && sources >= 1 && sources <= 12))
    throw new Error("噪声源数量必须为 1–12 的整数。")
  if (mcu !== undefined && !PROCESSOR_CLASSES.includes(mcu)) throw new Error("不支持的 MCU 类别。")
}

function identifyProcessor({
  firmware,
  mcu,
}: NoiseContext): Pick<NotchCapacity, "board" | "mcu" | "identitySource"> {
  const words = firmware.flatMap(text => text.split(/\s+/))
  // The first word that names a known target wins, whatever its case, and is reported as the log
  // spelled it.
  const board = words.find(word => FirmwareTargetMcuTable.has(word.toLowerCase())) ?? null
  // The user's choice overrides the table, but a board that was recognised is still reported.
  if (mcu) return { board, mcu, identitySource: "用户确认" }
  const chip = FirmwareTargetMcuTable.get(board?.toLowerCase() ?? "")
  // A known board can still have no class: a chip outside the three families gives null, and with
  // it no limit.
  return {
    board,
    mcu: PROCESSOR_CLASSES.find(each => chip?.startsWith(`STM32${each}`)) ?? null,
    identitySource: board ? "官方 hwdef" : "未知",
  }
}

function countSources(
  { parameters, sources }: NoiseContext,
  prefix: string,
  options: number,
): number | undefined {
  if (!(options & NOTCH_OPTIONS.multiSource)) return 1
  // Onboard FFT peaks take precedence over a number of sources given by the user.
  if (parameters.get(`${prefix}MODE`) === TRACKING_MODES.fft) return ONBOARD_FFT_PEAKS
  const motors = [...parameters]
    .filter(([name, value]) => MOTOR_FUNCTIONS.includes(value) && /^SERVO\d+_FUNCTION$/.test(name))
    .map(([, value]) => value)
  // The set counts a motor once even if two outputs drive it. No motors at all means unknown
  // rather than 0, which would make every setting seem to fit.
  return sources ?? (new Set(motors).size || undefined)
}

function countImus({ parameters }: NoiseContext, options: number): number | undefined {
  if (!(options & NOTCH_OPTIONS.allImus)) return 1
  // A gyro without an id counts as absent, but one that is present without a logged switch makes
  // the whole count unknown.
  const switches = GYROS.filter(([id]) => (parameters.get(id) ?? 0) > 0).map(([, use]) => parameters.get(use))
  if (switches.includes(undefined)) return undefined
  return switches.filter(use => use !== 0).length || undefined
}

/** The firmware keeps room for the second group while its onboard FFT is on, too. A third group is not counted. */
function countOtherNotches(context: NoiseContext): number | undefined {
  const { parameters } = context
  const enable = parameters.get("INS_HNTC2_ENABLE")
  // A missing switch is not taken as off, for that could promise room that the second group
  // already uses.
  if (enable === undefined || parameters.get("INS_HNTC3_ENABLE") === 1) return undefined
  if (enable !== 1 && parameters.get("FFT_ENABLE") !== 1) return 0
  const [options, harmonics] = [parameters.get("INS_HNTC2_OPTS"), parameters.get("INS_HNTC2_HMNCS")]
  if (options === undefined || harmonics === undefined) return undefined
  const [sources, imus] = [countSources(context, "INS_HNTC2_", options), countImus(context, options)]
  // The harmonics are a mask, so its set bits are counted: 5 stands for two harmonics. An empty
  // mask rightly gives 0, which the caller tells apart from undefined.
  return sources && imus ? sources * imus * countBits(harmonics) * compositeCount(options) : undefined
}
