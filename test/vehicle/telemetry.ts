// What the scripted vehicle tells about itself again and again, once somebody has asked for it.
import type { ScriptedVehicle } from "./ScriptedVehicle"
import type { Fields } from "./wire"

/** A quadrotor that stands on the ground, with everything in order. */
export const atRest: Readonly<Record<string, Fields>> = {
  SYS_STATUS: {
    sensors_present: 1399979023,
    sensors_enabled: 1380031503,
    sensors_health: 1399979023,
    load: 235,
    voltage_battery: 16200,
    current_battery: 50,
    battery_remaining: 87,
  },
  GPS_RAW_INT: {
    lat: 399000000,
    lon: 1164000000,
    alt: 50090,
    eph: 121,
    epv: 200,
    fix_type: 6,
    satellites_visible: 10,
    h_acc: 300,
    v_acc: 300,
  },
  ATTITUDE: {},
  GLOBAL_POSITION_INT: { lat: 399000000, lon: 1164000000, alt: 50090, hdg: 9000 },
  RC_CHANNELS: {
    channels: [1500, 1500, 1000, 1500, 1800, 1000, 1000, 1800, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0],
    chancount: 8,
    rssi: 255,
  },
  SERVO_OUTPUT_RAW: { servos: [1000, 1000, 1000, 1000, 0, 0, 0, 0] },
  BATTERY_STATUS: {
    current_consumed: 12,
    temperature: 32767,
    voltages: [16200, ...Array<number>(9).fill(65535)],
    current_battery: 50,
    battery_remaining: 87,
  },
  SCALED_IMU: { acc: [0, 0, -1000], temperature: 4500 },
  SCALED_IMU2: { acc: [0, 0, -1000], temperature: 4500 },
  RAW_IMU: { acc: [0, 0, -1000], temperature: 4500 },
  VFR_HUD: { heading: 90 },
}

/** Sends what stands in vehicle.telemetry under this name, each period. 0 or less ends it. */
export function streamer(vehicle: ScriptedVehicle): (name: string, periodMs: number) => void {
  const streams = new Map<string, { readonly cancel: () => void }>()
  vehicle.onReboot(() => {
    for (const stream of streams.values()) stream.cancel()
    streams.clear()
  })
  return (name, periodMs) => {
    streams.get(name)?.cancel()
    streams.delete(name)
    const sayIt = () => {
      if (name === "HEARTBEAT") vehicle.beat()
      const fields = telemetryNow(vehicle, name)
      if (fields) vehicle.say(name, fields)
    }
    if (periodMs > 0) streams.set(name, vehicle.every(sayIt, periodMs))
  }
}

const TIMES: Readonly<Record<string, string>> = {
  ATTITUDE: "time_boot_ms",
  GLOBAL_POSITION_INT: "time_boot_ms",
  RC_CHANNELS: "time_boot_ms",
  SCALED_IMU: "time_boot_ms",
  SCALED_IMU2: "time_boot_ms",
}

/** What stands in vehicle.telemetry under this name, with the time since boot where the message has one. */
export function telemetryNow(vehicle: ScriptedVehicle, name: string): Fields | undefined {
  const fields = vehicle.telemetry[name]
  const field = TIMES[name]
  return fields && field ? { [field]: vehicle.upMs, ...fields } : fields
}
