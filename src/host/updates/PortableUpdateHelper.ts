// A running program can't replace its own file on Windows. So an installer outside the application does it: this
// writes its files, starts it, and waits until it has a verified copy of its own. Only then may the application quit.
import { spawn } from "node:child_process"
import { randomUUID } from "node:crypto"
import { constants, existsSync } from "node:fs"
import { access, open, readFile, writeFile } from "node:fs/promises"
import { dirname, isAbsolute, join, relative, resolve } from "node:path"
import { setTimeout as pause } from "node:timers/promises"
import { OWNER_ONLY } from "../files/replaceFile"
import { POWERSHELL_SWITCHES, powerShellFolder, powerShellPath } from "../system/powerShell"
import { portableInstallScript, portableLaunchScript } from "./portableScripts"

export type PortableUpdate = {
  /** The new executable, and the running one. */
  readonly source: string
  readonly target: string
  readonly sha256: string
  /** Receives the installer's files. */
  readonly folder: string
  /** The process whose end the installer waits for. */
  readonly pid?: number
}

/** What has become of the launcher so far. */
type Launch = { failure?: Error; hasFailed?: boolean }

const POLLS = 300
const POLL_MS = 100
/** Without it, PowerShell 5.1 reads a script in the system's code page. */
const BYTE_ORDER_MARK = "\uFEFF"

export async function PortableUpdateHelper(
  update: PortableUpdate,
): Promise<{ readonly result: string; readonly request: string }> {
  const { source, target, sha256, pid = process.pid } = update
  if (!isAbsolute(target) || !/\.exe$/i.test(target) || relative(source, target) === "") {
    throw new Error("无法定位原便携版 EXE，请从正式便携版启动。")
  }
  await access(target, constants.R_OK)
  await access(dirname(target), constants.W_OK)

  const file = (name: string) => resolve(update.folder, name)
  const write = (name: string, text: string) => writeFile(file(name), text, { mode: OWNER_ONLY })
  const [ready, result] = [file("ready"), file("result.txt")]
  const request = {
    source: resolve(source),
    target: resolve(target),
    sha256,
    pid,
    id: randomUUID(),
    ready,
    result,
  }
  await write("install.ps1", BYTE_ORDER_MARK + portableInstallScript)
  await write("install.json", JSON.stringify(request))
  await write("launch.ps1", BYTE_ORDER_MARK + portableLaunchScript)
  const launch = await startLauncher(file("launch.ps1"), file("helper.log"))

  for (let poll = 0; poll < POLLS; poll++) {
    if (launch.failure) throw launch.failure
    if (existsSync(ready)) return { result, request: file("install.json") }
    // The file is there a moment before its text is.
    const complaint = await readText(result)
    if (complaint) throw new Error(complaint)
    if (launch.hasFailed)
      throw new Error(`更新助手退出：${(await readText(file("helper.log"))).slice(0, 1000)}`)
    await pause(POLL_MS)
  }
  throw new Error("更新助手未能启动，应用将保持打开。")
}

async function startLauncher(script: string, logFile: string): Promise<Launch> {
  const log = await open(logFile, "a", OWNER_ONLY)
  const launch: Launch = {}
  try {
    spawn(powerShellPath(), [...POWERSHELL_SWITCHES, "-ExecutionPolicy", "Bypass", "-File", script], {
      stdio: ["ignore", log.fd, log.fd],
      windowsHide: true,
      // A newer PowerShell leaves its own modules in this variable, and those don't load in the system's.
      env: { ...process.env, PSModulePath: join(powerShellFolder(), "Modules") },
    })
      .on("error", failure => {
        launch.failure = failure
      })
      .on("exit", code => {
        launch.hasFailed = code !== 0
      })
      .unref()
  } finally {
    await log.close()
  }
  return launch
}

const readText = (file: string): Promise<string> => readFile(file, "utf8").catch(() => "")
