// The files on the vehicle as a screen.
import "./files.css"
import { sameItems } from "../../basics/records"
import type { PageView } from "../../contracts/pages"
import { corvanePatchHTML, createScreen, type Screen, takeChosenFile } from "../../ui/kit"
import type { FileManagerModel } from "./FileManagerModel"
import { FileQuestions } from "./FileQuestions"
import { fileList, filesPage, folderFoot } from "./filesPage"

export function createFilesScreen(model: FileManagerModel): PageView {
  const screen: Screen = createScreen({
    follow: [model],
    draw: () => filesPage(model.getSnapshot(), screen.failure()),
    drawn: folderDrawer(model),
    shown: () => {
      model.setActive(true)
      return () => model.setActive(false)
    },
    on: {
      "click #file-cancel": () => model.cancelTransfer(),
      "click #file-upload": () => {
        user.beginUpload()
        document.getElementById("file-chooser")?.click()
      },
    },
    actions: {
      "click [data-open]": ({ dataset }) => user.open(dataset.open ?? ""),
      "click [data-download]": ({ dataset }) => model.download(dataset.download ?? ""),
      "click [data-rename]": ({ dataset }) => user.rename(dataset.rename ?? ""),
      "click [data-delete]": ({ dataset }) => user.remove(dataset.delete ?? ""),
      "click #file-refresh": () => user.open(model.getSnapshot().path),
      "click #file-up": () => model.up(),
      "click #file-new-folder": () => user.createFolder(),
      "click #file-create-missing": () => user.offerMissingDirectory(),
      "click #file-mass-storage": () => user.enterMassStorage(),
      "click #file-format": () => user.format(),
      "change #file-chooser": chooser => user.upload(takeChosenFile(chooser)),
    },
  })
  const user: FileQuestions = new FileQuestions(model, screen)
  return screen
}

/** A download tells of itself with every packet, and a card may hold a thousand files: they stay as they are. */
function folderDrawer(model: FileManagerModel): (root: HTMLElement) => void {
  const drawnFrom = new WeakMap<Element, readonly unknown[]>()
  return root => {
    const state = model.getSnapshot()
    const [list, foot] = ["body", "foot"].map(part => root.querySelector(`.file-folder > .card-${part}`))
    if (!list || !foot) return
    corvanePatchHTML(foot, folderFoot(state))
    const { progress: _, ...shown } = state
    const madeFrom = Object.values(shown)
    if (sameItems(drawnFrom.get(list) ?? [], madeFrom)) return
    drawnFrom.set(list, madeFrom)
    corvanePatchHTML(list, fileList(state))
  }
}
