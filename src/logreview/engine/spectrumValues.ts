// How a power density is shown, and the file that holds a whole spectrum.
import type { AmplitudeScale, SpectrumResult } from "../../contracts/spectrum"
import { formatCsv } from "./formatCsv"

/** Linear is the amplitude density: the root of the power density. */
export function psdDisplayValue(density: number, scale: AmplitudeScale): number {
  return scale === "db" ? 10 * Math.log10(Math.max(density, 1e-30)) : Math.sqrt(Math.max(density, 0))
}

export function spectrumCsv({ frequency, psd }: SpectrumResult): string {
  const header = ["Frequency_Hz", "X_ASD", "Y_ASD", "Z_ASD", "X_dB", "Y_dB", "Z_dB"]
  const rows = Array.from(frequency, (hertz, bin) => {
    const densities = [psd.x, psd.y, psd.z].map(axis => axis[bin] ?? 0)
    const shown = (scale: AmplitudeScale) => densities.map(density => psdDisplayValue(density, scale))
    return [hertz, ...shown("linear"), ...shown("db")]
  })
  return formatCsv([header, ...rows])
}
