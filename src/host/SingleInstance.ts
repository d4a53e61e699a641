// One host runs per user-data folder. The first one leaves a note there that says how to reach it; a second one
// reads the note, asks the first to show its window, and ends.
import { randomBytes, randomUUID } from "node:crypto"
import { link, readFile, rename, rm, writeFile } from "node:fs/promises"
import { connect, createServer, type Server } from "node:net"
import { join } from "node:path"
import { setTimeout as pause } from "node:timers/promises"
import { listen } from "./web/listen"

type Note = { readonly port: number; readonly secret: string; readonly processId: number }

/** So long a second start waits for a first one that is busy, or just about to end. */
const PATIENCE_MS = 5000
const RETRY_MS = 100
const DONE = "shown"

export class SingleInstance {
  readonly #noteFile: string
  readonly #server: Server
  readonly #note: string

  private constructor(noteFile: string, server: Server, note: string) {
    this.#noteFile = noteFile
    this.#server = server
    this.#note = note
  }

  /**
   * Nothing when another host runs already; that one has been asked to show its window. `onSecondStart` returns false
   * when this host is ending, and the second one takes over.
   */
  static async claim(folder: string, onSecondStart: () => boolean): Promise<SingleInstance | undefined> {
    const noteFile = join(folder, "running.json")
    const secret = randomBytes(32).toString("hex")
    const server = createServer(socket => {
      socket.on("error", () => undefined)
      socket.once("data", asked => {
        socket.end(asked.toString() === secret && onSecondStart() ? DONE : "")
      })
    })
    const port = await listen(server, 0)
    const note = JSON.stringify({ port, secret, processId: process.pid } satisfies Note)
    const deadline = performance.now() + PATIENCE_MS
    while (!(await leaveNote(noteFile, note))) {
      const found = await readFile(noteFile, "utf8").catch(() => "")
      const first = await askToShow(found)
      if (first === "shown") {
        server.close()
        return undefined
      }
      if (first === "gone") await removeNote(noteFile, found)
      else if (performance.now() < deadline) await pause(RETRY_MS)
      else throw new Error("The application runs already, but does not answer: end it, then start again.")
    }
    return new SingleInstance(noteFile, server, note)
  }

  async release(): Promise<void> {
    this.#server.close()
    await removeNote(this.#noteFile, this.#note)
  }
}

/** False when there is a note already. It appears whole or not at all, so nobody reads half of it. */
async function leaveNote(noteFile: string, note: string): Promise<boolean> {
  const draft = `${noteFile}.${randomUUID()}`
  const options = { mode: 0o600, flag: "wx" }
  await writeFile(draft, note, options)
  try {
    await link(draft, noteFile).catch(failure => {
      if (failure.code === "EEXIST") throw failure
      // Some memory sticks know no links.
      return writeFile(noteFile, note, options)
    })
    return true
  } catch (failure) {
    if ((failure as NodeJS.ErrnoException).code !== "EEXIST") throw failure
    return false
  } finally {
    await rm(draft, { force: true })
  }
}

/** Removes this very note. One that another start has put there meanwhile goes back to its place. */
async function removeNote(noteFile: string, note: string): Promise<void> {
  const aside = `${noteFile}.${randomUUID()}`
  try {
    await rename(noteFile, aside)
    if ((await readFile(aside, "utf8")) !== note) await link(aside, noteFile)
  } catch {
    // Somebody else was quicker.
  }
  await rm(aside, { force: true })
}

/** "gone": it has ended without removing its note. */
async function askToShow(note: string): Promise<"shown" | "gone" | "busy"> {
  let parsed: Note
  try {
    parsed = JSON.parse(note)
  } catch {
    return "gone"
  }
  const { port, secret, processId } = parsed
  const answer = await new Promise<string | undefined>(resolve => {
    const socket = connect({ host: "127.0.0.1", port })
    let text = ""
    socket.setTimeout(PATIENCE_MS, () => socket.destroy())
    socket.on("connect", () => socket.write(secret))
    socket.on("data", chunk => {
      text += chunk
    })
    socket.on("error", () => resolve(undefined))
    socket.on("close", () => resolve(text))
  })
  if (answer === DONE) return "shown"
  return answer === undefined || !isRunning(processId) ? "gone" : "busy"
}

function isRunning(processId: number): boolean {
  try {
    process.kill(processId, 0)
    return true
  } catch (failure) {
    return (failure as NodeJS.ErrnoException).code === "EPERM"
  }
}
