// Everything that the display can show: its group, its names, and a sentence about it.

export const OSD_ITEM_GROUPS: Readonly<Record<string, readonly string[]>> = Object.freeze({
  电源: ids(
    "BAT_VOLT BAT2_VLT CURRENT CURRENT2 BATUSED BAT2USED BATTBAR CELLVOLT AVGCELLV ACRVOLT RESTVOLT POWER EFF CLIMBEFF",
  ),
  飞行与姿态: ids(
    "ALTITUDE ASPEED ASPD1 ASPD2 GSPEED VSPEED THROTTLE HEADING COMPASS HORIZON CRSSHAIR SIDEBARS PITCH ROLL WIND TER_HGT RNGF",
  ),
  位置与导航: ids("SATS HDOP GPSLAT GPSLONG HOME HOMEDIR HOMEDIST WAYPOINT XTRACK DIST FENCE PLUSCODE"),
  遥控与图传: ids("RSSI RSSIDBM RC_LQ RC_SNR RC_PWR RC_ANT LINK_Q VTX_PWR"),
  状态与传感器: ids(
    "FLTMODE ARMING MESSAGE FLTIME CLK STATS CALLSIGN TEMP BTEMP ATEMP ESCTEMP ESCAMPS ESCRPM RPM",
  ),
})

/**
 * Stays a function declaration: OSD_ITEM_GROUPS calls it above this point while the module loads,
 * which works because declarations are hoisted. As a const arrow function it would throw a
 * ReferenceError there.
 */
function ids(list: string): readonly string[] {
  // Splits at single spaces, so "SATS HDOP" gives two ids. A doubled space in a list would add an
  // empty id, and a line break would stay inside one.
  return list.split(" ")
}

/**
 * Text and marker at once: isMspOnly looks for this exact wording in an element's sentence. A
 * sentence that says the same in other words is not recognised, so new entries should insert the
 * constant. It has to stand above ELEMENTS, whose template strings read it on loading.
 */
const MSP_ONLY = "仅在 MSP OSD 下有效。"
/**
 * Ends the sentences of the two averaged cell voltages, ACRVOLT and AVGCELLV, so that both explain
 * the cell count alike.
 */
const CELL_COUNT = "电芯节数由 OSD_CELL_COUNT 指定或自动识别。"
/**
 * Shared by ESCAMPS, ESCRPM and ESCTEMP, whose reading depends on the same parameter.
 */
const WHICH_ESC = "由本页的 ESC_IDX 选择电调，0 表示取最高值。"

/**
 * The lookups below pick the columns by position. All four are plain strings, so the compiler does
 * not notice two swapped columns. Ids must be unique: for a repeated one the maps keep the last
 * row, while the catalogue lists both.
 */
const ELEMENTS: readonly (readonly [id: string, english: string, label: string, sentence: string])[] = [
  ["BAT_VOLT", "Battery voltage", "电池电压", "显示主电池的总电压，低于 OSD_W_BATVOLT 时闪烁。"],
  ["CURRENT", "Battery current", "电流", "显示主电池此刻的电流。"],
  ["BATUSED", "Capacity used", "已用容量", "显示主电池已消耗的容量。"],
  ["RSSI", "Signal strength", "信号强度", "以百分比显示遥控信号强度，低于 OSD_W_RSSI 时闪烁。"],
  ["ALTITUDE", "Altitude", "高度", "显示相对于返航点的高度。"],
  ["GSPEED", "Ground speed", "地速", "显示对地速度，箭头指示相对机头的运动方向。"],
  ["ASPEED", "Airspeed", "空速", "显示飞控正在使用的空速，可能来自空速计或估算。"],
  ["VSPEED", "Vertical speed", "垂直速度", "显示爬升或下降的速度。"],
  ["HEADING", "Heading", "航向", "以度数显示机头朝向。"],
  ["COMPASS", "Compass tape", "罗盘带", "以随航向滚动的刻度带显示方位。"],
  ["WIND", "Wind", "风速与风向", "显示估算的风速和风向，箭头可在 OSD_OPTIONS 中反转。"],
  ["THROTTLE", "Throttle", "油门", "以百分比显示飞控实际输出的油门。"],
  ["FLTMODE", "Flight mode", "飞行模式", "显示当前飞行模式，以及是否已解锁。"],
  ["MESSAGE", "Status message", "状态消息", "显示飞控的最新消息，停留时间由 OSD_MSG_TIME 决定。"],
  ["HOME", "Home", "返航指示", "显示返航点的方向和距离。"],
  ["HORIZON", "Artificial horizon", "人工地平线", "以一条随俯仰和横滚移动的线显示姿态。"],
  ["SATS", "Satellites", "卫星数量", "显示定位所用的卫星数，少于 OSD_W_NSAT 时闪烁。"],
  ["HDOP", "GPS horizontal precision", "GPS 水平精度", "显示 GPS 的水平精度因子，数值越小越好。"],
  ["WAYPOINT", "Waypoint", "航点", "显示下一个航点的序号、方向和距离。"],
  ["DIST", "Distance flown", "飞行距离", "显示累计飞过的路程。"],
  ["TEMP", "Barometer temperature", "气压计温度", "显示主气压计测得的温度。"],
  ["ATEMP", "Airspeed sensor temperature", "空速计温度", "显示空速计测得的温度。"],
  ["CALLSIGN", "Call sign", "呼号", "显示飞控 SD 卡上 callsign.txt 中的呼号。"],
  ["ACRVOLT", "Resting cell voltage", "静置单节电压", `显示扣除负载压降后的平均单节电压，${CELL_COUNT}`],
  ["ARMING", "Arming state", "解锁状态", `显示飞控是否已解锁，${MSP_ONLY}`],
  ["ASPD1", "Airspeed sensor 1", "空速计 1", "显示第一个空速计的读数。"],
  ["ASPD2", "Airspeed sensor 2", "空速计 2", "显示第二个空速计的读数。"],
  ["AVGCELLV", "Average cell voltage", "平均单节电压", `显示总电压除以节数所得的单节电压，${CELL_COUNT}`],
  ["BAT2USED", "Battery 2 capacity used", "电池 2 已用容量", "显示第二块电池已消耗的容量。"],
  ["BAT2_VLT", "Battery 2 voltage", "电池 2 电压", "显示第二块电池的总电压。"],
  ["BATTBAR", "Battery bar", "电池余量条", `以图形显示电池余量，${MSP_ONLY}`],
  ["BTEMP", "Second barometer temperature", "第二气压计温度", "显示第二个气压计测得的温度。"],
  ["CELLVOLT", "Cell voltage", "单节电压", `显示单节电芯的电压，${MSP_ONLY}`],
  ["CLIMBEFF", "Climb efficiency", "爬升效率", "显示爬升速度与电流之比。"],
  ["CLK", "Clock", "时钟", "显示飞控的当前时间，通常来自 GPS。"],
  ["CRSSHAIR", "Crosshair", "中心十字", `显示标记画面中心的十字，${MSP_ONLY}`],
  ["CURRENT2", "Battery 2 current", "电池 2 电流", "显示第二块电池此刻的电流。"],
  ["EFF", "Flight efficiency", "航行效率", "显示每飞行单位距离消耗的容量，数值越小越省电。"],
  ["ESCAMPS", "ESC current", "电调电流", `显示电调遥测的电流，${WHICH_ESC}`],
  ["ESCRPM", "ESC speed", "电调转速", `显示电调遥测的转速，${WHICH_ESC}`],
  ["ESCTEMP", "ESC temperature", "电调温度", `显示电调遥测的温度，${WHICH_ESC}`],
  ["FENCE", "Fence", "围栏状态", "显示围栏是否启用，越界时闪烁。"],
  ["FLTIME", "Flight time", "飞行时间", "显示已飞行的时间。"],
  ["GPSLAT", "Latitude", "纬度", "显示 GPS 纬度。"],
  ["GPSLONG", "Longitude", "经度", "显示 GPS 经度。"],
  ["HOMEDIR", "Home direction", "返航方向", `以箭头指向返航点，${MSP_ONLY}`],
  ["HOMEDIST", "Home distance", "距家距离", `显示到返航点的距离，${MSP_ONLY}`],
  ["LINK_Q", "Link quality", "链路质量", "显示接收机报告的链路质量。"],
  ["PITCH", "Pitch angle", "俯仰角", "以度数显示机头抬起或低下的角度。"],
  ["PLUSCODE", "Plus code", "Plus Code 位置", "以 Plus Code 短代码显示当前位置。"],
  ["POWER", "Power", "功率", `显示电池此刻输出的功率，${MSP_ONLY}`],
  ["RC_ANT", "RC antenna", "遥控天线", "显示接收机正在使用的天线。"],
  ["RC_LQ", "RC link quality", "遥控链路质量", "显示遥控链路质量，OSD_OPTIONS 第 7 位可在前面加上射频模式。"],
  ["RC_PWR", "RC transmit power", "遥控发射功率", "显示遥控器的发射功率。"],
  ["RC_SNR", "RC signal-to-noise ratio", "遥控信噪比", "显示遥控链路的信噪比，低于 OSD_W_SNR 时闪烁。"],
  ["RESTVOLT", "Resting voltage", "静置电压", "显示扣除负载压降后的电池电压，低于 OSD_W_RESTVOLT 时闪烁。"],
  ["RNGF", "Rangefinder", "测距高度", "显示朝下的测距仪测得的距离。"],
  ["ROLL", "Roll angle", "横滚角", "以度数显示机身左右倾斜的角度。"],
  ["RPM", "Rotor speed", "转速", "显示转速传感器的读数。"],
  ["RSSIDBM", "Signal strength in dBm", "信号强度 dBm", "以 dBm 显示遥控信号强度。"],
  [
    "SIDEBARS",
    "Side bars",
    "侧边刻度",
    "在两侧显示速度和高度刻度，间距与长度由 OSD_SB_H_OFS、OSD_SB_V_EXT 调整。",
  ],
  ["STATS", "Flight statistics", "统计", "显示最大速度、电流、高度、距家距离，以及总路程。"],
  ["TER_HGT", "Height above terrain", "距地形高度", "显示按地形数据算出的离地高度，低于 OSD_W_TERR 时闪烁。"],
  ["VTX_PWR", "Video transmitter power", "图传功率", "显示图传的发射功率。"],
  ["XTRACK", "Crosstrack error", "偏航距离", "显示偏离预定航线的横向距离。"],
]

/**
 * Keeps the order of the table. The preview test draws each of these entries and expects 65 of
 * them, so a new row needs that number raised, and a sample or figure as well, or its "?" counts
 * as a fault.
 */
export const OSD_ITEM_CATALOG = ELEMENTS.map(([id, label]) => ({ id, label }))
/**
 * The gap in the pattern skips the English name; the map below skips the label too.
 */
const OSD_ELEMENT_LABELS = new Map(ELEMENTS.map(([id, , label]) => [id, label]))
const OSD_ELEMENT_DESCRIPTIONS = new Map(ELEMENTS.map(([id, , , sentence]) => [id, sentence]))

/** The autopilot itself never draws these: it only reports them to a display that does. */
export const isMspOnly = (id: string): boolean => elementDescription(id).includes(MSP_ONLY)

/**
 * Ids also come from the vehicle's parameter names through listScreens, so one may be missing from
 * the table. It then serves as its own label: "NEW" gives "NEW".
 */
export const elementLabel = (id: string): string => OSD_ELEMENT_LABELS.get(id) ?? id

/**
 * The fallback sentence does not contain MSP_ONLY, so isMspOnly is false for an unknown id.
 */
export const elementDescription = (id: string): string =>
  OSD_ELEMENT_DESCRIPTIONS.get(id) ?? "当前元素暂无中文说明。"

/**
 * Searches the groups in the order written, so an id listed twice belongs to the first. Whole ids
 * are compared: "TEMP" is found under 状态与传感器 and is not confused with "BTEMP". An id in no list
 * falls into 其他.
 */
export const elementGroup = (id: string): string =>
  Object.entries(OSD_ITEM_GROUPS).find(([, members]) => members.includes(id))?.[0] ?? "其他"
