// The failsafes as a screen.
import "./failsafe.css"
import type { PageView } from "../../contracts/pages"
import { createScreen, readParameterControl, type Screen } from "../../ui/kit"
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
      "change [data-param]": control => {
        const { id, text, bit } = readParameterControl(control)
        return bit ? failsafe.setBit(id, bit.number, bit.on) : failsafe.setValue(id, text)
      },
      "click [data-disable]": ({ dataset }) => failsafe.disableGroup(dataset.disable ?? ""),
    },
  })
  return screen
}
