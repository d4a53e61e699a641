// The flight modes as a screen.
import "./modes.css"
import type { PageView } from "../../contracts/pages"
import { createScreen, type EventElement, type Screen, whenChanged } from "../../ui/kit"
import type { FlightModesController, FlightModesSnapshot } from "./FlightModesController"
import { flightModeReadings, flightModesPage, type Writing } from "./flightModesPage"

export function createFlightModesScreen(modes: FlightModesController): PageView {
  let writing: Writing | undefined
  const write =
    (action: (value: number, control: EventElement) => Promise<void>) => (control: EventElement) => {
      writing = { controlId: control.id, value: Number(control.checked ?? control.value) }
      return action(writing.value, control)
    }
  const screen: Screen = createScreen({
    follow: [whenChanged(modes, formFacts)],
    draw: () => flightModesPage(modes.getSnapshot(), writing, screen.failure()),
    live: () => flightModeReadings(modes.getSnapshot()),
    shown: () => modes.onNewSession(screen.clearFailure),
    actions: {
      "change #modes-airmode": write(on => modes.setAirMode(on === 1)),
      "change #modes-arm-channel": write(channel =>
        modes.setArmChannel(channel, modes.getSnapshot().airmode),
      ),
      "change #modes-FLTMODE_CH": write(channel => modes.setModeChannel(channel)),
      "change #modes-ARMING_RUDDER": write(value => modes.setRudder(value)),
      "change [data-slot]": write((mode, { dataset }) => modes.setSlot(Number(dataset.slot), mode)),
      "change [data-function]": write((value, { dataset }) =>
        modes.setFunction(Number(dataset.function), value),
      ),
    },
  })
  return screen
}

function formFacts({
  slots,
  expert,
  fresh,
  blocked,
  busy,
  error,
  note,
  progress,
}: FlightModesSnapshot): readonly unknown[] {
  return [slots, expert, fresh, blocked, busy, error, note, progress]
}
