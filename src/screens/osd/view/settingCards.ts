// The display's settings, below the picture.
import { hasBit } from "../../../basics/bits"
import { copterDocs } from "../../../basics/outsideAddresses"
import {
  type Content,
  card,
  checkBox,
  externalLink,
  fieldRow,
  fieldRows,
  html,
  type Markup,
  parameterControl,
  selectField,
} from "../../../ui/kit"
import type { OsdField } from "../osdFields"
import { SWITCH_BY_PWM_RANGE } from "../osdRules"
import { bitLabel, choiceLabel, MENU_SCREENS, settingLabel } from "./settingLabels"
import { isEditable, type OsdChoices, type ShownScreen } from "./shownScreen"

const DOCUMENTATION = copterDocs("common-osd-overview")
const NOT_AMONG_THE_REST = /^OSD_(?:TYPE2?|CHAN|SW_METHOD|BTN_DELAY|OPTIONS|FONT)$/
const WARNING_VOLTAGES = /^OSD_W_(?:ACRVOLT|AVGCELLV|BATVOLT|RESTVOLT)$/
const FONT_NOTE = "用于模拟 OSD／SITL；DisplayPort 使用图传／眼镜字库，不受此参数影响。"
const ANALOG_FORMATS = [
  { value: "pal", label: "30 × 16 · 模拟图传 PAL" },
  { value: "ntsc", label: "30 × 13 · 模拟图传 NTSC" },
]

export function settingCards(shown: ShownScreen, fields: readonly OsdField[], choices: OsdChoices): Content {
  const rows = (...ids: readonly string[]) =>
    ids.flatMap(id => shown.field(id) ?? []).map(field => renderOsdField(shown, field))
  const isByRange = shown.field("OSD_SW_METHOD")?.value === SWITCH_BY_PWM_RANGE
  const range = (screen: number) => (isByRange ? [`OSD${screen}_CHAN_MIN`, `OSD${screen}_CHAN_MAX`] : [])
  const system = [
    rows("OSD_TYPE", "OSD_TYPE2"),
    shown.grid.hd ? rows(`OSD${shown.number}_TXT_RES`) : analogFormatRow(choices),
    rows("MSP_OPTIONS", "OSD_CHAN", "OSD_SW_METHOD", ...range(shown.number), "OSD_FONT", "OSD_OPTIONS"),
  ]
  const rest = rows(
    ...fields.map(({ id }) => id).filter(id => id.startsWith("OSD_") && !NOT_AMONG_THE_REST.test(id)),
  )
  const menus = rows(...MENU_SCREENS.flatMap(screen => [`OSD${screen}_ENABLE`, ...range(screen)]))
  const menuNote = "使用横滚俯仰控制上下左右, 右横滚3秒确认选择"
  return [
    card({ title: "布局与系统设置", icon: "sliders", attributes: { id: "osd-system" } }, fieldRows(system)),
    rest.length > 0 &&
      card({ title: "显示与告警设置", icon: "gauge", attributes: { id: "osd-rest" } }, fieldRows(rest)),
    menus.length > 0 &&
      card(
        { title: "OSD参数表", icon: "list", aside: menuNote, attributes: { id: "osd-menus" } },
        fieldRows(menus),
      ),
    html`<p>${externalLink("ArduPilot OSD 官方说明 ↗", DOCUMENTATION)}</p>`,
  ]
}

const analogFormatRow = ({ analogFormat }: OsdChoices): Markup =>
  fieldRow(
    { label: "预览分辨率", for: "osd-format" },
    selectField(ANALOG_FORMATS, { id: "osd-format", value: analogFormat }),
  )

function renderOsdField(shown: ShownScreen, field: OsdField): Markup {
  const { id, value, meta, dirty } = field
  const disabled = !isEditable(shown, field)
  const control = meta?.bitmask
    ? bitPanel(field, disabled)
    : parameterControl({
        ...field,
        disabled,
        ...(WARNING_VOLTAGES.test(id) && { text: value.toFixed(2) }),
        optionText: option => choiceLabel(id, option),
        unlistedText: text => `当前值 ${text}`,
      })
  return fieldRow(
    {
      label: settingLabel(field),
      code: id,
      for: `param-${id}`,
      state: dirty ? "pending" : undefined,
      note: id === "OSD_FONT" && FONT_NOTE,
      attributes: { title: meta?.description },
    },
    control,
  )
}

function bitPanel({ id, value, meta }: OsdField, disabled: boolean): Markup {
  const bits = (meta?.options ?? [])
    .filter(({ label }) => label.toLowerCase() !== "unused")
    .map(option => ({ bit: option.value, label: bitLabel(id, option), checked: hasBit(value, option.value) }))
  const chosen = bits.flatMap(({ label, checked }) => (checked ? label : [])).join("、")
  const boxes = bits.map(({ bit, label, checked }) =>
    checkBox(label, { "data-param": id, "data-bit": bit, checked, disabled }),
  )
  return html`
    <details class="bitmask-menu" data-bits="${id}">
      <summary class="control" id="param-${id}" title="选择选项">${chosen || "未选择"}</summary>
      <div class="bitmask-list">${boxes}<p class="hint">当前值：${value}</p></div>
    </details>`
}
