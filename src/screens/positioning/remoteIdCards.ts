// The Remote ID screen's own cards: what the module says, what we send, and the form for it.
import { hasBit } from "../../basics/bits"
import {
  button,
  type Choice,
  card,
  chip,
  type EventElement,
  fieldRows,
  html,
  type Markup,
} from "../../ui/kit"
import { Entries } from "./Entries"
import type { PositioningSnapshot } from "./PositioningController"
import { DESCRIPTION_LENGTH, ID_LENGTH, type RemoteIdIdentity } from "./remoteId"

/** With this bit of DID_OPTIONS a vehicle keeps the first UAS ID that it hears for good. */
export const locksUasId = (options: number): boolean => hasBit(options, 2)

export function remoteIdStatusCards({
  ridStatus,
  ridActive,
  ridCount,
  ridAgeMs,
  stale,
}: PositioningSnapshot): Markup {
  const age = ridAgeMs !== undefined && ` · 最近 ${(ridAgeMs / 1000).toFixed(1)} 秒前`
  const sending = stale ? chip("等待飞控恢复通信", "warning") : chip("每秒发送", "accent")
  return html`<div class="columns">
    ${card(
      { title: "RID 设备状态", icon: "fingerprint", aside: armStatusChip(ridStatus) },
      html`<p>${ridStatus?.error || "—"}</p>`,
    )}
    ${card(
      {
        title: "地面站数据发送",
        icon: "radio",
        aside: ridActive ? sending : chip("已停止"),
      },
      html`<p>已发送 ${ridCount} 条消息${age}</p>`,
    )}
  </div>`
}

function armStatusChip(report: PositioningSnapshot["ridStatus"]): Markup {
  if (!report) return chip("尚未收到设备状态")
  if (report.stale) return chip("状态已过期", "warning")
  if (report.status === 0) return chip("允许解锁", "accent")
  return chip(report.status === 1 ? "禁止解锁" : `未知状态 ${report.status}`, "warning")
}

const numbered = (labels: readonly string[], first = 0): Choice[] =>
  labels.map((label, index) => ({ value: first + index, label }))

const ID_TYPES = numbered(["制造商序列号（ASCII）", "民航注册编号（ASCII）"], 1)
const AIRCRAFT_TYPES = numbered([
  "未指定",
  "固定翼",
  "直升机或多旋翼",
  "旋翼机",
  "混合升力",
  "扑翼机",
  "滑翔机",
  "风筝",
  "自由气球",
  "系留气球",
  "飞艇",
  "自由落体 / 降落伞",
  "火箭",
  "系留动力飞机",
  "地面障碍物",
  "其他",
])
const DESCRIPTION_TYPES = numbered(["文字说明", "紧急状态", "扩展状态"])
const LOCATION_TYPES = [
  { value: 2, label: "手动固定位置" },
  { value: 0, label: "手动起飞位置" },
]
const CLASSIFICATIONS = numbered(["未定义", "欧盟分类"])
const CATEGORIES = numbered(["未定义", "开放类", "特定类", "审定类"])
const CLASSES = numbered(["未定义", "C0", "C1", "C2", "C3", "C4", "C5", "C6"])

const TYPED = ["uasId", "operatorId", "description", "latitude", "longitude", "altitude"] as const

export class IdentityCard {
  readonly #entries = new Entries<keyof RemoteIdIdentity>("rid", {
    idType: "1",
    uasId: "",
    uaType: "0",
    operatorId: "",
    descriptionType: "0",
    description: "",
    locationType: "2",
    latitude: "",
    longitude: "",
    altitude: "",
    classification: "0",
    category: "0",
    uaClass: "0",
  })

  hear(control: EventElement): void {
    this.#entries.hear(control)
  }

  /** One aircraft's identity must not be sent to the next. The lists keep their choices. */
  forgetTyped(): void {
    for (const name of TYPED) this.#entries.set(name, "")
  }

  /** Throws when a number is missing. */
  read(): RemoteIdIdentity {
    const entries = this.#entries
    return {
      idType: entries.number("idType"),
      uasId: entries.text("uasId"),
      uaType: entries.number("uaType"),
      operatorId: entries.text("operatorId"),
      descriptionType: entries.number("descriptionType"),
      description: entries.text("description"),
      locationType: entries.number("locationType"),
      latitude: entries.number("latitude"),
      longitude: entries.number("longitude"),
      altitude: entries.number("altitude"),
      classification: entries.number("classification"),
      category: entries.number("category"),
      uaClass: entries.number("uaClass"),
    }
  }

  draw({ connected, stale, armed, ridSupported, ridActive }: PositioningSnapshot): Markup {
    const entries = this.#entries
    const disabled = !connected || stale || armed || !ridSupported || ridActive
    const aside = ridSupported
      ? "更改驱动或端口后，请重启飞控并重新读取参数。"
      : "当前飞控尚未回报 DID_ENABLE；此固件可能未编入 OpenDroneID 支持。"
    const foot = html`
      ${button("确认并开始发送", { id: "start-rid", look: "primary", icon: "play", disabled })}
      ${button("停止发送", { id: "stop-rid", icon: "stop", disabled: !ridActive })}`
    return card(
      { title: "身份与操作员位置", icon: "map", aside, foot, attributes: { id: "identity" } },
      fieldRows(
        entries.choiceRow("idType", "UAS ID 格式", ID_TYPES),
        entries.textRow("uasId", "UAS ID", { maxlength: ID_LENGTH }),
        entries.choiceRow("uaType", "无人机类型", AIRCRAFT_TYPES),
        entries.textRow("operatorId", "操作员注册 ID", { maxlength: ID_LENGTH }),
        entries.choiceRow("descriptionType", "说明类型", DESCRIPTION_TYPES),
        entries.textRow("description", "飞行说明（最多 23 个 ASCII 字符）", {
          maxlength: DESCRIPTION_LENGTH,
        }),
        entries.choiceRow("locationType", "操作员位置来源", LOCATION_TYPES),
        entries.numberRow("latitude", "操作员纬度（°）", { placeholder: "-90 – 90" }),
        entries.numberRow("longitude", "操作员经度（°）", { placeholder: "-180 – 180" }),
        entries.numberRow("altitude", "操作员 WGS84 高度（m；未知 -1000）"),
        entries.choiceRow("classification", "分类体系", CLASSIFICATIONS),
        entries.choiceRow("category", "欧盟类别", CATEGORIES),
        entries.choiceRow("uaClass", "欧盟等级", CLASSES),
      ),
    )
  }
}

export function broadcastQuestion(identity: RemoteIdIdentity, { fields }: PositioningSnapshot): string {
  const options = fields.find(({ id }) => id === "DID_OPTIONS")?.current ?? 0
  return [
    `发送 UAS ID：${identity.uasId}`,
    `操作员 ID：${identity.operatorId || "未填写"}`,
    `操作员位置：${identity.latitude}, ${identity.longitude}`,
    "位置为手动固定坐标；移动后请停止并重新填写。开始后切换页面仍每秒发送，断开飞控或点击停止才结束。",
    ...(locksUasId(options) ? ["当前已启用首次 Basic ID 锁定，发送可永久保存 UAS ID。"] : []),
  ].join("\n")
}
