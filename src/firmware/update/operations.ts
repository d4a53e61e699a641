// Everything that changes a board: three ways to write firmware, and four commands. Each function refuses at once
// what can't be done, and otherwise returns the operation, which the controller runs while nothing else does.
import type { FlashProgress } from "../../contracts/desktop"
import { flashViaBootloader } from "../bootloader/flashViaBootloader"
import { matchesBoardPlatform } from "../builds/filterFirmwareBuilds"
import type {
  CapturedVehicle,
  FirmwareCommand,
  FirmwareState,
  FirmwareUpdateHost,
  LoadedApj,
  LoadedFirmware,
  Report,
} from "./firmwareState"
import { placeOnSdCard } from "./placeOnSdCard"

/**
 * Besides the notice, `step` may hand back other parts of the state: the USB way adds `identity`
 * and `progress`, while the commands add nothing.
 */
export type Operation = {
  readonly label: string
  /** Answers with what the user is told. */
  readonly step: () => Promise<Pick<FirmwareState, "notice"> & Partial<FirmwareState>>
}

export type OperationContext = {
  readonly host: FirmwareUpdateHost
  readonly state: FirmwareState
  readonly connected: boolean
  readonly report: Report
  readonly capture: () => CapturedVehicle
  /** Ends the link, if it still is that vehicle's. */
  readonly release: (vehicle: CapturedVehicle) => Promise<void>
}

/**
 * `eraseConfirmed` counts only for DFU, and leaving it out means no: a DFU flash with just
 * `confirmed: true` is refused.
 */
export type FlashConsent = { readonly confirmed: boolean; readonly eraseConfirmed?: boolean }

const DONE = { label: "完成", ratio: 1 }
const DFU_PHASES = { erase: "擦除", program: "写入", verify: "校验", manifest: "启动" }
const SERIAL_PHASES: Readonly<Record<string, string>> = {
  erase: "擦除固件区",
  program: "写入固件",
  verify: "校验固件",
  "extf-erase": "擦除外部闪存",
  "extf-program": "写入外部闪存",
  "extf-verify": "校验外部闪存",
}
const COMMAND_NOTICES: Readonly<Record<FirmwareCommand, string>> = {
  bootloader: "已请求进入 Bootloader。请选择重新出现的 USB 串口，再开始刷写。",
  dfu: "已请求进入 DFU。请选择 DFU 端口刷写。",
  reset: "已请求恢复默认参数并重启，请重新连接。",
  reboot: "已请求重启，请重新连接。",
}

export function flashOperation(
  context: OperationContext,
  { confirmed, eraseConfirmed = false }: FlashConsent,
): Operation {
  const { loaded, mode } = context.state
  if (!confirmed) throw new Error("请确认刷写。")
  if (!loaded) throw new Error("请先载入固件。")
  // DFU branches off before the APJ test, since it takes a HEX file, which that test would refuse.
  // A mode that is neither `dfu` nor `sd` ends up on the USB way.
  if (mode === "dfu") return overDfu(context, loaded, eraseConfirmed)
  if (loaded.kind !== "apj") throw new Error("升级需要 APJ 固件。")
  return mode === "sd" ? overSdCard(context, loaded) : overUsb(context, loaded)
}

function overDfu(
  { host, connected, report }: OperationContext,
  loaded: LoadedFirmware,
  eraseConfirmed: boolean,
): Operation {
  if (connected) throw new Error("请先进入 DFU 并释放当前连接。")
  if (!eraseConfirmed) throw new Error("请确认清除全部配置及刷写期间保持 USB 连接。")
  if (loaded.kind !== "hex") throw new Error("DFU 完整刷写需要含 Bootloader 的 HEX 文件。")
  return {
    label: "DFU 完整刷写",
    async step() {
      const { deviceName } = await host.dfu(loaded.hex, ({ phase, ratio }) =>
        report(DFU_PHASES[phase], ratio),
      )
      return { notice: `已写入并校验 ${deviceName}，请重新上电并连接。`, progress: DONE }
    },
  }
}

function overUsb(
  { host, state, connected, report }: OperationContext,
  { boardId, image, extf }: LoadedApj,
): Operation {
  // A live link is refused even over USB: the user has to send the board to its bootloader first,
  // and that command ends the link.
  if (connected) {
    throw new Error(
      state.usb ? "请先点击“进入 Bootloader”，再选择 USB 串口刷写。" : "非 USB 连接仅允许 SD 卡升级。",
    )
  }
  const firmware = { boardId, image, ...(extf && { extf }) }
  const progress: FlashProgress = (phase, ratio) => report(SERIAL_PHASES[phase] ?? phase, ratio)
  return {
    label: "USB 固件升级",
    async step() {
      report("识别 Bootloader")
      // A host with its own `flashSerial` does the whole job. Otherwise the port is opened here,
      // not before the step runs, and the host lends its clock and codec to the bootloader
      // dialogue.
      const identity = host.flashSerial
        ? await host.flashSerial(firmware, progress)
        : await flashViaBootloader(await host.openSerial(), firmware, progress, {
            nowMs: host.now,
            codec: host,
          })
      return { identity, notice: "固件已写入并校验，已请求启动。请重新连接确认版本。", progress: DONE }
    },
  }
}

function overSdCard(
  { state, report, capture, release }: OperationContext,
  { boardId, entry }: LoadedApj,
): Operation {
  // Captured while the operation is built, so that the step works with the very vehicle whose
  // board is compared below.
  const vehicle = capture()
  const { sdBytes } = state
  if (!sdBytes || !entry) throw new Error("请先检测并确认此构建支持 SD 升级。")
  const { board } = vehicle.port.getSnapshot().hardware
  // An unknown board is refused too: without `board`, the type is undefined and never equals
  // `boardId`.
  if (board?.boardType !== boardId || !matchesBoardPlatform(entry, board.reportedBoardName ?? "")) {
    throw new Error("SD 升级固件必须匹配当前飞控准确型号。")
  }
  return {
    label: "SD 卡升级",
    async step() {
      // Outside the `try`, since the message below claims that the file has been saved. A failure
      // here passes on unchanged and doesn't release the link.
      await placeOnSdCard(vehicle, sdBytes, report)
      try {
        // Inside: from here on, whatever goes wrong, the user must learn that the file is in place.
        vehicle.check()
        report("请求 Bootloader 升级")
        // The link ends whether the request succeeds or fails. A failing release lands in the
        // `catch` as well and gets the same message.
        await vehicle.port.rebootToBootloader().finally(() => release(vehicle))
      } catch (cause) {
        throw new Error(`固件已保存为 ardupilot.abin，但启动升级请求失败。再次上电可能触发升级：${cause}`, {
          cause,
        })
      }
      const notice = "已上传校验并请求 SD 升级；等待约一分钟后重新连接确认版本。此处尚未确认刷写成功。"
      return { notice, progress: undefined }
    },
  }
}

export function commandOperation(
  context: OperationContext,
  kind: FirmwareCommand,
  confirmed: boolean,
): Operation {
  if (!confirmed) throw new Error("请确认此操作。")
  const vehicle = context.capture()
  const freesPort = kind === "bootloader" || kind === "dfu"
  if (freesPort && !context.state.usb) throw new Error("该入口仅用于 USB 连接；非 USB 请使用 SD 卡升级。")
  return {
    label: "飞控操作",
    async step() {
      vehicle.check()
      // A failed `reset` or `reboot` keeps the link, a failed `bootloader` or `dfu` gives it up.
      // Both throw the failure on, so the release further down is reached only after success.
      await sendCommand(vehicle, kind).catch(async (failure: unknown) => {
        // The board may be in its bootloader although it didn't say so, and flashing needs the port.
        if (freesPort) await context.release(vehicle)
        throw failure
      })
      await context.release(vehicle)
      return { notice: COMMAND_NOTICES[kind] }
    },
  }
}

async function sendCommand({ port, check }: CapturedVehicle, kind: FirmwareCommand): Promise<void> {
  if (kind === "reboot") return port.reboot()
  if (kind === "bootloader") return port.rebootToBootloader()
  if (kind === "dfu") return port.rebootToDfu()
  await port.resetParametersToDefaults()
  try {
    // The defaults have been requested by now, so a failing check or reboot has to say so. A
    // failure of the reset request itself happens before the `try` and keeps its own message.
    check()
    await port.reboot()
  } catch (cause) {
    throw new Error(`参数已请求恢复默认，但重启未确认，请重新连接检查：${cause}`, { cause })
  }
}
