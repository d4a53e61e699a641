// Some firmware keeps no file, but two user bands as parameters. Each replaces a factory band or is added behind
// them. This file turns those parameters into a table, and a table back into parameters.
import { wholeNumbers } from "../../basics/numbers"
import { sameItems } from "../../basics/records"
import type { VtxBand, VtxTable } from "../../contracts/services"
import {
  createDefaultVtxTable,
  DEFAULT_VTX_BANDS,
  fitChannels,
  HIGHEST_MHZ,
  LOWEST_MHZ,
  MAX_CHANNELS,
} from "../../runtime/vtx/bands"

const SLOTS = ["Y", "Z"].map((letter, at) => ({
  letter,
  placementId: `VTX_BND${at + 1}_REPL`,
  channelIds: wholeNumbers(1, MAX_CHANNELS).map(channel => `VTX_BND${at + 1}_CH${channel}`),
}))

export const VTX_USER_BAND_PARAMETERS = SLOTS.flatMap(slot => [slot.placementId, ...slot.channelIds])
export const BANDS_WITH_USER_BANDS = DEFAULT_VTX_BANDS.length + SLOTS.length

/** As a placement. */
const ADDED = -1
/** As a channel: it keeps what the band had. */
const UNSET = 0
const DISABLED = -1

export const isUnusedBand = (band: VtxBand): boolean => band.frequencies.every(mhz => mhz === 0)

export function parameterTable(read: (id: string) => number | undefined): VtxTable {
  const factory = createDefaultVtxTable()
  const added = SLOTS.map(({ letter }) => ({ name: letter, letter, isFactory: false, frequencies: [] }))
  const bands: VtxBand[] = [...factory.bands, ...added].map(band => ({
    ...band,
    frequencies: fitChannels(band.frequencies, MAX_CHANNELS),
  }))
  for (const [slot, { placementId, channelIds }] of SLOTS.entries()) {
    const placement = read(placementId) ?? ADDED
    const place = placement in factory.bands ? placement : factory.bands.length + slot
    const band = bands[place] as VtxBand
    const frequencies = channelIds.map((id, channel) => {
      const mhz = read(id) ?? DISABLED
      if (mhz === UNSET) return band.frequencies[channel] ?? 0
      return mhz >= LOWEST_MHZ && mhz <= HIGHEST_MHZ ? mhz : 0
    })
    bands[place] = { ...band, frequencies }
  }
  return { ...factory, bands }
}

type UserBand = { readonly place: number; readonly letter: string; readonly frequencies: readonly number[] }

/** A value for each of the parameters. Throws when two slots can't hold the table. */
export function userBandValues(table: VtxTable): (readonly [id: string, value: number])[] {
  const slots = assignSlots(bandsNeedingSlot(table))
  return SLOTS.flatMap(({ placementId, channelIds }, slot) => {
    const band = slots[slot]
    const channels = channelIds.map(
      (id, at) => [id, band ? band.frequencies[at] || DISABLED : UNSET] as const,
    )
    return [[placementId, band?.place ?? ADDED] as const, ...channels]
  })
}

function bandsNeedingSlot({ bands }: VtxTable): UserBand[] {
  const matched = new Set<number>()
  return bands.flatMap(band => {
    const { letter } = band
    const frequencies = fitChannels(band.frequencies, MAX_CHANNELS)
    if (!band.isFactory) return isUnusedBand(band) ? [] : [{ place: ADDED, letter, frequencies }]
    const place = DEFAULT_VTX_BANDS.findIndex(factory => factory.letter === letter)
    if (place < 0) throw new Error(`频段 ${letter} 不能映射到固件的标准频段。`)
    if (matched.has(place)) throw new Error("重复的标准频段映射。")
    matched.add(place)
    return sameItems(DEFAULT_VTX_BANDS[place]?.frequencies, frequencies)
      ? []
      : [{ place, letter, frequencies }]
  })
}

/** A band that bears a slot's letter gets that slot, so that its value of VTX_BAND stays. */
function assignSlots(bands: readonly UserBand[]): (UserBand | undefined)[] {
  if (bands.length > SLOTS.length)
    throw new Error(`当前固件最多保存两个自定义频段；导入需要 ${bands.length} 个，不能完整写入。`)
  const preferred = SLOTS.map(({ letter }) => bands.filter(band => band.letter === letter))
  if (preferred.some(rivals => rivals.length > 1)) throw new Error("重复的自定义频段标识。")
  const others = bands.filter(band => !preferred.flat().includes(band))
  return preferred.map(([band]) => band ?? others.shift())
}
