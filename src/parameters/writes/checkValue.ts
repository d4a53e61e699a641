// The one check that a value passes before it leaves for the vehicle, and while it is still being typed.
import type { ParameterCheckRequest } from "../../contracts/reference"
import { validateParameterValue } from "../../metadata/validateParameterValue"
import { alteredWholeNumber } from "../values"

/** Nothing when the value may be written, else "<ID>：<reason>". */
export function checkParameterValue(request: ParameterCheckRequest): string | undefined {
  const refusal = validateParameterValue(request)
  if (refusal !== undefined) return refusal
  const received = alteredWholeNumber(request.value)
  return received === undefined
    ? undefined
    : `${request.id}：参数以 32 位浮点数传输，无法准确写入 ${request.value}，飞控会收到 ${received}。`
}
