// The help for one field of a log: what the log says of it, beside what the documentation says. Without a
// field, a guide to that help.
import { copterDocs, planeDocs } from "../../../basics/outsideAddresses"
import type { FieldInfo, FieldReference, LogSummary, MessageGroup } from "../../../contracts/logReview"
import {
  button,
  dataTable,
  externalLink,
  html,
  type Markup,
  type Modal,
  notice,
  openModal,
} from "../../../ui/kit"
import {
  type LogFieldDocEntry,
  lookupLogMessageField,
  type NamedValue,
  SNAPSHOT_DATE,
} from "./logMessageDocs"
import { OWN_DESCRIPTIONS } from "./ownDescriptions"
import { FIELD_DESCRIPTION_TRANSLATIONS } from "./translations"

const VEHICLES = { Copter: "多旋翼 Copter", Plane: "固定翼 Plane" }

const GUIDE = html`
  <p>在“数据浏览”左侧展开消息，点击字段旁的“说明”即可查看含义，再勾选要绘制的字段。已选曲线标签和原始数据表头也提供说明入口。</p>
  <p>消息名表示数据类别，实例编号用于区分传感器或控制器。同名字段在不同消息中可能有不同含义，例如 PIDR.I 是积分项，IMU.I 是传感器实例编号。</p>`

/** Opens nothing for a field that the log does not have. */
export function FieldDocDialog(log: LogSummary | undefined, target?: FieldReference): Modal | undefined {
  const firmware = log?.firmware ?? []
  if (!target) return open("日志数据说明", GUIDE, firmware)
  const group = log?.groups.find(({ key }) => key === target.key)
  const field = group?.fields.find(({ name }) => name === target.field)
  return (
    group &&
    field &&
    open(`${group.name}.${field.name} · 字段说明`, fieldHelp(group, field, firmware), firmware)
  )
}

function open(title: string, content: Markup, firmware: readonly string[]): Modal {
  const logged = firmware.length > 0 && `日志固件：${firmware.join(" · ")}。`
  return openModal({
    title,
    className: "wide lr-help",
    body: html`
      ${content}
      <p class="lr-quiet">内置 ArduPilot 官方文档快照（${SNAPSHOT_DATE}），可离线查看。按消息名和字段名精确查找；${logged}官方快照不保证与日志固件版本一致。未识别机型时分别列出 Copter / Plane 文档。中文说明下保留英文原文，未翻译条目直接显示原文。</p>`,
    foot: html`
      ${externalLink("Copter 完整文档 ↗", copterDocs("logmessages"))}
      ${externalLink("Plane 完整文档 ↗", planeDocs("logmessages"))}
      ${button("关闭", { "data-close": true, "aria-label": "关闭字段说明" })}`,
  })
}

function fieldHelp(group: MessageGroup, field: FieldInfo, firmware: readonly string[]): Markup {
  const entries = lookupLogMessageField(group.name, field.name, firmware)
  return html`
    ${pairs(
      ["消息 / 实例", `${group.name} / ${group.instance || "未区分"}`],
      ["曲线单位（日志定义）", field.unit || "未提供"],
      ["解码值 → 曲线值", `× ${field.factor}`],
    )}
    <p class="lr-quiet">原始数据表显示解码值，曲线使用日志 FMTU / UNIT / MULT 定义换算；“记录值”表示日志未提供单位。官方文档单位仅供对照，不覆盖此日志。</p>
    ${entries.length ? entries.map(entry => documentation(entry, group.name, field.name)) : undocumented(group.name, field.name)}`
}

function undocumented(message: string, field: string): Markup {
  const own = OWN_DESCRIPTIONS.get(`${message}.${field}`)
  return html`
    ${own && html`<p>${own}</p>`}
    ${notice("离线文档未收录此消息与字段的精确组合。可能来自旧版本或自定义固件，不能仅凭字段名确定含义。请核对生成此日志的固件源码或对应版本文档。", { tone: "warning" })}`
}

function documentation(entry: LogFieldDocEntry, message: string, name: string): Markup {
  const { field } = entry
  return html`
    <section>
      <h3>${VEHICLES[entry.vehicle]} · ${message}</h3>
      ${docParagraphs(entry.message, OWN_DESCRIPTIONS.get(message))}
      <h4>${name} 的含义</h4>
      ${docParagraphs(field.description, OWN_DESCRIPTIONS.get(`${message}.${name}`))}
      ${pairs(["文档单位", field.unit || "未标注"], ["文档类型", field.type || "未标注"])}
      ${valueList("枚举取值", field.enum)}
      ${valueList("位掩码（值可按位组合）", field.bitmask)}
      <p>${externalLink("官方消息文档 ↗", entry.source)}</p>
    </section>`
}

/** `own` stands in for a translation. */
function docParagraphs(english: string, own: string | undefined): Markup {
  const chinese = FIELD_DESCRIPTION_TRANSLATIONS.get(english) ?? own
  return html`<div>${chinese && html`<p>${chinese}</p>`}<p class="lr-quiet" lang="en">${english || "官方未提供说明，或内置快照未收录。请见官方消息文档。"}</p></div>`
}

function pairs(...rows: readonly (readonly [caption: string, value: string])[]): Markup {
  return html`<dl>${rows.map(([caption, value]) => html`<div><dt class="caption">${caption}</dt><dd>${value}</dd></div>`)}</dl>`
}

function valueList(title: string, values: readonly NamedValue[] = []): Markup | false {
  const rows = values.map(({ name, value, description }) => ({
    key: name,
    cells: [value, description ? `${name} · ${description}` : name],
  }))
  const columns = [{ title: "值", width: "120px" }, { title: "名称 / 说明" }]
  return (
    rows.length > 0 && html`<details><summary>${title}</summary>${dataTable(title, columns, rows)}</details>`
  )
}
