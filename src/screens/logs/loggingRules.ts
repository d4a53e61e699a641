// When the vehicle's logging settings may be changed, which of them are offered, and to what.
import type { LoggingReference } from "../../contracts/reference"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import {
  type Guard,
  guardText,
  hasReferenceRelease,
  isCopter,
  isDisarmed,
  isIdle,
  isTableComplete,
  isVehicleThere,
} from "../../editing/guards"
import { oncePerTable, parametersById, parameterValue, referenceRelease } from "../../editing/vehicleFacts"
import {
  FFT_LOGGING_PARAMETERS,
  LOGGING_PARAMETER_IDS,
  lookupLoggingReference,
  validateLoggingValue,
} from "../../metadata/features/logging"

export type LoggingField = {
  readonly id: string
  readonly value: number
  readonly meta: LoggingReference | undefined
  /** The reference describes its bits for multicopters alone, and this vehicle is none. */
  readonly copterOnly: boolean
  readonly editable: boolean
}

export const LOG_GUARD: Guard = [
  [isVehicleThere, "请先连接飞控。"],
  [isDisarmed, "请先解除飞控解锁状态。"],
  [isIdle, "请先结束当前校准或电机任务。"],
]

const TABLE_INCOMPLETE = "请等待参数读取完成。"

const FFT_GUARD: Guard = [
  [isTableComplete, TABLE_INCOMPLETE],
  [isCopter, "此推荐设置仅适用于多旋翼。"],
  [hasReferenceRelease, "无法识别飞控固件版本。"],
]

/** Of INS_LOG_BAT_OPT: "after the filters" and "before and after them". The sampler can do only one. */
const SAMPLING_STAGE_BITS = 0b110n

export const loggingFields = oncePerTable(
  (vehicle, expert: boolean, canWrite: boolean): readonly LoggingField[] => {
    const rank = (id: string) => (LOGGING_PARAMETER_IDS.includes(id) ? LOGGING_PARAMETER_IDS.indexOf(id) : 99)
    return [...parametersById(vehicle).values()]
      .filter(({ id }) => (expert ? id.includes("LOG") : LOGGING_PARAMETER_IDS.includes(id)))
      .sort((a, b) => rank(a.id) - rank(b.id) || a.id.localeCompare(b.id))
      .map(({ id, value }) => {
        const meta = lookupLoggingReference(id, referenceRelease(vehicle))
        const copterOnly = id === "LOG_BITMASK" && !(vehicle && isCopter(vehicle))
        return { id, value, meta, copterOnly, editable: canWrite && meta !== undefined && !copterOnly }
      })
  },
)

/** Empty when the value may be written. */
export function settingRefusal(
  vehicle: RuntimeSnapshot,
  { id, value }: { readonly id: string; readonly value: number },
  expert: boolean,
  allowOutOfRange: boolean,
): string {
  const release = referenceRelease(vehicle)
  const live = parameterValue(vehicle, id)
  if (!isTableComplete(vehicle)) return TABLE_INCOMPLETE
  if (!release || live === undefined) return "飞控或参考表未提供该参数。"
  if (!expert && !LOGGING_PARAMETER_IDS.includes(id)) return "此参数仅在专家模式修改。"
  if (id === "LOG_BITMASK" && !isCopter(vehicle)) return "当前参数表仅定义多旋翼的日志位选项。"
  const invalid = validateLoggingValue(id, value, release, live, allowOutOfRange)
  if (invalid) return invalid
  const hasBothStages =
    id === "INS_LOG_BAT_OPT" && (wholeBits(value) & SAMPLING_STAGE_BITS) === SAMPLING_STAGE_BITS
  return hasBothStages ? "记录滤波后的数据与记录滤波前后的数据只能选择一项。" : ""
}

/** Empty when the vehicle would take all recommended settings. */
export function fftSettingsRefusal(vehicle: RuntimeSnapshot | undefined): string {
  const refusals = FFT_LOGGING_PARAMETERS.map(({ id, value }) => {
    const live = parameterValue(vehicle, id)
    if (live === undefined) return `飞控缺少参数 ${id}，未写入推荐设置。`
    return validateLoggingValue(id, value, referenceRelease(vehicle), live)
  })
  return guardText(FFT_GUARD, vehicle) || (refusals.find(Boolean) ?? "")
}

export const isBitOn = (value: number, bit: number): boolean =>
  ((wholeBits(value) >> BigInt(bit)) & 1n) === 1n

export function withBitFlipped(id: string, value: number, bit: number): number {
  const flag = 1n << BigInt(bit)
  const choosesStage = id === "INS_LOG_BAT_OPT" && (flag & SAMPLING_STAGE_BITS) !== 0n && !isBitOn(value, bit)
  return Number((choosesStage ? wholeBits(value) & ~SAMPLING_STAGE_BITS : wholeBits(value)) ^ flag)
}

const wholeBits = (value: number): bigint => (Number.isFinite(value) ? BigInt(Math.trunc(value)) : 0n)
