// What the user does to files, each with the question that comes first. An answer counts only while the folder and
// the vehicle are still those that the question was about.
import { askInSession, confirmInSession } from "../../editing/askInSession"
import type { VehicleChange } from "../../parameters/propellers/canMoveMotors"
import { askText, type Screen } from "../../ui/kit"
import type { FileManagerModel } from "./FileManagerModel"

const MASS_STORAGE_QUESTION =
  "飞控将重启为 USB 大容量存储设备，当前连接会断开。请通过 USB 连接飞控；此模式需要固件及硬件支持。使用完毕后先安全弹出磁盘，再将飞控完全断电并重新上电以恢复正常模式。是否继续？"
const FORMAT_QUESTION =
  "将格式化飞控的整个 SD 卡 / 闪存文件系统，删除所有日志、脚本、地形及其他文件，不仅是当前目录。此操作无法撤销。请先备份，格式化期间保持连接和供电。"

export class FileQuestions {
  readonly #model: FileManagerModel
  readonly #screen: Pick<Screen, "left">
  #checkChooser = () => {}

  constructor(model: FileManagerModel, screen: Pick<Screen, "left">) {
    this.#model = model
    this.#screen = screen
  }

  async open(path: string): Promise<void> {
    await this.#model.navigate(path)
    await this.offerMissingDirectory()
  }

  async offerMissingDirectory(): Promise<void> {
    const { missingDirectory: path, armed } = this.#model.getSnapshot()
    if (path === undefined || armed) return
    const question = `目录 ${path} 不存在，是否创建该目录？缺少的父目录也会一并创建。`
    if (await this.#confirm(question, "创建目录", "创建")) await this.#model.createMissingDirectory(path)
  }

  async rename(path: string): Promise<void> {
    const entry = this.#entryAt(path)
    const name = await this.#askEntryName(
      `重命名${entry?.kind === "directory" ? "文件夹" : "文件"}`,
      entry?.name,
    )
    if (name !== undefined) await this.#model.rename(path, name)
  }

  async remove(path: string): Promise<void> {
    const contents = this.#entryAt(path)?.kind === "directory" ? "其中所有文件和子文件夹也将永久删除。" : ""
    const question = `永久删除 ${path}？此操作无法撤销。${contents}`
    if (await this.#confirm(question, "确认删除", "删除")) await this.#model.remove(path)
  }

  async createFolder(): Promise<void> {
    const name = await this.#askEntryName("新建文件夹")
    if (name !== undefined) await this.#model.createDirectory(name)
  }

  /** The system's file chooser is a question too. */
  beginUpload(): void {
    this.#checkChooser = this.#rememberPlace()
  }

  async upload(file: File | undefined): Promise<void> {
    if (!file) return
    this.#checkChooser()
    const { entries, path } = this.#model.getSnapshot()
    const there = entries.find(entry => entry.name === file.name)
    if (there?.kind === "directory") throw new Error("同名文件夹已存在。")
    const question = `覆盖 ${path}/${file.name}？原文件内容将丢失。`
    if (there && !(await this.#confirm(question, "确认覆盖文件", "覆盖"))) return
    const readBytes = async () => new Uint8Array(await file.arrayBuffer())
    await this.#model.upload(file.name, readBytes, there !== undefined)
  }

  async enterMassStorage(): Promise<void> {
    this.#model.checkMassStorage()
    if (await this.#confirm(MASS_STORAGE_QUESTION, "大容量存储模式", "重启并进入", { change: "restart" }))
      await this.#model.enterMassStorage()
  }

  async format(): Promise<void> {
    if (await this.#confirm(FORMAT_QUESTION, "确认格式化存储器", "格式化并清空")) await this.#model.format()
  }

  #entryAt(path: string) {
    return this.#model.getSnapshot().entries.find(entry => entry.path === path)
  }

  async #confirm(
    message: string,
    title: string,
    confirmLabel: string,
    more: { readonly change?: VehicleChange } = {},
  ): Promise<boolean> {
    const check = this.#rememberPlace()
    const options = { title, confirmLabel, ...more }
    const confirmed = await confirmInSession(this.#model, this.#screen, message, options)
    if (confirmed) check()
    return confirmed
  }

  async #askEntryName(title: string, value = ""): Promise<string | undefined> {
    const check = this.#rememberPlace()
    const hint = "名称不能包含 / 或 \\，不能为 . 或 ..。"
    const answer = await askInSession(this.#model, this.#screen, signal =>
      askText({ title, label: "名称", value, hint, signal }),
    )
    if (answer !== undefined) check()
    return answer
  }

  /** To be called before a question; the result throws when its answer no longer fits. */
  #rememberPlace(): () => void {
    const { session, path } = this.#model.getSnapshot()
    const left = this.#screen.left()
    return () => {
      const now = this.#model.getSnapshot()
      const isSame = session === now.session && path === now.path
      if (!isSame || left.aborted || !now.connected || !now.expert)
        throw new Error("页面、目录或连接已变化，请重新执行操作。")
    }
  }
}
