// Which physical sensor a stream of samples belongs to, and on which side of the filters it was taken. The log
// does not say so directly: it follows from the logging options and from how many sensors the board has.
import type { FilterStage, SensorIdentity, SensorKind, SensorSource } from "../../contracts/spectrum"
import { stableParameterValue } from "./logParameters"
import type { ParsedLog } from "./ParsedLog"

type StageOptions = {
  readonly parameter: string
  readonly post: number
  readonly preAndPost: number
  /** Together with the bit for "post", this logs both sides. */
  readonly sensorRate: number
}

const STAGE_OPTIONS: Readonly<Record<SensorSource, StageOptions>> = {
  batch: { parameter: "INS_LOG_BAT_OPT", post: 2, preAndPost: 4, sensorRate: 1 },
  raw: { parameter: "INS_RAW_LOG_OPT", post: 4, preAndPost: 8, sensorRate: 0 },
}

const SENSOR_IDS: Readonly<Record<SensorKind, readonly string[]>> = {
  gyro: ["INS_GYR_ID", "INS_GYR2_ID", "INS_GYR3_ID"],
  accel: ["INS_ACC_ID", "INS_ACC2_ID", "INS_ACC3_ID"],
}

const KIND_NAMES = { gyro: "陀螺仪", accel: "加速度计" }
const SOURCE_NAMES = { batch: "Batch", raw: "Raw" }
const STAGE_NAMES = { pre: "滤波前", post: "滤波后", unknown: "阶段未知" }

export function identifySensor(
  log: ParsedLog,
  source: SensorSource,
  sensor: SensorKind,
  instance: number,
): SensorIdentity {
  const { stage, physicalInstance } = findStage(log, source, sensor, instance)
  const place = `${KIND_NAMES[sensor]} ${(physicalInstance ?? instance) + 1}`
  return {
    id: `${source}:${sensor}:${instance}`,
    source,
    sensor,
    instance,
    ...(physicalInstance === undefined ? {} : { physicalInstance }),
    stage,
    label: `${place} · ${SOURCE_NAMES[source]} · ${STAGE_NAMES[stage]} (实例 ${instance})`,
    unit: sensor === "gyro" ? "rad/s" : "m/s²",
  }
}

function findStage(
  log: ParsedLog,
  source: SensorSource,
  sensor: SensorKind,
  instance: number,
): { readonly stage: FilterStage; readonly physicalInstance?: number } {
  const bits = STAGE_OPTIONS[source]
  const options = stableParameterValue(log, bits.parameter)
  if (options === undefined) return { stage: "unknown" }
  const post = (options & bits.post) !== 0
  const both = (options & bits.preAndPost) !== 0
  if (!both && !(post && (options & bits.sensorRate) !== 0))
    return { stage: post ? "post" : "pre", physicalInstance: instance }
  // Both sides are logged: the sensors first, then each of them once more.
  const sensors = SENSOR_IDS[sensor].filter(id => (stableParameterValue(log, id) ?? 0) > 0).length
  if (!sensors) return { stage: "unknown" }
  if (instance >= sensors) return { stage: "post", physicalInstance: instance - sensors }
  return { stage: post && !both ? "post" : "pre", physicalInstance: instance }
}

/** The same physical sensor on the other side of the filters, when there is exactly one. */
export function findOtherStage<Stream extends SensorIdentity>(
  streams: readonly Stream[],
  stream: SensorIdentity,
): Stream | undefined {
  if (stream.stage === "unknown" || stream.physicalInstance === undefined) return undefined
  const wanted = stream.stage === "pre" ? "post" : "pre"
  const [only, another] = streams.filter(
    other =>
      other.id !== stream.id &&
      other.source === stream.source &&
      other.sensor === stream.sensor &&
      other.physicalInstance === stream.physicalInstance &&
      other.stage === wanted,
  )
  return another ? undefined : only
}
