import { spawn } from "node:child_process"

/** The address is one argument of its own; no shell ever reads it. */
const OPENERS: Readonly<Partial<Record<NodeJS.Platform, readonly [string, ...string[]]>>> = {
  darwin: ["open"],
  win32: ["rundll32", "url.dll,FileProtocolHandler"],
}

export function openInSystemBrowser(address: string): void {
  const [opener, ...args] = OPENERS[process.platform] ?? ["xdg-open"]
  const child = spawn(opener, [...args, address], { stdio: "ignore", detached: true })
  child.on("error", failure => console.error(`${address} can't be opened: ${failure.message}`))
  child.unref()
}
