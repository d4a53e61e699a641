// The fast Fourier transform, and the power of a stretch of samples at each frequency.

export type Periodogram = {
  /** Shared by windows of one length and rate. */
  readonly freqHz: Float64Array
  /** One-sided. */
  readonly power: Float64Array
  /** From one frequency to the next. */
  readonly binHz: number
}

/**
 * Index `k` of both lists together makes up one complex value, so neither list may be reordered
 * without the other.
 */
export type ComplexValues = { readonly re: Float64Array; readonly im: Float64Array }

/** Both lists must have the same length, a power of two. Forward, without scaling. */
export function fftInPlace(re: Float64Array, im: Float64Array): void {
  const size = re.length
  // The tables are shared by every transform of this size, so they may be read here but not
  // written.
  const { cos, sin, reversed } = tablesFor(size)
  for (let index = 0; index < size; index++) {
    const other = reversed[index] as number
    // Each pair is swapped once, when the lower index is reached. Without this check the higher
    // index would swap the two back, and the order would end up as it began.
    if (other <= index) continue
    const [realPart, imaginaryPart] = [re[index] as number, im[index] as number]
    re[index] = re[other] as number
    im[index] = im[other] as number
    re[other] = realPart
    im[other] = imaginaryPart
  }
  // Transforms of half a block are merged into whole blocks, and each pass relies on the one
  // before it. For 8 samples the blocks are 2, 4 and 8 long, with strides of 4, 2 and 1 through
  // the one table of angles.
  for (let block = 2; block <= size; block *= 2) {
    const half = block / 2
    const stride = size / block
    for (let start = 0; start < size; start += block) {
      for (let k = 0; k < half; k++) {
        const low = start + k
        const high = low + half
        const c = cos[k * stride] as number
        const s = sin[k * stride] as number
        // Both parts of the turned upper value are worked out before anything is written, because
        // the lower half still needs them after `re[high]` and `im[high]` are overwritten.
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
  // Half a turn is enough, since `k * stride` stays below half the size. The minus sign makes the
  // transform a forward one.
  const turns = Float64Array.from({ length: size / 2 }, (_, index) => (-2 * Math.PI * index) / size)
  const reversed = new Uint32Array(size)
  // Each entry comes from that of half its index, moved down one bit, with the lowest bit put on
  // top. For size 8, index 3 takes `reversed[1]` = 4, halves it to 2 and adds 4: 6, which is 011
  // read backwards.
  for (let index = 1; index < size; index++)
    reversed[index] = ((reversed[index >> 1] as number) >> 1) | (index & 1 ? size / 2 : 0)
  const made = { cos: turns.map(Math.cos), sin: turns.map(Math.sin), reversed }
  tables.set(size, made)
  return made
}

/**
 * 1000 gives 1024 and 1024 stays as it is. Zero gives 1.
 */
export function nextPowerOfTwo(count: number): number {
  let power = 1
  while (power < count) power *= 2
  return power
}

/** How many whole windows fit into so many samples, when they overlap by half. */
export function countWindows(samples: number, windowSize: number): number {
  // 1024 samples hold 7 windows of 256, because 768 remaining samples make 6 more steps of 128.
  // Fewer samples than one window would come out as zero or below, hence the floor at 0.
  return Math.max(0, 1 + Math.floor((samples - windowSize) / (windowSize / 2)))
}

export function computePeriodogram(samples: Float64Array, rate: number): Periodogram {
  // A single sample would make the Hann window divide zero by zero, and a rate of zero would give
  // no frequency axis. Such input yields empty lists instead of an error.
  if (samples.length < 2 || !Number.isFinite(rate) || rate <= 0)
    return { freqHz: new Float64Array(0), power: new Float64Array(0), binHz: 0 }
  const { window, scale, re, im, freqHz, binHz } = setupFor(samples.length, rate)
  let sum = 0
  for (let index = 0; index < samples.length; index++) sum += samples[index] as number
  // A constant offset would spread through the window into the lowest bins, so it is taken out
  // before the weights are applied.
  const mean = sum / samples.length
  for (let index = 0; index < samples.length; index++)
    re[index] = ((samples[index] as number) - mean) * (window[index] as number)
  // Both lists are reused from one call to the next and still hold the previous spectrum. The
  // padding after the samples and the whole imaginary part must be zeroed, or the old result would
  // leak into this one.
  fftInPlace(re.fill(0, samples.length), im.fill(0))
  const power = new Float64Array(freqHz.length)
  for (let bin = 0; bin < power.length; bin++) {
    const squared = (re[bin] as number) ** 2 + (im[bin] as number) ** 2
    // Doubling adds the mirrored negative frequency. Bin 0 has no mirror, and the bin at half the
    // rate, which has none either, lies past the end of `freqHz`.
    power[bin] = squared * scale * (bin ? 2 : 1)
  }
  return { freqHz, power, binHz }
}

type Setup = ComplexValues &
  Omit<Periodogram, "power"> & {
    readonly rate: number
    readonly window: Float64Array
    readonly scale: number
  }

/** A spectrum measures thousands of windows of one length and rate, one after the other. */
let lastSetup: Setup | undefined

function setupFor(length: number, rate: number): Setup {
  // The buffers in here are overwritten by the next call of the same length and rate, so they must
  // not be handed out. `freqHz` is handed out, and callers must leave it unchanged.
  if (lastSetup?.window.length === length && lastSetup.rate === rate) return lastSetup
  const size = nextPowerOfTwo(length)
  const window = hannWindow(length)
  const binHz = rate / size
  // The scale divides by the sum of the squared weights. With two samples both weights are zero,
  // and `|| 1` avoids a division by zero.
  lastSetup = {
    rate,
    window,
    scale: 1 / (window.reduce((sum, weight) => sum + weight * weight, 0) || 1),
    re: new Float64Array(size),
    im: new Float64Array(size),
    freqHz: new Float64Array(size / 2).map((_, bin) => bin * binHz),
    binHz,
  }
  return lastSetup
}

/** Filled up with zeros, or cut off, to `size`: a power of two. */
export function windowedFft(values: Float64Array, size: number, windowed = false): ComplexValues {
  const re = new Float64Array(size)
  const im = new Float64Array(size)
  re.set(values.subarray(0, size))
  if (windowed) {
    // The mean and the window span all of `values`, even when `size` cuts some off.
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
  // Flipping the sign of the imaginary part turns the forward transform into the inverse one. The
  // sign would have to be flipped back afterwards, but that affects the imaginary part alone,
  // which is not returned.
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
