// How far the reading of the parameter table is, in the words of the status bar.
import type { ParameterReadingSnapshot } from "../../contracts/parameters"

export type ParameterStatus = {
  readonly label: string
  readonly count: string
  /** Missing while it can't be told how far the reading is. */
  readonly percent?: number
  /** The whole story, for the tooltip. */
  readonly details: string
  /** The button beside the bar; missing when there is nothing to read. */
  readonly action?: "read" | "cancel"
}

type Phase = "offline" | "complete" | "confirming" | "failed" | "cancelled" | "pack" | "fallback" | "loading"

const LABELS: Readonly<Record<Phase, string>> = {
  offline: "参数表 · 未连接",
  complete: "参数表 · 加载完成",
  confirming: "正在查询参数",
  failed: "参数表 · 读取失败",
  cancelled: "参数表 · 已取消",
  pack: "正在读取参数包",
  fallback: "参数表 · 兼容读取",
  loading: "参数表 · 加载中",
}

export function describeParameters(reading: ParameterReadingSnapshot): ParameterStatus {
  const { downloaded = 0, total = 0 } = reading.stats ?? {}
  const phase = phaseOf(reading)
  const percent = percentOf(phase, downloaded, total)
  return {
    label: LABELS[phase],
    count: countText(phase, reading, percent),
    ...(percent !== undefined && { percent }),
    details: detailsOf(phase, reading),
    ...(reading.connected && { action: reading.busy ? "cancel" : "read" }),
  }
}

function phaseOf({ connected, stats, pack, error }: ParameterReadingSnapshot): Phase {
  if (!connected) return "offline"
  if (stats?.status === "complete") return "complete"
  if (stats?.status === "confirming") return "confirming"
  if (error || pack?.phase === "failed") return "failed"
  if (pack?.phase === "cancelled") return "cancelled"
  if (pack?.phase === "downloading") return "pack"
  return pack?.phase === "fallback" ? "fallback" : "loading"
}

/** 100 only once the table is complete: the last parameter may still be missing. */
function percentOf(phase: Phase, downloaded: number, total: number): number | undefined {
  if (phase === "complete") return 100
  if (phase === "offline" || phase === "failed" || phase === "cancelled") return 0
  if (phase === "pack" || phase === "confirming" || total === 0) return undefined
  return Math.min(99, Math.floor((downloaded / total) * 100))
}

function countText(
  phase: Phase,
  { stats, pack }: ParameterReadingSnapshot,
  percent: number | undefined,
): string {
  if (phase === "offline") return "—"
  if (phase === "confirming") return stats?.unknownIds?.join("、") ?? ""
  if (phase === "pack") return `已收 ${((pack?.bytesReceived ?? 0) / 1024).toFixed(1)} KiB`
  if (phase === "cancelled") return "等待重新读取"
  if (phase === "failed") return "可重新读取"
  return stats && stats.total > 0 ? `${stats.downloaded} / ${stats.total} · ${percent ?? 0}%` : "等待参数"
}

function detailsOf(phase: Phase, reading: ParameterReadingSnapshot): string {
  switch (phase) {
    case "offline":
      return "参数表尚未读取"
    case "failed":
      return reading.error || reading.pack?.reason || "读取失败"
    case "complete":
      return `${reading.pack?.phase === "fallback" ? "已通过原有协议完成同步。" : "已完成参数同步。"}${defaultsOf(reading)}`
    case "confirming":
      return "写入未获飞控答复，正在查询当前值。"
    case "fallback":
      return "参数包读取未完成，已自动改用原有整表读取及缺失参数补读。"
    case "pack":
      return "优先读取参数包；校验完整后提交。文件总长度可能未知，不显示字节百分比。"
    case "cancelled":
      return "读取已取消，连接保持。"
    case "loading":
      return "等待完整参数表。"
  }
}

function defaultsOf({ defaultCount, parameterCount }: ParameterReadingSnapshot): string {
  return `固件默认值：${defaultCount > 0 ? `${defaultCount} / ${parameterCount}` : "未知"}。`
}
