// What a check is: a question, how it is decided, and the function that decides it.
import { ARDUPILOT_SITE, copterDocs } from "../../basics/outsideAddresses"
import type {
  CheckDescription,
  CheckOutcome,
  CheckSource,
  CheckStatus,
  Evidence,
} from "../../contracts/logChecks"
import type { AnalysisContext } from "./AnalysisContext"

export type CheckDefinition = CheckDescription & {
  /** May throw: the run goes on, and the report says that the check did not complete. */
  readonly run: (context: AnalysisContext) => CheckOutcome
}

export const LOG_FIELDS_SOURCE: CheckSource = {
  title: "ArduPilot 日志字段定义",
  url: copterDocs("logmessages"),
}
export const VIBRATION_SOURCE: CheckSource = {
  title: "ArduPilot 振动与削波判读",
  url: copterDocs("common-measuring-vibration"),
}
export const LOG_DIAGNOSIS_SOURCE: CheckSource = {
  title: "ArduPilot 日志诊断指南",
  url: copterDocs("common-diagnosing-problems-using-logs"),
}
export const PARAMETER_WORKBOOK_SOURCE: CheckSource = {
  title: "项目参数工作簿（逐名核验）",
  url: "Copter_Parameters_4.6.3_vs_4.7.1.xlsx",
}
export const EKF_INNOVATION_SOURCE: CheckSource = {
  title: "ArduPilot EKF 创新检验比",
  url: `${ARDUPILOT_SITE}/dev/docs/ekf2-estimation-system.html`,
}

export const CATEGORIES = {
  log: "日志与配置",
  events: "事件与飞行",
  system: "飞控与记录",
  power: "供电与电池",
  vibration: "振动与惯性",
  position: "定位与估计",
  control: "控制与动力",
  filters: "频谱与滤波",
  pid: "PID 与响应",
} as const

export function defineCheck(
  id: string,
  question: string,
  category: string,
  method: string,
  run: CheckDefinition["run"],
  sources: readonly CheckSource[] = [LOG_FIELDS_SOURCE],
): CheckDefinition {
  return { id, question, category, method, run, sources }
}

export function makeOutcome(
  status: CheckStatus,
  summary: string,
  evidence: readonly Evidence[] = [],
  limitations: readonly string[] = [],
): CheckOutcome {
  return { status, summary, evidence, limitations }
}

export function skipOutcome(reason: string): CheckOutcome {
  return makeOutcome("SKIP", reason)
}

/** At most 3 decimals, and no zeros at the end. */
export function formatCheckNumber(value: number | undefined): string {
  return Number.isFinite(value) ? String(Number(value?.toFixed(3))) : "—"
}
