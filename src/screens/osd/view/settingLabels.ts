// What the display's settings, their choices and their bits are called.
import type { ParameterOption } from "../../../contracts/profiles"
import type { OsdField } from "../osdFields"

type Labels<Key extends PropertyKey> = Readonly<Record<Key, string>>

const OSD_FIELD_LABELS: Labels<string> = {
  OSD_TYPE: "图传 / OSD 系统",
  OSD_TYPE2: "第二 OSD 输出",
  OSD_CHAN: "遥控换页通道",
  OSD_SW_METHOD: "换页方式",
  OSD_UNITS: "显示单位",
  OSD_ARM_SCR: "解锁时显示页面",
  OSD_DSARM_SCR: "上锁时显示页面",
  OSD_FS_SCR: "失控时显示页面",
  OSD_BTN_DELAY: "菜单摇杆防抖",
  OSD_MSG_TIME: "消息显示时长",
  OSD_FONT: "字体",
  OSD_OPTIONS: "显示选项",
  MSP_OPTIONS: "MSP 选项",
  OSD_SB_H_OFS: "侧边刻度水平间距",
  OSD_SB_V_EXT: "侧边刻度垂直延伸",
  OSD_W_ACRVOLT: "静置单节电压告警",
  OSD_W_AVGCELLV: "平均单节电压告警",
  OSD_W_BATVOLT: "电池电压告警",
  OSD_W_LQ: "遥控链路质量告警",
  OSD_W_NSAT: "卫星数量告警",
  OSD_W_RESTVOLT: "静置电压告警",
  OSD_W_RSSI: "信号强度告警",
  OSD_W_SNR: "信噪比告警",
  OSD_W_TERR: "距地形高度告警",
  OSD_CELL_COUNT: "电芯节数",
  OSD_H_OFFSET: "画面水平偏移",
  OSD_V_OFFSET: "画面垂直偏移",
}

/** Without "OSD<n>_". */
const SCREEN_FIELD_LABELS: Labels<string> = {
  ENABLE: "启用本页",
  CHAN_MIN: "换页 PWM 下限",
  CHAN_MAX: "换页 PWM 上限",
  TXT_RES: "本页文字分辨率",
  FONT: "本页图传字体槽",
  ESC_IDX: "电调索引",
}

const OSD_TYPE_LABELS: Labels<number> = {
  0: "关闭",
  1: "模拟图传 · MAX7456",
  2: "SITL",
  3: "MSP 遥测 · DJI 等",
  4: "仅遥测输出 · TXONLY",
  5: "MSP DisplayPort · HD 数字图传",
}

const OSD_SWITCH_METHOD_LABELS: Labels<number> = {
  0: "通道变化时切到下一页",
  1: "按 PWM 区间选择页面",
  2: "低到高切页，高位每秒切页",
}

const OSD_TEXT_RESOLUTION_LABELS: Labels<number> = { 0: "标准格式", 1: "HD模式", 2: "DJI WTFOS / MSP-OSD" }

const OSD_OPTION_BIT_LABELS: Readonly<Record<string, Labels<number>>> = {
  MSP_OPTIONS: { 0: "启用遥测推送模式", 2: "使用 Betaflight 字体", 3: "使用 INAV 字体" },
  OSD_OPTIONS: {
    0: "小数点紧凑显示",
    1: "反转风向箭头",
    2: "反转人工地平线横滚",
    3: "达到 5280 英尺时转换为英里",
    4: "隐藏中心十字",
    5: "转换箭头字符",
    6: "航空仪表风格人工地平线",
    7: "链路质量前显示射频模式",
  },
}

export const MENU_SCREENS = [5, 6]

export function settingLabel({ id, meta }: OsdField): string {
  const [, screen, name = ""] = /^OSD(\d)_(.+)$/.exec(id) ?? []
  const label = OSD_FIELD_LABELS[id] ?? SCREEN_FIELD_LABELS[name] ?? (meta?.title || id)
  if (!MENU_SCREENS.includes(Number(screen))) return label
  return name === "ENABLE" ? `启用菜单页 ${screen}` : `菜单页 ${screen} ${label}`
}

export function choiceLabel(id: string, { value, label }: ParameterOption): string {
  if (id === "OSD_TYPE" || id === "OSD_TYPE2") return OSD_TYPE_LABELS[value] ?? label
  if (id === "OSD_SW_METHOD") return OSD_SWITCH_METHOD_LABELS[value] ?? label
  return id.endsWith("_TXT_RES")
    ? `${label} · ${OSD_TEXT_RESOLUTION_LABELS[value] ?? "设备自定义模式"}`
    : label
}

export function bitLabel(id: string, { value, label }: ParameterOption): string {
  const own = OSD_OPTION_BIT_LABELS[id]?.[value]
  return own ? `${own} [ ${label} ]` : label
}
