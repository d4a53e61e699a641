// Single questions and answers. An unanswered request is sent again, unchanged and under the same number: the
// vehicle then knows that it has done the work already and only repeats its answer.
import type { MessageOf } from "../../contracts/messages"
import type { Scheduler } from "../../contracts/Scheduler"
import type { MessageLink } from "../../contracts/services"
import type { VehicleIdentity } from "../../contracts/vehicle"
import { MAV_FTP_OPCODE } from "../../protocol/enumerations"
import { MavftpRequestError, MavftpTimeoutError } from "./errors"
import { decodeFtpPayload, encodeFtpPayload, type FtpPayload } from "./payload"

const SHORTEST_PATIENCE_MS = 500
/** A card may take longer for a single answer, and says nothing of the link with it. */
const SLOWEST_LINK_MS = 1000
/** So many times a request may get lost. */
const SENDINGS = 6
/** More than a vehicle sends in one burst. */
const LONGEST_BURST_PACKETS = 1024

export type FtpLink = {
  readonly scheduler: Scheduler
  readonly session: Pick<MessageLink, "send">
  readonly getVehicle: () => VehicleIdentity | undefined
}

export type FtpRequest = Pick<FtpPayload, "opcode"> &
  Partial<Pick<FtpPayload, "session" | "size" | "offset" | "data">>

type ResponseWaiter = {
  readonly seqNumber: number
  readonly reqOpcode: number
  readonly settle: (outcome: FtpPayload | Error) => void
}

export class FtpRequests {
  readonly #link: FtpLink
  readonly #waiters = new Set<ResponseWaiter>()
  #sequence = 0
  #lastTransferActivityAtMs = 0
  /** What the vehicle took for its last answer, or from one packet of a burst to the next. */
  #answerMs = 0
  #wasRepeated = false

  constructor(link: FtpLink) {
    this.#link = link
  }

  /** When the last request left or the last piece of a file came in; 0 before the first. */
  get lastTransferActivityAtMs(): number {
    return this.#lastTransferActivityAtMs
  }

  /**
   * After such a silence something got lost. Over a slow radio it is longer: repetitions, and their answers, would
   * only fill it.
   */
  get patienceMs(): number {
    return Math.max(SHORTEST_PATIENCE_MS, 3 * this.#answerMs)
  }

  /** Sends a request and waits for its answer. A refusal fails with a MavftpRequestError. */
  async send(request: FtpRequest, timeoutMs: number): Promise<FtpPayload> {
    const message = this.#build(request)
    const seqNumber = this.#sequence
    this.#sequence = (seqNumber + 1) % 0x10000
    const firstSentAtMs = this.#lastTransferActivityAtMs
    let sentAtMs = firstSentAtMs
    return new Promise((resolve, reject) => {
      const { scheduler, session } = this.#link
      const transmit = () => {
        sentAtMs = scheduler.nowMs()
        session
          .send(message)
          .catch((error: unknown) =>
            waiter.settle(error instanceof Error ? error : new Error("Unknown MAVFTP send error.")),
          )
      }
      const { patienceMs } = this
      const resend = scheduler.repeat(transmit, patienceMs)
      const limitMs = Math.max(timeoutMs, SENDINGS * patienceMs)
      const late = new MavftpTimeoutError(`Timed out waiting for MAVFTP response after ${limitMs}ms.`)
      const timer = scheduler.schedule(() => waiter.settle(late), limitMs)
      const waiter: ResponseWaiter = {
        seqNumber: (seqNumber + 1) % 0x10000,
        reqOpcode: request.opcode,
        settle: outcome => {
          if (!this.#waiters.delete(waiter)) return
          resend.cancel()
          timer.cancel()
          if (outcome instanceof Error) return reject(outcome)
          // One request got lost. Where every one is repeated, the answers come late.
          const isRepeated = sentAtMs > firstSentAtMs
          this.#noteAnswer(this.#wasRepeated ? firstSentAtMs : sentAtMs)
          this.#wasRepeated = isRepeated
          if (outcome.opcode === MAV_FTP_OPCODE.ACK) resolve(outcome)
          else reject(MavftpRequestError.from(outcome))
        },
      }
      this.#waiters.add(waiter)
      transmit()
    })
  }

  /** Asks for a stream of packets. They come to whoever looks at the result of receive(). */
  async startBurst(request: Omit<FtpRequest, "opcode">): Promise<void> {
    const message = this.#build({ ...request, opcode: MAV_FTP_OPCODE.BURST_READ_FILE })
    this.#sequence = (this.#sequence + 1) % 0x10000
    await this.#link.session.send(message)
  }

  /**
   * To be called when a burst fell silent. The vehicle numbered packets that never arrived, and would take a
   * request with one of their numbers for the repetition of an old one.
   */
  skipLostPackets(): void {
    this.#sequence = (this.#sequence + LONGEST_BURST_PACKETS) % 0x10000
  }

  /** Hands an answer to whoever waits for it, and returns it. */
  receive(message: Pick<MessageOf<"FILE_TRANSFER_PROTOCOL">, "payload">): FtpPayload {
    const reply = decodeFtpPayload(message.payload)
    const isBurst = reply.reqOpcode === MAV_FTP_OPCODE.BURST_READ_FILE
    if (isBurst) {
      this.#noteAnswer(this.#lastTransferActivityAtMs)
      this.#lastTransferActivityAtMs = this.#link.scheduler.nowMs()
    }
    // After a packet of a burst the vehicle has already taken the number that follows.
    this.#adoptServerSequence(isBurst ? reply.seqNumber + 1 : reply.seqNumber)
    for (const waiter of [...this.#waiters])
      if (waiter.seqNumber === reply.seqNumber && waiter.reqOpcode === reply.reqOpcode) waiter.settle(reply)
    return reply
  }

  rejectAll(error: Error): void {
    for (const waiter of [...this.#waiters]) waiter.settle(error)
  }

  /** One quick answer doesn't make a slow link quick. */
  #noteAnswer(askedAtMs: number): void {
    const answerMs = Math.min(this.#link.scheduler.nowMs() - askedAtMs, SLOWEST_LINK_MS)
    this.#answerMs = Math.max(answerMs, 0.75 * this.#answerMs)
  }

  #build({ opcode, session = 0, size, offset = 0, data = new Uint8Array() }: FtpRequest) {
    const vehicle = this.#link.getVehicle()
    if (!vehicle) throw new Error("MAVFTP requires an identified vehicle.")
    this.#lastTransferActivityAtMs = this.#link.scheduler.nowMs()
    return {
      type: "FILE_TRANSFER_PROTOCOL",
      targetNetwork: 0,
      targetSystem: vehicle.systemId,
      targetComponent: vehicle.componentId,
      payload: encodeFtpPayload({
        seqNumber: this.#sequence,
        session,
        opcode,
        size: size ?? data.length,
        reqOpcode: 0,
        burstComplete: false,
        offset,
        data,
      }),
    } as const
  }

  /** The next request carries the highest number that either side has used. */
  #adoptServerSequence(seqNumber: number): void {
    const ahead = (seqNumber - this.#sequence) & 0xffff
    if (ahead < 0x8000) this.#sequence = seqNumber & 0xffff
  }
}
