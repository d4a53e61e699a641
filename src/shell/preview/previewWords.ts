// Where the design preview speaks otherwise than the application: it must never pass for a connection.
import { html, type Markup, selectField } from "../../ui/kit"
import type { ShellWords } from "../AppShell"
import type { NoticeLine } from "../frame/notices"
import { formField } from "../link/EndpointDialog"
import type { PreviewSession } from "./PreviewSession"

const NO_DATA: NoticeLine = {
  tone: "warning",
  title: "数据服务读取失败",
  text: "请检查预览服务后重新加载。不会使用内置样本替代。",
}

const WAITING: NoticeLine = {
  tone: "pending",
  title: "等待飞控数据",
  text: "连接已建立，板卡、姿态与检查结果尚未上报。",
}

export const DOCS_WORDS = {
  connect: "预览连接后的界面",
  note: "这是一份 HTML 入门说明。完整模块文档随各模块设计补充；底部评审工具可切换连接、断链与数据过期状态。",
}

export const NO_MESSAGES = "设计预览 · 连接后显示飞控消息"

/**
 * hasData is settled once, when the shell is built, but the scenario is read from the session at
 * each call of notice, so a later choice in the bar counts. Missing data goes first: its warning
 * stands in every scenario, "empty" included.
 */
export function shellWords(session: PreviewSession, hasData: boolean): ShellWords {
  return {
    notice: () => (hasData ? (session.scenario === "empty" ? WAITING : undefined) : NO_DATA),
    vehicle: ({ identity }) =>
      `${identity.vehicle === "ArduPlane" ? "ArduPlane · 固定翼" : "ArduCopter · 多旋翼"} / SYS 1 / COMP 1`,
    endpoint: { caption: "设计预览：连接参数仅保存在当前页面，不访问设备。", fields: deviceFields },
  }
}

/**
 * Only "webusb" and "serial" have fields of their own here; the network kinds get undefined. No
 * device is asked for its ports or rates: both lists are fixed.
 */
function deviceFields(choice: string): Markup | undefined {
  if (choice === "webusb") return html`<p>通过浏览器授权选择兼容的 USB 设备。当前仅演示，不打开设备。</p>`
  if (choice !== "serial") return undefined
  const ports = [{ value: "demo", label: "演示端口 · 未打开设备" }]
  const rates = [115200, 57600, 921600].map(rate => ({ value: rate, label: String(rate) }))
  return html`
    ${formField("设备端口", "path", selectField(ports, { id: "endpoint-path" }))}
    ${formField("波特率", "baudRate", selectField(rates, { id: "endpoint-baudRate" }))}`
}
