// What every command needs first: the packages, a browser that shows the window and runs the tests, and on Linux the
// programs that the host starts.
import { createHash } from "node:crypto"
import { existsSync, readFileSync, writeFileSync } from "node:fs"
import { delimiter, join } from "node:path"
import { fileURLToPath } from "node:url"
import { findBrowser } from "./findBrowser.mjs"
import { run, StepFailed } from "./run.mjs"

const PACKAGES = fileURLToPath(new URL("../node_modules", import.meta.url))
const INSTALLED_FROM = join(PACKAGES, ".installed-from")
const PACKAGE_LOCK = fileURLToPath(new URL("../package-lock.json", import.meta.url))

export async function prepare() {
  await installPackages()
  await installPrograms()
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

async function installPrograms() {
  if (process.platform === "linux" && process.getuid() === 0 && hasCommand("apt-get")) {
    const missing = [
      // The second one lets the browser's own dialogs speak Chinese.
      ...(findBrowser() ? [] : [["chromium", "chromium-l10n"]]),
      // Knows which serial ports there are. Every desktop has it, but not every container.
      ...(hasCommand("udevadm") ? [] : [["udev"]]),
      // Decodes the streams of cameras.
      ...(hasCommand("ffmpeg") ? [] : [["ffmpeg"]]),
      // Shows the dialogs for files and folders.
      ...(!hasDisplay() || hasCommand("zenity") || hasCommand("kdialog") ? [] : [["zenity"]]),
    ]
    if (missing.length > 0) await tryTo("look for system packages", "apt-get", ["update", "-qq"])
    // Its packages would ask, too.
    process.env.DEBIAN_FRONTEND = "noninteractive"
    const options = ["install", "-y", "-qq", "--no-install-recommends"]
    for (const packages of missing) {
      await tryTo(`install ${packages.join(", ")}`, "apt-get", [...options, ...packages])
    }
  }
  if (!findBrowser()) {
    throw new StepFailed("Install Chromium, Google Chrome or Microsoft Edge, then run this again.")
  }
}

/** The application starts without any of these programs but the browser. */
async function tryTo(step, command, args) {
  try {
    await run(step, command, args, { quiet: true })
  } catch (failure) {
    if (!(failure instanceof StepFailed)) throw failure
    console.warn(`${failure.message} Going on without.`)
  }
}

function hasDisplay() {
  return Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)
}

function hasCommand(name) {
  return (process.env.PATH ?? "").split(delimiter).some(folder => existsSync(join(folder, name)))
}
