// The whole page: picture and settings at the left, the elements at the right.
import { READ_AGAIN_HINT } from "../../../editing/vehicleFacts"
import { button, type Content, dock, type Feedback, html, type Markup, pageHead } from "../../../ui/kit"
import type { OsdConfigurationSnapshot } from "../OsdConfigurationController"
import { elementList } from "./elementList"
import { previewCard } from "./previewCard"
import { settingCards } from "./settingCards"
import { type OsdChoices, type ShownScreen, shownScreen } from "./shownScreen"

export function renderOsdPage(osd: OsdConfigurationSnapshot, choices: OsdChoices, failure: string): Markup {
  const shown = shownScreen(osd, choices)
  const canRead = !osd.busy && osd.readBlocked === ""
  return html`
    ${pageHead("OSD 布局", "ON SCREEN DISPLAY", "", headButtons(osd, shown, canRead))}
    <div class="osd">
      <div class="stack" role="region" aria-label="布局与系统设置">
        ${previewCard(shown, osd.screens, choices.selected)} ${settingCards(shown, osd.fields, choices)}
      </div>
      ${elementList(shown, choices, canRead)}
    </div>
    ${dock(feedback(osd, shown, failure))}`
}

function headButtons(osd: OsdConfigurationSnapshot, { locked }: ShownScreen, canRead: boolean): Content {
  const { dirty, busy, plan, planError } = osd
  return [
    button("导出当前 OSD 配置", { id: "osd-export", icon: "download", disabled: !canRead }),
    button("撤销草稿", { id: "osd-discard", icon: "undo", disabled: !dirty || busy }),
    button(dirty ? `确认并写入 · ${plan.length}` : "确认并写入", {
      id: "osd-save",
      look: "primary",
      disabled: !dirty || locked || planError !== "",
    }),
  ]
}

function feedback(osd: OsdConfigurationSnapshot, { field }: ShownScreen, failure: string): Feedback {
  const state = osd.progress || osd.blocked
  const lacksScreens = osd.screens.length === 0 && Boolean(field("OSD_TYPE")?.current)
  return {
    error: failure || osd.error || (state ? "" : osd.planError),
    progress: state || (lacksScreens ? READ_AGAIN_HINT : ""),
  }
}
