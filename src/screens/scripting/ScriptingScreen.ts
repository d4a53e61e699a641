// The Lua screen. It asks before it changes the vehicle, and an answer counts only for the page, the link and the
// directory for which it was given.
import "./scripting.css"
import { errorText } from "../../basics/errorText"
import type { PageView } from "../../contracts/pages"
import { confirmInSession } from "../../editing/askInSession"
import type { VehicleChange } from "../../parameters/propellers/canMoveMotors"
import { createScreen, type EventElement, type Screen, type ScreenEvents, takeChosenFile } from "../../ui/kit"
import { ScriptEditorDialog } from "./ScriptEditorDialog"
import type { ScriptingController } from "./ScriptingController"
import type { ScriptDraft, ScriptLibraryEntry } from "./ScriptLibrary"
import type { ScriptFiles } from "./scriptFiles"
import { cannotWrite, type ScriptingChoices, scriptingPage } from "./scriptingPage"

export const createScriptingScreen = (scripts: ScriptingController, files: ScriptFiles): PageView =>
  new ScriptingPage(scripts, files).screen

class ScriptingPage {
  readonly screen: Screen
  readonly #scripts: ScriptingController
  readonly #files: ScriptFiles
  readonly #choices: ScriptingChoices = {
    search: "",
    address: "",
    acting: false,
    retrieving: false,
    retrieveError: "",
  }
  #editor: ScriptEditorDialog | undefined

  constructor(scripts: ScriptingController, files: ScriptFiles) {
    this.#scripts = scripts
    this.#files = files
    scripts.isEditing = () => this.#editor?.isChanged() ?? false
    this.screen = createScreen({
      follow: [scripts],
      draw: () => scriptingPage(scripts.getSnapshot(), this.#choices, this.screen.failure()),
      drawn: () => this.#editor?.showState(),
      shown: () => {
        scripts.setActive(true)
        return () => this.#leave()
      },
      on: { ...this.#vehicleEvents(), ...this.#libraryEvents() },
    })
    scripts.onNewSession(this.screen.clearFailure)
  }

  #leave(): void {
    this.#scripts.setActive(false)
    this.#editor?.leave()
    this.#editor?.showState()
    Object.assign(this.#choices, { retrieving: false, retrieveError: "" })
  }

  #vehicleEvents(): ScreenEvents {
    const scripts = this.#scripts
    const askThen = (
      question: string,
      title: string,
      confirmLabel: string,
      work: () => Promise<void>,
      change?: VehicleChange,
    ) => this.#act(async () => (await this.#confirm(question, title, confirmLabel, change)) && work())
    return {
      "click #lua-refresh": () => this.#act(() => scripts.refresh()),
      "change #lua-directory": ({ value = "" }) => this.#act(() => scripts.setDirectory(value)),
      "change #lua-enable": ({ checked = false }) => {
        const verb = checked ? "启用" : "禁用"
        const question = `${verb} Lua？将写入 SCR_ENABLE，需重启飞控后生效。`
        askThen(question, "Lua 功能开关", verb, () => scripts.setEnabled(checked), ["SCR_ENABLE"])
      },
      "click #lua-reboot": () => {
        const question = "重启飞控以应用 Lua 开关和脚本配置？当前连接会中断。"
        askThen(question, "重启飞控", "重启", () => scripts.reboot(), "restart")
      },
      "click #lua-restart": () => {
        const question = "重新加载飞控上的全部 Lua 脚本？"
        askThen(question, "脚本系统", "重启脚本系统", () => scripts.command("restart"), "restart")
      },
      "click #lua-stop": () => {
        const question = "停止飞控上的全部 Lua 脚本？脚本控制的输出会保持最后的值，电机可能继续转动。"
        askThen(question, "脚本系统", "停止脚本系统", () => scripts.command("stop"))
      },
      "click [data-delete]": ({ dataset: { delete: name = "" } }) => {
        const question = `删除飞控上的 ${name}？本地备份不受影响。已运行的脚本需重启脚本系统后才会停止。`
        askThen(question, "删除脚本", "删除", () => scripts.remove(name, true))
      },
      "change #lua-file": chooser => {
        const file = takeChosenFile(chooser)
        if (file) this.#act(() => this.#uploadFile(file))
      },
    }
  }

  #libraryEvents(): ScreenEvents {
    const withEntry = (use: (entry: ScriptLibraryEntry) => void) => (control: EventElement) => {
      const entry = this.#scripts
        .getSnapshot()
        .entries.find(({ id }) => id === control.closest("li")?.dataset.row)
      if (entry) use(entry)
    }
    return {
      "input #lua-search": ({ value = "" }) => Object.assign(this.#choices, { search: value }),
      "input #lua-address": ({ value = "" }) => Object.assign(this.#choices, { address: value }),
      "submit #lua-fetch": (_, event) => {
        event.preventDefault()
        if (!this.#choices.retrieving) void this.#retrieve()
      },
      "click [data-script=edit]": withEntry(entry => this.#edit(entry)),
      "click [data-script=download]": withEntry(({ name, text }) => this.#files.save(name, text)),
      "click [data-script=upload]": withEntry(({ name, text }) => this.#act(() => this.#upload(name, text))),
      "click [data-script=remove]": withEntry(entry => this.#act(() => this.#removeLocal(entry))),
    }
  }

  /** One at a time. */
  #act(action: () => unknown): void {
    if (this.#choices.acting) return
    this.#choices.acting = true
    void this.screen.act(async () => {
      try {
        await action()
      } finally {
        this.#choices.acting = false
      }
    })
  }

  /** The result throws when the page, the link or the directory is no longer that of this moment. */
  #takeToken(): () => void {
    const left = this.screen.left()
    const { session } = this.#scripts.getSnapshot()
    return () => {
      if (left.aborted || session !== this.#scripts.getSnapshot().session)
        throw new Error("页面、连接或目录已变化，请重新操作。")
    }
  }

  async #confirm(
    question: string,
    title: string,
    confirmLabel: string,
    change?: VehicleChange,
  ): Promise<boolean> {
    const checkToken = this.#takeToken()
    const options = { title, confirmLabel, ...(change && { change }) }
    if (!(await confirmInSession(this.#scripts, this.screen, question, options))) return false
    checkToken()
    return true
  }

  async #upload(name: string, text: string): Promise<boolean> {
    const checkToken = this.#takeToken()
    const exists = await this.#scripts.prepareUpload(name, text)
    checkToken()
    if (
      exists &&
      !(await this.#confirm(`覆盖飞控上的 ${name}？原文件内容将被替换。`, "覆盖脚本", "覆盖并上传"))
    )
      return false
    await this.#scripts.upload(name, text, exists)
    checkToken()
    return true
  }

  async #uploadFile(file: File): Promise<void> {
    const checkToken = this.#takeToken()
    const { name } = file
    const text = await this.#files.read(file)
    checkToken()
    if (await this.#upload(name, text))
      void this.#edit({ name, title: name, description: "", text, personal: false }, true)
  }

  async #removeLocal({ id, name }: ScriptLibraryEntry): Promise<void> {
    if (await this.screen.ask(`仅从本地仓库移除 ${name}？`, { title: "移除个人备份", confirmLabel: "移除" }))
      await this.#scripts.removeLocal(id)
  }

  async #retrieve(): Promise<void> {
    const left = this.screen.left()
    const show = (retrieving: boolean, retrieveError = "") => {
      Object.assign(this.#choices, { retrieving, retrieveError })
      this.screen.redraw()
    }
    show(true)
    try {
      const script = await this.#files.retrieve(this.#choices.address)
      if (left.aborted) return
      show(false)
      void this.#edit(script)
    } catch (failure) {
      if (!left.aborted) show(false, errorText(failure, "检索失败。"))
    }
  }

  /** A script that arrives while another one is edited waits until that one is closed. */
  async #edit(script: ScriptDraft, isBackup = false): Promise<void> {
    while (this.#editor) await this.#editor.closed
    if (this.screen.left().aborted) return
    const editor = new ScriptEditorDialog(script, isBackup, {
      saveCopy: draft => this.#scripts.saveCopy(draft),
      download: this.#files.save,
      upload: (name, text) => this.#upload(name, text),
      cannotUpload: () =>
        this.screen.left().aborted || cannotWrite(this.#scripts.getSnapshot(), this.#choices),
    })
    this.#editor = editor
    await editor.closed
    this.#editor = undefined
  }
}
