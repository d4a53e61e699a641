// Says at the lower edge of the window what became of a saved file, or of a value whose page was left. It stands above
// dialogs too, since some of them save files. It moves nothing on the page, and covers nothing that can be clicked.
import { html } from "./html"
import { icon } from "./icons"
import { notice, type Tone } from "./parts/layout"

export type FileNotice = { readonly tone: Tone; readonly title: string; readonly text: string }

const SHOWN_MS = 8000

let shown: HTMLElement | undefined

/** Good news goes by itself. Trouble stays until it is closed, or the next file is saved. */
export function showFileNotice({ tone, title, text }: FileNotice): void {
  shown?.remove()
  const line = document.createElement("div")
  shown = line
  line.className = "file-notice dock"
  line.setAttribute("popover", "manual")
  line.setAttribute("data-guest", "")
  const close = html`<button type="button" class="button bare icon-only" aria-label="关闭提示">${icon("close")}</button>`
  line.innerHTML = String(notice(text, { tone, title, actions: close }))
  line.querySelector("button")?.addEventListener("click", () => line.remove())
  // Outside an open dialog nothing can be pressed.
  const dialog = [...document.querySelectorAll("dialog:modal")].at(-1)
  const host = dialog ?? document.body
  host.append(line)
  line.showPopover()
  if (tone === "accent") setTimeout(() => line.remove(), SHOWN_MS)
}
