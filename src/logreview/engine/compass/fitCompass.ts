// Calibrates a compass anew from a flight. Every fifth sample is held back from the fit and judges it, so that a
// fit which only explains its own samples is not offered.
import { mean, shortestTurn, toDegrees } from "../../../basics/numbers"
import type {
  AnalysisCurve,
  CompleteMagFit,
  MagFitModel,
  MagFitOptions,
  MagFitOutline,
  MagFitRecommendation,
  MagFitResult,
} from "../../../contracts/logAnalyses"
import type { TimeRange } from "../../../contracts/logReview"
import type { LogDocument } from "../LogDocument"
import { LogView } from "../LogView"
import { recordTimes, resolveLogRange } from "../times"
import { decimateMinMax, shiftCurve } from "../traces"
import { multiplyMatrixVector, type Vector, vectorNorm } from "../vectors"
import { alignSamples, type CompassSample, difference } from "./compassSamples"
import { lookupEarthField } from "./earthField"
import { LeastSquares, solveLinearSystem } from "./leastSquares"
import {
  compassParameterNames,
  IDENTITY,
  type Matrix,
  readLoggedCalibration,
  symmetricMatrix,
  toVector,
} from "./loggedCalibration"

type Choices = Required<MagFitOptions>

type Flight = {
  readonly samples: readonly CompassSample[]
  /** One for each sample. Every direction weighs the same, however long the vehicle pointed there. */
  readonly weights: readonly number[]
  /**
   * How many different direction cells the samples fall into.
   */
  readonly directions: number
  /**
   * Compass records in the range that gave no sample.
   */
  readonly excluded: number
  readonly earth: Vector
}

/** The field is matrix · (raw + offsets) + motor · drive. */
type Calibration = { readonly matrix: Matrix; readonly offsets: Vector; readonly motor: Vector }

const MODELS = ["offset", "scale", "iron"]
const MOTOR_MODES = ["keep", "current", "throttle"]
/**
 * In order of preference: the first one with records is the default.
 */
const ATTITUDE_MESSAGES = ["ATT", "AHR2"]
const FEWEST_SAMPLES = 60
const FEWEST_DIRECTIONS = 8
const FIX_3D = 3
const AXES = [0, 1, 2] as const

/**
 * Samples 0, 5, 10 and so on. The fit and its judgement both ask by position in the sample list,
 * so errors must stay in sample order until they are filtered.
 */
const isHeldBack = (index: number) => index % 5 === 0

/** `range` and the times of the answer count from the log's start. */
export function fitCompassRange(
  document: LogDocument,
  range: TimeRange,
  options: MagFitOptions = {},
): MagFitResult {
  // The fit works on the log's own clock. The range is converted on the way in, and the curves are
  // moved back on the way out.
  const fit = fitCompass(new LogView(document), resolveLogRange(document, range), options)
  return { ...fit, curves: fit.curves.map(curve => shiftCurve(curve, -document.start)), range }
}

/** On the log's own clock. */
function fitCompass(view: LogView, range: TimeRange, options: MagFitOptions): MagFitOutline | CompleteMagFit {
  const instances = [...new Set(view.instances("MAG"))]
  // When neither message has records, the default attitude is an empty name, which is not in this
  // list and leads to the refusal below.
  const attitudes = ATTITUDE_MESSAGES.filter(name => view.rows(name).count > 0)
  const {
    instance = instances[0] ?? 0,
    attitude = attitudes[0] ?? "",
    model = "offset",
    motor = "keep",
  } = options
  if (!MODELS.includes(model) || !MOTOR_MODES.includes(motor)) throw new Error("无效的罗盘拟合选项。")
  const choices = { instance, attitude, model, motor }
  // Either a flight or the text that says why there is none; the type tells them apart.
  const flight =
    instances.includes(instance) && attitudes.includes(attitude)
      ? readFlight(view, range, choices)
      : "需要 MAG、ATT 或 AHR2 姿态及有效 GPS 位置记录。"
  if (typeof flight === "string")
    return { instances, attitudes, curves: [], recommendations: [], warnings: [flight], valid: false }
  return { instances, attitudes, ...choices, ...judgeFit(flight, solveCalibration(flight, choices), choices) }
}

/** Or the reason why the flight cannot be fitted. */
function readFlight(
  view: LogView,
  range: TimeRange,
  { instance, attitude, motor }: Choices,
): Flight | string {
  const earth = findEarthField(view, range)
  if (!earth) return "所选时段没有有效 3D GPS 位置，无法计算 WMM 参考磁场。"
  const records = view.rows("MAG", range, instance)
  // Searched for rather than read from the first record, so the order of records does not matter.
  // Without records it stays infinite.
  const first = recordTimes(records).reduce(
    (earliest, time) => Math.min(earliest, time),
    Number.POSITIVE_INFINITY,
  )
  const calibration = readLoggedCalibration(view, instance, first, range.end)
  if (typeof calibration === "string") return calibration
  const samples = alignSamples(view, records, { attitude, motor, calibration, earth })
  if (samples.length < FEWEST_SAMPLES)
    return "可对齐的健康 MAG / 姿态样本不足 60 条；需完整偏移、MOX/MOY/MOZ 和姿态记录。"

  // Cells come from the expected field, not the measured one, so an error of the compass cannot
  // pass for a change of direction.
  const cells = samples.map(({ expected }) => directionCell(expected))
  const crowds = new Map<string, number>()
  for (const cell of cells) crowds.set(cell, (crowds.get(cell) ?? 0) + 1)
  if (crowds.size < FEWEST_DIRECTIONS)
    return `方向覆盖不足（${crowds.size} 个方向格），无法给出可靠拟合。请记录包含转弯与倾斜的八字飞行。`
  // A cell with 100 samples gives each a weight of 0.01, a cell with 2 gives each 0.5. Without
  // this a long straight leg would outweigh the turns.
  const weights = cells.map(cell => 1 / (crowds.get(cell) ?? 1))
  return { samples, weights, directions: crowds.size, excluded: records.count - samples.length, earth }
}

/**
 * The first usable 3D fix in the range stands for the whole flight.
 */
function findEarthField(view: LogView, range: TimeRange): Vector | undefined {
  const records = view.rows("GPS", range)
  const [latitudes, longitudes] = [records.column("Lat"), records.column("Lng")]
  const fix = records
    .column("Status")
    .findIndex(
      (status, index) =>
        status >= FIX_3D && !Number.isNaN(latitudes[index]) && !Number.isNaN(longitudes[index]),
    )
  return fix < 0 ? undefined : lookupEarthField(latitudes[fix] as number, longitudes[fix] as number)
}

/**
 * Rounds each part of the unit direction to the nearest half: (0.6, 0, 0.8) falls into cell 1:0:2.
 */
function directionCell(field: Vector): string {
  const length = vectorNorm(field)
  return field.map(part => Math.floor((2 * part) / length + 0.5)).join(":")
}

/** The unknowns are three constants, then the matrix as far as the model has one, then the motor's three. */
function solveCalibration({ samples, weights }: Flight, { model, motor }: Choices): Calibration {
  // The sample passed here is a dummy, as only the number of factors counts. The motor's unknowns
  // start at 3 for offsets, 4 for a scale and 9 for iron.
  const firstMotor = 3 + matrixFactors(model, [0, 0, 0], 0).length
  const equations = new LeastSquares(firstMotor + (motor === "keep" ? 0 : 3))
  samples.forEach(({ raw, expected, kept, drive }, index) => {
    if (isHeldBack(index)) return
    // One equation per axis. On y with the scale model, the factors are 0, 1, 0, then raw y, then
    // 0, drive, 0.
    for (const axis of AXES) {
      const own = IDENTITY[axis]
      const factors = [...own, ...matrixFactors(model, raw, axis), ...own.map(one => one * drive)]
      // What is already known moves to the target side: the compensation that is kept and, in the
      // offset model, the raw field, whose matrix is fixed.
      const target = expected[axis] - kept[axis] - (model === "offset" ? raw[axis] : 0)
      equations.add(factors, target, weights[index] as number)
    }
  })
  const unknowns = equations.solve()
  const matrix = fittedMatrix(model, unknowns.slice(3, firstMotor))
  // The constants found are matrix · offsets, because the equations have the matrix multiplied
  // out. A constant of 36 with a scale of 0.8 therefore means an offset of 45.
  const offsets = toVector(solveLinearSystem(matrix, unknowns.slice(0, 3)))
  return { matrix, offsets, motor: toVector(unknowns.slice(firstMotor)) }
}

/**
 * Must list the factors in the order in which `fittedMatrix` reads the unknowns. For iron these
 * are xx, yy, zz, xy, xz, yz; the matrix is symmetric, so xy serves both the x and the y row.
 */
function matrixFactors(model: MagFitModel, raw: Vector, axis: 0 | 1 | 2): readonly number[] {
  if (model === "offset") return []
  if (model === "scale") return [raw[axis]]
  const [x, y, z] = raw
  const rows = [
    [x, 0, 0, y, z, 0],
    [0, y, 0, x, 0, z],
    [0, 0, z, 0, x, y],
  ] as const
  return rows[axis]
}

/**
 * The offset model has no matrix unknowns, so the scale falls back to 1.
 */
function fittedMatrix(model: MagFitModel, unknowns: readonly number[]): Matrix {
  if (model === "iron") return symmetricMatrix(toVector(unknowns), toVector(unknowns.slice(3)))
  const [scale = 1] = unknowns
  return symmetricMatrix([scale, scale, scale], [0, 0, 0])
}

function judgeFit(flight: Flight, calibration: Calibration, choices: Choices) {
  const { samples, earth, excluded } = flight
  const fitted = samples.map(sample => ({ ...sample, field: calibrated(sample, calibration) }))
  // Before is the field as logged, with the calibration of that flight; after is the raw field
  // under the new one.
  const before = Float64Array.from(fitted, ({ logged, expected }) => vectorNorm(difference(logged, expected)))
  const after = Float64Array.from(fitted, ({ field, expected }) => vectorNorm(difference(field, expected)))
  const [beforeRms, afterRms] = [heldBackRms(before), heldBackRms(after)]
  // All three must hold. With an earth field of 452 mG and an error of 50 before, the error after
  // must be below 47.5 and also below 113. The floor of 0.1 keeps a compass that is already right
  // from getting new parameters.
  const improves = beforeRms > 0.1 && afterRms < 0.95 * beforeRms && afterRms < 0.25 * vectorNorm(earth)
  const valid = improves && isPositiveDefinite(calibration.matrix)

  const time = Float64Array.from(samples, sample => sample.time)
  const curve = (id: string, value: Float64Array, unit = "mG"): AnalysisCurve => ({
    id,
    points: decimateMinMax({ time, value }),
    unit,
  })
  const lengths = Float64Array.from(fitted, ({ field }) => vectorNorm(field))
  // Turned the short way round, so going from 179° to -179° counts as 2° and not as -358°.
  const turns = Float64Array.from(fitted, ({ field, logged }) =>
    shortestTurn(bearing(field) - bearing(logged)),
  )
  // Curves are returned for a rejected fit too; just the recommendations stay empty. A warning
  // whose condition fails becomes false and is filtered out.
  return {
    samples: samples.length,
    coverage: flight.directions,
    beforeRms,
    afterRms,
    earth,
    valid,
    recommendations: valid ? recommend(calibration, choices) : [],
    warnings: [
      excluded > 0 && `${excluded} 条无健康值、校准字段或时间对齐数据的样本已排除。`,
      !valid && "保留样本误差改善不足 5%、原误差低于 0.1 mG、残余误差过大或校准矩阵无效，不提供参数导出。",
      "参考场采用与官方工具相同的 10° WMM 查表，不含日期/海拔修正。保持原罗盘安装方向；姿态或定位误差会影响结果。",
      choices.motor !== "keep" && "电机补偿类型是全部罗盘共用参数；导入前需一并核对其他罗盘的补偿系数。",
    ].filter(warning => warning !== false),
    curves: [
      curve("before", before),
      curve("after", after),
      curve("field", lengths),
      curve("yaw", turns, "°"),
    ],
  }
}

/**
 * `kept` is zero when a motor compensation is fitted, so the logged one and the new one are not
 * added together.
 */
function calibrated({ raw, kept, drive }: CompassSample, { matrix, offsets, motor }: Calibration): Vector {
  const field = multiplyMatrixVector(matrix, toVector(AXES.map(axis => raw[axis] + offsets[axis])))
  return toVector(AXES.map(axis => field[axis] + kept[axis] + motor[axis] * drive))
}

/**
 * Unweighted, unlike the fit: each held-back sample counts the same.
 */
function heldBackRms(errors: Float64Array): number {
  return Math.sqrt(mean(errors.filter((_, index) => isHeldBack(index)).map(error => error * error)))
}

function bearing([x, y]: Vector): number {
  return toDegrees(Math.atan2(y, x))
}

/** Any other matrix would mirror the field, or flatten it. */
function isPositiveDefinite([[xx, xy, xz], [, yy, yz], [, , zz]]: Matrix): boolean {
  // Tests the three leading minors, which must all be positive. A mirrored x axis has xx below 0
  // and fails at the first.
  const determinant = xx * (yy * zz - yz * yz) - xy * (xy * zz - yz * xz) + xz * (xy * yz - yy * xz)
  return xx > 0 && xx * yy - xy * xy > 0 && determinant > 0
}

/** The fit starts from the raw field, so what the model leaves out goes back to neutral. */
function recommend(
  calibration: Calibration,
  { instance, model, motor }: Choices,
): readonly MagFitRecommendation[] {
  const names = compassParameterNames(instance)
  // For the offset and scale models the diagonal goes back to 1 and the rest to 0; a fitted scale
  // is written to its own parameter instead.
  const [[xx, xy, xz], [, yy, yz], [, , zz]] = model === "iron" ? calibration.matrix : IDENTITY
  const groups: (readonly [ids: readonly string[], values: readonly number[]])[] = [
    [names.offsets, calibration.offsets],
    [[names.scale], [model === "scale" ? calibration.matrix[0][0] : 1]],
    [names.diagonal, [xx, yy, zz]],
    [names.offDiagonal, [xy, xz, yz]],
  ]
  if (motor !== "keep")
    groups.push([names.motor, calibration.motor], [["COMPASS_MOTCT"], [motor === "current" ? 2 : 1]])
  // Names and values are paired by position, so both lists of a group must keep the same axis
  // order.
  return groups.flatMap(([ids, values]) =>
    ids.map((id, index) => ({
      id,
      value: Number(values[index]?.toPrecision(8)),
      reason: "WMM 向量加权最小二乘；20% 样本保留验证，原安装方向保持。",
    })),
  )
}
