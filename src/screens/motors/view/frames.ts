// What the frames are called, and which of them are offered.
import { HELICOPTER_CLASSES } from "../../../metadata/tables/airframes"
import type { MotorLayout } from "../../../metadata/tables/motorLayouts"
import { FRAME, hasFlaps, isScriptedClass } from "../motorSetup"
import type { MotorMixingSnapshot } from "../motorSnapshot"

export const FRAME_CLASS_TITLES: Readonly<Record<number, string>> = {
  0: "未配置",
  1: "四旋翼",
  2: "六旋翼",
  3: "八旋翼",
  4: "同轴八旋翼",
  5: "同轴六旋翼",
  6: "传统直升机",
  7: "三旋翼",
  8: "单旋翼",
  9: "同轴双旋翼",
  10: "双旋翼",
  11: "双旋翼直升机",
  12: "同轴十二旋翼",
  13: "四旋翼直升机",
  14: "十旋翼",
  15: "脚本矩阵",
  16: "六自由度脚本",
  17: "动态脚本矩阵",
}

const FRAME_TYPE_TITLES: Readonly<Record<number, string>> = {
  0: "十字",
  1: "X 型",
  2: "V 型",
  3: "H 型",
  4: "V 尾",
  5: "A 尾",
  6: "十字反转",
  10: "Y6B",
  11: "Y6F",
  12: "BetaFlight X",
  13: "DJI X",
  14: "顺时针 X",
  15: "I 型",
  16: "十字无偏航扭矩",
  17: "X 型无偏航扭矩",
  18: "BetaFlight X 反转",
  19: "Y4",
}

const IN_THE_MIDDLE = { x: 0, y: 0, testOrder: 0 }

/** Only to be drawn: their test order is not known. */
export const SINGLE_COAX_LAYOUTS: readonly MotorLayout[] = [
  {
    key: "8:0",
    frameClass: FRAME.single,
    frameType: 0,
    label: "Single",
    arms: [],
    motors: [{ ...IN_THE_MIDDLE, motorNumber: 5, spin: "none" }],
  },
  {
    key: "9:0",
    frameClass: FRAME.coax,
    frameType: 0,
    label: "Coax",
    arms: [],
    motors: [
      { ...IN_THE_MIDDLE, motorNumber: 5, spin: "ccw", stack: "top" },
      { ...IN_THE_MIDDLE, motorNumber: 6, spin: "cw", stack: "bottom" },
    ],
  },
]

export function motorLayoutTitle({ frameClass, frameType, label }: MotorLayout): string {
  if (frameClass === FRAME.corotating) return frameType === 14 ? "Corotating X (CW)" : "Corotating X"
  const title = FRAME_CLASS_TITLES[frameClass] ?? String(frameClass)
  return hasFlaps(frameClass) ? title : `${title} · ${FRAME_TYPE_TITLES[frameType] ?? label}`
}

export const isExpertFrameClass = (frameClass: number): boolean =>
  HELICOPTER_CLASSES.includes(frameClass) || isScriptedClass(frameClass)

export const isDocumented = ({ frameType }: MotorMixingSnapshot, layout: MotorLayout): boolean =>
  frameType.meta?.options.some(({ value }) => value === layout.frameType) === true

export const selectableLayouts = (motors: MotorMixingSnapshot): readonly MotorLayout[] =>
  [...motors.diagrams, ...SINGLE_COAX_LAYOUTS].filter(
    layout => motors.expert || (!isScriptedClass(layout.frameClass) && isDocumented(motors, layout)),
  )

export function drawnLayout({ diagram, frameClass }: MotorMixingSnapshot): MotorLayout | undefined {
  if (isScriptedClass(frameClass.value)) return undefined
  return diagram ?? SINGLE_COAX_LAYOUTS.find(layout => layout.frameClass === frameClass.value)
}
