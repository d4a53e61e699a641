// The first page that a user sees: what to do, in three steps. It is also where the user lands when the
// vehicle goes away.
import type { PageView, SnapshotSource } from "../../contracts/pages"
import {
  button,
  card,
  chip,
  createScreen,
  html,
  type IconName,
  icon,
  type Markup,
  pageHead,
} from "../../ui/kit"

export type DocsPorts = {
  readonly link: SnapshotSource<{ readonly linkUp: boolean }>
  readonly openOverview: () => void
  readonly requestConnect: () => void
  /** The design preview has its own. */
  readonly words?: typeof WORDS
}

const WORDS = { connect: "连接飞控", note: "完整模块文档随各模块设计补充。" }

const STEPS = [
  ["01", "选择连接方式", "选择 USB 或网络通道，并检查连接设置。网页端网络通道通过桥接访问。"],
  ["02", "确认飞控信息", "核对型号、固件和传感器状态，避免配置错误的设备。"],
  ["03", "逐步完成配置", "普通模式聚焦必要操作，专家模式提供高级工具。"],
] as const

const HELP: readonly (readonly [icon: IconName, title: string, text: string])[] = [
  [
    "plug",
    "连接与端口",
    "TCP/UDP 最简单的连接方式是桌面版直接填写 IP 和端口。网页请使用 WebSocket 网关；在“连接设置”中选择 WebSocket 可查看三步说明。",
  ],
  ["shield", "理解状态", "正常、警示和未知状态使用各自的颜色，可在软件设置中调整。"],
  ["book", "普通与专家模式", "普通模式不提供参数表直接修改、MAVFTP 文件访问与 MAVLink 检查器。"],
]

export function createDocsPage(ports: DocsPorts): PageView {
  return createScreen({
    follow: [ports.link],
    draw: () => renderDocsPage(ports.link.getSnapshot().linkUp, ports.words),
    on: {
      "click #welcome-action": () => {
        if (ports.link.getSnapshot().linkUp) ports.openOverview()
        else ports.requestConnect()
      },
    },
  })
}

function renderDocsPage(linkUp: boolean, words = WORDS): Markup {
  return html`
    ${pageHead("准备好，开始调试", "START WITH CONFIDENCE", "", chip(linkUp ? "使用指南" : "尚未连接飞控"))}
    <section class="card welcome">
      <div>
        <p class="eyebrow">CorvaneConfigurator</p>
        <h2>从复杂参数，<br>到清晰的飞行准备。</h2>
        <p>面向多旋翼与固定翼的调试工作空间。连接后，先查看飞控信息，再进入所需模块。</p>
        ${button(html`${linkUp ? "返回飞控信息" : words.connect}${icon("arrow")}`, { id: "welcome-action", look: "accent" })}
      </div>
      <svg class="welcome-picture" viewBox="0 0 420 220" aria-hidden="true">${flightPath()}</svg>
    </section>
    <section class="card"><ol class="steps">${STEPS.map(
      ([number, title, text]) => html`<li><b>${number}</b><h3>${title}</h3><p>${text}</p></li>`,
    )}</ol></section>
    <div class="columns">${HELP.map(([drawing, title, text]) => card({ title, icon: drawing }, html`<p>${text}</p>`))}</div>
    <p class="caption">${words.note}</p>`
}

/** An artificial horizon without an aircraft: a horizon line, pitch marks and a bank scale. */
function flightPath(): Markup {
  const marks = [-60, -45, -30, -20, -10, 0, 10, 20, 30, 45, 60]
  return html`
    <g transform="translate(210 196)">
      ${marks.map(angle => html`<path d="M0-170V${angle % 30 === 0 ? -154 : -161}" transform="rotate(${angle})"/>`)}
      <path d="M0-150l-6 11h12z" class="lit"/>
    </g>
    <g transform="rotate(-6 210 130)">
      <path d="M20 130H400"/>
      ${[-60, -40, -20, 20, 40, 60].map(
        (offset, index) =>
          html`<path d="M${index % 2 === 0 ? 180 : 192} ${130 + offset}H${index % 2 === 0 ? 240 : 228}"/>`,
      )}
    </g>
    <path d="M130 130h44l18 14M290 130h-44l-18 14" class="lit"/><circle cx="210" cy="130" r="3" class="lit"/>`
}
