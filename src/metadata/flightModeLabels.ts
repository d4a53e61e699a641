// What a Chinese user reads for a flight mode: its label in a list, its four letters in the status bar.

type Mode = readonly [mode: number, label: string, abbreviation: string]

const COPTER_MODES: readonly Mode[] = [
  [0, "自稳", "STAB"],
  [1, "Acro", "ACRO"],
  [2, "定高", "ALTH"],
  [3, "自动任务", "AUTO"],
  [4, "引导", "GUID"],
  [5, "悬停", "LOIT"],
  [6, "返航", "RTL"],
  [7, "绕圈", "CIRC"],
  [9, "降落", "LAND"],
  [11, "漂移", "DRIF"],
  [13, "运动", "SPRT"],
  [14, "翻滚", "FLIP"],
  [15, "自动调参", "ATUN"],
  [16, "位置保持", "PHLD"],
  [17, "刹车", "BRAK"],
  [18, "抛飞", "THRW"],
  [19, "避障", "AVOI"],
  [20, "引导无GPS", "GNGP"],
  [21, "智能返航", "SRTL"],
  [22, "FlowHold", "FHLD"],
  [23, "Follow", "FOLL"],
  [24, "ZigZag", "ZIGZ"],
  [25, "SystemID", "SYSI"],
  [26, "Autorotate", "AROT"],
  [27, "自动返航", "ARTL"],
  [28, "Turtle", "TRTL"],
]

const PLANE_MODES: readonly Mode[] = [
  [0, "手动", "MANU"],
  [1, "绕圈", "CIRC"],
  [2, "自稳", "STAB"],
  [3, "训练", "TRAN"],
  [4, "Acro", "ACRO"],
  [5, "FBWA", "FBWA"],
  [6, "FBWB", "FBWB"],
  [7, "巡航", "CRUS"],
  [8, "自动调参", "ATUN"],
  [10, "自动任务", "AUTO"],
  [11, "返航", "RTL"],
  [12, "盘旋", "LOIT"],
  [13, "起飞", "TKOF"],
  [14, "避障", "AVOI"],
  [15, "引导", "GUID"],
  [17, "Q自稳", "QSTB"],
  [18, "Q定高", "QHOV"],
  [19, "Q悬停", "QLOT"],
  [20, "Q降落", "QLND"],
  [21, "Q返航", "QRTL"],
  [22, "Q自动调参", "QATN"],
  [23, "QAcro", "QACO"],
  [24, "热气流", "THML"],
]

/** Modes that the vehicle enters by itself: they are shown, never offered. */
const PLANE_MODES_NOT_OFFERED: readonly (readonly [mode: number, abbreviation: string])[] = [
  [16, "INIT"],
  [25, "L2QL"],
]

/** In the order in which a mode change offers them. */
export const COPTER_MODE_LABELS = COPTER_MODES.map(([mode, label]) => [mode, label] as const)
export const PLANE_MODE_LABELS = PLANE_MODES.map(([mode, label]) => [mode, label] as const)

export const COPTER_MODE_ABBREVIATIONS: ReadonlyMap<number, string> = new Map(
  COPTER_MODES.map(([mode, , abbreviation]) => [mode, abbreviation]),
)
export const PLANE_MODE_ABBREVIATIONS: ReadonlyMap<number, string> = new Map([
  ...PLANE_MODES.map(([mode, , abbreviation]) => [mode, abbreviation] as const),
  ...PLANE_MODES_NOT_OFFERED,
])

/** Every vehicle but a plane is read by the copter's table. */
export function modeAbbreviation(vehicle: string | undefined, mode: number | undefined): string {
  if (mode === undefined) return "—"
  const abbreviations = vehicle === "ArduPlane" ? PLANE_MODE_ABBREVIATIONS : COPTER_MODE_ABBREVIATIONS
  return abbreviations.get(mode) ?? String(mode)
}
