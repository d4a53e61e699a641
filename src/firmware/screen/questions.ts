// What the user is asked before anything happens to the board.
import type { ConfirmOptions } from "../../contracts/pages"
import { vehicleTypeOf } from "../builds/filterFirmwareBuilds"
import type { FirmwareCommand, FirmwareSnapshot } from "../update/firmwareState"

export type Question = readonly [text: string, options: ConfirmOptions]

const GO_ON = { title: "飞控操作", confirmLabel: "继续" }

/**
 * The `Record` over the command type makes the compiler ask for a question whenever a command is
 * added.
 */
export const COMMAND_QUESTIONS: Readonly<Record<FirmwareCommand, Question>> = {
  reboot: ["重启飞控？当前连接将断开。", GO_ON],
  bootloader: ["进入 ArduPilot Bootloader？当前连接将释放，随后选择 USB 串口进行刷写。", GO_ON],
  dfu: ["进入 STM32 DFU 模式？当前连接将断开。若固件不支持，请使用飞控的 BOOT/DFU 按钮。", GO_ON],
  reset: [
    "将全部参数恢复为固件默认值并重启？当前配置将丢失，请确认已备份。",
    { title: "恢复出厂配置", confirmLabel: "恢复默认并重启" },
  ],
}

/** Over DFU nothing but the user can tell whether the firmware fits the board. */
const UNKNOWN_TARGET = {
  usb: "USB Bootloader 校验的飞控",
  sd: "当前飞控",
  dfu: "所选 DFU 设备（型号未选择，请核对）",
}
const HOW = {
  usb: "请保持 USB 供电与连接。",
  sd: "会替换 SD 卡上的待升级文件并重启。",
  dfu: "将清除当前全部配置，请核对飞控型号，并保持 USB 供电与连接。",
}

/**
 * The warning about parameters stands first, in a paragraph of its own. When it is empty it is
 * filtered out, and no blank lines remain above the question.
 */
export function flashQuestion(snapshot: FirmwareSnapshot): Question {
  const { loaded, target, mode } = snapshot
  const version = loaded?.version ?? "版本未知"
  const what = `将刷写 ${loaded?.name}（${version}）至 ${target?.name ?? UNKNOWN_TARGET[mode]}。`
  const paragraphs = [parameterWarning(snapshot), `${what}${HOW[mode]}`].filter(Boolean)
  return [paragraphs.join("\n\n"), { title: "确认刷写", confirmLabel: "开始刷写" }]
}

function parameterWarning({ loaded, current, vehicle, mode }: FirmwareSnapshot): string {
  // The text for DFU already says that the whole configuration will be cleared.
  if (mode === "dfu") return ""
  // A file without a source is treated as a local one, so there is no vehicle type to compare.
  if (!loaded?.source) return "本地 APJ 无法确认载具类型，升级可能重置参数，请确认已备份。"
  // Without a board that has been read there is nothing to compare either. Otherwise the type
  // "Copter" matches a board that reports "ArduCopter", and a different one leads to the warning
  // below.
  if (!current || current.vehicle === `Ardu${vehicleTypeOf(vehicle)}`) return ""
  return "将切换载具类型。官方固件参数格式不同，启动时会重置原参数，需重新配置；无需因此擦除 Bootloader。"
}
