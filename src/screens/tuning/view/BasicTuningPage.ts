// The tuning screen. Whatever is edited or worked out here becomes a draft of the controller, and nothing reaches
// the vehicle before the user has seen the whole list.
import "./tuning.css"
import type { PageView } from "../../../contracts/pages"
import { askInSession } from "../../../editing/askInSession"
import {
  createScreen,
  type EventElement,
  type Markup,
  readParameterControl,
  type Screen,
} from "../../../ui/kit"
import type { TuningController } from "../TuningController"
import { NO_PREVIEWS, type PageState, previewGround, START_STATE, TUNING_TABS } from "./pageState"
import { readCurve, withCurveInput } from "./rateForm"
import { askToWrite, unconfirmedDrafts } from "./review"
import { tuningPage } from "./tuningPage"
import { textToStage } from "./valueTexts"

export class BasicTuningPage implements PageView {
  readonly #tuning: TuningController
  readonly #screen: Screen
  #state = START_STATE
  #ground = ""
  #revealed: PageState["rates"]

  constructor(tuning: TuningController) {
    this.#tuning = tuning
    this.#screen = createScreen({
      follow: [tuning],
      draw: () => this.#draw(),
      drawn: root => this.#revealFit(root),
      shown: () => {
        const stopWatching = tuning.onNewSession(() => this.#startAfresh())
        return () => {
          stopWatching()
          this.#startAfresh()
        }
      },
      on: {
        "click [data-tab]": tab => this.#showTab(tab.dataset.tab),
        "click [data-fold] > summary": summary => this.#rememberFold(summary.parentElement),
        "keydown input[data-param]": leaveOnEnter,
        "input #airframe-form [name]": control => this.#editAirframe(control),
        "input #rate-form [name]": control => this.#editCurve(control),
        "change [data-adopt]": box => this.#adopt(box),
      },
      actions: {
        "change [data-param]": control => this.#stage(control),
        "submit #airframe-form": (_form, event) => this.#proposeTune(event),
        "submit #rate-form": (_form, event) => this.#fitRates(event),
        "click #stage-proposals": () => this.#stageProposals(),
        "click #stage-rates": () => tuning.stageValues(this.#state.rates?.values ?? []),
        "click [data-remove]": button => tuning.remove(button.dataset.remove ?? ""),
        "click #tuning-discard": () => tuning.discard(),
        "click #tuning-stop": () => tuning.cancel(),
        "click #tuning-write": () => this.#write(),
      },
    })
  }

  readonly mount = (container: HTMLElement): void => this.#screen.mount(container)
  readonly unmount = (): void => this.#screen.unmount()

  #draw(): Markup {
    const tuning = this.#tuning.getSnapshot()
    const ground = previewGround(tuning)
    if (ground !== this.#ground) this.#state = { ...this.#state, ...NO_PREVIEWS }
    this.#ground = ground
    const locked = tuning.busy || tuning.blocked !== ""
    return tuningPage({ tuning, state: this.#state, locked }, this.#screen.failure())
  }

  /** It unfolds at the very end of the page, below what the window shows. */
  #revealFit(root: HTMLElement): void {
    if (this.#state.rates === this.#revealed) return
    this.#revealed = this.#state.rates
    root.querySelector("#rate-form + .result")?.scrollIntoView({ block: "nearest" })
  }

  #set(changes: Partial<PageState>): void {
    this.#state = { ...this.#state, ...changes }
    this.#screen.redraw()
  }

  #startAfresh(): void {
    this.#screen.clearFailure()
    this.#set(NO_PREVIEWS)
  }

  #showTab(id: string | undefined): void {
    const tab = TUNING_TABS.find(tab => tab.id === id)?.id
    if (tab && tab !== this.#state.tab) this.#set({ tab, ...NO_PREVIEWS })
  }

  /** Only what the user opens or closes: a card also changes when there is something new in it. */
  #rememberFold(card: HTMLElement | null): void {
    const folds = { ...this.#state.folds, [card?.dataset.fold ?? ""]: !card?.hasAttribute("open") }
    this.#state = { ...this.#state, folds }
  }

  #stage(control: EventElement): void {
    const { id, text } = readParameterControl(control)
    this.#tuning.stage(id, textToStage(id, text))
  }

  #editAirframe(control: EventElement): void {
    const airframe = { ...this.#state.airframe, [control.getAttribute("name") ?? ""]: control.value }
    this.#set({ airframe, proposals: undefined })
  }

  #proposeTune(submit: Event): void {
    submit.preventDefault()
    const { prop, cells, chemistry } = this.#state.airframe
    const proposals = this.#tuning.previewInitial({ prop: Number(prop), cells: Number(cells), chemistry })
    this.#set({ proposals, declined: [] })
  }

  #adopt({ dataset: { adopt: id = "" }, checked }: EventElement): void {
    const others = this.#state.declined.filter(other => other !== id)
    this.#set({ declined: checked ? others : [...others, id] })
  }

  #stageProposals(): void {
    const { proposals = [], declined } = this.#state
    this.#tuning.stageValues(proposals.filter(({ id, available }) => available && !declined.includes(id)))
  }

  #editCurve(control: EventElement): void {
    const axis = Number(control.closest("[data-axis]")?.getAttribute("data-axis"))
    const name = control.getAttribute("name") ?? ""
    const value = (name === "quickExpo" ? control.checked : control.value) ?? ""
    const curves = this.#state.curves.map((form, index) =>
      index === axis ? withCurveInput(form, name, value) : form,
    )
    this.#set({ curves, rates: undefined })
  }

  #fitRates(submit: Event): void {
    submit.preventDefault()
    const [roll, pitch, yaw] = this.#state.curves.map(readCurve)
    if (roll && pitch && yaw) this.#set({ rates: this.#tuning.previewRates(roll, pitch, yaw) })
  }

  #write(): Promise<void> {
    return askInSession(this.#tuning, this.#screen, async withdrawn => {
      const drafts = unconfirmedDrafts(this.#tuning.getSnapshot())
      if (!(await askToWrite(drafts, this.#tuning.askAlong, withdrawn))) return
      try {
        await this.#tuning.apply()
      } catch (failure) {
        if (!withdrawn.aborted) throw failure
      }
    })
  }
}

/** Leaving the field is what stages its value. */
function leaveOnEnter(field: EventElement, event: Event): void {
  if (!(event instanceof KeyboardEvent) || event.key !== "Enter" || event.isComposing) return
  event.preventDefault()
  field.blur()
}
