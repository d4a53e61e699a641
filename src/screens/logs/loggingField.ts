// One logging setting as a row. Whatever is pressed, ticked or chosen in it is written at once.

import type { ParameterOption } from "../../contracts/profiles"
import { unitSymbol } from "../../metadata/unitSymbols"
import {
  attributes,
  button,
  type Content,
  checkBox,
  fieldRow,
  html,
  type Markup,
  parameterControl,
  switchBox,
} from "../../ui/kit"
import { LOGGING_FIELD_LABELS, loggingOptionText } from "./loggingLabels"
import { isBitOn, type LoggingField, withBitFlipped } from "./loggingRules"

/** These have so few bits that all stand in sight. */
const BITS_AS_BUTTONS = ["LOG_BACKEND_TYPE", "INS_LOG_BAT_OPT", "INS_LOG_BAT_MASK"]

/**
 * Draws label, note and control. The control's kind is chosen by `control`, and LogsScreen handles
 * the clicks by the data attributes that `writes` puts on it.
 */
export function renderLoggingField(field: LoggingField): Markup {
  const { id, meta, copterOnly } = field
  // The copter remark goes first, even when the metadata is missing too. With metadata and no such
  // limit this is false, and the row has no note.
  const remark = copterOnly
    ? "当前参考表仅提供多旋翼的记录内容定义。"
    : !meta && "当前版本参数表未收录，只读。"
  // LogsScreen opens the guide by this id.
  const guide =
    id === "LOG_BITMASK" && button("记录内容与速率说明", { id: "log-guide", look: "bare", icon: "book" })
  return fieldRow(
    { label: LOGGING_FIELD_LABELS[id] ?? id, code: id, for: `param-${id}`, note: remark },
    html`${control(field)}${guide}`,
  )
}

/**
 * The order matters: the two named settings get their own control before the general bitmask test.
 * Without metadata all three tests fail, and the field ends as a plain control with no options and
 * an empty unit.
 */
function control(field: LoggingField): Content {
  const { id, value, meta, editable } = field
  if (meta && id === "LOG_FILE_DSRMROT") return onOffSwitch(field)
  if (meta && id === "LOG_DISARMED") return optionButtons(field)
  if (meta?.bitmask) return BITS_AS_BUTTONS.includes(id) ? bitButtons(field) : bitMenu(field)
  return parameterControl({
    id,
    value,
    meta: { options: optionsOf(field), unit: unitSymbol(meta?.unit ?? "") },
    disabled: !editable,
    optionText: option => `${option.label} · ${option.value}`,
    unlistedText: shown => `当前值 ${shown}`,
  })
}

/**
 * Copies each option with its label translated, so the metadata itself stays unchanged. Missing
 * metadata gives an empty list.
 */
const optionsOf = ({ id, meta }: LoggingField): readonly ParameterOption[] =>
  (meta?.options ?? []).map(option => ({ ...option, label: loggingOptionText(id, option.label) }))

/** A control that is clicked carries the value that the click writes. */
const writes = ({ id, editable }: LoggingField, value: number) => ({
  "data-log-id": id,
  "data-log-value": value,
  "data-sets-value": true,
  disabled: !editable,
})

/**
 * On means exactly 1. A value of 2 that no option lists shows as "当前值 2", unticked, and a click
 * writes 1.
 */
function onOffSwitch(field: LoggingField): Markup {
  const { id, value } = field
  const label = optionsOf(field).find(option => option.value === value)?.label ?? `当前值 ${value}`
  return switchBox(label, { id: `param-${id}`, checked: value === 1, ...writes(field, value === 1 ? 0 : 1) })
}

function optionButtons(field: LoggingField): Markup {
  const options = optionsOf(field)
  const buttons = options.map(({ label, value }) =>
    button(label, {
      "data-log-choice": value,
      "aria-pressed": String(value === field.value),
      ...writes(field, value),
    }),
  )
  // An unlisted value leaves every button unpressed, so the note below tells what is set.
  const isListed = options.some(({ value }) => value === field.value)
  return html`${buttonGroup(field, buttons)}${!isListed && html`<p class="row-note">当前值：${field.value}</p>`}`
}

/**
 * Each button carries the whole new value of the setting, not just its bit. That value is worked
 * out from the one being drawn, so the buttons must be redrawn after each write, or the next click
 * would start from the old value.
 */
function bitButtons(field: LoggingField): Markup {
  const { id, value } = field
  // In a bitmask, an option's value is the number of its bit.
  const buttons = optionsOf(field).map(({ label, value: bit }) =>
    button(label, {
      "data-log-bit": bit,
      "aria-pressed": String(isBitOn(value, bit)),
      ...writes(field, withBitFlipped(id, value, bit)),
    }),
  )
  return buttonGroup(field, buttons)
}

/**
 * The label has no fallback to the id here, so a setting drawn as buttons needs an entry in
 * LOGGING_FIELD_LABELS.
 */
const buttonGroup = ({ id }: LoggingField, buttons: Content): Markup =>
  html`<div class="log-options"${attributes({ role: "group", "aria-label": LOGGING_FIELD_LABELS[id] })}>${buttons}</div>`

/**
 * The same writes as in bitButtons, folded away for masks with many bits. The summary shows the
 * raw number, so the value can be read while the list is closed.
 */
function bitMenu(field: LoggingField): Markup {
  const { id, value } = field
  const boxes = optionsOf(field).map(({ label, value: bit }) =>
    checkBox(label, {
      "aria-label": `${id} bit ${bit}`,
      checked: isBitOn(value, bit),
      ...writes(field, withBitFlipped(id, value, bit)),
    }),
  )
  return html`
    <details class="bitmask-menu" data-bits="${id}">
      <summary class="control">选择记录内容 <small>${value}</small></summary>
      <div class="bitmask-list">${boxes}</div>
    </details>`
}
