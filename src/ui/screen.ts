// Joins controller and view: redraws a screen when what it follows has changed, at most once per display
// frame, and hands events to the screen's handlers. A screen is a function from the present state to markup.
//
//   export const createBatteryScreen = (battery: BatteryConfigurationController): PageView =>
//     createScreen({
//       follow: [battery],
//       draw: () => batteryPage(battery.getSnapshot()),
//       actions: { "click #discard": () => battery.discard() },
//     })
import { succeeds } from "../basics/succeeds"
import type { ConfirmOptions, PageView } from "../contracts/pages"
import { dialogs } from "./dialogs"
import { Entries } from "./entries"
import type { Markup } from "./html"
import { drawLiveParts, type Followed, LIVE_PERIOD_MS, type LiveContents } from "./liveParts"
import { findsNumberFault } from "./numberFields"
import { corvanePatchHTML } from "./patch"
import { isClicking } from "./secondClick"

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
  /** Asks the user. A screen that is left takes its question along, answered with false, unless a value waits for it. */
  readonly ask: (message: string, options?: ConfirmOptions) => Promise<boolean>
  /** Runs what a control starts, keeps the words of its failure, and draws afterwards. Never fails itself. */
  readonly act: (action: () => unknown) => Promise<void>
  /** Why the last action failed, for the feedback line. Empty once another begins, or the screen is left. */
  readonly failure: () => string
  readonly clearFailure: () => void
  /**
   * For dialogs and other waits. Aborts when the screen is left and all that was entered there is done with; aborted
   * already while it isn't shown.
   */
  readonly left: () => AbortSignal
}

type Shown = {
  readonly container: HTMLElement
  readonly root: HTMLElement
  variant: string | undefined
  frame: number | undefined
  readonly leave: (() => void)[]
  readonly left: AbortController
  readonly entries: Entries
}

/** These events don't rise through the page. They are caught on their way down. */
const CAUGHT_EARLY = new Set(["blur", "error", "focus", "load", "scroll", "toggle"])

/** One for all: each such signal remembers who made it, and so would hold a page that was left. */
const NOT_SHOWN = AbortSignal.abort()

export function createScreen(options: ScreenOptions): Screen {
  let shown: Shown | undefined
  let left = NOT_SHOWN

  const drawLive = (root: HTMLElement) => options.live && drawLiveParts(root, options.live())
  const drawNow = (screen: Shown) => {
    if (screen.frame !== undefined) cancelAnimationFrame(screen.frame)
    screen.frame = undefined
    for (const source of options.follow) source.drawing?.()
    screen.entries.draw(() => {
      corvanePatchHTML(screen.root, options.draw(screen.variant))
      drawLive(screen.root)
      options.drawn?.(screen.root)
    })
    endIfLeft(screen)
  }
  /** What was entered may still raise a question. */
  const endIfLeft = (screen: Shown) => {
    if (screen === shown || !screen.entries.isEmpty) return
    screen.left.abort()
    if (!shown) left = NOT_SHOWN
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
  const handlers = [
    ...Object.entries(options.on ?? {}),
    ...Object.entries(options.actions ?? {}).map(([name, action]): [string, ScreenEvents[string]] => [
      name,
      (element, event) =>
        shown?.entries.take(element, event, selectorIn(name), control => action(control, event)),
    ]),
  ]
  const unmount = () => {
    const screen = shown
    if (!screen) return
    shown = undefined
    // Tells what was refused just now.
    if (!screen.entries.isEmpty) drawNow(screen)
    if (screen.frame !== undefined) cancelAnimationFrame(screen.frame)
    for (const end of screen.leave.reverse()) end()
    screen.root.remove()
    endIfLeft(screen)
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
      const screen: Shown = {
        container,
        root,
        variant,
        frame: undefined,
        leave: [],
        left: new AbortController(),
        entries: new Entries({
          root,
          isShown: () => shown === screen,
          draw: () => drawNow(screen),
          redraw,
          onVehicleLost: listener => {
            const stops = options.follow.map(source => source.onVehicleLost?.(listener))
            return () => {
              for (const stop of stops) stop?.()
            }
          },
        }),
      }
      shown = screen
      left = screen.left.signal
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
    ask: (message, question = {}) => dialogs.confirm(message, { ...question, signal: left }),
    act: async action => {
      if (shown) await shown.entries.act(action)
      else await succeeds((async () => action())())
    },
    failure: () => shown?.entries.failure ?? "",
    clearFailure: () => shown?.entries.clearFailure(),
    left: () => left,
    ...(options.locked ? { locked: options.locked } : {}),
    ...(options.outlivesLink ? { outlivesLink: options.outlivesLink } : {}),
  }
}

const selectorIn = (name: string): string => name.slice(name.indexOf(" ") + 1)

function listen(root: HTMLElement, name: string, handler: ScreenEvents[string]): void {
  const [event = ""] = name.split(" ", 1)
  const wanted = selectorIn(name)
  const caught = (event: Event) => {
    const element = event.target instanceof Element ? event.target.closest(wanted) : null
    if (!(element instanceof HTMLElement && root.contains(element))) return
    if (event.type === "submit" && findsNumberFault(element)) event.preventDefault()
    else handler(element, event)
  }
  root.addEventListener(event, caught, CAUGHT_EARLY.has(event))
}
