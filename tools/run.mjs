// Runs one command of a longer job, with its output in the terminal.
import { spawn } from "node:child_process"
import { fileURLToPath } from "node:url"

const ROOT = fileURLToPath(new URL("..", import.meta.url))

/** A step that failed has told why by itself; callers add nothing but its name. */
export class StepFailed extends Error {}

/** The command runs in the project's folder. Rejects when it fails. */
export async function run(step, command, args) {
  const started = performance.now()
  console.log(`> ${step}`)
  const code = await new Promise((resolve, reject) => {
    const options = { cwd: ROOT, stdio: "inherit" }
    // On Windows npm is a script, and only a shell can run it. All words here are our own, and hold no blanks.
    const child =
      process.platform === "win32" && command === "npm"
        ? spawn([command, ...args].join(" "), { ...options, shell: true })
        : spawn(command === "node" ? process.execPath : command, args, options)
    child.once("error", reject)
    child.once("exit", (exitCode, signal) => resolve(exitCode ?? signal))
  })
  if (code !== 0) throw new StepFailed(`Could not ${step} (${code}).`)
  console.log(`  ${((performance.now() - started) / 1000).toFixed(1)} s`)
}

/** Ends the command: with the sentence alone for a failure that explains itself. */
export function endWithFailure(failure) {
  console.error(failure instanceof StepFailed ? failure.message : failure)
  process.exit(1)
}
