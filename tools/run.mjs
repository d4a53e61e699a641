// Runs one command of a longer job, with its output in the terminal or, where that is much and of no use, only when it fails.
import { spawn } from "node:child_process"
import { fileURLToPath } from "node:url"

const ROOT = fileURLToPath(new URL("..", import.meta.url))

/** A step that failed has told why by itself; callers add nothing but its name. */
export class StepFailed extends Error {}

/** The command runs in the project's folder. Rejects when it fails. A quiet one can ask the user nothing. */
export async function run(step, command, args, { quiet = false } = {}) {
  const started = performance.now()
  console.log(`> ${step}`)
  const code = await new Promise((resolve, reject) => {
    const options = { cwd: ROOT, stdio: quiet ? ["ignore", "pipe", "pipe"] : "inherit" }
    // On Windows npm is a script, and only a shell can run it. All words here are our own, and hold no blanks.
    const child =
      process.platform === "win32" && command === "npm"
        ? spawn([command, ...args].join(" "), { ...options, shell: true })
        : spawn(command === "node" ? process.execPath : command, args, options)
    const output = []
    for (const stream of [child.stdout, child.stderr]) stream?.on("data", text => output.push(text))
    child.once("error", reject)
    child.once("close", (exitCode, signal) => {
      if (exitCode !== 0) process.stderr.write(Buffer.concat(output))
      resolve(exitCode ?? signal)
    })
  })
  if (code !== 0) throw new StepFailed(`Could not ${step} (${code}).`)
  console.log(`  ${((performance.now() - started) / 1000).toFixed(1)} s`)
}

/** Ends the command: with the sentence alone for a failure that explains itself. */
export function endWithFailure(failure) {
  console.error(failure instanceof StepFailed ? failure.message : failure)
  process.exit(1)
}
