// Hands an address or a file to the program that the user has chosen for its kind.
import { spawn } from "node:child_process"
import { dirname } from "node:path"

/** The target is one argument of its own; no shell ever reads it. */
const OPENERS: Readonly<Partial<Record<NodeJS.Platform, readonly [string, ...string[]]>>> = {
  darwin: ["open"],
  win32: ["rundll32", "url.dll,FileProtocolHandler"],
}

/** Some openers run as long as what they opened. One that hasn't failed by now has done its work. */
const FAILS_WITHIN_MS = 2000

export function openWithSystem(target: string): Promise<void> {
  const [opener, ...args] = OPENERS[process.platform] ?? ["xdg-open"]
  return new Promise((resolve, reject) => {
    // No pipe: a program that outlives the host would die at its next line of output.
    const child = spawn(opener, [...args, target], { stdio: "ignore", detached: true })
    child.on("error", reject)
    child.on("exit", (code, signal) => {
      if (code === 0) resolve()
      else reject(new Error(`${opener} 异常退出（${code ?? signal}）。`))
    })
    child.unref()
    setTimeout(resolve, FAILS_WITHIN_MS).unref()
  })
}

export function openInSystemBrowser(address: string): void {
  openWithSystem(address).catch(failure => console.error(`${address} can't be opened: ${failure.message}`))
}

export function showInFileBrowser(file: string): void {
  if (process.platform !== "win32") {
    openInSystemBrowser(dirname(file))
    return
  }
  // Explorer wants the quotes after the comma. No path on Windows holds one itself.
  spawn("explorer.exe", [`/select,"${file}"`], {
    stdio: "ignore",
    detached: true,
    windowsVerbatimArguments: true,
  })
    .on("error", failure => console.error(`${file} can't be shown: ${failure.message}`))
    .unref()
}
