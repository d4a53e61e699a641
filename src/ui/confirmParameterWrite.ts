// Asks before a parameter is written outside its documented range, or with a large change.
import type { RangeConfirmationRequest } from "../contracts/reference"
import { dialogs } from "./dialogs"

/** A value that no number holds exactly, such as a 64-bit integer, comes as text. */
export type WriteQuestion = Omit<RangeConfirmationRequest, "value"> & { readonly value: number | string }

/** `more` is what must be confirmed along with the value. */
export function confirmParameterWrite(
  request: WriteQuestion,
  signal?: AbortSignal,
  more = "",
): Promise<boolean> {
  return dialogs.confirm([more, describeParameterWrite(request)].filter(Boolean).join("\n\n"), {
    title: request.changeRatio === undefined ? "参数超限确认" : "参数数值变化确认",
    confirmLabel: `确认写入 ${request.id} = ${request.value}`,
    ...(signal && { signal }),
  })
}

export function describeParameterWrite(request: WriteQuestion): string {
  const { id } = request
  return [
    ...reason(request),
    `参数名：${request.title || id}`,
    `参数原文：${request.originalTitle || "未提供"}`,
    `参数说明：${request.description || "未提供独立中文说明，请参阅下方原文。"}`,
    `参数说明原文：${request.originalDescription || "未提供"}`,
    `参数数值限制：${request.range}`,
    `数值单位：${request.unit || "原文未注明单位"}`,
    `依据：${request.source}`,
  ].join("\n\n")
}

function reason({ id, value, changeRatio, currentValue, outOfRange }: WriteQuestion): string[] {
  if (changeRatio === undefined) return [`参数 ${id} 的拟写入值 ${value} 超出说明范围，是否确认写入？`]
  const bound = changeRatio <= 0.5 ? "≤ 0.5" : "≥ 1.5"
  const signNote = currentValue !== undefined && currentValue < 0 ? "，按同号数值的绝对值比较" : ""
  const rangeNote = outOfRange ? "同时超出说明范围。" : ""
  return [
    `参数 ${id} 的预写入值达到当前值的 ${short(changeRatio)} 倍（${bound} 倍）${signNote}。${rangeNote}是否确认写入？`,
    `当前值：${currentValue === undefined ? "—" : short(currentValue)}`,
    `预写入值：${value}`,
  ]
}

/** A vehicle's 32-bit 0.1 is 0.10000000149: seven digits tell all that it knows. */
const short = (value: number): string => String(Number(value.toPrecision(7)))
