// A layout says where the fields of one message lie in its payload. The tables beside this file list them
// all; their fields stand in the order of the wire, so that each begins where the one before it ends.
//
// To carry another message: give its fields a type in src/contracts, then add its row to a table here.
import type { MavlinkMessageType } from "../../contracts/messages"
import type { WireType } from "./wireTypes"

export type Layout<Fields> = {
  readonly id: number
  /** Goes into the checksum, so that two sides with different definitions don't understand each other. */
  readonly crcExtra: number
  readonly fields: { readonly [Name in keyof Fields]-?: WireType<Exclude<Fields[Name], undefined>> }
  /** Of the records, when it isn't the name of the message. */
  readonly type?: MavlinkMessageType
  /** A message that we only send, or only receive. */
  readonly only?: "sent" | "received"
  /** The payload, when it is longer than its last field. */
  readonly length?: number
  /** Where the payload may end when only zeros follow. */
  readonly shortest?: number
  /** Numbers that are always sent and never read. */
  readonly constants?: readonly {
    readonly at: number
    readonly type: WireType<number>
    readonly value: number
  }[]
}

export type Layouts<Messages> = { readonly [Name in keyof Messages]: Layout<Messages[Name]> }
