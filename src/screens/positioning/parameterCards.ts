// The parameters of both screens, in cards by subject.
import type { WorkbookReference } from "../../contracts/reference"
import { formatParameterValue } from "../../parameters/values"
import {
  card,
  emptyState,
  fieldRow,
  fieldRows,
  html,
  type IconName,
  type Markup,
  parameterControl,
} from "../../ui/kit"
import { POSITIONING_PARAMETER_HELP, positioningOptions } from "./parameterTexts"
import type { PositioningChange, PositioningField } from "./positioningFields"
import { locksUasId } from "./remoteIdCards"

/**
 * Keys GROUPS below, so a page added here must get its list of groups there before the code
 * compiles.
 */
export type PositioningPage = "rtk" | "rid"

/**
 * `ids` is tested against the parameter's id. The patterns carry no `g` flag, so `test` keeps no
 * position between calls and one pattern can serve each rendering.
 */
type Group = {
  readonly title: string
  readonly icon: IconName
  readonly ids: RegExp
  readonly aside?: string
}

/**
 * A field appears in each group whose pattern matches it, and a field that matches none is left
 * off the page. `(?!MB)` keeps GPS_MB1_TYPE out of the general GPS card, so it stands with GPS 1
 * alone. GPS1_TYPE misses the general pattern too, because that one wants an underscore right
 * after GPS.
 */
const GROUPS: Readonly<Record<PositioningPage, readonly Group[]>> = {
  rtk: [
    { title: "差分与 GPS 配置", icon: "sliders", ids: /^GPS_(?!MB)/ },
    { title: "GPS 1 · 接收机与天线", icon: "satellite", ids: /^(?:GPS1|GPS_MB1)_/ },
    { title: "GPS 2 · 接收机与天线", icon: "satellite", ids: /^(?:GPS2|GPS_MB2)_/ },
    { title: "多天线定向 · EKF", icon: "compass", ids: /^(?:AHRS|EK)/ },
    { title: "GPS 串口", icon: "plug", ids: /^SERIAL/ },
  ],
  rid: [
    { title: "MAVLink 端口", icon: "plug", ids: /^SERIAL/ },
    {
      title: "OpenDroneID · 飞控 RID 配置",
      icon: "sliders",
      ids: /^DID_/,
      aside: "DID_MAVPORT 是串口编号；DroneCAN 模块使用 DID_CANDRIVER。",
    },
  ],
}

export function parameterCards(
  page: PositioningPage,
  fields: readonly PositioningField[],
  locked: boolean,
): Markup {
  // `ids` is split off because the rest of the group is handed to `card` as it is. A group without
  // rows gives an empty list, which `flatMap` drops, so no empty card is drawn.
  const cards = GROUPS[page].flatMap(({ ids, ...head }) => {
    const rows = fields.filter(({ id }) => ids.test(id)).map(field => parameterField(field, locked))
    return rows.length > 0
      ? [card({ ...head, attributes: { "data-group": head.title } }, fieldRows(rows))]
      : []
  })
  return cards.length > 0 ? html`${cards}` : emptyState("等待飞控参数；请连接设备并完成参数读取。")
}

/**
 * The old value in the question is `expected`, the one the user saw, and both are formatted with
 * the same step.
 */
export function changeQuestion({ id, value, expected }: PositioningChange, step: number | undefined): string {
  const locks = id === "DID_OPTIONS" && locksUasId(value)
  return [
    `${id}：${formatParameterValue(expected, step)} → ${formatParameterValue(value, step)}`,
    ...(locks ? ["启用 bit 2 后首次 Basic ID 可将 UAS ID 锁定至飞控持久区域，请确认身份正确。"] : []),
    "确认写入并回读；驱动、端口或 EKF 修改可能需要重启。",
  ].join("\n")
}

function parameterField(field: PositioningField, locked: boolean): Markup {
  const { id, title, meta } = field
  // A value without a workbook definition is shown but can't be edited, whatever the state of the
  // page.
  const disabled = locked || !meta.available || meta.readOnly || meta.volatile
  return fieldRow(
    { label: title || id, code: id, for: `param-${id}`, help: help(meta) },
    control(field, disabled),
  )
}

/**
 * Only the options are replaced by translated ones. Step, range and flags stay those of the
 * workbook.
 */
function control({ id, current: value, meta: reference }: PositioningField, disabled: boolean): Markup {
  const meta = { ...reference, options: positioningOptions(reference) }
  const text = formatParameterValue(value, meta.step)
  if (!meta.bitmask)
    return parameterControl({
      id,
      value,
      meta,
      disabled,
      text,
      optionText: option => `${option.label} (${option.value})`,
      unlistedText: unlisted => `当前值 ${unlisted}`,
    })
  // The summary below takes the id `param-…` that the row's label points to, so the list of boxes
  // is given none.
  const boxes = parameterControl({
    id,
    value,
    meta,
    disabled,
    kind: "bit-list",
    optionText: option => `${option.label} bit ${option.value}`,
    attributes: { id: undefined },
  })
  return html`
    <details class="bitmask-menu" data-bits="${id}">
      <summary class="control" id="param-${id}">选择选项 · ${text}</summary>
      <div class="bitmask-list">${boxes}</div>
    </details>`
}

function help(meta: WorkbookReference): Markup {
  const { id, available, description, translation, range, step, rebootRequired } = meta
  // An empty translated unit falls back to the workbook's, because `||` passes over empty strings.
  const unit = translation.unit || meta.unit
  const facts = [range, unit, step !== undefined && `步进 ${step}`, rebootRequired && "重启后生效"]
  // The text written for this screen wins over the workbook's. The original description follows
  // only if a translated one exists, as it would otherwise appear twice for parameters without
  // their own help.
  const paragraphs = [
    POSITIONING_PARAMETER_HELP[id] ?? (translation.description || description),
    translation.description && description,
    facts.filter(Boolean).join(" · "),
    !available && "缺少当前参数名及版本的工作簿定义，仅显示当前值。",
  ]
  return html`${paragraphs.map(text => text && html`<p>${text}</p>`)}`
}
