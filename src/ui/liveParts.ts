// Values that change many times a second, on a page that is too large to be drawn that often. The page leaves a named
// place for each, and only these places are drawn anew:
//
//   draw: () => html`<td>${livePart("rpm")}</td>`,
//   drawn: root => drawLiveParts(root, live()),        live = () => ({ rpm: html`${motor.rpm()}` })
//   shown: root => keepLive(root, live),
import { attributes, type Content, html, type Markup } from "./html"
import { corvanePatchHTML } from "./patch"

export type LiveContents = Readonly<Record<string, Content>>

const PERIOD_MS = 100

export const livePart = (name: string, className?: string): Markup =>
  html`<div data-island${attributes({ "data-row": `live-${name}`, "data-live-part": name, class: className })}></div>`

export function drawLiveParts(root: HTMLElement, contents: LiveContents): void {
  for (const part of root.querySelectorAll<HTMLElement>("[data-live-part]"))
    corvanePatchHTML(part, html`${contents[part.dataset.livePart ?? ""]}`)
}

/** By the clock, not by messages: so a value also grows old when nothing comes. Answers what ends it. */
export function keepLive(root: HTMLElement, contents: () => LiveContents): () => void {
  const timer = setInterval(() => drawLiveParts(root, contents()), PERIOD_MS)
  return () => clearInterval(timer)
}
