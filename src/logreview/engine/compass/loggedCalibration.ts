// The calibration that a compass flew with. The fit has to undo it, to get at what the sensor itself measured.
import type { LogView } from "../LogView"
import { recordTimes } from "../times"
import type { Vector } from "../vectors"

export type Matrix = readonly [Vector, Vector, Vector]
export type LoggedCalibration = { readonly matrix: Matrix; readonly scale: number }

export const IDENTITY = symmetricMatrix([1, 1, 1], [0, 0, 0])
/** The firmware passes over a scale factor beyond this, or below its inverse. */
const LARGEST_SCALE = 1.5

export function symmetricMatrix([x, y, z]: Vector, [xy, xz, yz]: Vector): Matrix {
  return [
    [x, xy, xz],
    [xy, y, yz],
    [xz, yz, z],
  ]
}

/** `instance`: 0 is the first compass, whose names have no number. */
export function compassParameterNames(instance: number) {
  const suffix = instance === 0 ? "" : String(instance + 1)
  const axes = (kind: string) => ["X", "Y", "Z"].map(axis => `COMPASS_${kind}${suffix}_${axis}`)
  return {
    offsets: axes("OFS"),
    scale: `COMPASS_SCALE${suffix}`,
    diagonal: axes("DIA"),
    offDiagonal: axes("ODI"),
    motor: axes("MOT"),
  }
}

/** As it was from `first` to `end` on the log's own clock, or the reason why that cannot be told. */
export function readLoggedCalibration(
  view: LogView,
  instance: number,
  first: number,
  end: number,
): LoggedCalibration | string {
  const names = compassParameterNames(instance)
  const inForce = parametersInForce(view, first)
  const missing = [...names.diagonal, ...names.offDiagonal].filter(name => !inForce.has(name))
  if (missing.length) return `日志缺少原校准矩阵，无法可靠还原原始磁场：${missing.join("、")}`
  const scale = inForce.get(names.scale)
  if (scale === undefined) return `日志缺少 ${names.scale}，无法确定原缩放校准。`
  const calibration = [...names.diagonal, ...names.offDiagonal, names.scale, ...names.offsets]
  const changed = view
    .parameterChanges()
    .some(({ id, time }) => calibration.includes(id) && (time === undefined || (time > first && time <= end)))
  if (changed) return "所选区间内罗盘校准参数发生变化，请选择校准参数保持不变的区间。"

  const read = (ids: readonly string[]) => toVector(ids.map(id => inForce.get(id) ?? 0))
  const diagonal = read(names.diagonal)
  return {
    matrix: diagonal.every(value => value === 0)
      ? IDENTITY
      : symmetricMatrix(diagonal, read(names.offDiagonal)),
    scale: scale >= 1 / LARGEST_SCALE && scale <= LARGEST_SCALE ? scale : 1,
  }
}

export function toVector([x = 0, y = 0, z = 0]: readonly number[]): Vector {
  return [x, y, z]
}

/** A board writes its parameter list while other records already flow: a first record holds from the start. */
function parametersInForce(view: LogView, moment: number): ReadonlyMap<string, number> {
  const records = view.rows("PARM")
  const [names, values] = [records.texts("Name"), records.column("Value")]
  const times = recordTimes(records).map(time => (Number.isNaN(time) ? -Number.MAX_VALUE : time))
  const inOrder = [...times.keys()].sort((one, other) => (times[one] as number) - (times[other] as number))
  const inForce = new Map<string, number>()
  for (const index of inOrder) {
    const [name, value] = [names(index), values[index] as number]
    if (name === undefined || Number.isNaN(value)) continue
    if ((times[index] as number) <= moment || !inForce.has(name)) inForce.set(name, value)
  }
  return inForce
}
