// npm start: installs what is missing, builds what has changed, and opens the application. What follows "--" goes to
// the application: npm start -- --user-data-dir=FOLDER
import { buildIfChanged } from "./build.mjs"
import { prepare } from "./prepare.mjs"
import { endWithFailure } from "./run.mjs"

const HOST = new URL("../dist/host/main.js", import.meta.url).href

try {
  await prepare()
  await buildIfChanged()
  // npm goes to the project's folder, but a relative FOLDER counts from where the user is.
  process.chdir(process.env.INIT_CWD ?? ".")
  // Not a process of its own: a terminal that is closed may end this one first, and a child before it has finished.
  await import(HOST)
} catch (failure) {
  endWithFailure(failure)
}
