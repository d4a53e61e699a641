// Which serial parameters there are, what a value must be, and what else a new protocol brings with it.
import { withBit } from "../../basics/bits"
import type { ParameterDraft } from "../../contracts/pages"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import type { Drafts } from "../../editing/drafts"
import { refuse } from "../../editing/guards"
import { parameterValue } from "../../editing/vehicleFacts"
import { isListed, NO_VERDICT } from "../../metadata/features/featureTable"
import { lookupSerialReference, validateSerialValue } from "../../metadata/features/serialPorts"

/** Also the order of writing: the second port switches the passthrough on. */
export const SERIAL_PASSTHROUGH_PARAMETERS = ["SERIAL_PASS1", "SERIAL_PASSTIMO", "SERIAL_PASS2"] as const
export const PASSTHROUGH_OFF = -1

export const DISPLAYPORT_PROTOCOL = 42
export const SMARTAUDIO_PROTOCOL = 37
export const TRAMP_PROTOCOL = 44
const DISPLAYPORT_OSD_TYPE = 5
const SMARTAUDIO_VTX_TYPES_BIT = 1
const TRAMP_VTX_TYPES_BIT = 2

export type SerialPlanItem = ParameterDraft & { readonly linked: boolean }
type LinkedChange = { readonly paramId: string; readonly value: number }

export const isPortParameter = (id: string): boolean =>
  /^(?:SERIAL\d+_(?:PROTOCOL|BAUD|OPTIONS)|BRD_SER\d+_RTSCTS)$/.test(id)
export const isPassthroughParameter = (id: string): boolean =>
  SERIAL_PASSTHROUGH_PARAMETERS.some(each => each === id)
/** Port 0 is the USB console, the way back when another port has gone wrong. */
export const isConsoleParameter = (id: string): boolean => /^(?:SERIAL|BRD_SER)0_/.test(id)

export type SerialCheck = {
  readonly version: string
  readonly currentValue: number | undefined
  readonly allowOutOfRange: boolean
}

/** Throws what is wrong with the value. */
export function checkSerialValue(id: string, value: number, check: SerialCheck): void {
  const reference = lookupSerialReference(id, check.version)
  if (!reference || !Number.isSafeInteger(value)) throw new Error(`${id} 缺少参数依据或数值无效。`)
  const verdict = validateSerialValue(id, value, check.version, check.currentValue, check.allowOutOfRange)
  if (verdict !== NO_VERDICT) refuse(verdict)
  else if (!isListed(value, reference.options)) throw new Error(`${id} 不在所选版本的枚举中。`)
}

/** Only what the vehicle has, and doesn't hold yet. */
export function linkedSerialProtocolChanges(
  protocol: number,
  vehicle: Pick<RuntimeSnapshot, "parameters">,
): LinkedChange[] {
  const transmitter = (bit: number) => [
    { paramId: "VTX_ENABLE", value: 1 },
    { paramId: "VTX_TYPES", value: withBit(parameterValue(vehicle, "VTX_TYPES") ?? 0, bit, true) },
  ]
  const wanted: Readonly<Record<number, LinkedChange[]>> = {
    [DISPLAYPORT_PROTOCOL]: [{ paramId: "OSD_TYPE", value: DISPLAYPORT_OSD_TYPE }],
    [SMARTAUDIO_PROTOCOL]: transmitter(SMARTAUDIO_VTX_TYPES_BIT),
    [TRAMP_PROTOCOL]: transmitter(TRAMP_VTX_TYPES_BIT),
  }
  return (wanted[protocol] ?? []).filter(
    ({ paramId, value }) => (parameterValue(vehicle, paramId) ?? value) !== value,
  )
}

/** Protocols come last, so that a port never runs a protocol whose settings are missing. */
export function planSerialChanges(
  drafts: Drafts,
  vehicle: RuntimeSnapshot,
  version: string,
): SerialPlanItem[] {
  const plan = new Map([...drafts].map(([id, draft]) => [id, { ...draft, linked: false }]))
  for (const draft of [...drafts.values()].filter(isProtocol)) {
    for (const { paramId: id, value } of linkedSerialProtocolChanges(draft.value, vehicle)) {
      const before = parameterValue(vehicle, id)
      if (before !== undefined && lookupSerialReference(id, version))
        plan.set(id, { id, before, value, linked: true })
    }
  }
  const changes = [...plan.values()].filter(({ before, value }) => before !== value)
  return [...changes.filter(item => !isProtocol(item)), ...changes.filter(isProtocol)]
}

const isProtocol = ({ id }: ParameterDraft): boolean => id.endsWith("_PROTOCOL")
