// The three files that the inspector exports. Other programs read them; this one never does.
import { bigIntegersAsText, fieldsOf } from "./fieldValues"
import {
  groupStatsBySource,
  type InspectedMessage,
  type InspectorMessageStats,
  type PlotSample,
  type Source,
  type SourceHealth,
  sortInspectorStats,
  summarizeInspectorStats,
} from "./statistics"

export type RecordedMessage = Source & {
  readonly t: number
  readonly sequence: number
  readonly message: InspectedMessage
}

export function inspectorExportFileName(name: string, extension: string, nowMs: number): string {
  const time = new Date(nowMs).toISOString().replace(/[:.]/g, "-")
  return `mavlink-${name.replace(/[^\w.-]+/g, "-")}-${time}.${extension}`
}

export function inspectorSnapshotJson(
  stats: readonly InspectorMessageStats[],
  health: readonly SourceHealth[],
  nowMs: number,
): string {
  const sources = groupStatsBySource(sortInspectorStats(stats, "name")).map(group => {
    const { id, systemId, componentId, rateHz, bytesPerSec } = group
    const { received = 0, dropped = 0, lossPct = 0 } = health.find(source => source.id === id) ?? {}
    return {
      id,
      systemId,
      componentId,
      received,
      dropped,
      lossPct,
      rateHz,
      bytesPerSec,
      types: group.stats.map(typeRecord),
    }
  })
  return fileJson("stats-snapshot", nowMs, { summary: summarizeInspectorStats(stats), sources })
}

function typeRecord({
  type,
  count,
  rateHz,
  bytesPerSec,
  totalBytes,
  lastSeenMs,
  lastMessage,
}: InspectorMessageStats) {
  return { type, count, rateHz, bytesPerSec, totalBytes, lastSeenMs, lastFields: fieldsOf(lastMessage) }
}

export function inspectorRecordingJson(
  recorded: readonly RecordedMessage[],
  nowMs: number,
  maxMessages: number | null,
  capped: boolean,
): string {
  const messages = recorded.map(({ t, systemId, componentId, sequence, message }) => ({
    t,
    systemId,
    componentId,
    sequence,
    type: message.type,
    fields: fieldsOf(message),
  }))
  return fileJson("stream-recording", nowMs, { messageCount: messages.length, capped, maxMessages, messages })
}

export const plotCsv = (samples: readonly PlotSample[]): string =>
  ["timestamp,value", ...samples.map(({ t, value }) => `${t},${value}`)].join("\n")

function fileJson(kind: string, nowMs: number, contents: object): string {
  const head = {
    tool: "nimbrel-mavlink-inspector",
    kind,
    version: 1,
    capturedAt: new Date(nowMs).toISOString(),
  }
  return JSON.stringify({ ...head, ...contents }, inspectorJsonReplacer, 2)
}

const inspectorJsonReplacer = (key: string, value: unknown): unknown =>
  ArrayBuffer.isView(value) ? Array.from(value as Uint8Array) : bigIntegersAsText(key, value)
