// Every parameter write of a link that would leave the documented range, or change a value by much, asks the
// user first. What is documented depends on the vehicle and its firmware. A question ends with its link.
import type { RangeConfirmationRequest } from "../../contracts/reference"
import { parameterReference } from "../../parameters/tableReference"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import { confirmParameterWrite } from "../../ui/confirmParameterWrite"

export function installParameterRangeConfirmation(runtime: ArduPilotRuntime): void {
  const context = (id: string) => parameterReference(runtime.getSnapshot(), id)
  const ask = (request: RangeConfirmationRequest) => {
    const linkGone = new AbortController()
    const unfollow = runtime.subscribe(({ connection }) => {
      if (connection.kind !== "connected") linkGone.abort()
    })
    return confirmParameterWrite(request, linkGone.signal).finally(unfollow)
  }
  runtime.setParameterRangeConfirmation(ask, context)
}
