// The RTK and the Remote ID screen: two pages of one view. They draw the controller's snapshot and pass the user's
// actions on; what was started here goes on when they are left.
import { COPTER_OR_PLANE_ONLY } from "../../editing/guards"
import "./positioning.css"
import { ARDUPILOT_SITE } from "../../basics/outsideAddresses"
import { sameItems } from "../../basics/records"
import type { PageView } from "../../contracts/pages"
import { askInSession } from "../../editing/askInSession"
import {
  button,
  corvanePatchHTML,
  createScreen,
  dialogs,
  dock,
  type EventElement,
  externalLink,
  html,
  type Markup,
  notice,
  pageHead,
  readParameterControl,
  type Screen,
  takeChosenFile,
} from "../../ui/kit"
import { gpsCards } from "./gpsCards"
import { InjectionCard } from "./InjectionCard"
import type { PositioningAdapter } from "./PositioningAdapter"
import { type PositioningController, type PositioningSnapshot, WRITTEN } from "./PositioningController"
import { changeQuestion, type PositioningPage, parameterCards } from "./parameterCards"
import { broadcastQuestion, IdentityCard, remoteIdStatusCards } from "./remoteIdCards"

/** Ages and stale marks move on even when nothing is heard. */
const REDRAW_MS = 1000
/** It is large and seldom changes, so it is drawn apart from the reports. */
const PARAMETER_AREA = html`<div class="stack" id="positioning-parameters" data-island></div>`

/**
 * One instance serves both pages. Each redraw takes a fresh snapshot from the controller, #draw
 * turns it into markup, and #drawn then fills what the markup leaves empty. User input goes to the
 * two cards, which hold what was typed, and actions go to the controller, the adapter or the
 * injection card. Parameter changes and the start of a broadcast are confirmed in a dialog first.
 */
export class PositioningScreen implements PageView {
  readonly #positioning: PositioningController
  readonly #injection: InjectionCard
  readonly #identity = new IdentityCard()
  readonly #screen: Screen
  #page: PositioningPage = "rtk"
  /**
   * The parameter cards last built, with the values they were built from, so that a redraw each
   * second need not build them again.
   */
  #parameters: { readonly madeFrom: readonly unknown[]; readonly markup: Markup } | undefined

  constructor(adapter: PositioningAdapter) {
    const positioning = adapter.session
    this.#positioning = positioning
    this.#injection = new InjectionCard(adapter)
    // What was typed or failed for one session must not show up in the next.
    positioning.onNewSession(() => this.#forgetVehicle())
    this.#screen = createScreen({
      follow: [positioning],
      draw: () => this.#draw(),
      drawn: root => this.#drawn(root),
      shown: () => this.#shown(),
      on: {
        "input input, select": control => this.#hear(control),
        "change select": control => this.#hear(control),
      },
      actions: {
        "click #refresh-gps": () => positioning.refresh(),
        "click #list-ports": () => this.#injection.listPorts(),
        "click #start-injection": () => this.#injection.start(),
        "click #stop-injection": () => adapter.stop(),
        "change #inject-file": chooser => {
          // When the chooser yields no file, the adapter is not called.
          const file = takeChosenFile(chooser)
          return file && adapter.file(file)
        },
        "click #start-rid": () => this.#startBroadcast(),
        "click #stop-rid": () => positioning.stopRid(),
        "change [data-param]": control => this.#changeParameter(control),
      },
    })
  }

  mount(container: HTMLElement, variant?: string): void {
    // Any variant but "rid", or none, gives the RTK page.
    const page = variant === "rid" ? "rid" : "rtk"
    // The old page is taken down while #page still names it, so both pages never share one mounted
    // view. Mounting the same page again skips this.
    if (page !== this.#page) this.unmount()
    this.#page = page
    this.#screen.mount(container)
  }

  unmount(): void {
    this.#screen.unmount()
  }

  /**
   * Starts the redraw timer and returns the function that undoes it: the timer is cancelled and
   * the typed password dropped, while an injection or broadcast is left running.
   */
  #shown(): () => void {
    const timer = this.#positioning.clock.repeat(this.#screen.redraw, REDRAW_MS)
    return () => {
      timer.cancel()
      this.#injection.forgetPassword()
    }
  }

  /**
   * Both cards hear every control, whichever page is shown, so each has to pick out its own. The
   * redraw comes last because it draws from what they have just taken in.
   */
  #hear(control: EventElement): void {
    this.#injection.hear(control)
    this.#identity.hear(control)
    this.#screen.redraw()
  }

  // ---- Drawing

  #draw(): Markup {
    // One snapshot serves the whole drawing, so the cards and the dock cannot disagree.
    const now = this.#positioning.getSnapshot()
    // PARAMETER_AREA is an empty placeholder here; #drawn fills it.
    const parameters = [now.otherVehicle && notice(COPTER_OR_PLANE_ONLY), PARAMETER_AREA]
    const cards =
      this.#page === "rtk"
        ? [gpsCards(now), this.#injection.draw(now), parameters]
        : [parameters, remoteIdStatusCards(now), this.#identity.draw(now)]
    // A refused request is a notice too, but gets no tick.
    const outcome = now.notice === WRITTEN ? { note: now.notice } : { progress: now.notice }
    // The dock has room for one error: a failure of this screen's own actions goes before the
    // controller's.
    return html`
      ${this.#page === "rtk" ? rtkHead() : remoteIdHead()}
      <div class="stack positioning">${cards}</div>
      ${dock(
        { error: this.#screen.failure() || now.error, ...outcome },
        now.interruption &&
          notice(now.interruption, { tone: "warning", attributes: { "data-row": "interruption" } }),
      )}`
  }

  /**
   * Runs on the finished page, since it needs the placeholder to exist. The parameter cards are
   * patched into it separately, then the password is put back.
   */
  #drawn(root: HTMLElement): void {
    const area = root.querySelector("#positioning-parameters")
    if (area) corvanePatchHTML(area, this.#parameterMarkup(this.#positioning.getSnapshot()))
    this.#injection.restorePassword(root)
  }

  /**
   * Returns the stored markup unless the page, the fields or the lock have changed. The four
   * conditions are folded into one flag first: if a vehicle goes from busy to armed, locked stays
   * true and nothing is rebuilt.
   */
  #parameterMarkup({ fields, ready, busy, armed, stale }: PositioningSnapshot): Markup {
    const locked = !ready || busy || armed || stale
    const madeFrom = [this.#page, fields, locked]
    if (!this.#parameters || !sameItems(this.#parameters.madeFrom, madeFrom))
      this.#parameters = { madeFrom, markup: parameterCards(this.#page, fields, locked) }
    return this.#parameters.markup
  }

  #forgetVehicle(): void {
    this.#screen.clearFailure()
    this.#identity.forgetTyped()
    this.#injection.forgetPassword()
  }

  // ---- Actions that ask first

  async #changeParameter(control: EventElement): Promise<void> {
    // The field is looked up in the present snapshot, as the list may have changed since the
    // control was drawn. An unknown id and a value that is no finite number end in the same error,
    // before any question is asked.
    const { id, value } = readParameterControl(control)
    const field = this.#positioning.getSnapshot().fields.find(each => each.id === id)
    if (!field || !Number.isFinite(value)) throw new Error("请输入有效数值。")
    // The current value is taken before the question, so it is the one the user decided on, even
    // if another arrives while the dialog is open.
    const change = { id, value, expected: field.current }
    const question = changeQuestion(change, field.meta.step)
    if (await this.#positioning.askAlong([id], question, text => this.#ask(text)))
      await this.#positioning.write([change], true)
  }

  /**
   * The identity is read once, before the question: the one that was confirmed is the one handed
   * to the broadcast. Without a yes nothing is started.
   */
  async #startBroadcast(): Promise<void> {
    const identity = this.#identity.read()
    const question = broadcastQuestion(identity, this.#positioning.getSnapshot())
    if (await this.#ask(question)) await this.#positioning.startRid(identity, true)
  }

  /**
   * Shared by both confirmed actions. The signal goes on to the dialog, so that askInSession can
   * withdraw a question that no longer applies.
   */
  #ask(text: string): Promise<boolean> {
    const title = this.#page === "rtk" ? "确认RTK操作" : "确认RID操作"
    return askInSession(this.#positioning, this.#screen, signal => dialogs.confirm(text, { title, signal }))
  }
}

const documentation = (label: string, page: string): Markup =>
  externalLink(label, `${ARDUPILOT_SITE}/copter/docs/${page}`)

const headTools = (...tools: readonly Markup[]): Markup =>
  html`<div class="actions positioning-tools">${tools}</div>`

/**
 * The button's id is what the "click #refresh-gps" action in the constructor listens for, so the
 * two must change together.
 */
function rtkHead(): Markup {
  const tools = headTools(
    documentation("官方文档 ↗", "common-rtk-correction.html"),
    documentation("双天线定向 ↗", "common-gps-for-yaw.html"),
    button("请求最新状态", { id: "refresh-gps", icon: "reload" }),
  )
  return pageHead("RTK", "GNSS CORRECTIONS", "", tools)
}

function remoteIdHead(): Markup {
  return pageHead(
    "RID · Remote ID",
    "OPEN DRONE ID",
    "",
    headTools(documentation("官方文档 ↗", "common-remoteid.html")),
  )
}
