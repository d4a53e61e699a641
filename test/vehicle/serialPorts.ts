// What a real vehicle does on its serial ports: it takes a signing key, and joins two ports for a while.
import type { ScriptedVehicle } from "./ScriptedVehicle"

/** With a key it signs at once, a minute ahead. Its first port, USB, still obeys whoever has no key or a wrong one. */
export function takeSigningKeys(vehicle: ScriptedVehicle, port: "usb" | "radio"): void {
  vehicle.obeysUnsigned = port === "usb"
  vehicle.signsAheadMs = 60_000
  vehicle.on("SETUP_SIGNING", ({ secret_key }) => {
    const key = secret_key as Uint8Array
    vehicle.signingKey = key.some(byte => byte !== 0) ? key : undefined
  })
}

/** The next passthrough begins a second after its echo. When its time is up the vehicle says so, unasked. */
export async function timePassthrough(vehicle: ScriptedVehicle): Promise<void> {
  await vehicle.nextHeard("PARAM_SET", ({ param_id }) => param_id === "SERIAL_PASS2")
  const seconds = vehicle.parameters.get("SERIAL_PASSTIMO")?.value ?? 0
  vehicle.later(
    () => {
      vehicle.setParameter("SERIAL_PASS2", -1)
      const told = { param_id: "SERIAL_PASS2", param_value: -1, param_type: 2, param_index: 65535 }
      vehicle.say("PARAM_VALUE", { ...told, param_count: vehicle.listedParameters.size })
    },
    1000 + seconds * 1000,
  )
}
