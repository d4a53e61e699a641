// The fitted compass parameters as a file. It is made only when the workbook knows and accepts every one of them.
import type { MagFitRecommendation, MagFitResult } from "../../../contracts/logAnalyses"
import type { TableReference } from "../../../contracts/reference"
import { lookupWorkbookReference, validateWorkbookValue } from "../../../metadata/workbook"

export function parameterProblem(
  { id, value }: MagFitRecommendation,
  context: TableReference | undefined,
): string | undefined {
  if (!context) return "请选择日志机型和版本"
  if (!lookupWorkbookReference(id, context).available) return "参数工作簿未收录该版本"
  return validateWorkbookValue(id, value, context)
}

/** Nothing when any value has a problem. */
export function magFitParameterFile(
  fileName: string,
  { valid, recommendations }: Pick<MagFitResult, "valid" | "recommendations">,
  context: TableReference | undefined,
): string | undefined {
  if (!valid || !context || recommendations.some(each => parameterProblem(each, context))) return undefined
  // After a line break, the rest of the name would be read as a parameter.
  const head = `# ${fileName.replace(/[\p{Cc}\p{Zl}\p{Zp}]/gu, "")} · ${context.vehicle} ${context.version}`
  return [head, ...recommendations.map(({ id, value }) => `${id},${value}`), ""].join("\n")
}
