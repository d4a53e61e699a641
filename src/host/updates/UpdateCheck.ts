// One check for an update, from the question to the service up to the restart. Nothing is downloaded and nothing
// is ended while the page says that work is going on.
import { mkdir, mkdtemp, rm } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import { errorText } from "../../basics/errorText"
import type { IsCurrent } from "../../basics/Turns"
import type { PackagedBuild } from "../startOptions"
import type { DesktopWindow } from "../window/DesktopShell"
import { compareSemver } from "./compareSemver"
import { downloadUpdatePackage } from "./downloadUpdatePackage"
import { PortableUpdateHelper } from "./PortableUpdateHelper"
import type { Prompt, UpdatePrompts } from "./UpdatePrompts"
import { fetchUpdateManifest, pickUpdateArtifact, type UpdateArtifact } from "./updateManifest"
import { isUpdateSnoozed, readRemindAfter, snoozeUpdates } from "./updateSnooze"

/** The application that is to be updated, and what it can do on its system. */
export type UpdateHost = {
  readonly version: string
  readonly userDataFolder: string
  readonly serviceOrigin: string
  readonly packaged: PackagedBuild | undefined
  readonly http: typeof fetch
  readonly openFile: (path: string) => Promise<void>
  readonly showFile: (path: string) => void
  readonly quit: () => void
}

export type UpdatePage = {
  readonly window: Pick<DesktopWindow, "evaluate" | "setProgress">
  readonly prompts: UpdatePrompts
  /** False once the page has gone. The check then stops at its next step, without a word. */
  readonly isCurrent: IsCurrent
}

type Release = { readonly version: string; readonly notes: string; readonly artifact: UpdateArtifact }

const RESTART_QUESTION = `typeof globalThis.corvaneLive?.canRestartForUpdate === "function"
  ? corvaneLive.canRestartForUpdate()
  : "界面尚未就绪，请稍后重试。"`

export class UpdateCheck {
  readonly #host: UpdateHost
  readonly #page: UpdatePage

  constructor(host: UpdateHost, page: UpdatePage) {
    this.#host = host
    this.#page = page
  }

  /** Never fails. A check that nobody asked for speaks only when it has found something. */
  async run(manual: boolean): Promise<void> {
    let isWanted = manual
    try {
      const release = await this.#findRelease(manual)
      if (typeof release === "string") {
        if (manual) await this.#notice(release)
      } else if (release && (await this.#offer(release))) {
        isWanted = true
        await this.#install(release)
      }
    } catch (failure) {
      if (isWanted) await this.#notice(`检查或安装更新失败：${errorText(failure, "请稍后重试。")}`)
    }
  }

  /** A text says why there is none. */
  async #findRelease(manual: boolean): Promise<Release | string | undefined> {
    const { packaged, serviceOrigin, userDataFolder, version, http } = this.#host
    if (!packaged) return "当前是开发版。自动更新仅适用于正式打包的桌面版。"
    if (!serviceOrigin) return "此版本未配置更新服务。"
    if (!manual && isUpdateSnoozed(await readRemindAfter(userDataFolder), Date.now())) return undefined
    const manifest = await fetchUpdateManifest(serviceOrigin, http)
    if (compareSemver(manifest.version, version) <= 0) return `当前已是最新版本（${version}）。`
    const artifact = pickUpdateArtifact(manifest, packaged.platform, packaged.arch)
    if (!artifact) return "该版本暂未提供适用于此系统的更新包。"
    return { version: manifest.version, notes: manifest.notes, artifact }
  }

  async #offer({ version, notes }: Release): Promise<boolean> {
    const { accepted, ticked } = await this.#ask({
      title: `发现新版本 ${version}`,
      detail: `当前版本：${this.#host.version}\n\n${notes}\n\n更新包将从服务器下载并校验。更新前请保存工作并断开飞控。`,
      buttons: ["立即更新", "稍后"],
      snooze: true,
    })
    if (ticked && !accepted) await snoozeUpdates(this.#host.userDataFolder, Date.now())
    return accepted
  }

  async #install(release: Release): Promise<void> {
    if (!(await this.#mayRestart())) return
    const file = await this.#download(release.artifact)
    if (!file || !this.#page.isCurrent()) return
    if (release.artifact.kind === "portable") return this.#replaceExecutable(file, release)
    await this.#host.openFile(file).catch(failure => {
      throw new Error(`无法打开安装包：${errorText(failure, "请稍后重试。")}`)
    })
    await this.#notice("更新包已下载并校验，已打开安装界面。请按系统提示完成安装。")
  }

  /** Nothing when it was cancelled. Only a verified package leaves a folder behind. */
  async #download(artifact: UpdateArtifact): Promise<string | undefined> {
    const { userDataFolder, serviceOrigin, http } = this.#host
    const { window, prompts } = this.#page
    await mkdir(join(userDataFolder, "updates"), { recursive: true })
    const folder = await mkdtemp(join(userDataFolder, "updates", "download-"))
    const cancel = new AbortController()
    // However this prompt ends, also with its page, the download ends with it.
    void this.#ask({
      title: "正在下载更新",
      detail: "下载完成后将校验更新包。取消下载不会影响当前版本。",
      buttons: ["取消下载"],
      percent: 0,
    }).then(() => cancel.abort())
    try {
      const target = join(folder, basename(artifact.file))
      const download = { artifact, target, onProgress: this.#progressReporter(), cancel: cancel.signal }
      await downloadUpdatePackage(serviceOrigin, download, http)
      cancel.signal.throwIfAborted()
      return target
    } catch (failure) {
      await rm(folder, { recursive: true, force: true })
      if (cancel.signal.aborted) return undefined
      throw failure
    } finally {
      window.setProgress(undefined)
      prompts.close()
    }
  }

  #progressReporter(): (ratio: number) => void {
    const { window, prompts, isCurrent } = this.#page
    let shown = 0
    return ratio => {
      const percent = Math.floor(ratio * 100)
      if (percent === shown || !isCurrent()) return
      shown = percent
      window.setProgress(ratio)
      prompts.showProgress(percent)
    }
  }

  async #replaceExecutable(file: string, { version, artifact }: Release): Promise<void> {
    const target = this.#host.packaged?.portableExecutable
    if (!target) {
      this.#host.showFile(file)
      return this.#notice("更新包已下载并校验。当前程序不是便携版入口，请退出后使用下载的新版 EXE。")
    }
    const { accepted } = await this.#ask({
      title: "更新已就绪",
      detail: `立即重启并更新至 ${version}？\n\n更新包已通过校验。应用将自动替换 EXE 并重新打开，现有设置会保留。请先保存尚未导出的工作。`,
      buttons: ["重启并更新", "稍后安装"],
    })
    if (!accepted || !(await this.#mayRestart())) return
    await PortableUpdateHelper({ source: file, target, sha256: artifact.sha256, folder: dirname(file) })
    // The installer may have taken half a minute, in which the user was free to connect a vehicle. If the
    // application stays, the installer gives up by itself.
    if (await this.#mayRestart()) this.#host.quit()
  }

  /** Shows the page's reason when it has one. */
  async #mayRestart(): Promise<boolean> {
    const { window, isCurrent } = this.#page
    const reason = isCurrent() ? await window.evaluate(RESTART_QUESTION) : "窗口已关闭。"
    if (reason === "") return isCurrent()
    await this.#notice(typeof reason === "string" ? reason : "无法确认当前操作状态。")
    return false
  }

  /** The first button accepts. */
  async #ask(prompt: Prompt): Promise<{ readonly accepted: boolean; readonly ticked: boolean }> {
    const reply = this.#page.isCurrent() ? await this.#page.prompts.ask(prompt) : undefined
    return { accepted: reply?.response === 0, ticked: reply?.checkboxChecked === true }
  }

  async #notice(text: string): Promise<void> {
    if (this.#page.isCurrent()) await this.#page.prompts.notice(text)
  }
}
