// The right end of the top bar: how to connect, the button that does it, the settings of that link, and
// expert mode.
import { attributes, html, type Markup } from "../../ui/html"
import { type ButtonOptions, button, selectField, switchBox } from "../../ui/parts/controls"
import type { LinkChoice } from "../link/linkChoices"
import { isOpen, type LinkState } from "../link/linkState"

export type ConnectionFacts = {
  readonly link: LinkState
  readonly choices: readonly LinkChoice[]
  readonly chosen: string
  readonly canConnect: boolean
  readonly canSet: boolean
  readonly expert: boolean
}

const BUTTONS: Readonly<Record<LinkState, readonly [label: string, look: ButtonOptions["look"]]>> = {
  offline: ["连接飞控", "primary"],
  connecting: ["取消连接", "pending"],
  connected: ["断开连接", "plain"],
  restarting: ["取消连接", "pending"],
  failed: ["连接失败", "warning"],
  lost: ["重新连接", "warning"],
}

export function connectionTools(facts: ConnectionFacts): Markup {
  const { link, choices, chosen, canConnect, canSet, expert } = facts
  const [label, look = "plain"] = BUTTONS[link]
  return html`
    <label class="only-heard" for="transport">连接方式</label>
    ${selectField(choices, { id: "transport", value: chosen, disabled: isOpen(link) })}
    ${button(html`<span id="connect-label">${label}</span>`, { id: "connect", look, icon: "plug", disabled: !canConnect })}
    <button type="button" class="button bare" id="endpoint-button"${attributes({ disabled: !canSet })}>连接设置 ↗</button>
    ${switchBox("专家模式", { id: "expert", checked: expert })}`
}
