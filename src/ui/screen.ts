// Joins controller and view: redraws a screen when what it follows has changed, at most once per display
// frame, and hands events to the screen's handlers. A screen is a function from the present state to markup.
//
//   export const createBatteryScreen = (battery: BatteryConfigurationController): PageView =>
//     createScreen({
//       follow: [battery],
//       draw: () => batteryPage(battery.getSnapshot()),
//       on: { "change [data-param]": field => battery.setAndApply(field.dataset.param, field.value) },
//     })
import type { ConfirmOptions, PageView, SnapshotSource } from "../contracts/pages"
import { dialogs } from "./dialogs"
import type { Markup } from "./html"
import { corvanePatchHTML } from "./patch"

/** Any element, with the fields that only controls have. */
export type EventElement = HTMLElement & {
  readonly value?: string
  readonly checked?: boolean
  readonly files?: FileList | null
}

/** "<event> <selector>": called with the element that the selector names, wherever in it the event began. */
export type ScreenEvents = Readonly<Record<string, (element: EventElement, event: Event) => void>>

export type ScreenOptions = {
  /** Whatever a change must be drawn of. */
  readonly follow: readonly Pick<SnapshotSource<unknown>, "subscribe">[]
  readonly draw: (variant: string | undefined) => Markup
  readonly on?: ScreenEvents
  /** After each drawing: the place to fill canvases and maps. */
  readonly drawn?: (root: HTMLElement) => void
  /** When the screen is shown; what it returns runs when the screen is left. */
  readonly shown?: (root: HTMLElement) => (() => void) | undefined
  readonly locked?: () => boolean
}

export type Screen = PageView & {
  /** After a change of the screen's own state, such as a chosen tab. */
  readonly redraw: () => void
  /** Asks the user. A screen that is left takes its question along, answered with false. */
  readonly ask: (message: string, options?: ConfirmOptions) => Promise<boolean>
}

type Shown = {
  readonly container: HTMLElement
  readonly root: HTMLElement
  variant: string | undefined
  frame: number | undefined
  readonly leave: (() => void)[]
  readonly left: AbortController
}

/** These events don't rise through the page. They are caught on their way down. */
const CAUGHT_EARLY = new Set(["blur", "error", "focus", "load", "scroll", "toggle"])

export function createScreen(options: ScreenOptions): Screen {
  let shown: Shown | undefined

  const drawNow = (screen: Shown) => {
    screen.frame = undefined
    corvanePatchHTML(screen.root, options.draw(screen.variant))
    options.drawn?.(screen.root)
  }
  const redraw = () => {
    const screen = shown
    if (screen) screen.frame ??= requestAnimationFrame(() => drawNow(screen))
  }
  /** What somebody types is shown first, and what follows from it one display frame later. */
  const redrawAfterTyping = () => {
    const screen = shown
    if (!screen) return
    screen.frame ??= requestAnimationFrame(() => {
      screen.frame = requestAnimationFrame(() => drawNow(screen))
    })
  }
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
      shown = { container, root, variant, frame: undefined, leave: [], left: new AbortController() }
      for (const source of options.follow) shown.leave.push(source.subscribe(redraw))
      for (const [name, handler] of Object.entries(options.on ?? {}))
        listen(root, name, (element, event) => {
          if (event.type === "input") redrawAfterTyping()
          handler(element, event)
        })
      drawNow(shown)
      const leave = options.shown?.(root)
      if (leave) shown.leave.push(leave)
    },
    unmount,
    redraw,
    ask: (message, question = {}) =>
      shown ? dialogs.confirm(message, { ...question, signal: shown.left.signal }) : Promise.resolve(false),
    ...(options.locked ? { locked: options.locked } : {}),
  }
}

function listen(root: HTMLElement, name: string, handler: ScreenEvents[string]): void {
  const [event = "", ...selector] = name.split(" ")
  const wanted = selector.join(" ")
  const caught = (event: Event) => {
    const element = event.target instanceof Element ? event.target.closest(wanted) : null
    if (element instanceof HTMLElement && root.contains(element)) handler(element, event)
  }
  root.addEventListener(event, caught, CAUGHT_EARLY.has(event))
}
