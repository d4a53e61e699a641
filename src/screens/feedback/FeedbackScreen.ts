// The form in which a user tells the makers what is wrong or missing.
import "./feedback.css"
import type { PageView } from "../../contracts/pages"
import { attributes, card, checkBox, createScreen, html, type Markup, notice, pageHead } from "../../ui/kit"
import { collectDeviceInfo } from "./deviceInfo"
import { FeedbackForm, type FeedbackSnapshot, type LogKind } from "./FeedbackForm"
import { feedbackAddress, isServedHere } from "./feedbackService"

const MAX_MESSAGE = 5000
const MAX_CONTACT = 160

export function createFeedbackScreen({ hostname }: Pick<Location, "hostname"> = location): PageView {
  const form = new FeedbackForm({
    address: feedbackAddress(hostname),
    collectDeviceInfo: () => collectDeviceInfo(isServedHere(hostname)),
  })
  return createScreen({
    follow: [form],
    draw: () => renderFeedbackPage(form.getSnapshot(), form.canSend),
    drawn: root => {
      // A file that is no longer held must be gone from its chooser too, or it could not be chosen again.
      for (const chooser of root.querySelectorAll<HTMLInputElement>("[data-log]")) {
        if (!form.getSnapshot().files[chooser.dataset.log as LogKind]) chooser.value = ""
      }
    },
    on: {
      "input #feedback-message": ({ value = "" }) => form.write({ message: value }),
      "input #feedback-contact": ({ value = "" }) => form.write({ contact: value }),
      "change [data-include]": ({ dataset, checked = false }) =>
        form.include(dataset.include as LogKind | "device", checked),
      "change [data-log]": ({ dataset, files }) => form.attach(dataset.log as LogKind, files?.[0]),
      "submit form": (element, event) => {
        event.preventDefault()
        if (!form.getSnapshot().message.trim()) element.querySelector("textarea")?.focus()
        void form.submitFeedback()
      },
    },
  })
}

function renderFeedbackPage(feedback: FeedbackSnapshot, canSend: boolean): Markup {
  const { message, contact, busy, status, include } = feedback
  const locked = { readonly: busy }
  return html`
    ${pageHead("反馈", "FEEDBACK")}
    ${!canSend && notice("此版本没有设置反馈服务的地址，反馈无法提交。", { tone: "warning" })}
    ${card(
      { title: "告诉我们", icon: "feedback", className: "feedback" },
      html`
        <form>
          <div class="form-field">
            <label for="feedback-message">反馈内容</label>
            <textarea class="control" id="feedback-message" rows="7" required${attributes({ maxlength: MAX_MESSAGE, ...locked })} placeholder="请描述遇到的问题或改进建议">${message}</textarea>
          </div>
          <div class="form-field">
            <label for="feedback-contact">联系方式（选填）</label>
            <input class="control" id="feedback-contact" autocomplete="off"${attributes({ value: contact, maxlength: MAX_CONTACT, ...locked })}>
          </div>
          <fieldset>
            <legend>附加资料（选填）</legend>
            ${logChoice(feedback, "log", "上传日志", "选择飞控日志", ".bin,.log")}
            ${logChoice(feedback, "telemetry", "上传数传日志（包含飞控信息）", "选择数传日志", ".tlog")}
            ${checkBox("上传设备信息（操作系统、CPU 架构及逻辑处理器数等）", { "data-include": "device", checked: include.device, disabled: busy })}
          </fieldset>
          <div class="form-line">
            <button type="submit" class="button primary"${attributes({ disabled: busy || !canSend })}>提交反馈</button>
            <p class="form-status" role="status">${status}</p>
          </div>
        </form>`,
    )}`
}

function logChoice(
  { include, files, busy }: FeedbackSnapshot,
  kind: LogKind,
  label: string,
  chooserName: string,
  accept: string,
): Markup {
  const isHidden = !include[kind]
  return html`
    ${checkBox(label, { "data-include": kind, checked: include[kind], disabled: busy })}
    <div class="feedback-file" data-row="${kind}"${attributes({ hidden: isHidden })}>
      <label class="button"><input class="only-heard" type="file" data-log="${kind}"${attributes({ accept, "aria-label": chooserName, disabled: busy || isHidden })}>选择文件</label>
      <span>${files[kind]?.name}</span>
    </div>`
}
