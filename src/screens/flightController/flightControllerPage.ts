// The flight controller screen's markup: the arming checks, and four cards of settings.

import { copterDocs } from "../../basics/outsideAddresses"
import { COPTER_OR_PLANE_ONLY } from "../../editing/guards"
import { unitSymbol } from "../../metadata/unitSymbols"
import {
  button,
  type Content,
  card,
  checkBox,
  chip,
  dock,
  externalLink,
  fieldRow,
  fieldRows,
  html,
  type IconName,
  type Markup,
  pageHead,
  parameterControl,
} from "../../ui/kit"
import type { ArmingCheck, ArmingChecks } from "./armingChecks"
import type { FlightControllerSnapshot } from "./FlightControllerSettingsController"
import { type EkfCore, LANE_SWITCH_THRESHOLD, type SettingField } from "./settingFields"

const AFFINITY_PAGE = copterDocs("common-ek3-affinity-lane-switching")

export function flightControllerPage(settings: FlightControllerSnapshot, failure: string): Markup {
  const { blocked, busy, notice, fields } = settings
  const isLocked = busy || blocked !== ""
  const group = (title: string, icon: IconName, holds: (field: SettingField) => boolean, end?: Content) => {
    const rows = fields.filter(holds).map(field => settingRow(field, isLocked))
    const body = rows.length > 0 ? fieldRows(rows) : html`<p class="hint">飞控未提供可配置参数。</p>`
    return card({ title, icon, attributes: { "data-row": title } }, body, end)
  }
  return html`
    ${pageHead("飞控配置", "FLIGHT CONTROLLER", "修改后立即写入并回读")}
    <div class="stack flight-controller">
      ${blocked !== COPTER_OR_PLANE_ONLY && armingCard(settings.checks, isLocked)}
      <div class="setting-cards">
        ${group("循环与采样", "activity", ({ group }) => group === "timing")}
        ${group("传感器启用", "gyro", ({ group, id }) => group === "imu" && id.startsWith("INS_"))}
        ${group("EKF 核心", "chip", ({ group }) => group === "ekf", coresBox(settings.cores))}
        ${group("传感器优先级", "list", ({ group, id }) => group === "imu" && !id.startsWith("INS_"))}
      </div>
    </div>
    ${dock({
      reboot: settings.rebootRequired && "部分设置需要重启飞控后生效。",
      blocked,
      error: failure || settings.error,
      [busy ? "progress" : "note"]: notice,
    })}`
}

function armingCard(checks: ArmingChecks, isLocked: boolean): Markup {
  const disabled = isLocked || !checks.available
  const aside = html`
    ${checks.available && html`<code>${checks.id} = ${checks.current}</code>`}
    ${externalLink("官方检查说明 ↗", checks.sourceUrl)}
    ${button("全部开启", { id: "checks-restore", disabled })}
    ${button("全部关闭", { id: "checks-disable", disabled })}`
  const items = checks.options.map(check => checkItem(check, checks.editable, disabled))
  return card(
    { title: "解锁检查", icon: "shield", aside, className: "arming-card" },
    checks.available
      ? html`<div class="arming-checks">${items}</div>`
      : html`<p class="hint">飞控未提供此版本对应的解锁检查参数。</p>`,
  )
}

function checkItem(check: ArmingCheck, editable: boolean, disabled: boolean): Markup {
  const { bit, label } = check
  const box = checkBox(html`${label} <small>${check.original}</small>`, {
    "data-check": bit,
    "aria-label": `解锁检查 ${label}`,
    checked: check.enabled,
    disabled: disabled || !editable,
  })
  return html`
    <div class="arming-check" data-row="${bit}">
      ${box}
      <details><summary>实际检查内容</summary><p>${check.detail}</p></details>
      ${check.thresholds.length > 0 && button("快速检查", { "data-thresholds": bit, disabled })}
    </div>`
}

function settingRow(field: SettingField, isLocked: boolean): Markup {
  const { id, current, meta, options, editable } = field
  const isNumber = !meta.bitmask && (options.length === 0 || meta.range !== "")
  const control = parameterControl({
    id,
    value: current,
    meta: { ...meta, options },
    disabled: isLocked || !editable,
    summary: `选择选项 · ${current}`,
    bitName: bit => `${id} bit ${bit}`,
    ...(isNumber && { kind: "number" }),
    ...(id === LANE_SWITCH_THRESHOLD && { text: current.toFixed(3) }),
  })
  const row = fieldRow(
    {
      label: field.title,
      code: meta.unit && !isNumber ? `${id} · ${unitSymbol(meta.unit)}` : id,
      for: `param-${id}`,
      help: explanation(field),
      helpTitle: meta.rebootRequired ? "参数说明 · 需重启" : "参数说明",
      note: !editable && "当前版本缺少精确定义，仅显示当前值。",
    },
    control,
  )
  return html`${row}${id === "EK3_AFFINITY" && affinityNote()}`
}

function explanation({ description, meta }: SettingField): Markup {
  const limits = [meta.range && `范围 ${meta.range}`, meta.step !== undefined && `步进 ${meta.step}`]
  const line = limits.filter(Boolean).join(" · ")
  return html`<p>${description}</p>${line && html`<p>${line}</p>`}<p lang="en">${meta.description}</p>`
}

const affinityNote = (): Markup =>
  html`<p class="hint">启用某类传感器关联后，不同 EKF3 核心可使用不同的同类传感器实例；未启用时，各核心使用系统选定的主传感器。核心切换因此也能切换传感器组合，避开误差较大的组合。需要启用 EKF3，并配置多个 IMU 核心及相应冗余传感器。${externalLink("官方说明 ↗", AFFINITY_PAGE)}</p>`

function coresBox(cores: readonly EkfCore[]): Content {
  const chips = cores.map(({ index, imu, primary }) =>
    chip(`核心 ${index} → IMU ${imu}${primary ? " · 首选" : ""}`, primary ? "accent" : "plain"),
  )
  return chips.length > 0 && html`<div class="actions ekf-cores">${chips}</div>`
}
