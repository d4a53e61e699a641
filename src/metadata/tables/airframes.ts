// Frames of multicopters, by FRAME_CLASS and FRAME_TYPE.
import { type NameTable, nameOf, names } from "./nameTable"

/** Values of FRAME_CLASS. The firmware for helicopters moves nothing with any other. */
export const HELICOPTER_CLASSES: readonly number[] = [6, 11, 13]

export const FRAME_CLASS_NAMES: NameTable = names(
  "0 Undefined",
  "1 Quad",
  "2 Hexa",
  "3 Octa",
  "4 OctaQuad",
  "5 Y6",
  "6 Heli",
  "7 Tri",
  "8 SingleCopter",
  "9 CoaxCopter",
  "10 BiCopter",
  "11 Heli Dual",
  "12 DodecaHexa",
  "13 HeliQuad",
  "14 Deca",
  "15 Scripting Matrix",
  "16 6DoF Scripting",
  "17 Dynamic Scripting Matrix",
)

export const FRAME_TYPE_NAMES: NameTable = names(
  "0 Plus",
  "1 X",
  "2 V",
  "3 H",
  "4 V-Tail",
  "5 A-Tail",
  "10 Y6B",
  "11 Y6F",
  "12 BetaFlight X",
  "13 DJI X",
  "14 Clockwise X",
  "15 I",
  "18 BetaFlight X Reversed",
  "19 Y4",
)

// Helicopters and scripted frames have no fixed number of motors.
const MOTORS_OF_FRAME_CLASS: ReadonlyMap<number, number> = new Map([
  [1, 4],
  [2, 6],
  [3, 8],
  [4, 8],
  [5, 6],
  [7, 3],
  [8, 1],
  [9, 2],
  [10, 2],
  [12, 12],
  [14, 10],
])

// The Y6 is not among them: its type selects one of three motor orders.
const FRAME_CLASSES_WITHOUT_TYPE: ReadonlySet<number> = new Set([6, 7, 8, 9, 10])

export const frameClassName = (frameClass?: number): string =>
  nameOf(FRAME_CLASS_NAMES, frameClass, "Frame class")

export const frameTypeName = (frameType?: number): string => nameOf(FRAME_TYPE_NAMES, frameType, "Frame type")

/** How many motors a frame class has; nothing where that is not fixed. */
export function motorCountForFrameClass(frameClass?: number): number | undefined {
  return frameClass === undefined ? undefined : MOTORS_OF_FRAME_CLASS.get(frameClass)
}

/** Whether the autopilot ignores FRAME_TYPE for this frame class. */
export function isFrameTypeIgnored(frameClass?: number): boolean {
  return frameClass !== undefined && FRAME_CLASSES_WITHOUT_TYPE.has(frameClass)
}
