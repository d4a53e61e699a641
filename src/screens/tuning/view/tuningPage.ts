// The tuning screen from top to bottom. The head of the review stays in sight, however far down its list lies.

import { ARDUPILOT_SOURCES, copterDocs, planeDocs } from "../../../basics/outsideAddresses"
import { COPTER_OR_PLANE_ONLY } from "../../../editing/guards"
import { type Content, dock, html, type Markup, notice, pageHead, tabs } from "../../../ui/kit"
import { groupCard } from "./groupCard"
import { initialAssistant } from "./initialAssistant"
import { type PageState, TUNING_TABS, type TuningView } from "./pageState"
import { isPlane, link, tuningCard } from "./parts"
import { rateAssistant } from "./rateAssistant"
import { reviewHead, reviewTable } from "./review"

const FLIGHT_MODE_GROUPS = ["acro", "angle", "alt", "loiter", "waypoint", "rtl"] as const
const GAIN_GROUPS = ["performance", "roll", "pitch", "yaw", "autotune"] as const
const QUICKTUNE_SOURCE = `${ARDUPILOT_SOURCES}/master/libraries/AP_Scripting/applets/VTOL-quicktune.lua`

const BODIES: Readonly<Record<PageState["tab"], (view: TuningView) => Content>> = {
  controller: view => [
    FLIGHT_MODE_GROUPS.map(group => groupCard(view, group)),
    view.tuning.context?.vehicle === "Copter" && rateAssistant(view),
  ],
  pid: view => [GAIN_GROUPS.map(group => groupCard(view, group)), autotuneGuide(view), quickTuneCard(view)],
  initial: initialAssistant,
}

export function tuningPage(view: TuningView, failure: string): Markup {
  const { blocked, rebootRequired, busy, error } = view.tuning
  const { tab } = view.state
  const head = pageHead("BASIC 调试", "TUNING")
  if (blocked === COPTER_OR_PLANE_ONLY) return html`<div class="tuning">${head}${notice(blocked)}</div>`
  // A run that fails tells its cause, and the controller the same with how far it came.
  const shownError = error.includes(failure) ? error : failure
  return html`
    <div class="tuning">
      ${head}
      ${tabs("调试页面", TUNING_TABS, tab, `tuning-${tab}`)}
      <div class="stack" id="tuning-${tab}" role="tabpanel" aria-labelledby="tab-${tab}">${BODIES[tab](view)}</div>
      ${reviewHead(view)}
      ${reviewTable(view)}
      ${dock({
        reboot: rebootRequired && "部分设置需要重启飞控后生效。",
        blocked,
        error: shownError,
        [busy ? "progress" : "note"]: view.tuning.notice,
      })}
    </div>`
}

function autotuneGuide(view: TuningView): Markup {
  const guide = isPlane(view) ? planeDocs("automatic-tuning-with-autotune") : copterDocs("autotune")
  return tuningCard(
    view,
    { key: "autotune-guide", title: "AutoTune 操作" },
    html`<div class="stack">
      ${isPlane(view) && html`<p>固定翼使用 AUTOTUNE 模式，在安全高度完成横滚/俯仰方向操纵；QuadPlane 的 Q_AUTOTUNE 参数仅用于 VTOL 调试，请分别遵循对应官方流程。</p>`}
      <p>${link("完整操作流程", guide)}</p>
    </div>`,
  )
}

function quickTuneCard(view: TuningView): Markup {
  const { quickLoaded } = view.tuning
  const title = `QuickTune ${quickLoaded ? "· 已检测到 Lua 参数" : "· 需加载 VTOL-quicktune.lua"}`
  return tuningCard(
    view,
    // Another card once the script runs: an open page leaves a card as folded as it first stood there.
    { key: quickLoaded ? "quicktune-loaded" : "quicktune", title, open: quickLoaded },
    html`<div class="stack">
      ${quickLoaded && [html`<p>已收到 QUIK_ENABLE；请核对当前脚本版本。</p>`, groupCard(view, "quick")]}
      <p>${link("安装与操作说明", copterDocs("quiktune"))} · ${link("参数源码", QUICKTUNE_SOURCE)}</p>
    </div>`,
  )
}
