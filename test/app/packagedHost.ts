// The host as a packaged build starts it, but with a window that a test can reach.
import { DesktopStartup } from "../../src/host/DesktopStartup"
import { readStartOptions } from "../../src/host/startOptions"

const packaged = {
  platform: process.env.PORTABLE_EXECUTABLE_FILE ? "win32" : "linux",
  arch: "x64",
  resourcesFolder: "",
  portableExecutable: process.env.PORTABLE_EXECUTABLE_FILE,
}
const options = readStartOptions(process.argv.slice(2), process.env, process.cwd())
const application = new DesktopStartup({ ...options, packaged }, "1.0.0")
process.on("SIGTERM", () => void application.quit(0))
await application.run()
