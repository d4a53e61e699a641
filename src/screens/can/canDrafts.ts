// What the user has typed for the parameters of nodes, and what becomes of it on its way to a write.
import { errorText } from "../../basics/errorText"
import type { CanBusSnapshot, CanNode, CanNodeParameter } from "../../contracts/services"
import { computeChangeRatio } from "../../metadata/rangeConfirmation"
import { formatCanParameterValue } from "../../runtime/can/canValues"
import type { CanWrite } from "../../runtime/can/ParameterWrites"
import { isOutsideNodeRange, parseCanParameterValue } from "./parameterText"

export type TypedDraft = { readonly nodeId: number; readonly name: string; readonly raw: string }

/** `error` is empty when the text is valid. One outside the node's range is: the user is asked about it. */
export type CanParameterDraft = TypedDraft & { readonly error: string }

export type ReviewedWrite = CanWrite & { readonly before: string; readonly after: string }

export type CanWriteReview = {
  readonly nodeId: number
  readonly revision: number
  readonly writes: readonly ReviewedWrite[]
}

export type CanRangeConfirmation = {
  readonly nodeId: number
  readonly name: string
  /** As typed. */
  readonly value: string
  readonly range: string
  readonly currentValue?: number
  readonly changeRatio?: number
  readonly outOfRange: boolean
}

const findParameter = (node: CanNode | undefined, name: string) =>
  node?.parameters.find(parameter => parameter.name === name)

function listedParameter(node: CanNode, name: string): CanNodeParameter {
  const parameter = findParameter(node, name)
  if (!parameter) throw new Error("参数已不存在。")
  return parameter
}

/** The text that the node's value has anyway is no draft. */
export function withDraft(
  drafts: readonly TypedDraft[],
  node: CanNode,
  name: string,
  raw: string,
): readonly TypedDraft[] {
  const { nodeId } = node
  const place = drafts.findIndex(draft => draft.nodeId === nodeId && draft.name === name)
  if (raw === formatCanParameterValue(listedParameter(node, name).value))
    return drafts.filter((_, index) => index !== place)
  return place < 0 ? [...drafts, { nodeId, name, raw }] : drafts.with(place, { nodeId, name, raw })
}

export function judgeDraft(draft: TypedDraft, { nodes }: CanBusSnapshot): CanParameterDraft {
  const node = nodes.find(({ nodeId }) => nodeId === draft.nodeId)
  const parameter = findParameter(node, draft.name)
  if (!parameter) return { ...draft, error: "参数已不可用" }
  try {
    parseCanParameterValue(draft.raw, parameter)
    return { ...draft, error: "" }
  } catch (refusal) {
    return { ...draft, error: errorText(refusal, "参数已不可用") }
  }
}

/** Throws when a draft is invalid. */
export function reviewDrafts(drafts: readonly TypedDraft[], node: CanNode): ReviewedWrite[] {
  return drafts
    .filter(({ nodeId }) => nodeId === node.nodeId)
    .map(({ name, raw }) => {
      const parameter = listedParameter(node, name)
      const before = formatCanParameterValue(parameter.value)
      return { name, value: parseCanParameterValue(raw, parameter), before, after: raw }
    })
}

/** Nothing for a write that stays in the node's range and is no large change. */
export function rangeQuestion(
  node: CanNode,
  { name, after }: ReviewedWrite,
): CanRangeConfirmation | undefined {
  const parameter = listedParameter(node, name)
  const { value, minValue, maxValue } = parameter
  const outOfRange = isOutsideNodeRange(after, parameter)
  const currentValue = value.tag === "real32" ? value.real32 : undefined
  const changeRatio = computeChangeRatio(currentValue, Number(after))
  if (!outOfRange && changeRatio === undefined) return undefined
  return {
    nodeId: node.nodeId,
    name,
    value: after,
    range: `${formatCanParameterValue(minValue)} ～ ${formatCanParameterValue(maxValue)}`,
    ...(currentValue !== undefined && { currentValue }),
    ...(changeRatio !== undefined && { changeRatio }),
    outOfRange,
  }
}
