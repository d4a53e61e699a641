// What the vehicle has said, newest first. Both overviews and the status bar show the same list.
import type { StatusTextEntry } from "../contracts/vehicle"
import { html, type Markup } from "./html"

const clock = new Intl.DateTimeFormat("zh-CN", {
  hour: "2-digit",
  minute: "2-digit",
  second: "2-digit",
  hourCycle: "h23",
})

/** Hundreds of lines, and asked for with every new reading: they are made once for each list. */
const linesOf = new WeakMap<readonly StatusTextEntry[], Markup>()

export type MessageListWords = {
  readonly id?: string
  readonly label?: string
  readonly whenEmpty?: string | undefined
}

export function messageList(messages: readonly StatusTextEntry[], words: MessageListWords = {}): Markup {
  const {
    id = "hud-message-list",
    label = "飞控 MAVLink 消息",
    whenEmpty = "尚未收到飞控 STATUSTEXT 消息",
  } = words
  const lines = linesOf.get(messages) ?? html`${messages.map(line)}`
  linesOf.set(messages, lines)
  return html`
    <div class="message-list" id="${id}" role="region" tabindex="0" aria-label="${label}">
      ${messages.length === 0 && html`<p class="message-none">${whenEmpty}</p>`}
      ${lines}
    </div>`
}

/** Told apart by time and text, so that a line that somebody reads stays in place when new ones come. */
const line = ({ severity, text, receivedAtMs, dateMs }: StatusTextEntry): Markup => html`
  <p class="message-line" data-row="${receivedAtMs} ${text}" data-severity="${severity}" title="${text}"><time>${dateMs ? clock.format(dateMs) : "—"}</time><span>${text}</span></p>`
