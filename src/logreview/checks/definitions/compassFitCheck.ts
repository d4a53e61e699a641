// Whether the flight is good for fitting each compass, and how much a fit would gain. It only reports.
import { errorText } from "../../../basics/errorText"
import { ARDUPILOT_WEB_TOOL_SOURCES } from "../../../basics/outsideAddresses"
import type { CheckOutcome, Evidence } from "../../../contracts/logChecks"
import { fitCompassRange } from "../../engine/compass/fitCompass"
import type { AnalysisContext } from "../AnalysisContext"
import { CATEGORIES, defineCheck, LOG_FIELDS_SOURCE, makeOutcome, skipOutcome } from "../checkDefinition"
import type { CheckStream } from "../checkSignals"

export const COMPASS_FIT_CHECK = defineCheck(
  "compass.fit",
  "现有日志能支持罗盘偏移拟合复核吗？",
  CATEGORIES.position,
  "复用MAGFit偏移模型、WMM、方向覆盖和20%保留样本验证；不自动导出或写入校准参数。",
  checkCompassFit,
  [LOG_FIELDS_SOURCE, { title: "ArduPilot MAGFit", url: `${ARDUPILOT_WEB_TOOL_SOURCES}/MAGFit` }],
)

/**
 * Each compass is fitted on its own, and the results are pooled into one outcome. A refused fit
 * adds a note and no evidence, so one good compass is enough for a report and the refusals are
 * listed beside it.
 */
function checkCompassFit(context: AnalysisContext): CheckOutcome {
  const { mode, armed } = context.scope
  if (mode === "armed" && !armed.length) return makeOutcome("NOT_APPLICABLE", "所选区间没有已知解锁时段。")
  // A stream whose instance does not convert to a whole number is dropped without a note, because
  // fitStream has to pass that number on to the fit.
  const fits = context
    .list(["MAG"])
    .filter(({ instance }) => Number.isInteger(Number(instance)))
    .map(stream => fitStream(context, stream))
  const evidence = fits.flatMap(fit => fit.evidence)
  const notes = fits.flatMap(fit => fit.notes)
  // With no evidence, the refusals themselves become the reason for skipping. The fixed text is
  // left for the case where there was no note either.
  if (!evidence.length) return skipOutcome(notes.join("；") || "缺少MAG记录及配套校准/姿态/GPS数据。")
  return makeOutcome("INFO", "罗盘拟合质量供复核，不把拟合改善直接判为校准故障。", evidence, notes)
}

function fitStream(
  { doc, range }: AnalysisContext,
  { label, instance, group }: CheckStream,
): { readonly evidence: readonly Evidence[]; readonly notes: readonly string[] } {
  const refused = (reason: string) => ({ evidence: [], notes: [`${label}：${reason}`] })
  // An exception from the fit becomes a note under this compass's label, so the remaining
  // compasses are still fitted.
  try {
    const fit = fitCompassRange(doc, range, { instance: Number(instance), model: "offset", motor: "keep" })
    // A result without beforeRms holds no measured errors. Its warnings then say why.
    if (!("beforeRms" in fit)) return refused(fit.warnings.join("；"))
    const item = (value: number, detail: string) => ({ signal: label, ...range, value, unit: "mG", detail })
    const quality = fit.valid ? "满足现有导出质量条件" : "不满足现有导出质量条件"
    const evidence = [
      { ...item(fit.beforeRms, "保留验证样本原始RMS"), groupKey: group.key, field: "MagX" },
      item(fit.afterRms, `保留验证样本拟合后RMS；${quality}；方向格 ${fit.coverage}`),
    ]
    return { evidence, notes: fit.warnings }
  } catch (error) {
    return refused(errorText(error, String(error)))
  }
}
