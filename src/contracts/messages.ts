// Everything that a vehicle says to us, and we to it, as plain records. `type` tells which message it is:
//   if (message.type === "HEARTBEAT") show(message.customMode)
// Values are those of the wire, unscaled; the end of a name tells the unit (Mv, Cdeg, Ms).
// A field with a "?" may be left out when sending. In a received message it is always there.
import type { FlightMessages } from "./flightMessages"
import type { LinkMessages } from "./linkMessages"
import type { TelemetryMessages } from "./telemetryMessages"

type MessageFields = LinkMessages & TelemetryMessages & FlightMessages

export type MavlinkMessageType = keyof MessageFields

/** One message by its name: MessageOf<"PARAM_VALUE">. */
export type MessageOf<T extends MavlinkMessageType> = { readonly type: T } & MessageFields[T]

export type MavlinkMessage = { [T in MavlinkMessageType]: MessageOf<T> }[MavlinkMessageType]

export type MavlinkHeader = {
  readonly systemId: number
  readonly componentId: number
  /** Of a received message 0 to 255. Of a sent one the number of the send, which goes on rising. */
  readonly sequence: number
}

/** How far a received frame can be trusted. "unverified": signed, but nobody checked the signature. */
export type FrameAuthentication = "verified" | "unverified" | "unsigned"

/** One message on the link, with its sender. */
export type MavlinkEnvelope = {
  readonly header: MavlinkHeader
  readonly message: MavlinkMessage
  /** The wall clock when the frame was decoded, or handed over for sending. */
  readonly timestampMs: number
  /** Of the whole frame, with its signature. */
  readonly byteLength: number
  /** Only on received messages. */
  readonly authentication?: FrameAuthentication
}

/** Who we are on the link. */
export type GcsIdentity = { readonly systemId: number; readonly componentId: number }

/** Speaks as somebody else, for one message. */
export type MavlinkSendOptions = Partial<GcsIdentity>

export type SigningConfig = {
  /** 32 bytes. Copied: the caller may wipe its own. */
  readonly secretKey: Uint8Array
  /** 0 when absent. */
  readonly linkId?: number
  /** True when absent. */
  readonly enabled?: boolean
  /** Refuses unsigned messages. False when absent. */
  readonly requireSigned?: boolean
  /** Units of 10 microseconds since 2015. */
  readonly clock?: () => number
}

export type SignatureRejection = {
  readonly reason: "bad-signature" | "replay-timestamp" | "timestamp-too-old" | "unsigned"
  readonly systemId: number
  readonly componentId: number
  /** 0 for "unsigned". */
  readonly linkId: number
}
