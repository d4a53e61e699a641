// All traffic with a vehicle passes here: messages go out numbered and framed, and come in as envelopes.
// While the link is up, the session sends the ground station's heartbeat, by which the vehicle knows that
// somebody watches.

import { joinBytes } from "../basics/bytes"
import { callSafely, ListenerSet } from "../basics/ListenerSet"
import type { Transport, TransportKind, TransportStatus } from "../contracts/link"
import type {
  GcsIdentity,
  MavlinkEnvelope,
  MavlinkHeader,
  MavlinkMessage,
  MavlinkSendOptions,
  SignatureRejection,
  SigningConfig,
} from "../contracts/messages"
import type { Cancellable, Scheduler } from "../contracts/Scheduler"
import { MAV_AUTOPILOT, MAV_STATE, MAV_TYPE } from "./enumerations"
import { headerAt } from "./frame"
import { type EnvelopeToSend, MavlinkCodec } from "./MavlinkCodec"
import { RecordingFrameFilter } from "./RecordingFrameFilter"
import { steadyBeat } from "./steadyBeat"

export const GCS_HEARTBEAT_INTERVAL_MS = 1000

const STREAM_KINDS: readonly TransportKind[] = ["tcp", "native-serial", "web-serial", "web-usb-serial"]
export const DEFAULT_IDENTITY: GcsIdentity = { systemId: 255, componentId: 190 }

const gcsHeartbeat: MavlinkMessage = {
  type: "HEARTBEAT",
  vehicleType: MAV_TYPE.GCS,
  autopilot: MAV_AUTOPILOT.INVALID,
  baseMode: 0,
  customMode: 0,
  systemStatus: MAV_STATE.ACTIVE,
  mavlinkVersion: 3,
}

export type FrameHook = (frame: Uint8Array, timeMs: number) => void

/** Why a message must not leave now, if anything speaks against it. */
export type SendingGuard = (message: MavlinkMessage) => string | undefined

export type MavlinkSessionOptions = {
  /** Each received frame as a recording may hold it: unsigned, and never the signing key. */
  readonly onInboundFrame?: FrameHook
  /** The same for each sent frame. */
  readonly onOutboundFrame?: FrameHook
  /** While it says no, received frames are not cut out: during a download that is a large share of the work. */
  readonly isRecording?: () => boolean
  /** False for none. */
  readonly gcsHeartbeat?: false | { readonly intervalMs?: number }
  /** The platform's own clock when absent. Its heartbeat goes on in a hidden window. */
  readonly scheduler?: Pick<Scheduler, "nowUnixMs" | "repeat">
}

/** A codec of another kind can neither sign nor clean frames for a recording. */
export type LinkCodec = {
  encode(envelope: EnvelopeToSend): Uint8Array
  push(bytes: Uint8Array): readonly MavlinkEnvelope[]
  reset(): void
}

export class MavlinkSession {
  readonly #transport: Transport
  readonly #codec: LinkCodec
  readonly #signingCodec: MavlinkCodec | undefined
  readonly #gcsIdentity: GcsIdentity
  readonly #options: MavlinkSessionOptions
  readonly #clock: Pick<Scheduler, "nowUnixMs" | "repeat">
  readonly #messageListeners = new ListenerSet<MavlinkEnvelope>()
  readonly #sentMessageListeners = new ListenerSet<MavlinkEnvelope>()
  readonly #headerListeners = new ListenerSet<MavlinkHeader>()
  readonly #statusListeners = new ListenerSet<TransportStatus>()
  readonly #inboundRecording = new RecordingFrameFilter()
  readonly #outboundRecording = new RecordingFrameFilter()
  readonly #headers = new RecordingFrameFilter()
  #transportSubscriptions: readonly (() => void)[] = []
  #heartbeatTimer: Cancellable | undefined
  #refuse: SendingGuard = () => undefined
  #sequence = 0

  constructor(
    transport: Transport,
    codec: LinkCodec,
    identity: GcsIdentity = DEFAULT_IDENTITY,
    options: MavlinkSessionOptions = {},
  ) {
    this.#transport = transport
    this.#codec = codec
    this.#signingCodec = codec instanceof MavlinkCodec ? codec : undefined
    this.#gcsIdentity = identity
    this.#options = options
    this.#clock = options.scheduler ?? { nowUnixMs: Date.now, repeat: steadyBeat }
    this.#transportSubscriptions = [
      transport.onFrame(bytes => this.#receive(bytes)),
      transport.onStatus(status => this.#followStatus(status)),
    ]
  }

  startGcsHeartbeat(): void {
    const { gcsHeartbeat: wanted } = this.#options
    if (wanted === false || this.#heartbeatTimer) return
    // A beat that falls due while the link breaks is no error: the status tells of it.
    const beat = () => void this.send(gcsHeartbeat).catch(() => {})
    this.#heartbeatTimer = this.#clock.repeat(beat, wanted?.intervalMs ?? GCS_HEARTBEAT_INTERVAL_MS)
    beat()
  }

  stopGcsHeartbeat(): void {
    this.#heartbeatTimer?.cancel()
    this.#heartbeatTimer = undefined
  }

  /** Who we are on this link. */
  get identity(): GcsIdentity {
    return this.#gcsIdentity
  }

  /** Nobody is at its other end but a simulated vehicle. */
  get isSimulated(): boolean {
    return this.#transport.kind === "mock"
  }

  getTransportStatus(): TransportStatus {
    return this.#transport.getStatus()
  }

  connect(): Promise<void> {
    return this.#transport.connect()
  }

  disconnect(): Promise<void> {
    return this.#transport.disconnect()
  }

  /** Asked before each message, whoever sends it. What is refused fails with the guard's words. */
  guardSending(refuse: SendingGuard): void {
    this.#refuse = refuse
  }

  /** Done when the link has taken the bytes. Messages leave in the order of the calls. */
  async send(message: MavlinkMessage, as: MavlinkSendOptions = {}): Promise<void> {
    await this.#transport.send(this.#frame(message, as))
  }

  /** In one write where the link is a stream of bytes. Elsewhere one by one: a vehicle may cut a long packet. */
  async sendTogether(messages: readonly MavlinkMessage[]): Promise<void> {
    const frames = messages.map(message => this.#frame(message, {}))
    const writes = STREAM_KINDS.includes(this.#transport.kind) ? [joinBytes(frames)] : frames
    await Promise.all(writes.map(bytes => this.#transport.send(bytes)))
  }

  /** Numbers the message, and tells all who want to know what is sent. */
  #frame(message: MavlinkMessage, as: MavlinkSendOptions): Uint8Array {
    const refusal = this.#refuse(message)
    if (refusal !== undefined) throw new Error(refusal)
    const envelope = {
      header: {
        systemId: as.systemId ?? this.#gcsIdentity.systemId,
        componentId: as.componentId ?? this.#gcsIdentity.componentId,
        sequence: this.#sequence++,
      },
      message,
      timestampMs: this.#clock.nowUnixMs(),
    }
    const frame = this.#codec.encode(envelope)
    if (message.type !== "SETUP_SIGNING")
      this.#record(frame, this.#outboundRecording, this.#options.onOutboundFrame)
    if (this.#sentMessageListeners.size > 0)
      this.#sentMessageListeners.tell(withoutKey({ ...envelope, byteLength: frame.length }))
    return frame
  }

  onMessage(listener: (envelope: MavlinkEnvelope) => void): () => void {
    return this.#messageListeners.add(listener)
  }

  onSentMessage(listener: (envelope: MavlinkEnvelope) => void): () => void {
    return this.#sentMessageListeners.add(listener)
  }

  /** Of every valid frame received, also of messages that we don't know: only all of them show what got lost. */
  onFrameHeader(listener: (header: MavlinkHeader) => void): () => void {
    return this.#headerListeners.add(listener)
  }

  /** Calls at once with the current status, then with each new one. */
  onStatus(listener: (status: TransportStatus) => void): () => void {
    const remove = this.#statusListeners.add(listener)
    callSafely(listener, this.#transport.getStatus())
    return remove
  }

  /** `undefined` switches signing off. */
  setSigningConfig(config: SigningConfig | undefined): void {
    this.#signingCodec?.setSigningConfig(config)
  }

  supportsSigning(): boolean {
    return this.#signingCodec !== undefined
  }

  getSignatureRejectionCount(): number {
    return this.#signingCodec?.getSignatureRejectionCount() ?? 0
  }

  /** There is one handler; a new one replaces it. Returns what removes it. */
  onSignatureRejection(handler: (rejection: SignatureRejection) => void): () => void {
    this.#signingCodec?.setSignatureRejectionHandler(handler)
    return () => this.#signingCodec?.setSignatureRejectionHandler(undefined)
  }

  /** Ends the session for good, but leaves the link as it is: disconnect first. */
  destroy(): void {
    this.stopGcsHeartbeat()
    this.setSigningConfig(undefined)
    this.#inboundRecording.reset()
    this.#outboundRecording.reset()
    for (const stop of this.#transportSubscriptions) stop()
    this.#transportSubscriptions = []
    this.#codec.reset()
  }

  #receive(bytes: Uint8Array): void {
    if (this.#options.isRecording?.() ?? true)
      this.#record(bytes, this.#inboundRecording, this.#options.onInboundFrame)
    else this.#inboundRecording.reset()
    if (this.#headerListeners.size > 0)
      this.#headers.scan(bytes, (buffer, at) => this.#headerListeners.tell(headerAt(buffer, at)))
    else this.#headers.reset()
    for (const envelope of this.#codec.push(bytes)) this.#messageListeners.tell(withoutKey(envelope))
  }

  #record(bytes: Uint8Array, filter: RecordingFrameFilter, hook: FrameHook | undefined): void {
    if (!hook) return
    const frames = this.#signingCodec ? filter.push(bytes) : [bytes]
    for (const frame of frames) hook(frame, this.#clock.nowUnixMs())
  }

  #followStatus(status: TransportStatus): void {
    if (status.kind === "connected") this.startGcsHeartbeat()
    else this.stopGcsHeartbeat()
    this.#statusListeners.tell(status)
  }
}

/** Listeners show and store what they hear, so the signing key stays here. */
function withoutKey(envelope: MavlinkEnvelope): MavlinkEnvelope {
  const { message } = envelope
  if (message.type !== "SETUP_SIGNING") return envelope
  return { ...envelope, message: { ...message, secretKey: new Uint8Array(32).fill(0xff) } }
}
