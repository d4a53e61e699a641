// What stands behind each arming check, by the check's name in the firmware's documentation.

type ThresholdRow = readonly [check: string, id: string, title: string, description: string]

export const ARMING_CHECK_THRESHOLDS: readonly ThresholdRow[] = [
  ["INS", "ARMING_ACCTHRESH", "加速度计一致性阈值", "值越小检查越严格；比较多颗加速度计的差异。"],
  ["Compass", "ARMING_MAGTHRESH", "地磁模型差异阈值", "与地磁模型比较；0 关闭此项比较。"],
  ["Compass", "COMPASS_OFFS_MAX", "罗盘最大偏移量", "同时影响罗盘校准与解锁检查。"],
  ["GPS lock", "GPS_HDOP_GOOD", "GPS HDOP 上限", "用于定位质量的解锁检查，保留参数原始数值。"],
  [
    "GPS lock",
    "EK2_CHECK_SCALE",
    "EKF2 GPS 精度检查比例",
    "调整 EKF 接受 GPS 前的精度门槛；同时影响估计器初始化。",
  ],
  [
    "GPS lock",
    "EK3_CHECK_SCALE",
    "EKF3 GPS 精度检查比例",
    "调整 EKF 接受 GPS 前的精度门槛；同时影响估计器初始化。",
  ],
  [
    "Barometer",
    "BARO_ALTERR_MAX",
    "GPS 与气压高度最大差异",
    "0 关闭此项比较；高度差异常时应先核实气压计型号和配置。",
  ],
  [
    "Board voltage",
    "BRD_VBUS_MIN",
    "飞控供电最低电压",
    "0 关闭最低电压检查；固件的最高电压限制没有对应可调参数。",
  ],
  ["Board voltage", "BRD_VSERVO_MIN", "舵机供电最低电压", "0 关闭此项检查，仅在硬件支持电压检测时生效。"],
]

export const ARMING_CHECK_DESCRIPTIONS: ReadonlyMap<string, string> = new Map([
  ["Barometer", "检查气压计是否健康、能否正常提供气压数据。"],
  ["Compass", "检查罗盘健康、校准及偏移量、磁场强度和多个罗盘的一致性。"],
  [
    "GPS lock",
    "检查定位状态及质量、多个 GPS 的位置一致性，以及 GPS 与姿态位置估计的一致性；具体要求取决于机型和飞行模式。",
  ],
  ["INS", "检查陀螺仪和加速度计的健康、校准与多传感器一致性，并检查姿态估计是否就绪。"],
  ["Parameters", "检查机型和功能参数是否有效、通道功能是否冲突，以及已启用功能所需的配置是否完整。"],
  [
    "RC Channels",
    "检查遥控校准、通道最小值/中位/最大值关系和遥控失控状态；有效遥控输入下，横滚、俯仰、偏航应在中位死区内。RC_OPTIONS bit 6 可跳过中位检查，bit 5 启用油门零输入检查；摇杆解锁时豁免用于解锁的通道。",
  ],
  ["Board voltage", "检查飞控供电电压是否在允许范围内；支持检测的机型还会检查舵机电源。"],
  ["Battery Level", "检查电池监测是否健康、是否触发电池失控保护，以及电压/剩余容量是否满足解锁门槛。"],
  ["Airspeed", "检查已启用空速计的健康状态和解锁前检查结果。"],
  ["Logging Available", "启用日志时检查存储和日志后端是否可用，能否启动记录；日志下载期间不能解锁。"],
  ["Hardware safety switch", "检查硬件安全开关是否已解除安全锁定。"],
  ["GPS Configuration", "检查 GPS 自动配置是否完成，以及接收机配置是否通过检查。"],
  ["System", "检查系统初始化、可用资源、主循环运行及已启用脚本等功能的状态。"],
  ["Mission", "按 ARMING_MIS_ITEMS 检查必需的任务指令是否存在，例如起飞、降落、返航或集结点。"],
  ["Rangefinder", "检查已配置测距仪的连接、数据和驱动自检状态。"],
  ["Camera", "检查已配置相机及云台的配置、通信和就绪状态。"],
  ["AuxAuth", "检查已注册的外部/脚本解锁授权是否通过，是否仍在等待或被拒绝。"],
  ["VisualOdometry", "检查视觉里程计是否健康、能否提供有效数据。"],
  ["FFT", "检查已启用 FFT 的频率配置、自检、噪声校准和分析就绪状态。"],
])
