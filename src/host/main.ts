// The desktop process. It owns what a page may not touch: the window, serial ports, sockets and files.
import { fileURLToPath } from "node:url"
import { version } from "../../package.json"
import { DesktopStartup } from "./DesktopStartup"
import { readStartOptions } from "./startOptions"

// Built, this file is dist/host/main.js.
const applicationFolder = fileURLToPath(new URL("../..", import.meta.url))
const options = readStartOptions(process.argv.slice(2), process.env, applicationFolder)
const application = new DesktopStartup(options, version)

for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"] as const) {
  process.on(signal, () => void application.quit(0))
}

await application.run()
