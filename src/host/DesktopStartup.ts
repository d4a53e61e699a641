// Brings the application up: its services first, then the web host, then the main window. And takes it down again.
import { mkdir } from "node:fs/promises"
import { join } from "node:path"
import { findBrowser } from "../../tools/findBrowser.mjs"
import { sleep } from "../basics/deadlines"
import { allFinished } from "./beforeExit"
import { BridgeServer } from "./bridge/BridgeServer"
import { fileServices } from "./files/fileServices"
import { SavedDownloads } from "./files/SavedDownloads"
import { desktopFirmwareService, MACHINE_DEVICES } from "./firmware/DesktopFirmwareService"
import { NativeSocketManager } from "./links/NativeSocketManager"
import { socketBridgeService } from "./links/SocketBridgeService"
import { mapTileProxy } from "./maps/MapTileProxy"
import { SingleInstance } from "./SingleInstance"
import type { StartOptions } from "./startOptions"
import { openInSystemBrowser, openWithSystem, showInFileBrowser } from "./system/openWithSystem"
import { UpdateController, updateService } from "./updates/UpdateController"
import { VideoService } from "./video/VideoService"
import { type LocalWebHost, startLocalWebHost } from "./web/LocalWebHost"
import { ChromiumShell } from "./window/ChromiumShell"
import type { DesktopShell, DesktopWindow, WindowOptions } from "./window/DesktopShell"

const MAIN_WINDOW = {
  title: "Corvane Configurator",
  width: 1480,
  height: 960,
  bridge: "nimbrelDesktop",
} as const
/** Services that take longer to close are left behind. */
const QUIT_MS = 2000
/** So long the largest log may take onto a slow memory stick. A disk that has gone never answers. */
const FINISH_MS = 120_000
/** A little longer than the page waits for the vehicle to answer. */
const LAST_WORDS_MS = 1200

export class DesktopStartup {
  readonly #options: StartOptions
  readonly #version: string
  readonly #sockets = new NativeSocketManager()
  readonly #video: VideoService
  readonly #downloads = new SavedDownloads()
  readonly #bridge: BridgeServer
  #instance: SingleInstance | undefined
  #webHost: LocalWebHost | undefined
  #shell: DesktopShell | undefined
  #mainWindow: Promise<DesktopWindow> | undefined
  #updates: UpdateController | undefined
  #quitting = false

  constructor(options: StartOptions, version: string, devices = MACHINE_DEVICES) {
    this.#options = options
    this.#version = version
    this.#video = new VideoService(options, window => this.#openWindow(window))
    this.#bridge = new BridgeServer({
      ...this.#video.handlers(),
      ...mapTileProxy(options.serviceOrigin),
      ...desktopFirmwareService(this.#sockets, devices),
      ...socketBridgeService(this.#sockets, devices.listSerialPorts),
      ...fileServices(options.userDataFolder),
      ...this.#downloads.handlers(),
      ...updateService(() => this.#updates),
    })
  }

  /** Resolves when the window shows its page. A start that fails says what to do, and ends the process. */
  async run(): Promise<void> {
    try {
      await this.#start()
    } catch (failure) {
      // Whoever ends the application while it starts knows why it fails.
      if (this.#quitting) return
      console.error(failure instanceof Error ? failure.message : failure)
      await this.quit(1)
    }
  }

  /** Ends the process. */
  async quit(exitCode: number): Promise<void> {
    if (this.#quitting) return
    this.#quitting = true
    // At once, since a decoder may have to be killed.
    const video = this.#video.close()
    await Promise.race([this.#disconnectPage(), sleep(LAST_WORDS_MS)])
    // The links go after the browser: a page that is closing may still be sending the stop of a motor.
    const links = Promise.resolve(this.#shell?.close()).finally(() => this.#sockets.closeAll())
    const closing = [this.#webHost?.close(), links, video, this.#updates?.close(), allFinished()]
    await Promise.race([Promise.allSettled(closing), sleep(QUIT_MS)])
    // A large log may take longer. Whoever starts the application again meanwhile need not wait for it.
    await this.#instance?.release()
    await Promise.race([allFinished(), sleep(FINISH_MS)])
    process.exit(exitCode)
  }

  /** A browser that is told to end gives its pages no time. So the page ends its link first, if it is still there. */
  async #disconnectPage(): Promise<void> {
    const disconnect = (window: DesktopWindow) =>
      window.evaluate("globalThis.corvaneLive?.disconnect(false, true)")
    await this.#mainWindow?.then(disconnect).catch(() => undefined)
  }

  async #start(): Promise<void> {
    const { userDataFolder, developmentServer } = this.#options
    this.#instance = await claimFolder(userDataFolder, () => {
      if (!this.#quitting) void this.#showMainWindow()
      return !this.#quitting
    })
    if (!this.#instance) return this.quit(0)
    this.#shell = this.#createShell()
    await this.#bridge.start()
    if (!developmentServer) {
      this.#webHost = await startLocalWebHost(this.#options, join(userDataFolder, "web-host.json"))
    }
    await this.#createMainWindow()
  }

  #createShell(): DesktopShell {
    const { userDataFolder, headless, developerTools, developmentServer } = this.#options
    const { DISPLAY, WAYLAND_DISPLAY } = process.env
    if (process.platform === "linux" && !headless && !DISPLAY && !WAYLAND_DISPLAY) {
      throw new Error(
        "There is no display to open a window on: start from a desktop session, or set DISPLAY.",
      )
    }
    const executable = findBrowser()
    if (!executable) {
      throw new Error(
        "No browser found: install Chromium, Google Chrome or Microsoft Edge, then start again.",
      )
    }
    const profileFolder = join(userDataFolder, "browser")
    return new ChromiumShell(
      {
        executable,
        profileFolder,
        headless,
        debuggingPort: developerTools,
        canReload: developerTools || developmentServer !== undefined,
      },
      {
        onLastWindowClosed: () => {
          // On macOS an application stays until the user quits it.
          if (process.platform !== "darwin") void this.quit(0)
        },
        onQuit: () => void this.quit(0),
        onActivated: () => void this.#showMainWindow(),
        onCrashed: reason => {
          console.error(
            `The browser that shows the window has crashed (${reason}). Start the application again.`,
          )
          void this.quit(1)
        },
        onWebLink: openInSystemBrowser,
        onDownloadEnded: (address, path) => this.#downloads.ended(address, path),
      },
      window => this.#bridge.addWindow(window),
      this.#version,
    )
  }

  async #showMainWindow(): Promise<void> {
    // Before its first window the application is still starting, and opens it anyway.
    if (!this.#webHost && !this.#options.developmentServer) return
    try {
      if (this.#mainWindow) await (await this.#mainWindow).show()
      else await this.#createMainWindow()
    } catch (failure) {
      // The window is just being closed, and the application with it.
      if (!this.#quitting) console.error(failure)
    }
  }

  async #createMainWindow(): Promise<void> {
    const address = this.#options.developmentServer ?? `${this.#webHost?.url}/corvane.html`
    this.#mainWindow = this.#openWindow({ ...MAIN_WINDOW, address: new URL(address).href })
    // The video window may keep the application alive, and a second start then opens the main window again.
    const forget = () => {
      this.#mainWindow = undefined
    }
    this.#mainWindow.catch(forget)
    const window = await this.#mainWindow
    window.onClosed(forget)
    this.#updates = this.#attachUpdates(window)
  }

  async #openWindow(options: WindowOptions): Promise<DesktopWindow> {
    if (!this.#shell) throw new Error("The application has not started yet.")
    return this.#shell.openWindow(options)
  }

  #attachUpdates(window: DesktopWindow): UpdateController {
    const { userDataFolder, serviceOrigin, packaged } = this.#options
    const host = {
      version: this.#version,
      userDataFolder,
      serviceOrigin,
      packaged,
      http: fetch,
      openFile: openWithSystem,
      showFile: showInFileBrowser,
      quit: () => void this.quit(0),
    }
    return new UpdateController(window, host, message => {
      void this.#bridge.senderOf(window)?.emit("updatePrompt", message)
    })
  }
}

async function claimFolder(
  folder: string,
  onSecondStart: () => boolean,
): Promise<SingleInstance | undefined> {
  try {
    await mkdir(folder, { recursive: true })
    return await SingleInstance.claim(folder, onSecondStart)
  } catch (failure) {
    if (!(failure instanceof Error) || !("code" in failure)) throw failure
    throw new Error(
      `The folder ${folder} can't be used (${failure.code}): choose another one with --user-data-dir=FOLDER.`,
    )
  }
}
