// The link to a simulated vehicle, ready to connect.
import type { Transport } from "../contracts/link"
import { MockTransport } from "../runtime/links/MockTransport"
import type { DemoVehicle, DemoVehicleOptions } from "./DemoVehicle"
import { createDemoCopter, createDemoPlane, createDemoRover, createDemoSub } from "./demoVehicles"

/** By link kind. Every other kind is a copter. */
const VEHICLES: ReadonlyMap<
  string,
  readonly [id: string, create: (options: DemoVehicleOptions) => DemoVehicle]
> = new Map([
  ["demo-plane", ["mock-arduplane", createDemoPlane]],
  ["demo-rover", ["mock-ardurover", createDemoRover]],
  ["demo-sub", ["mock-ardusub", createDemoSub]],
])

/** Something happens often enough to be seen, and rarely enough to be read. A cadence of 0 leaves it out. */
const LIVELY: DemoVehicleOptions = { dynamicCadenceMs: 7000, guidedMotionCadenceMs: 250 }

export function createDemoTransport(kind: string, options: DemoVehicleOptions = {}): Transport {
  const [id, create] = VEHICLES.get(kind) ?? ["mock-arducopter", createDemoCopter]
  const vehicle = create({ ...LIVELY, ...options })
  return new MockTransport(id, {
    initialFrames: vehicle.initialFrames,
    respondToOutbound: vehicle.respondToOutbound,
    dynamicEmitter: vehicle.attachDynamicEmitter,
    frameIntervalMs: 2,
    responseDelayMs: 20,
    ...(options.scheduler && { scheduler: options.scheduler }),
  })
}
