// One parameter: what it is, what it holds, and the field in which a new value waits to be written.
import type { WorkbookReference } from "../../contracts/reference"
import { formatParameterValue, shortestValueText } from "../../parameters/values"
import { button, type Content, chip, html, type Markup, textField } from "../../ui/kit"
import type { ParameterTableRow } from "./tableRows"
import type { ParameterTableSnapshot } from "./tableState"

type Table = Pick<ParameterTableSnapshot, "blocked" | "busy" | "context">

export function parameterCard(row: ParameterTableRow, table: Table, isChosen: boolean): Markup {
  const { id, meta, raw, status, error } = row
  const state = status === "staged" ? "pending" : status === "invalid" ? "invalid" : ""
  return html`
    <section class="card parameter" data-state="${state}" aria-current="${String(isChosen)}">
      <header>
        <h2>${id}</h2>
        ${tag(meta)}
        ${raw !== undefined && button("撤销", { look: "bare", "data-discard": id, disabled: table.busy })}
      </header>
      <div class="parameter-values">
        ${values(row)}
        ${draftField(row, table)}
        ${value("最小值", formatParameterValue(meta.minimum, meta.step))}
        ${value("最大值", formatParameterValue(meta.maximum, meta.step))}
        ${error && html`<p class="parameter-error" role="alert">${error}</p>`}
      </div>
      <div class="parameter-texts">${englishText(row)}${chineseText(meta)}</div>
      <footer>${footer(row, table)}</footer>
    </section>`
}

function tag({ readOnly, volatile, rebootRequired }: WorkbookReference): Content {
  if (readOnly) return chip("只读")
  if (volatile) return chip("易失")
  return rebootRequired && chip("重启生效")
}

const value = (caption: string, text: string, exact = ""): Markup =>
  html`<div class="parameter-value"><span>${caption}</span><b title="${exact}">${text}</b></div>`

function values({ current, defaultValue, meta: { step } }: ParameterTableRow): Markup {
  const exactDefault = defaultValue === undefined ? "飞控未提供默认值" : shortestValueText(defaultValue)
  return html`
    ${value("当前值", formatParameterValue(current, step), shortestValueText(current))}
    ${value("默认值", formatParameterValue(defaultValue, step), exactDefault)}`
}

function draftField({ id, current, meta, raw = "", status }: ParameterTableRow, table: Table): Markup {
  const suggestions = meta.bitmask ? [] : meta.options
  const list = `choices-${id}`
  const unit = meta.translation.unit || meta.unit
  return html`
    <div class="parameter-draft">
      <span title="${meta.unit}">预修改${unit && ` · ${unit}`}</span>
      ${textField({
        id: `draft-${id}`,
        value: raw,
        "data-draft": id,
        "aria-label": `${id} 预修改`,
        "aria-invalid": status === "invalid" && "true",
        placeholder: formatParameterValue(current, meta.step),
        inputmode: "decimal",
        list: suggestions.length > 0 && list,
        disabled: table.blocked !== "" || table.busy || meta.readOnly || meta.volatile,
      })}
      ${
        suggestions.length > 0 &&
        html`<datalist id="${list}">${suggestions.map(
          option => html`<option value="${option.value}">${option.label}</option>`,
        )}</datalist>`
      }
    </div>`
}

function englishText({ id, meta }: ParameterTableRow): Markup {
  const { title, description, notes, options, bitmask } = meta
  const prefix = bitmask ? "Bit " : ""
  return html`
    <div lang="en">
      <strong>${title || id}</strong>
      ${
        options.length > 0 &&
        html`<details><summary>${bitmask ? "Bitmask" : "Values"}</summary><ul>${options.map(
          option => html`<li><code>${prefix}${option.value}</code> ${option.label}</li>`,
        )}</ul></details>`
      }
      <p>${description || "No matching parameter description available."}</p>
      ${notes && html`<p>${notes}</p>`}
    </div>`
}

function chineseText({ translation, translationCombined, bitmask }: WorkbookReference): Markup {
  const missing = translationCombined
    ? "工作簿译文未保留完整版本标记，请参考左侧英文。"
    : "暂无对应版本的中文说明。"
  const values = bitmask ? translation.bitmask : translation.options
  return html`
    <div lang="zh-CN">
      <strong>${translation.title || "暂无对应译文"}</strong>
      ${values && html`<details><summary>${bitmask ? "位掩码说明" : "枚举说明"}</summary><ul>${listItems(values)}</ul></details>`}
      <p>${translation.description || missing}</p>
      ${translation.notes && html`<p>${translation.notes}</p>`}
    </div>`
}

const listItems = (text: string): Content => text.split("；").map(item => html`<li>${item}</li>`)

function footer({ meta, status }: ParameterTableRow, { context }: Table): string {
  const step = meta.step === undefined ? "" : `步进 ${meta.step} · `
  const source = meta.available
    ? `${meta.key} · ${context?.vehicle} ${context?.version} 参考`
    : meta.ambiguous
      ? "存在多个驱动版本，未套用不确定的元数据"
      : "工作簿未收录此机型 / 版本的参数"
  return `${step}${source}${status === "unchanged" ? " · 与当前值一致" : ""}`
}
