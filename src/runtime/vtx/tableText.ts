// A band table as lines of commands. This reader is lenient: it pads, cuts and rounds. Files of users go through
// `parseVtxTableImport`, which refuses all that.
//   vtxtable channels 8
//   vtxtable band 1 RACEBAND R FACTORY 5658 5695 5732 5769 5806 5843 5880 5917
//   vtxtable powervalues 25 100
import type { VtxBand, VtxTable } from "../../contracts/services"
import { BAND_NAME_LENGTH, fitChannels, MAX_BANDS, MAX_CHANNELS, MAX_POWER_LEVELS } from "./bands"
import { VtxTableFormatError } from "./errors"

/**
 * Here `value` is the number from the powervalues line, with no claim about milliwatts.
 */
export type VtxPowerLevel = { readonly value: number; readonly label: string }
export type VtxTableText = { readonly table: VtxTable; readonly powerLevels: readonly VtxPowerLevel[] }

export const POWER_LABEL_LENGTH = 3

/** A run in double quotes is one word, even an empty one. Any other quote is an ordinary character. */
export const tokenizeQuotedWords = (line: string): string[] =>
  [...line.matchAll(/"([^"]*)"|\S+/g)].map(([word, quoted]) => quoted ?? word)

/** The lines that begin with "vtxtable", without their comments. The command is in lower case, or empty. */
export function readCommands(text: string): { readonly command: string; readonly words: string[] }[] {
  return text.split(/\r?\n/).flatMap(line => {
    // The comment is cut off before the words are split, so a "#" inside quotes begins one as
    // well. `band 1 "MY BAND" M CUSTOM` behind the keyword gives the command "band" and four
    // words.
    const [keyword = "", command = "", ...words] = tokenizeQuotedWords(line.split("#", 1)[0] ?? "")
    return keyword.toLowerCase() === "vtxtable" ? [{ command: command.toLowerCase(), words }] : []
  })
}

/**
 * Collects the commands in any order, then puts the bands in order, settles the channel count,
 * checks the limits and fits each row. A repeated command replaces the earlier one, also for the
 * same band index, and unknown commands are skipped.
 */
export function parseVtxTableText(text: string): VtxTableText {
  const rows = new Map<number, VtxBand>()
  let channels: number | undefined
  let values: readonly number[] = []
  let labels: readonly string[] = []
  for (const { command, words } of readCommands(text)) {
    if (command === "channels") channels = Number(words[0])
    if (command === "band") rows.set(...readBand(words))
    if (command === "powervalues") values = words.map(toWholeNumber)
    if (command === "powerlabels") labels = words
  }
  // Throws when there are no bands, so `Math.max` below always has something to compare.
  const bands = inIndexOrder(rows)
  // Without a channels command the longest row decides, and shorter rows are filled up with 0.
  const numChannels = channels ?? Math.max(...bands.map(band => band.frequencies.length))
  // The longer of the two lists sets the number of levels. A missing value becomes 0, and a
  // missing label is made from the value: 1600 gives "160".
  const powerLevels = Array.from({ length: Math.max(values.length, labels.length) }, (_, level) => {
    const value = values[level] ?? 0
    return { value, label: (labels[level] ?? String(value)).slice(0, POWER_LABEL_LENGTH) }
  })
  // Comes before the fitting, so that a text with "channels 1000000" is refused before rows of
  // that length are built.
  checkLimits(bands, numChannels, powerLevels.length)
  const fitted = bands.map(band => ({ ...band, frequencies: fitChannels(band.frequencies, numChannels) }))
  return { table: { version: 2, numChannels, bands: fitted }, powerLevels }
}

/**
 * "5800.4" gives 5800, while "-5" and "abc" give 0, which as a frequency means a disabled channel.
 */
const toWholeNumber = (word: string): number =>
  Number.isFinite(Number(word)) ? Math.max(0, Math.round(Number(word))) : 0

/**
 * Returns the pair that `rows.set` takes. Missing words count as empty, and an empty index reads
 * as 0, which the check below refuses.
 */
function readBand(words: readonly string[]): [index: number, band: VtxBand] {
  const [indexWord = "", name = "", letter = "", flag = "", ...frequencies] = words
  const index = Number(indexWord)
  if (!Number.isInteger(index) || index < 1)
    throw new VtxTableFormatError(`Invalid vtxtable band index "${indexWord}".`)
  const isFactory = flag.toUpperCase() === "FACTORY"
  // The flag is required, in either case of letters. Without it the first frequency would be taken
  // for the flag and the rest would move up by one channel.
  if (!isFactory && flag.toUpperCase() !== "CUSTOM")
    throw new VtxTableFormatError(`vtxtable band ${index} missing FACTORY/CUSTOM flag.`)
  return [index, { name, letter: letter.slice(0, 1), isFactory, frequencies: frequencies.map(toWholeNumber) }]
}

/**
 * N different indexes that include each of 1 to N leave no room for another. Rows 1 and 3 have
 * size 2, so the search for band 2 fails and names it.
 */
function inIndexOrder(rows: ReadonlyMap<number, VtxBand>): VtxBand[] {
  if (rows.size === 0) throw new VtxTableFormatError("No vtxtable band rows found in the imported text.")
  return Array.from({ length: rows.size }, (_, at) => {
    const band = rows.get(at + 1)
    if (band) return band
    throw new VtxTableFormatError(`vtxtable is missing band ${at + 1} (bands must be a contiguous 1..N).`)
  })
}

/**
 * Values within the bands are not judged here; only the counts and the lengths of the names are.
 */
function checkLimits(bands: readonly VtxBand[], channels: number, powerLevels: number): void {
  if (bands.length > MAX_BANDS)
    throw new VtxTableFormatError(
      `Too many bands (${bands.length}); the flight controller supports at most ${MAX_BANDS}.`,
    )
  if (channels > MAX_CHANNELS)
    throw new VtxTableFormatError(`Too many channels (${channels}); the maximum is ${MAX_CHANNELS}.`)
  if (powerLevels > MAX_POWER_LEVELS)
    throw new VtxTableFormatError(
      `Too many power levels (${powerLevels}); the maximum is ${MAX_POWER_LEVELS}.`,
    )
  const long = bands.find(({ name }) => name.length > BAND_NAME_LENGTH)
  if (long) throw new VtxTableFormatError(`Band name "${long.name}" exceeds ${BAND_NAME_LENGTH} characters.`)
}
