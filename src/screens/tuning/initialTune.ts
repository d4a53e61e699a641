// The first tune that the screen proposes: filters, limits and voltages, and never a gain. It is more careful than
// the library's, on purpose: less thrust expo, and no filter on the D term of yaw.
import { rounded } from "../../basics/numbers"
import {
  BATTERY_CHEMISTRIES,
  hoverPrefixes,
  isBatteryChemistry,
  packVoltages,
  propellerCurves,
} from "./airframe"

/** `prop` in inches; `full` and `empty` in volts for one cell. */
export type InitialTuneInput = { readonly prop: number; readonly cells: number } & (
  | { readonly chemistry: string }
  | { readonly chemistry?: undefined; readonly full: number; readonly empty: number }
)

export type InitialTuneRow = { readonly id: string; readonly value: number; readonly reason: string }

/** More is safe only with a thrust curve that was measured. */
const HIGHEST_THRUST_EXPO = 0.75

/**
 * Four decimals also remove the tails that binary fractions leave in sums and products of
 * voltages.
 */
const row = (id: string, value: number, reason: string): InitialTuneRow => ({
  id,
  value: rounded(value, 4),
  reason,
})

/**
 * Gives rows whether or not the vehicle has the parameters; the caller marks those that it lacks.
 * `availableIds` matters only for the names of the accelerations.
 */
export function initialTuneValues(
  input: InitialTuneInput,
  availableIds: ReadonlySet<string>,
  quad: boolean,
): InitialTuneRow[] {
  const { prop, cells, chemistry } = input
  const { full, empty } = cellVoltages(input)
  // `Number.isFinite` converts nothing, so NaN, infinities and text all fail here, before any
  // curve is computed.
  const areNumbers = [prop, full, empty].every(Number.isFinite) && Number.isInteger(cells)
  if (!areNumbers || prop <= 0 || cells < 1 || empty <= 0 || full <= empty)
    throw new Error("桨径须大于 0；电池串数须为正整数；满电电压须高于空电电压。")

  const { attitude, motors } = hoverPrefixes(quad)
  const curves = propellerCurves(prop)
  const pack = packVoltages(cells, full, empty)
  // The older name takes centidegrees, the newer one degrees: 116700 becomes 1167. If the vehicle
  // has neither, the row carries the newer name.
  const acceleration = (axis: string, centidegrees: number) => {
    const reason = "Mission Planner 桨径曲线；按实际参数名区分百分之一度与度。"
    const id = `${attitude}_ACCEL_${axis}_MAX`
    return availableIds.has(id)
      ? row(id, centidegrees, reason)
      : row(`${attitude}_ACC_${axis}_MAX`, centidegrees / 100, reason)
  }
  // FLTT is the same for all axes, while the other two are given by the caller. At 10 inches the
  // gyro filter is 42 Hz, so FLTD and FLTT of roll and pitch are 21 Hz.
  const filters = (axis: string, FLTD: number, FLTE: number) =>
    Object.entries({ FLTD, FLTE, FLTT: curves.rateFilterHz }).map(([filter, hz]) =>
      row(`${attitude}_RAT_${axis}_${filter}`, hz, "Mission Planner 初始滤波公式；不修改 P/I/D 增益。"),
    )
  const fullReason = chemistry
    ? `${chemistry}：${cells} 串 × ${full} V/节。`
    : "电池串数 × 用户输入的单节满电电压。"
  const emptyReason = chemistry
    ? `${chemistry}：${cells} 串 × ${empty} V/节，用于推力电压补偿。`
    : "电池串数 × 用户输入的单节空电电压，用于推力电压补偿。"
  // Every row from BATT_ARM_VOLT to BATT_CRT_VOLT has a fixed name, whatever the prefixes are. The
  // acro yaw rate is left out for a QuadPlane; at 10 inches it is 27000 / 200 = 135.
  return [
    acceleration("R", curves.rollPitchAcceleration),
    acceleration("P", curves.rollPitchAcceleration),
    acceleration("Y", curves.yawAcceleration),
    ...filters("RLL", curves.rateFilterHz, 0),
    ...filters("PIT", curves.rateFilterHz, 0),
    ...filters("YAW", 0, 2),
    row("INS_GYRO_FILTER", curves.gyroHz, "Mission Planner 桨径拟合：max(20, round(289.22 × 桨径^-0.838))。"),
    row("INS_ACCEL_FILTER", 10, "Mission Planner 加速度计滤波初始值。"),
    row(`${attitude}_THR_MIX_MAN`, 0.1, "初次手动试飞的姿态/油门混合起点。"),
    row(`${motors}_THST_HOVER`, 0.2, "初始悬停估计；之后通过实际稳定悬停学习。"),
    row(
      `${motors}_THST_EXPO`,
      Math.min(HIGHEST_THRUST_EXPO, curves.thrustExpo),
      "Mission Planner 桨径曲线；遵循官方文档，无推力台测量时最高取 0.75。",
    ),
    row(`${motors}_BAT_VOLT_MAX`, pack.full, fullReason),
    row(`${motors}_BAT_VOLT_MIN`, pack.empty, emptyReason),
    row("BATT_ARM_VOLT", pack.arm, "Mission Planner 解锁电压公式；核对电池监测实例及实际电芯规格。"),
    row("BATT_LOW_VOLT", pack.low, "Mission Planner 低电压公式；检查既有失控保护动作。"),
    row("BATT_CRT_VOLT", pack.critical, "Mission Planner 临界电压公式；检查既有失控保护动作。"),
    ...(quad
      ? []
      : [row("ACRO_Y_RATE", curves.acroYawRate, "旧 ACRO_YAW_P 换算到 ACRO_Y_RATE；保留半秒加速关系。")]),
  ]
}

function cellVoltages(input: InitialTuneInput): { readonly full: number; readonly empty: number } {
  // Without a chemistry the input carries the two voltages itself.
  if (input.chemistry === undefined) return input
  // Only the table's own keys pass, so an inherited name such as "toString" is refused as well.
  if (!isBatteryChemistry(input.chemistry)) throw new Error("请选择支持的电池化学类型。")
  const { maxCellV, minCellV } = BATTERY_CHEMISTRIES[input.chemistry]
  return { full: maxCellV, empty: minCellV }
}
