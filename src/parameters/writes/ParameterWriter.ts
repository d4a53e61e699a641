// One verified write: allowed, confirmed where it is risky, checked, sent once, and done when the vehicle has
// said the value back. Nothing is ever sent twice; what becomes of a write without an answer stands in
// UnansweredWrites.

import { errorText } from "../../basics/errorText"
import { entryOf } from "../../basics/records"
import type { IsCurrent } from "../../basics/Turns"
import type { ParameterWriteOptions, ParameterWriteResult } from "../../contracts/parameters"
import type {
  ParameterCheckRequest,
  RangeConfirmationRequest,
  TableReference,
} from "../../contracts/reference"
import { assessRangeConfirmation } from "../../metadata/rangeConfirmation"
import { lookupWorkbookReference } from "../../metadata/workbook"
import { MAV_PARAM_TYPE } from "../../protocol/enumerations"
import type { ParameterDomainHost } from "../ParameterDomainHost"
import type { ParameterTable, ReceivedParameter } from "../ParameterTable"
import { formatParameterNumber } from "../values"
import { checkParameterValue } from "./checkValue"
import { ParameterVerifyTimeoutError } from "./errors"
import type { ParameterValueWaiters } from "./ParameterValueWaiters"
import type { UnansweredWrites } from "./UnansweredWrites"

/** Asks the user about a risky value, and about the propellers where there is a sentence. True writes. */
export type RangeConfirmation = (request: RangeConfirmationRequest, propellers: string) => Promise<boolean>

/** The reference that judges a parameter, if there is one. */
export type RangeContext = (paramId: string) => TableReference | undefined

export type ParameterWriterPort = {
  readonly host: ParameterDomainHost
  readonly table: ParameterTable
  readonly waiters: ParameterValueWaiters
  /** Throws the reason while writes are blocked. */
  readonly assertAllowed: () => void
  /** Holds for the table as it is now, until a download starts, ends early or is reset. */
  readonly joinTurn: () => IsCurrent
  readonly unanswered: UnansweredWrites
}

export class ParameterWriter {
  readonly #port: ParameterWriterPort
  #rangeConfirmation: RangeConfirmation | undefined
  #rangeContext: RangeContext | undefined

  constructor(port: ParameterWriterPort) {
    this.#port = port
  }

  get canConfirm(): boolean {
    return this.#rangeConfirmation !== undefined
  }

  setRangeConfirmation(confirm?: RangeConfirmation, context?: RangeContext): void {
    this.#rangeConfirmation = confirm
    this.#rangeContext = context
  }

  async write(
    paramId: string,
    value: number,
    options: ParameterWriteOptions = {},
  ): Promise<ParameterWriteResult> {
    const { host, table, unanswered, assertAllowed } = this.#port
    assertAllowed()
    const previous = table.get(paramId)
    // The vehicle knows a renamed parameter by one name only: the one that it reported.
    const id = previous?.aliasedFrom ?? paramId
    const live = table.get(id)
    const isKnown = previous !== undefined && !unanswered.isUnknown(id)
    const definition = live?.definition ?? entryOf(host.metadata().parameters, id)
    const facts: ParameterCheckRequest = {
      id,
      value,
      ...(definition && { definition }),
      ...(live?.paramType !== undefined && { paramType: live.paramType }),
    }
    const range = options.tableReference ?? this.#findReference(id)
    const risk = this.#rangeConfirmation && assessRangeConfirmation(id, value, range, definition, live?.value)
    // What is wrong for any other reason fails before anybody is asked.
    const refusal = checkParameterValue({
      ...facts,
      ...chooseReferences(options, range, live?.value),
      allowOutOfRange: risk?.outOfRange ?? false,
    })
    if (refusal !== undefined) {
      host.appendStatusEntry("warning", refusal)
      host.emit()
      throw new Error(refusal)
    }
    if (!options.isRelease) await this.#confirm({ id, value }, risk, options)
    const received = await this.#send(paramId, facts, options)
    host.appendStatusEntry(
      "info",
      `Verified parameter ${paramId} = ${formatParameterNumber(received.paramValue)}.`,
    )
    host.emit()
    return {
      paramId,
      ...(isKnown && { previousValue: previous.value }),
      requestedValue: value,
      confirmedValue: received.paramValue,
      confirmedAtMs: host.scheduler.nowMs(),
    }
  }

  #findReference(id: string): TableReference | undefined {
    const reference = this.#rangeContext?.(id)
    return reference && lookupWorkbookReference(id, reference).available ? reference : undefined
  }

  /** Asks what must be asked: about the value, about the propellers, or about both in one question. */
  async #confirm(
    planned: { readonly id: string; readonly value: number },
    risk: RangeConfirmationRequest | undefined,
    { together = [planned], recheck }: ParameterWriteOptions,
  ): Promise<void> {
    const { host, table, assertAllowed, joinTurn } = this.#port
    const { propellers } = host
    const { id } = planned
    const sentence = propellers?.sentenceFor(together) ?? ""
    if (risk || sentence) {
      const isSameTable = joinTurn()
      const [asked, askedValue] = [host.vehicle(), table.get(id)?.value]
      if (!risk) await propellers?.ask(together)
      else if (!(await this.#rangeConfirmation?.(risk, sentence)))
        throw new Error(`${id}：已取消${risk.changeRatio === undefined ? "超限" : "数值变化"}写入。`)
      else if (sentence) propellers?.confirmed()
      // The question may have stood open for minutes.
      recheck?.()
      assertAllowed()
      const vehicle = host.vehicle()
      const isSameVehicle =
        vehicle?.systemId === asked?.systemId && vehicle?.componentId === asked?.componentId
      if (!isSameTable() || !isSameVehicle || !Object.is(table.get(id)?.value, askedValue))
        throw new Error(`${id}：连接或参数已变化，请重新确认。`)
    }
    propellers?.begin(together)
  }

  async #send(
    paramId: string,
    { id, value, paramType = MAV_PARAM_TYPE.REAL32 }: ParameterCheckRequest,
    { verifyTimeoutMs, onSending }: ParameterWriteOptions,
  ): Promise<ReceivedParameter> {
    const { host, table, waiters, unanswered } = this.#port
    const vehicle = host.vehicle()
    onSending?.()
    const readBack = waiters.add(id, value, verifyTimeoutMs)
    unanswered.follow(id)
    // What the table doesn't hold, it can't show wrongly. The vehicle may not even know it, and never answer.
    const giveUp = () => (table.get(id) ? unanswered.giveUp(id) : unanswered.settle(id))
    try {
      await host.protocol.send({
        type: "PARAM_SET",
        targetSystem: vehicle?.systemId ?? 1,
        targetComponent: vehicle?.componentId ?? 1,
        paramId: id,
        paramValue: value,
        paramType,
      })
    } catch (error) {
      const failure = error instanceof Error ? error : new Error("Unknown parameter send error.")
      readBack.cancel(failure)
      giveUp()
      throw failure
    }
    try {
      return await readBack.operation
    } catch (error) {
      const message = errorText(error, "Unknown parameter verification error.")
      host.appendStatusEntry("warning", `Failed to verify parameter ${paramId}: ${message}`)
      host.emit()
      giveUp()
      throw new ParameterVerifyTimeoutError(message, paramId, value, error)
    }
  }
}

/** The contexts that the caller named decide. Without any, the range's own reference does. */
function chooseReferences(
  options: ParameterWriteOptions,
  range: TableReference | undefined,
  currentValue: number | undefined,
): Partial<ParameterCheckRequest> {
  const live = currentValue === undefined ? {} : { currentValue }
  const { serialReferenceVersion, motorReferenceVersion, batteryReference } = options
  const { loggingReferenceVersion, vtxReference, osdReferenceVersion, tableReference } = options
  const features: Partial<ParameterCheckRequest> = {
    ...(serialReferenceVersion !== undefined && { serial: { version: serialReferenceVersion, ...live } }),
    ...(motorReferenceVersion !== undefined && { motorVersion: motorReferenceVersion }),
    ...(batteryReference && { battery: batteryReference }),
    ...(loggingReferenceVersion !== undefined && { logging: { version: loggingReferenceVersion, ...live } }),
    ...(vtxReference && { vtx: { ...vtxReference, ...live } }),
    ...(osdReferenceVersion !== undefined && { osd: { version: osdReferenceVersion, ...live } }),
  }
  const decides = tableReference ?? (Object.keys(features).length === 0 ? range : undefined)
  return { ...features, ...(decides && { tableReference: decides }) }
}
