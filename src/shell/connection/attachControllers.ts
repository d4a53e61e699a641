// Tells every controller which vehicle it speaks to: whoever has an `attach` gets each new link, and is detached when it
// ends. So a new controller needs no word here.
import { callSafely } from "../../basics/ListenerSet"
import { FirmwareUpdateController } from "../../firmware/update/FirmwareUpdateController"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import {
  VtxConfigurationController,
  type VtxConfigurationPort,
} from "../../screens/vtx/VtxConfigurationController"
import type { Controllers } from "../controllers"

export function attachControllers(
  controllers: Controllers,
  runtime: ArduPilotRuntime,
  usbConnected: boolean,
): void {
  for (const controller of Object.values(controllers)) {
    if (controller instanceof VtxConfigurationController) controller.attach(vtxPort(runtime, controllers))
    else if (controller instanceof FirmwareUpdateController) controller.attach(runtime, usbConnected)
    else if ("attach" in controller) controller.attach(runtime)
  }
}

/** One that fails keeps none of the others on a vehicle that is gone. */
export function detachControllers(controllers: Controllers): void {
  for (const controller of Object.values(controllers))
    if ("detach" in controller) callSafely(() => controller.detach(), undefined)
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
