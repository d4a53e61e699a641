// The card of the plan: what can be done with all of it, the list of its items, and the editor of one item.
import { button, card, fileChooser, html, type Markup, notice, selectField, textField } from "../../../ui/kit"
import type { FlightPlannerSnapshot } from "../FlightPlannerController"
import { isOnline, labelled } from "../PanelHost"
import { canMove, type ItemTexts } from "../plan/edits"
import {
  FENCE,
  FRAME,
  type ItemField,
  MISSION,
  type Plan,
  type PlanKind,
  plannerCommands,
} from "../plan/missionItems"
import type { EditorView } from "./PlanEditor"

const KINDS = [
  { value: MISSION, label: "飞行任务" },
  { value: FENCE, label: "电子围栏" },
]

export const FRAME_CHOICES = [
  { value: FRAME.parameters, label: "任务参数" },
  { value: FRAME.home, label: "相对 Home" },
  { value: FRAME.seaLevel, label: "海拔 AMSL" },
  { value: FRAME.terrain, label: "地形 AGL" },
]

const PARAMETER_HELP: Readonly<Record<number, string>> = {
  16: "P1 停留秒数；P2 接受半径（m）；P3 通过半径（m）；P4 航向（°）。",
  18: "P1 圈数，P3 半径（m）。",
  19: "P1 盘旋时间（s），P3 半径（m）。",
  22: "固定翼 P1 为最小俯仰角（°）；高度按所选坐标系。",
  93: "P1 等待秒数。",
  177: "P1 目标序号；P2 重复次数。",
  178: "P1 速度类型（0 空速 / 1 地速）；P2 m/s；P3 油门百分比（-1 不变）。",
  206: "P1 触发距离（m）。",
}
const GENERAL_HELP = "参数按 MAVLink 命令定义；P4 留空表示默认值（NaN），飞控可能拒绝不支持的命令。"
const FENCE_HELP = "P1：多边形顶点数 / 圆形半径（m）。编辑顶点后需重新上传。"
const HALF_WRITTEN = "上次写入未完成，飞控上可能新旧项混杂；飞行前请重新写入或读取核对。"

export function planCard(view: EditorView, snapshot: FlightPlannerSnapshot): Markup {
  const { kind, busy, texts } = view
  const offline = !isOnline(snapshot)
  const locked = offline || snapshot.armed !== false
  return card(
    {
      title: "航点配置",
      icon: "list",
      aside: selectField(KINDS, { id: "plan-kind", value: kind, "aria-label": "规划类型" }),
    },
    html`
      ${snapshot.halfWritten[kind] && notice(HALF_WRITTEN, { tone: "warning" })}
      <div class="plan-buttons">
        ${button("从飞控读取", { id: "plan-download", disabled: offline })}
        ${button("写入并校验", { id: "plan-upload", look: "primary", disabled: locked })}
        ${button("清空飞控", { id: "plan-clear", disabled: locked })}
        ${fileChooser("导入文件", { id: "plan-import", accept: ".waypoints,.txt,.json", disabled: busy })}
        ${button("导出文件", { id: "plan-export" })}
        ${button("新建规划", { id: "plan-new", disabled: busy })}
        ${labelled("默认高度 m", textField({ id: "plan-altitude", value: view.defaultAltitude }))}
        ${button("地图选点", { id: "plan-pick", look: view.tool === "add" ? "accent" : "plain", disabled: busy })}
        ${button("手动添加航点", { id: "plan-add", disabled: busy })}
      </div>
      <div class="plan-list" id="plan-list" role="group" aria-label="规划项" data-steps data-island></div>
      ${texts && itemEditor(view, texts)}`,
  )
}

const commandLabel = (command: number): string =>
  plannerCommands.find(({ id }) => id === command)?.label ?? `命令 ${command}`

/** Which row is selected is not part of this: see `PlanPanel`. */
export function planRows(plan: Plan, kind: PlanKind): Markup {
  if (plan.length === 0) return html`<p class="plan-none">规划为空，可在地图上选点、手动添加或导入文件。</p>`
  return html`${plan.map(
    ({ command, lat, lon, alt }, index) =>
      html`<button type="button" data-row="${index}" tabindex="-1"><i>${kind === MISSION && index === 0 ? "H" : index}</i><span>${commandLabel(command)}</span><small>${lat.toFixed(6)}, ${lon.toFixed(6)}</small><span>${alt.toFixed(1)} m</span></button>`,
  )}`
}

function itemEditor({ plan, kind, selected, busy }: EditorView, texts: ItemTexts): Markup {
  const isFixed = kind === FENCE || selected === 0
  const control = (name: ItemField) => ({ "data-field": name, value: texts[name] })
  const field = (label: string, name: ItemField) => labelled(label, textField(control(name)))
  const move = (label: string, step: number) =>
    button(label, { "data-move": step, disabled: busy || !canMove(plan, kind, selected, selected + step) })
  return html`
    <div class="item-editor">
      <div class="side-by-side">
        ${labelled("命令", selectField(commandChoices(plan[selected]?.command), { ...control("command"), disabled: isFixed }))}
        ${labelled("高度基准", selectField(FRAME_CHOICES, { ...control("frame"), disabled: isFixed }))}
      </div>
      <div class="side-by-side">${field("纬度 °", "lat")}${field("经度 °", "lon")}</div>
      <div class="side-by-side">${field("高度 m", "alt")}${field("自动继续 0/1", "autocontinue")}</div>
      <div class="side-by-side">${field("P1", "param1")}${field("P2", "param2")}${field("P3", "param3")}${field("P4", "param4")}</div>
      <p class="caption">${kind === FENCE ? FENCE_HELP : (PARAMETER_HELP[Number(texts.command)] ?? GENERAL_HELP)}</p>
      <div class="side-by-side">
        ${button("保存此项", { id: "item-save", look: "accent", disabled: busy })}${move("上移", -1)}${move("下移", 1)}
        ${button("删除此项", { id: "item-delete", disabled: busy })}
      </div>
    </div>`
}

function commandChoices(present: number | undefined) {
  const offered = plannerCommands.map(({ id, label }) => ({ value: id, label: `${label} · ${id}` }))
  const isOffered = present === undefined || offered.some(({ value }) => value === present)
  return isOffered ? offered : [...offered, { value: present, label: commandLabel(present) }]
}
