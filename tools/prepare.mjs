// What every command needs first: the packages, and a browser that shows the window and runs the tests.
import { execFileSync } from "node:child_process"
import { createHash } from "node:crypto"
import { existsSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { fileURLToPath } from "node:url"
import { findBrowser } from "./findBrowser.mjs"
import { run, StepFailed } from "./run.mjs"

const PACKAGES = fileURLToPath(new URL("../node_modules", import.meta.url))
const INSTALLED_FROM = join(PACKAGES, ".installed-from")
const PACKAGE_LOCK = fileURLToPath(new URL("../package-lock.json", import.meta.url))

export async function prepare() {
  await installPackages()
  await installBrowser()
}

async function installPackages() {
  const wanted = createHash("sha256").update(readFileSync(PACKAGE_LOCK)).digest("hex")
  const installed = existsSync(INSTALLED_FROM) ? readFileSync(INSTALLED_FROM, "utf8") : undefined
  if (installed === wanted) return
  // "ci" starts from nothing. Where packages stand already, only the differences are wanted.
  const command = existsSync(PACKAGES) ? "install" : "ci"
  await run("install the packages", "npm", [command, "--no-audit", "--no-fund"])
  writeFileSync(INSTALLED_FROM, wanted)
}

async function installBrowser() {
  if (findBrowser()) return
  if (process.platform === "linux" && process.getuid() === 0 && hasCommand("apt-get")) {
    await run("look for Chromium", "apt-get", ["update", "-qq"])
    // The second package lets the browser's own dialogs speak Chinese.
    const packages = ["chromium", "chromium-l10n"]
    await run("install Chromium", "apt-get", ["install", "-y", "-qq", "--no-install-recommends", ...packages])
  }
  if (!findBrowser()) {
    throw new StepFailed("Install Chromium, Google Chrome or Microsoft Edge, then run this again.")
  }
}

function hasCommand(name) {
  try {
    execFileSync(name, ["--version"], { stdio: "ignore" })
    return true
  } catch {
    return false
  }
}
