// The digital filters that a gyro's samples pass on board, as sections of second order, and what a chain of
// them does to each frequency.
import { toDegrees } from "../../../basics/numbers"

/** H(z) = (b0 + b1/z + b2/z²) / (a0 + a1/z + a2/z²) */
export type Section = readonly [b0: number, b1: number, b2: number, a0: number, a1: number, a2: number]

/** One group of harmonic notches, as its parameters describe it. */
export type NotchConfig = {
  /** In Hz, like the bandwidth. */
  readonly freq: number
  readonly bandwidth: number
  /** In dB. */
  readonly attenuation: number
  /** A mask: its lowest bit is the fundamental. */
  readonly harmonics: number
  readonly options: number
  readonly minRatio: number
  /** Of the firmware's filter code. */
  readonly version: number
}

/** The bits of a notch group's OPTS. */
export const NOTCH_OPTIONS = {
  double: 1,
  multiSource: 2,
  loopRate: 4,
  allImus: 8,
  triple: 16,
  scaledMinimum: 32,
  quintuple: 64,
} as const

export const MOST_HARMONICS = 16

/** How many notches stand side by side for each harmonic. Of several bits, the lowest counts. */
export function compositeCount(options: number): 1 | 2 | 3 | 5 {
  if (options & NOTCH_OPTIONS.double) return 2
  if (options & NOTCH_OPTIONS.triple) return 3
  return options & NOTCH_OPTIONS.quintuple ? 5 : 1
}

/** Where they stand, in spreads from the centre. */
const COMPOSITE_PLACES = { 1: [0], 2: [-1, 1], 3: [-1, 1, 0], 5: [-1, 1, 0, -2, 2] } as const

/** None when the filter is off. */
export function butterworthLowpassSection(cutoff: number, rate: number): readonly Section[] {
  if (cutoff <= 0) return []
  const n = Math.tan((Math.PI * cutoff) / rate)
  const r = 1 + Math.SQRT2 * n + n * n
  const gain = (n * n) / r
  return [[gain, 2 * gain, gain, 1, (2 * (n * n - 1)) / r, (1 - Math.SQRT2 * n + n * n) / r]]
}

/** The power gain of one section. */
export function biquadMagnitudeSquared(frequency: number, rate: number, section: Section): number {
  const [b0, b1, b2, a0, a1, a2] = section
  const angle = (2 * Math.PI * frequency) / rate
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const numerator = ((b0 + b2) * cos + b1) ** 2 + ((b0 - b2) * sin) ** 2
  const denominator = ((a0 + a2) * cos + a1) ** 2 + ((a0 - a2) * sin) ** 2
  return numerator / Math.max(denominator, 1e-30)
}

/** The power gain; 1 for a cutoff that the rate cannot have. */
export function butterworthLowpassMagnitude(frequency: number, rate: number, cutoff: number): number {
  const [section] = cutoff > 0 && cutoff < rate / 2 ? butterworthLowpassSection(cutoff, rate) : []
  return section ? biquadMagnitudeSquared(frequency, rate, section) : 1
}

export function harmonicNotchSections(
  config: NotchConfig,
  centres: readonly number[],
  rate: number,
): readonly Section[] {
  const { freq, options } = config
  const composite = compositeCount(options)
  const spread = config.bandwidth / (32 * freq)
  const fullDepth = notchDepth(config.attenuation)
  const sections: Section[] = []
  for (let harmonic = 1; harmonic <= MOST_HARMONICS; harmonic++) {
    if (!(config.harmonics & (1 << (harmonic - 1)))) continue
    const bandwidth = (config.bandwidth * harmonic) / composite
    const scale = options & NOTCH_OPTIONS.scaledMinimum ? harmonic : 1
    const minimum = config.version === 1 ? 0 : freq * config.minRatio * scale
    for (const centre of centres) {
      const wanted = centre * harmonic
      if (wanted <= bandwidth / 2 || wanted >= rate / 2 || wanted < minimum / 4) continue
      // Below its minimum a notch stays where it is, and fades out.
      const depth =
        wanted < minimum ? 1 + ((fullDepth - 1) * (wanted - minimum / 4)) / (0.75 * minimum) : fullDepth
      for (const place of COMPOSITE_PLACES[composite]) {
        const frequency = Math.max(wanted, minimum) * (1 + place * spread)
        sections.push(notchSection(frequency, rate, notchQuality(frequency, bandwidth), depth))
      }
    }
  }
  return sections
}

/** The power gain of a notch that stands still; 1 for one that cannot be made. */
export function notchAttenuation(
  frequency: number,
  rate: number,
  centre: number,
  bandwidth: number,
  attenuation: number,
  composite: 1 | 2 | 3 = 1,
  harmonic = 1,
): number {
  if (!(centre > bandwidth / 2 && centre * harmonic < 0.48 * rate && bandwidth > 0 && attenuation > 0))
    return 1
  const quality = notchQuality(centre, bandwidth / composite)
  const spread = bandwidth / (32 * centre)
  let gain = 1
  for (const place of COMPOSITE_PLACES[composite]) {
    const at = centre * harmonic * (1 + place * spread)
    gain *= biquadMagnitudeSquared(frequency, rate, notchSection(at, rate, quality, notchDepth(attenuation)))
  }
  return gain
}

function notchDepth(attenuationDb: number): number {
  return 10 ** (-attenuationDb / 40)
}

/** 0 for a notch that would reach below 0 Hz. */
function notchQuality(frequency: number, bandwidth: number): number {
  if (frequency <= bandwidth / 2) return 0
  const ratio = frequency / (frequency - bandwidth / 2)
  return ratio / (ratio * ratio - 1)
}

/** Without a quality it lets everything pass, as on board. */
function notchSection(frequency: number, rate: number, quality: number, depth: number): Section {
  if (!quality) return [1, 0, 0, 1, 0, 0]
  const angle = (2 * Math.PI * frequency) / rate
  const alpha = Math.sin(angle) / (2 * quality)
  const middle = -2 * Math.cos(angle)
  return [1 + alpha * depth ** 2, middle, 1 - alpha * depth ** 2, 1 + alpha, middle, 1 - alpha]
}

/** Evaluates one chain after another at the same frequencies. Each answer is overwritten by the next. */
export class CascadeMeter {
  readonly #cos: Float64Array
  readonly #sin: Float64Array
  readonly #re: Float64Array
  readonly #im: Float64Array
  readonly #amplitude: Float64Array
  readonly #phase: Float64Array

  constructor(rate: number, frequencies: Float64Array) {
    const angles = frequencies.map(frequency => (2 * Math.PI * frequency) / rate)
    this.#cos = angles.map(Math.cos)
    this.#sin = angles.map(Math.sin)
    this.#re = new Float64Array(angles.length)
    this.#im = new Float64Array(angles.length)
    this.#amplitude = new Float64Array(angles.length)
    this.#phase = new Float64Array(angles.length)
  }

  amplitude(sections: readonly Section[]): Float64Array {
    const [re, im, amplitude] = [this.#re.fill(1), this.#im.fill(0), this.#amplitude]
    for (const section of sections) this.#multiply(section)
    for (let index = 0; index < re.length; index++)
      amplitude[index] = Math.sqrt((re[index] as number) ** 2 + (im[index] as number) ** 2)
    return amplitude
  }

  /** The phase is in degrees, and unwrapped from the first frequency on. */
  cascadeResponse(sections: readonly Section[]): {
    readonly amplitude: Float64Array
    readonly phase: Float64Array
  } {
    const amplitude = this.amplitude(sections)
    const [re, im, phase] = [this.#re, this.#im, this.#phase]
    let before = 0
    let turns = 0
    for (let index = 0; index < phase.length; index++) {
      const angle = toDegrees(Math.atan2(im[index] as number, re[index] as number))
      // The phase falls slowly, and leaps up by half a turn in every notch: a steep fall is a wrap.
      const step = index ? angle - before : 0
      if (step >= 315) turns -= 360
      else if (step <= -45) turns += 360
      phase[index] = angle + turns
      before = angle
    }
    return { amplitude, phase }
  }

  /** Numerator and denominator are both taken times z, so that one sine and one cosine serve. */
  #multiply([b0, b1, b2, a0, a1, a2]: Section): void {
    const [re, im, cos, sin] = [this.#re, this.#im, this.#cos, this.#sin]
    const [topSum, topDifference, bottomSum, bottomDifference] = [b0 + b2, b0 - b2, a0 + a2, a0 - a2]
    for (let index = 0; index < re.length; index++) {
      const topRe = topSum * (cos[index] as number) + b1
      const topIm = topDifference * (sin[index] as number)
      const bottomRe = bottomSum * (cos[index] as number) + a1
      const bottomIm = bottomDifference * (sin[index] as number)
      const scale = 1 / (bottomRe * bottomRe + bottomIm * bottomIm)
      const ratioRe = (topRe * bottomRe + topIm * bottomIm) * scale
      const ratioIm = (topIm * bottomRe - topRe * bottomIm) * scale
      const oldRe = re[index] as number
      const oldIm = im[index] as number
      re[index] = oldRe * ratioRe - oldIm * ratioIm
      im[index] = oldRe * ratioIm + oldIm * ratioRe
    }
  }
}
