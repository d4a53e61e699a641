// Finds the motors in the spectrum of a gyro before its filters, and proposes a notch and a low-pass against them.
// A peak counts as the motors' only when a multiple of it stands out as well, and when it lasts.
import { rounded } from "../../../basics/numbers"
import type {
  FilterContext,
  FilterRecommendation,
  HarmonicEvidence,
  IdentifiedNoise,
  NoiseAnalysis,
  NoiseContext,
  NotchCapacity,
  NotchComposite,
  SpectralPeak,
  SpectrumResult,
} from "../../../contracts/spectrum"
import { NOTCH_OPTIONS } from "./biquads"
import { computeNotchCapacity } from "./notchCapacity"
import { type FirstStage, predictFirstStage, predictPostFilter } from "./predictPostFilter"
import { findSpectralPeaks, lowerMedian, robustAmplitude, summedDensity } from "./spectralPeaks"

/**
 * These go into the result whether or not motors are found, so a refusal still carries its
 * spectrum and peaks.
 */
type Findings = Pick<NoiseAnalysis, "peaks" | "frequency" | "amplitude">

/** The motors' peak, and the filters that suit it. */
type MotorNoise = {
  /**
   * `fundamental` keeps the measured frequency, while `stage` holds values rounded to 5 Hz.
   * Harmonics are worked out from the measured one, so that the rounding isn't multiplied.
   */
  readonly fundamental: SpectralPeak
  readonly coverage: number
  readonly measuredWidth: number
  readonly stage: FirstStage
}

const NO_CONTEXT: NoiseContext = { parameters: new Map(), firmware: [] }
const FEWEST_WINDOWS = 8
const USUAL_ATTENUATION_DB = 40
/** Fitted to ten logs whose bandwidth was chosen by hand. */
const BANDWIDTH_PER_CENTRE = 0.2155787575889771
/**
 * The two shares add up: a peak at 100 Hz with a measured width of 10 Hz gives 21.6 + 6.3 = 27.9
 * Hz, rounded to 30.
 */
const BANDWIDTH_PER_WIDTH = 0.6295118699617589
/** Filters work up to this share of the sample rate. */
const USABLE_RATE = 0.48
/**
 * A single notch is the absence of any composite bit, hence 0.
 */
const COMPOSITE_OPTIONS = { 1: 0, 2: NOTCH_OPTIONS.double, 3: NOTCH_OPTIONS.triple } as const
/**
 * All the bits that set the number of notches, so that an old choice can be cleared before a new
 * one is set.
 */
const COMPOSITE_BITS = NOTCH_OPTIONS.double | NOTCH_OPTIONS.triple | NOTCH_OPTIONS.quintuple

/**
 * Peaks are sought first, then the motors among them, then the filters. Without `filterContext`
 * the prediction still runs, but the result leaves that context out.
 */
export function analyzeNoise(
  spectrum: SpectrumResult,
  context: NoiseContext = NO_CONTEXT,
  filterContext?: FilterContext,
): NoiseAnalysis {
  const { frequency, resolution } = spectrum
  const amplitude = robustAmplitude(spectrum)
  const findings = { peaks: findSpectralPeaks(frequency, amplitude, resolution), frequency, amplitude }
  const motors = findMotorNoise(spectrum, findings.peaks, context)
  // A string is the reason for refusing. Nothing is recommended then.
  if (typeof motors === "string")
    return { usable: false, reason: motors, warnings: [], ...findings, recommendations: [] }
  return recommendFilters(spectrum, findings, motors, context, filterContext)
}

/** Or the reason why there is none. */
function findMotorNoise(
  spectrum: SpectrumResult,
  peaks: readonly SpectralPeak[],
  { parameters }: NoiseContext,
): MotorNoise | string {
  const { sensor, resolution, rate } = spectrum
  // Filters have already reshaped a later stage, so its peaks would say little about the noise
  // that the filters receive.
  if (sensor.sensor !== "gyro" || sensor.stage !== "pre")
    return "噪声识别需要明确标记为滤波前的陀螺仪采样；滤波后或阶段未知的数据不用于反推输入噪声。"
  // Both counts must suffice: `windows` for the averaged spectrum, and the frames of the
  // spectrogram for the share taken in `measureCoverage`.
  if (Math.min(spectrum.windows, spectrum.spectrogram.length) < FEWEST_WINDOWS)
    return "有效时间窗口不足 8 个，请扩大时间区间。"
  // The first match in the list's order is taken. It must not sit on the flank of a larger peak,
  // must stand out by ratio and by prominence, and needs a peak near its double, triple or
  // quadruple.
  const fundamental = peaks.find(
    peak =>
      !peaks.some(other => dominates(other, peak)) &&
      peak.ratio >= 2 &&
      peak.prominence >= 0.1 &&
      [2, 3, 4].some(multiple => findHarmonic(peaks, peak, multiple, resolution)),
  )
  if (!fundamental) return "未找到 10 Hz 以上、同时具有整数倍谐波佐证的明显基础峰。孤立峰不认定为电机噪声。"
  const hertz = fundamental.frequency
  // A peak at 100 Hz needs a resolution of 20 Hz or finer.
  if (resolution > hertz / 5) return "当前频率分辨率不足以分离基础峰；请增加 FFT 窗长。"
  const coverage = measureCoverage(spectrum, hertz)
  if (coverage < 0.2) return "基础峰只出现在少量瞬态窗口，暂不能确认为持续电机噪声。"

  // The window itself makes every peak two bins wider.
  const measuredWidth = Math.max(resolution, fundamental.width - 2 * resolution)
  const bandwidth = toFiveHertz(BANDWIDTH_PER_CENTRE * hertz + BANDWIDTH_PER_WIDTH * measuredWidth)
  // Half the fundamental, so the low-pass already weakens the motors before the notch: 100 Hz
  // gives 50.
  const lowpass = toFiveHertz(hertz / 2)
  const attenuation = parameters.get("INS_HNTCH_ATT") ?? USUAL_ATTENUATION_DB
  // Written as a negated whole so that NaN in any of the values is refused too; separate checks
  // for "too large" would let it through.
  if (!(bandwidth < 2 * hertz && lowpass < USABLE_RATE * rate && attenuation >= 5 && attenuation <= 50))
    return "日志滤波参数或频率超出可模拟范围。"
  const stage = { lowpass, centre: toFiveHertz(hertz), bandwidth, attenuation }
  return { fundamental, coverage, measuredWidth, stage }
}

/** The other is a bump on this peak's flank. */
function dominates(peak: SpectralPeak, { frequency, amplitude }: SpectralPeak): boolean {
  // Nearness is measured against the smaller peak's frequency: for a bump at 100 Hz, a larger peak
  // must lie between 85 and 115 Hz.
  const near = Math.abs(peak.frequency - frequency) <= 0.15 * frequency
  // The comparison is strict, so a peak never rules itself out when the list is checked against
  // itself.
  return near && peak.start <= frequency && frequency <= peak.end && peak.amplitude > amplitude
}

function findHarmonic(
  peaks: readonly SpectralPeak[],
  base: SpectralPeak,
  multiple: number,
  resolution: number,
): SpectralPeak | undefined {
  // For a base of 100 Hz, a resolution of 2 Hz and the multiple 2, peaks from 170 to 230 Hz
  // qualify and the nearest to 200 wins. At a coarse resolution of 50 Hz the tolerance would reach
  // down to the base itself; the limit of 1.5 times the base keeps a peak from confirming itself.
  const wanted = multiple * base.frequency
  const distance = ({ frequency }: SpectralPeak) => Math.abs(frequency - wanted)
  return peaks
    .filter(
      peak =>
        peak.frequency > 1.5 * base.frequency && distance(peak) <= Math.max(2 * resolution, 0.15 * wanted),
    )
    .sort((one, other) => distance(one) - distance(other))[0]
}

/** The share of the frames in which the peak stands out of the frequencies below it. */
function measureCoverage({ spectrogram, frequency }: SpectrumResult, hertz: number): number {
  const standsOut = spectrogram.map(summedDensity).filter(density => {
    const band = (inside: (share: number) => boolean) =>
      density.filter((_, bin) => inside((frequency[bin] as number) / hertz))
    // For a peak at 100 Hz this is the highest value from 80 to 120 Hz. The leading 0 stands in
    // when no bin falls there, where the maximum of nothing would be minus infinity.
    const peak = Math.max(0, ...band(share => Math.abs(share - 1) <= 0.2))
    // The comparison band, 50 to 75 Hz in that example, stops short of the peak's own band. A
    // median keeps one stray bin from raising the bar.
    return peak > 4 * lowerMedian(band(share => share > 0.5 && share < 0.75))
  })
  // `findMotorNoise` has made sure of at least 8 frames, so this doesn't divide by zero.
  return standsOut.length / spectrogram.length
}

function recommendFilters(
  spectrum: SpectrumResult,
  findings: Findings,
  motors: MotorNoise,
  context: NoiseContext,
  filterContext: FilterContext | undefined,
): IdentifiedNoise {
  const { fundamental, stage } = motors
  // The spectrum after the low-pass and the first notch alone. The harmonics are judged by what is
  // left in it, so it has to come before them.
  const estimatedFirst = predictFirstStage(spectrum, findings.amplitude, stage)
  const evidence = ([2, 3] as const).map(harmonic =>
    weighHarmonic(harmonic, spectrum, findings, motors, estimatedFirst),
  )
  // The fundamental always gets its notch; the others are added in ascending order.
  const harmonics = [1, ...evidence.filter(({ enabled }) => enabled).map(({ harmonic }) => harmonic)]
  // More harmonics take more notches, so the capacity can't be computed before they are chosen.
  const capacity = computeNotchCapacity(context, harmonics.length)
  // When nothing fits, a single notch is shown, but `capacity.selected` stays undefined and keeps
  // the options out of the recommendations.
  const composite = capacity.selected ?? 1
  // Unrelated options of the log are kept. The composite bits are cleared first, because OR-ing a
  // double onto a logged triple would leave both set.
  const kept = (context.parameters.get("INS_HNTCH_OPTS") ?? 0) & ~COMPOSITE_BITS
  const options = kept | NOTCH_OPTIONS.multiSource | NOTCH_OPTIONS.loopRate | COMPOSITE_OPTIONS[composite]
  const recommendations = listRecommendations(stage, harmonics, options, capacity.selected)
  // The prediction runs with the recommended values, under the same ids as the parameters, so it
  // must follow the list.
  const prediction = predictPostFilter(spectrum, filterContext, valuesById(recommendations))
  const extrapolated = fundamental.frequency < 40 || fundamental.frequency > 230
  // With a bandwidth of 30 Hz and a resolution of 2 Hz this is the larger of 4 and 10.5, and 15
  // when extrapolated. A coarse resolution sets the lower bound.
  const uncertainty = Math.max(2 * spectrum.resolution, stage.bandwidth * (extrapolated ? 0.5 : 0.35))
  return {
    usable: true,
    reason: "已识别电机基础峰",
    warnings: listWarnings(context, capacity, extrapolated, prediction.warnings),
    ...findings,
    fundamental: { ...fundamental, frequency: rounded(fundamental.frequency, 2) },
    measuredWidth: rounded(motors.measuredWidth, 2),
    bandwidth: stage.bandwidth,
    bandwidthUncertainty: rounded(uncertainty, 2),
    lowpass: stage.lowpass,
    attenuation: stage.attenuation,
    coverage: motors.coverage,
    harmonics,
    evidence,
    capacity,
    composite,
    options,
    estimatedFirst,
    estimatedPost: prediction.estimated,
    prediction,
    ...(filterContext && { filterContext }),
    recommendations,
    exportable: capacity.selected !== undefined && context.parameters.has("INS_HNTCH_ATT"),
  }
}

function valuesById(recommendations: readonly FilterRecommendation[]): ReadonlyMap<string, number> {
  return new Map(recommendations.map(({ id, value }) => [id, value]))
}

/** A harmonic gets a notch of its own only when enough of it passes the low-pass and the first notch. */
function weighHarmonic(
  harmonic: 2 | 3,
  { resolution, rate }: SpectrumResult,
  { peaks, frequency, amplitude }: Findings,
  { fundamental, stage }: MotorNoise,
  filtered: Float64Array,
): HarmonicEvidence {
  const centre = harmonic * fundamental.frequency
  const energy = (amplitudes: Float64Array, inside: (hertz: number) => boolean) =>
    amplitudes.reduce((sum, value, bin) => (inside(frequency[bin] as number) ? sum + value * value : sum), 0)
  // The band widens with the harmonic: with a bandwidth of 30 Hz the second is summed within 30 Hz
  // of its centre, the third within 45. At least two bins on either side count.
  const near = (hertz: number) =>
    Math.abs(hertz - centre) < Math.max(2 * resolution, (stage.bandwidth * harmonic) / 2)
  const [before, after] = [energy(amplitude, near), energy(filtered, near)]
  const whole = energy(amplitude, hertz => hertz >= fundamental.start && hertz <= fundamental.end)
  // What remains of the harmonic is compared with the unfiltered energy of the fundamental, not
  // with its own. A harmonic that was weak to begin with therefore earns no notch, however little
  // it is attenuated.
  const residualRatio = whole ? after / whole : 0
  const match = findHarmonic(peaks, fundamental, harmonic, resolution)
  // This compares the harmonic with itself before and after. The lower bound of 1e-20 keeps the
  // logarithm finite and ends the scale at -200 dB.
  const verdict = (enabled: boolean, reason: string) => ({
    harmonic,
    ...(match && { peak: match.frequency }),
    enabled,
    residualRatio,
    attenuationDb: before ? 10 * Math.log10(Math.max(after / before, 1e-20)) : 0,
    reason,
  })
  // The order settles which reason is given: out of range goes before a missing peak, and both go
  // before the energy. At a rate of 1000 Hz the range ends at 480.
  if (centre >= USABLE_RATE * rate) return verdict(false, "超出有效奈奎斯特范围")
  if (!match) return verdict(false, "没有明显匹配峰")
  return residualRatio > 0.01
    ? verdict(true, "预计低通及基础陷波后仍有显著谐波能量")
    : verdict(false, "预计剩余能量已低于基础峰能量的 1%")
}

function listRecommendations(
  { centre, bandwidth, lowpass }: FirstStage,
  harmonics: readonly number[],
  options: number,
  composite: NotchComposite | undefined,
): readonly FilterRecommendation[] {
  // Harmonic 1 is bit 0, so harmonics 1 and 3 give 1 + 4 = 5.
  const mask = harmonics.reduce((bits, harmonic) => bits | (1 << (harmonic - 1)), 0)
  const rows: [id: string, value: number, reason: string][] = [
    [
      "INS_HNTCH_FREQ",
      centre,
      "最低明显峰，经整数倍谐波确认；动态模式下此参数是跟踪下限，需结合最低转速核对。",
    ],
    ["INS_HNTCH_BW", bandwidth, "根据实测峰边界与十份参考日志标注校正，取整至 5 Hz；不是精确测量值。"],
    ["INS_GYRO_FILTER", lowpass, "基础频率一半作为保守起点，取整至 5 Hz；需复核操控带宽和相位延迟。"],
    ["INS_HNTCH_HMNCS", mask, "根据基础陷波和低通的预计剩余二、三次谐波能量选择。"],
  ]
  // Without a composite that fits, this row is left out and the others stay.
  if (composite)
    rows.push([
      "INS_HNTCH_OPTS",
      options,
      `Multi-Source、Update at loop rate；${composite} 重陷波，保留其他选项。`,
    ])
  return rows.map(([id, value, reason]) => ({ id, value, reason }))
}

function listWarnings(
  { parameters }: NoiseContext,
  { known, selected }: NotchCapacity,
  extrapolated: boolean,
  ofPrediction: readonly string[],
): readonly string[] {
  // Conditions that don't hold leave `false` in the list, which the filter at the end removes. The
  // first two exclude each other, as one needs a known capacity and the other an unknown one.
  return [
    known && !selected && "单重陷波也会超过编译上限，不能导出配置；需减少源、谐波或全 IMU 过滤。",
    !known &&
      "缺少可确认的 MCU、源数量、启用 IMU 或第二组陷波状态；显示数量待确认，不自动推荐 double/triple。",
    selected === 2 && "余量只允许 double notch；其中心衰减可能弱于 single/triple，导出前请核对预计曲线。",
    !parameters.has("INS_HNTCH_ATT") && "日志未提供稳定的衰减参数；预计曲线暂按 40 dB 展示，禁止导出配置。",
    parameters.get("INS_HNTCH_ENABLE") === 0 &&
      "日志中的谐波陷波未启用；建议文件不改变 ENABLE，启用前需另行确认转速来源。",
    extrapolated && "基础峰超出本批参考样本覆盖的约 47–210 Hz 范围，BW 属于外推建议，请优先检查实测峰边界。",
    "固定建议启用 Multi-Source 与 Update at loop rate；后者需要高频转速来源支持。静态/油门模式不会因此获得逐电机转速。",
    ...ofPrediction,
    "预计滤波后使用完整数字低通、两组谐波陷波及日志动态跟踪，逐窗滤波后取稳健频谱；不包含闭环或执行器，不是实测结果。基础陷波曲线仅作静态对照。",
    "MCU 数量上限采用官方 4.6.3/4.7.1 编译定义；余量不代表 CPU 性能保证，定制固件可能覆盖此值。",
  ].filter(warning => warning !== false)
}

function toFiveHertz(hertz: number): number {
  // 102 becomes 100 and 103 becomes 105. Anything that would round to 0 becomes 5, so a filter
  // never gets a frequency or a width of zero.
  return Math.max(5, Math.round(hertz / 5) * 5)
}
