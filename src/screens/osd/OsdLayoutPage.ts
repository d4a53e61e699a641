// The on-screen display as a screen: the user arranges its elements on a picture like the one in the goggles.
import "./osd.css"
import type { PageView } from "../../contracts/pages"
import { confirmPlan } from "../../editing/askInSession"
import { ARROW_STEPS } from "../../ui/keyboard"
import {
  changeText,
  createScreen,
  type EventElement,
  html,
  readParameterControl,
  type Screen,
  type ScreenEvents,
} from "../../ui/kit"
import type { OsdConfigurationController } from "./OsdConfigurationController"
import { GlyphDrag, type Move, moveBy } from "./view/GlyphDrag"
import { paintGlyphs } from "./view/glyphPainter"
import { renderOsdPage } from "./view/osdPage"
import { type OsdChoices, type ShownScreen, shownScreen } from "./view/shownScreen"

export class OsdLayoutPage implements PageView {
  readonly #osd: OsdConfigurationController
  readonly #screen: Screen
  readonly #choices: OsdChoices = {
    screen: 1,
    search: "",
    selected: "",
    analogFormat: "pal",
    collapsed: new Set(),
  }
  #drag: GlyphDrag | undefined
  #markup = html``

  constructor(osd: OsdConfigurationController, exportOsd: () => void) {
    this.#osd = osd
    this.#screen = createScreen({
      // The end of a drag draws what has happened meanwhile.
      follow: [{ subscribe: redraw => osd.subscribe(() => this.#drag ?? redraw()) }],
      draw: () => {
        if (!this.#drag)
          this.#markup = renderOsdPage(osd.getSnapshot(), this.#choices, this.#screen.failure())
        return this.#markup
      },
      drawn: root => {
        paintGlyphs(root)
        this.#drag?.show()
        this.#loadShownScreen()
      },
      shown: () => () => this.#endDrag(),
      on: { ...this.#glyphEvents(), ...this.#listEvents() },
      actions: {
        "click [data-tab]": ({ dataset }) =>
          Object.assign(this.#choices, { screen: Number(dataset.tab), search: "", selected: "" }),
        "change #osd-format": ({ value }) => {
          this.#choices.analogFormat = value === "ntsc" ? "ntsc" : "pal"
        },
        "change [data-param]": control => this.#stage(control),
        "click #osd-read": () => osd.loadScreen(this.#shown.number, true),
        "click #osd-export": exportOsd,
        "click #osd-discard": () => osd.discard(),
        "click #osd-save": () => this.#save(),
      },
    })
    osd.onNewSession(() => {
      this.#endDrag()
      this.#screen.clearFailure()
    })
  }

  readonly mount = (container: HTMLElement): void => this.#screen.mount(container)
  readonly unmount = (): void => this.#screen.unmount()

  get #shown(): ShownScreen {
    return shownScreen(this.#osd.getSnapshot(), this.#choices)
  }

  #glyphEvents(): ScreenEvents {
    return {
      "focusin .osd-glyph": button => this.#select(button),
      "keydown .osd-glyph": ({ dataset }, event) => {
        const step = event instanceof KeyboardEvent && ARROW_STEPS[event.key]
        if (!step || this.#drag) return
        event.preventDefault()
        this.#move(moveBy(this.#shown, dataset.row ?? "", ...step))
      },
      "pointerdown .osd-glyph:enabled": (button, event) => {
        if (!(event instanceof PointerEvent) || event.button !== 0 || this.#drag) return
        this.#drag = new GlyphDrag(button, event, this.#shown)
        this.#select(button)
      },
      "pointermove .osd-glyph": (_, event) => event instanceof PointerEvent && this.#drag?.follow(event),
      "pointerup .osd-glyph": () => this.#move(this.#endDrag()),
      // Follows a cancelled pointer too.
      "lostpointercapture .osd-glyph": () => this.#endDrag(),
    }
  }

  #listEvents(): ScreenEvents {
    return {
      "input #osd-search": ({ value = "" }) => {
        this.#choices.search = value
      },
      "toggle [data-osd-category]": fold => {
        const key = fold.dataset.osdCategory ?? ""
        if (fold.hasAttribute("open")) this.#choices.collapsed.delete(key)
        else this.#choices.collapsed.add(key)
      },
    }
  }

  #select({ dataset }: HTMLElement): void {
    this.#choices.selected = dataset.row ?? ""
    if (!this.#drag) this.#screen.redraw()
  }

  /** Answers where the element was let go. */
  #endDrag(): Move | undefined {
    const move = this.#drag?.move
    this.#drag = undefined
    this.#screen.redraw()
    return move
  }

  #move(move: Move | undefined): void {
    if (move) void this.#screen.act(() => this.#osd.moveElement(move.screen, move.id, move.x, move.y))
  }

  #stage(control: EventElement): void {
    const { id, text, value, bit } = readParameterControl(control)
    if (text.trim() === "") throw new Error("请输入数值。")
    if (bit) this.#osd.toggleBit(id, bit.number)
    else this.#osd.stageParameter(id, value)
  }

  /** Not as an action: that would draw again, and wipe the words of the user's last failure. */
  #loadShownScreen(): void {
    this.#osd.loadScreen(this.#shown.number).catch(failure => this.#screen.act(() => Promise.reject(failure)))
  }

  async #save(): Promise<void> {
    const planNow = () => this.#osd.getSnapshot().plan
    const lines = planNow().map(draft => `${draft.id}：${changeText(draft)}`)
    const ids = planNow().map(({ id }) => id)
    if (await confirmPlan(this.#osd, this.#screen, { title: "确认 OSD 修改", lines, ids, planNow }))
      await this.#osd.apply()
  }
}
