// The firmware screen: hands what the user does to the controller, one action at a time, and watches for ports.
import "./firmware.css"
import type { PageView } from "../../contracts/pages"
import { confirmInSession } from "../../editing/askInSession"
import { browserScheduler } from "../../runtime/browserScheduler"
import { createScreen, type Screen, type ScreenActions, takeChosenFile } from "../../ui/kit"
import { type FirmwareChannel, type FirmwareVehicle, suggestBuild } from "../builds/filterFirmwareBuilds"
import type { FirmwareFiles } from "../FirmwareFiles"
import type { FirmwareChoice, FirmwareUpdateController } from "../update/FirmwareUpdateController"
import type { FirmwareCommand, FirmwareMode, FirmwareSnapshot } from "../update/firmwareState"
import { isHexFile } from "../update/readFirmwareFile"
import { type FirmwareView, firmwarePage } from "./firmwarePage"
import { PortPicker } from "./PortPicker"
import { COMMAND_QUESTIONS, flashQuestion, type Question } from "./questions"

const PORT_REFRESH_MS = 1500

export const createFirmwareScreen = (
  firmware: FirmwareUpdateController,
  files: FirmwareFiles,
  desktop: boolean,
): PageView => new FirmwarePage(firmware, files, desktop).screen

/**
 * Joins the controller, the access to files and ports, and the drawn page. What concerns the
 * firmware stays in the controller; kept here are the picked build, the erase consent, the two
 * port lists and the mark of a running action. `#view` puts both together anew whenever the page
 * is drawn or a decision is made.
 */
class FirmwarePage {
  readonly screen: Screen
  readonly #firmware: FirmwareUpdateController
  readonly #files: FirmwareFiles
  readonly #desktop: boolean
  readonly #serial: PortPicker
  readonly #dfu: PortPicker
  /**
   * True from the start of an action until its promise settles, including the time a question
   * waits for its answer. Meanwhile the controls are locked and the timer leaves the ports alone.
   */
  #pending = false
  /**
   * The address of the build that the user picked. It isn't cleared when the list changes: once it
   * is no longer in the list, `#view` falls back to the suggested build, or to none.
   */
  #build = ""
  /** The consent to erase everything holds for the selection at which it was given, and for no other. */
  #eraseConfirmedFor: string | undefined

  constructor(firmware: FirmwareUpdateController, files: FirmwareFiles, desktop: boolean) {
    this.#firmware = firmware
    this.#files = files
    this.#desktop = desktop
    this.#serial = new PortPicker(
      () => files.ports(),
      id => files.selectPort(id),
    )
    this.#dfu = new PortPicker(
      () => files.dfuPorts(),
      id => files.selectDfuPort(id),
    )
    // The handlers under `on` just change a value of the screen and redraw, so they do without the
    // guard that wraps the actions.
    this.screen = createScreen({
      follow: [firmware],
      // The view must be made inside this callback and not earlier: `#view` asks `this.screen` for
      // its failure, and that field is set only when `createScreen` has returned.
      draw: () => firmwarePage(this.#view()),
      locked: () => firmware.getSnapshot().busy !== "",
      shown: () => this.#watchPorts(),
      on: {
        "change #fw-build": ({ value = "" }) => {
          this.#build = value
          this.screen.redraw()
        },
        "change #fw-erase": ({ checked }) => {
          // A key is stored instead of a flag, so a new target, vehicle, channel, mode or artifact
          // revision unticks the box without extra code in the places that change them.
          this.#eraseConfirmedFor = checked ? selectionKey(firmware.getSnapshot()) : undefined
          this.screen.redraw()
        },
      },
      actions: this.#oneAtATime(this.#actions()),
    })
  }

  #actions(): ScreenActions {
    const firmware = this.#firmware
    return {
      "change #fw-target": ({ value = "" }) => this.#chooseBuilds({ target: value }),
      "change #fw-vehicle": ({ value }) => this.#chooseBuilds({ vehicle: value as FirmwareVehicle }),
      "change #fw-channel": ({ value }) => this.#chooseBuilds({ channel: value as FirmwareChannel }),
      "change #fw-mode": ({ value }) => this.#chooseMode(value as FirmwareMode),
      "change #fw-port": ({ value = "" }) => this.#serial.choose(value),
      "change #fw-dfu": ({ value = "" }) => this.#dfu.choose(value),
      "change #fw-file": chooser => this.#import(takeChosenFile(chooser)),
      "click [data-command]": ({ dataset }) => this.#command(dataset.command as FirmwareCommand),
      "click #fw-check": () => firmware.checkUpdate(),
      "click #fw-list": () => firmware.refreshBuilds(),
      "click #fw-download": () => firmware.downloadBuild(this.#view().build),
      "click #fw-probe": () => firmware.probeSd(this.#view().build),
      "click #fw-clear": () => firmware.clearCache(),
      "click #fw-ports": () => this.#refreshPorts(),
      "click #fw-grant-port": () => this.#serial.grant(() => this.#files.requestPort()),
      "click #fw-grant-dfu": () => this.#dfu.grant(() => this.#files.requestDfuPort()),
      "click #fw-flash": () => this.#flash(),
    }
  }

  /**
   * A second action is dropped, not queued, so a double click on the flash button starts one
   * flash. The mark is shared by all the wrapped actions. `finally` frees it after a failure as
   * well, or the screen would stay locked, and the error still goes on to the caller.
   */
  #oneAtATime(actions: ScreenActions): ScreenActions {
    const alone =
      (action: ScreenActions[string]): ScreenActions[string] =>
      async (element, event) => {
        if (this.#pending) return
        this.#pending = true
        try {
          await action(element, event)
        } finally {
          this.#pending = false
        }
      }
    return Object.fromEntries(Object.entries(actions).map(([name, action]) => [name, alone(action)]))
  }

  /**
   * Downloading and probing take `build` from here too, so they act on the same build that the
   * page shows, even if the user never picked one.
   */
  #view(): FirmwareView {
    const snapshot = this.#firmware.getSnapshot()
    const { builds, busy, channel } = snapshot
    return {
      ...snapshot,
      targets: this.#firmware.targets,
      desktop: this.#desktop,
      locked: busy !== "" || this.#pending,
      failure: this.screen.failure(),
      build: (builds.find(({ url }) => url === this.#build) ?? suggestBuild(builds, channel))?.url ?? "",
      eraseConfirmed: this.#eraseConfirmedFor === selectionKey(snapshot),
      serial: this.#serial,
      dfu: this.#dfu,
    }
  }

  /** A board that enters its bootloader leaves the list and comes back, often under another name. */
  #watchPorts(): () => void {
    this.#firmware.setActive(true)
    void this.screen.act(() => this.#refreshPorts())
    // A failed reading by the timer is passed over, since the next one follows 1.5 seconds later.
    // SD mode shows no ports, so nothing is read for it.
    const timer = browserScheduler.repeat(() => {
      const { locked, mode } = this.#view()
      if (!locked && mode !== "sd") this.#refreshPorts().then(this.screen.redraw, () => {})
    }, PORT_REFRESH_MS)
    // Leaving the screen ends the polling and withdraws the consent, which has to be given again
    // on return.
    return () => {
      timer.cancel()
      this.#firmware.setActive(false)
      this.#eraseConfirmedFor = undefined
    }
  }

  #refreshPorts(): Promise<void> {
    return (this.#firmware.getSnapshot().mode === "dfu" ? this.#dfu : this.#serial).refresh()
  }

  async #chooseBuilds(choice: FirmwareChoice): Promise<void> {
    // Configured first, so that the list is read for the new choice.
    this.#firmware.configure(choice)
    await this.#firmware.refreshBuilds()
  }

  async #chooseMode(mode: FirmwareMode): Promise<void> {
    this.#firmware.configure({ mode })
    await this.#refreshPorts()
  }

  /** The kind of file says how it is written. */
  async #import(file: File | undefined): Promise<void> {
    if (!file) return
    // A HEX file switches to DFU. Any other file moves DFU back to USB, but leaves SD mode as it
    // is.
    if (isHexFile(file.name)) this.#firmware.configure({ mode: "dfu" })
    else if (this.#firmware.getSnapshot().mode === "dfu") this.#firmware.configure({ mode: "usb" })
    await this.#firmware.loadFile(file.name, await this.#files.read(file))
  }

  /**
   * The `true` tells the controller that the user has agreed, so this call has to stay behind the
   * question.
   */
  async #command(kind: FirmwareCommand): Promise<void> {
    if (await this.#ask(COMMAND_QUESTIONS[kind])) await this.#firmware.command(kind, true)
  }

  /** A connected vehicle restarts in any case. */
  #ask([question, options]: Question): Promise<boolean> {
    return confirmInSession(this.#firmware, this.screen, question, { ...options, change: "restart" })
  }

  /**
   * The view is taken once, before the question. The question describes that view, and the consent
   * passed on is the one that stood then, whatever changes while the user is deciding.
   */
  async #flash(): Promise<void> {
    const view = this.#view()
    if (!(await this.#ask(flashQuestion(view)))) return
    await this.#firmware.flash({ confirmed: true, eraseConfirmed: view.eraseConfirmed })
  }
}

/**
 * For example "MatekH743|Copter|stable|dfu|2" when the revision is 2. Without a target the first
 * part is empty.
 */
const selectionKey = ({ target, vehicle, channel, mode, artifactRevision }: FirmwareSnapshot): string =>
  [target?.name, vehicle, channel, mode, artifactRevision].join("|")
