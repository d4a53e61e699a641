// Every parameter write of a link that would leave the documented range, or change a value by much, asks the
// user first. What is documented depends on the vehicle and its firmware.
import { parameterReference } from "../../parameters/tableReference"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import { confirmParameterWrite } from "../../ui/confirmParameterWrite"

export function installParameterRangeConfirmation(runtime: ArduPilotRuntime): void {
  const context = (id: string) => parameterReference(runtime.getSnapshot(), id)
  runtime.setParameterRangeConfirmation(confirmParameterWrite, context)
}
