// From propeller size and battery to a first tune, of which the user keeps what they like.

import { copterDocs } from "../../../basics/outsideAddresses"
import { unitSymbol } from "../../../metadata/unitSymbols"
import {
  button,
  type Column,
  card,
  checkBox,
  dataTable,
  html,
  type Markup,
  selectField,
} from "../../../ui/kit"
import type { InitialTuneProposal } from "../TuningController"
import type { TuningView } from "./pageState"
import { isPlane, labelled, link, requiredNumber, submitButton, tuningCard } from "./parts"
import { valueText } from "./valueTexts"

const COLUMNS: readonly Column[] = [
  { title: "采用", width: "52px" },
  { title: "参数", kind: "code" },
  { title: "当前 → 建议" },
  { title: "计算依据" },
]

export function initialAssistant(view: TuningView): Markup {
  const { tuning, state } = view
  if (!tuning.initialAvailable)
    return card(
      { title: "初始配置" },
      html`<p>桨径初始配置适用于多旋翼及启用的 QuadPlane。${isPlane(view) && "当前固定翼请在控制器、PID/滤波页调整对应参数。"}</p>`,
    )
  const { prop, cells, chemistry } = state.airframe
  const chemistries = tuning.chemistries.map(name => ({ value: name, label: name }))
  return tuningCard(
    view,
    {
      key: "initial",
      title: "初始配置助手",
      aside: link("官方初始调试", copterDocs("setting-up-for-tuning")),
    },
    html`
      <form id="airframe-form">
        ${labelled("桨叶直径（英寸）", requiredNumber({ name: "prop", value: prop, min: 0, step: 0.1 }))}
        ${labelled("电池串数", requiredNumber({ name: "cells", value: cells, min: 0, step: 1 }))}
        ${labelled("电池化学类型", selectField(chemistries, { name: "chemistry", value: chemistry, required: true }))}
        ${submitButton("计算初始配置", view)}
      </form>`,
    state.proposals && proposalTable(view, state.proposals),
  )
}

function proposalTable(
  { tuning, state, locked }: TuningView,
  proposals: readonly InitialTuneProposal[],
): Markup {
  const rows = proposals.map(({ id, value, reason, available, meta }) => {
    const checked = available && !state.declined.includes(id)
    // The table outlives a write, so the value of the moment is shown.
    const current = tuning.fields.find(field => field.id === id)?.current
    return {
      key: id,
      cells: [
        checkBox("", { "data-adopt": id, "aria-label": `采用 ${id}`, checked, disabled: !available }),
        id,
        html`<span class="proposal">${valueText(id, current)} → <b>${valueText(id, value)}</b> <small>${unitSymbol(meta?.unit ?? "")}</small></span>`,
        html`<span class="hint">${available ? reason : "当前飞控未提供或版本定义不可用，不写入。"}</span>`,
      ],
    }
  })
  return html`
    <div class="result">
      ${dataTable("初始配置", COLUMNS, rows)}
      <div class="actions">${button("将所选结果加入待确认", { id: "stage-proposals", look: "accent", disabled: locked })}</div>
    </div>`
}
