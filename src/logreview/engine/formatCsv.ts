// Comma-separated text that a spreadsheet opens without running any of it as a formula.
import type { LogValue } from "../../contracts/logReview"

const STARTS_A_FORMULA = /^[=+@\-\t\r]/

export function formatCsv(rows: readonly (readonly LogValue[])[]): string {
  return rows.map(row => row.map(formatCell).join(",")).join("\r\n")
}

function formatCell(cell: LogValue): string {
  const text = typeof cell === "object" ? JSON.stringify(cell) : String(cell ?? "")
  const guarded = STARTS_A_FORMULA.test(text) && !Number.isFinite(cell) ? `'${text}` : text
  return `"${guarded.replaceAll('"', '""')}"`
}
