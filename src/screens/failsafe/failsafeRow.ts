// One failsafe setting as a row: a switch, bits, a choice or a number, and its explanation.
import { hasBit, unlistedBits } from "../../basics/bits"
import { unitSymbol } from "../../metadata/unitSymbols"
import { shortestValueText } from "../../parameters/values"
import { type Content, fieldRow, html, type Markup, parameterControl, switchBox } from "../../ui/kit"
import type { FailsafeField } from "./failsafeGroups"

const VARIANCE_THRESHOLD = "FS_EKF_THRESH"

export function failsafeRow(field: FailsafeField, isLocked: boolean): Markup {
  const { id, title: label, current, bit, toggle } = field
  const own = { id: `fs-${id}`, "aria-label": id, disabled: isLocked || !field.editable }
  const row = (control: Markup, note?: Content) =>
    fieldRow({ label, code: id, for: own.id, help: explanation(field), note }, control)
  if (!toggle || (bit === undefined && current !== 0 && current !== 1))
    return row(valueControl(field, own), unlistedBitsNote(field))
  const on = bit === undefined ? current === 1 : hasBit(current, bit)
  const what = id === "RC_OPTIONS" ? "忽略协议失控标记" : "启用硬件看门狗"
  return row(
    switchBox(on ? "已开启" : "已关闭", { ...own, "data-param": id, "data-bit": bit, checked: on }),
    bit !== undefined && `${id} · bit ${bit}（位值 ${2 ** bit}）· 勾选${what}，其他位保持不变`,
  )
}

function valueControl(
  { id, current, meta, options }: FailsafeField,
  attributes: Readonly<Record<string, string | boolean>>,
): Markup {
  const { "aria-label": _, ...unnamed } = attributes
  const common = { id, value: current, meta: { ...meta, options } }
  if (meta.bitmask)
    return parameterControl({ ...common, attributes: unnamed, summary: `选择选项 · ${current}` })
  return parameterControl({
    ...common,
    attributes,
    kind: options.length > 0 && meta.range === "" ? "choice" : "number",
    text:
      id === VARIANCE_THRESHOLD
        ? current.toFixed(3)
        : meta.unit === "volt"
          ? current.toFixed(2)
          : shortestValueText(current),
    optionText: ({ value, label }) => (id === VARIANCE_THRESHOLD ? `${value.toFixed(3)} · ${label}` : label),
    unlistedText: value =>
      `当前值 ${id === VARIANCE_THRESHOLD ? current.toFixed(3) : value}（未收录或已废弃）`,
  })
}

function unlistedBitsNote({ meta, current }: FailsafeField): Content {
  const rest = meta.bitmask ? unlistedBits(current, meta.options) : 0
  return rest !== 0 && `未收录位值 ${rest} 将保留。`
}

function explanation({ id, meta, description, options, notes, editable }: FailsafeField): Markup {
  const facts = [
    meta.range && `范围 ${meta.range}`,
    meta.step !== undefined && `步进 ${meta.step}`,
    meta.unit && `单位 ${unitSymbol(meta.unit)}`,
    meta.rebootRequired && "需重启",
  ]
  const listed = meta.bitmask ? [] : options
  const values = listed.map(
    ({ value, label }) => `${id === VARIANCE_THRESHOLD ? value.toFixed(3) : value} = ${label}`,
  )
  const lines = [
    facts.filter(Boolean).join(" · "),
    values.join("；"),
    notes,
    !editable && "只读：未提供精确定义或由固件／任务管理。",
  ]
  return html`<p>${description || "当前版本未收录参数定义，仅显示飞控当前值。"}</p>${description !== meta.description && html`<p lang="en">${meta.description}</p>`}${lines.map(line => line && html`<p>${line}</p>`)}`
}
