import type { OverviewField } from "../../../contracts/pages"
import { type FieldLabel, TelemetryFieldLabels } from "./telemetryFieldLabels"

export type NamedField = {
  readonly name: string
  readonly unit: string
  readonly source: string
  /** As MAVLink has it. */
  readonly technical: string
}

/** "1:1:SERVO_OUTPUT_RAW.servos[0]": system, component, message, and the path with its field and element. */
const RAW_FIELD_ID = /^(\d+):(\d+):([^.]+)\.((.+?)(?:\[(\d+)\])?)$/

/** What the flight overview calls a reading. */
export function nameField({ id, label, source, unit }: Omit<OverviewField, "text" | "state">): NamedField {
  const parts = RAW_FIELD_ID.exec(id)
  if (!parts) return { name: TelemetryFieldLabels.quickFields[id] ?? label, unit, source, technical: source }
  const [, system, component, message = "", path, field = "", element] = parts
  const known = labelOf(message, field)
  const number = element === undefined ? "" : ` ${Number(element) + 1}`
  return {
    name: `${TelemetryFieldLabels.messages[message] ?? message} · ${known ? known[0] + number : `未收录译文 · ${path}`}`,
    unit: known?.[1] ?? (unit === "raw" ? "原始值" : unit),
    source: `系统 ${system} / 组件 ${component}`,
    technical: `${message}.${path}`,
  }
}

function labelOf(message: string, field: string): FieldLabel | undefined {
  const { fieldsByMessage, fields } = TelemetryFieldLabels
  const channel = /^chan(\d+)_raw$/.exec(field)?.[1]
  return (
    fieldsByMessage[message]?.[field] ??
    fields[field] ??
    (channel ? [`遥控通道 ${channel}`, "µs"] : undefined)
  )
}
