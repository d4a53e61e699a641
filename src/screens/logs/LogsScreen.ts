// The logs screen. While it is shown and nothing else runs, it keeps the list of the vehicle's logs fresh.
import "./logs.css"
import type { PageView } from "../../contracts/pages"
import { confirmInSession } from "../../editing/askInSession"
import type { TlogRecorder } from "../../runtime/TlogRecorder"
import { createScreen, readParameterControl, type Screen, whenChanged } from "../../ui/kit"
import { isAsDrawn } from "../../ui/patch"
import {
  isDownloading,
  type LogRecordingController,
  type LogRecordingSnapshot,
} from "./LogRecordingController"
import { openLogMessageGuide } from "./logMessageGuide"
import { downloadProgress, logsPage } from "./logsPage"

export type LogsPorts = {
  readonly logs: LogRecordingController
  readonly tlog: TlogRecorder
  /** Where downloads go. Missing in a browser. */
  readonly folder?: {
    readonly directory: () => Promise<string | undefined>
    readonly choose: () => Promise<unknown>
  }
}

const LIST_PERIOD_MS = 10_000
/**
 * While a list is read, no log can be downloaded or erased. A slow radio needs a minute for a long one, and then rests
 * for so many times as long. Without a list there is nothing to download, so it is tried again sooner.
 */
const REST = { withLogs: 5, withoutLogs: 1 }
/** The recorder tells nobody of each frame. */
const COUNT_PERIOD_MS = 1000

export function createLogsScreen({ logs, tlog, folder }: LogsPorts): PageView {
  let folderText = folder && ""
  let isAsking = false
  let lastList = { endedMs: 0, tookMs: 0 }

  /** A first download or recording asks for the folder on its way. */
  const thenShowFolder = async (work?: Promise<unknown>) => {
    await work
    if (folder) folderText = (await folder.directory()) ?? ""
  }
  // A list that is being read would refuse the erase that the user is just confirming.
  const listIfIdle = async () => {
    const begunMs = performance.now()
    const { blocked, logs: listed } = logs.getSnapshot()
    const restMs = lastList.tookMs * (listed.length > 0 ? REST.withLogs : REST.withoutLogs)
    if (isAsking || blocked || begunMs < lastList.endedMs + restMs) return
    await logs.list().catch(failure => screen.act(() => Promise.reject(failure)))
    const endedMs = performance.now()
    lastList = { endedMs, tookMs: endedMs - begunMs }
  }
  const erase = async () => {
    isAsking = true
    await askAndErase(logs, screen).finally(() => {
      isAsking = false
    })
  }

  const screen: Screen = createScreen({
    follow: [whenChanged(logs, shownFacts), tlog],
    draw: () =>
      logsPage({
        logs: logs.getSnapshot(),
        tlog: tlog.getSnapshot(),
        folder: folderText,
        failure: screen.failure(),
      }),
    live: () => ({ "log-download": downloadProgress(logs.getSnapshot()) }),
    shown: () => {
      void screen.act(thenShowFolder)
      lastList = { endedMs: 0, tookMs: 0 }
      void listIfIdle()
      const timers = [
        setInterval(listIfIdle, LIST_PERIOD_MS),
        setInterval(() => tlog.getSnapshot().active && screen.redraw(), COUNT_PERIOD_MS),
      ]
      return () => timers.forEach(clearInterval)
    },
    on: {
      "click #log-cancel": () => logs.cancelDownload(),
      // No action, as nothing on the page waits for it: its question for a folder may lie behind the window.
      "change #log-tlog": () =>
        void screen.act(() => thenShowFolder(tlog.getSnapshot().active ? tlog.stop() : tlog.start())),
      "click #log-guide": () => openLogMessageGuide(screen.left()),
    },
    actions: {
      "click #log-tlog-save": () => tlog.stop(),
      "click #log-save": () => thenShowFolder(logs.saveAgain()),
      "click #log-folder": () => thenShowFolder(folder?.choose()),
      "click [data-download]": ({ dataset }) => thenShowFolder(logs.download(Number(dataset.download))),
      "click #log-erase": erase,
      "click [data-log-value]": control => {
        // Ticked and put back, while the tick came to nothing: the value would tick it once more.
        if (isAsDrawn(control)) return
        const { logId = "", logValue } = control.dataset
        return logs.setParameter(logId, Number(logValue))
      },
      "change [data-param]": control => {
        const { id, text, value } = readParameterControl(control)
        if (text.trim() === "") throw new Error("请输入数值。")
        return logs.setParameter(id, value)
      },
    },
    outlivesLink: () => {
      const { pending, busy } = tlog.getSnapshot()
      // What is just being saved needs nobody.
      return (pending && !busy) || logs.hasUnsaved
    },
  })
  return screen
}

/** While a log arrives, its progress is all that changes again and again. */
function shownFacts(snapshot: LogRecordingSnapshot): readonly unknown[] {
  const { status, message, error, logs, listing, blocked, expert, session, unsaved } = snapshot
  return isDownloading(status)
    ? [status, message, error, logs, listing, blocked, expert, session, unsaved]
    : [snapshot]
}

async function askAndErase(logs: LogRecordingController, screen: Screen): Promise<void> {
  const { session } = logs.getSnapshot()
  const question = "这将永久删除飞控存储器中的全部机载日志，无法恢复。请先下载需要保留的日志。"
  const options = { title: "擦除全部日志", confirmLabel: "确认擦除" }
  if (!(await confirmInSession(logs, screen, question, options))) return
  if (session !== logs.getSnapshot().session) throw new Error("连接已变化，请重新确认。")
  await logs.erase(true)
}
