// Flight commands, and the modes that go with some of them. How one is sent and proven stands in CommandStep.
import type { RuntimeSnapshot } from "../../../contracts/vehicle"
import { isOtherVehicle } from "../../../editing/guards"
import { COPTER_MODE_LABELS, PLANE_MODE_LABELS } from "../../../metadata/flightModeLabels"
import { readParameterValue } from "../../../parameters/snapshotReaders"
import { MAV_CMD } from "../../../protocol/enumerations"
import type { VehicleState } from "./flightFacts"

export const FLIGHT_COMMAND = {
  takeOff: 22,
  setMode: MAV_CMD.DO_SET_MODE,
  changeSpeed: 178,
  setHome: 179,
  startLanding: 189,
  pauseOrContinue: 193,
  setCurrent: 224,
  startMission: 300,
  arm: 400,
} as const

export const COPTER_MODE = { auto: 3, guided: 4, returnHome: 6, land: 9 } as const
export const PLANE_MODE = { auto: 10, guided: 15, returnHome: 11 } as const

export const COMMAND_PARAMETERS = 7

export type FlightMode = { readonly id: number; readonly label: string }

const listed = (labels: typeof COPTER_MODE_LABELS) =>
  Object.freeze(labels.map(([id, label]) => ({ id, label })))
const isHovering = ({ id }: FlightMode) => id >= 17 && id <= 23

const COPTER_MODES = listed(COPTER_MODE_LABELS)
const QUADPLANE_MODES = listed(PLANE_MODE_LABELS)
const PLANE_MODES = Object.freeze(QUADPLANE_MODES.filter(mode => !isHovering(mode)))
const NO_MODES: readonly FlightMode[] = Object.freeze([])

/** The same list for as long as the same modes are offered. */
export function offeredModes(snapshot: RuntimeSnapshot | undefined): readonly FlightMode[] {
  // The same numbers mean other modes there.
  if (isOtherVehicle(snapshot)) return NO_MODES
  if (snapshot?.vehicle?.vehicle !== "ArduPlane") return COPTER_MODES
  return (readParameterValue(snapshot, "Q_ENABLE") ?? 0) > 0 ? QUADPLANE_MODES : PLANE_MODES
}

export type Command = { readonly id: number; readonly params: readonly number[] }

/** The mode without which the vehicle would not follow the command. */
export function requiredMode({ id, params }: Command, isPlane: boolean, mode: number | null): number | null {
  const { auto, guided } = isPlane ? PLANE_MODE : COPTER_MODE
  if (id === FLIGHT_COMMAND.takeOff) return isPlane ? null : guided
  if (id === FLIGHT_COMMAND.changeSpeed) return mode === auto ? auto : guided
  const continues = id === FLIGHT_COMMAND.pauseOrContinue && params[0] === 1
  return continues || id === FLIGHT_COMMAND.startMission ? auto : null
}

export const modeCommand = (mode: number): Command => ({ id: FLIGHT_COMMAND.setMode, params: [1, mode] })

/** Whether the vehicle is as the command would make it. Of most commands a heartbeat shows nothing. */
export function isCarriedOut(
  { id, params }: Command,
  isPlane: boolean,
  { mode, armed, isFlying }: VehicleState,
): boolean {
  const { auto } = isPlane ? PLANE_MODE : COPTER_MODE
  switch (id) {
    case FLIGHT_COMMAND.arm:
      return armed === (params[0] === 1)
    case FLIGHT_COMMAND.setMode:
      return mode === params[1]
    case FLIGHT_COMMAND.startLanding:
      return mode === auto
    case FLIGHT_COMMAND.takeOff:
      return isFlying
    case FLIGHT_COMMAND.startMission:
      return isFlying && mode === auto
    default:
      return false
  }
}

/** "返航", "降落" and "上锁". */
export function isUrgent({ id, params: [first, mode] }: Command, isPlane: boolean): boolean {
  if (id === FLIGHT_COMMAND.arm) return first === 0
  if (id === FLIGHT_COMMAND.startLanding) return isPlane
  const modes: readonly unknown[] = isPlane
    ? [PLANE_MODE.returnHome]
    : [COPTER_MODE.returnHome, COPTER_MODE.land]
  return id === FLIGHT_COMMAND.setMode && modes.includes(mode)
}
