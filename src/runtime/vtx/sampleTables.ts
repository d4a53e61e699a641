// Band tables in the text form, for common 5.8 GHz transmitters.
import { DEFAULT_VTX_BANDS, MAX_CHANNELS } from "./bands"
import { POWER_LABEL_LENGTH } from "./tableText"

/** By the letter of the factory band whose frequencies each has. */
const FIVE_BANDS = { A: "BOSCAM_A", B: "BOSCAM_B", E: "BOSCAM_E", F: "FATSHARK", R: "RACEBAND" }
const FIVE_LEVELS_MW = [25, 100, 200, 400, 600]

/** Milliwatts, or watts where those would not fit. */
export function formatPowerLabel(milliwatts: number): string {
  // NaN, the infinities, zero and negative numbers all end here, so the code below sees only
  // positive finite powers.
  if (!(Number.isFinite(milliwatts) && milliwatts > 0)) return "0"
  if (milliwatts < 1000) return String(Math.round(milliwatts))
  // Whole watts get no decimal: 2000 gives "2" and 1600 gives "1.6", both within the three
  // characters of a label.
  return (milliwatts / 1000).toFixed(milliwatts % 1000 === 0 ? 0 : 1).slice(0, POWER_LABEL_LENGTH)
}

/**
 * Bands keep the order of `DEFAULT_VTX_BANDS` but are numbered anew from 1 without gaps, as
 * `parseVtxTableText` demands. With R alone, RACEBAND becomes band 1, though it is fifth among the
 * defaults.
 */
function sample(names: Readonly<Record<string, string>>, powersMw: readonly number[]): string {
  const bands = DEFAULT_VTX_BANDS.filter(({ letter }) => letter in names)
  const commands = [
    `bands ${bands.length}`,
    `channels ${MAX_CHANNELS}`,
    ...bands.map(
      ({ letter, frequencies }, at) =>
        `band ${at + 1} ${names[letter]} ${letter} FACTORY ${frequencies.join(" ")}`,
    ),
    `powerlevels ${powersMw.length}`,
    `powervalues ${powersMw.join(" ")}`,
    `powerlabels ${powersMw.map(formatPowerLabel).join(" ")}`,
  ]
  return commands.map(command => `vtxtable ${command}\n`).join("")
}

/**
 * Built once, when the module loads.
 */
export const VTX_TABLE_SAMPLES: readonly string[] = [
  sample(FIVE_BANDS, FIVE_LEVELS_MW),
  sample(FIVE_BANDS, [25, 100, 400, 800]),
  sample(FIVE_BANDS, [25, 400, 800, 1600]),
  sample(FIVE_BANDS, [25, 100, 200]),
  sample({ R: FIVE_BANDS.R }, FIVE_LEVELS_MW),
]
