// The RC library: tables and plain functions about channels and their functions, in named groups. Nothing here keeps
// state or touches a vehicle; what prepares a change answers draft values.
import { libraryClock } from "../../../runtime/libraryClock"
import { createRcExerciseKit } from "./exercises/createRcExerciseKit"

export * as armSwitchTools from "./armSwitch"
export * as channelClaimTools from "./channelClaims"
export * as fiberModeTools from "./fiberMode"
export * as flightModeOptionTools from "./flightModeOptions"
export { FLIGHT_MODE_SLOTS, flightModeSlotForPwm } from "./flightModeSlots"
export * as rcCalibrationTools from "./rcCalibration"
export * as rcFunctionTools from "./rcFunctions"
export * as rcLogicTools from "./rcLogic"
export * as rcMixerTools from "./rcMixer"
export * as stickDirectionTools from "./stickDirection"
export * as stickRoleTools from "./stickRoles"

export const rcExerciseKit = createRcExerciseKit(libraryClock)
