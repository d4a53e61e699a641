// The two scripts with which every library begins.
import type { ScriptLibraryEntry } from "./ScriptLibrary"
import leds from "./samples/leds_on_a_switch.lua?raw"
import camera from "./samples/runcam_on_arm.lua?raw"

const SAMPLE = {
  origin: "Corvane Configurator 自带样例（非 ArduPilot 官方文件）",
  personal: false,
  pinned: false,
  updatedAt: 0,
}

export const SAMPLE_SCRIPTS: readonly ScriptLibraryEntry[] = [
  {
    ...SAMPLE,
    id: "sample-led",
    name: "leds_on_a_switch.lua",
    title: "开关控制 LED 亮度",
    description: "用遥控开关切换通知灯的关闭、低亮和高亮。需预先配置通知灯与辅助开关。",
    text: leds,
    guide: [
      "配置项位于 update 函数开头。",
      "aux_function（300）须与遥控通道的 RCx_OPTION 一致。",
      "levels 中的三个亮度值（0、1、3）请对照固件 NTF_LED_BRIGHT 的枚举。",
      "update 返回的 LOOP_INTERVAL_MS 是循环间隔；文件末尾返回的 FIRST_RUN_DELAY_MS 是首次运行前的延时。",
      "本脚本不新增飞控参数。",
    ].join("\n"),
  },
  {
    ...SAMPLE,
    id: "sample-camera",
    name: "runcam_on_arm.lua",
    title: "RunCam 自动录像",
    description: "飞控解锁时开始录像，上锁时结束录像。需先配置 RunCam，并由飞控提供 CAM_RC_BTN_DELAY。",
    text: camera,
    guide: [
      "按键等待时间取自参数 CAM_RC_BTN_DELAY：请在参数表中修改，重启脚本系统后重新读取。",
      "SHORT_DELAY_DIVISOR 是短延时的除数，可以修改，但结果须大于 0。",
      "RUNCAM_CONTROL（78）是固件的辅助功能编号，不是串口号。",
      "START_POSITION 与 STOP_POSITION 表示按键动作，不是用户的遥控通道。",
      "recording 是运行时状态，不是配置项。",
    ].join("\n"),
  },
]
