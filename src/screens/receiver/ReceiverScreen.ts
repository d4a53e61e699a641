// The receiver as a screen.
import "./receiver.css"
import type { PageView } from "../../contracts/pages"
import { parseValueText } from "../../parameters/values"
import { createScreen, type EventElement, type Screen, whenChanged } from "../../ui/kit"
import { CUSTOM_PIN } from "./configurationCard"
import type { ReceiverController } from "./ReceiverController"
import { receiverPage, receiverReadings } from "./receiverPage"
import { isOffStep } from "./receiverRules"
import type { ReceiverSnapshot } from "./receiverSnapshot"
import { StickPreview } from "./StickPreview"

export function createReceiverScreen(receiver: ReceiverController): PageView {
  const preview = new StickPreview(() => screen.redraw())
  /** Chosen, but not yet written. Void once the vehicle's own mapping is another. */
  let draft: { readonly over: string; readonly mapping: ReceiverSnapshot["mapping"] } | undefined
  let wantsCustomPin = false
  let afterDrawing: ((root: HTMLElement) => void) | undefined

  const shownMapping = () => {
    const { mapping } = receiver.getSnapshot()
    if (draft?.over !== mapping.join()) draft = undefined
    return draft?.mapping ?? mapping
  }
  const startOver = (root: HTMLElement) => {
    draft = undefined
    wantsCustomPin = false
    screen.clearFailure()
    for (const panel of root.querySelectorAll("details")) panel.open = false
  }
  const openWizard = async (start: Promise<void>) => {
    await start
    afterDrawing = root => root.querySelector("#rx-wizard")?.scrollIntoView({ block: "start" })
  }
  const configure = async (control: EventElement) => {
    const { config: id = "", bit } = control.dataset
    if (bit !== undefined) return receiver.setConfigurationBit(id, Number(bit), control.checked === true)
    if (id === "RSSI_ANA_PIN" && control instanceof HTMLSelectElement) {
      wantsCustomPin = control.value === CUSTOM_PIN
      if (wantsCustomPin) {
        afterDrawing = root => root.querySelector<HTMLElement>("#rx-custom-pin")?.focus()
        return
      }
    }
    await receiver.setConfiguration(id, readNumber(control))
    if (id === "RSSI_ANA_PIN") wantsCustomPin = false
  }

  const screen: Screen = createScreen({
    follow: [whenChanged(receiver, formFacts)],
    draw: () =>
      receiverPage(receiver.getSnapshot(), {
        mapping: shownMapping(),
        wantsCustomPin,
        hasPreviewFailed: preview.hasFailed,
        failure: screen.failure(),
      }),
    live: () => {
      const snapshot = receiver.getSnapshot()
      preview.update(snapshot.attitude)
      return receiverReadings(snapshot)
    },
    drawn: root => {
      afterDrawing?.(root)
      afterDrawing = undefined
    },
    shown: root => {
      void preview.open(root.querySelector("#rx-model"))
      const stopWatching = receiver.onNewSession(() => startOver(root))
      return () => {
        stopWatching()
        startOver(root)
        preview.close()
      }
    },
    on: {
      "change [data-role]": ({ dataset, value }) => {
        const mapping = shownMapping().with(Number(dataset.role), Number(value))
        draft = { over: receiver.getSnapshot().mapping.join(), mapping }
        screen.redraw()
      },
    },
    actions: {
      "click #rx-map": () => openWizard(receiver.startMapping()),
      "click #rx-calibrate": () => openWizard(receiver.startCalibration()),
      "click #rx-next": () => receiver.next(),
      "click #rx-cancel": () => receiver.cancel(),
      "click #rx-allow-arming": () => receiver.allowArming(),
      "click #rx-save": () => receiver.save(),
      "click #rx-write-mapping": () => receiver.setMapping(shownMapping().map(channel => channel ?? 0)),
      "change #rx-throttle": ({ value }) => receiver.setThrottle(value === "1"),
      "change [data-config]": configure,
      "change [data-field]": control => receiver.setField(control.dataset.field ?? "", readNumber(control)),
    },
  })
  return screen
}

function formFacts(receiver: ReceiverSnapshot): readonly unknown[] {
  const { session, configuration, rows, blocked, busy, error, note, progress, fresh, receiverLost, wizard } =
    receiver
  const step =
    wizard?.kind === "mapping"
      ? [wizard.step, wizard.awaitingNeutral]
      : [wizard?.phase === "prepare" && wizard.remaining]
  return [
    session,
    configuration,
    rows.length,
    blocked,
    busy,
    error,
    note,
    progress,
    fresh,
    receiverLost,
    wizard?.phase,
    receiver.armingHeldBy,
    receiver.isArmingLost,
    ...step,
  ]
}

function readNumber(control: EventElement): number {
  if (control.matches("[type=checkbox]")) return control.checked ? 1 : 0
  const value = parseValueText(control.value ?? "")
  const { step } = control.dataset
  if (Number.isNaN(value) || (step && isOffStep(value, Number(step))))
    throw new Error("请输入允许范围内的数值。")
  return value
}
