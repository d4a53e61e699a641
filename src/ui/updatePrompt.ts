// The desktop host updates the program by itself, but asks every question and shows every progress here.
import { clamp } from "../basics/numbers"
import type { UpdatePromptMessage, UpdatesBridge } from "../contracts/desktop"
import { attributes, html, type Markup } from "./html"
import { type Modal, openModal } from "./modal"
import { button, checkBox } from "./parts/controls"

type Prompt = Extract<UpdatePromptMessage, { readonly kind: "prompt" }>

export function installUpdateDialog(updates: Pick<UpdatesBridge, "onMessage" | "reply"> | undefined): void {
  if (!updates?.onMessage) return
  let open: { readonly id: string; readonly modal: Modal } | undefined
  const close = () => {
    const closing = open
    open = undefined
    closing?.modal.close()
  }
  updates.onMessage(message => {
    if (message.kind === "prompt") {
      // The host has already withdrawn the one before.
      close()
      const { id } = message
      const modal = showPrompt(message, (response, ticked) => {
        if (open?.id !== id) return
        close()
        updates.reply(id, response, ticked)
      })
      open = { id, modal }
    } else if (message.id === open?.id) {
      if (message.kind === "close") close()
      else showProgress(open.modal.element, message.percent)
    }
  })
}

function showPrompt(prompt: Prompt, answer: (response: number, ticked: boolean) => void): Modal {
  const buttons = prompt.buttons ?? ["确定"]
  const respond = (response: number) => {
    const box = modal.element.querySelector("#desktop-update-snooze")
    answer(response, box instanceof HTMLInputElement && box.checked)
  }
  const choices = buttons.map((label, index) => {
    const primary = index === 0 && !prompt.percent && label !== "取消下载"
    return button(label, { "data-response": index, look: primary ? "primary" : "plain" })
  })
  const modal = openModal({
    id: "desktop-update-dialog",
    title: prompt.title || "Configurator 更新",
    body: promptBody(prompt),
    // The host names the action first. As in every dialog it stands at the right, and the way out has the focus.
    foot: html`${choices.toReversed()}`,
    focus: `[data-response="${buttons.length - 1}"]`,
    onEscape: () => respond(prompt.cancelId ?? buttons.length - 1),
  })
  modal.element.addEventListener("click", event => {
    const pressed = event.target instanceof Element ? event.target.closest("[data-response]") : null
    if (pressed) respond(Number(pressed.getAttribute("data-response")))
  })
  return modal
}

function promptBody({ detail, percent, snooze }: Prompt): Markup {
  return html`
    <p class="message">${detail}</p>
    ${
      percent !== undefined &&
      html`<div class="progress"><progress max="100" aria-label="更新下载进度"${attributes({ value: percent })}></progress><span class="progress-text">${percent}%</span></div>`
    }
    ${snooze && checkBox("7 天内不再提示", { id: "desktop-update-snooze" })}`
}

function showProgress(dialog: HTMLElement, reported: number): void {
  const percent = clamp(reported || 0, 0, 100)
  const bar = dialog.querySelector("progress")
  const text = dialog.querySelector(".progress-text")
  if (!bar || !text) return
  bar.value = percent
  text.textContent = `${percent}%`
}
