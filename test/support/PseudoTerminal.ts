// A serial port that is not there: the system sees a terminal at `path`, and whoever opens it talks to this end.
// The command "script" makes the terminal. It is part of util-linux, which every Debian system has.
import { type ChildProcessByStdio, spawn } from "node:child_process"
import { once } from "node:events"
import type { Readable, Writable } from "node:stream"

export class PseudoTerminal {
  readonly path: string
  readonly #script: ChildProcessByStdio<Writable, Readable, null>

  private constructor(path: string, script: ChildProcessByStdio<Writable, Readable, null>) {
    this.path = path
    this.#script = script
  }

  static async open(): Promise<PseudoTerminal> {
    // "raw": bytes pass as they are, and nothing comes back as an echo.
    const holdOpen = "stty raw -echo; tty; exec sleep 1000000"
    const script = spawn("script", ["--quiet", "--flush", "--command", holdOpen, "/dev/null"], {
      stdio: ["pipe", "pipe", "inherit"],
    })
    const failed = once(script, "error").then(([failure]) => {
      throw new Error(`A serial port can't be made: install util-linux, which brings "script" (${failure})`)
    })
    const [path] = await Promise.race([once(script.stdout, "data"), failed])
    return new PseudoTerminal(String(path).trim(), script)
  }

  /** Calls with each piece that the port's user sends. */
  onData(listener: (bytes: Uint8Array) => void): void {
    this.#script.stdout.on("data", listener)
  }

  send(bytes: Uint8Array): void {
    this.#script.stdin.write(bytes)
  }

  /** Like pulling the cable. */
  close(): void {
    this.#script.kill("SIGKILL")
  }
}
