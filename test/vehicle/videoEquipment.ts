// The display and the video transmitter as a stock autopilot has them: all is hidden while its switch is 0.
//   new ScriptedVehicle(stockOsd({ OSD_TYPE: 0 }))
import recorded from "../recordings/osdParameters.json"
import type { VehicleOptions } from "./ScriptedVehicle"

type Values = Readonly<Record<string, number>>

/** Screen 2 is like the recorded screen 1, but disabled. A few of its parameters are listed all the same. */
export function stockOsd(changes: Values = {}): VehicleOptions {
  const second = Object.entries(recorded)
    .filter(([id]) => id.startsWith("OSD1_"))
    .map(([id, value]) => [id.replace("OSD1_", "OSD2_"), value])
  return {
    parameters: { ...Object.fromEntries(second), ...recorded, ...changes },
    switches: { OSD_TYPE: /^OSD/, OSD2_ENABLE: /^OSD2_(?!ESC_IDX|FONT|LINK_Q|TXT_RES)/ },
  }
}

export function stockVtx(changes: Values = {}): VehicleOptions {
  const unset = { VTX_POWER: 0, VTX_CHANNEL: 0, VTX_BAND: 0, VTX_FREQ: 0, VTX_OPTIONS: 0 }
  return {
    parameters: { VTX_ENABLE: 1, ...unset, VTX_MAX_POWER: 800, ...changes },
    switches: { VTX_ENABLE: /^VTX_/ },
  }
}
