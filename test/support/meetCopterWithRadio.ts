// The recorded copter with a transmitter in the pilot's hands, and a controller attached to its runtime.
import type { Scheduler } from "../../src/contracts/Scheduler"
import type { ArduPilotRuntime } from "../../src/runtime/ArduPilotRuntime"
import type { VehicleOptions } from "../vehicle/ScriptedVehicle"
import { Transmitter } from "../vehicle/Transmitter"
import { finishWrites } from "./finishWrites"
import { meetVehicle } from "./meetVehicle"
import { recordedCopter } from "./recordedCopter"

const RSSI_FIELDS = {
  RSSI_ANA_PIN: -1,
  RSSI_PIN_LOW: 0,
  RSSI_PIN_HIGH: 5,
  RSSI_CHANNEL: 0,
  RSSI_CHAN_LOW: 1000,
  RSSI_CHAN_HIGH: 2000,
}
const OF_THE_RADIO = /^(?:RC|RSSI_|FLTMODE|THR_DZ|PILOT_THR_BHV|ARMING_RUDDER)/

/** Release 4.6, with the radio's parameters only. It hides its RSSI fields as a real one does. */
export const copterWithRadio = (parameters: VehicleOptions["parameters"] = {}): VehicleOptions => ({
  version: [4, 6, 2, 255],
  parameters: {
    ...Object.fromEntries(Object.entries(recordedCopter).filter(([id]) => OF_THE_RADIO.test(id))),
    ...RSSI_FIELDS,
    ...parameters,
  },
  switches: { RSSI_TYPE: /^RSSI_/ },
})

export async function meetCopterWithRadio<Controller extends { attach(runtime: ArduPilotRuntime): void }>(
  Kind: new (scheduler: Scheduler) => Controller,
  parameters: VehicleOptions["parameters"] = {},
  options: VehicleOptions = {},
) {
  const meeting = await meetVehicle({ ...copterWithRadio(parameters), ...options })
  const { clock, vehicle, runtime } = meeting
  const transmitter = new Transmitter(vehicle)
  const controller = new Kind(clock)
  controller.attach(runtime)
  await clock.passAsync(1000)
  return {
    ...meeting,
    transmitter,
    controller,
    /** Moves the sticks, and holds them there. */
    hold: (channels: Readonly<Record<number, number>>, ms = 300) => {
      transmitter.move(channels)
      return clock.passAsync(ms)
    },
    finish: finishWrites(meeting, 1000),
  }
}
