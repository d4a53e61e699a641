// One group of tuned parameters. A control shows its draft until that is confirmed, and else the vehicle's value.
import { hasBit } from "../../../basics/bits"
import { copterDocs, planeDocs } from "../../../basics/outsideAddresses"
import type { TuningField, TuningGroupId } from "../../../contracts/tuning"
import {
  fieldRow,
  fieldRows,
  html,
  type Markup,
  type ParameterControl,
  parameterControl,
} from "../../../ui/kit"
import { isQuickTuneId } from "../tuningGroups"
import { optionLabel } from "./optionLabels"
import type { TuningView } from "./pageState"
import { isPlane, link, tuningCard } from "./parts"
import { CONFLICT_TEXT } from "./review"
import { valueText } from "./valueTexts"

export const TUNING_GROUP_DOC_PAGES: Readonly<Partial<Record<TuningGroupId, string>>> = Object.freeze({
  acro: "input-shaping",
  angle: "input-shaping",
  alt: "altholdmode",
  loiter: "loiter-mode",
  waypoint: "auto-mode",
  rtl: "rtl-mode",
  performance: "common-imu-notch-filtering",
  roll: "ac_rollpitchtuning",
  pitch: "ac_rollpitchtuning",
  yaw: "ac_rollpitchtuning",
  autotune: "autotune",
  quick: "quiktune",
})

export function groupCard(view: TuningView, group: TuningGroupId): Markup {
  const page = TUNING_GROUP_DOC_PAGES[group]
  const aside = page && link("调参说明", isPlane(view) ? planeDocs("tuning-quickstart") : copterDocs(page))
  const rows = view.tuning.fields.filter(field => field.group === group).map(field => row(view, field))
  return tuningCard(
    view,
    { key: group, title: groupTitle(view, group), aside },
    rows.length > 0 ? fieldRows(rows) : html`<p class="hint">当前飞控未提供此组参数。</p>`,
  )
}

function groupTitle(view: TuningView, group: TuningGroupId): string {
  if (group === "quick") return "QuickTune 参数"
  if (group === "loiter") return isPlane(view) ? "Loiter 盘旋" : "Loiter 定点悬停"
  if (group === "alt" && isPlane(view)) return "TECS 高度 / 空速控制"
  return view.tuning.groups.find(([id]) => id === group)?.[1] ?? group
}

function row({ tuning, locked }: TuningView, field: TuningField): Markup {
  const { id, meta, editable } = field
  const draft = tuning.drafts.find(draft => draft.id === id && draft.status !== "confirmed")
  const value = draft?.value ?? field.current
  const control = { id, value, meta, disabled: locked || !editable, optionText: optionLabel }
  const isChoice = meta.options.length > 0 && meta.range === ""
  return fieldRow(
    {
      label: field.title,
      code: id,
      for: `param-${id}`,
      state: draft && (draft.conflict ? "invalid" : "pending"),
      note: editable ? draft?.conflict && CONFLICT_TEXT : "未收录当前版本精确定义，仅显示。",
      help: help(field),
      helpTitle: `参数说明与范围${meta.rebootRequired ? " · 需重启" : ""}`,
    },
    meta.bitmask
      ? bitsMenu(control, value)
      : parameterControl({ ...control, kind: isChoice ? "choice" : "number", text: valueText(id, value) }),
  )
}

function bitsMenu(control: ParameterControl, mask: number): Markup {
  const count = control.meta?.options?.filter(option => hasBit(mask, option.value)).length
  return html`
    <details class="bitmask-menu" data-bits="${control.id}">
      <summary class="control">已选 ${count} 项 · ${mask}</summary>
      <div class="bitmask-list">${parameterControl({ ...control, kind: "bit-list" })}</div>
    </details>`
}

function help({ id, meta }: TuningField): Markup {
  const chinese = meta.translation.description
  const options = meta.options.map(option => `${option.value} = ${optionLabel(option)} [${option.label}]`)
  const source = isQuickTuneId(id)
    ? "ArduPilot 官方 VTOL-quicktune.lua"
    : `参数工作簿 · ${meta.sourceRow ?? "未收录"} 行`
  const paragraphs = [
    ...(chinese ? [`中文释义：${chinese}`, "English · 原始完整说明"] : []),
    meta.description,
    `范围 ${meta.range || "未注明"} · 步进 ${meta.step ?? "未注明"}`,
    options.length > 0 && `${meta.bitmask ? "位定义" : "枚举 / 特殊值"}：${options.join("；")}`,
    source,
  ]
  return html`${paragraphs.map(text => text && html`<p>${text}</p>`)}`
}
