import { expect, test } from "vitest"
import type {
  ParameterPackState,
  ParameterReadingSnapshot,
  ParameterSyncStatus,
} from "../../contracts/parameters"
import { describeParameters } from "./parameterStatus"

const reading = (
  status: ParameterSyncStatus,
  downloaded: number,
  total: number,
  phase: ParameterPackState["phase"] = "idle",
  more: Partial<ParameterReadingSnapshot> = {},
): ParameterReadingSnapshot => ({
  connected: true,
  busy: false,
  defaultCount: 0,
  parameterCount: 0,
  stats: { status, downloaded, total, duplicateFrames: 0 },
  pack: { phase, bytesReceived: 15360, totalBytes: 0, withDefaults: false },
  ...more,
})

test.each([
  ["nothing is known", reading("requesting", 0, 0), "参数表 · 加载中", "等待参数", undefined],
  ["a part is there", reading("streaming", 412, 1024), "参数表 · 加载中", "412 / 1024 · 40%", 40],
  ["one is missing", reading("streaming", 1023, 1024), "参数表 · 加载中", "1023 / 1024 · 99%", 99],
  ["all are there", reading("complete", 1024, 1024), "参数表 · 加载完成", "1024 / 1024 · 100%", 100],
  [
    "the packed file comes in",
    reading("requesting", 0, 0, "downloading"),
    "正在读取参数包",
    "已收 15.0 KiB",
    undefined,
  ],
  ["the user gave up", reading("idle", 9, 1024, "cancelled"), "参数表 · 已取消", "等待重新读取", 0],
  ["it went wrong", reading("idle", 9, 1024, "idle", { error: "…" }), "参数表 · 读取失败", "可重新读取", 0],
  ["the link is down", reading("idle", 0, 0, "idle", { connected: false }), "参数表 · 未连接", "—", 0],
])("says how far the reading is when %s", (_name, snapshot, label, count, percent) => {
  expect(describeParameters(snapshot)).toMatchObject({ label, count })
  expect(describeParameters(snapshot).percent).toBe(percent)
})

test.each([
  [
    reading("complete", 9, 9, "complete", { defaultCount: 812, parameterCount: 1024 }),
    "已完成参数同步。固件默认值：812 / 1024。",
  ],
  [reading("complete", 9, 9, "fallback"), "已通过原有协议完成同步。固件默认值：未知。"],
  [reading("idle", 0, 9, "failed", { error: "No progress." }), "No progress."],
])("tells the whole story in its tooltip", (snapshot, details) => {
  expect(describeParameters(snapshot).details).toBe(details)
})
