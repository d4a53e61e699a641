// The receiver screen's markup. The bars and the hold of a wizard are drawn apart from the rest.

import { receiverInputChip } from "../../editing/receiverInputChip"
import {
  button,
  type Content,
  card,
  channelBar,
  checkBox,
  dataTable,
  dock,
  html,
  type LiveContents,
  livePart,
  type Markup,
  notice,
  pageHead,
  selectField,
  textField,
} from "../../ui/kit"
import { configurationCard, NOT_PROVIDED } from "./configurationCard"
import {
  CHANNEL_FIELDS,
  type ChannelField,
  CONFIGURABLE_CHANNELS,
  isThrottleCentred,
} from "./receiverReference"
import type { ReceiverChannelRow, ReceiverSnapshot, ShownWizard } from "./receiverSnapshot"
import { holdProgress, wizardCard } from "./wizardCard"

export type ReceiverView = {
  /** What the four lists show. They write nothing by themselves. */
  readonly mapping: readonly (number | undefined)[]
  readonly wantsCustomPin: boolean
  readonly hasPreviewFailed: boolean
  readonly failure: string
}

const ROLE_LABELS = ["A 横滚", "E 俯仰", "T 油门", "R 偏航"]
const CHANNEL_CHOICES = [
  NOT_PROVIDED,
  ...CONFIGURABLE_CHANNELS.map(value => ({ value, label: `CH ${value}` })),
]
const THROTTLE_CHOICES = [
  { value: 0, label: "不回中油门" },
  { value: 1, label: "回中油门" },
]
const COLUMNS = [
  { title: "通道", width: "76px" },
  { title: "实时输入" },
  { title: "反向", width: "60px" },
  ...["Low", "Trim", "High", "死区"].map(title => ({ title, width: "96px" })),
]

export function receiverPage(receiver: ReceiverSnapshot, view: ReceiverView): Markup {
  const { blocked, busy, wizard, fresh, receiverLost } = receiver
  const isLocked = blocked !== "" || busy || wizard !== undefined
  return html`
    ${pageHead("接收机", "RADIO RECEIVER", "", receiverInputChip(fresh && !receiverLost))}
    <div class="stack receiver">
      <div class="receiver-cards">
        ${previewCard(view.hasPreviewFailed)}
        ${mappingCard(receiver, view.mapping, isLocked)}
        ${configurationCard(receiver.configuration, isLocked, view.wantsCustomPin)}
      </div>
      ${wizardCard(receiver)}
      ${channelCard(receiver, isLocked)}
    </div>
    ${dock({ ...receiver, error: view.failure || receiver.error }, armingNotice(receiver))}`
}

/** The vehicle refuses to arm although no wizard is open. */
function armingNotice({ armingHeldBy, isArmingLost }: ReceiverSnapshot): Content {
  const title = "飞控仍暂停解锁"
  switch (armingHeldBy) {
    case "user": {
      const actions = button("恢复解锁", { id: "rx-allow-arming" })
      return notice("采集已中断。停止拨动摇杆和开关，再恢复解锁。", { tone: "warning", title, actions })
    }
    case "stick":
      return notice("摇杆仍在解锁位置，回中后才恢复解锁。", { tone: "warning", title })
    case "unknown stick":
      return notice("摇杆位置未知，收到遥控输入后才恢复解锁。", { tone: "warning", title })
    default:
      return isArmingLost && notice("飞控未确认恢复解锁；若无法解锁，请重启飞控。", { tone: "warning" })
  }
}

export function receiverReadings(receiver: ReceiverSnapshot): LiveContents {
  const bars = receiver.rows.map(row => [`channel-${row.number}`, channelReading(row, receiver.wizard)])
  return { hold: holdProgress(receiver), ...Object.fromEntries(bars) }
}

const previewCard = (hasFailed: boolean): Markup =>
  card(
    { title: "摇杆预览", icon: "gyro", className: "receiver-preview" },
    hasFailed
      ? html`<p class="hint">3D 预览不可用，请启用浏览器硬件加速。</p>`
      : html`<div id="rx-model" data-island></div>`,
  )

function mappingCard(receiver: ReceiverSnapshot, shown: ReceiverView["mapping"], isLocked: boolean): Markup {
  const { mapping, throttle, fresh } = receiver
  const roles = ROLE_LABELS.map((label, role) => {
    const disabled = isLocked || mapping[role] === undefined
    const list = selectField(CHANNEL_CHOICES, {
      id: `rx-role-${role}`,
      "data-role": role,
      value: shown[role] ?? "",
      disabled,
    })
    return html`<div data-row="${role}" data-state="${shown[role] === mapping[role] ? "" : "pending"}"><label for="rx-role-${role}">${label}</label>${list}</div>`
  })
  const throttleList = selectField(THROTTLE_CHOICES, {
    id: "rx-throttle",
    value: Number(isThrottleCentred(throttle)),
    disabled: isLocked || throttle === undefined,
  })
  return card(
    {
      title: "主通道映射",
      icon: "sliders",
      aside: button("映射助手", { id: "rx-map", disabled: isLocked || !fresh }),
      className: "receiver-mapping",
    },
    roles,
    html`
      <div data-row="throttle"><label for="rx-throttle">油门形态</label>${throttleList}${throttle === undefined && html`<small class="hint">当前固件未提供</small>`}</div>
      ${button("写入映射", { id: "rx-write-mapping", disabled: isLocked || mapping.includes(undefined) })}`,
  )
}

function channelCard({ rows, throttleDz, fresh }: ReceiverSnapshot, isLocked: boolean): Markup {
  const lines = rows.map(row => ({
    key: String(row.number),
    cells: [
      `CH ${row.number}`,
      livePart(`channel-${row.number}`),
      ...CHANNEL_FIELDS.map(name => channelField(row, name, isLocked)),
    ],
  }))
  const deadZone = { id: "rx-THR_DZ", "data-field": "THR_DZ", "data-step": 1, unit: "μs", disabled: isLocked }
  return card(
    {
      title: "实时通道",
      icon: "activity",
      aside: button("校准遥控器", {
        id: "rx-calibrate",
        look: isLocked ? "plain" : "primary",
        disabled: isLocked || !fresh,
      }),
      className: "receiver-channels flush",
      foot:
        throttleDz !== undefined &&
        html`<label for="rx-THR_DZ">油门控制死区（THR_DZ）</label>${textField({ value: throttleDz, inputmode: "numeric", ...deadZone })}`,
    },
    dataTable("实时通道", COLUMNS, lines, "等待遥控输入"),
  )
}

function channelField(
  { number, fields }: ReceiverChannelRow,
  name: ChannelField,
  disabled: boolean,
): Content {
  const { value, meta } = fields[name]
  if (value === undefined) return "—"
  const id = `RC${number}_${name}`
  const own = { "data-field": id, "aria-label": id, disabled }
  if (name === "REVERSED") return checkBox("", { ...own, checked: value !== 0 })
  const isOutside =
    name === "TRIM" && (value < (fields.MIN.value ?? value) || value > (fields.MAX.value ?? value))
  return textField({
    value,
    inputmode: "numeric",
    "data-step": meta?.step,
    "aria-invalid": isOutside && "true",
    ...own,
  })
}

function channelReading({ number, pwm }: ReceiverChannelRow, wizard: ShownWizard | undefined): Markup {
  const label = `CH ${number}`
  if (wizard?.kind !== "calibration") return channelBar(pwm, { label })
  const [low, high] = [wizard.low[number - 1], wizard.high[number - 1]]
  const isCaptured = low !== undefined && high !== undefined
  const ends = isCaptured
    ? { marks: [low, high], markTitles: [`已采集最小值 ${low} μs`, `已采集最大值 ${high} μs`] }
    : {}
  return html`${channelBar(pwm, { label, ...ends })}<small class="receiver-range">${isCaptured && `已采集 ${low} – ${high}`}</small>`
}
