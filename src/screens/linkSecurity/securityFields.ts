// Finds among the vehicle's parameters those that say whose messages it accepts, and puts them into plain words.
import type { ParameterEntry } from "../../contracts/parameters"
import type { ParameterOption } from "../../contracts/profiles"
import type { TableReference, WorkbookReference } from "../../contracts/reference"
import { lookupWorkbookReference } from "../../metadata/workbook"
import { isLinkRule } from "../../parameters/linkRules"
import {
  CHANNEL_OPTIONS_DESCRIPTION,
  LINK_SECURITY_PARAMETER_DESCRIPTIONS,
  LINK_SECURITY_PARAMETER_TITLES,
  MAV_CHANNEL_OPTION_LABELS,
} from "./securityTexts"

export type LinkSecurityField = {
  readonly id: string
  readonly current: number
  readonly meta: WorkbookReference
  readonly title: string
  readonly description: string
  readonly options: readonly ParameterOption[]
}

/** A serial port that speaks MAVLink. */
export type MavlinkPort = { readonly id: string; readonly value: number }

const PLAIN_LABELS: ReadonlyMap<number, string> = new Map([
  [0, "不限制"],
  [1, "限制"],
])

export function listSecurityFields(
  parameters: readonly ParameterEntry[],
  context: TableReference | undefined,
): readonly LinkSecurityField[] {
  return parameters
    .filter(({ id, aliasedFrom }) => isLinkRule(id) && aliasedFrom === undefined)
    .map(({ id, value }) => {
      const meta = lookupWorkbookReference(id, context)
      return {
        id,
        current: value,
        meta,
        title: LINK_SECURITY_PARAMETER_TITLES[id] ?? `${id.replace("_OPTIONS", "")} 遥测通道选项`,
        description: LINK_SECURITY_PARAMETER_DESCRIPTIONS[id] ?? CHANNEL_OPTIONS_DESCRIPTION,
        options: meta.options.map(option => ({ ...option, label: labelOf(id, meta.bitmask, option) })),
      }
    })
}

export function listMavlinkPorts(parameters: readonly ParameterEntry[]): readonly MavlinkPort[] {
  return parameters
    .filter(({ id, value }) => /^SERIAL\d+_PROTOCOL$/.test(id) && (value === 1 || value === 2))
    .map(({ id, value }) => ({ id, value }))
}

function labelOf(id: string, isBitmask: boolean, { value, label }: ParameterOption): string {
  if (!isBitmask) return PLAIN_LABELS.get(value) ?? label
  return id === "MAV_OPTIONS" ? "仅接受配置的地面站来源" : (MAV_CHANNEL_OPTION_LABELS[value] ?? label)
}
