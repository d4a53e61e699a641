// The attitude controller of an underwater vehicle.
import { type DefinitionRow, type Definitions, definitions } from "../../tables/definitions"
import { SUB_RATE_GAIN_NOTES } from "./notes"

/**
 * Builds the definitions of the roll, pitch and yaw controller parameters from one list of axes,
 * so that the rows of the axes differ only where the code says so. Each axis passes through
 * gainRows and filterRows for its rate loop, and through an inline map for its angle gain;
 * ATTITUDE merges the results. The id goes into parameter names and the name into the texts, but
 * gainRows also tests the name "Yaw" to choose a range and to leave out a row. Rewording that name
 * would therefore change the yaw definitions, not just their titles.
 */
type Axis = readonly [id: string, name: string]

/**
 * The ids are the axis part of the parameter names: "RLL" gives ATC_RAT_RLL_P and ATC_ANG_RLL_P.
 * The order here is the order in which the rows are built.
 */
const AXES: readonly Axis[] = [
  ["RLL", "Roll"],
  ["PIT", "Pitch"],
  ["YAW", "Yaw"],
]

// biome-ignore format: one definition a line
const gainRows = ([id, name]: Axis): DefinitionRow[] => {
  const range = [0, name === "Yaw" ? 1 : 0.5] as const
  // The declared type makes the compiler check each literal as a definition row; left to
  // inference, the rows would become plain arrays of mixed values.
  const rows: DefinitionRow[] = [
    [`ATC_RAT_${id}_P`, `${name} Rate P`, { range, step: 0.005 }, `${name} rate-controller proportional gain.`],
    [`ATC_RAT_${id}_I`, `${name} Rate I`, { range, step: 0.005 }, `${name} rate-controller integral gain.`],
  ]
  // The yaw loop of a submarine has no derivative term.
  if (name !== "Yaw") rows.push([`ATC_RAT_${id}_D`, `${name} Rate D`, { range: [0, 0.05], step: 0.001 }, `${name} rate-controller derivative gain.`])
  // Three rows for roll and for pitch, two for yaw, so flatMap over AXES yields eight.
  return rows
}

// biome-ignore format: one definition a line
const filterRows = ([id, name]: Axis): DefinitionRow[] => [
  [`ATC_RAT_${id}_FF`, `${name} Rate FF`, { range: [0, 1], step: 0.001 }, `${name} rate-controller feedforward gain.`],
  [`ATC_RAT_${id}_IMAX`, `${name} Rate IMAX`, { range: [0, 1], step: 0.01 }, `Maximum integrator authority for the ${name.toLowerCase()} rate loop.`],
  [`ATC_RAT_${id}_FLTT`, `${name} Rate Target Filter`, { range: [0, 200], step: 1 }, `Low-pass filter on the wanted ${name.toLowerCase()} rate (Hz).`],
  [`ATC_RAT_${id}_FLTE`, `${name} Rate Error Filter`, { range: [0, 200], step: 1 }, `Low-pass filter on the ${name.toLowerCase()} rate error (Hz).`],
  [`ATC_RAT_${id}_FLTD`, `${name} Rate D Filter`, { range: [0, 200], step: 1 }, `Low-pass filter on the ${name.toLowerCase()} rate derivative term (Hz).`],
  [`ATC_RAT_${id}_SMAX`, `${name} Rate Slew Limit`, { range: [0, 200], step: 1 }, `Slew-rate limit of the ${name.toLowerCase()} rate loop (0 = disabled).`],
]

/**
 * Shared by the two groups of rate rows below. The angle gains go without it, because the advice
 * speaks of the rate controller only.
 */
const rateLoop = { notes: SUB_RATE_GAIN_NOTES }

/**
 * Joins 8 rate gains, 3 angle gains and 18 filter and limit rows. The ATC_RAT_ and ATC_ANG_
 * prefixes and the different suffixes keep the names apart, so no group replaces a row of another.
 * Yaw still gets its FLTD row from filterRows, although gainRows gives it no D gain.
 */
export const ATTITUDE: Definitions = {
  ...definitions("attitude", AXES.flatMap(gainRows), rateLoop),
  ...definitions(
    "attitude",
    AXES.map(([id, name]) => [
      `ATC_ANG_${id}_P`,
      `${name} Angle P`,
      { range: [0, 12], step: 0.1 },
      `${name} angle-to-rate proportional gain.`,
    ]),
  ),
  ...definitions("attitude", AXES.flatMap(filterRows), rateLoop),
}
