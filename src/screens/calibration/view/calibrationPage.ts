// The calibration screen's markup: the list of tools, and beside it the open one.

import { linkText } from "../../../editing/guards"
import {
  attributes,
  type Content,
  card,
  chip,
  type DockLines,
  dock,
  emptyState,
  html,
  icon,
  type Markup,
  pageHead,
} from "../../../ui/kit"
import { needsAccelerometer } from "../CalibrationController"
import type { CalibrationTool } from "../CalibrationHost"
import { compassView } from "./compassView"
import { offsetView } from "./offsetView"
import { rebootButton, type View } from "./parts"
import { accelerometerView, levelView, orientationView } from "./postureViews"
import { thermalView } from "./thermalView"

/**
 * The view alone decides what is drawn: its tool picks an entry of the list, and that entry's draw
 * function fills the work area. The same list yields the buttons, so a new tool needs one entry
 * here to appear in both places. Each button works out for itself whether it can be opened and
 * what to say below its label. The dock at the foot gathers progress, obstacles and errors, with a
 * failure passed in going before the view's own error.
 */
type ToolEntry = {
  readonly tool: CalibrationTool
  readonly number: string
  readonly label: string
  readonly draw: (view: View) => Markup
}

export const CALIBRATION_TOOLS: readonly ToolEntry[] = [
  { tool: "orientation", number: "01", label: "飞控安装方向", draw: orientationView },
  { tool: "accelerometer", number: "02", label: "加速度计六面校准", draw: accelerometerView },
  { tool: "level", number: "03", label: "加速度计水平校准", draw: levelView },
  { tool: "compass", number: "04", label: "罗盘校准", draw: compassView },
  { tool: "bias", number: "05", label: "传感器安装偏移", draw: offsetView },
  { tool: "temperature", number: "06", label: "IMU温度校准(TCAL)", draw: thermalView },
]

/**
 * Serves the verdicts of both the compass and the temperature calibration, so a value added to
 * either type needs a label here.
 */
const VERDICT_LABELS = {
  calibrated: "已校准",
  "not-calibrated": "未校准",
  unknown: "N/A",
  disabled: "未启用",
  learning: "学习已设置 / 校准中",
  enabled: "温补已启用",
  partial: "部分 IMU 温补已启用",
}

export function calibrationPage(view: View, failure: string): Markup {
  const open = CALIBRATION_TOOLS.find(({ tool }) => tool === view.tool)
  // Computed in any case, but shown only once accelVerdict is set. Until then the page head makes
  // no claim.
  const verdict =
    view.accelVerdict === "calibrated" ? chip("加速度计 · 已校准", "accent") : chip("加速度计未校准")
  return html`
    ${pageHead("传感器校准", "SENSOR CALIBRATION", "", view.accelVerdict && verdict)}
    <div class="calibration">
      <div class="card tool-list" role="group" aria-label="传感器校准次级目录">${CALIBRATION_TOOLS.map(entry => toolEntry(view, entry))}</div>
      <div class="stack work-area" tabindex="-1" data-row="${view.tool}">
        ${open ? [toolHead(view, open.label), open.draw(view)] : NO_TOOL}
      </div>
    </div>
    ${dock({ ...feedback(view), error: failure || view.error })}`
}

function toolEntry(view: View, { tool, number, label }: ToolEntry): Markup {
  const isOpen = tool === view.tool
  // Disables the button even while the verdict is still undefined; only the lock and its text wait
  // for a verdict.
  const mustWait = needsAccelerometer(tool) && view.accelVerdict !== "calibrated"
  // Before the table is read, nobody knows that the calibration is missing.
  const isLocked = mustWait && view.accelVerdict !== undefined
  // The open tool is exempt, so its own calibration doesn't disable its entry.
  const isBlocked = !isOpen && (view.active || view.locked || view.busy)
  // False for tools other than these two, which therefore get no chip.
  const verdict = tool === "compass" ? view.compass.verdict : tool === "temperature" && view.thermalVerdict
  // The order matters: a missing accelerometer calibration is named before a running one, since
  // ending the running one wouldn't unlock the tool.
  const state = isLocked
    ? html`<span role="img" aria-label="前置条件未满足">${icon("lock")}</span>未完成加速度计校准`
    : isBlocked
      ? "请先结束当前校准"
      : verdict && chip(VERDICT_LABELS[verdict], verdict === "calibrated" ? "accent" : "plain")
  const own = { "data-tool": tool, "aria-current": isOpen && "true", disabled: mustWait || isBlocked }
  return html`<button type="button" id="open-${tool}"${attributes(own)}><i>${number}</i><span>${label}<small>${state}</small></span></button>`
}

const NO_TOOL = card(
  { title: "传感器校准", icon: "compass" },
  emptyState("从左侧目录选择校准项目。", { icon: "accel" }),
)

/**
 * The reboot button sits in the head of whichever tool is open, as the need to restart isn't tied
 * to one tool.
 */
function toolHead(view: View, label: string): Content {
  // Beside a calibration that still runs, the button would say that this one is complete.
  const offersReboot = view.rebootRequired && !view.locked && !view.active
  return html`<header class="tool-head"><h2>${label}</h2>${offersReboot && rebootButton(view)}</header>`
}

function feedback(view: View): DockLines {
  const { restarting, ready, note, readinessReason } = view
  // Comes before the link check, which could otherwise report the interruption of a wanted restart
  // as a lost connection.
  if (restarting) return { progress: note }
  const blocked = linkText(view, "连接已断开，请使用右上角控件重新连接。")
  // A link problem takes precedence over the readiness reason, and the note appears only when
  // neither stands in the way.
  return blocked || !ready ? { blocked: blocked || readinessReason } : { note }
}
