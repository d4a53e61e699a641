// Answers the screen's questions about one log. It lives in a worker of its own, one request at a time; a
// failed request leaves everything as it was.

import { errorText } from "../../basics/errorText"
import type {
  LogReviewArguments,
  LogReviewKind,
  LogReviewReply,
  LogReviewRequest,
  LogReviewValue,
  OpenedLog,
  SensorPair,
} from "../../contracts/logReview"
import { decodeDeviceId } from "../../metadata/decodeDeviceId"
import { loadWorkbook } from "../../metadata/workbookData"
import { workbookDefinitionsForLog } from "../checks/parameterReference"
import { listCheckDefinitions, runAutomaticChecks } from "../checks/runAutomaticChecks"
import { fitCompassRange } from "./compass/fitCompass"
import { buildFilterContext } from "./filterContext"
import { buildHardwareReport } from "./hardwareReport"
import { type LogDocument, openLogDocument } from "./LogDocument"
import { extractOnboardFftTracks } from "./onboardFft"
import type { ReportProgress } from "./ParsedLog"
import { analyzePidRange } from "./pid/analyzePid"
import { sampleBuffers } from "./sampleBuffers"
import { findOtherStage } from "./sensorIdentity"
import { extractSensorStreams, loadSensor, type StoredStream, summarizeSensor } from "./sensorStreams"
import { computeSpectrumReply } from "./spectrumReply"
import { spectrumCsv } from "./spectrumValues"

/** `moved`: memory that goes over to the receiver with the reply. */
export type PostReply = (reply: LogReviewReply, moved: ArrayBuffer[]) => void

/**
 * Entries are optional because `#answer` deals with some kinds before it looks here. Each entry
 * gets a document, so none has to check that a log is open.
 */
type Answers = {
  readonly [Kind in LogReviewKind]?: (
    args: LogReviewArguments<Kind>,
    document: LogDocument,
    report: ReportProgress,
  ) => LogReviewValue<Kind>
}

/**
 * A request goes through `handle` to `#answer`, which either works from the arguments alone or
 * picks an entry of `#answers`. Progress and the final reply carry the request's id, so the
 * receiver can tell what they belong to.
 */
export class LogAnalyst {
  readonly #post: PostReply
  #document: LogDocument | undefined
  /**
   * Taken from the open document. A sensor's id is looked up here, so ids from an earlier log need
   * not exist any more.
   */
  #sensors: readonly StoredStream[] = []

  constructor(post: PostReply) {
    this.#post = post
  }

  /**
   * Whatever is thrown while answering, also by loading the workbook, becomes an error reply, so
   * the screen does not wait in vain.
   */
  async handle(request: LogReviewRequest): Promise<void> {
    const { id } = request
    const report = (completed: number, total: number) =>
      this.#post({ id, progress: { completed, total } }, [])
    try {
      // The checks look every parameter up in it.
      if (request.kind === "auto") await loadWorkbook()
      const value = this.#answer(request, report)
      // Only a sensor pair hands its memory over; other values go out with an empty list.
      const moved = request.kind === "sensor-pair" ? sampleBuffers(value as SensorPair) : []
      this.#post({ id, value }, moved)
    } catch (error) {
      this.#post({ id, error: errorText(error, String(error)) }, [])
    }
  }

  /**
   * The first three kinds come before the check for a document: "open" creates it, and the two
   * about spectra carry all they need in their arguments. That lets a worker without a log compute
   * them.
   */
  #answer(request: LogReviewRequest, report: ReportProgress): LogReviewValue<LogReviewKind> {
    if (request.kind === "open") return this.#open(request.args, report)
    if (request.kind === "fft") return computeSpectrumReply(request.args, report)
    if (request.kind === "export-spectrum") return spectrumCsv(request.args.result)
    // Checked before the kind, so an unknown kind is told to open a log first as long as none is
    // open.
    if (!this.#document) throw new Error("请先打开日志。")
    // A kind that this version cannot answer has no entry.
    const answer = Object.hasOwn(this.#answers, request.kind) ? this.#answers[request.kind] : undefined
    if (!answer) throw new Error("未知日志操作。")
    // TypeScript cannot tell that the entry found and the arguments belong to the same kind, hence
    // the cast.
    return (answer as (...args: unknown[]) => LogReviewValue<LogReviewKind>)(
      request.args,
      this.#document,
      report,
    )
  }

  /**
   * Arrow functions in a field, so `this` is the analyst, and the sensors are read when a question
   * comes and not when the object is built.
   */
  readonly #answers: Answers = {
    // One field that is missing or not numeric throws, and with it the whole request fails.
    series: ({ fields, range, points }, document) =>
      fields.map(({ key, field }) => document.series(key, field, range, points)),
    // Pages have 100 rows: offset 200 asks for rows 200 to 299 of those in the range.
    table: ({ key, offset, range }, document) => document.table(key, offset, 100, range),
    "export-table": ({ key, range }, document) => document.exportTable(key, range),
    "export-parameters": (_, document) => document.exportParameters(),
    sensor: ({ sensor }) => loadSensor(this.#sensor(sensor)),
    "sensor-pair": ({ sensor }, document) => this.#pair(sensor, document),
    // The range limits the report alone; the device ids are decoded from the parameters of the
    // whole log.
    hardware: ({ range }, document) => ({
      ...buildHardwareReport(document, range),
      sensors: decodeDeviceId(document.parameters.map(({ name, value }) => ({ id: name, value }))),
    }),
    mag: ({ range, options }, document) => fitCompassRange(document, range, options),
    pid: ({ range, options }, document) => analyzePidRange(document, range, options),
    "auto-checks": () => listCheckDefinitions(),
    // The definitions come after the options, so they replace any that the request brought along.
    auto: ({ range, options }, document, report) =>
      runAutomaticChecks(
        document,
        range,
        { ...options, parameterDefinitions: workbookDefinitionsForLog(document, range) },
        report,
      ),
  }

  #open(source: LogReviewArguments<"open">, report: ReportProgress): OpenedLog {
    const document = openLogDocument("text" in source ? source.text : source.bytes, report)
    // Reached only when the file could be parsed. Otherwise the line above throws, and the log
    // opened before stays in use.
    this.#document = document
    const { sensors, warnings } = extractSensorStreams(document.log, document.start)
    this.#sensors = sensors
    return {
      ...document.summary(),
      sensors: sensors.map(summarizeSensor),
      warnings,
      onboardFft: extractOnboardFftTracks(document.log, document.start),
    }
  }

  /**
   * Without a recording from the other stage the reply has no `comparison` key at all, so it can
   * be spread into an "fft" request as it is.
   */
  #pair(id: string, document: LogDocument): SensorPair {
    const sensor = this.#sensor(id)
    const comparison = findOtherStage(this.#sensors, sensor)
    return {
      sensor: loadSensor(sensor),
      ...(comparison ? { comparison: loadSensor(comparison) } : {}),
      filterContext: buildFilterContext(document),
    }
  }

  #sensor(id: string): StoredStream {
    const sensor = this.#sensors.find(each => each.id === id)
    if (!sensor) throw new Error("未找到该传感器的连续采样数据。")
    return sensor
  }
}
