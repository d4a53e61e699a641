// An autopilot leaves the parameters of a feature out of its list while the feature's switch is 0. They are there all
// the same: asked for or written by name, they are answered with the index 65535. Once the switch is on, the count in
// every answer is larger, and the next list has them.
//   new ScriptedVehicle({ parameters: { RSSI_TYPE: 0, RSSI_CHANNEL: 8 }, switches: { RSSI_TYPE: /^RSSI_/ } })
import type { VehicleParameter } from "./parameters"

/** For each switch, the names that it hides. It never hides itself. */
export type ParameterSwitches = Readonly<Record<string, RegExp>>

export function listedParameters(
  parameters: ReadonlyMap<string, VehicleParameter>,
  switches: ParameterSwitches,
): ReadonlyMap<string, VehicleParameter> {
  const off = Object.entries(switches).filter(([name]) => parameters.get(name)?.value === 0)
  if (off.length === 0) return parameters
  const isHidden = (name: string) =>
    off.some(([switchName, hides]) => name !== switchName && hides.test(name))
  return new Map([...parameters].filter(([name]) => !isHidden(name)))
}
