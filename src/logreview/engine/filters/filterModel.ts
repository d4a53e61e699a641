// Rebuilds a gyro's filter chain from a log: the low-pass and both groups of harmonic notches. The model refuses
// rather than guesses, since a chain with a part missing gives curves that look right and are not.
import type {
  FilterContext,
  FilterModelFacts,
  RefusedFilterModel,
  SensorIdentity,
} from "../../../contracts/spectrum"
import {
  butterworthLowpassSection,
  compositeCount,
  harmonicNotchSections,
  NOTCH_OPTIONS,
  type NotchConfig,
  type Section,
} from "./biquads"
import { type CentresAt, trackNotches } from "./notchTracking"

/**
 * Pairs a group's fixed settings with a function of time: `at` gives the centres in Hz before
 * harmonics are applied, or undefined where the log does not tell them.
 */
export type TrackedNotch = { readonly config: NotchConfig; readonly at: CentresAt }

/**
 * The low-pass sections hold for the whole log, while the notch sections depend on the time and
 * are built later by `chainsAt`.
 */
export type FilterChain = FilterModelFacts & {
  readonly available: true
  readonly notches: readonly TrackedNotch[]
  readonly low: readonly Section[]
  /**
   * Undefined if the log gives no single version. The model can still stand then, provided that
   * both notch groups are off.
   */
  readonly version: number | undefined
}

export type FilterModel = FilterChain | RefusedFilterModel

type Sensor = Pick<SensorIdentity, "instance" | "physicalInstance">
type Reason = string

type Build = {
  readonly context: FilterContext
  readonly sensor: Sensor
  readonly version: number | undefined
  /** Nothing for a parameter that is missing, or that changed during the log. */
  readonly read: (name: string) => number | undefined
}

const NOTCH_PREFIXES = ["INS_HNTCH_", "INS_HNTC2_"]
/**
 * The order matters: `readNotchGroup` takes the values apart by position, so a name added or moved
 * here must be added or moved there too.
 */
const NOTCH_SETTINGS = ["FREQ", "BW", "ATT", "HMNCS", "OPTS", "FM_RAT", "MODE", "REF"]
const KNOWN_VERSIONS = [1, 2, 3, 4]

/** `overrides` take the place of logged values. */
export function buildFilterModel(
  context: FilterContext,
  sensor: Sensor,
  rate: number,
  overrides: ReadonlyMap<string, number> = new Map(),
): FilterModel {
  // Both lists fill up while the groups are read, so a refusal also shows what had been found up
  // to that point.
  const sources: string[] = []
  const parameters: { name: string; value: number }[] = []
  const refuse = (reason: Reason): RefusedFilterModel => ({ ...refuseModel(reason), sources, parameters })
  const read = (name: string) => {
    // An override wins even over a value that changed during the log, and an override of 0 counts.
    // One that is not finite makes the parameter missing; the logged value does not step in.
    const value =
      overrides.get(name) ?? context.parameters.find(each => each.name === name && !each.changes)?.value
    if (value === undefined || !Number.isFinite(value)) return undefined
    parameters.push({ name, value })
    return value
  }

  const cutoff = read("INS_GYRO_FILTER")
  if (cutoff === undefined) return refuse("缺少稳定的 INS_GYRO_FILTER，无法建立完整滤波模型。")
  // At half the rate the tangent in the low-pass design runs off to infinity, and above it turns
  // negative. A cutoff of 0 is valid and adds no section.
  if (cutoff < 0 || cutoff >= rate / 2) return refuse("低通截止频率不在有效采样范围内。")
  if (usesThirdGroup(context)) return refuse("日志启用了第三组陷波，未生成不完整的滤波模型。")
  const version = filterVersion(context)
  const notches: TrackedNotch[] = []
  for (const [index, prefix] of NOTCH_PREFIXES.entries()) {
    // Three outcomes: a string is a reason to refuse the whole model, undefined is a group that is
    // off, and an object is a group to follow.
    const group = readNotchGroup({ context, sensor, version, read }, prefix, index)
    if (typeof group === "string") return refuse(group)
    if (!group) continue
    sources.push(group.source)
    notches.push(group)
  }
  const low = butterworthLowpassSection(cutoff, rate)
  return { available: true, warnings: [], sources, parameters, notches, low, version }
}

export function refuseModel(reason: Reason): RefusedFilterModel {
  return { available: false, warnings: [reason], sources: [], parameters: [] }
}

/**
 * The whole chain at times on the log's own clock; nothing for a time at which a notch's place is not known.
 * While the notches stand still, the times share one list, so that callers need evaluate it only once.
 */
export function chainsAt(
  model: FilterChain,
  rate: number,
  times: readonly number[],
): readonly (readonly Section[] | undefined)[] {
  // Remembers the latest list alone. Places that come back after a change get a new list, which
  // costs time but gives the same result.
  let latest: { readonly key: string; readonly sections: readonly Section[] } | undefined
  return times.map(time => {
    const centres = model.notches.map(({ at }) => at(time))
    // One group without a known place voids the whole chain at that time. An empty list of centres
    // is different: it is known, and yields no notches.
    if (centres.includes(undefined)) return undefined
    // Centres of 110 in one group and of 80 and 90 in the other give "110;80,90".
    const key = centres.join(";")
    if (latest?.key !== key) {
      const notches = model.notches.flatMap(({ config }, index) =>
        harmonicNotchSections(config, centres[index] ?? [], rate),
      )
      latest = { key, sections: [...model.low, ...notches] }
    }
    return latest.sections
  })
}

/** A switch that changed was on for a part of the log. */
function usesThirdGroup({ parameters }: FilterContext): boolean {
  // Looks at the change count as well, because a value of 0 does not show that the group was off
  // throughout.
  return parameters.some(
    ({ name, value, changes }) => name === "INS_HNTC3_ENABLE" && (value !== 0 || changes > 0),
  )
}

function filterVersion({ log }: FilterContext): number | undefined {
  const logged = log.messagesByType.get("VER")?.numbers.get("FV") ?? []
  // Repeats of one version collapse in the set: 2, 2 gives 2, whereas 2, 3 leaves the version
  // undefined.
  const [version, another] = new Set([...logged].filter(Number.isFinite))
  return another === undefined ? version : undefined
}

/** Nothing for a group that is off. */
function readNotchGroup(
  { context, sensor, version, read: readParameter }: Build,
  prefix: string,
  index: number,
): (TrackedNotch & { readonly source: string }) | Reason | undefined {
  const read = (suffix: string) => readParameter(prefix + suffix)
  const enable = read("ENABLE")
  if (enable === undefined) return `缺少稳定的 ${prefix}ENABLE，不能假定该组陷波关闭。`
  if (enable === 0) return undefined
  if (enable !== 1) return `${prefix}ENABLE 记录无效。`

  // All settings must be there before the harmonics are looked at, so an enabled group without
  // harmonics is still refused if one is missing.
  const settings = NOTCH_SETTINGS.map(read)
  if (settings.includes(undefined)) return `${prefix}配置缺失或在日志中发生变化，未生成不完整的滤波模型。`
  if (version === undefined || !KNOWN_VERSIONS.includes(version))
    return "日志未给出支持的 VER.FV 滤波算法版本，未猜测陷波实现。"
  // The zeros serve the type checker; missing settings have already led to a refusal above.
  const [
    freq = 0,
    bandwidth = 0,
    attenuation = 0,
    harmonics = 0,
    options = 0,
    minRatio = 0,
    mode = 0,
    reference = 0,
  ] = settings
  const config = { freq, bandwidth, attenuation, harmonics, options, minRatio, version }
  if (!isSupported(config) || !isWhole(mode, 5) || reference < 0)
    return `${prefix}参数超出模型支持的有效范围。`
  // `compositeCount` lets the lowest bit win, so options of 64 mean five notches and need version
  // 4, but 65 means a pair and passes here.
  if (compositeCount(options) === 5 && version < 4)
    return `${prefix}五重陷波需要 VER.FV ≥ 4；记录的算法版本不支持。`
  if (harmonics === 0) return undefined
  // Gyros count from 0 here, and the physical number goes before the logged one. Any gyro but the
  // first needs the bit for all IMUs.
  if ((sensor.physicalInstance ?? sensor.instance) !== 0 && !(options & NOTCH_OPTIONS.allImus))
    return "所选传感器不是陀螺仪 1，且未启用全部 IMU 陷波；无法确认该传感器的滤波链。"

  // The tracker gets the same `read`, so parameters that it asks for join the model's list as
  // well.
  const tracking = trackNotches(context, { index, config, mode, reference, read })
  return "reason" in tracking
    ? prefix + tracking.reason
    : { config, at: tracking.at, source: prefix + tracking.source }
}

function isSupported({ freq, bandwidth, attenuation, minRatio, harmonics, options }: NotchConfig): boolean {
  // `harmonicNotchSections` divides by the frequency, and fades notches over a span that needs a
  // minimum above 0.
  const shapeFits = freq > 0 && bandwidth > 0 && attenuation >= 0 && minRatio > 0 && minRatio <= 1
  // 65535 sets 16 bits, one for each of `MOST_HARMONICS`; 127 is the sum of all bits in
  // `NOTCH_OPTIONS`.
  return shapeFits && isWhole(harmonics, 65535) && isWhole(options, 127)
}

function isWhole(value: number, largest: number): boolean {
  return Number.isInteger(value) && value >= 0 && value <= largest
}
