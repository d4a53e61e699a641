// Tells every controller which vehicle it speaks to: all of them are attached when a link opens, and detached
// when it ends.
import { callSafely } from "../../basics/ListenerSet"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import type { VtxConfigurationPort } from "../../screens/vtx/VtxConfigurationController"
import type { Controllers } from "../controllers"

/** A controller may look at what another one before it has already heard. */
const ATTACHED = [
  "parameterTable",
  "canWorkbench",
  "inspector",
  "osdConfiguration",
  "files",
  "firmware",
  "scripting",
  "servoConfiguration",
  "motorMixing",
  "serialConfiguration",
  "batteryConfiguration",
  "logRecording",
  "vtxConfiguration",
  "receiver",
  "flightModes",
  "failsafe",
  "flightController",
  "basicTuning",
  "noiseTuning",
  "linkSecurity",
  "positioning",
  "networkConfiguration",
  "calibration",
  "flightPlanner",
  "overview",
  "parameterReading",
] as const satisfies readonly (keyof Controllers)[]

const DETACHED = [
  "parameterTable",
  "inspector",
  "canWorkbench",
  "firmware",
  "scripting",
  "servoConfiguration",
  "motorMixing",
  "serialConfiguration",
  "batteryConfiguration",
  "logRecording",
  "vtxConfiguration",
  "osdConfiguration",
  "files",
  "receiver",
  "flightModes",
  "failsafe",
  "flightController",
  "basicTuning",
  "noiseTuning",
  "linkSecurity",
  "positioning",
  "networkConfiguration",
  "calibration",
  "flightPlanner",
  "overview",
  "parameterReading",
] as const satisfies readonly (typeof ATTACHED)[number][]

export function attachControllers(
  controllers: Controllers,
  runtime: ArduPilotRuntime,
  usbConnected: boolean,
): void {
  for (const name of ATTACHED) {
    if (name === "firmware") controllers.firmware.attach(runtime, usbConnected)
    else if (name === "vtxConfiguration") controllers[name].attach(vtxPort(runtime, controllers))
    else controllers[name].attach(runtime)
  }
}

/** One that fails keeps none of the others on a vehicle that is gone. */
export function detachControllers(controllers: Controllers): void {
  for (const name of DETACHED) callSafely(() => controllers[name].detach(), undefined)
}

function vtxPort(runtime: ArduPilotRuntime, { parameterReading }: Controllers): VtxConfigurationPort {
  return {
    get parameterRangeConfirmationAvailable() {
      return runtime.parameterRangeConfirmationAvailable
    },
    getSnapshot: () => runtime.getSnapshot(),
    subscribe: listener => runtime.subscribe(listener),
    setParameter: runtime.setParameter,
    downloadRemoteFile: path => runtime.downloadRemoteFile(path),
    writeVtxTable: runtime.writeVtxTable,
    refreshParameters: async () => {
      await parameterReading.read()
      const { error } = parameterReading.getSnapshot()
      if (error !== undefined) throw new Error(error)
    },
  }
}
