// The outputs as a screen. Every change is written at once.
import "./servos.css"
import type { PageView } from "../../contracts/pages"
import { CALM_PERIOD_MS, createScreen, readParameterControl, type Screen } from "../../ui/kit"
import type { ServoConfigurationController } from "./ServoConfigurationController"
import { liveCells, servosPage } from "./servosPage"

export function createServosScreen(servos: ServoConfigurationController): PageView {
  const screen: Screen = createScreen({
    follow: [servos],
    draw: () => servosPage(servos.getSnapshot(), screen.failure()),
    live: () => liveCells(servos.liveOutputs()),
    livePeriodMs: CALM_PERIOD_MS,
    shown: () => () => servos.setActive(false),
    on: {
      // Leaving a field is what writes it.
      "keydown input[type=text][data-param]": (field, event) => {
        if (event instanceof KeyboardEvent && event.key === "Enter") field.blur()
      },
    },
    actions: {
      "click #servo-timers": () => servos.refreshTimers(),
      "change [data-param]": control => {
        const { id, text } = readParameterControl(control)
        return servos.setValue(id, text)
      },
    },
  })
  servos.onNewSession(screen.clearFailure)
  return {
    ...screen,
    mount(container) {
      // Before the first drawing: it begins to read the timers, and the large table would be drawn twice.
      servos.setActive(true)
      screen.mount(container)
    },
  }
}
