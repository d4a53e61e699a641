// Link signing as a screen. Whatever could lock the user out is asked about first.
import "./linkSecurity.css"
import type { PageView } from "../../contracts/pages"
import { askInSession } from "../../editing/askInSession"
import { linkRuleWarning } from "../../parameters/linkRules"
import {
  CALM_PERIOD_MS,
  checkBox,
  createScreen,
  type EventElement,
  html,
  openFormDialog,
  readParameterControl,
  type Screen,
  whenChanged,
} from "../../ui/kit"
import type { LinkSecurityController } from "./LinkSecurityController"
import { counters, SECRET_HINTS, securityPage } from "./securityPage"

type Security = LinkSecurityController

const QUESTIONS = {
  disable: "关闭本地签名可能使飞控拒绝后续命令。此操作不清除飞控密钥。是否继续？",
  send: "将当前本地密钥发送给已连接飞控，替换其原有签名密钥。其他地面站也需使用相同密钥。密钥以明文传输，仅可通过可信直连链路配置。",
  clear: "清除飞控签名会取消相应链路的签名保护，并关闭本地签名。此请求没有 ACK，发送后需重新连接核实。",
} as const
const UNIDENTIFIED = "当前收不到可验证的飞控消息，无法确认链路另一端是哪一架飞控。请先核对所连飞控。"

export function createLinkSecurityScreen(security: Security): PageView {
  const provision = async (clear: boolean) => {
    const question = clear ? QUESTIONS.clear : QUESTIONS.send
    const warning = security.getSnapshot().silent ? UNIDENTIFIED : ""
    if (await confirm(security, screen, warning + question, true)) await security.provision(clear, true)
  }
  const screen: Screen = createScreen({
    follow: [whenChanged(security, apartFromCounters)],
    draw: () => securityPage(security.getSnapshot(), screen.failure()),
    live: () => ({ counters: counters(security.getSnapshot()) }),
    livePeriodMs: CALM_PERIOD_MS,
    shown: () => {
      const stopWatching = security.onNewSession(() => {
        forgetSecret()
        screen.clearFailure()
      })
      return () => {
        stopWatching()
        forgetSecret()
      }
    },
    on: {
      "change #signing-source": () => {
        forgetSecret()
        control("secret")?.setAttribute("placeholder", SECRET_HINTS[keySource()])
      },
    },
    actions: {
      "click #signing-enable": () => enable(security),
      "click #signing-disable": async () =>
        (await confirm(security, screen, QUESTIONS.disable)) && security.disable(),
      "click #signing-send": () => provision(false),
      "click #signing-clear": () => provision(true),
      "change [data-param]": control => changeRule(security, screen, control),
    },
  })
  return screen
}

const control = (name: string) => document.querySelector<HTMLInputElement>(`#signing-${name}`)
const keySource = () => (control("source")?.value === "hex" ? "hex" : "passphrase")

function forgetSecret(): void {
  const field = control("secret")
  if (field) field.value = ""
}

function enable(security: Security): void {
  const linkId = control("link")?.value.trim()
  if (!linkId) throw new Error("请输入链路 ID。")
  security.configure(
    keySource(),
    control("secret")?.value ?? "",
    Number(linkId),
    control("strict")?.checked ?? false,
  )
  forgetSecret()
}

async function changeRule(security: Security, screen: Screen, element: EventElement): Promise<void> {
  const { id, value } = readParameterControl(element)
  if (!Number.isFinite(value)) throw new Error("请输入有效数值。")
  const current = security.getSnapshot().fields.find(field => field.id === id)?.current
  const question = `${id}：${current} → ${value}。${linkRuleWarning([id])}是否写入并回读？`
  const ask = async (text: string) => (await confirm(security, screen, text)) === true
  if (await security.askAlong([id], question, ask)) await security.setParameter(id, value, true)
}

function confirm(
  security: Security,
  screen: Screen,
  question: string,
  needsTrust = false,
): Promise<true | undefined> {
  const trust = checkBox("我确认当前是直连 USB 或可信有线链路，且不存在不可信转发。", { name: "trusted" })
  return askInSession(security, screen, signal =>
    openFormDialog({
      title: "确认链路安全操作",
      confirmLabel: "确认执行",
      signal,
      body: html`<p class="message">${question}</p>${needsTrust && trust}`,
      read: form => {
        if (needsTrust && !form.has("trusted")) throw new Error("请确认当前连接可信后再发送。")
        return true
      },
    }),
  )
}

/** The counters change with every message. For them alone the page is not drawn again. */
function apartFromCounters(security: ReturnType<Security["getSnapshot"]>): readonly unknown[] {
  const {
    verified: _a,
    unsigned: _b,
    unverified: _c,
    rejections: _d,
    lastRejection: _e,
    context: _f,
    ...rest
  } = security
  return Object.values(rest)
}
