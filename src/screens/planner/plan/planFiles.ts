// Plans as files: a mission as the waypoint text that ground stations share, a fence as JSON of our own.
import { isRecord } from "../../../basics/records"
import {
  copyItem,
  FENCE,
  type ItemField,
  type MissionItem,
  type Plan,
  validateMissionItems,
} from "./missionItems"

export const MAX_FILE_LENGTH = 2_000_000

const WAYPOINT_HEADER = "QGC WPL 110"
const FENCE_TYPE = "CorvaneFence"

/** What follows the number of a line and its mark for the current item. */
const COLUMNS = [
  "frame",
  "command",
  "param1",
  "param2",
  "param3",
  "param4",
  "lat",
  "lon",
  "alt",
  "autocontinue",
] as const satisfies readonly ItemField[]

const PARAM4_COLUMN = 2 + COLUMNS.indexOf("param4")

export function exportPlan(items: Plan): string {
  validateMissionItems(items)
  const lines = items.map((item, index) =>
    [index, index === 0 ? 1 : 0, ...COLUMNS.map(field => item[field])].join("\t"),
  )
  return `${WAYPOINT_HEADER}\n${lines.join("\n")}\n`
}

export function importPlan(text: string): Plan {
  if (text.length > MAX_FILE_LENGTH) throw new Error("任务文件过大。")
  const [header, ...lines] = text
    .trim()
    .split("\n")
    .map(line => line.trim())
  if (header !== WAYPOINT_HEADER) throw new Error(`请选择 ${WAYPOINT_HEADER} 航点文件。`)
  const numbered = lines.map((line, at) => ({ line, lineNumber: at + 2 })).filter(({ line }) => line !== "")
  const items = numbered.map(({ line, lineNumber }, index) => readItemLine(line, index, lineNumber))
  validateMissionItems(items)
  return items
}

function readItemLine(line: string, index: number, lineNumber: number): MissionItem {
  const words = line.split(/\s+/)
  const isNumber = (word: string, column: number) =>
    Number.isFinite(Number(word)) || (column === PARAM4_COLUMN && word.toLowerCase() === "nan")
  const [number, , ...values] = words.map(Number)
  if (index === 0 && number === 1)
    throw new Error("文件缺少第 0 项（计划 Home）。请在原软件中设置 Home，再重新导出。")
  if (values.length !== COLUMNS.length || number !== index || !words.every(isNumber))
    throw new Error(`第 ${lineNumber} 行：航点序号或格式无效。`)
  return copyItem(Object.fromEntries(COLUMNS.map((field, column) => [field, values[column]])) as MissionItem)
}

export const exportFence = (items: Plan): string => JSON.stringify({ type: FENCE_TYPE, items }, null, 2)

function readJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

export function importFence(text: string): Plan {
  const file = readJson(text)
  if (!isRecord(file) || file.type !== FENCE_TYPE || !Array.isArray(file.items))
    throw new Error("围栏文件格式无效。请选择由本软件导出的围栏文件。")
  // JSON has no NaN, and writes null for it.
  const items: Plan = file.items.map(item => (item?.param4 === null ? { ...item, param4: Number.NaN } : item))
  validateMissionItems(items, FENCE)
  return items
}
