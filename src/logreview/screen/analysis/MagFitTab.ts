// The compass tab: fits one compass to the flight, shows what that gains, and offers its parameters as a file.
// Nothing here writes to a vehicle.
import type { MagFitModel, MagFitMotor, MagFitOptions, MagFitResult } from "../../../contracts/logAnalyses"
import type { TableReference } from "../../../contracts/reference"
import { firmwareRange, NEWEST_LINE, RELEASE_LINES } from "../../../metadata/releases"
import { unitSymbol } from "../../../metadata/unitSymbols"
import { lookupWorkbookReference } from "../../../metadata/workbook"
import { button, type Content, html, type Markup } from "../../../ui/kit"
import { logWorkbookContext } from "../logFacts"
import type { ReviewFrame, ReviewTab } from "../ReviewTab"
import type { AnalysisSheet } from "./AnalysisSheet"
import { ExtraAnalysisView } from "./ExtraAnalysisView"
import { magFitParameterFile, parameterProblem } from "./magFitParameters"
import {
  analysisTable,
  choiceField,
  codeColumn,
  formatNumber,
  labelled,
  note,
  numberColumns,
  warningLines,
} from "./pieces"

/** An empty attitude leaves the choice to the fit. */
type Choices = Required<MagFitOptions>

/** Which workbook the fitted values are checked against. */
type Workbook = {
  /**
   * Empty while no vehicle is chosen. `contextOf` then gives no context, and `parameterProblem`
   * objects to every value.
   */
  readonly vehicle: TableReference["vehicle"] | ""
  readonly version: TableReference["version"]
}

/**
 * The keys come back as the value of the select and are cast to `MagFitModel` unchecked, so they
 * must be members of that type. The same holds for the motor modes and `MagFitMotor`.
 */
const MODELS = labelled({ offset: "偏移", scale: "偏移 + 缩放", iron: "偏移 + 软铁矩阵" })
const MOTOR_MODES = labelled({ keep: "保留原补偿", current: "拟合电流补偿", throttle: "拟合油门补偿" })
const VEHICLES = labelled({ "": "请选择", Copter: "ArduCopter", Plane: "ArduPlane" })
const VERSIONS = RELEASE_LINES.map(line => ({ value: line, label: firmwareRange(line) }))
/**
 * The version is set even here, so that choosing a vehicle alone already makes a complete context.
 */
const NO_WORKBOOK: Workbook = { vehicle: "", version: NEWEST_LINE }

/**
 * The choices and the workbook live in this closure as long as the tab does. A changed choice asks
 * the worker again; a changed workbook only judges the same fit anew.
 */
export function createMagFitTab(frame: ReviewFrame): ReviewTab {
  // The instance counts from zero, though the list shows it from one.
  let choices: Choices = { instance: 0, attitude: "", model: "offset", motor: "keep" }
  let workbook = NO_WORKBOOK

  // The choices are replaced before the run starts, because `analyze` reads them at that moment.
  const choose = (changed: Partial<Choices>) => {
    choices = { ...choices, ...changed }
    void view.run()
  }
  const useWorkbook = (changed: Partial<Workbook>) => {
    // An empty vehicle is not nullish, so taking the choice back reaches the test as "" and
    // restores `NO_WORKBOOK`, version included. A version changed while no vehicle is chosen ends
    // there too. With Copter chosen, a new version keeps Copter.
    workbook = (changed.vehicle ?? workbook.vehicle) ? { ...workbook, ...changed } : NO_WORKBOOK
    view.redraw()
  }
  // Takes the present result and not `lastResult`, so nothing can be exported while a new fit is
  // awaited. `magFitParameterFile` checks the values once more and gives nothing if one is
  // refused.
  const exportParameters = () => {
    const { fileName } = frame.review.getSnapshot()
    const text = view.result && magFitParameterFile(fileName, view.result, contextOf(workbook))
    if (text) frame.saveText("-mag.param", text)
  }
  // The type is written out because the initializer refers to `view` itself. Those references
  // stand inside functions that run only after the constructor has returned.
  const view: ExtraAnalysisView<MagFitResult> = new ExtraAnalysisView(frame, {
    id: "mag",
    title: "MAGFit 飞行罗盘校准",
    analyze: range => {
      // An empty attitude is left out of the question altogether, not sent as an empty string.
      const { attitude, ...others } = choices
      return frame.review.analyze("mag", range, attitude ? choices : others)
    },
    // The controls are filled from the last result, so the lists of compasses and attitudes do not
    // empty during a run. The fit below them is drawn only from the present result.
    draw: (fit, sheet) => [
      fitControls(choices, view.lastResult),
      fit && renderMagFitView(fit, workbook, sheet),
    ],
    // Compass and attitude belong to the old log and go back to their defaults, while model and
    // motor mode stay. The workbook is taken from the new log where its facts allow it, else none
    // is chosen. No run starts here.
    reset: ({ summary }) => {
      choices = { ...choices, instance: 0, attitude: "" }
      workbook = (summary && logWorkbookContext(summary)) ?? NO_WORKBOOK
    },
    on: {
      "change #lr-extra-instance": ({ value }) => choose({ instance: Number(value) }),
      "change #lr-extra-attitude": ({ value = "" }) => choose({ attitude: value }),
      "change #lr-extra-model": ({ value }) => choose({ model: value as MagFitModel }),
      "change #lr-extra-motor": ({ value }) => choose({ motor: value as MagFitMotor }),
      "change #lr-extra-vehicle": ({ value }) => useWorkbook({ vehicle: value as Workbook["vehicle"] }),
      "change #lr-extra-version": ({ value }) => useWorkbook({ version: value as Workbook["version"] }),
      "click [data-extra=params]": exportParameters,
    },
  })
  return view.tab
}

/**
 * The one place where an empty vehicle turns into a missing context, which is what the checks test
 * for.
 */
function contextOf({ vehicle, version }: Workbook): TableReference | undefined {
  return vehicle ? { vehicle, version } : undefined
}

function fitControls({ instance, attitude, model, motor }: Choices, fit: MagFitResult | undefined): Markup {
  // The one that was asked for stays in the list: otherwise a log without it would offer no way to another.
  const instances = fit ? [...new Set([...fit.instances, instance])] : []
  // Instance 0 is offered as "罗盘 1"; the value sent back remains 0.
  const compasses = instances.map(value => ({ value, label: `罗盘 ${value + 1}` }))
  return html`
    <div class="card lr-toolbar">
      ${choiceField("罗盘", "lr-extra-instance", compasses, instance)}
      ${choiceField("姿态来源", "lr-extra-attitude", fit?.attitudes ?? [], attitude)}
      ${choiceField("拟合项", "lr-extra-model", MODELS, model, "medium")}
      ${choiceField("电机补偿", "lr-extra-motor", MOTOR_MODES, motor, "medium")}
    </div>`
}

function renderMagFitView(fit: MagFitResult, workbook: Workbook, sheet: AnalysisSheet): Markup {
  // Only a fit that carries `beforeRms` has error figures. For another one the counts fall back to
  // 0, but its warnings, curves and recommendations are still drawn.
  const complete = "beforeRms" in fit ? fit : undefined
  const errors = `${formatNumber(complete?.beforeRms)} → ${formatNumber(complete?.afterRms)} mG`
  return html`
    ${warningLines(fit.warnings, fit.valid ? "plain" : "warning")}
    <p class="lr-note lr-verdict">有效样本 ${complete?.samples ?? 0} · 方向格 ${complete?.coverage ?? 0} · 保留验证 RMS ${errors}</p>
    ${fit.curves.length > 0 && fitCharts(fit, sheet)}
    ${reviewMagFitParameters(fit, workbook, sheet)}`
}

function fitCharts({ curves }: MagFitResult, sheet: AnalysisSheet): Markup {
  // Picks all curves with one id and names them for the legend. If there are none, `sheet.chart`
  // puts a note in place of the chart.
  const trace = (id: string, label = id) =>
    curves.filter(curve => curve.id === id).map(curve => ({ ...curve, label }))
  return html`
    ${sheet.chart("磁场向量误差", [...trace("before", "原校准"), ...trace("after", "拟合后")], { yLabel: "mG" })}
    <div class="columns">
      ${sheet.chart("拟合后磁场长度", trace("field"), { yLabel: "mG" })}
      ${sheet.chart("水平磁场方位变化", trace("yaw"), { yLabel: "°" })}
    </div>
    ${note("方位变化为水平磁场向量的变化，不是飞控姿态解算后的航向。")}`
}

function reviewMagFitParameters(
  { recommendations }: MagFitResult,
  workbook: Workbook,
  sheet: AnalysisSheet,
): Content {
  // Without recommendations the whole card is missing, and with it the choice of vehicle and
  // version, which serves only to check them.
  if (!recommendations.length) return undefined
  const context = contextOf(workbook)
  // Kept in the order of the recommendations, since the rows look their problem up by index.
  const problems = recommendations.map(each => parameterProblem(each, context))
  // The fitted value is rounded to eight decimals for display, and `Number` drops the trailing
  // zeros: 44.5 becomes "44.50000000" and then "44.5". The exported file has the unrounded value.
  // A problem takes the place of the reason.
  const rows = recommendations.map(({ id, value, reason }, index) => {
    const { unit, range } = lookupWorkbookReference(id, context)
    const problem = problems[index]
    const verdict = problem ? html`<span class="lr-problem">${problem}</span>` : reason
    return [
      id,
      String(Number(value.toFixed(8))),
      `${unitSymbol(unit) || "未注明"} / ${range || "未注明"}`,
      verdict,
    ]
  })
  // A single refused value blocks the export of all, as `magFitParameterFile` would refuse the
  // whole file anyway.
  const disabled = problems.some(Boolean)
  return sheet.card(
    "拟合参数 · 审阅后导出",
    html`
      <div class="lr-toolbar">
        ${choiceField("日志机型", "lr-extra-vehicle", VEHICLES, workbook.vehicle)}
        ${choiceField("日志版本", "lr-extra-version", VERSIONS, workbook.version)}
      </div>
      ${analysisTable("拟合参数", [codeColumn("参数"), ...numberColumns("拟合值"), "单位 / 范围", "检查"], rows)}
      <div class="card-foot">
        ${button("导出校准参数 .param", { look: "primary", icon: "download", "data-extra": "params", disabled })}
        <p>参数按工作簿逐名逐版本核对；缺少定义或超出范围时禁止导出。仅生成文件，不自动写入飞控。</p>
      </div>`,
  )
}
