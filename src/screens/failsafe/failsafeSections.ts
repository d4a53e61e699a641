// The screen has no list of parameters. Each section claims names by a rule, so that new and renamed parameters
// find their place by themselves.
import { copterDocs, planeDocs } from "../../basics/outsideAddresses"
import type { TableReference } from "../../contracts/reference"
import { isSince } from "../../metadata/releases"
import { batteryPrefixOf } from "./failsafeParameters"

export type FailsafeTab = "protection" | "behavior"

export type FailsafeSection = {
  readonly id: string
  readonly title: string
  readonly description: string
  readonly tab: FailsafeTab
  readonly pattern: RegExp
  /** What "一键禁用" writes, in this order. */
  readonly disable?: Readonly<Record<string, number>>
  readonly family?: "Plane"
  readonly link: string
}

export const PLANE_FAILSAFE_PAGE = planeDocs("apms-failsafe-function")

/** In the order of the screen. The first that claims a name has it. */
export const FAILSAFE_SECTIONS: readonly FailsafeSection[] = [
  {
    id: "radio",
    title: "遥控链路",
    description: "配置接收机失联与油门失控检测。接收机自身的失联输出仍需正确设置。",
    tab: "protection",
    pattern:
      /^(?:FS_THR_|(?:THR_FAILSAFE|THR_FS_VALUE|RC_FS_TIMEOUT|RC_OVERRIDE_TIME|RC_OPTIONS|SERVO_RC_FS_MSK)$)/,
    disable: { FS_THR_ENABLE: 0, THR_FAILSAFE: 0 },
    link: copterDocs("radio-failsafe"),
  },
  {
    id: "gcs",
    title: "地面站链路",
    description: "根据地面站心跳丢失检测失联；从未建立地面站连接时不等同于链路失联。",
    tab: "protection",
    pattern: /^(?:FS_GCS_|(?:SYSID_MYGCS|MAV_GCS_SYSID|MAV_GCS_SYSID_HI)$)/,
    disable: { FS_GCS_ENABLE: 0, FS_GCS_ENABL: 0 },
    link: copterDocs("gcs-failsafe"),
  },
  {
    id: "ekf",
    title: "EKF 状态估计",
    description: "检测位置、速度和姿态估计异常。可用动作与阈值取决于固件版本。",
    tab: "protection",
    pattern: /^FS_EKF_/,
    link: copterDocs("common-ekf-inav-failsafe"),
  },
  {
    id: "dead-reckoning",
    title: "惯性导航",
    description: "位置源丢失后的临时返航策略；超时后仍受 EKF 失控保护约束。",
    tab: "protection",
    pattern: /^FS_DR_/,
    disable: { FS_DR_ENABLE: 0 },
    link: copterDocs("deadreckoning-failsafe"),
  },
  {
    id: "vibration",
    title: "振动保护",
    description: "振动过大时采用替代高度控制策略。",
    tab: "protection",
    pattern: /^FS_VIBE_ENABLE$/,
    link: copterDocs("vibration-failsafe"),
  },
  {
    id: "crash",
    title: "坠机检测",
    description: "检测坠机后停止电机并上锁。",
    tab: "protection",
    pattern: /^FS_CRASH_CHECK$/,
    link: copterDocs("crash_check"),
  },
  {
    id: "watchdog",
    title: "独立硬件看门狗",
    description: "飞控主循环失去响应时重启。仅切换看门狗位，保留其他飞控选项；重启后生效。",
    tab: "protection",
    pattern: /^BRD_OPTIONS$/,
    link: copterDocs("common-watchdog"),
  },
  {
    id: "fence",
    title: "地理围栏保护",
    description: "配置越界检测与响应。多边形边界点需由任务规划工具配置。禁用时同时关闭自动启用。",
    tab: "protection",
    pattern: /^FENCE_/,
    disable: { FENCE_ENABLE: 0, FENCE_AUTOENABLE: 0 },
    link: copterDocs("common-geofencing-landing-page"),
  },
  {
    id: "parachute",
    title: "降落伞",
    description: "配置自动开伞条件与释放机构；此页面不执行开伞测试。",
    tab: "protection",
    pattern: /^CHUTE_/,
    disable: { CHUTE_ENABLED: 0 },
    link: copterDocs("common-parachute"),
  },
  {
    id: "advanced",
    title: "高级失控保护 AFS",
    description:
      "按任务、通信、GPS 和高度条件处理失控。终止动作可能使飞行器不可恢复；设置前阅读参数说明。强制终止状态只读。",
    tab: "protection",
    pattern: /^AFS_/,
    disable: { AFS_ENABLE: 0 },
    link: planeDocs("advanced-failsafe-configuration"),
  },
  {
    id: "quadplane",
    title: "QuadPlane 转换保护",
    description: "仅在已启用 QuadPlane 且飞控提供对应参数时显示。",
    tab: "protection",
    pattern: /^(?:Q_TRANS_FAIL|Q_ASSIST_SPEED|Q_ASSIST_ALT|Q_ASSIST_ANGLE|Q_ASSIST_DELAY|Q_ASSIST_OPTIONS)/,
    disable: { Q_TRANS_FAIL: 0 },
    family: "Plane",
    link: planeDocs("quadplane-transitions"),
  },
  {
    id: "options",
    title: "失控响应与例外",
    description: "继续任务、继续降落等选项会改变失控保护的响应。固定翼的短时与长时动作在此配置。",
    tab: "behavior",
    pattern: /^FS_/,
    link: copterDocs("gcs-failsafe"),
  },
  {
    id: "rtl",
    title: "返航 RTL",
    description: "返航高度、速度、爬升和悬停设置；这些设置也用于主动进入 RTL。",
    tab: "behavior",
    pattern: /^RTL_/,
    link: copterDocs("rtl-mode"),
  },
  {
    id: "smart-rtl",
    title: "沿原路返航 SmartRTL",
    description: "配置路径记录精度与容量；位置估计或路径记录不可用时按保护动作回退。",
    tab: "behavior",
    pattern: /^SRTL_/,
    link: copterDocs("smartrtl-mode"),
  },
  {
    id: "brake",
    title: "刹停 BRAKE",
    description: "保护动作选择 BRAKE 时使用的制动参数，也影响主动切换到刹停模式。",
    tab: "behavior",
    pattern: /^BRAKE_/,
    link: copterDocs("brake-mode"),
  },
  {
    id: "land",
    title: "降落 LAND",
    description: "配置下降速度、末段高度、操纵接管与落地后行为。",
    tab: "behavior",
    pattern: /^(?:LAND_|TECS_LAND_|(?:DISARM_DELAY|PILOT_THR_BHV)$)/,
    link: copterDocs("land-mode"),
  },
  {
    id: "navigation",
    title: "返航与降落的共用导航设置",
    description: "RTL 或 LAND 使用默认速度时从这里取值；这些参数也影响其他自动导航。",
    tab: "behavior",
    pattern:
      /^(?:WPNAV_|WP_SPD|WP_ACC|WP_JERK|(?:WP_RADIUS_M|WP_RFND_USE|WP_TER_MARGIN|WP_YAW_BEHAVIOR|WP_NAVALT_MIN|WP_LOITER_RAD|AIRSPEED_CRUISE|AIRSPEED_MIN|AIRSPEED_MAX|TRIM_ARSPD_CM|ARSPD_FBW_MIN|ARSPD_FBW_MAX|TECS_SINK_MIN|TECS_SINK_MAX|TECS_CLMB_MAX)$)/,
    link: copterDocs("rtl-mode"),
  },
  {
    id: "rally",
    title: "备用返航点",
    description: "配置已载入的备用返航点选择规则；这里不编辑坐标。",
    tab: "behavior",
    pattern: /^RALLY_/,
    link: planeDocs("common-rally-points"),
  },
  {
    id: "q-return",
    title: "QuadPlane 返航与降落",
    description: "启用 QuadPlane 时的 QRTL、垂直降落和共用速度设置。",
    tab: "behavior",
    pattern: /^(?:Q_RTL_|Q_LAND_|Q_WP_|Q_OPTIONS$)/,
    family: "Plane",
    link: planeDocs("qrtl-mode"),
  },
]

const PLANE_TEXTS: Readonly<Record<string, Partial<FailsafeSection>>> = {
  radio: { link: PLANE_FAILSAFE_PAGE },
  gcs: {
    link: PLANE_FAILSAFE_PAGE,
    description: "监测地面站心跳及所选链路条件；短时与长时响应在“触发后行为”页配置。",
  },
  ekf: { link: PLANE_FAILSAFE_PAGE },
  options: { link: PLANE_FAILSAFE_PAGE },
  rtl: { link: planeDocs("rtl-mode"), description: "配置固定翼返航高度、盘旋半径与自动着陆策略。" },
  land: { link: planeDocs("automatic-landing"), description: "配置固定翼进场、拉平、着陆速度与落地后行为。" },
}

/** Thresholds first: with them gone, no action is set off while the others are written. */
const BATTERY_DISABLE = ["LOW_VOLT", "LOW_MAH", "CRT_VOLT", "CRT_MAH", "FS_LOW_ACT", "FS_CRT_ACT"]

/** A battery's section is named by its prefix, such as "BATT2". */
export function failsafeSectionFor(id: string): string | undefined {
  const prefix = batteryPrefixOf(id)
  if (prefix && /^_(?:LOW|CRT|FS)_/.test(id.slice(prefix.length))) return prefix
  return FAILSAFE_SECTIONS.find(({ pattern }) => pattern.test(id))?.id
}

/** The section as this kind of vehicle and this release have it. */
export function sectionOf(id: string, context: TableReference | undefined): Omit<FailsafeSection, "pattern"> {
  const isPlane = context?.vehicle === "Plane"
  const section = FAILSAFE_SECTIONS.find(each => each.id === id)
  if (!section) return batterySection(id, isPlane)
  const canSwitchEkfOff = id === "ekf" && context?.vehicle === "Copter" && isSince(context.version, "4.7")
  return {
    ...section,
    ...(isPlane && PLANE_TEXTS[id]),
    ...(canSwitchEkfOff && { disable: { FS_EKF_THRESH: 0 } }),
  }
}

function batterySection(prefix: string, isPlane: boolean): Omit<FailsafeSection, "pattern"> {
  const tag = prefix.slice("BATT".length) || "1"
  // The letters go on where the digits end: A is 10.
  const number = Number(tag) || Number.parseInt(tag, 36)
  return {
    id: prefix,
    title: `电池 ${number} 失控保护`,
    description: "分别设置低电量和严重低电量的触发阈值与动作。",
    tab: "protection",
    disable: Object.fromEntries(BATTERY_DISABLE.map(name => [`${prefix}_${name}`, 0])),
    link: isPlane ? PLANE_FAILSAFE_PAGE : copterDocs("failsafe-battery"),
  }
}
