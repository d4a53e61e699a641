// A TCP port that answers nobody: whoever connects waits until he gives up. Behind it stands a program that is
// stopped while its short queue of callers is full.
import { spawn } from "node:child_process"
import { once } from "node:events"
import { connect } from "node:net"

export type DeafPort = { readonly port: number; readonly close: () => void }

const PROGRAM = `require("net").createServer().listen(0, "127.0.0.1", 1, function () {
  console.log(this.address().port)
})`
/** The queue of one, and one more that the system lets in. */
const CALLERS = 2

export async function openDeafPort(): Promise<DeafPort> {
  const program = spawn(process.execPath, ["-e", PROGRAM], { stdio: ["ignore", "pipe", "inherit"] })
  const [line] = await once(program.stdout, "data")
  const port = Number(line)
  program.kill("SIGSTOP")
  const callers = Array.from({ length: CALLERS }, () => connect(port, "127.0.0.1"))
  await Promise.all(callers.map(caller => once(caller, "connect")))
  return {
    port,
    close: () => {
      for (const caller of callers) caller.destroy()
      program.kill("SIGKILL")
    },
  }
}
