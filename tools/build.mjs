// Builds the interface and the host, but only when something they are made of has changed.
import { createHash } from "node:crypto"
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from "node:fs"
import { dirname, join } from "node:path"
import { setTimeout as pause } from "node:timers/promises"
import { fileURLToPath } from "node:url"
import { run, StepFailed } from "./run.mjs"

const ROOT = fileURLToPath(new URL("..", import.meta.url))
const MADE_OF = [
  "src",
  "data",
  "tools/findBrowser.mjs",
  "package.json",
  "package-lock.json",
  "vite.config.ts",
  "vite.host.config.ts",
]
const RETRY_MS = 100
const MAX_TRIES = 100
const STAMP = join(ROOT, "dist/built-from")
const OUTPUTS = [
  { name: "interface", config: "vite.config.ts", folder: "web/dist-corvane" },
  { name: "host", config: "vite.host.config.ts", folder: "dist/host" },
]

export async function buildIfChanged() {
  const sources = fingerprint()
  if (readStamp() === sources) return
  for (const { name, config, folder } of OUTPUTS) {
    const fresh = join(ROOT, `${folder}.${process.pid}`)
    const options = ["--config", config, "--outDir", fresh, "--logLevel", "warn"]
    await run(`build the ${name}`, "node", ["node_modules/vite/bin/vite.js", "build", ...options])
    await replaceFolder(join(ROOT, folder), fresh)
  }
  mkdirSync(dirname(STAMP), { recursive: true })
  writeFileSync(STAMP, sources)
}

/**
 * Moves the new files into place whole, so that an application that is running meanwhile finds its files, old or
 * new. Another build may do the same at the same time: then the later one wins. Windows moves no folder in which a
 * file is open.
 */
async function replaceFolder(folder, fresh) {
  const old = `${fresh}.old`
  for (let tries = 1; !tryRename(fresh, folder); tries++) {
    if (tries > MAX_TRIES) {
      rmSync(fresh, { recursive: true, force: true })
      throw new StepFailed(`Another program uses ${folder}: close it, then run this again.`)
    }
    if (tries > 1) await pause(RETRY_MS)
    tryRename(folder, old)
    rmSync(old, { recursive: true, force: true })
  }
}

function tryRename(from, to) {
  try {
    renameSync(from, to)
    return true
  } catch (failure) {
    if (!["ENOENT", "ENOTEMPTY", "EEXIST", "EPERM", "EBUSY"].includes(failure.code)) throw failure
    return false
  }
}

function readStamp() {
  try {
    return readFileSync(STAMP, "utf8")
  } catch {
    return undefined
  }
}

/** Names, sizes and times are enough to notice a change, and much quicker than reading it all. */
function fingerprint() {
  const hash = createHash("sha256")
  for (const path of MADE_OF) {
    const whole = join(ROOT, path)
    const files = statSync(whole).isDirectory() ? readdirSync(whole, { recursive: true }).sort() : [""]
    for (const file of files.filter(name => !name.endsWith(".test.ts"))) {
      // An editor may have removed it since.
      const found = statSync(join(whole, file), { throwIfNoEntry: false })
      hash.update(`${path} ${file} ${found?.size} ${found?.mtimeMs}\n`)
    }
  }
  return hash.digest("hex")
}
