// The failsafes as a screen.
import "./failsafe.css"
import type { PageView } from "../../contracts/pages"
import { confirmInSession } from "../../editing/askInSession"
import { linkRuleWarning } from "../../parameters/linkRules"
import { createScreen, type EventElement, readParameterControl, type Screen } from "../../ui/kit"
import type { FailsafeController } from "./FailsafeController"
import { failsafePage } from "./failsafePage"
import type { FailsafeTab } from "./failsafeSections"

export function createFailsafeScreen(failsafe: FailsafeController): PageView {
  let tab: FailsafeTab = "protection"
  const startOver = () => {
    tab = "protection"
    screen.clearFailure()
  }
  const screen: Screen = createScreen({
    follow: [failsafe],
    draw: () => failsafePage(failsafe.getSnapshot(), tab, screen.failure()),
    shown: () => {
      const stopWatching = failsafe.onNewSession(startOver)
      return () => {
        stopWatching()
        startOver()
      }
    },
    on: {
      "click [data-tab]": ({ dataset }) => {
        tab = dataset.tab === "behavior" ? "behavior" : "protection"
        screen.redraw()
      },
    },
    actions: {
      "change [data-param]": control => write(failsafe, screen, control),
      "click [data-disable]": ({ dataset }) => failsafe.disableGroup(dataset.disable ?? ""),
    },
  })
  return screen
}

async function write(failsafe: FailsafeController, screen: Screen, control: EventElement): Promise<void> {
  const { id, text, value, bit } = readParameterControl(control)
  if (bit) return failsafe.setBit(id, bit.number, bit.on)
  const warning = linkRuleWarning([id])
  if (warning && Number.isFinite(value)) {
    const question = `${id}：改为 ${value}。${warning}是否写入并回读？`
    if (!(await confirmInSession(failsafe, screen, question, { change: [id] }))) return
  }
  await failsafe.setValue(id, text)
}
