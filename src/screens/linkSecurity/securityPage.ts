// The link-security screen's markup: the key, how the vehicle's messages arrive, and whom the vehicle listens to.

import { copterDocs, MAVLINK_SITE } from "../../basics/outsideAddresses"
import type { ParameterOption } from "../../contracts/profiles"
import { COPTER_OR_PLANE_ONLY } from "../../editing/guards"
import {
  button,
  card,
  checkBox,
  chip,
  dock,
  externalLink,
  fieldRow,
  fieldRows,
  foldCard,
  html,
  livePart,
  type Markup,
  notice,
  pageHead,
  parameterRow,
  selectField,
  textField,
} from "../../ui/kit"
import type { LinkSecuritySnapshot } from "./LinkSecurityController"
import type { LinkSecurityField } from "./securityFields"

export const SECRET_HINTS = {
  passphrase: "输入共享口令（SHA-256 派生密钥）",
  hex: "64 个十六进制字符",
} as const

const KEY_SOURCES = [
  { value: "passphrase", label: "共享口令 · SHA-256" },
  { value: "hex", label: "十六进制密钥 · 32 字节" },
]

/** An island: no drawing touches it, so the secret stands in its field and nowhere else. */
const KEY_FORM = html`
  <div class="stack" data-island>
    ${fieldRows(
      fieldRow(
        { label: "密钥来源", for: "signing-source" },
        selectField(KEY_SOURCES, { id: "signing-source" }),
      ),
      fieldRow(
        { label: "口令／密钥", for: "signing-secret" },
        textField({
          id: "signing-secret",
          type: "password",
          value: "",
          placeholder: SECRET_HINTS.passphrase,
        }),
      ),
      fieldRow(
        { label: "链路 ID", for: "signing-link" },
        textField({ id: "signing-link", value: 0, inputmode: "numeric" }),
      ),
      html`<div class="row">${checkBox("本地拒收未签名报文（RADIO_STATUS 电台状态除外）", { id: "signing-strict" })}</div>`,
    )}
    <p class="hint">同一地面站的不同链路应使用不同链路 ID（0–255）。密钥不会保存到磁盘；切页保留本次连接的签名，断开或关闭本地签名后清除。<br>
      默认兼容 USB 的未签名遥测。勾选后若飞控没有签名，遥测可能中断；可在本页重新输入密钥并取消此选项以恢复。</p>
  </div>`

const RECOVERY = foldCard(
  { key: "recovery", title: "恢复连接与官方说明" },
  html`<div class="stack">
    <p>无线链路无法下载参数或执行命令时，输入与飞控一致的密钥后重新读取参数。遗失密钥时，通过可信直连 USB 重新设置或清除；请勿通过无线数传、共享网络或未确认的中继发送密钥。</p>
    <div class="actions">
      ${externalLink("ArduPilot 签名说明 ↗", copterDocs("common-MAVLink2-signing"))}
      ${externalLink("MAVLink 签名规范 ↗", `${MAVLINK_SITE}/en/guide/message_signing.html`)}
    </div>
  </div>`,
)

export function securityPage(security: LinkSecuritySnapshot, failure: string): Markup {
  const badge = security.enabled ? chip("本地签名已开启", "accent") : chip("本地签名未开启")
  const note = security.notice || (security.connected ? "" : "请连接飞控后配置。")
  return html`
    ${pageHead("链路安全", "LINK SECURITY", "", badge)}
    ${signingCard(security)} ${RECOVERY} ${rulesCard(security)}
    ${dock({
      reboot: security.rebootRequired && "通道配置需重启飞控后生效。",
      error: failure || security.error,
      [security.busy ? "progress" : "note"]: note,
    })}`
}

/** Changes with every message, so it is drawn apart from the page. */
export function counters({
  verified,
  unsigned,
  unverified,
  rejections,
  lastRejection,
}: LinkSecuritySnapshot): Markup {
  return html`
    <p class="signing-counts">
      <span>飞控签名验证通过 <b>${verified}</b></span><span>未签名 <b>${unsigned}</b></span>
      <span>未验证签名 <b>${unverified}</b></span><span>拒收 <b>${rejections}</b></span>
    </p>
    ${lastRejection && notice(`最近拒收：${lastRejection}`, { tone: "trouble" })}`
}

function signingCard({ supported, enabled, connected, armed, stale, busy }: LinkSecuritySnapshot): Markup {
  const cantSend = !connected || armed || stale || busy
  return card(
    {
      title: "MAVLink 2 签名",
      icon: "lock",
      className: "signing",
      foot: "本地开启不代表飞控已配置。SETUP_SIGNING 没有 ACK；仅能确认请求已发送。USB 连接通常不强制签名，MAVLink 1 不支持签名。",
    },
    html`<div class="stack">
      <p>使用共享密钥验证消息来源、完整性及重放。签名不会加密遥测内容；系统 ID 过滤不能代替签名。</p>
      ${KEY_FORM}
      <div class="actions">
        ${button("启用／更新本地签名", { id: "signing-enable", look: "primary", disabled: !supported || busy })}
        ${button("关闭本地签名", { id: "signing-disable", disabled: !enabled || busy })}
        ${button("发送密钥到飞控", { id: "signing-send", disabled: !enabled || cantSend })}
        ${button("清除飞控签名", { id: "signing-clear", look: "warning", disabled: !supported || cantSend })}
      </div>
      ${livePart("counters", "stack")}
    </div>`,
  )
}

function rulesCard(security: LinkSecuritySnapshot): Markup {
  const { fields, protocols, parameterReady, busy, armed, stale, silent, connected } = security
  const isLocked = !parameterReady || busy || armed || stale || silent || !connected
  const ports = protocols.map(({ id, value }) => `${id} = ${value}（MAVLink ${value}）`).join(" · ")
  return card(
    {
      title: "通信来源与通道规则",
      icon: "shield",
      aside: "仅显示当前飞控实际提供的参数。串口协议在“串口配置”页面修改。",
      foot: ports || "飞控未提供 MAVLink 串口配置。",
    },
    html`<div class="stack">
      ${security.otherVehicle && notice(COPTER_OR_PLANE_ONLY)}
      ${
        fields.length > 0
          ? fieldRows(fields.map(field => rule(field, isLocked)))
          : html`<p class="hint">读取参数后显示当前飞控支持的来源过滤和通道选项。</p>`
      }
    </div>`,
  )
}

function rule(
  { id, title, description, current, meta, options }: LinkSecurityField,
  isLocked: boolean,
): Markup {
  const bitText = ({ value, label }: ParameterOption) => `bit ${value}（位值 ${2 ** value}）· ${label}`
  const facts = [meta.range, meta.step !== undefined && `步进 ${meta.step}`, meta.rebootRequired && "需重启"]
  const originals =
    meta.bitmask && meta.options.map(({ value, label }) => html`<p>bit ${value} · ${label}</p>`)
  return parameterRow({
    id,
    title,
    value: current,
    meta: { ...meta, options },
    optionText: meta.bitmask ? bitText : ({ label, value }) => `${label} (${value})`,
    unlistedText: value => `当前 ${value}`,
    disabled: isLocked || !meta.available,
    help: html`
      <p>${description}</p><p>原文与参数定义 · 当前值 ${current}</p><p>${meta.description}</p>${originals}
      <p>${meta.available ? facts.filter(Boolean).join(" · ") : "当前版本未收录定义，只读。"}</p>`,
  })
}
