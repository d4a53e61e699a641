// The parameter table as a screen: which control does what.
import "./parameters.css"
import type { PageView } from "../../contracts/pages"
import { confirmInSession } from "../../editing/askInSession"
import { linkRuleWarning } from "../../parameters/linkRules"
import { changeText, createScreen, type Screen, type ScreenEvents, takeChosenFile } from "../../ui/kit"
import { ImportDialog } from "./importDialog"
import type { ParameterTableModel } from "./ParameterTableModel"
import { ALL_GROUPS, chooseGroup, chooseParameter } from "./pageState"
import { TableDrawing } from "./TableDrawing"

/**
 * Connects the controls of the parameter page with the model and the drawing. A drawing first
 * makes the page markup, then updates the import dialog and fills the directory and cards inside
 * that page, all from the model's snapshot. Controls that change only the view go through browsing
 * and ask for a redraw themselves, while the others call the model, which the screen follows.
 * Reading a file and writing drafts take time, so they have functions of their own that check or
 * ask before going on.
 */
export type ParametersScreenHost = {
  readonly files: {
    readonly read: (file: File) => Promise<string>
    readonly save: (name: string, text: string) => void
  }
  /** Another number after every connect and disconnect. */
  readonly connectionRevision: () => number
}

export function createParametersScreen(model: ParameterTableModel, host: ParametersScreenHost): PageView {
  const drawing = new TableDrawing()
  // These callbacks name screen before it is assigned. That works because they run on user events
  // in the dialog, which first opens in a drawing of that screen.
  const importDialog = new ImportDialog({
    close: () => void screen.act(() => model.clearImport()),
    stage: () => void screen.act(() => model.stageImport()),
    skipPortable: skip => void screen.act(() => model.setSkipPortable(skip)),
  })
  const screen: Screen = createScreen({
    follow: [model],
    draw: () => drawing.page(model.getSnapshot(), screen.failure()),
    // The lists come after the page because drawLists looks up their containers in root and does
    // nothing if they are not there.
    drawn: root => {
      importDialog.draw(model.getSnapshot())
      drawing.drawLists(root, model.getSnapshot())
    },
    shown: () => {
      const stopForgetting = onRevision(model, screen.clearFailure)
      return () => {
        stopForgetting()
        drawing.stop()
        // This closes the window but leaves the file in the model, so the dialog opens again if
        // the screen is shown while the file is still loaded.
        importDialog.close()
      }
    },
    on: browsing(model, drawing, () => screen.redraw()),
    actions: {
      "input [data-draft]": ({ dataset, value = "" }) => model.stage(dataset.draft ?? "", value),
      "click [data-discard]": ({ dataset }) => model.discard(dataset.discard ?? ""),
      "change #parameter-skip": ({ checked = false }) => model.setSkipPortable(checked),
      "click #parameter-import": () => document.getElementById("parameter-file")?.click(),
      "change #parameter-file": chooser => loadFile(takeChosenFile(chooser), model, screen, host),
      "click #parameter-refresh": () => model.refresh(),
      "click #parameter-export": () => {
        const { name, text } = model.export(drawing.view.exportFormat)
        host.files.save(name, text)
      },
      "click #parameter-discard": () => model.discard(),
      "click #parameter-apply": () => applyDrafts(model, screen),
      "click #parameter-stop": () => model.cancel(),
      "click #parameter-retry": () => model.retryMissing(),
      "click #parameter-dismiss": () => model.dismissMissing(),
    },
  })
  return screen
}

/** What changes only the view. */
function browsing(model: ParameterTableModel, drawing: TableDrawing, redraw: () => void): ScreenEvents {
  // The view must be set before the redraw that reads it. Without scrollTo the cards stay where
  // they are, and a goal not yet drawn is dropped.
  const show: TableDrawing["show"] = (view, scrollTo) => {
    drawing.show(view, scrollTo)
    redraw()
  }
  // Counts from the page that the present rows give, not from the stored number, which stays as it
  // was when the rows change.
  const turnPage = (by: number) =>
    show({ ...drawing.view, page: drawing.rows(model.getSnapshot()).page + by }, "top")
  return {
    "compositionstart input": () => drawing.setComposing(true),
    "compositionend input": () => {
      // Must come before the redraw, or the drawing would return its old markup once more. Text
      // typed meanwhile has already reached the view and shows up now.
      drawing.setComposing(false)
      redraw()
    },
    "input #parameter-search": ({ value = "" }) =>
      show({ ...drawing.view, search: value, group: ALL_GROUPS, page: 0 }, "top"),
    "change #parameter-only-drafts": ({ checked = false }) =>
      show({ ...drawing.view, onlyDrafts: checked, page: 0 }, "top"),
    "click #parameter-fold": () => show({ ...drawing.view, isDirectoryOpen: !drawing.view.isDirectoryOpen }),
    "click [data-group]": ({ dataset }) =>
      show(chooseGroup(drawing.view, dataset.group ?? ALL_GROUPS), "top"),
    "click [data-param]": ({ dataset: { param: id = "" } }) =>
      show(chooseParameter(drawing.view, model.getSnapshot(), id), { id }),
    "click #parameter-previous": () => turnPage(-1),
    "click #parameter-next": () => turnPage(1),
    "change #parameter-format": ({ value }) =>
      show({ ...drawing.view, exportFormat: value === "json" ? "json" : "parm" }),
  }
}

/** Calls whenever something else would be written than before. */
function onRevision(model: ParameterTableModel, listener: () => void): () => void {
  // Starting from the present revision keeps a standing failure message until the revision really
  // moves. Notifications that leave it unchanged don't call the listener.
  let seen = model.revision
  return model.subscribe(() => {
    if (model.revision !== seen) listener()
    seen = model.revision
  })
}

async function loadFile(
  file: File | undefined,
  model: ParameterTableModel,
  screen: Screen,
  host: ParametersScreenHost,
): Promise<void> {
  if (!file) return
  // Both are taken before the wait, to be compared after it. If the revision was 4 and is 5 once
  // the text is there, the file is refused, even if the same vehicle is connected again.
  const revision = host.connectionRevision()
  const left = screen.left()
  const text = await host.files.read(file)
  if (left.aborted || revision !== host.connectionRevision()) throw new Error("连接已变化，请重新选择文件。")
  model.loadImport(file.name, text)
}

async function applyDrafts(model: ParameterTableModel, screen: Screen): Promise<void> {
  const { rows, rebootRequired, token } = model.review()
  const warning = linkRuleWarning(rows.map(({ id }) => id))
  // Without a warning and with two rows, the question is the count line and two change lines, plus
  // the restart line if needed. The empty string after a warning makes a blank line.
  const question = [
    // At the end of a long list nobody would see it.
    ...(warning ? [warning, ""] : []),
    `即将写入 ${rows.length} 项预修改：`,
    ...rows.map(row => `${row.id}: ${changeText(row)}`),
    ...(rebootRequired ? ["部分参数需断电重启生效。"] : []),
  ].join("\n")
  const options = { title: "统一写入参数", confirmLabel: "写入并回读", change: rows }
  // The token comes from the same review as the rows in the question. A refusal ends here and
  // leaves the drafts as they are.
  if (await confirmInSession(model, screen, question, options)) await model.apply(token)
}
