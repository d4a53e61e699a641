// How fast a flight log opens, from the file's bytes to all that the screen is told of it, and how long its
// checks, a spectrum and the analyses of filters and control loops take.
// FLIGHT_LOG and VIBRATION_LOG may name real logs; otherwise the flights are made up.
import { readFileSync } from "node:fs"
import type { LogReviewReply } from "../src/contracts/logReview"
import { AUTOMATIC_CHECKS } from "../src/logreview/checks/catalogue"
import { workbookDefinitionsForLog } from "../src/logreview/checks/parameterReference"
import { runAutomaticChecks } from "../src/logreview/checks/runAutomaticChecks"
import { buildFilterContext } from "../src/logreview/engine/filterContext"
import { computeFilterModelResponse } from "../src/logreview/engine/filters/filterResponse"
import { predictPostFilter } from "../src/logreview/engine/filters/predictPostFilter"
import { LogAnalyst } from "../src/logreview/engine/LogAnalyst"
import { openLogDocument } from "../src/logreview/engine/LogDocument"
import { analyzePidRange } from "../src/logreview/engine/pid/analyzePid"
import { extractSensorStreams, loadSensor } from "../src/logreview/engine/sensorStreams"
import { computeWelchSpectrum } from "../src/logreview/engine/welchSpectrum"
import { shakenFlight, steeredFlight } from "../test/support/analysisLogs"
import { repeatedFlight, shortFlight } from "../test/support/flightLog"
import { loadWorkbookFromDisk } from "../test/support/workbook"
import { benchSpeed, benchTime } from "./figures"

/**
 * Prepares several flights as the module loads and then times single stages of the log review on
 * them, without a window. The long log serves the opening and the checks, the shaken one the
 * spectrum, the tracked one the filter model and the prediction, and the steered one the PID
 * analysis. Work that a stage merely builds on is done beforehand and not timed. A stage that can
 * fail throws, since an early exit would otherwise pass for a fast result.
 */
const LONG_LOG = 256 * 1024 * 1024
const PLAIN_CHECKS = AUTOMATIC_CHECKS.filter(({ advanced }) => !advanced).map(({ id }) => id)

const long = repeatedFlight(readLog("FLIGHT_LOG") ?? shortFlight(10), LONG_LOG)
const longDocument = openLogDocument(long)
const shaken = openLogDocument(readLog("VIBRATION_LOG") ?? shortFlight(90))
const [gyro] = extractSensorStreams(shaken.log, shaken.start).sensors.map(loadSensor)

benchSpeed("Log review: a log of 256 MiB opens", long.length, openLongLog)
benchTime(`Log review: ${PLAIN_CHECKS.length} checks of that log`, checkLongLog, { under: 5000 })
benchTime(
  "Log review: a spectrum of 60 s",
  () => gyro && computeWelchSpectrum(gyro, { start: 20, end: 80 }, 1024),
)

const tracked = openLogDocument(
  readLog("VIBRATION_LOG") ??
    shakenFlight({ seconds: 60, parameters: { INS_HNTCH_OPTS: 22 }, drift: 4 }).build(),
)
const steered = openLogDocument(steeredFlight({ seconds: 600, agility: 0.1 }).build())
const filterContext = buildFilterContext(tracked)
/**
 * In the log's own clock, unlike the ranges of the spectra, which count from the start of the log.
 * For a log that starts at 5 s this is 5 to 65, where the spectra take 0 to 60.
 */
const minute = { start: tracked.start, end: tracked.start + 60 }
const trackedSpectra = extractSensorStreams(tracked.log, tracked.start)
  .sensors.map(loadSensor)
  .map(sensor => computeWelchSpectrum(sensor, { start: 0, end: 60 }, 1024))

benchTime(
  "Log review: filter model of 60 s at 1 kHz",
  () => {
    const model = computeFilterModelResponse(
      filterContext,
      extractSensorStreams(tracked.log, 0).sensors,
      minute,
      1024,
    )
    if (!model.available) throw new Error(model.warnings[0])
  },
  { under: 500 },
)
benchTime(
  "Log review: PID analysis of 10 minutes at 400 Hz",
  () => analyzePidRange(steered, { start: 0, end: 600 }),
  { under: 2000 },
)
benchTime(
  "Log review: prediction after an edit",
  () => {
    // Only the edited parameter is handed over; the spectrum and the filter context are reused, as
    // after a single change on the screen.
    const edit = new Map([["INS_HNTCH_BW", 45]])
    const prediction = trackedSpectra[0] && predictPostFilter(trackedSpectra[0], filterContext, edit)
    if (!prediction?.available) throw new Error(prediction?.warnings[0])
  },
  { under: 50 },
)

async function openLongLog(): Promise<void> {
  let last: LogReviewReply | undefined
  // A new analyst for each round, so no round finds a log already open. Results come through the
  // callback, and the last reply decides whether the opening succeeded.
  const analyst = new LogAnalyst(reply => {
    last = reply
  })
  // Passes the whole underlying buffer, so `long` must start at its beginning and fill it.
  await analyst.handle({ id: 1, kind: "open", args: { bytes: long.buffer } })
  if (!last || !("value" in last)) throw new Error("The log did not open")
}

async function checkLongLog(): Promise<void> {
  // Inside the timed work, so whatever this load takes is part of the figure.
  await loadWorkbookFromDisk()
  // Counted from the start of the log: a document from 12 to 612 s gives 0 to 600.
  const range = { start: 0, end: longDocument.end - longDocument.start }
  const parameterDefinitions = workbookDefinitionsForLog(longDocument, range)
  const { coverage } = runAutomaticChecks(longDocument, range, { checks: PLAIN_CHECKS, parameterDefinitions })
  if (coverage.errors) throw new Error(`${coverage.errors} checks did not complete`)
}

function readLog(variable: string): Uint8Array | undefined {
  // An unset or empty variable gives undefined, and the callers' `??` then picks a made-up flight.
  // A path that cannot be read throws instead.
  const path = process.env[variable]
  return path ? readFileSync(path) : undefined
}
