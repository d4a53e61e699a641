// The failsafe screen's markup: two tabs, and a card for each protection.

import { copterDocs } from "../../basics/outsideAddresses"
import type { TableReference } from "../../contracts/reference"
import { COPTER_OR_PLANE_ONLY } from "../../editing/guards"
import { firmwareRange } from "../../metadata/releases"
import {
  button,
  type Content,
  card,
  chip,
  dock,
  emptyState,
  externalLink,
  fieldRows,
  foldCard,
  html,
  type Markup,
  pageHead,
  tabs,
} from "../../ui/kit"
import type { FailsafeSnapshot } from "./FailsafeController"
import { BATTERY_STAGES, type FailsafeGroup, isBatteryGroup } from "./failsafeGroups"
import { failsafeRow } from "./failsafeRow"
import { type FailsafeTab, PLANE_FAILSAFE_PAGE } from "./failsafeSections"

const TABS = [
  { id: "protection", label: "保护配置" },
  { id: "behavior", label: "触发后行为" },
]
const OPEN_AT_FIRST = 3

export function failsafePage(failsafe: FailsafeSnapshot, tab: FailsafeTab, failure: string): Markup {
  const { context, blocked, busy, notice } = failsafe
  const groups = failsafe.groups.filter(group => group.tab === tab)
  const release = context && `${context.vehicle} · ${firmwareRange(context.version)} 参数定义`
  return html`
    ${pageHead("失控保护", "FAILSAFE", "修改后立即写入并回读", chip(release ?? (blocked === COPTER_OR_PLANE_ONLY ? "只读" : "等待固件信息")))}
    ${tabs("失控保护配置", TABS, tab, `failsafe-${tab}`)}
    <div class="stack failsafe" id="failsafe-${tab}" role="tabpanel" aria-labelledby="tab-${tab}">
      ${groups.map((group, index) => groupCard(group, index < OPEN_AT_FIRST, busy || blocked !== ""))}
      ${groups.length === 0 && emptyState("当前飞控未提供此页可配置参数。连接并完成参数读取后显示。", { icon: "shield" })}
      ${tab === "protection" && firmwareCard(context)}
    </div>
    ${dock({
      reboot: failsafe.rebootRequired && "部分设置需要重启飞控后生效。",
      blocked,
      error: failure || failsafe.error,
      [busy ? "progress" : "note"]: notice,
    })}`
}

function groupCard(group: FailsafeGroup, open: boolean, isLocked: boolean): Markup {
  const { id, title, fields, disable, disabled } = group
  const switchOff = button(disabled ? "已禁用" : "一键禁用", {
    "data-disable": id,
    disabled: isLocked || disabled,
  })
  const body = html`
    <div class="failsafe-lead">
      <p class="hint">${group.description}</p>
      <div class="actions">${externalLink("官方说明 ↗", group.link)}${disable.size > 0 && switchOff}</div>
    </div>
    ${group.note && html`<p class="hint">${group.note}</p>`}
    ${isBatteryGroup(id) ? batteryStages(group, isLocked) : fieldRows(fields.map(field => failsafeRow(field, isLocked)))}`
  if (fields.length === 1 && fields[0]?.toggle) return card({ title, attributes: { "data-row": id } }, body)
  return foldCard({ key: id, title, open, aside: `${fields.length} 项设置` }, body)
}

function batteryStages({ fields }: FailsafeGroup, isLocked: boolean): Content {
  return BATTERY_STAGES.map(stage => {
    const rows = fields.filter(field => field.section === stage).map(field => failsafeRow(field, isLocked))
    return html`<h3>${stage}</h3>${rows.length > 0 ? fieldRows(rows) : html`<p class="hint">飞控未提供对应参数。</p>`}`
  })
}

/** A protection that has no settings here. */
function firmwareCard(context: TableReference | undefined): Content {
  if (!context) return undefined
  const isPlane = context.vehicle === "Plane"
  const text =
    "固定翼的 GPS 丢失响应由固件处理，不使用 Copter 的 FS_DR 动作。高级失控保护可在飞控提供 AFS 参数时配置。"
  const link = externalLink("官方说明 ↗", isPlane ? PLANE_FAILSAFE_PAGE : copterDocs("terrain-following"))
  return card(
    { title: isPlane ? "GPS 丢失与惯性导航" : "地形数据丢失" },
    html`<div class="failsafe-lead"><p class="hint">${isPlane && text}</p><div class="actions">${link}</div></div>`,
  )
}
