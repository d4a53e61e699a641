// The functions of an output in Chinese, by their English names.

const SERVO_FUNCTION_TRANSLATIONS: Readonly<Record<string, string>> = {
  GPIO: "通用输入输出",
  Disabled: "禁用",
  RCPassThru: "同通道遥控直通",
  CameraTrigger: "相机触发",
  SprayerPump: "喷洒泵",
  SprayerSpinner: "喷洒转盘",
  Parachute: "降落伞",
  Gripper: "夹爪",
  LandingGear: "起落架",
  EngineRunEnable: "发动机运行使能",
  HeliRSC: "直升机主旋翼调速",
  HeliTailRSC: "直升机尾旋翼调速",
  ThrottleLeft: "左侧油门",
  ThrottleRight: "右侧油门",
  TiltMotorFrontLeft: "左前电机倾转",
  TiltMotorFrontRight: "右前电机倾转",
  BoostThrottle: "助推油门",
  Winch: "绞盘",
  CameraISO: "相机感光度",
  CameraAperture: "相机光圈",
  CameraFocus: "相机对焦",
  CameraShutterSpeed: "相机快门速度",
  RateRoll: "滚转角速度",
  RatePitch: "俯仰角速度",
  RateThrust: "推力控制",
  RateYaw: "偏航角速度",
  ProfiLEDClock: "ProfiLED 时钟",
  "Winch Clutch": "绞盘离合器",
  SERVOn_MIN: "固定最小输出",
  SERVOn_TRIM: "固定中位输出",
  SERVOn_MAX: "固定最大输出",
  Alarm: "报警",
  "Alarm Inverted": "反向报警",
  Flap: "襟翼",
  FlapAuto: "自动襟翼",
  Aileron: "副翼",
  Elevator: "升降舵",
  Rudder: "方向舵",
  FlaperonLeft: "左襟副翼",
  FlaperonRight: "右襟副翼",
  GroundSteering: "地面转向",
  "Motor7/TailTiltServo": "电机 7 / 尾部倾转舵机",
  TiltMotorsFront: "前部电机倾转",
  TiltMotorsRear: "后部电机倾转",
  TiltMotorRearLeft: "左后电机倾转",
  TiltMotorRearRight: "右后电机倾转",
  Ignition: "点火",
  Starter: "启动机",
  Throttle: "油门",
  ElevonLeft: "左升降副翼",
  ElevonRight: "右升降副翼",
  VTailLeft: "左 V 尾舵",
  VTailRight: "右 V 尾舵",
  Airbrakes: "空气制动",
}

const MOUNT_AXES: Readonly<Record<string, string>> = {
  Yaw: "偏航",
  Pitch: "俯仰",
  Roll: "滚转",
  Retract: "收起",
}

/** Functions that come in numbered families. */
const FAMILIES: readonly (readonly [RegExp, (first: string, second: string) => string])[] = [
  [/^Motor(\d+)$/, motor => `电机 ${motor}`],
  [/^RCIN(\d+)$/, channel => `遥控通道 ${channel} 直通`],
  [/^RCIN(\d+)Scaled$/, channel => `遥控通道 ${channel} 比例映射`],
  [/^Script(\d+)$/, output => `脚本输出 ${output}`],
  [/^(NeoPixel|ProfiLED)(\d+)$/, (kind, strip) => `${kind} 灯带 ${strip}`],
  [/^Mount([12])(Yaw|Pitch|Roll|Retract)$/, (mount, axis) => `云台 ${mount} ${MOUNT_AXES[axis]}`],
  [
    /^DifferentialSpoiler(Left|Right)([12])$/,
    (side, spoiler) => `${side === "Left" ? "左" : "右"}差动扰流板 ${spoiler}`,
  ],
]

export function translateServoFunction(label: string): string {
  const listed = SERVO_FUNCTION_TRANSLATIONS[label]
  if (listed) return listed
  for (const [pattern, words] of FAMILIES) {
    const [, first, second = ""] = pattern.exec(label) ?? []
    if (first) return words(first, second)
  }
  return "未收录译文"
}
