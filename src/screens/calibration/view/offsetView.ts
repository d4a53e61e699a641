// The sensors' positions: a fold for each sensor, with X, Y and Z.
import { parameterValuesEqual, parseValueText } from "../../../parameters/values"
import { type Content, html, type Markup, textField } from "../../../ui/kit"
import type { BiasField } from "../OffsetTool"
import { actionButton, imuTitle, primaryButton, type View } from "./parts"

/**
 * An entry holds the fold's key, its title and a pattern for the parameter ids that belong in it.
 * The GPS patterns take two spellings, so GPS1_POS_X and GPS_POS1_X land in the same fold.
 */
const OTHER_SENSORS = [
  ["gps1", "GPS 1", /^GPS(?:1_POS|_POS1)_/],
  ["gps2", "GPS 2", /^GPS(?:2_POS|_POS2)_/],
  ["range1", "测距仪 1", /^RNGFND1_/],
  ["range2", "测距仪 2", /^RNGFND2_/],
  ["flow", "光流", /^FLOW_/],
  ["viso", "视觉里程计", /^VISO_/],
] as const

/** A text that is no number is a change too, so that it is refused and not passed over. */
export function changedOffsets({ biasFields, form }: View): Record<string, number> {
  // A field that was not read (null) or has no entry in the form yields an empty array, which
  // flatMap drops. What remains are pairs of id and typed value for Object.fromEntries.
  const changes = biasFields.flatMap(({ id, value }) => {
    const typed = parseValueText(form.text(id))
    return value !== null && form.has(id) && !parameterValuesEqual(typed, value) ? [[id, typed] as const] : []
  })
  return Object.fromEntries(changes)
}

export function offsetView(view: View): Markup {
  const { biasFields, unable } = view
  // Worked out once, then looked up by id for the mark on the fold and the mark on the field.
  const changes = changedOffsets(view)
  const imus = [1, 2, 3].map(
    imu => [`imu${imu}`, imuTitle(view, imu), new RegExp(`^INS_POS${imu}_`)] as const,
  )
  const sensor = (key: string, title: string, ids: RegExp): Content => {
    const fields = biasFields.filter(({ id }) => ids.test(id))
    // The count takes in available fields alone, but the fold is drawn as soon as the sensor has a
    // field. A sensor whose fields are all unavailable thus shows "N/A", and one without fields
    // gives false in place of a fold.
    const count = fields.filter(field => field.available).length
    const isChanged = fields.some(({ id }) => id in changes)
    const fold = { key: `bias-${key}`, title, aside: count > 0 ? `${count} 项参数` : "N/A" }
    return (
      fields.length > 0 &&
      view.form.fold(
        { ...fold, attributes: { "data-changed": isChanged } },
        html`<div class="axes">${fields.map(field => offsetField(view, field, field.id in changes))}</div>`,
      )
    )
  }
  // Saving needs one available field but no change, so the button stays enabled while nothing has
  // been typed.
  return html`
    <p>安装位置偏移单位为米：前 +X / 后 −X，右 +Y / 左 −Y，下 +Z / 上 −Z。IMU 位置相对机体重心；其他传感器默认相对 IMU，设置 IMU 位置后则相对重心。</p>
    <div class="actions">
      ${primaryButton("确认写入修改", "bias-save", unable || !biasFields.some(field => field.available))}
      ${actionButton("重新读取", "sensor-refresh", { disabled: unable })}
    </div>
    ${[...imus, ...OTHER_SENSORS].map(([key, title, ids]) => sensor(key, title, ids))}`
}

function offsetField({ form, busy }: View, field: BiasField, isChanged: boolean): Markup {
  const { id, value, unit, step, available } = field
  // A busy tool locks the inputs too, so the text can't change under a write that is under way.
  const state = { disabled: !available || busy, placeholder: !available && "N/A" }
  return html`
    <div class="axis" data-row="${id}" data-state="${isChanged && "pending"}">
      <label for="${id}">${id} · ${id.at(-1)} 安装位置（m）</label>
      ${textField({ ...form.field(id, value), unit, inputmode: "decimal", ...state })}
      <p class="hint">范围：${rangeText(field)}${step !== null && ` · 步进：${step}`}</p>
    </div>`
}

/**
 * Null means that the bound is not known. With −5 and 5 the text is "−5 ～ 5" in the numbers' own
 * notation, with 5 alone as maximum "≤ 5", with neither a note that the firmware gives none.
 */
function rangeText({ minimum, maximum }: BiasField): string {
  if (minimum === null) return maximum === null ? "固件资料未提供" : `≤ ${maximum}`
  return maximum === null ? `≥ ${minimum}` : `${minimum} ～ ${maximum}`
}
