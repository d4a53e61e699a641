// What a simulated vehicle answers: messages, each with the sequence number that its frame will carry.
import type { MavlinkMessage } from "../contracts/messages"
import { MAV_SEVERITY } from "../protocol/enumerations"

export type Reply = readonly [sequence: number, message: MavlinkMessage]

const STATUSTEXT_LENGTH = 50

export const notice = (text: string, severity: number = MAV_SEVERITY.INFO): MavlinkMessage => ({
  type: "STATUSTEXT",
  severity,
  text,
  statusId: 0,
  chunkSequence: 0,
})

/** One message holds a short text only. A longer one goes out in pieces, of which the last isn't full. */
export function inPieces(message: MavlinkMessage): MavlinkMessage[] {
  if (message.type !== "STATUSTEXT" || message.text.length <= STATUSTEXT_LENGTH) return [message]
  const pieces: MavlinkMessage[] = []
  const statusId = message.text.length
  for (let at = 0; at <= message.text.length; at += STATUSTEXT_LENGTH) {
    const text = message.text.slice(at, at + STATUSTEXT_LENGTH)
    pieces.push({ ...message, text, statusId, chunkSequence: pieces.length })
  }
  return pieces
}
