// A band table tells the autopilot which frequency each band and channel stands for. Tables are plain values:
// a change makes a new one, and two are compared by content.
import type { VtxTable } from "../../contracts/services"

export const MAX_BANDS = 12
export const MAX_CHANNELS = 8
export const MAX_POWER_LEVELS = 8
export const BAND_NAME_LENGTH = 8
export const LOWEST_MHZ = 1000
export const HIGHEST_MHZ = 6000

/** A band's position is its value of VTX_BAND. The irregular steps are those of the real bands. */
export const DEFAULT_VTX_BANDS = [
  { name: "A", letter: "A", frequencies: [5865, 5845, 5825, 5805, 5785, 5765, 5745, 5725] },
  { name: "B", letter: "B", frequencies: [5733, 5752, 5771, 5790, 5809, 5828, 5847, 5866] },
  { name: "E", letter: "E", frequencies: [5705, 5685, 5665, 5645, 5885, 5905, 5925, 5945] },
  { name: "F", letter: "F", frequencies: [5740, 5760, 5780, 5800, 5820, 5840, 5860, 5880] },
  { name: "R", letter: "R", frequencies: [5658, 5695, 5732, 5769, 5806, 5843, 5880, 5917] },
  { name: "L", letter: "L", frequencies: [5362, 5399, 5436, 5473, 5510, 5547, 5584, 5621] },
  { name: "1G3_A", letter: "U", frequencies: [1080, 1120, 1160, 1200, 1240, 1280, 1320, 1360] },
  { name: "1G3_B", letter: "V", frequencies: [1080, 1120, 1160, 1200, 1258, 1280, 1320, 1360] },
  { name: "X", letter: "X", frequencies: [4990, 5020, 5050, 5080, 5110, 5140, 5170, 5200] },
  { name: "3G3_A", letter: "C", frequencies: [3330, 3350, 3370, 3390, 3410, 3430, 3450, 3470] },
  { name: "3G3_B", letter: "D", frequencies: [3170, 3190, 3210, 3230, 3250, 3270, 3290, 3310] },
] as const

export function createDefaultVtxTable(): VtxTable {
  const bands = DEFAULT_VTX_BANDS.map(({ name, letter, frequencies }) => ({
    name,
    letter,
    isFactory: true,
    frequencies: [...frequencies],
  }))
  return { version: 2, numChannels: MAX_CHANNELS, bands }
}

/** Cut, or filled up with disabled channels. */
export const fitChannels = (frequencies: readonly number[], count: number): number[] =>
  Array.from({ length: count }, (_, channel) => frequencies[channel] ?? 0)

const contents = ({ numChannels, bands }: VtxTable): string =>
  JSON.stringify([numChannels, bands.map(band => [band.name, band.letter, band.isFactory, band.frequencies])])

export const sameVtxTable = (one: VtxTable, other: VtxTable | undefined): boolean =>
  other !== undefined && contents(one) === contents(other)
