// The files on the vehicle as a screen. It asks before anything is lost, and asks again when the folder or the
// link is no longer the one that the question was about.
import "./files.css"
import { errorText } from "../../basics/errorText"
import { sameItems } from "../../basics/records"
import type { PageView } from "../../contracts/pages"
import { corvanePatchHTML, createScreen } from "../../ui/kit"
import { askEntryName } from "./askEntryName"
import type { FileManagerModel } from "./FileManagerModel"
import { fileList, filesPage, folderFoot } from "./filesPage"

const MASS_STORAGE_QUESTION =
  "飞控将重启为 USB 大容量存储设备，当前连接会断开。请通过 USB 连接飞控；此模式需要固件及硬件支持。使用完毕后先安全弹出磁盘，再将飞控完全断电并重新上电以恢复正常模式。是否继续？"
const FORMAT_QUESTION =
  "将格式化飞控的整个 SD 卡 / 闪存文件系统，删除所有日志、脚本、地形及其他文件，不仅是当前目录。此操作无法撤销。请先备份，格式化期间保持连接和供电。"

export function createFilesScreen(model: FileManagerModel, connectionRevision: () => number): PageView {
  let pageError = ""
  /** Of the present showing of the screen. */
  let left = new AbortController()

  const act = async (action: () => Promise<void> | void) => {
    pageError = ""
    screen.redraw()
    try {
      await action()
    } catch (error) {
      pageError = errorText(error, "操作失败。")
    }
    screen.redraw()
  }

  /** To be called before a question; the result throws when its answer no longer fits. */
  const rememberPlace = (): (() => void) => {
    const place = { revision: connectionRevision(), path: model.getSnapshot().path, left }
    return () => {
      const { path, connected, expert } = model.getSnapshot()
      const isSame = place.revision === connectionRevision() && place.path === path && place.left === left
      if (!isSame || left.signal.aborted || !connected || !expert)
        throw new Error("页面、目录或连接已变化，请重新执行操作。")
    }
  }

  const confirmed = async (message: string, title: string, confirmLabel: string): Promise<boolean> => {
    const check = rememberPlace()
    if (!(await screen.ask(message, { title, confirmLabel }))) return false
    check()
    return true
  }

  const askName = async (title: string, name = ""): Promise<string | undefined> => {
    const check = rememberPlace()
    const answer = await askEntryName({ title, name, signal: left.signal })
    if (answer !== undefined) check()
    return answer
  }

  const entryAt = (path: string) => model.getSnapshot().entries.find(entry => entry.path === path)

  const open = async (path: string) => {
    await model.navigate(path)
    await offerMissingDirectory()
  }

  const offerMissingDirectory = async () => {
    const { missingDirectory: path, armed } = model.getSnapshot()
    if (path === undefined || armed) return
    const question = `目录 ${path} 不存在，是否创建该目录？缺少的父目录也会一并创建。`
    if (await confirmed(question, "创建目录", "创建")) await model.createMissingDirectory(path)
  }

  const rename = async (path: string) => {
    const entry = entryAt(path)
    const kind = entry?.kind === "directory" ? "文件夹" : "文件"
    const name = await askName(`重命名${kind}`, entry?.name)
    if (name !== undefined) await model.rename(path, name)
  }

  const remove = async (path: string) => {
    const isFolder = entryAt(path)?.kind === "directory"
    const contents = isFolder ? "其中所有文件和子文件夹也将永久删除。" : ""
    const question = `永久删除 ${path}？此操作无法撤销。${contents}`
    if (await confirmed(question, "确认删除", "删除")) await model.remove(path)
  }

  const createFolder = async () => {
    const name = await askName("新建文件夹")
    if (name !== undefined) await model.createDirectory(name)
  }

  let checkChooser = () => {}

  const upload = async (file: File) => {
    checkChooser()
    const { entries, path } = model.getSnapshot()
    const there = entries.find(entry => entry.name === file.name)
    if (there?.kind === "directory") throw new Error("同名文件夹已存在。")
    const question = `覆盖 ${path}/${file.name}？原文件内容将丢失。`
    if (there && !(await confirmed(question, "确认覆盖文件", "覆盖"))) return
    const readBytes = async () => new Uint8Array(await file.arrayBuffer())
    await model.upload(file.name, readBytes, there !== undefined)
  }

  const enterMassStorage = async () => {
    model.checkMassStorage()
    if (await confirmed(MASS_STORAGE_QUESTION, "大容量存储模式", "重启并进入")) await model.enterMassStorage()
  }

  const format = async () => {
    if (await confirmed(FORMAT_QUESTION, "确认格式化存储器", "格式化并清空")) await model.format()
  }

  let listDrawnFrom: readonly unknown[] = []

  /** A download tells of itself with every packet, and a card may hold a thousand files: they stay as they are. */
  const drawFolder = (root: HTMLElement) => {
    const state = model.getSnapshot()
    const [list, foot] = ["body", "foot"].map(part => root.querySelector(`.file-folder > .card-${part}`))
    if (!list || !foot) return
    corvanePatchHTML(foot, folderFoot(state))
    const { progress: _, ...shown } = state
    const madeFrom = [list, ...Object.values(shown)]
    if (sameItems(listDrawnFrom, madeFrom)) return
    listDrawnFrom = madeFrom
    corvanePatchHTML(list, fileList(state))
  }

  const screen = createScreen({
    follow: [model],
    draw: () => filesPage(model.getSnapshot(), pageError),
    drawn: drawFolder,
    shown: () => {
      left = new AbortController()
      model.setActive(true)
      return () => {
        pageError = ""
        left.abort()
        model.setActive(false)
      }
    },
    on: {
      "click [data-open]": ({ dataset }) => void act(() => open(dataset.open ?? "")),
      "click [data-download]": ({ dataset }) => void act(() => model.download(dataset.download ?? "")),
      "click [data-rename]": ({ dataset }) => void act(() => rename(dataset.rename ?? "")),
      "click [data-delete]": ({ dataset }) => void act(() => remove(dataset.delete ?? "")),
      "click #file-refresh": () => void act(() => open(model.getSnapshot().path)),
      "click #file-up": () => void act(() => model.up()),
      "click #file-cancel": () => model.cancelTransfer(),
      "click #file-new-folder": () => void act(createFolder),
      "click #file-create-missing": () => void act(offerMissingDirectory),
      "click #file-mass-storage": () => void act(enterMassStorage),
      "click #file-format": () => void act(format),
      "click #file-upload": () => {
        checkChooser = rememberPlace()
        document.getElementById("file-chooser")?.click()
      },
      "change #file-chooser": chooser => {
        const file = chooser.files?.[0]
        // Otherwise the same file could not be chosen twice.
        if (chooser instanceof HTMLInputElement) chooser.value = ""
        if (file) void act(() => upload(file))
      },
    },
  })
  return screen
}
