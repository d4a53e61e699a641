// Reads the parameters of each node: index after index, one question open at a time, until an answer has no name.
//
// An answer doesn't say which index it is for. The echo of a write, or an answer to a walk that was begun anew
// meanwhile, would take the place of the parameter that we asked for. Their transfer ids tell them apart.
import type { DroneCanTransfer, ParamGetSetResponse } from "../../contracts/droneCan"
import type { CanNode, CanNodeParameter } from "../../contracts/services"
import { encodeGetSetRequest } from "../../protocol/droneCan/parameters"
import { DRONECAN_SERVICE } from "../../protocol/droneCan/payloads"
import { canEmptyValue } from "../../protocol/droneCan/values"
import type { BusContext } from "./BusContext"
import { type BusPace, PACE_WINDOW_MS } from "./BusPace"
import { canValueToSnapshot, isEmptyCanValue } from "./canValues"

const CAN_PARAM_WALK_STALL_MS = 1000
/** Nodes are quicker, but one may be busy for a moment. */
const QUICK_ANSWER_MS = 100
const CAN_PARAM_WALK_MAX_RETRIES = 8
/** A weak link breaks many in a row. Where none comes whole after so many, the quick repeats only fill the bus. */
const MAX_BROKEN_ANSWERS = 100

type Questions = {
  /** One more for each time that the present index was asked for, with the transfer id of that question. */
  open: { readonly transferId: number; readonly atMs: number }[]
  /** Broken answers since the last whole one. */
  broken: number
  /** Those whose answers are no step of the walk. */
  readonly aside: Set<number>
}

export const stoppedWalkText = ({ nodeId, parameters }: CanNode): string =>
  `Stopped after ${parameters.length} parameter(s): node ${nodeId} stopped responding to the parameter walk.`

export class ParameterWalk {
  readonly #bus: BusContext
  readonly #pace: BusPace
  readonly #questions = new Map<number, Questions>()
  /** How long answers take of late. One that only waits its turn on a radio would come twice if we asked again. */
  #answerMs = CAN_PARAM_WALK_STALL_MS

  constructor(bus: BusContext, pace: BusPace) {
    this.#bus = bus
    this.#pace = pace
  }

  get isReading(): boolean {
    return this.#bus.nodes.list.some(({ paramFetch }) => paramFetch.status === "fetching")
  }

  /** Empties the node's list, and reads it from the start. */
  begin(nodeId: number): void {
    const questions = this.#questionsTo(nodeId)
    for (const { transferId } of questions.open.splice(0)) questions.aside.add(transferId)
    questions.broken = 0
    this.#bus.nodes.change(nodeId, { parameters: [] })
    this.#requestGetSet(nodeId, 0)
    this.#bus.emit()
  }

  /** Goes on where a weak link has ended the last walk, and begins anew after one that is complete. */
  goOn(nodeId: number): void {
    const { error, nextIndex = 0 } = this.#bus.nodes.get(nodeId)?.paramFetch ?? {}
    if (error) {
      Object.assign(this.#questionsTo(nodeId), { open: [], broken: 0 })
      this.#requestGetSet(nodeId, nextIndex)
      this.#bus.emit()
    } else this.begin(nodeId)
  }

  /** For a question of somebody else's. */
  setAside(nodeId: number, transferId: number): void {
    this.#questionsTo(nodeId).aside.add(transferId)
  }

  hear(node: CanNode, answer: ParamGetSetResponse, transferId: number): void {
    const { nodeId, parameters, paramFetch, lastSeenAtMs } = node
    const { nodes } = this.#bus
    const questions = this.#questionsTo(nodeId)
    const listed = parameters.find(({ name }) => name === answer.name)
    if (listed) {
      const entry = toParameter(answer, listed.index, lastSeenAtMs)
      nodes.change(nodeId, { parameters: parameters.with(listed.index, entry) })
      return
    }
    if (paramFetch.status !== "fetching" || questions.aside.has(transferId)) return
    const answered = questions.open.find(question => question.transferId === transferId)
    if (answered)
      this.#answerMs = Math.max(QUICK_ANSWER_MS, lastSeenAtMs - answered.atMs, this.#answerMs * 0.9)
    questions.open = []
    questions.broken = 0
    this.#pace.countAnswer()
    if (answer.name === "") {
      nodes.change(nodeId, { paramFetch: { ...paramFetch, status: "complete" } })
      return
    }
    const entry = toParameter(answer, paramFetch.nextIndex, lastSeenAtMs)
    nodes.change(nodeId, { parameters: [...parameters, entry] })
    this.#requestGetSet(nodeId, entry.index + 1)
  }

  /** An answer has lost a part on the way. Its node is asked again at once: it hasn't stopped answering. */
  hearBroken({ sourceNodeId: nodeId, transferId }: DroneCanTransfer): void {
    const { status, nextIndex = 0 } = this.#bus.nodes.get(nodeId)?.paramFetch ?? {}
    const questions = this.#questionsTo(nodeId)
    if (status !== "fetching" || questions.open.at(-1)?.transferId !== transferId) return
    this.#pace.countLoss()
    if (++questions.broken > MAX_BROKEN_ANSWERS) return
    questions.open.pop()
    this.#requestGetSet(nodeId, nextIndex)
  }

  /** Asks again where an answer is overdue, and gives up in the end. */
  checkStalls(nowMs: number): void {
    const { list } = this.#bus.nodes
    const isAsking = list.some(node => isExpectedToAnswer(node, nowMs))
    this.#pace.judge(nowMs, isAsking)
    for (const node of list) {
      const { status, nextIndex, lastAttemptAtMs = 0 } = node.paramFetch
      const { length: timesAsked } = this.#questionsTo(node.nodeId).open
      const waitMs = Math.min(this.#answerMs * 2 ** timesAsked, CAN_PARAM_WALK_STALL_MS)
      if (status !== "fetching" || nowMs - lastAttemptAtMs <= waitMs) continue
      if (isExpectedToAnswer(node, nowMs)) this.#pace.countLoss()
      if (timesAsked <= CAN_PARAM_WALK_MAX_RETRIES) {
        this.#requestGetSet(node.nodeId, nextIndex)
        continue
      }
      const paramFetch = { ...node.paramFetch, status: "complete", error: stoppedWalkText(node) } as const
      this.#bus.nodes.change(node.nodeId, { paramFetch })
      this.#bus.emit()
    }
  }

  #requestGetSet(nodeId: number, index: number): void {
    const { channel, nodes, scheduler } = this.#bus
    const transferId = channel.nextTransferId()
    const questions = this.#questionsTo(nodeId)
    const lastAttemptAtMs = scheduler.nowMs()
    questions.open.push({ transferId, atMs: lastAttemptAtMs })
    questions.aside.delete(transferId)
    nodes.change(nodeId, { paramFetch: { status: "fetching", nextIndex: index, lastAttemptAtMs } })
    const payload = encodeGetSetRequest({ index, value: canEmptyValue, name: "" })
    void channel.sendServiceCall(
      nodeId,
      { serviceTypeId: DRONECAN_SERVICE.PARAM_GETSET, payload },
      { transferId },
    )
  }

  #questionsTo(nodeId: number): Questions {
    const questions = this.#questions.get(nodeId) ?? { open: [], broken: 0, aside: new Set() }
    this.#questions.set(nodeId, questions)
    return questions
  }
}

/** The autopilot's own node describes itself, but never answers a question for parameters. */
const isExpectedToAnswer = (
  { hwVersion, parameters, lastSeenAtMs, paramFetch }: CanNode,
  nowMs: number,
): boolean =>
  paramFetch.status === "fetching" &&
  (!hwVersion || parameters.length > 0) &&
  nowMs - lastSeenAtMs < PACE_WINDOW_MS

function toParameter(answer: ParamGetSetResponse, index: number, lastFetchedAtMs: number): CanNodeParameter {
  const { name, value, defaultValue, minValue, maxValue } = answer
  return {
    index,
    name,
    value: canValueToSnapshot(value),
    ...(!isEmptyCanValue(defaultValue) && { defaultValue: canValueToSnapshot(defaultValue) }),
    ...(!isEmptyCanValue(minValue) && { minValue: canValueToSnapshot(minValue) }),
    ...(!isEmptyCanValue(maxValue) && { maxValue: canValueToSnapshot(maxValue) }),
    lastFetchedAtMs,
  }
}
