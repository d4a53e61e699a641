// What the MSP client needs of its surroundings: time, and text as UTF-8.
import type { Scheduler } from "../../contracts/Scheduler"
import type { TextCodec } from "../../contracts/services"
import { browserScheduler } from "../browserScheduler"

export type MspHost = {
  readonly scheduler: Scheduler
  readonly codec: TextCodec
  readonly streaming: {
    /** The decoder keeps an incomplete character for the next chunk. */
    readonly createDecoder: () => Pick<TextCodec, "decode">
  }
}

export const DEFAULT_MSP_HOST: MspHost = Object.freeze({
  scheduler: browserScheduler,
  codec: {
    encode: (text: string) => new TextEncoder().encode(text),
    decode: (bytes: Uint8Array) => new TextDecoder().decode(bytes),
  },
  streaming: {
    createDecoder: () => {
      const decoder = new TextDecoder()
      return { decode: (bytes: Uint8Array) => decoder.decode(bytes, { stream: true }) }
    },
  },
})
