// Writes the parameters of nodes, and makes nodes save them. A write counts when the node echoes the very value;
// a SAVE that follows writes goes out only when all of them count.
import type { DroneCanValue, ParamGetSetResponse } from "../../contracts/droneCan"
import type { Cancellable } from "../../contracts/Scheduler"
import type { CanParameterSave, CanValue } from "../../contracts/services"
import { encodeGetSetRequest } from "../../protocol/droneCan/parameters"
import {
  DRONECAN_SERVICE,
  decodeExecuteOpcodeResponse,
  encodeExecuteOpcodeRequest,
} from "../../protocol/droneCan/payloads"
import type { BusContext } from "./BusContext"
import {
  canValueFromSnapshot,
  canValuesEqual,
  canValueToSnapshot,
  formatCanParameterValue,
} from "./canValues"
import type { ParameterWalk } from "./ParameterWalk"

/**
 * Five sendings, each more than 600 ms after the one before: a write without a matching echo is
 * given up after 3 s at the soonest.
 */
const CAN_WRITE_RETRY_MS = 600
const CAN_WRITE_MAX_ATTEMPTS = 5
const CAN_SAVE_ACK_TIMEOUT_MS = 5000
/**
 * With 5 s for each sending, a SAVE that nobody answers fails after 15 s.
 */
const CAN_SAVE_MAX_ATTEMPTS = 3
const SAVE_OPCODE = 0

export type CanWrite = { readonly name: string; readonly value: CanValue }

type CanPendingWrite = {
  readonly nodeId: number
  readonly paramName: string
  readonly value: DroneCanValue
  /** What the node has instead. */
  heldValue?: DroneCanValue
  attempts: number
  lastSentMs: number
}

/**
 * A write stays pending until `hear` gets its value back or `resendOverdue` gives it up. Where a
 * SAVE is to follow, the last echo starts it, and its watchdog repeats it until the node answers
 * or the attempts run out. Writes have no timer of their own, so `resendOverdue` has to be called
 * again and again.
 */
export class ParameterWrites {
  readonly #bus: BusContext
  readonly #walk: ParameterWalk
  /** By "<node>:<name>". */
  readonly #pendingWrites = new Map<string, CanPendingWrite>()
  /**
   * Nodes that get a SAVE once their last pending write is echoed.
   */
  readonly #saveAfterWrites = new Set<number>()
  /**
   * Nodes whose list is read anew after a SAVE that succeeds; one that fails takes them out.
   */
  readonly #refetchAfterSave = new Set<number>()
  /** The watchdog of each node whose answer to SAVE is awaited. */
  readonly #pendingSaves = new Map<number, Cancellable>()
  /**
   * At most one for each node. A change makes a new array, so a list handed out earlier stays as
   * it is.
   */
  #parameterSaves: readonly CanParameterSave[] = []

  constructor(bus: BusContext, walk: ParameterWalk) {
    this.#bus = bus
    this.#walk = walk
  }

  get parameterSaves(): readonly CanParameterSave[] {
    return this.#parameterSaves
  }

  /** Completes when they are sent. */
  async write(nodeId: number, writes: readonly CanWrite[]): Promise<void> {
    // All writes stand in the map before the first await. Otherwise the first echo could find no
    // other pending and start SAVE too early. A write of the same name replaces the earlier one,
    // and its attempts count anew.
    const sent = writes.map(({ name, value }) => {
      const write = {
        nodeId,
        paramName: name,
        value: canValueFromSnapshot(value),
        attempts: 0,
        lastSentMs: 0,
      }
      this.#pendingWrites.set(`${nodeId}:${name}`, write)
      return this.#sendWrite(write)
    })
    await Promise.all(sent)
  }

  save(nodeId: number): Promise<void> {
    this.#setSave({ nodeId, status: "pending" })
    return this.#sendSave(nodeId, 1)
  }

  /** The writes, then SAVE, then a fresh walk. The outcome shows in `parameterSaves`. */
  applyAndSave(nodeId: number, writes: readonly CanWrite[]): Promise<void> {
    this.#refetchAfterSave.add(nodeId)
    if (writes.length === 0) return this.save(nodeId)
    // The answer to an earlier SAVE says nothing about these writes.
    this.#clearSaveAckWatchdog(nodeId)
    this.#saveAfterWrites.add(nodeId)
    this.#setSave({ nodeId, status: "pending" })
    return this.write(nodeId, writes)
  }

  failSave(nodeId: number, error: string): void {
    // Otherwise an echo that comes later would still start a SAVE, and a later plain save would
    // begin a walk.
    this.#saveAfterWrites.delete(nodeId)
    this.#refetchAfterSave.delete(nodeId)
    this.#setSave({ nodeId, status: "error", error })
  }

  hear(nodeId: number, { name, value }: ParamGetSetResponse): void {
    const key = `${nodeId}:${name}`
    const write = this.#pendingWrites.get(key)
    if (!write) return
    // Reals are compared as 32-bit floats: 0.1 comes back as about 0.10000000149 and still counts.
    // A differing answer leaves the write pending, so it is sent again.
    if (!canValuesEqual(write.value, value)) {
      write.heldValue = value
      return
    }
    this.#pendingWrites.delete(key)
    // With A and B pending, the echo of A stops at the first test and leaves the node marked; that
    // of B takes the mark away and sends one SAVE.
    if (!this.#hasPendingWriteForNode(nodeId) && this.#saveAfterWrites.delete(nodeId)) void this.save(nodeId)
  }

  handleExecuteOpcodeResponse(nodeId: number, payload: Uint8Array): void {
    const answer = decodeExecuteOpcodeResponse(payload)
    // Clearing the watchdog also ends the waiting, so a second copy of the answer stops here.
    if (!answer || !this.#pendingSaves.has(nodeId)) return
    this.#clearSaveAckWatchdog(nodeId)
    if (!answer.ok) {
      this.#bus.appendStatusEntry(
        "warning",
        `CAN: node ${nodeId} refused SAVE (argument=${answer.argument}).`,
      )
      this.failSave(nodeId, "节点拒绝 SAVE。")
      return
    }
    this.#bus.appendStatusEntry("info", `CAN: node ${nodeId} saved its parameters.`)
    this.#setSave({ nodeId, status: "saved" })
    if (this.#refetchAfterSave.delete(nodeId)) this.#walk.begin(nodeId)
  }

  resendOverdue(nowMs: number): void {
    const givenUp: CanPendingWrite[] = []
    for (const [key, write] of this.#pendingWrites) {
      if (nowMs - write.lastSentMs <= CAN_WRITE_RETRY_MS) continue
      if (write.attempts < CAN_WRITE_MAX_ATTEMPTS) {
        void this.#sendWrite(write)
        continue
      }
      this.#pendingWrites.delete(key)
      givenUp.push(write)
    }
    // One failure for each node, with all that it has given up in this round. Its other writes may
    // still be pending, but their echoes start no SAVE, as `failSave` has taken the mark away.
    for (const nodeId of new Set(givenUp.map(write => write.nodeId)))
      this.#failWrites(
        nodeId,
        givenUp.filter(write => write.nodeId === nodeId),
      )
  }

  clearAllSaveAckWatchdogs(): void {
    for (const nodeId of this.#pendingSaves.keys()) this.#clearSaveAckWatchdog(nodeId)
  }

  /** A node that answers has changed its value, whatever becomes of the SAVE. Only silence leaves it as it was. */
  #failWrites(nodeId: number, writes: readonly CanPendingWrite[]): void {
    // Silent parameters drop out here. Where none has answered, `difference` is false, and the
    // texts about missing answers take its place.
    const held = writes.flatMap(({ paramName, heldValue }) =>
      heldValue ? `${paramName} = ${formatCanParameterValue(canValueToSnapshot(heldValue))}` : [],
    )
    const difference = held.length > 0 && `节点的值与写入的不同：${held.join("，")}。请核对后重新保存。`
    this.failSave(nodeId, difference || "参数写入未收到匹配回读，未保存。")
    this.#bus.fail(
      difference ||
        `CAN: write to ${writes.at(-1)?.paramName} on node ${nodeId} was not acknowledged after ${CAN_WRITE_MAX_ATTEMPTS} attempts — the bus may be congested. Try again.`,
    )
  }

  #hasPendingWriteForNode(nodeId: number): boolean {
    return [...this.#pendingWrites.values()].some(write => write.nodeId === nodeId)
  }

  #sendWrite(write: CanPendingWrite): Promise<void> {
    const { channel, scheduler } = this.#bus
    write.attempts++
    write.lastSentMs = scheduler.nowMs()
    const transferId = channel.nextTransferId()
    // Before the sending, or the walk could take the echo for the answer to its own question.
    this.#walk.setAside(write.nodeId, transferId)
    const payload = encodeGetSetRequest({ index: 0, value: write.value, name: write.paramName })
    const call = { serviceTypeId: DRONECAN_SERVICE.PARAM_GETSET, payload }
    return channel.sendServiceCall(write.nodeId, call, { transferId })
  }

  #sendSave(nodeId: number, attempt: number): Promise<void> {
    const { channel, scheduler } = this.#bus
    this.#clearSaveAckWatchdog(nodeId)
    // Set before the sending, so its 5 s include the time that the sending takes.
    const watchdog = scheduler.schedule(() => this.#saveUnanswered(nodeId, attempt), CAN_SAVE_ACK_TIMEOUT_MS)
    this.#pendingSaves.set(nodeId, watchdog)
    const payload = encodeExecuteOpcodeRequest(SAVE_OPCODE)
    return channel.sendServiceCall(nodeId, { serviceTypeId: DRONECAN_SERVICE.EXECUTE_OPCODE, payload })
  }

  #saveUnanswered(nodeId: number, attempts: number): void {
    if (attempts < CAN_SAVE_MAX_ATTEMPTS) {
      void this.#sendSave(nodeId, attempts + 1)
      return
    }
    // From here on a late answer is ignored.
    this.#pendingSaves.delete(nodeId)
    this.#bus.appendStatusEntry(
      "warning",
      `CAN: node ${nodeId} did not acknowledge SAVE after ${attempts} attempt(s) — the request or its reply was lost. Try Save to node again.`,
    )
    this.failSave(nodeId, "节点未确认 SAVE，请重试。")
  }

  #clearSaveAckWatchdog(nodeId: number): void {
    this.#pendingSaves.get(nodeId)?.cancel()
    this.#pendingSaves.delete(nodeId)
  }

  #setSave(save: CanParameterSave): void {
    const saves = this.#parameterSaves
    const place = saves.findIndex(({ nodeId }) => nodeId === save.nodeId)
    this.#parameterSaves = place < 0 ? [...saves, save] : saves.with(place, save)
    this.#bus.emit()
  }
}
