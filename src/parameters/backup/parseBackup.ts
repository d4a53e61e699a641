// Reads parameter files: our own JSON, and any text that has a name and a value on each line, however they are
// parted and whatever stands before the name.

import { errorText } from "../../basics/errorText"
import { isRecord } from "../../basics/records"
import {
  BACKUP_APPLICATION,
  type BackupParameter,
  compareById,
  type ParameterBackup,
} from "./ParameterBackup"

export const NOT_A_BACKUP =
  "Backup file does not match the expected Corvane Configurator parameter backup schema."

/** In the heads of text files: the first name stands in ours, the others in those of other ground stations. */
const KIND_LINE = /^# *(?:Firmware|Vehicle): *(Ardu(?:Copter|Plane|Rover|Sub)|Helicopter|Fixed Wing)/m
const PARAMETER_NAME = /^[A-Z][A-Z0-9_]*$/

export function parseParameterBackup(nowMs: number, text: string): ParameterBackup {
  if (isJsonText(text)) return parseJson(text)
  const parameters = parseParameterTextFile(text)
  if (parameters.length === 0)
    throw new Error("Backup file is empty or does not contain any NAME,VALUE entries.")
  return {
    schemaVersion: 1,
    application: BACKUP_APPLICATION,
    firmware: (KIND_LINE.exec(text)?.[1] ?? "Unknown").replace("Fixed Wing", "ArduPlane"),
    exportedAt: new Date(nowMs).toISOString(),
    parameterCount: parameters.length,
    parameters,
  }
}

export const isJsonText = (text: string): boolean => /^\s*[{[]/.test(text)

/** The lines that say something, with their numbers; comments are cut off. A file may have millions. */
export function* significantLines(text: string): Iterable<{ number: number; fields: readonly string[] }> {
  for (let start = 0, number = 1; start < text.length; number++) {
    const lineEnd = text.indexOf("\n", start)
    const line = text.slice(start, lineEnd < 0 ? text.length : lineEnd)
    start += line.length + 1
    const commentAt = line.indexOf("#")
    const fields = (commentAt < 0 ? line : line.slice(0, commentAt)).match(/[^\s,]+/g)
    if (fields) yield { number, fields }
  }
}

function parseJson(text: string): ParameterBackup {
  let record: unknown
  try {
    record = JSON.parse(text)
  } catch (error) {
    throw new Error(`Backup file is not valid JSON: ${errorText(error, "Unknown parse error.")}`)
  }
  if (!isParameterBackupRecord(record)) throw new Error(NOT_A_BACKUP)
  return { ...record, parameters: [...record.parameters].sort(compareById) }
}

function isParameterBackupRecord(value: unknown): value is ParameterBackup {
  if (!isRecord(value) || value.schemaVersion !== 1 || value.application !== BACKUP_APPLICATION) return false
  const { parameters } = value
  return (
    Array.isArray(parameters) &&
    parameters.every(
      entry => isRecord(entry) && typeof entry.id === "string" && typeof entry.value === "number",
    )
  )
}

function parseParameterTextFile(text: string): readonly BackupParameter[] {
  const values = new Map<string, number>()
  for (const { number, fields } of significantLines(text)) {
    const at = fields.findIndex(field => PARAMETER_NAME.test(field))
    const [id, valueText] = at < 0 ? [] : fields.slice(at)
    const value = Number(valueText)
    if (id === undefined || !Number.isFinite(value)) continue
    if (values.has(id)) throw new Error(`Backup file lists ${id} more than once (line ${number}).`)
    values.set(id, value)
  }
  return [...values].map(([id, value]) => ({ id, value })).sort(compareById)
}
