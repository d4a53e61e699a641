// The board's command line, which shares its port with MSP: "#" enters it, and it prints a prompt whenever it is
// ready for a command.

import { sleepOn } from "../../basics/deadlines"
import type { Transport } from "../../contracts/link"
import type { Scheduler } from "../../contracts/Scheduler"
import type { MspHost } from "./MspHost"

export type CliCaptureOptions = {
  readonly enterTimeoutMs?: number
  readonly captureTimeoutMs?: number
  readonly quietMs?: number
}

const PROMPT = "# "
const POLL_MS = 50

/** All that the board prints in answer to the command. However this ends, it leaves the command line again. */
export async function captureCliOutput(
  io: Pick<Transport, "send" | "onFrame">,
  command: string,
  { scheduler, codec, streaming }: MspHost,
  { enterTimeoutMs = 3000, captureTimeoutMs = 15_000, quietMs = 400 }: CliCaptureOptions = {},
): Promise<string> {
  const decoder = streaming.createDecoder()
  const send = async (keys: string) => io.send(codec.encode(keys))
  let text = ""
  let heardMs = scheduler.nowMs()
  const stopListening = io.onFrame(bytes => {
    text += decoder.decode(bytes)
    heardMs = scheduler.nowMs()
  })
  // Quiet alone may be a pulled cable, and the prompt alone may be the beginning of a comment.
  const isComplete = () => text.endsWith(PROMPT) && scheduler.nowMs() - heardMs > quietMs
  try {
    await send("#")
    await waitUntil(scheduler, () => text.includes(PROMPT), enterTimeoutMs, "the Betaflight CLI prompt")
    text = ""
    await send(`${command}\r\n`)
    await waitUntil(scheduler, isComplete, captureTimeoutMs, `the output of "${command}"`)
    return text
  } finally {
    await send("exit noreboot\r\n").catch(() => {})
    stopListening()
  }
}

/** For saving: without the echo of the command before it and the prompt after it. */
export function cleanCliOutput(text: string, command: string): string {
  const lines = text.split(/\r?\n/)
  const first = lines.findIndex(line => !["", command].includes(line.trim()))
  const last = lines.findLastIndex(line => !["", "#"].includes(line.trim()))
  return `${first < 0 ? "" : lines.slice(first, last + 1).join("\r\n")}\r\n`
}

async function waitUntil(
  scheduler: Scheduler,
  holds: () => boolean,
  limitMs: number,
  description: string,
): Promise<void> {
  const deadlineMs = scheduler.nowMs() + limitMs
  while (!holds()) {
    if (scheduler.nowMs() > deadlineMs) throw new Error(`Timed out waiting for ${description}.`)
    await sleepOn(scheduler, POLL_MS)
  }
}
