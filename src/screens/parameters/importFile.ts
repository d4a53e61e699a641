// A parameter file on its way into the table: checked line by line before anything of it is shown, because a
// reader that skips what it doesn't understand would import half of a broken file without a word.
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { isForOtherVehicle } from "../../parameters/backup/isForOtherVehicle"
import { isJsonText, significantLines } from "../../parameters/backup/parseBackup"
import { NUMERIC_TEXT_PATTERN } from "../../parameters/values"
import type { ParameterFileCodec } from "./ParameterFileCodec"

const LONGEST_FILE = 20_000_000
const OWN_HEAD = /^# *Corvane Configurator/
const PARAMETER_NAME = /^[A-Z][A-Z0-9_]*$/

export type ImportedParameter = { readonly id: string; readonly value: number }

export type ParameterImportFile = {
  readonly name: string
  readonly parameters: readonly ImportedParameter[]
  /** Its last line has no end, as all of ours have: the rest may be missing. */
  readonly isCutOff: boolean
}

export function readImportFile(
  codec: ParameterFileCodec,
  name: string,
  text: string,
  vehicle: RuntimeSnapshot,
): ParameterImportFile {
  if (text.length > LONGEST_FILE) throw new Error("参数文件超过 20 MB。")
  const isText = !isJsonText(text)
  if (isText) checkLines(text)
  const { parameters, firmware } = codec.parse(text)
  const seen = new Set<string>()
  for (const { id, value } of parameters) {
    if (!PARAMETER_NAME.test(id) || !Number.isFinite(value) || seen.has(id)) throw invalidItem(id)
    seen.add(id)
  }
  if (parameters.length === 0) throw new Error("参数文件为空。")
  if (isForOtherVehicle(firmware, vehicle)) throw new Error("参数文件机型与当前飞控不一致。")
  const isCutOff = isText && OWN_HEAD.test(text) && !text.endsWith("\n")
  return { name, parameters: parameters.map(({ id, value }) => ({ id, value })), isCutOff }
}

/** "NAME value", or the five fields of other ground stations: system, component, name, value, type. */
function checkLines(text: string): void {
  const seen = new Set<string>()
  for (const { number, fields } of significantLines(text)) {
    const [id, valueText] = fields.length === 2 ? fields : fields.length === 5 ? fields.slice(2) : []
    if (id === undefined || valueText === undefined || !NUMERIC_TEXT_PATTERN.test(valueText))
      throw new Error(`参数文件第 ${number} 行格式无效。`)
    if (!PARAMETER_NAME.test(id) || seen.has(id)) throw invalidItem(id)
    seen.add(id)
  }
  if (seen.size === 0) throw new Error("参数文件为空。")
}

const invalidItem = (id: string): Error => new Error(`参数文件含无效或重复项目：${id}`)
