// npm start: installs what is missing, builds what has changed, and opens the application. What follows "--" goes to
// the application: npm start -- --user-data-dir=FOLDER
import { spawn } from "node:child_process"
import { fileURLToPath } from "node:url"
import { buildIfChanged } from "./build.mjs"
import { prepare } from "./prepare.mjs"
import { endWithFailure } from "./run.mjs"

const HOST = fileURLToPath(new URL("../dist/host/main.js", import.meta.url))

try {
  await prepare()
  await buildIfChanged()
  const host = spawn(process.execPath, [HOST, ...process.argv.slice(2)], {
    stdio: "inherit",
    // npm goes to the project's folder, but a relative FOLDER counts from where the user is.
    cwd: process.env.INIT_CWD ?? process.cwd(),
  })
  // Ctrl+C reaches the application by itself; it ends in order, and this command with it.
  process.on("SIGINT", () => undefined)
  process.on("SIGTERM", () => host.kill("SIGTERM"))
  host.on("exit", code => process.exit(code ?? 1))
} catch (failure) {
  endWithFailure(failure)
}
