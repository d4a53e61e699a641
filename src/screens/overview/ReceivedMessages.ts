// What has come in since the link came up: the last message of each type from the vehicle itself, and every
// single field that anybody on the link has sent, from which users choose what they want to see.

import { isFiniteNumber } from "../../basics/numbers"
import type { MavlinkEnvelope, MavlinkMessageType, MessageOf } from "../../contracts/messages"
import type { OverviewField } from "../../contracts/pages"
import type { VehicleIdentity } from "../../contracts/vehicle"
import type { ReadingMaker } from "./readings"

/** Bounds for a link that brings nonsense: every field is read again with each publication. */
const MAX_FIELDS = 4096
const MAX_ELEMENTS = 64
const MAX_TEXT = 256
const DECIMALS = 4

export type Received<Type extends MavlinkMessageType> = {
  readonly message: MessageOf<Type>
  readonly receivedAtMs: number
}

type RawField = {
  readonly label: string
  readonly source: string
  value: number | string | boolean
  observedAt: number
}

export class ReceivedMessages {
  readonly #fields = new Map<string, RawField>()
  readonly #lastOfVehicle = new Map<MavlinkMessageType, Received<MavlinkMessageType>>()

  hear(
    { header, message }: MavlinkEnvelope,
    vehicle: Pick<VehicleIdentity, "systemId" | "componentId"> | undefined,
    nowMs: number,
  ): void {
    const { systemId, componentId } = header
    if (systemId === vehicle?.systemId && componentId === vehicle.componentId) {
      this.#lastOfVehicle.set(message.type, { message, receivedAtMs: nowMs })
    }
    const sender = `${systemId}:${componentId}:`
    const source = `SYS ${systemId} / COMP ${componentId}`
    for (const [name, value] of Object.entries(message)) {
      if (name === "type") continue
      const label = `${message.type}.${name}`
      if (Array.isArray(value) || ArrayBuffer.isView(value)) {
        const elements: ArrayLike<unknown> = value as ArrayLike<unknown>
        const count = Math.min(elements.length, MAX_ELEMENTS)
        for (let index = 0; index < count; index++) {
          this.#keep(sender, `${label}[${index}]`, source, elements[index], nowMs)
        }
      } else {
        this.#keep(sender, label, source, value, nowMs)
      }
    }
  }

  last<Type extends MavlinkMessageType>(type: Type): Received<Type> | undefined {
    return this.#lastOfVehicle.get(type) as Received<Type> | undefined
  }

  /** In the order in which they were first seen. */
  fields(read: ReadingMaker): OverviewField[] {
    return Array.from(this.#fields, ([id, { label, source, value, observedAt }]) => ({
      id,
      label,
      source,
      ...read(value, observedAt, "raw", DECIMALS),
    }))
  }

  #keep(sender: string, label: string, source: string, received: unknown, observedAt: number): void {
    const value = plainValue(received)
    if (value === undefined) return
    const id = sender + label
    const known = this.#fields.get(id)
    if (known) {
      known.value = value
      known.observedAt = observedAt
    } else if (this.#fields.size < MAX_FIELDS) {
      this.#fields.set(id, { label, source, value, observedAt })
    }
  }
}

function plainValue(value: unknown): number | string | boolean | undefined {
  if (typeof value === "string") return value.slice(0, MAX_TEXT)
  if (typeof value === "bigint") return String(value)
  return isFiniteNumber(value) || typeof value === "boolean" ? value : undefined
}
