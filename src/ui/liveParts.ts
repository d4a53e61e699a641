// Values that change many times a second, on a page that is too large to be drawn that often. The page leaves a named
// place for each, and only these places are drawn anew:
//
//   draw: () => html`<td>${livePart("rpm")}</td>`,
//   drawn: root => drawLiveParts(root, live()),        live = () => ({ rpm: html`${motor.rpm()}` })
//   shown: root => keepLive(root, live),
import { attributes, type Content, html, type Markup } from "./html"
import { morphChildren } from "./patch"

export type LiveContents = Readonly<Record<string, Content>>

const PERIOD_MS = 100
/** For a page with dozens of parts. */
export const CALM_PERIOD_MS = 250

const drawn = new WeakMap<Element, string>()

export const livePart = (name: string, className?: string): Markup =>
  html`<div data-island${attributes({ "data-row": `live-${name}`, "data-live-part": name, class: className })}></div>`

export function drawLiveParts(root: HTMLElement, contents: LiveContents): void {
  const changed = [...root.querySelectorAll<HTMLElement>("[data-live-part]")]
    .map(part => ({ part, text: String(html`${contents[part.dataset.livePart ?? ""]}`) }))
    .filter(({ part, text }) => drawn.get(part) !== text)
  if (changed.length === 0) return
  // All in one go: starting the parser costs more than a small part does.
  const template = document.createElement("template")
  template.innerHTML = changed.map(({ text }) => `<div>${text}</div>`).join("")
  for (const [index, { part, text }] of changed.entries()) {
    const next = template.content.children[index]
    if (next) morphChildren(part, next)
    drawn.set(part, text)
  }
}

/** By the clock, not by messages: so a value also grows old when nothing comes. Answers what ends it. */
export function keepLive(root: HTMLElement, contents: () => LiveContents, periodMs = PERIOD_MS): () => void {
  const timer = setInterval(() => drawLiveParts(root, contents()), periodMs)
  return () => clearInterval(timer)
}
