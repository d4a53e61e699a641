// The settings that tuned parameters offer, in Chinese.
import { deepFreeze } from "../../../basics/snapshotStore"
import type { ParameterOption } from "../../../contracts/profiles"
import type { WorkbookReference } from "../../../contracts/reference"
import { chineseOptionLabels } from "../../../metadata/workbook"

export const TUNING_OPTION_LABELS: Readonly<Record<string, string>> = deepFreeze({
  "Air-mode": "空中模式（AirMode）",
  "Rate Loop Only": "仅角速度环",
  Disabled: "禁用",
  Disable: "禁用",
  Enabled: "启用",
  Enable: "启用",
  "Very Low": "很低",
  Low: "低",
  Medium: "中等",
  High: "高",
  "Very High": "很高",
  "Very Soft": "很柔和",
  Soft: "柔和",
  Crisp: "直接",
  "Very Crisp": "很直接",
  Leveling: "自动回平",
  "Leveling and Limited": "自动回平并限制倾角",
  VerySlow: "很慢",
  Slow: "慢",
  Fast: "快",
  Roll: "横滚",
  Pitch: "俯仰",
  Yaw: "偏航",
  YawD: "偏航 D 项",
  Fixed: "固定频率",
  Throttle: "油门",
  "RPM Sensor": "转速传感器",
  "ESC Telemetry": "电调遥测",
  "Dynamic FFT": "动态 FFT",
  "Second RPM Sensor": "第二转速传感器",
  "Double notch": "双重陷波",
  "Triple notch": "三重陷波",
  "Quintuple notch": "五重陷波",
  "Multi-Source": "多源跟踪",
  "Update at loop rate": "按控制循环频率更新",
  EnableOnAllIMUs: "在全部 IMU 上启用",
  "Use min freq on RPM source failure": "转速源失效时使用最低频率",
  Learn: "学习",
  "Learn and Save": "学习并保存",
  "Feedback from mid stick": "从摇杆中位开始反馈",
  "High throttle cancels landing": "高油门取消降落",
  "Disarm on land detection": "检测落地后上锁",
  "Relative to Home": "相对返航点",
  Terrain: "地形高度",
  Shallow: "缓",
  Steep: "陡",
  "Ignore pilot yaw": "忽略手动偏航输入",
  "Never change yaw": "不改变机头方向",
  "Face next waypoint": "机头朝向下一航点",
  "Face next waypoint except RTL": "除返航外朝向下一航点",
  "Face along GPS course": "机头沿 GPS 航迹方向",
  "Enable Coordinated turns": "启用协调转弯",
  Quaternion: "四元数锁定",
  "Disable FLTD update by Autotune": "禁止 AutoTune 修改 FLTD",
  "Disable FLTT update by Autotune": "禁止 AutoTune 修改 FLTT",
  "Fly HOME then land via DO_LAND_START mission item": "先返回起点，再执行 DO_LAND_START 降落流程",
  "Go directly to landing sequence via DO_LAND_START mission item": "直接执行 DO_LAND_START 降落流程",
  OnlyForGoAround: "仅用于复飞",
  "Go directly to landing sequence via DO_RETURN_PATH_START mission item":
    "直接执行 DO_RETURN_PATH_START 返回降落流程",
  UseTwoPositionSwitch: "使用两段开关",
})

/** The words for each option of a parameter: ours, or else the workbook's. */
export function optionLabels(meta: WorkbookReference): (option: ParameterOption) => string {
  const translated = chineseOptionLabels(meta)
  return ({ value, label }) => {
    const harmonic = /^(\d+)(?:st|nd|rd|th) harmonic$/.exec(label)?.[1]
    return harmonic
      ? `第 ${harmonic} 次谐波`
      : (TUNING_OPTION_LABELS[label] ?? translated.get(value) ?? label)
  }
}
