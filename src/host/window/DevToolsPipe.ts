// Speaks with the browser over its debugging pipe: JSON messages, each ended by a zero byte. Unlike a debugging
// port, the pipe can be reached by nobody else.
import type { Readable, Writable } from "node:stream"
import type { Protocol } from "../../../node_modules/playwright-core/types/protocol"

type Commands = Protocol.CommandParameters
type Results = Protocol.CommandReturnValues
type Events = Protocol.Events
/**
 * An event carries a method, and a reply carries the id of its command with either a result or an
 * error.
 */
type Answer = {
  readonly id?: number
  readonly result?: unknown
  readonly error?: { readonly message: string }
  readonly method?: string
  readonly params?: unknown
  readonly sessionId?: string
}
/**
 * Taking `never` lets commands with different result types share one map.
 */
type Pending = { readonly resolve: (result: never) => void; readonly reject: (failure: Error) => void }

/** Commands and events of one page, or of the browser as a whole. */
export type DevToolsSession = {
  readonly send: <Name extends keyof Commands>(
    name: Name,
    ...params: Record<string, never> extends Commands[Name] ? [Commands[Name]?] : [Commands[Name]]
  ) => Promise<Results[Name]>
  readonly on: <Name extends keyof Events>(name: Name, listener: (event: Events[Name]) => void) => void
  /** Of a target that this session has attached to. */
  readonly child: (sessionId: string) => DevToolsSession
}

export class DevToolsPipe {
  readonly #writing: Writable
  readonly #pending = new Map<number, Pending>()
  readonly #listeners = new Map<string, ((event: never) => void)[]>()
  /**
   * Pieces of a message whose closing zero byte hasn't come yet.
   */
  #unread: Buffer[] = []
  #lastId = 0
  #closed = false

  constructor(writing: Writable, reading: Readable) {
    this.#writing = writing
    reading.on("data", (chunk: Buffer) => this.#read(chunk))
    reading.on("close", () => this.#close())
    // The browser's end is reported once, by its process.
    for (const stream of [writing, reading]) stream.on("error", () => this.#close())
  }

  session(sessionId?: string): DevToolsSession {
    return {
      send: (name, ...[params]) =>
        new Promise((resolve, reject) => {
          // No reply can come any more, so a command sent now would wait forever.
          if (this.#closed) return reject(new Error(`The browser has ended before ${name}.`))
          this.#lastId += 1
          this.#pending.set(this.#lastId, { resolve, reject })
          // Without a session, JSON.stringify leaves the undefined sessionId out, and the command
          // goes to the browser as a whole.
          this.#writing.write(`${JSON.stringify({ id: this.#lastId, method: name, params, sessionId })}\0`)
        }),
      on: (name, listener) => {
        const key = listenerKey(name, sessionId)
        // A new array instead of a push, so a listener added while an event is being handed out
        // first hears the next one.
        this.#listeners.set(key, [...(this.#listeners.get(key) ?? []), listener])
      },
      child: id => this.session(id),
    }
  }

  /**
   * Chunks end anywhere. With `{"id":1}`, a zero byte and `{"id"` in one chunk, the first message
   * is received and the rest waits in #unread. Text is decoded only once whole, or a character
   * split between two chunks would be garbled.
   */
  #read(chunk: Buffer): void {
    let start = 0
    for (;;) {
      const end = chunk.indexOf(0, start)
      this.#unread.push(chunk.subarray(start, end < 0 ? undefined : end))
      if (end < 0) return
      const message = JSON.parse(Buffer.concat(this.#unread).toString()) as Answer
      this.#unread = []
      this.#receive(message)
      start = end + 1
    }
  }

  #receive({ id, result, error, method, params, sessionId }: Answer): void {
    if (method !== undefined) {
      for (const listener of this.#listeners.get(listenerKey(method, sessionId)) ?? [])
        listener(params as never)
      return
    }
    // Ids begin at 1, so a message without one finds nothing under 0 and is dropped.
    const pending = this.#pending.get(id ?? 0)
    this.#pending.delete(id ?? 0)
    if (error) pending?.reject(new Error(error.message))
    else pending?.resolve(result as never)
  }

  /**
   * May run several times, as an error and a close can both arrive; later runs find nothing
   * pending.
   */
  #close(): void {
    this.#closed = true
    for (const { reject } of this.#pending.values()) reject(new Error("The browser has ended."))
    this.#pending.clear()
  }
}

/**
 * Browser-wide keys begin with the space, so they never match those of a page's session.
 */
function listenerKey(name: string, sessionId = ""): string {
  return `${sessionId} ${name}`
}
