// The arming checks and the core settings as a screen.
import "./flightController.css"
import type { PageView } from "../../contracts/pages"
import { createScreen, readParameterControl, type Screen } from "../../ui/kit"
import type { FlightControllerSettingsController } from "./FlightControllerSettingsController"
import { flightControllerPage } from "./flightControllerPage"
import { ThresholdDialog } from "./ThresholdDialog"

export function createFlightControllerScreen(settings: FlightControllerSettingsController): PageView {
  let dialog: ThresholdDialog | undefined
  const openThresholds = (bit: number) => {
    const { blocked, busy, checks } = settings.getSnapshot()
    const check = checks.options.find(each => each.bit === bit)
    if (blocked || busy || !check) return
    dialog?.close()
    dialog = new ThresholdDialog(settings, check)
  }
  const screen: Screen = createScreen({
    follow: [settings],
    draw: () => flightControllerPage(settings.getSnapshot(), screen.failure()),
    shown: () => {
      const stopWatching = settings.onNewSession(screen.clearFailure)
      return () => {
        stopWatching()
        dialog?.close()
      }
    },
    actions: {
      "change [data-check]": box => settings.setCheck(Number(box.dataset.check), box.checked === true),
      "change [data-param]": control => {
        const { id, text, bit } = readParameterControl(control)
        return bit ? settings.setBit(id, bit.number, bit.on) : settings.setValue(id, text)
      },
      "click #checks-restore": () => settings.restoreChecks(),
      "click #checks-disable": () => settings.disableChecks(),
      "click [data-thresholds]": ({ dataset }) => openThresholds(Number(dataset.thresholds)),
    },
  })
  return screen
}
