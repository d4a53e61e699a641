// Checks of the file itself, and of the parameters that it holds.

import type { CheckOutcome, Evidence, WorkbookCheckDefinition } from "../../../contracts/logChecks"
import { firmwareRange } from "../../../metadata/releases"
import { plainNumber } from "../../engine/plainValues"
import type { AnalysisContext } from "../AnalysisContext"
import {
  CATEGORIES,
  type CheckDefinition,
  defineCheck,
  makeOutcome,
  PARAMETER_WORKBOOK_SOURCE,
  skipOutcome,
} from "../checkDefinition"
import { plainEvidence } from "../evidence"

export const LOG_CHECKS: readonly CheckDefinition[] = [
  defineCheck(
    "log.identity",
    "这份日志来自什么机型和固件？",
    CATEGORIES.log,
    "从 MSG 读取身份，不根据参数相似性猜机型。",
    identity,
  ),
  defineCheck(
    "log.integrity",
    "日志是否存在无法解码的数据？",
    CATEGORIES.log,
    "报告共享解析器跳过的字节；这是整份文件指标，不能定位到选定区间。",
    integrity,
  ),
  defineCheck(
    "log.time",
    "消息时间戳是否出现倒序？",
    CATEGORIES.log,
    "逐消息实例检查原始记录顺序；倒序信号不进入时段分析。",
    timeOrder,
  ),
  defineCheck(
    "params.changes",
    "所选时段内修改过哪些参数？",
    CATEGORIES.log,
    "按 PARM 时序比较相邻值，起点之前的修改不计入。",
    parameterChanges,
  ),
  defineCheck(
    "params.metadata",
    "日志参数是否符合对应版本的工作簿定义？",
    CATEGORIES.log,
    "只核对有明确范围或枚举的准确参数定义；取区间起点值；起点尚未记录的参数使用区间内首条记录，不用最后值覆盖历史。",
    parameterValues,
    [PARAMETER_WORKBOOK_SOURCE],
  ),
]

function identity({ vehicle, versionBucket, firmware }: AnalysisContext): CheckOutcome {
  // Without a version the identity is still reported, with the release given as unknown.
  const release = versionBucket ? firmwareRange(versionBucket) : "未知"
  const evidence = firmware.map(line => plainEvidence("MSG", undefined, line, "日志身份"))
  return makeOutcome("INFO", `${vehicle}；版本分组 ${release}`, evidence)
}

function integrity({ doc }: AnalysisContext): CheckOutcome {
  const { skippedBytes } = doc.log
  return makeOutcome(
    skippedBytes ? "WARN" : "PASS",
    skippedBytes ? "存在无法解码字节，分析只覆盖成功解析部分。" : "共享解析器未报告跳过字节。",
    [plainEvidence("DataFlash", undefined, skippedBytes, "整份文件跳过字节")],
    ["没有跳过字节并不证明日志记录了全部传感器或完整飞行。"],
  )
}

function timeOrder({ nonMonotonic }: AnalysisContext): CheckOutcome {
  if (!nonMonotonic.size) return makeOutcome("PASS", "未检测到逐实例时间倒序。")
  const evidence = [...nonMonotonic].map(label => plainEvidence(label, undefined, "时间倒序", "整份文件检查"))
  return makeOutcome("WARN", "存在时间倒序，相关检查将跳过。", evidence)
}

function parameterChanges(context: AnalysisContext): CheckOutcome {
  const { parameters } = context
  if (!parameters.names.length) return skipOutcome("缺少带时间戳的 PARM。")
  const evidence = parameters.names.flatMap(name => {
    // The lookup is by object identity: it works only while `changes` hands out the very sample
    // objects that `samples` does. Copies with equal values would match nothing, and the check
    // would report no changes.
    const changes = new Set(context.changes(name))
    return parameters.samples(name).flatMap((sample, index, samples) => {
      // The earlier value comes from the whole history, not just the range, so a change right
      // after the start of the range still shows what it replaced. The first record of a parameter
      // has nothing before it and is never a change.
      const before = samples[index - 1]
      if (!before || !changes.has(sample)) return []
      const change = `${plainNumber(before.v)} → ${plainNumber(sample.v)}`
      return [plainEvidence(name, sample.t, change, "日志参数变化")]
    })
  })
  return makeOutcome("INFO", `区间内 ${evidence.length} 次参数变化。`, evidence)
}

function parameterValues(context: AnalysisContext): CheckOutcome {
  const { parameterDefinitions = [] } = context.options
  if (!parameterDefinitions.length) return skipOutcome("未提供对应机型/版本的工作簿定义。")
  const defaults = new Map(context.doc.parameters.map(({ name, defaultValue }) => [name, defaultValue]))
  const evidence: Evidence[] = []
  let examined = 0
  let unrecorded = 0
  for (const definition of parameterDefinitions) {
    const { name, row, unit, minimum, maximum, options } = definition
    // A parameter may first be logged after the range begins. With a range of 10 to 50 s and a
    // first record at 12 s, the value is read at 12. With a first record at 60 s there is no
    // value, and the parameter counts as unrecorded.
    const start = Math.max(context.range.start, context.parameters.samples(name)[0]?.t ?? 0)
    const value = start <= context.range.end ? context.param(name, start) : undefined
    if (value === undefined) unrecorded++
    // Unrecorded parameters were counted above, before it is known whether the workbook limits
    // them at all. Those without bounds or options are passed over here and do not count as
    // examined.
    if (value === undefined || (minimum === undefined && maximum === undefined && !options.length)) continue
    examined++
    // Some defaults lie outside their own range: 0 switches such a parameter off. Nobody has set them.
    const doubts = plainNumber(value) === defaults.get(name) ? [] : doubtsAbout(value, definition)
    if (doubts.length)
      evidence.push({
        signal: name,
        start,
        end: null,
        value: plainNumber(value),
        unit,
        detail: `${doubts.join("；")}；工作簿行 ${row}`,
      })
  }
  // Doubts give WARN, and values examined without doubt give only INFO: being within limits does
  // not make a setting right. With nothing examined the check is skipped.
  const outcome = makeOutcome(
    evidence.length ? "WARN" : examined ? "INFO" : "SKIP",
    `核对 ${examined} 个有数值约束的参数，${evidence.length} 个需复核；${unrecorded} 个没有起点或区间内记录。`,
    evidence,
    ["范围外记录可能是未启用功能、旧校准值或定制固件；不据此自动更改参数。没有对应定义的参数未参与检查。"],
  )
  // What is counted here are parameters, each examined at one moment, not log samples.
  return { ...outcome, evaluatedSamples: examined }
}

/** In the 32 bits in which a vehicle keeps its parameters: its 0.001 is a little more than ours. */
function doubtsAbout(
  logged: number,
  { minimum, maximum, options, exhaustive }: WorkbookCheckDefinition,
): string[] {
  // The limits are rounded in the same way below. A logged 0.1 reads back as 0.10000000149, which
  // would lie above a maximum of 0.1 if that were left in 64 bits.
  const value = Math.fround(logged)
  // Options go first, so a listed value is accepted even outside the range: -1 as an option passes
  // beside a range of 0 to 10. If the list is exhaustive, any other value is refused without a
  // look at the bounds. Otherwise the bounds decide, and a value equal to one of them passes.
  if (options.some(option => Math.abs(Math.fround(option) - value) <= 1e-6)) return []
  if (exhaustive) return ["不在枚举中"]
  return [
    ...(minimum !== undefined && value < Math.fround(minimum) ? [`低于 ${minimum}`] : []),
    ...(maximum !== undefined && value > Math.fround(maximum) ? [`高于 ${maximum}`] : []),
  ]
}
