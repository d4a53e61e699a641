// The words of the DroneCAN screen for what nodes report.
import type { CanHealth, CanMode, CanNode, CanParamFetch } from "../../../contracts/services"
import type { CanWriteReview } from "../canDrafts"

/** The number that ArduPilot takes on its own bus. */
const AUTOPILOT_NODE_ID = 10

export const HEALTH_LABELS: Readonly<Record<CanHealth, string>> = {
  ok: "正常",
  warning: "警告",
  error: "错误",
  critical: "严重",
  unknown: "未知",
}

export const MODE_LABELS: Readonly<Record<CanMode, string>> = {
  operational: "正常运行",
  initialization: "初始化",
  maintenance: "维护",
  software_update: "固件更新",
  offline: "离线",
  unknown: "未知",
}

export const WALK_LABELS: Readonly<Record<CanParamFetch["status"], string>> = {
  idle: "未读取",
  fetching: "读取中",
  complete: "读取完成",
}

/** It has no parameters on the bus, and doesn't say so: it never answers a question for them. */
export const isAutopilot = ({ nodeId, parameters }: CanNode): boolean =>
  nodeId === AUTOPILOT_NODE_ID && parameters.length === 0

export const nodeName = ({ nodeId, name }: CanNode, placeholder: string): string =>
  nodeId === AUTOPILOT_NODE_ID ? "本机" : name || placeholder

export const versionText = (version: CanNode["hwVersion"]): string =>
  version ? `${version.major}.${version.minor}` : "—"

export const escNumber = (value: number | undefined): string =>
  value !== undefined && Number.isFinite(value) ? String(Number(value.toPrecision(6))) : "—"

export function saveQuestion({ nodeId, writes }: CanWriteReview): string {
  if (writes.length === 0) return `节点 ${nodeId}：将节点当前参数保存到非易失存储。`
  const lines = writes.map(({ name, before, after }) => `${name}: ${before} → ${after}`)
  return [`节点 ${nodeId}：写入以下预修改并保存到节点：`, ...lines].join("\n")
}
