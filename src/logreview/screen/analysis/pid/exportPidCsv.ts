// A whole PID analysis as one long table: each row names its section and its signal, and holds one value.
import type { LogValue, SeriesPoint, TimeRange } from "../../../../contracts/logReview"
import type {
  PidAnalysis,
  PidToolboxResult,
  SignalSpectrum,
  SummaryStatistics,
  TransferFunctionEstimate,
} from "../../../../contracts/pidAnalysis"
import type { ModelledFilterResponse } from "../../../../contracts/spectrum"
import { formatCsv } from "../../../engine/formatCsv"
import { pointsOf } from "../pieces"
import { RESPONSE_QUANTITIES } from "./pidCharts"

/**
 * The last six columns of a line, in the order of `HEADER`. `x` may also hold a statistic's name
 * or be empty, so `section` tells how to read it.
 */
type Row = readonly [
  section: string,
  signal: string,
  x: LogValue,
  value: LogValue,
  unit: string,
  xUnit: string,
]

/**
 * The first three columns are the same on every line and are put before each row in
 * `exportPidCsv`; a change of order here needs the same change there and in `Row`.
 */
const HEADER = ["file", "range_start", "range_end", "section", "signal", "x", "value", "unit", "x_unit"]
/**
 * These are both the property names read from the statistics and the words written to the file, so
 * renaming one changes the format.
 */
const STATISTICS = ["count", "mean", "std", "rms", "mae", "p95", "min", "max"] as const
const MODEL_QUANTITIES = [
  "gain",
  "phase",
  "phaseMin",
  "phaseMax",
  "delay",
  "delayMin",
  "delayMax",
  "groupDelay",
] as const

/**
 * The displayed curves are written for every result, the other sections only for one with a
 * toolbox.
 */
export function exportPidCsv(fileName: string, range: TimeRange, result: PidAnalysis): string {
  const rows = [
    ...result.curves.flatMap(({ id, unit, points }) => curveRows("time_display", id, points, unit, "s")),
    ...("toolbox" in result ? toolboxRows(result.toolbox) : []),
  ]
  return formatCsv([HEADER, ...rows.map(row => [fileName, range.start, range.end, ...row])])
}

/**
 * Each optional part that is missing adds no rows, so a section's absence from the file means
 * there was no such result. The order of the spreads is the order of the sections.
 */
function toolboxRows(toolbox: PidToolboxResult): readonly Row[] {
  const { step, response, filter, filterModel, spectrum } = toolbox
  return [
    ...(["error", "input", "actual"] as const).flatMap(name =>
      statisticsRows(name, toolbox[name], toolbox.unit),
    ),
    ...toolbox.channels.flatMap(channel => statisticsRows(channel.id, channel, channel.unit)),
    ...(["mean", "low", "high"] as const).flatMap(name =>
      curveRows("step", name, step?.[name] ?? [], "output/input", "s"),
    ),
    ...(response ? responseRows("closed_loop", response) : []),
    ...(filter ? responseRows("filter", filter.response) : []),
    ...(filterModel?.available ? modelRows(filterModel) : []),
    ...(spectrum ? spectrumRows(spectrum) : []),
    ...toolbox.loggedParameters.map(({ name, value }): Row => ["parameter", name, "", value, "logged", ""]),
  ]
}

/**
 * A NaN point keeps its row and its x but has an undefined value, so a gap in a curve stays
 * visible as a gap.
 */
function curveRows(
  section: string,
  signal: string,
  points: readonly SeriesPoint[],
  unit: string,
  xUnit: string,
): readonly Row[] {
  return points.map(([x, value]) => [
    section,
    signal,
    x,
    Number.isNaN(value) ? undefined : value,
    unit,
    xUnit,
  ])
}

/**
 * In the statistics rows the x column holds the statistic's name, and a count has the unit
 * "count". In the histogram rows the signal's unit moves to the x unit, because there the x is a
 * signal value and the value is a probability.
 */
function statisticsRows(signal: string, statistics: SummaryStatistics, unit: string): readonly Row[] {
  return [
    ...STATISTICS.map(
      (name): Row => ["statistics", signal, name, statistics[name], name === "count" ? "count" : unit, ""],
    ),
    ...statistics.bins.map(
      ({ x, probability }): Row => ["histogram", signal, x, probability, "probability", unit],
    ),
  ]
}

/**
 * Shares its list of quantities with the charts, so one added there is exported as well.
 */
function responseRows(section: string, estimate: TransferFunctionEstimate): readonly Row[] {
  return RESPONSE_QUANTITIES.flatMap(({ key, exported }) =>
    curveRows(section, key, pointsOf(estimate.frequency, estimate[key]), exported, "Hz"),
  )
}

function modelRows(model: ModelledFilterResponse): readonly Row[] {
  return MODEL_QUANTITIES.flatMap(name => {
    // The unit follows from the name: `phaseMin` gives deg, `groupDelay` gives ms. Whatever is
    // neither gain nor a phase counts as a time.
    const unit = name === "gain" ? "dB" : name.startsWith("phase") ? "deg" : "ms"
    return curveRows("filter_model", name, pointsOf(model.frequency, model[name]), unit, "Hz")
  })
}

function spectrumRows({
  id,
  unit,
  frequency,
  psd,
  windows,
  throttle,
  throttleRange,
}: SignalSpectrum): readonly Row[] {
  // Densities are written as power per hertz, without the conversion to the chosen display scale.
  const rows = (section: string, signal: string, densities: Float64Array) =>
    curveRows(section, signal, pointsOf(frequency, densities), `(${unit})²/Hz`, "Hz")
  return [
    // Without a window the mean is all zeros, which would read as a measured silence.
    ...(windows ? rows("psd", id, psd) : []),
    ...throttle.flatMap(bin =>
      bin.count ? rows("throttle_psd", `${bin.value} ${throttleRange.unit}`, bin.psd) : [],
    ),
  ]
}
