// Which paths on the vehicle a user may open, change or delete, and what they are. Two kinds of places exist:
// the storage card under "/", and virtual folders of the firmware, whose names begin with "@".
import { fitsOneRequest } from "./paths"

const VIRTUAL_ROOT_DESCRIPTIONS: ReadonlyMap<string, string> = new Map([
  ["@SYS", "固件提供的系统虚拟入口，不是 SD 卡文件夹，不能删除。"],
  ["@ROMFS", "固件内置资源的虚拟入口，不占用 SD 卡空间，不能删除。"],
  ["@PARAM", "参数文件的虚拟入口，不是 SD 卡文件夹，不能删除。"],
  ["@MISSION", "任务数据的虚拟入口，不是 SD 卡文件夹，本页仅供读取。"],
  ["@MAV_LOG", "日志目录的虚拟入口，内容与实际日志目录相同；入口本身不能删除。"],
])

const SYSTEM_FILE_DESCRIPTIONS: ReadonlyMap<string, string> = new Map([
  ["timers.txt", "硬件定时器的分配与运行信息，用于排查输出和定时资源问题。"],
  ["uarts.txt", "串口设备映射及通信统计，用于核对 SERIAL 与 UART 的对应关系。"],
  ["threads.txt", "系统线程运行信息，用于分析线程负载。"],
  ["tasks.txt", "飞控调度任务的运行与耗时统计。"],
  ["dma.txt", "DMA 资源分配及统计，用于诊断外设传输。"],
  ["memory.txt", "系统内存使用情况。"],
  ["can_log.txt", "CAN 子系统诊断日志。"],
  ["can0_stats.txt", "第一个 CAN 接口的通信统计。"],
  ["can1_stats.txt", "第二个 CAN 接口的通信统计。"],
  ["persistent.parm", "固件保存的持久参数信息。"],
  ["crash_dump.bin", "最近一次故障的内存转储，供开发者诊断。"],
  ["storage.bin", "飞控参数存储区的原始二进制内容。"],
  ["flash.bin", "飞控程序闪存的原始二进制内容。"],
])

export const FILE_MANAGER_QUICK_ROOTS = Object.freeze([
  { path: "@SYS", label: "内部系统" },
  { path: "@ROMFS", label: "固件资源" },
  { path: "@PARAM", label: "参数文件" },
  { path: "/", label: "SD 卡 / 闪存" },
  { path: "/APM", label: "APM" },
  { path: "/APM/scripts", label: "Lua 脚本" },
  { path: "/APM/LOGS", label: "日志" },
] as const)

/** The path in its one proper form. Throws when it is none that the user may open. */
export function validateRemotePath(path: string): string {
  if (path === "" || hasControlCharacter(path) || path.includes("\\")) throw new Error("目录路径无效。")
  if (!fitsOneRequest(path)) throw new Error("文件路径超过 MAVFTP 的 238 字节限制。")
  const parts = path.split("/").filter(part => part !== "")
  if (parts.includes(".") || parts.includes(".."))
    throw new Error("请使用目录按钮导航，路径不能包含 . 或 ..。")
  const isStorage = path.startsWith("/")
  if (!isStorage && !VIRTUAL_ROOT_DESCRIPTIONS.has(parts[0] ?? ""))
    throw new Error("请选择飞控内部目录或 SD 卡 / 闪存目录。")
  return (isStorage ? "/" : "") + parts.join("/")
}

/** The path of an entry with this name in this directory. Throws when the name is no plain name. */
export function childRemotePath(directory: string, name: string): string {
  const isPlainName = name !== "" && name.trim() === name && name !== "." && name !== ".."
  if (!isPlainName || hasControlCharacter(name) || /[/\\]/.test(name))
    throw new Error("请输入有效文件名，不能包含路径分隔符或首尾空格。")
  return validateRemotePath(`${validateRemotePath(directory).replace(/\/$/, "")}/${name}`)
}

/** Served by the firmware, and never changed by the user. */
export const isSystemRemotePath = (path: string): boolean => /^\/?@(?:SYS|ROMFS|PARAM|MISSION)/.test(path)

export const isVirtualRoot = (path: string): boolean =>
  VIRTUAL_ROOT_DESCRIPTIONS.has(path.replace(/^\//, "").replace(/\/$/, ""))

export const isWritableRemotePath = (path: string): boolean =>
  (path.startsWith("/") || path.startsWith("@MAV_LOG/")) && !isSystemRemotePath(path)

/** What the user is told about a path; empty for ordinary files. */
export function describeRemotePath(path: string): string {
  const inner = path.replace(/^\//, "")
  const root = VIRTUAL_ROOT_DESCRIPTIONS.get(inner)
  if (root !== undefined) return root
  if (inner.toUpperCase() === "FREESPAC.E")
    return "Betaflight 空闲空间预分配文件，通常带有 FAT 只读属性；若删除被拒绝，请通过读卡器清除只读属性后删除。"
  if (inner.startsWith("@SYS/"))
    return (
      SYSTEM_FILE_DESCRIPTIONS.get(inner.slice("@SYS/".length)) ??
      "飞控生成的只读系统文件，具体内容取决于固件与硬件。"
    )
  if (inner.startsWith("@ROMFS/")) return "随固件编译的只读资源，例如引导程序、硬件定义或 OSD 字体。"
  if (inner.startsWith("@PARAM/")) return "飞控生成的打包参数文件。此文件管理器仅提供下载。"
  return ""
}

const hasControlCharacter = (text: string): boolean => [...text].some(character => character < " ")
