// The logging settings in Chinese. What isn't named here is shown as the reference names it.

type Labels = Readonly<Record<string, string>>

/**
 * Keyed by parameter id. For an id without an entry, renderLoggingField shows the id itself.
 */
export const LOGGING_FIELD_LABELS: Labels = {
  LOG_BACKEND_TYPE: "日志存储方式",
  LOG_FILE_DSRMROT: "上锁后切换日志文件",
  INS_LOG_BAT_MASK: "按IMU启用数据采集",
  INS_LOG_BAT_OPT: "IMU数据采集方式",
  LOG_BITMASK: "日志记录内容",
  LOG_DISARMED: "未解锁时记录日志",
  LOG_FILE_MB_FREE: "日志自动删除阈值",
  INS_RAW_LOG_OPT: "IMU 原始数据记录选项",
  LOG_REPLAY: "记录回放所需数据",
  LOG_BLK_RATEMAX: "块存储最大记录频率",
  LOG_DARM_RATEMAX: "未解锁时最大记录频率",
  LOG_FILE_BUFSIZE: "文件与块存储缓冲区",
  LOG_FILE_RATEMAX: "文件最大记录频率",
  LOG_FILE_TIMEOUT: "文件写入超时",
  LOG_MAV_BUFSIZE: "MAVLink 记录缓冲区",
  LOG_MAV_RATEMAX: "MAVLink 最大记录频率",
  LOG_MAX_FILES: "最大日志文件数量",
  INS_LOG_BAT_CNT: "每批采样数量",
  INS_LOG_BAT_LGCT: "每次写入采样数量",
  INS_LOG_BAT_LGIN: "批量写入间隔",
  ADSB_LOG: "ADS-B 记录",
  AIS_LOGGING: "AIS 记录选项",
  CAN_LOGLEVEL: "CAN 记录等级",
  EAHRS_LOG_RATE: "外部 AHRS 记录频率",
  EK3_LOG_LEVEL: "EKF3 记录等级",
  GPS_SBP_LOGMASK: "SBP 消息记录掩码",
  PRX_LOG_RAW: "记录原始避障距离",
  SIM_GPS_LOG_NUM: "仿真 GPS 日志编号",
  TEMP_LOG: "温度传感器记录",
}

/**
 * Keyed by the exact English label, case included; a label worded differently stays English. The
 * table is shared by all settings, so one English label can't be translated differently for two of
 * them.
 */
const LOGGING_OPTION_LABELS: Labels = {
  File: "文件",
  Block: "块存储",
  Disabled: "禁用",
  Enabled: "启用",
  "Disabled on USB connection": "USB 连接时禁用",
  "Discard log on reboot if never armed": "从未解锁的日志在重启后丢弃",
  "Fast Attitude": "高刷新率姿态数据",
  "Medium Attitude": "低刷新率姿态数据",
  "System Performance": "系统性能",
  "Control Tuning": "控制器数据",
  "Navigation Tuning": "导航数据",
  "RC input": "遥控输入",
  "Mission Commands": "任务内容",
  "Battery Monitor": "电池监测",
  "RC output": "舵机/电机输出",
  "Optical Flow": "光流",
  Compass: "罗盘",
  Camera: "相机",
  Motors: "电机",
  "Fast IMU": "高刷新率IMU",
  "Raw IMU": "IMU原始数据",
  "Video Stabilization": "视频增稳",
  "Fast harmonic notch logging": "动态谐波陷波滤波器",
  "Sensor-Rate Logging (sample at full sensor rate seen by AP)": "记录传感器最高频率",
  "Sample post-filtering": "记录滤波后的数据",
  "Sample pre- and post-filter": "记录滤波前后的数据",
  "Log primary gyro only": "仅主陀螺仪",
  "Log all gyros": "全部陀螺仪",
  "Post filter": "滤波后",
  "Pre and post filter": "滤波前后",
  "no logging": "不记录",
  "log only special ID": "仅记录指定 ID",
  "log all": "全部记录",
  "Log None": "不记录",
  "Log Error": "错误",
  "Log Warning and below": "警告及以下",
  "Log Info and below": "信息及以下",
  "Log Everything": "全部信息",
  "None (0x0000)": "不记录 (0x0000)",
  "All (0xFFFF)": "全部 (0xFFFF)",
  "External only (0xFF00)": "仅外部 (0xFF00)",
  Off: "关闭",
  On: "开启",
  "Log all instances": "记录全部实例",
  "Log only instances with sensor source set to None": "仅记录未指定来源的实例",
}

/** Guides and forums name the options of these in English, so both names are shown. */
const SHOWN_IN_BOTH = ["LOG_BITMASK", "INS_LOG_BAT_OPT", "LOG_DISARMED"]

/**
 * Turns an option's English label into the shown text. For most settings that is the Chinese name,
 * or the English one where no translation exists.
 */
export function loggingOptionText(id: string, label: string): string {
  const chinese = LOGGING_OPTION_LABELS[label]
  if (!SHOWN_IN_BOTH.includes(id)) return chinese ?? label
  // Shortens just the English half; the lookup above needs the full label. "Sensor-Rate Logging
  // (sample at full sensor rate seen by AP)" becomes "记录传感器最高频率 [ Sensor-Rate Logging ]".
  const english = label.replace(" (sample at full sensor rate seen by AP)", "")
  // A label without a translation, such as GPS, stands alone without brackets.
  return chinese ? `${chinese} [ ${english} ]` : english
}

/**
 * Units step by 1024, and MB is the largest: 1023 gives "1023 B", 1536 gives "1.5 KB" and 5242880
 * gives "5.00 MB".
 */
export function formatLogSize(bytes: number): string {
  // The unit is chosen before rounding, so one byte less than 1 MB reads "1024.0 KB".
  if (bytes >= 1024 ** 2) return `${(bytes / 1024 ** 2).toFixed(2)} MB`
  return bytes >= 1024 ? `${(bytes / 1024).toFixed(1)} KB` : `${bytes} B`
}
