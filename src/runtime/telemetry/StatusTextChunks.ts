// Long texts of the vehicle arrive in pieces of 50 characters, sometimes out of order, sometimes not all of them.
// This joins them again. Nothing here runs by itself: an unfinished text comes out when the next one arrives.
import type { MessageOf } from "../../contracts/messages"

const PIECE_LENGTH = 50
const MAX_TEXTS = 16
const MAX_PIECES = 32
const STALE_AFTER_MS = 2000

export type JoinedText = { readonly severity: number; readonly text: string }

type OpenText = {
  readonly severity: number
  readonly startedAtMs: number
  readonly pieces: Map<number, string>
}

export class StatusTextChunks {
  /** In the order in which they began. Two components may use the same number at the same time. */
  readonly #open = new Map<string, OpenText>()

  /** Takes one message and returns the texts that are ready now, the oldest first. */
  add(message: MessageOf<"STATUSTEXT">, componentId: number, nowMs: number): readonly JoinedText[] {
    const ready = this.flushStale(nowMs)
    const { severity, text, statusId, chunkSequence } = message
    if (statusId === 0) return [...ready, { severity, text }]

    const key = `${componentId}:${statusId}`
    if (!this.#open.has(key) && this.#open.size >= MAX_TEXTS) {
      const [oldest] = this.#open.keys()
      if (oldest !== undefined) ready.push(...this.flush(oldest))
    }
    const open = this.#open.get(key) ?? { severity, startedAtMs: nowMs, pieces: new Map() }
    this.#open.set(key, open)
    open.pieces.set(chunkSequence, text)
    const isLastPiece = text.length < PIECE_LENGTH
    if (isLastPiece || open.pieces.size > MAX_PIECES) ready.push(...this.flush(key))
    return ready
  }

  flushStale(nowMs: number): JoinedText[] {
    return [...this.#open]
      .filter(([, { startedAtMs }]) => nowMs - startedAtMs > STALE_AFTER_MS)
      .flatMap(([key]) => this.flush(key))
  }

  /** Ends one text with the pieces that did arrive. */
  flush(key: string): readonly JoinedText[] {
    const open = this.#open.get(key)
    if (!open) return []
    this.#open.delete(key)
    const text = [...open.pieces]
      .sort(([a], [b]) => a - b)
      .map(([, piece]) => piece)
      .join("")
    return text === "" ? [] : [{ severity: open.severity, text }]
  }

  clear(): void {
    this.#open.clear()
  }
}
