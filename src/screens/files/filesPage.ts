// The file screen as markup: where to look, what to do here, and what is in the folder. The list of files and the
// line below it are drawn into their places by themselves.
import { ARDUPILOT_SOURCES } from "../../basics/outsideAddresses"
import type { RemoteEntry, TransferProgress } from "../../contracts/files"
import { linkText } from "../../editing/guards"
import {
  describeRemotePath,
  FILE_MANAGER_QUICK_ROOTS,
  isSystemRemotePath,
  isVirtualRoot,
  isWritableRemotePath,
} from "../../parameters/mavftp/remotePathRules"
import {
  button,
  chip,
  dataTable,
  dock,
  externalLink,
  html,
  type Markup,
  notice,
  pageHead,
  progress,
  type TableRow,
} from "../../ui/kit"
import type { FileManagerState } from "./FileManagerState"

const DOCUMENTATION = `${ARDUPILOT_SOURCES}/master/libraries/AP_Filesystem/README.md`
const COLUMNS = [
  { title: "名称" },
  { title: "类型", width: "150px" },
  { title: "大小", kind: "number", width: "120px" },
  { title: "操作", kind: "number", width: "190px" },
] as const

export function filesPage(state: FileManagerState, pageError: string): Markup {
  const locks = findLocks(state)
  return html`
    ${pageHead("MAVFTP 文件", "FLIGHT CONTROLLER FILES", "", chip("专家模式", "accent"))}
    <nav class="file-roots" aria-label="飞控目录">${FILE_MANAGER_QUICK_ROOTS.map(
      ({ path, label }) =>
        html`<button type="button" class="button" data-open="${path}" aria-pressed="${String(path === state.path)}"${locks.all && html` disabled`}><span>${label}</span><small>${path}</small></button>`,
    )}</nav>
    ${tools(locks)}
    ${folder(state, locks)}
    ${outcome(state, pageError, locks)}`
}

function outcome(state: FileManagerState, pageError: string, locks: Locks): Markup {
  const { connected, armed, error, missingDirectory, notice: success } = state
  const trouble = pageError || error
  const create =
    missingDirectory !== undefined &&
    button(`创建 ${missingDirectory}`, { id: "file-create-missing", look: "accent", disabled: locks.change })
  return dock(
    {
      blocked: !connected && linkText(state, "连接后可浏览飞控文件。"),
      error: create ? "" : trouble,
      // The success of an earlier action would seem to be that of the refused one.
      note: pageError ? "" : success,
    },
    create && notice(trouble, { tone: "trouble", actions: create }),
    connected && armed && notice("飞控已解锁或解锁状态未知，仅允许浏览和下载。", { tone: "warning" }),
  )
}

type Locks = {
  /** Nothing can be done now. */
  readonly all: boolean
  /** Nothing can be changed now. */
  readonly change: boolean
  /** Nothing can be changed in this folder. */
  readonly here: boolean
}

function findLocks({ busy, connected, expert, armed, path }: FileManagerState): Locks {
  const all = busy !== "" || !connected || !expert
  const change = all || armed
  return { all, change, here: change || !isWritableRemotePath(path) }
}

function tools(locks: Locks): Markup {
  return html`
    <div class="file-tools">
      ${button("刷新", { id: "file-refresh", icon: "reload", disabled: locks.all })}
      ${button("新建文件夹", { id: "file-new-folder", icon: "plus", disabled: locks.here })}
      ${button("上传文件", { id: "file-upload", icon: "upload", look: "primary", disabled: locks.here })}
      ${button("大容量存储模式", { id: "file-mass-storage", disabled: locks.all })}
      ${button("格式化存储器", { id: "file-format", look: "warning", disabled: locks.change })}
      <input type="file" id="file-chooser" aria-label="要上传的文件" hidden>
    </div>`
}

function folder({ path, entries, loaded }: FileManagerState, locks: Locks): Markup {
  return html`
    <section class="card flush file-folder">
      <header class="card-head">
        ${button("↑ 上一级", {
          id: "file-up",
          "aria-label": "返回上级目录",
          disabled: locks.all || path === "/" || !path.includes("/"),
        })}
        <span>当前目录</span><code>${path}</code>
        <div class="card-aside">${loaded ? `${entries.length} 项` : "未读取"}</div>
      </header>
      <div class="card-body" tabindex="-1" data-island></div>
      <footer class="card-foot" data-island></footer>
    </section>`
}

export function fileList(state: FileManagerState): Markup {
  const locks = findLocks(state)
  const rows = state.entries.map(entry => describeEntry(entry, locks))
  return dataTable(`${state.path} 目录文件`, COLUMNS, rows, explainNothing(state))
}

/** What runs, in the place of the notes, so that the list doesn't move. */
export function folderFoot({ busy, transfer, progress: done }: FileManagerState): Markup {
  if (!busy) return NOTES
  if (!done) return progress(undefined, { label: busy, text: `${busy} · 请稍候…` })
  const { bytesReceived, totalBytes } = done
  return progress(totalBytes > 0 ? (100 * bytesReceived) / totalBytes : undefined, {
    label: busy,
    text: `${busy} · ${describeTransfer(done)}`,
    actions: button(`取消${transfer}`, { id: "file-cancel" }),
  })
}

const describeTransfer = ({ bytesReceived, totalBytes }: TransferProgress): string =>
  totalBytes > 0
    ? `${formatByteSize(bytesReceived)} / ${formatByteSize(totalBytes)}`
    : `${formatByteSize(bytesReceived)} · 大小由读取结果确定`

const NOTES = html`
        <p>SD 卡 / 闪存目录由固件决定。格式化将清空整个存储介质，包括日志、脚本与地形数据；删除文件夹会一并删除其中所有文件和子文件夹。</p>
        ${externalLink("ArduPilot 文件系统说明 ↗", DOCUMENTATION)}`

function explainNothing({ busy, error, loaded }: FileManagerState): string {
  if (busy) return "正在读取或处理文件…"
  if (error) return "无法读取目录，请查看错误并刷新重试。"
  return loaded ? "此目录为空。" : "选择目录开始浏览。"
}

function describeEntry({ name, path, kind, sizeBytes }: RemoteEntry, locks: Locks): TableRow {
  const description = describeRemotePath(path)
  const isFolder = kind === "directory"
  const isFixed = locks.here || isSystemRemotePath(path) || isVirtualRoot(path)
  const isMadeUp = /^\/?@SYS\//.test(path)
  return {
    key: path,
    cells: [
      html`${
        isFolder
          ? html`<button type="button" class="file-name" data-open="${path}"${locks.all && html` disabled`}>${name}/</button>`
          : html`<b class="file-name">${name}</b>`
      }${description && html`<small>${description}</small>`}`,
      describeKind(path, kind),
      isFolder ? "—" : isMadeUp ? "动态大小" : formatByteSize(sizeBytes),
      html`<div class="file-actions">
        ${!isFolder && button("下载", { look: "bare", "data-download": path, disabled: locks.all })}
        ${button("重命名", { look: "bare", "data-rename": path, disabled: isFixed })}
        ${button("删除", { look: "bare", "data-delete": path, disabled: isFixed })}
      </div>`,
    ],
  }
}

function describeKind(path: string, kind: RemoteEntry["kind"]): string {
  if (isVirtualRoot(path)) return "虚拟入口"
  if (isSystemRemotePath(path)) return "系统文件 · 只读"
  return kind === "directory" ? "文件夹" : "文件"
}

export function formatByteSize(bytes: number | undefined): string {
  if (bytes === undefined) return "—"
  if (bytes < 1024) return `${bytes} B`
  const inKilobytes = bytes / 1024
  return inKilobytes < 1024 ? `${inKilobytes.toFixed(1)} KiB` : `${(inKilobytes / 1024).toFixed(1)} MiB`
}
