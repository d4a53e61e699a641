// The parameter table as a screen. It holds what the user looks at; everything else is the model's.
import "./parameters.css"
import { errorText } from "../../basics/errorText"
import type { PageView } from "../../contracts/pages"
import { shortestValueText } from "../../parameters/values"
import { createScreen, html } from "../../ui/kit"
import { corvanePatchHTML } from "../../ui/patch"
import { CardList } from "./CardList"
import { ImportDialog } from "./importDialog"
import type { ParameterTableModel } from "./ParameterTableModel"
import {
  ALL_GROUPS,
  CARDS_PER_PAGE,
  chooseGroup,
  chooseParameter,
  filterRows,
  firstView,
  type TableView,
  takePage,
} from "./pageState"
import { parameterCard } from "./parameterCard"
import { directory, explainNothing, tablePage } from "./tablePage"

const TOP = "top"

export type ParametersScreenHost = {
  readonly saveFile: (name: string, text: string) => void
  /** Another number after every connect and disconnect. */
  readonly connectionRevision: () => number
}

export function createParametersScreen(model: ParameterTableModel, host: ParametersScreenHost): PageView {
  let view = firstView
  let localError = ""
  let seenRevision = -1
  /** An input method is putting a text together: nothing may be drawn until it is done. */
  let isComposing = false
  let drawing = html``
  /** Where the cards are to be scrolled to with the next drawing. */
  let scrollTo = ""
  let isShown = false

  const show = (next: TableView, scroll = "") => {
    view = next
    scrollTo = scroll
    screen.redraw()
  }
  const turnPage = (by: number) => {
    show({ ...view, page: takeRows().page + by }, TOP)
  }

  /** Runs what a control starts, and tells in the screen what fails. */
  const act = async (action: () => Promise<void> | void) => {
    localError = ""
    try {
      await action()
    } catch (error) {
      localError = errorText(error, "操作失败。")
      seenRevision = model.getSnapshot().revision
    }
    screen.redraw()
  }

  const loadFile = async (file: File) => {
    const revision = host.connectionRevision()
    const text = await file.text()
    if (!isShown || revision !== host.connectionRevision()) throw new Error("连接已变化，请重新选择文件。")
    model.loadImport(file.name, text)
  }

  const exportFile = () => {
    const { name, text } = model.export(view.exportFormat)
    host.saveFile(name, text)
  }

  const applyDrafts = async () => {
    const { rows, rebootRequired, token } = model.review()
    const lines = rows.map(({ id, before, value }) => `${id}: ${shortestValueText(before)} → ${value}`)
    const reboot = rebootRequired ? ["部分参数需断电重启生效。"] : []
    const isConfirmed = await screen.ask(
      [`即将写入 ${rows.length} 项预修改：`, ...lines, ...reboot].join("\n"),
      {
        title: "统一写入参数",
        confirmLabel: "写入并回读",
      },
    )
    if (isConfirmed) await model.apply(token)
  }

  const cardList = new CardList()
  const importDialog = new ImportDialog({
    close: () => void act(() => model.clearImport()),
    stage: () => void act(() => model.stageImport()),
    skipPortable: skip => void act(() => model.setSkipPortable(skip)),
  })

  const click = (id: string, action: () => Promise<void> | void) =>
    [`click #${id}`, () => void act(action)] as const

  const takeRows = () => takePage(filterRows(model.getSnapshot(), view), view.page, CARDS_PER_PAGE)

  const drawParts = (root: HTMLElement) => {
    const table = model.getSnapshot()
    importDialog.draw(table)
    const [list, cards] = [".parameter-directory nav", ".parameter-cards"].map(part =>
      root.querySelector(part),
    )
    if (!list || !cards || isComposing) return
    // Before anything changes in it: afterwards the browser would have to lay it out anew for this.
    if (scrollTo === TOP) cards.scrollTo(0, 0)
    corvanePatchHTML(list, directory(table, view))
    const { items } = takeRows()
    const { blocked, busy, context } = table
    const drawn = items.map(row => {
      const isChosen = row.id === view.chosenId
      const madeFrom = [row, blocked, busy, context?.vehicle, context?.version, isChosen]
      return { id: row.id, madeFrom, draw: () => parameterCard(row, table, isChosen) }
    })
    const isAtOnce = scrollTo !== "" && scrollTo !== TOP
    cardList.draw(cards, drawn, explainNothing(table), isAtOnce)
    if (isAtOnce) cards.querySelector(`[data-row="${scrollTo}"]`)?.scrollIntoView({ block: "nearest" })
    scrollTo = ""
  }

  const screen = createScreen({
    follow: [model],
    draw: () => {
      if (isComposing) return drawing
      const table = model.getSnapshot()
      if (table.revision !== seenRevision) {
        seenRevision = table.revision
        localError = ""
      }
      // While the table is read anew, its groups are gone only for a moment.
      if (table.complete && view.group !== ALL_GROUPS && !table.groups.some(({ id }) => id === view.group))
        view = { ...view, group: ALL_GROUPS }
      drawing = tablePage(table, view, takeRows(), localError)
      return drawing
    },
    drawn: drawParts,
    shown: () => {
      isShown = true
      return () => {
        isShown = false
        isComposing = false
        localError = ""
        cardList.stop()
        importDialog.close()
      }
    },
    on: {
      "compositionstart input": () => {
        isComposing = true
        cardList.stop()
      },
      "compositionend input": () => {
        isComposing = false
        screen.redraw()
      },
      "input #parameter-search": ({ value = "" }) =>
        show({ ...view, search: value, group: ALL_GROUPS, page: 0 }, TOP),
      "change #parameter-only-drafts": ({ checked = false }) =>
        show({ ...view, onlyDrafts: checked, page: 0 }, TOP),
      "input [data-draft]": ({ dataset, value = "" }) =>
        void act(() => model.stage(dataset.draft ?? "", value)),
      "click [data-discard]": ({ dataset }) => void act(() => model.discard(dataset.discard ?? "")),
      "click [data-group]": ({ dataset }) => show(chooseGroup(view, dataset.group ?? ALL_GROUPS), TOP),
      "click [data-param]": ({ dataset: { param = "" } }) =>
        show(chooseParameter(view, model.getSnapshot(), param), param),
      "click #parameter-previous": () => turnPage(-1),
      "click #parameter-next": () => turnPage(1),
      "change #parameter-format": ({ value }) =>
        show({ ...view, exportFormat: value === "json" ? "json" : "parm" }),
      "change #parameter-skip": ({ checked = false }) => void act(() => model.setSkipPortable(checked)),
      "click #parameter-import": () => document.getElementById("parameter-file")?.click(),
      "change #parameter-file": chooser => {
        const file = chooser.files?.[0]
        // Otherwise the same file could not be chosen twice.
        if (chooser instanceof HTMLInputElement) chooser.value = ""
        if (file) void act(() => loadFile(file))
      },
      ...Object.fromEntries([
        click("parameter-refresh", () => model.refresh()),
        click("parameter-export", exportFile),
        click("parameter-discard", () => model.discard()),
        click("parameter-apply", applyDrafts),
        click("parameter-stop", () => model.cancel()),
        click("parameter-retry", () => model.retryMissing()),
        click("parameter-dismiss", () => model.dismissMissing()),
      ]),
    },
  })
  return screen
}
