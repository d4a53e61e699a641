// The two ways to hand the log review a file: the file dialog, and dropping it anywhere on the page.
import type { ScreenEvents } from "../../ui/screen"

export function fileEvents(open: (file: File) => void): ScreenEvents {
  return {
    "change #lr-file": element => {
      const [file] = element.files ?? []
      if (file) open(file)
      // So that the same file can be chosen again.
      if (element instanceof HTMLInputElement) element.value = ""
    },
    "dragover .log-review": (element, event) => {
      if (!(event instanceof DragEvent) || !event.dataTransfer?.types.includes("Files")) return
      event.preventDefault()
      element.dataset.drop = ""
    },
    "dragleave .log-review": (element, event) => {
      const target = event instanceof DragEvent ? event.relatedTarget : null
      if (!(target instanceof Node && element.contains(target))) delete element.dataset.drop
    },
    "drop .log-review": (element, event) => {
      delete element.dataset.drop
      const [file] = (event instanceof DragEvent && event.dataTransfer?.files) || []
      event.preventDefault()
      if (file) open(file)
    },
  }
}
