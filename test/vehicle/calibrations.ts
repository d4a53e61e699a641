// Teaches the scripted vehicle to calibrate as a real one does:
//   const copter = new ScriptedVehicle({ parameters: { ...recordedCopter, ...SENSOR_IDS }, switches: SENSOR_SWITCHES })
//   const postures = teachPostures(copter)
//   teachTemperature(copter)
import type { ParameterSwitches } from "./hiddenParameters"
import { PARAMETER_TYPES, type ParameterInput } from "./parameters"
import type { ScriptedVehicle } from "./ScriptedVehicle"

const axes = (base: string) => Object.fromEntries(["X", "Y", "Z"].map(axis => [`${base}_${axis}`, 0]))

/** One IMU and two compasses, the second of them first in priority, and what is not listed while it is off. */
export const SENSOR_IDS: Readonly<Record<string, ParameterInput>> = {
  INS_ACC_ID: ["INT32", 2753028],
  COMPASS_DEV_ID: ["INT32", 97539],
  COMPASS_DEV_ID2: ["INT32", 131874],
  COMPASS_DEV_ID3: ["INT32", 0],
  COMPASS_PRIO1_ID: ["INT32", 131874],
  COMPASS_PRIO2_ID: ["INT32", 97539],
  INS_TCAL1_TMIN: 0,
  INS_TCAL1_TMAX: 0,
  ...axes("RNGFND1_POS"),
}

export const SENSOR_SWITCHES: ParameterSwitches = {
  INS_TCAL1_ENABLE: /^INS_TCAL1_/,
  RNGFND1_TYPE: /^RNGFND1_/,
}
export const FACTORY_FRESH = axes("INS_ACCOFFS")

/** The vehicle changes a parameter itself, and says so unasked. */
export function saveParameter(vehicle: ScriptedVehicle, name: string, value: number): void {
  vehicle.setParameter(name, value)
  vehicle.say("PARAM_VALUE", {
    param_id: name,
    param_value: value,
    param_type: PARAMETER_TYPES[vehicle.parameters.get(name)?.type ?? "REAL32"],
    param_count: vehicle.listedParameters.size,
    param_index: 65535,
  })
}

/** In m/s². */
export function feel(vehicle: ScriptedVehicle, ...acceleration: readonly number[]): void {
  vehicle.telemetry.SCALED_IMU = {
    acc: acceleration.map(mss => Math.round(mss / 0.00980665)),
    temperature: 4500,
  }
}

const SUCCEEDED = 16777215
const FAILED = 16777216

/**
 * It calibrates its gyros before it answers, repeats its request or its result every second, never gives up, and
 * goes on at the old posture when it is started again. Until then it refuses to level.
 */
export function teachPostures(vehicle: ScriptedVehicle) {
  const habits = { answerAfterMs: 0, fails: false, levelResult: 0 }
  let position = 0
  const isAsking = () => position >= 1 && position <= 6
  const repeat = () => position && vehicle.say("COMMAND_LONG", { command: 42429, params: [position] })
  vehicle.every(repeat, 1000)
  vehicle.onReboot(() => {
    position = 0
  })
  vehicle.onCommand(241, ([, , , , accelerometer]) => {
    if (accelerometer !== 1) return isAsking() ? 1 : habits.levelResult
    vehicle.later(() => {
      vehicle.acknowledge(241, 0, { system: 0, component: 0 })
      if (!isAsking()) position = 1
      repeat()
    }, habits.answerAfterMs)
    return undefined
  })
  vehicle.on("COMMAND_ACK", () => {
    if (!isAsking()) return
    if (position < 6) position++
    else {
      position = habits.fails ? FAILED : SUCCEEDED
      vehicle.text(habits.fails ? "Calibration FAILED" : "Calibration successful")
      if (!habits.fails) for (const name of Object.keys(FACTORY_FRESH)) saveParameter(vehicle, name, 0.02)
    }
    repeat()
  })
  return habits
}

/** It learns only after a restart, and overwrites its target on the way. */
export function teachTemperature(vehicle: ScriptedVehicle, startsAfterMs = 3100) {
  vehicle.onReboot(() =>
    vehicle.later(() => {
      if (vehicle.parameters.get("INS_TCAL1_ENABLE")?.value !== 2) return
      vehicle.text("TCAL[1]: started calibration t=20.0C tmax=40.0C", 4)
      saveParameter(vehicle, "INS_TCAL1_TMAX", 30.9)
    }, startsAfterMs),
  )
  return {
    complete() {
      saveParameter(vehicle, "INS_TCAL1_ENABLE", 1)
      vehicle.text("TCAL[1]: completed calibration tmin=20.0 tmax=40.1", 4)
    },
  }
}
