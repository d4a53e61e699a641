// Every parameter write of a link that would leave the documented range, or change a value by much, asks the
// user first. What is documented depends on the vehicle and its firmware.
import type { TableReference } from "../../contracts/reference"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { workbookContextFromFirmware } from "../../metadata/workbookContext"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import { confirmParameterWrite } from "../../ui/confirmParameterWrite"

export function installParameterRangeConfirmation(runtime: ArduPilotRuntime): void {
  runtime.setParameterRangeConfirmation(confirmParameterWrite, id => rangeContext(runtime.getSnapshot(), id))
}

/** The monitor of a battery decides what its other parameters mean. */
export function rangeContext(
  { vehicle, hardware, parameters }: Pick<RuntimeSnapshot, "vehicle" | "hardware" | "parameters">,
  parameterId: string,
): TableReference | undefined {
  const reference = workbookContextFromFirmware(vehicle?.vehicle, hardware.board?.firmwareVersion)
  const battery = /^BATT\d*(?=_)/.exec(parameterId)?.[0]
  const monitor = battery && parameters.find(({ id }) => id === `${battery}_MONITOR`)?.value
  return reference && typeof monitor === "number" ? { ...reference, monitor } : reference
}
