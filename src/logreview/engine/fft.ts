// The fast Fourier transform, and the power of a stretch of samples at each frequency.

export type Periodogram = {
  readonly freqHz: Float64Array
  /** One-sided. */
  readonly power: Float64Array
  /** From one frequency to the next. */
  readonly binHz: number
}

export type ComplexValues = { readonly re: Float64Array; readonly im: Float64Array }

/** Both lists must have the same length, a power of two. Forward, without scaling. */
export function fftInPlace(re: Float64Array, im: Float64Array): void {
  const size = re.length
  const { cos, sin, reversed } = tablesFor(size)
  for (let index = 0; index < size; index++) {
    const other = reversed[index] as number
    if (other <= index) continue
    const [realPart, imaginaryPart] = [re[index] as number, im[index] as number]
    re[index] = re[other] as number
    im[index] = im[other] as number
    re[other] = realPart
    im[other] = imaginaryPart
  }
  for (let block = 2; block <= size; block *= 2) {
    const half = block / 2
    const stride = size / block
    for (let start = 0; start < size; start += block) {
      for (let k = 0; k < half; k++) {
        const low = start + k
        const high = low + half
        const c = cos[k * stride] as number
        const s = sin[k * stride] as number
        const real = (re[high] as number) * c - (im[high] as number) * s
        const imaginary = (re[high] as number) * s + (im[high] as number) * c
        re[high] = (re[low] as number) - real
        im[high] = (im[low] as number) - imaginary
        re[low] = (re[low] as number) + real
        im[low] = (im[low] as number) + imaginary
      }
    }
  }
}

type Tables = { readonly cos: Float64Array; readonly sin: Float64Array; readonly reversed: Uint32Array }
const tables = new Map<number, Tables>()

function tablesFor(size: number): Tables {
  const known = tables.get(size)
  if (known) return known
  const turns = Float64Array.from({ length: size / 2 }, (_, index) => (-2 * Math.PI * index) / size)
  const reversed = new Uint32Array(size)
  for (let index = 1; index < size; index++)
    reversed[index] = ((reversed[index >> 1] as number) >> 1) | (index & 1 ? size / 2 : 0)
  const made = { cos: turns.map(Math.cos), sin: turns.map(Math.sin), reversed }
  tables.set(size, made)
  return made
}

export function nextPowerOfTwo(count: number): number {
  let power = 1
  while (power < count) power *= 2
  return power
}

/** How many whole windows fit into so many samples, when they overlap by half. */
export function countWindows(samples: number, windowSize: number): number {
  return Math.max(0, 1 + Math.floor((samples - windowSize) / (windowSize / 2)))
}

/** Measures the power of one window after another. All windows have the same length. */
export class PowerMeter {
  readonly #window: Float64Array
  readonly #scale: number
  readonly #re: Float64Array
  readonly #im: Float64Array
  readonly power: Float64Array

  constructor(length: number) {
    const size = nextPowerOfTwo(length)
    this.#window = hannWindow(length)
    this.#scale = 1 / (this.#window.reduce((sum, weight) => sum + weight * weight, 0) || 1)
    this.#re = new Float64Array(size)
    this.#im = new Float64Array(size)
    this.power = new Float64Array(size / 2)
  }

  /** Fills `power`, which the next call overwrites. */
  measure(samples: Float64Array, start = 0): void {
    const window = this.#window
    const re = this.#re.fill(0)
    const im = this.#im.fill(0)
    let sum = 0
    for (let index = 0; index < window.length; index++) sum += samples[start + index] as number
    const mean = sum / window.length
    for (let index = 0; index < window.length; index++)
      re[index] = ((samples[start + index] as number) - mean) * (window[index] as number)
    fftInPlace(re, im)
    for (let bin = 0; bin < this.power.length; bin++) {
      const squared = (re[bin] as number) ** 2 + (im[bin] as number) ** 2
      this.power[bin] = squared * this.#scale * (bin ? 2 : 1)
    }
  }
}

export function computePeriodogram(samples: Float64Array, rate: number): Periodogram {
  if (samples.length < 2 || !Number.isFinite(rate) || rate <= 0)
    return { freqHz: new Float64Array(0), power: new Float64Array(0), binHz: 0 }
  const meter = new PowerMeter(samples.length)
  meter.measure(samples)
  const binHz = rate / (2 * meter.power.length)
  return { freqHz: meter.power.map((_, bin) => bin * binHz), power: meter.power, binHz }
}

/** Filled up with zeros, or cut off, to `size`: a power of two. */
export function windowedFft(values: Float64Array, size: number, windowed = false): ComplexValues {
  const re = new Float64Array(size)
  const im = new Float64Array(size)
  re.set(values.subarray(0, size))
  if (windowed) {
    const mean = values.reduce((sum, value) => sum + value, 0) / values.length
    const window = hannWindow(values.length)
    for (let index = 0; index < Math.min(size, values.length); index++)
      re[index] = ((re[index] as number) - mean) * (window[index] as number)
  }
  fftInPlace(re, im)
  return { re, im }
}

/** The real part of the inverse transform. Overwrites both lists. */
export function inverseFftReal({ re, im }: ComplexValues): Float64Array {
  for (let index = 0; index < im.length; index++) im[index] = -(im[index] as number)
  fftInPlace(re, im)
  return re.map(value => value / re.length)
}

function hannWindow(length: number): Float64Array {
  return Float64Array.from(
    { length },
    (_, index) => 0.5 - 0.5 * Math.cos((2 * Math.PI * index) / (length - 1)),
  )
}
