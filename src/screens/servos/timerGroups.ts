// Outputs that hang on one timer of the board must share a protocol and a rate. Which those are stands in the board
// catalogue; how each timer of the main processor runs at present, in a file on the vehicle.
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { parameterValue } from "../../editing/vehicleFacts"
import { BOARD_CATALOG_SNAPSHOT, type BoardRecord, findBoard } from "../../metadata/boardCatalogue"
import { DEFAULT_SERVO_OUTPUT_COUNT } from "../../runtime/outputs/outputMapping"

/** By timer, such as "TIM5". */
export type TimerModes = ReadonlyMap<string, string>

export type TimerGroup = {
  /** With its processor: "FMU TIM1". */
  readonly id: string
  readonly timer: string
  readonly channels: readonly number[]
  readonly mode: string | undefined
}

export type TimerGroupSummary = {
  /** By their lowest output. */
  readonly groups: readonly TimerGroup[]
  readonly sourceUrl: string | undefined
  readonly boardName: string | undefined
  readonly snapshot: string
  readonly note: string
}

/** The timers of the second processor's outputs, which come before those of the main one. */
const IOMCU_TIMER_PINS = ["TIM2", "TIM2", "TIM4", "TIM4", "TIM3", "TIM3", "TIM3", "TIM3"]
const TIMER_LINE = /^TIM(\d+)\s+CLK=\s*\d+Mhz\s+MODE=\s*(\S+)\s+FREQ=\s*\d+\s+TGT=\s*\d+$/

export function parseTimersText(text: string): TimerModes {
  const [head, ...lines] = text
    .trim()
    .split("\n")
    .map(line => line.trim())
  if (head !== "TIMERV1") throw new Error("timers.txt 格式无法识别。")
  const modes = new Map<string, string>()
  for (const line of lines) {
    const [, timer, mode] = TIMER_LINE.exec(line) ?? []
    if (mode) modes.set(`TIM${Number(timer)}`, mode)
  }
  return modes
}

export function deriveTimerGroups(
  vehicle: RuntimeSnapshot | undefined,
  modes: TimerModes = new Map(),
): TimerGroupSummary {
  const reported = vehicle?.hardware.board
  const board = findBoard(reported?.reportedBoardName, reported?.boardType)
  const summary = (note: string, groups: readonly TimerGroup[] = []) => ({
    groups,
    note,
    sourceUrl: board?.sourceUrl,
    boardName: board?.name,
    snapshot: BOARD_CATALOG_SNAPSHOT,
  })
  if (vehicle?.connection.kind !== "connected") return summary("连接飞控后读取定时器分组。")
  if (!board) return summary("飞控型号未收录或 Board ID 对应多个型号，无法确定分组。")
  if (board.alternatePins && parameterValue(vehicle, "BRD_ALT_CONFIG") !== 0)
    return summary("备用引脚配置非默认或尚未读取，无法确认当前分组。")
  const io = board.io ? parameterValue(vehicle, "BRD_IO_ENABLE") : 0
  if (io !== 0 && io !== 1 && io !== 2) return summary("等待 BRD_IO_ENABLE，确认 MAIN / AUX 通道编号。")
  return summary(
    `按 ${board.name} 的官方 hwdef 资料分组（数据库快照 ${BOARD_CATALOG_SNAPSHOT.slice(0, 8)}）；timers.txt 补充 FMU 当前模式。固件或引脚配置变更后请重启飞控并重新读取。`,
    groupPins(board, io !== 0, modes),
  )
}

function groupPins(board: BoardRecord, usesIo: boolean, modes: TimerModes): TimerGroup[] {
  const io = usesIo ? IOMCU_TIMER_PINS : []
  const pins = [
    ...io.map((timer, index) => ({ id: `IOMCU ${timer}`, timer, channel: index + 1, mode: undefined })),
    ...board.pins.map(({ timer, channel }) => ({
      id: `FMU ${timer}`,
      timer,
      channel: channel + io.length,
      mode: modes.get(timer),
    })),
  ]
    .filter(({ channel }) => channel >= 1 && channel <= DEFAULT_SERVO_OUTPUT_COUNT)
    .sort((one, other) => one.channel - other.channel)
  const groups = new Map<string, TimerGroup>()
  for (const { channel, ...group } of pins)
    groups.set(group.id, { ...group, channels: [...(groups.get(group.id)?.channels ?? []), channel] })
  return [...groups.values()]
}
