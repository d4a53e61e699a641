// The sensor calibrations as a screen.
import "./calibration.css"
import type { OverviewSnapshot, PageView, SnapshotSource } from "../../contracts/pages"
import { askInSession } from "../../editing/askInSession"
import { drawCorvaneAttitude } from "../../ui/attitudeDial"
import { createScreen, dialogs, type Screen } from "../../ui/kit"
import type { CalibrationController } from "./CalibrationController"
import { CalibrationForm } from "./view/CalibrationForm"
import { ACTIONS, type ActionContext } from "./view/calibrationActions"
import { CALIBRATION_TOOLS, calibrationPage } from "./view/calibrationPage"
import type { View } from "./view/parts"
import { DIAL_ID } from "./view/postureViews"

/**
 * Ties the controller to the page: either source can cause a redraw, and clicks are looked up by
 * their data attributes.
 */
export function createCalibrationScreen(
  calibration: CalibrationController,
  overview: SnapshotSource<OverviewSnapshot>,
): PageView {
  const form = new CalibrationForm()
  // Built anew for each draw and each action, so an action works with the values of its click and
  // not of the last drawing.
  const view = (): View => {
    const now = calibration.getSnapshot()
    return { ...now, form, overview: overview.getSnapshot(), unable: !now.ready || now.busy }
  }
  // `action` runs only after a yes. A refused or withdrawn question ends quietly.
  const confirmed: ActionContext["confirmed"] = async (question, action, change = []) => {
    const ask = (text: string) => askWhileReady(calibration, screen, text)
    if (await calibration.askAlong(change, question, ask)) await action()
  }
  const screen: Screen = createScreen({
    follow: [calibration, overview],
    locked: calibration.locked,
    draw: () => calibrationPage(view(), screen.failure()),
    drawn: root => {
      const { roll, pitch, yaw } = overview.getSnapshot().attitude
      const dial = root.querySelector<HTMLCanvasElement>(`#${DIAL_ID}`)
      drawCorvaneAttitude(dial, Number(roll.value), Number(pitch.value), Number(yaw.value))
    },
    on: {
      "input [data-form]": control => form.take(control),
      "toggle [data-fold]": fold => form.takeFold(fold),
      "change #calibration-auto": box => calibration.autoConfirm.setAuto(box.checked === true),
    },
    actions: {
      "click [data-tool]": ({ dataset }) => {
        const entry = CALIBRATION_TOOLS.find(({ tool }) => tool === dataset.tool)
        // Returns before `forget`, so clicking the tool that is already open keeps what was typed.
        // The same holds when `open` throws.
        if (!entry || entry.tool === calibration.getSnapshot().tool) return
        calibration.open(entry.tool)
        form.forget()
      },
      "click [data-action]": ({ dataset }) =>
        ACTIONS[dataset.action ?? ""]?.({ calibration, view: view(), confirmed, ask: screen.ask }),
    },
  })
  // Input typed for one session and a failure shown in it must not carry over into the next.
  calibration.onNewSession(() => {
    form.forget()
    screen.clearFailure()
  })
  return screen
}

/** A yes counts only for the vehicle that was asked about, and only while that is still ready. */
async function askWhileReady(
  calibration: CalibrationController,
  screen: Screen,
  question: string,
): Promise<boolean> {
  // Aborted as soon as the controller reports a snapshot that is not ready, for instance when the
  // vehicle is armed while the dialog is open.
  const unready = new AbortController()
  const stopWatching = calibration.subscribe(() => calibration.getSnapshot().ready || unready.abort())
  // Either signal withdraws the dialog: `left` from the session helper, or the loss of readiness.
  const answer = askInSession(calibration, screen, left =>
    dialogs.confirm(question, { title: "校准操作确认", signal: AbortSignal.any([left, unready.signal]) }),
  )
  // `finally` ends the subscription however the question ends, and passes the answer or the error
  // on unchanged.
  return answer.finally(stopWatching)
}
