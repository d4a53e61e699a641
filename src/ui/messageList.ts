// What the vehicle has said, newest first. The overview and the status bar show the same list.
import type { StatusTextEntry } from "../contracts/vehicle"
import { html, type Markup } from "./html"

const clock = new Intl.DateTimeFormat("zh-CN", {
  hour: "2-digit",
  minute: "2-digit",
  second: "2-digit",
  hourCycle: "h23",
})

export function messageList(messages: readonly StatusTextEntry[], id = "hud-message-list"): Markup {
  return html`
    <div class="message-list" id="${id}" role="region" tabindex="0" aria-label="飞控 MAVLink 消息">
      ${messages.length === 0 && html`<p class="message-none">尚未收到飞控 STATUSTEXT 消息</p>`}
      ${messages.map(
        ({ severity, text, receivedAtMs }) => html`
          <p class="message-line" data-severity="${severity}" title="${text}"><time>${receivedAtMs ? clock.format(receivedAtMs) : "—"}</time><span>${text}</span></p>`,
      )}
    </div>`
}
