// The cards at the side and below the instrument: what keeps the vehicle from arming, its processor, its words.
import type { OverviewSnapshot } from "../../contracts/pages"
import { card, html, type Markup } from "../../ui/kit"
import { messageList } from "../../ui/messageList"
import { live } from "./liveTexts"

/**
 * `text` also steers the card: with it the sentence is shown, without it the list of issues.
 */
export type PreArmVerdict = {
  readonly status: string
  readonly tone: "plain" | "ready" | "blocked"
  /** Missing when the issues themselves are to be listed. */
  readonly text?: string
}

/** The first sentence that applies. */
export function preArmVerdict({ connected, identity, prearm }: OverviewSnapshot): PreArmVerdict {
  const unknown = (text: string): PreArmVerdict => ({ status: "结果未知", tone: "plain", text })
  const { state, issues } = prearm
  // The order matters from here on. A silent vehicle still counts as connected, so its outdated
  // result has to be caught before the armed state and the issues are used.
  if (state === "stale") return unknown("检查结果已过期，等待新的检查结果。")
  if (!connected) return unknown("等待有效检查结果，不能据此判定可解锁。")
  // Asked before the issues, because those collected earlier are still in the snapshot after
  // arming and would otherwise show as "待处理".
  if (identity.armed) {
    return { status: "飞控已解锁", tone: "plain", text: "此处不推断当前是否满足再次解锁条件。" }
  }
  // A pass with issues still listed is not "ready": passing with two issues falls through to "2
  // 项待处理".
  if (state === "passing" && issues.length === 0) {
    return { status: "检查通过", tone: "ready", text: "已收到明确通过结果。" }
  }
  if (issues.length > 0) return { status: `${issues.length} 项待处理`, tone: "blocked" }
  // A blocked check without any issue text ends here too, since there is nothing to list.
  return unknown("尚未收到完整检查结果。")
}

/**
 * The list is drawn only for a verdict without text, and preArmVerdict() leaves the text out only
 * when there is at least one issue, so the list is never empty.
 */
export function preArmCard(overview: OverviewSnapshot): Markup {
  const { status, tone, text } = preArmVerdict(overview)
  return card(
    { title: "解锁前检查", icon: "shield", aside: "Pre-Arm", className: "prearm" },
    html`
      <p class="verdict" data-tone="${tone}" role="status">${status}</p>
      ${
        text
          ? html`<p class="verdict-text">${text}</p>`
          : html`
            <div class="issues" id="prearm-issues" role="region" tabindex="0" aria-label="解锁前检查问题列表">
              ${overview.prearm.issues.map(issue => html`<p data-row="${issue.text}"><strong>${issue.text}</strong><small>未收录的检查项，保留飞控原始消息。</small></p>`)}
            </div>`
      }`,
  )
}

/**
 * Load, loop rate and temperature are drawn as empty places and the bar at 0, so fillLiveTexts()
 * has to run after each drawing. Only the state of the load is in the markup, so the card changes
 * when the load becomes stale but not with each new number. A "—" puts the bar at 0.
 */
export function processorCard({ cpu }: OverviewSnapshot): Markup {
  return card(
    { title: "CPU 状态", icon: "chip", aside: "负载", className: "processor" },
    html`
      <div class="load" data-state="${cpu.load.state}">
        <p><b>${live("cpu.load")}</b><small>%</small></p>
        <progress max="100" value="0" aria-label="CPU 负载" data-live="cpu.load"></progress>
      </div>
      <div class="processor-foot">
        <span title="SCHED_LOOP_RATE 参数为配置值，不是实测主循环频率">主循环（设定） ${live("cpu.loopRateConfigured")} Hz</span>
        <span title="MCU_STATUS：未收到或过期显示 —">MCU ${live("cpu.temperature")} °C</span>
      </div>`,
  )
}

export const messagesCard = ({ messages }: OverviewSnapshot, whenEmpty?: string): Markup =>
  card(
    { title: "飞控消息", icon: "feedback", aside: "STATUSTEXT · 最新在前", className: "messages flush" },
    messageList(messages, { whenEmpty }),
  )
