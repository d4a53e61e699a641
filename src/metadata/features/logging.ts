// The parameters that decide what the vehicle logs.
import { deepFreeze } from "../../basics/snapshotStore"
import type { LoggingReference } from "../../contracts/reference"
import {
  documentedMask,
  isBitSet,
  isFloat32,
  isListed,
  isOutOfRange,
  keepsUndocumentedBits,
  type Refusal,
  readFeature,
  releaseLine,
  stepProblem,
  valuesOrBits,
} from "./featureTable"

/** What the logging screen edits outside expert mode, in its order. */
export const LOGGING_PARAMETER_IDS: readonly string[] = [
  "LOG_BACKEND_TYPE",
  "LOG_DISARMED",
  "INS_LOG_BAT_MASK",
  "INS_LOG_BAT_OPT",
  "LOG_BITMASK",
  "LOG_FILE_DSRMROT",
  "LOG_FILE_MB_FREE",
  "INS_LOG_BAT_CNT",
]

/**
 * Everything that can be looked up and checked here: the screen's own list and further logging
 * parameters. An id outside this set is refused for lack of a reference, not passed on with
 * NO_VERDICT as the motor check does.
 */
const LOGGING_IDS = new Set([
  ...LOGGING_PARAMETER_IDS,
  "ADSB_LOG",
  "AIS_LOGGING",
  "CAN_LOGLEVEL",
  "EAHRS_LOG_RATE",
  "EK3_LOG_LEVEL",
  "GPS_SBP_LOGMASK",
  "INS_LOG_BAT_LGCT",
  "INS_LOG_BAT_LGIN",
  "INS_RAW_LOG_OPT",
  "LOG_BLK_RATEMAX",
  "LOG_DARM_RATEMAX",
  "LOG_FILE_BUFSIZE",
  "LOG_FILE_RATEMAX",
  "LOG_FILE_TIMEOUT",
  "LOG_MAV_BUFSIZE",
  "LOG_MAV_RATEMAX",
  "LOG_MAX_FILES",
  "LOG_REPLAY",
  "PRX_LOG_RAW",
  "SIM_GPS_LOG_NUM",
  "TEMP_LOG",
])

/** The LOG_BITMASK that a noise analysis needs. It may clear bits that nobody documents. */
const NOISE_ANALYSIS_BITMASK = 2242261

/** What makes a multicopter log all that a noise analysis needs, in the order in which it is written. */
export const FFT_LOGGING_PARAMETERS = deepFreeze([
  { id: "LOG_BITMASK", value: NOISE_ANALYSIS_BITMASK, description: "启用推荐的日志记录项目" },
  { id: "LOG_FILE_RATEMAX", value: 0, description: "不限制文件日志记录频率" },
  { id: "INS_LOG_BAT_MASK", value: 1, description: "采集 IMU1 的批量数据；重启后生效" },
  { id: "INS_LOG_BAT_OPT", value: 5, description: "以传感器速率记录滤波前、后的采样" },
  { id: "INS_LOG_BAT_CNT", value: 2048, description: "每批采样 2048 个；重启后生效" },
] as const)

export function lookupLoggingReference(
  id: string,
  version: string | undefined,
): LoggingReference | undefined {
  const facts = LOGGING_IDS.has(id) ? readFeature(id, releaseLine(version)) : undefined
  if (!facts) return undefined
  const { reference, title, row } = facts
  // The second spread must come after the first: its options replace the listed values with the
  // bits when the parameter is a bitmask. In the other order documentedMask would be built from
  // the wrong list.
  return { ...reference, ...valuesOrBits(facts), title, row }
}

export function validateLoggingValue(
  id: string,
  value: number,
  version: string | undefined,
  currentValue?: number,
  allowOutOfRange = false,
): Refusal {
  const reference = lookupLoggingReference(id, version)
  const refuse = (reason: string) => `${id}：${reason}`
  if (!reference) return refuse("当前版本没有参数表依据。")
  if (!isFloat32(value)) return refuse("请输入有效有限数值。")
  if (isOutOfRange(value, reference, allowOutOfRange)) return refuse("超出参数表范围。")
  // Comes before the bitmask branch, so a documented step binds bitmasks too.
  const offStep = stepProblem(value, reference.step)
  if (offStep) return refuse(offStep)
  // This branch returns in either case. Its options hold bit positions, not values, so the list
  // check at the end would be wrong for it.
  if (reference.bitmask) {
    // Must come before any BigInt conversion, which throws a RangeError for a fraction such as
    // 2.5.
    if (!isBitSet(value)) return refuse("位掩码必须为非负整数。")
    const isDocumented = (BigInt(value) & ~documentedMask(reference.options)) === 0n
    // The exception lets this one value clear undocumented bits, but not set any: on a release
    // that does not document all of its bits it falls back to the ordinary rule.
    const isForAnalysis = id === "LOG_BITMASK" && value === NOISE_ANALYSIS_BITMASK && isDocumented
    return isForAnalysis || keepsUndocumentedBits(value, currentValue, reference.options)
      ? undefined
      : refuse("不能更改参数表未定义的位。")
  }
  // An empty list means a free number, for which the range and step checks above were enough.
  const isKnown = reference.options.length === 0 || isListed(value, reference.options)
  return isKnown ? undefined : refuse("不在参数表枚举中。")
}
