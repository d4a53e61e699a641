// The MAVLink inspector's screen. The inspector listens only while this is shown.
import { steadyNowMs } from "../../basics/steadyClock"
import "./inspector.css"
import type { PageView } from "../../contracts/pages"
import { confirmInSession } from "../../editing/askInSession"
import { createScreen, type Screen, type ScreenActions, type ScreenEvents } from "../../ui/kit"
import { formatFieldValue, messageFieldsJson } from "./fieldValues"
import { CUSTOM_MESSAGE, type Direction, InspectorChoices, rowKey } from "./InspectorChoices"
import type { InspectorController } from "./InspectorController"
import { inspectorPage } from "./inspectorPage"
import { type RequestKind, streamDisableImpact } from "./messageRequests"
import type { InspectorMessageStats, SortOrder } from "./statistics"

/**
 * The choices live in this closure, not in the page, so searches, order and typed values outlast
 * redraws. Each draw hands the controller's snapshot and these choices to inspectorPage, and the
 * actions change one or the other.
 */
export function createInspectorScreen(inspector: InspectorController): PageView {
  const choices = new InspectorChoices()
  // The time against which the page is drawn. It stands still during a pause, like the figures
  // beside it.
  let nowMs = steadyNowMs()
  // Undefined until the first draw, so that draw counts as a change of revision too.
  let seenRevision: number | undefined
  let drawnMessage = choices.message
  // The inner function reads screen on a click, when the constant below has long been set. Reading
  // it while this line runs would throw.
  const request = (kind: RequestKind) => () => requestMessage(inspector, screen, choices, kind)
  const screen: Screen = createScreen({
    follow: [inspector],
    draw: () => {
      const snapshot = inspector.getSnapshot()
      if (!snapshot.paused) nowMs = steadyNowMs()
      // A failure belongs to the revision in which it arose. It has to be cleared before
      // screen.failure() is read below, or the old text would be drawn once more.
      if (snapshot.revision !== seenRevision) screen.clearFailure()
      seenRevision = snapshot.revision
      return inspectorPage({ inspector: snapshot, choices, nowMs, failure: screen.failure() })
    },
    drawn: root => {
      // The focus moves just on the draw in which the custom message becomes the choice. Without
      // the comparison, each later redraw would pull the cursor back into the ID field while the
      // user types elsewhere.
      if (choices.message !== drawnMessage && choices.message === CUSTOM_MESSAGE)
        root.querySelector<HTMLElement>("#inspector-id")?.focus()
      drawnMessage = choices.message
    },
    // The returned function is the counterpart that ends the listening when the screen goes away.
    shown: () => {
      inspector.setActive(true)
      return () => inspector.setActive(false)
    },
    on: typing(choices),
    actions: {
      ...toolActions(inspector, choices),
      ...rowActions(inspector, choices),
      "click #inspector-once": request("once"),
      "click #inspector-stream": request("stream"),
      "click #inspector-disable": request("disable"),
    },
    // What was heard can still be exported, until the next link begins.
    outlivesLink: () => {
      // Received statistics or a recording keep the screen. Sent messages alone don't count: with
      // no stats and a recordedCount of 0 the answer is false.
      const { stats, recordedCount } = inspector.getSnapshot()
      return stats.length > 0 || recordedCount > 0
    },
  })
  return screen
}

/**
 * Takes over what is typed, unchecked and as text. Whether an ID or a rate is usable is decided
 * when a request is made, so half-typed input raises no error.
 */
function typing(choices: InspectorChoices): ScreenEvents {
  return {
    "input [data-search]": ({ dataset, value = "" }) => choices.searches.set(dataset.search ?? "", value),
    "input #inspector-id": ({ value = "" }) => {
      choices.customId = value
    },
    "input #inspector-rate": ({ value = "" }) => {
      choices.rate = value
    },
  }
}

function toolActions(inspector: InspectorController, choices: InspectorChoices): ScreenActions {
  return {
    "change #inspector-order": ({ value }) => {
      choices.order = value as SortOrder
    },
    "change #inspector-message": ({ value = "" }) => {
      choices.message = value
    },
    "click #inspector-pause": () => inspector.setPaused(!inspector.getSnapshot().paused),
    "click #inspector-clear": inspector.clear,
    "click #inspector-export": inspector.exportSnapshot,
    "click #inspector-record": () =>
      inspector.getSnapshot().recording ? inspector.stopRecording() : inspector.startRecording(),
    "click #inspector-recording": inspector.downloadRecording,
    "click [data-export-plot]": ({ dataset }) => inspector.exportPlotCsv(dataset.exportPlot ?? ""),
    "click [data-remove-plot]": ({ dataset }) => inspector.removePlot(dataset.removePlot ?? ""),
  }
}

function rowActions(inspector: InspectorController, choices: InspectorChoices): ScreenActions {
  // Wraps an action so that it gets the row its element lies in. The row is looked up at the
  // click, in the latest snapshot, so the action works with present statistics and not with those
  // of the draw.
  const withRow =
    (act: (row: InspectorMessageStats, data: DOMStringMap, direction: Direction) => unknown) =>
    (element: HTMLElement) => {
      const key = element.closest<HTMLElement>("[data-message]")?.dataset.message
      // An element outside a row has no key. It falls to "rx" and then matches nothing in the
      // search below.
      const direction = key?.startsWith("tx") ? "tx" : "rx"
      const rows = inspector.getSnapshot()[direction === "tx" ? "sentStats" : "stats"]
      const row = rows.find(one => rowKey(direction, one) === key)
      // The row may be gone, for instance after a clear, and then nothing happens. The action's
      // result is handed back, so that the promise of a clipboard write isn't lost.
      return row && act(row, element.dataset, direction)
    }
  return {
    "click .inspector-toggle": withRow((row, _, direction) => choices.toggle(direction, row)),
    "click [data-copy-json]": withRow(row =>
      navigator.clipboard.writeText(messageFieldsJson(row.lastMessage)),
    ),
    "click [data-copy]": withRow((row, { copy = "" }) =>
      navigator.clipboard.writeText(formatFieldValue(row.lastMessage[copy])),
    ),
    "click [data-plot]": withRow(({ key, systemId, componentId, type }, { plot: field = "" }) =>
      inspector.addPlot({ key: `${key}:${field}`, systemId, componentId, type, field }),
    ),
  }
}

/**
 * Checks the input, asks before a message is disabled that the live screens need, and then leaves
 * the sending to the controller. Errors are thrown to the caller, while a refused question ends
 * without one.
 */
async function requestMessage(
  inspector: InspectorController,
  screen: Screen,
  choices: InspectorChoices,
  kind: RequestKind,
): Promise<void> {
  // Read once, before any wait. What the user types while the question is open doesn't change the
  // request.
  const { idText, messageId, rate } = choices
  // A rate is needed just for a stream. For the other kinds an empty rate passes and becomes
  // Number(""), which is 0.
  if (idText === "" || (kind === "stream" && rate.trim() === ""))
    throw new Error("请输入消息 ID 和所需频率。")
  const mustAsk = kind === "disable" && streamDisableImpact(messageId) === "warn"
  if (mustAsk) {
    // Remembered before the question, because the link may change while the user thinks. The
    // comparison after the answer keeps a consent given for one revision from acting on another.
    const { revision } = inspector.getSnapshot()
    const question = "此消息供实时界面使用，禁用后相关显示将停止更新。重新请求消息或重连可恢复。是否禁用？"
    const options = { title: "禁用关键遥测", confirmLabel: "确认禁用" }
    if (!(await confirmInSession(inspector, screen, question, options))) return
    if (revision !== inspector.getSnapshot().revision) throw new Error("页面或连接已变化，请重新执行。")
  }
  // With mustAsk true, this point is reached only after the user agreed, so the flag also tells
  // the controller that the question was answered.
  await inspector.request(kind, messageId, Number(rate), mustAsk)
}
