// The receiver's protocol, its options, and where its signal strength comes from.
import { hasBit, unlistedBits } from "../../basics/bits"
import type { ParameterOption } from "../../contracts/profiles"
import { shortestValueText } from "../../parameters/values"
import {
  type Attributes,
  attributes,
  card,
  fieldRow,
  html,
  type Markup,
  selectField,
  textField,
} from "../../ui/kit"
import type { ReceiverReferenceEntry } from "./receiverReference"
import type { ReceiverConfigurationField } from "./receiverSnapshot"

export const CUSTOM_PIN = "custom"
export const NOT_PROVIDED = { value: "", label: "未提供" }
const CUSTOM_LABEL = "自定义 · Custom"
const ALL_PROTOCOLS = "自动识别全部协议"

const LABELS: Readonly<Record<string, string>> = {
  RC_PROTOCOLS: "接收机协议",
  RC_OPTIONS: "遥控选项",
  RSSI_TYPE: "信号强度来源",
  RSSI_ANA_PIN: "信号输入引脚",
  RSSI_CHANNEL: "信号强度通道",
  RSSI_PIN_LOW: "最弱信号电压",
  RSSI_PIN_HIGH: "最强信号电压",
  RSSI_CHAN_LOW: "最弱信号 PWM",
  RSSI_CHAN_HIGH: "最强信号 PWM",
}

const PANEL_HELP: Readonly<Record<string, string>> = {
  RC_OPTIONS: "遥控输入选项。",
  RC_PROTOCOLS: "选择启用的遥控接收机协议，缩小检测范围可避免错误识别；选择自动识别全部协议时，参数值为 1。",
}

const UNITS: Readonly<Record<string, string>> = { "PWM in microseconds": "μs", volt: "V" }

/** By value, or by bit. */
const OPTION_LABELS: Readonly<Record<string, readonly string[]>> = {
  RSSI_TYPE: ["禁用", "模拟引脚", "RC 通道 PWM", "接收机协议", "PWM 输入引脚", "遥测电台 RSSI"],
  RC_PROTOCOLS: [ALL_PROTOCOLS],
  RC_OPTIONS: [
    "忽略遥控接收机",
    "忽略 MAVLink 遥控覆盖",
    "忽略接收机失控位（保留其他失控保护）",
    "FPort 填充",
    "记录遥控输入字节",
    "解锁时检查油门为零",
    "跳过横滚／俯仰／偏航摇杆回中检查",
    "允许开关反向",
    "CRSF 遥测透传",
    "ELRS 禁止 CRSF 模式／速率消息",
    "启用多接收机支持",
    "CRSF 使用链路质量作为 RSSI",
    "上锁时在 CRSF 飞行模式后标注 *",
    "ELRS 使用 420 kbaud",
  ],
}

export function configurationCard(
  fields: readonly ReceiverConfigurationField[],
  isLocked: boolean,
  wantsCustomPin: boolean,
): Markup {
  const rows = fields.map(field => {
    const { id, value, meta, disabledReason } = field
    const disabled = isLocked || value === undefined || !meta || disabledReason !== ""
    const own = { "data-config": id, disabled, title: disabledReason || undefined }
    const help = html`${meta?.chineseDescription && html`<p>${meta.chineseDescription}</p>`}<p lang="en">${englishHelp(meta)}</p>`
    return fieldRow(
      { label: LABELS[id] ?? id, code: id, for: `rx-${id}`, help },
      control(field, own, wantsCustomPin),
    )
  })
  return card(
    { title: "协议与信号", icon: "radio", aside: "修改后自动写入", className: "receiver-signal" },
    rows,
  )
}

const englishHelp = (meta: ReceiverReferenceEntry | undefined): string =>
  meta ? `${meta.description} ${meta.notes}` : "等待固件版本"

function control(field: ReceiverConfigurationField, own: Attributes, wantsCustomPin: boolean): Markup {
  const { id, value, meta } = field
  if (meta?.bits.length) return bitPanel(id, value, meta, own)
  if (meta?.allowCustom) return pinChoice(field, meta.choices, own, wantsCustomPin)
  if (meta?.choices.length) {
    const listed = meta.choices.map(({ value, label }) => ({
      value,
      label: `${OPTION_LABELS[id]?.[value] ?? value} · ${label}`,
    }))
    const isUnlisted = value !== undefined && !listed.some(choice => choice.value === value)
    const unlisted = isUnlisted ? [{ value, label: `当前值 ${value}（未收录）` }] : []
    const choices = [...unlisted, { ...NOT_PROVIDED, disabled: true }, ...listed]
    return selectField(choices, { id: `rx-${id}`, value: value ?? "", ...own })
  }
  return textField({
    id: `rx-${id}`,
    value: value === undefined ? "" : shortestValueText(value),
    unit: UNITS[meta?.unit ?? ""] ?? "",
    placeholder: "未提供",
    inputmode: "decimal",
    "data-step": meta?.step ?? (id === "RSSI_CHANNEL" && 1),
    ...own,
  })
}

function pinChoice(
  { id, value }: ReceiverConfigurationField,
  pins: readonly ParameterOption[],
  own: Attributes,
  wantsCustom: boolean,
): Markup {
  const isCustom = value !== undefined && (wantsCustom || !pins.some(pin => pin.value === value))
  const choices = [
    { ...NOT_PROVIDED, disabled: true },
    ...pins.map(pin => ({ value: pin.value, label: `${pin.value} · ${pin.label}` })),
    { value: CUSTOM_PIN, label: CUSTOM_LABEL },
  ]
  const typed = {
    id: "rx-custom-pin",
    "aria-label": `${id} ${CUSTOM_LABEL}`,
    "data-step": 1,
    hidden: !isCustom,
  }
  return html`<div class="receiver-pin">
    ${selectField(choices, { id: `rx-${id}`, value: isCustom ? CUSTOM_PIN : (value ?? ""), ...own })}
    ${textField({ value: value ?? "", inputmode: "numeric", ...typed, ...own })}
  </div>`
}

function bitPanel(
  id: string,
  value: number | undefined,
  meta: ReceiverReferenceEntry,
  own: Attributes,
): Markup {
  const isProtocol = id === "RC_PROTOCOLS"
  const options = meta.bits.map(bit => {
    const checked = isProtocol ? value === 2 ** bit.value : hasBit(value ?? 0, bit.value)
    const kind = isProtocol ? { type: "radio", name: id } : { type: "checkbox" }
    const box = { ...kind, ...own, "data-bit": bit.value, "aria-label": `${id} ${bit.label}`, checked }
    return html`<label class="check"><input${attributes(box)}><span>${bitLabel(id, bit)}</span></label>`
  })
  const unlisted = unlistedBits(value ?? 0, meta.bits)
  const summary = bitSummary(id, value, meta.bits)
  return html`
    <details class="bitmask-menu" data-bits="${id}">
      <summary class="control" id="rx-${id}" title="${summary}">${summary}</summary>
      <div class="bitmask-list">
        <p class="hint" title="${englishHelp(meta)}">${PANEL_HELP[id] ?? meta.description}</p>
        ${options}
        <p class="hint">当前值：${value ?? "—"}${unlisted !== 0 && ` · 未识别位 ${unlisted}${isProtocol ? "，选择协议后替换" : " 保留"}`}</p>
      </div>
    </details>`
}

const bitLabel = (id: string, { value, label }: ParameterOption): string =>
  OPTION_LABELS[id]?.[value] ?? label

function bitSummary(id: string, value: number | undefined, bits: readonly ParameterOption[]): string {
  if (value === undefined) return "未提供"
  if (id === "RC_PROTOCOLS" && hasBit(value, 0)) return ALL_PROTOCOLS
  const labels = bits.filter(bit => hasBit(value, bit.value)).map(bit => bitLabel(id, bit))
  return (labels.join(" · ") || "未选择") + (unlistedBits(value, bits) === 0 ? "" : " · 含未识别位")
}
