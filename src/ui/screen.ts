// Joins controller and view: redraws a screen when what it follows has changed, at most once per display
// frame, and hands events to the screen's handlers. A screen is a function from the present state to markup.
//
//   export const createBatteryScreen = (battery: BatteryConfigurationController): PageView =>
//     createScreen({
//       follow: [battery],
//       draw: () => batteryPage(battery.getSnapshot()),
//       actions: { "click #discard": () => battery.discard() },
//     })
import { errorText } from "../basics/errorText"
import type { ConfirmOptions, PageView } from "../contracts/pages"
import { dialogs } from "./dialogs"
import type { Markup } from "./html"
import { drawLiveParts, type Followed, LIVE_PERIOD_MS, type LiveContents } from "./liveParts"
import { findsNumberFault } from "./numberFields"
import { corvanePatchHTML } from "./patch"
import { isClicking } from "./secondClick"
import { isTextField, keepText, type TextField } from "./typedText"

/** Any element, with the fields that only controls have. */
export type EventElement = HTMLElement & {
  readonly value?: string
  readonly checked?: boolean
  readonly files?: FileList | null
}

/** "<event> <selector>": called with the element that the selector names, wherever in it the event began. */
export type ScreenEvents = Readonly<Record<string, (element: EventElement, event: Event) => void>>

/** Like events, but each may wait and may fail. See `act` of a screen. */
export type ScreenActions = Readonly<Record<string, (element: EventElement, event: Event) => unknown>>

export type ScreenOptions = {
  /** Whatever a change must be drawn of. */
  readonly follow: readonly Followed[]
  readonly draw: (variant: string | undefined) => Markup
  /** What each `livePart` holds. Asked by the clock, not by messages: so a value also grows old when nothing comes. */
  readonly live?: () => LiveContents
  readonly livePeriodMs?: number
  readonly on?: ScreenEvents
  /** When the action of a "change" has ended, its control shows what the markup says: a refused value springs back. */
  readonly actions?: ScreenActions
  /** After each drawing: the place to fill canvases and maps. */
  readonly drawn?: (root: HTMLElement) => void
  /** When the screen is shown; what it returns runs when the screen is left. */
  readonly shown?: (root: HTMLElement) => (() => void) | undefined
  readonly locked?: () => boolean
  readonly outlivesLink?: () => boolean
}

export type Screen = PageView & {
  /** After a change of the screen's own state, such as a chosen tab. */
  readonly redraw: () => void
  /** Asks the user. A screen that is left takes its question along, answered with false. */
  readonly ask: (message: string, options?: ConfirmOptions) => Promise<boolean>
  /** Runs what a control starts, keeps the words of its failure, and draws afterwards. Never fails itself. */
  readonly act: (action: () => unknown) => Promise<void>
  /** Why the last action failed, for the feedback line. Empty once another begins, or the screen is left. */
  readonly failure: () => string
  readonly clearFailure: () => void
  /** Aborts when the screen is left; aborted already while it isn't shown. For dialogs and other waits. */
  readonly left: () => AbortSignal
}

type Shown = {
  readonly container: HTMLElement
  readonly root: HTMLElement
  variant: string | undefined
  frame: number | undefined
  readonly leave: (() => void)[]
  readonly left: AbortController
  failure: string
  /** Fields whose action has ended, with the text that it was given. */
  readonly answered: Map<TextField, string>
}

/** These events don't rise through the page. They are caught on their way down. */
const CAUGHT_EARLY = new Set(["blur", "error", "focus", "load", "scroll", "toggle"])

/** What `feedbackLine` says when something has failed. */
const TROUBLE = ".feedback-line [data-tone=trouble]"

export function createScreen(options: ScreenOptions): Screen {
  let shown: Shown | undefined
  /** Until every change that was entered has been dealt with. */
  let changing: Promise<void> | undefined

  const drawLive = (root: HTMLElement) => options.live && drawLiveParts(root, options.live())
  const drawNow = (screen: Shown) => {
    if (screen.frame !== undefined) cancelAnimationFrame(screen.frame)
    screen.frame = undefined
    for (const source of options.follow) source.drawing?.()
    corvanePatchHTML(screen.root, options.draw(screen.variant))
    drawLive(screen.root)
    options.drawn?.(screen.root)
    for (const [field, given] of screen.answered) if (field.value === given) field.value = field.defaultValue
    screen.answered.clear()
  }
  const drawSoon = (screen: Shown): number =>
    requestAnimationFrame(() => {
      if (isClicking()) screen.frame = drawSoon(screen)
      else drawNow(screen)
    })
  const redraw = () => {
    const screen = shown
    if (screen) screen.frame ??= drawSoon(screen)
  }
  /** What somebody types is shown first, and what follows from it one display frame later. */
  const redrawAfterTyping = () => {
    const screen = shown
    if (!screen) return
    screen.frame ??= requestAnimationFrame(() => {
      screen.frame = drawSoon(screen)
    })
  }
  const act = async (action: () => unknown) => {
    const screen = shown
    if (screen) screen.failure = ""
    redraw()
    try {
      await action()
    } catch (failure) {
      if (screen) screen.failure = errorText(failure, "操作失败。")
    }
    redraw()
  }
  const change = async (element: EventElement, action: () => unknown) => {
    const [screen, given, before] = [shown, element.value, isTextField(element) ? changing : undefined]
    // A number that was entered while the last one is being written waits for it, unless that one has failed: first
    // the user must see that. Whoever types in the field again will enter it again.
    const isWanted = async () => {
      await before
      if (screen && screen === shown) drawNow(screen)
      return screen === shown && element.value === given && !screen?.root.querySelector(TROUBLE)
    }
    if (!before || (await isWanted())) await act(action)
    if (given !== undefined && isTextField(element)) shown?.answered.set(element, given)
    redraw()
  }
  const asHandler =
    (action: ScreenActions[string]): ScreenEvents[string] =>
    (element, event) => {
      const run = () => action(element, event)
      if (event.type !== "change") return void act(run)
      const ended = keepText(element, () => change(element, run)).then(() => {
        if (changing === ended) changing = undefined
      })
      changing = ended
    }
  const handlers = [
    ...Object.entries(options.on ?? {}),
    ...Object.entries(options.actions ?? {}).map(([name, action]) => [name, asHandler(action)] as const),
  ]
  const unmount = () => {
    if (!shown) return
    const { frame, leave, left, root } = shown
    shown = undefined
    if (frame !== undefined) cancelAnimationFrame(frame)
    for (const end of leave.reverse()) end()
    left.abort()
    root.remove()
  }

  return {
    mount(container, variant) {
      if (shown?.container === container && shown.root.isConnected) {
        shown.variant = variant
        redraw()
        return
      }
      unmount()
      const root = document.createElement("div")
      root.className = "page"
      container.replaceChildren(root)
      shown = {
        container,
        root,
        variant,
        frame: undefined,
        leave: [],
        left: new AbortController(),
        failure: "",
        answered: new Map(),
      }
      for (const source of options.follow) shown.leave.push(source.subscribe(redraw))
      for (const [name, handler] of handlers)
        listen(root, name, (element, event) => {
          if (event.type === "input") redrawAfterTyping()
          handler(element, event)
        })
      drawNow(shown)
      if (options.live) {
        const timer = setInterval(() => drawLive(root), options.livePeriodMs ?? LIVE_PERIOD_MS)
        shown.leave.push(() => clearInterval(timer))
      }
      const leave = options.shown?.(root)
      if (leave) shown.leave.push(leave)
    },
    unmount,
    redraw,
    ask: (message, question = {}) =>
      shown ? dialogs.confirm(message, { ...question, signal: shown.left.signal }) : Promise.resolve(false),
    act,
    failure: () => shown?.failure ?? "",
    clearFailure: () => {
      if (shown) shown.failure = ""
    },
    left: () => shown?.left.signal ?? AbortSignal.abort(),
    ...(options.locked ? { locked: options.locked } : {}),
    ...(options.outlivesLink ? { outlivesLink: options.outlivesLink } : {}),
  }
}

function listen(root: HTMLElement, name: string, handler: ScreenEvents[string]): void {
  const [event = "", ...selector] = name.split(" ")
  const wanted = selector.join(" ")
  const caught = (event: Event) => {
    const element = event.target instanceof Element ? event.target.closest(wanted) : null
    if (!(element instanceof HTMLElement && root.contains(element))) return
    if (event.type === "submit" && findsNumberFault(element)) event.preventDefault()
    else handler(element, event)
  }
  root.addEventListener(event, caught, CAUGHT_EARLY.has(event))
}
