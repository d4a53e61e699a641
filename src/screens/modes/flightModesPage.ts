// The flight mode screen's markup. Its lists hold two thousand options, so all that moves is drawn apart from them.
import { clamp } from "../../basics/numbers"
import type { ParameterOption } from "../../contracts/profiles"
import { receiverInputChip } from "../../editing/receiverInputChip"
import {
  type Attributes,
  attributes,
  type Choice,
  type Content,
  card,
  channelBar,
  checkBox,
  chip,
  dataTable,
  dock,
  html,
  type LiveContents,
  livePart,
  type Markup,
  notice,
  pageHead,
  selectField,
} from "../../ui/kit"
import type { FlightModeChannelRow, FlightModesSnapshot } from "./FlightModesController"
import type { FlightModeField } from "./flightModeSettings"
import {
  AXIS_LABELS,
  actualModeText,
  functionText,
  modeChannelText,
  modeText,
  rudderText,
  slotModeText,
} from "./flightModeTexts"
import { SLOT_LIMITS_US } from "./library/flightModeSlots"

/** What the user has just chosen stays in its control while it is written. */
export type Writing = { readonly controlId: string; readonly value: number }

type Page = FlightModesSnapshot & { readonly isLocked: boolean; readonly writing: Writing | undefined }

const TRACK = { min: 900, max: 2100 }
const BAND_WIDTHS = [...SLOT_LIMITS_US, TRACK.max].map(
  (end, index) => end - (SLOT_LIMITS_US[index - 1] ?? TRACK.min),
)

export function flightModesPage(
  modes: FlightModesSnapshot,
  writing: Writing | undefined,
  failure: string,
): Markup {
  const { blocked, busy, conflict, fresh } = modes
  const page = { ...modes, isLocked: blocked !== "" || busy, writing: busy ? writing : undefined }
  return html`
    ${pageHead("飞行模式", "FLIGHT MODES", "", receiverInputChip(fresh))}
    <div class="stack modes">${armingCard(page)} ${slotCard(page)} ${functionCard(page)}</div>
    ${dock(
      { ...modes, error: failure || modes.error },
      !blocked && conflict && notice(conflict, { tone: "warning", attributes: { "data-row": "conflict" } }),
    )}`
}

export function flightModeReadings(modes: FlightModesSnapshot): LiveContents {
  const bars = modes.rows.map(({ number, pwm }) => [
    `channel-${number}`,
    channelBar(pwm, { label: `CH ${number}`, ...TRACK, text: String(pwm ?? "—") }),
  ])
  const numbers = modes.slots.map(({ position }) => [
    `slot-${position}`,
    html`<strong${attributes({ "aria-current": position === modes.position && "true" })}>档位 ${position}</strong>`,
  ])
  return {
    arming: armingState(modes),
    switch: modeSwitch(modes),
    ...Object.fromEntries([...bars, ...numbers]),
  }
}

// ---- Arming

function armingCard(page: Page): Markup {
  const { rudder, armChannel, armChannels, armChoices, airmode, isLocked } = page
  // With several switches no entry is true, and "none" must remain a choice that can be made.
  const several =
    armChannels.length > 1 ? [{ value: -1, label: channelNames(armChannels), disabled: true }] : []
  const misplaced = armChannel !== 0 && !armChoices.includes(armChannel)
  const choices = [
    ...several,
    ...(misplaced ? [{ value: armChannel, label: `CH ${armChannel}`, disabled: true }] : []),
    { value: 0, label: "不分配" },
    ...armChoices.map(value => ({ value, label: `CH ${value}` })),
  ]
  const channelList = selectField(choices, {
    id: "modes-arm-channel",
    value: shownValue(page, "modes-arm-channel") ?? several[0]?.value ?? armChannel,
    disabled: isLocked || armChoices.length === 0,
  })
  const airmodeBox = checkBox("通过此开关解锁时启用 AirMode", {
    id: "modes-airmode",
    "aria-label": "通过解锁开关启用 AirMode",
    checked: Boolean(shownValue(page, "modes-airmode") ?? airmode),
    disabled: isLocked || armChannel === 0,
  })
  return card(
    { title: "解锁设置", icon: "lock", aside: livePart("arming"), className: "modes-arming" },
    html`
      <label class="only-heard" for="modes-${rudder.id}">摇杆解锁方式</label>${parameterList(page, rudder, rudderText)}
      <label for="modes-arm-channel">解锁通道</label>${channelList}
      ${airmodeBox}`,
  )
}

const channelNames = (channels: readonly number[]): string =>
  channels.map(channel => `CH ${channel}`).join("、")

function armingState(modes: FlightModesSnapshot): Content {
  const { armChannel, armChannels, armHigh } = modes
  if (armChannels.length > 1) return chip(`多个解锁开关：${channelNames(armChannels)}`, "warning")
  if (armChannel === 0) return "未分配解锁开关"
  return chip(`CH ${armChannel} · ${armSwitchSide(modes)}`, armHigh ? "warning" : "plain")
}

function armSwitchSide({ armPwm, armReversed, armHigh }: FlightModesSnapshot): string {
  if (armPwm === undefined) return "等待遥控输入"
  if (armReversed === undefined) return "开关反向配置未同步"
  return armHigh ? "开关位于解锁侧" : "开关未处于解锁侧"
}

// ---- The mode switch

function slotCard(page: Page): Markup {
  const isStick = (channel: number) => page.rows[channel - 1]?.axis !== undefined
  const channelList = parameterList(page, page.channel, modeChannelText, {
    option: channel => ({ disabled: isStick(channel), hidden: isStick(channel) && !page.expert }),
  })
  const slots = page.slots.map(
    slot => html`
      <div class="modes-slot" data-row="${slot.position}">
        <div>${livePart(`slot-${slot.position}`)}<small class="hint">${slot.pwmLabel}</small></div>
        ${parameterList(page, slot, modeText, { more: { "data-slot": slot.position } })}
      </div>`,
  )
  return card(
    {
      title: "六档飞行模式",
      icon: "sliders",
      aside: html`<label for="modes-FLTMODE_CH">飞行模式通道</label>${channelList}`,
    },
    html`<div class="modes-slots">${slots}</div>${livePart("switch")}`,
  )
}

function modeSwitch({ channel, channelPwm, position, slots, actualMode }: FlightModesSnapshot): Markup {
  const chosen = slots.find(slot => slot.position === position)
  const bands = slots.map(
    (slot, index) =>
      html`<span style="flex:${BAND_WIDTHS[index]}"${attributes({ "aria-current": slot === chosen && "true" })}><b>${slot.position}</b>${slotModeText(slot)}</span>`,
  )
  const percent = channelPwm && clamp(((channelPwm - TRACK.min) / (TRACK.max - TRACK.min)) * 100, 0, 100)
  return html`
    <p class="modes-now">
      <span>${modeChannelReading(channel.value, channelPwm)}</span>
      <strong>${chosen ? `档位 ${position} · ${slotModeText(chosen)}` : "等待有效通道输入"}</strong>
      <span>飞控实际模式：${actualModeText(actualMode, slots[0]?.meta?.choices)}</span>
    </p>
    <div class="modes-track" role="group" aria-label="飞行模式通道实时档位">${bands}${percent !== undefined && html`<i style="left:${percent.toFixed(1)}%"></i>`}</div>
    <p class="modes-scale"><span>900 μs</span><span>1500 μs</span><span>2100 μs</span></p>`
}

function modeChannelReading(channel: number | undefined, pwm: number | undefined): string {
  if (channel === undefined) return "模式通道未提供"
  return channel === 0 ? "模式通道已禁用" : `CH ${channel} · ${pwm ?? "—"} μs`
}

// ---- Functions

function functionCard(page: Page): Markup {
  const columns = [
    { title: "通道", width: "170px" },
    { title: "通道功能", width: "48%" },
    { title: html`实时输入 <small>900 / 1500 / 2100</small>` },
  ]
  const rows = page.rows
    .filter(row => page.expert || !row.axis)
    .map(row => ({ key: String(row.number), cells: functionCells(page, row) }))
  return card(
    {
      title: "通道功能与实时输入",
      icon: "activity",
      aside: "单位：μs",
      className: "modes-functions flush many-lists",
    },
    dataTable("通道功能与实时输入", columns, rows, "等待遥控输入"),
  )
}

function functionCells(page: Page, row: FlightModeChannelRow): readonly Content[] {
  const { number, axis, modeChannel } = row
  const role = axis ? `${AXIS_LABELS[axis]} · 主摇杆` : modeChannel ? "飞行模式" : "辅助通道"
  const list = parameterList(page, row.function, functionText, {
    more: { "data-function": number },
    option: value => ({ disabled: value !== 0 && (axis !== undefined || modeChannel) }),
  })
  return [
    html`<span class="modes-channel">CH ${number}</span><small class="hint">${role}</small>`,
    html`<div class="modes-function">${list}<code>${row.function.id}</code></div>`,
    livePart(`channel-${number}`),
  ]
}

// ---- Lists

const shownValue = ({ writing }: Page, controlId: string): number | undefined =>
  writing?.controlId === controlId ? writing.value : undefined

function parameterList(
  page: Page,
  { id, value, meta }: FlightModeField,
  text: (choice: ParameterOption) => string,
  { more, option }: { readonly more?: Attributes; readonly option?: (value: number) => Partial<Choice> } = {},
): Markup {
  const controlId = `modes-${id}`
  const shown = shownValue(page, controlId) ?? value
  const choices = meta?.choices ?? []
  const isUnlisted = shown !== undefined && !choices.some(choice => choice.value === shown)
  const own = {
    id: controlId,
    "aria-label": id,
    disabled: page.isLocked || value === undefined || !meta,
    ...more,
  }
  return selectField(
    [
      ...(isUnlisted ? [{ value: shown, label: `当前值 ${shown}（未收录）` }] : []),
      { value: "", label: "未提供", disabled: true },
      ...choices.map(choice => ({ value: choice.value, label: text(choice), ...option?.(choice.value) })),
    ],
    { ...own, value: shown ?? "" },
  )
}
