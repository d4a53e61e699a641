// The scripted vehicle as a board that the firmware server has builds for.
import type { ScriptedVehicle, VehicleOptions } from "../vehicle/ScriptedVehicle"

/** Makes a scripted vehicle say that it is a MatekH743. */
export function makeMatekH743(vehicle: ScriptedVehicle): ScriptedVehicle {
  vehicle.banner = [...vehicle.banner, "MatekH743 00280030 3335510E 39363634"]
  return Object.defineProperty(vehicle, "autopilotVersion", {
    value: { ...vehicle.autopilotVersion, board_version: 1013 << 16 },
  })
}

export const COPTER_4_6_0: VehicleOptions = {
  version: [4, 6, 0, 255],
  parameters: { FRAME_CLASS: ["INT8", 1], RC1_MIN: 1100 },
}

/** The first number of each request to restart: 1 plainly, 3 into the bootloader, 42 into DFU. */
export const restartsAsked = (vehicle: ScriptedVehicle): unknown[] =>
  vehicle
    .heard("COMMAND_LONG")
    .filter(({ command }) => command === 246)
    .map(({ params }) => (params as number[])[0])
