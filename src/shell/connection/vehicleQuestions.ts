// What the user is asked before the vehicle is changed: whether the propellers are off, wherever it could arm or turn
// a motor, and whether a parameter may leave its documented range or change by much. What is documented depends on the
// vehicle and its firmware. A question ends when the vehicle isn't there any more, or arms.
import { isLinkUp } from "../../editing/guards"
import { parameterReference } from "../../parameters/tableReference"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import { confirmParameterWrite } from "../../ui/confirmParameterWrite"
import { dialogs } from "../../ui/dialogs"

export function installVehicleQuestions(runtime: ArduPilotRuntime): void {
  installParameterRangeConfirmation(runtime)
  runtime.propellers.askThrough(sentence =>
    whileUnchanged(runtime, signal =>
      dialogs.confirm(sentence, { title: "桨叶确认", confirmLabel: "桨叶已拆下", signal }),
    ),
  )
}

function installParameterRangeConfirmation(runtime: ArduPilotRuntime): void {
  runtime.setParameterRangeConfirmation(
    (request, propellers) =>
      whileUnchanged(runtime, signal => confirmParameterWrite(request, signal, propellers)),
    id => parameterReference(runtime.getSnapshot(), id),
  )
}

function whileUnchanged(
  runtime: ArduPilotRuntime,
  ask: (signal: AbortSignal) => Promise<boolean>,
): Promise<boolean> {
  const ended = new AbortController()
  const { vehicleRevision } = runtime.getSnapshot()
  const unfollow = runtime.subscribe(now => {
    if (!isLinkUp(now) || now.vehicleRevision !== vehicleRevision || now.vehicle?.armed) ended.abort()
  })
  return ask(ended.signal).finally(unfollow)
}
