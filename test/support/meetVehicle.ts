// A runtime and the scripted vehicle, linked on one fake clock:
//   const { clock, vehicle, runtime } = await meetVehicle({ parameters: { RC1_MIN: 1100 } })
//   vehicle.text("PreArm: Compass not healthy", 2)
//   await clock.passAsync(100)
//   expect(runtime.getSnapshot().preArmStatus.healthy).toBe(false)
import { COPTER_METADATA, PROFILES } from "../../src/metadata/profiles"
import { MavlinkCodec } from "../../src/protocol/MavlinkCodec"
import { MavlinkSession } from "../../src/protocol/MavlinkSession"
import { ArduPilotRuntime, type RuntimeOptions } from "../../src/runtime/ArduPilotRuntime"
import { connectInProcess } from "../vehicle/inProcess"
import { ScriptedVehicle, type VehicleOptions } from "../vehicle/ScriptedVehicle"
import { FakeScheduler } from "./FakeScheduler"

export type Meeting = {
  readonly clock: FakeScheduler
  readonly vehicle: ScriptedVehicle
  readonly runtime: ArduPilotRuntime
}

/** Linked, but the vehicle has not said anything yet. */
export async function linkVehicle(
  options: VehicleOptions = {},
  runtimeOptions: RuntimeOptions = {},
  clock = new FakeScheduler(),
): Promise<Meeting> {
  const vehicle = new ScriptedVehicle({ clock, ...options })
  return { clock, vehicle, runtime: await openLink(vehicle, clock, runtimeOptions) }
}

/** Each link gets a runtime of its own, as in the program. */
export async function openLink(
  vehicle: ScriptedVehicle,
  scheduler: FakeScheduler,
  options: RuntimeOptions = {},
): Promise<ArduPilotRuntime> {
  const session = new MavlinkSession(connectInProcess(vehicle), new MavlinkCodec(), undefined, { scheduler })
  const runtime = new ArduPilotRuntime(session, COPTER_METADATA, {
    scheduler,
    // A display that draws fifty times a second.
    requestFrame: draw => scheduler.schedule(draw, 20),
    metadataByVehicle: PROFILES,
    ...options,
  })
  await runtime.connect()
  return runtime
}

/** Linked and identified, with all parameters read. */
export async function meetVehicle(
  options: VehicleOptions = {},
  runtimeOptions: RuntimeOptions = {},
  clock = new FakeScheduler(),
): Promise<Meeting> {
  const meeting = await linkVehicle(options, runtimeOptions, clock)
  const { runtime } = meeting
  const ready = runtime.requestParameterList({ strategy: "parameter-protocol" })
  await clock.passAsync(2000)
  await ready
  return meeting
}
