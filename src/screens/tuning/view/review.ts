// The changes that wait, and the question before they are written.
import type { TuningDraft, TuningSnapshot } from "../../../contracts/tuning"
import {
  button,
  type Column,
  type Content,
  chip,
  dataTable,
  dialogs,
  html,
  icon,
  type Markup,
} from "../../../ui/kit"
import type { TuningController } from "../TuningController"
import type { TuningView } from "./pageState"
import { numberText, valueText } from "./valueTexts"

export const CONFLICT_TEXT = "当前值已变化，请重新编辑"

const COLUMNS: readonly Column[] = [
  { title: "参数", kind: "code", width: "190px" },
  { title: "原值", kind: "number", width: "110px" },
  { title: "拟写入", kind: "number", width: "110px" },
  { title: "依据 / 状态" },
  { title: "", width: "80px" },
]

export const unconfirmedDrafts = ({ drafts }: TuningSnapshot): readonly TuningDraft[] =>
  drafts.filter(({ status }) => status !== "confirmed")

export function reviewHead({ tuning, locked }: TuningView): Markup {
  const { drafts, busy } = tuning
  const hasConflict = drafts.some(draft => draft.conflict)
  const canWrite = !locked && !hasConflict && unconfirmedDrafts(tuning).length > 0
  return html`
    <header class="card-head review-head">
      <h2>${icon("list")}待确认修改 ${drafts.length}</h2>
      ${hasConflict && chip(CONFLICT_TEXT, "warning")}
      <div class="card-aside">
        ${busy && button("停止后续写入", { id: "tuning-stop", look: "warning", icon: "stop" })}
        ${button("清空", { id: "tuning-discard", disabled: busy || drafts.length === 0 })}
        ${button("确认并写入", { id: "tuning-write", look: "primary", disabled: !canWrite })}
      </div>
    </header>`
}

export function reviewTable({ tuning: { drafts, busy } }: TuningView): Content {
  const rows = drafts.map(({ id, before, value, status, conflict, error, reason }) => ({
    key: id,
    more: { "data-status": conflict ? "conflict" : status },
    cells: [
      id,
      valueText(id, before),
      valueText(id, value),
      conflict ? CONFLICT_TEXT : status === "confirmed" ? "已回读确认" : error || reason,
      button("移除", { "data-remove": id, look: "bare", disabled: busy }),
    ],
  }))
  return (
    rows.length > 0 && html`<div class="card review-list">${dataTable("待确认修改", COLUMNS, rows)}</div>`
  )
}

/** Answers no by itself when the signal aborts. */
export function askToWrite(
  drafts: readonly TuningDraft[],
  askAlong: TuningController["askAlong"],
  signal: AbortSignal,
): Promise<boolean> {
  const lines = drafts.map(({ id, before, value }) => `${id}  ${numberText(before)} → ${numberText(value)}`)
  const intro = `将逐项写入并回读以下 ${drafts.length} 项。发生失败时停止后续写入，已确认项目保留。`
  const options = {
    title: "确认写入调试参数",
    cancelLabel: "返回检查",
    confirmLabel: "写入并回读",
    signal,
  }
  const ids = drafts.map(({ id }) => id)
  return askAlong(ids, [intro, "", ...lines].join("\n"), question => dialogs.confirm(question, options))
}
