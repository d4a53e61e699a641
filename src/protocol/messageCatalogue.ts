// All messages that can cross a link, found by id or by name, and the two functions that turn a record into
// payload bytes and back. Nothing else in the program touches a payload.

import type { MavlinkMessage, MavlinkMessageType } from "../contracts/messages"
import { flightLayouts } from "./messages/flightLayouts"
import type { Layout } from "./messages/Layout"
import { linkLayouts } from "./messages/linkLayouts"
import { telemetryLayouts } from "./messages/telemetryLayouts"
import type { WireType } from "./messages/wireTypes"

const LONGEST_PAYLOAD = 255

/** Known, so that its frames are told from noise, but nobody reads it. */
const unread = { CANFD_FRAME: { id: 387, crcExtra: 4, length: 72, fields: {} } }

const layouts = { ...linkLayouts, ...telemetryLayouts, ...flightLayouts, ...unread }

export type MavlinkMessageName = keyof typeof layouts

type FieldDefinition = {
  readonly name: string
  readonly at: number
  readonly type: WireType<unknown>
}

/** A layout with everything worked out that decoding would otherwise repeat for every frame. */
export type MessageDefinition = Pick<Layout<unknown>, "id" | "crcExtra" | "only" | "shortest"> & {
  readonly type: MavlinkMessageType | undefined
  /** Of the full payload, in bytes. */
  readonly length: number
  readonly fields: readonly FieldDefinition[]
  readonly constants: NonNullable<Layout<unknown>["constants"]>
}

const definitions = new Map<MavlinkMessageName, MessageDefinition>()
const byId = new Map<number, MessageDefinition>()
const byType = new Map<MavlinkMessageType, MessageDefinition>()
for (const [key, layout] of Object.entries(layouts)) {
  const name = key as MavlinkMessageName
  const definition = define(name, layout)
  definitions.set(name, definition)
  byId.set(definition.id, definition)
  if (definition.type) byType.set(definition.type, definition)
}

/** For stream intervals, message requests and whatever else names a message by its number. */
export const MAVLINK_MESSAGE_IDS = Object.freeze(
  Object.fromEntries([...definitions].map(([name, { id }]) => [name, id])),
) as Readonly<Record<MavlinkMessageName, number>>

export function definitionOf(messageId: number): MessageDefinition | undefined {
  return byId.get(messageId)
}

export function messageIdFor(message: MavlinkMessage): number {
  return definitionFor(message, "Unsupported MAVLink message.").id
}

/** Every payload is written and read here, one at a time: a view of its own would cost more than its fields. */
const workbench = new Uint8Array(LONGEST_PAYLOAD)
const workbenchView = new DataView(workbench.buffer)

export function encodeMessagePayload(message: MavlinkMessage): Uint8Array<ArrayBuffer> {
  const definition = definitionFor(message, "Unsupported MAVLink message for encoding.")
  const { length, shortest = length } = definition
  const values = message as unknown as Readonly<Record<string, unknown>>
  workbench.fill(0)
  for (const { name, at, type } of definition.fields) type.write(workbenchView, at, values[name], name)
  for (const { at, type, value } of definition.constants) type.write(workbenchView, at, value, "")
  for (let at = shortest; at < length; at++) if (workbench[at] !== 0) return workbench.slice(0, length)
  return workbench.slice(0, shortest)
}

/** Nothing for a message that we don't know. Bytes that are missing at the end count as 0. */
export function decodeMessagePayload(messageId: number, payload: Uint8Array): MavlinkMessage | undefined {
  const definition = byId.get(messageId)
  if (!definition?.type || definition.only === "sent") return undefined
  const { length } = definition
  workbench.set(payload.length > length ? payload.subarray(0, length) : payload)
  for (let at = payload.length; at < length; at++) workbench[at] = 0
  const message: Record<string, unknown> = { type: definition.type }
  for (const field of definition.fields) message[field.name] = field.type.read(workbenchView, field.at)
  return message as MavlinkMessage
}

function definitionFor(message: MavlinkMessage, complaint: string): MessageDefinition {
  const definition =
    message.type === "ESC_TELEMETRY" ? escGroup(message.groupStartIndex) : byType.get(message.type)
  if (!definition || definition.only === "received") throw new Error(complaint)
  return definition
}

function escGroup(startIndex: number): MessageDefinition | undefined {
  if (startIndex >= 8) return definitions.get("ESC_TELEMETRY_9_TO_12")
  return definitions.get(startIndex >= 4 ? "ESC_TELEMETRY_5_TO_8" : "ESC_TELEMETRY_1_TO_4")
}

function define(name: MavlinkMessageName, layout: Layout<unknown>): MessageDefinition {
  const fields: FieldDefinition[] = []
  let length = 0
  let next = 0
  for (const [fieldName, type] of Object.entries<WireType<unknown>>(layout.fields)) {
    const at = type.at ?? next
    next = at + type.bytes
    length = Math.max(length, next)
    fields.push({ name: fieldName, at, type })
  }
  const type = name === "CANFD_FRAME" ? undefined : (layout.type ?? (name as MavlinkMessageType))
  return { ...layout, type, length: layout.length ?? length, fields, constants: layout.constants ?? [] }
}
