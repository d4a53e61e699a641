// Flying by keyboard or gamepad. While the loop runs, the sticks are sent for as long as the hold key is down.
// Whatever takes the pilot's hand or eye away ends the loop, and that hands the vehicle back to its radio. So does
// whatever may swallow the release of a key: the vehicle would fly on by itself.
import { clamp } from "../../../basics/numbers"
import type { Scheduler } from "../../../contracts/Scheduler"
import type { FlightPlannerController } from "../FlightPlannerController"
import type { Sticks } from "./sticks"

export type ControlSource = "keyboard" | "gamepad"

export type ManualControlOptions = {
  readonly planner: Pick<
    FlightPlannerController,
    "getSnapshot" | "subscribe" | "startControl" | "controlInput" | "stopControl"
  >
  readonly clock: Scheduler
  readonly gamepadIndex: () => number
  readonly throttlePercent: () => number
  readonly failed: (thrown: unknown) => void
  readonly stopped: () => void
}

const PERIOD_MS = 100
const DEAD_ZONE = 0.08
const LEFT_BUMPER = 4
/** Longer than between two repeats of the slowest keyboard. */
const REPEATS_WITHIN_MS = 1000

/** Keys go by their `code`: a Chinese input method hides their `key`. */
const HOLD_KEY = "Space"
const CONTROL_KEYS: ReadonlySet<string> = new Set([
  HOLD_KEY,
  "Escape",
  ...[..."WASDQE"].map(letter => `Key${letter}`),
])

export class ManualControlLoop {
  readonly #options: ManualControlOptions
  readonly #held = new Set<string>()
  /** Of all keys that are down, only the last one repeats. */
  #lastDown: { readonly code: string; readonly repeats: boolean; readonly atMs: number } | undefined
  #running: AbortController | undefined

  constructor(options: ManualControlOptions) {
    this.#options = options
  }

  get isRunning(): boolean {
    return this.#running !== undefined
  }

  start(source: ControlSource): void {
    const { planner, clock } = this.#options
    this.stop()
    planner.startControl()
    this.#running = new AbortController()
    const { signal } = this.#running
    signal.addEventListener(
      "abort",
      clock.repeat(() => this.#tick(source).catch(this.#fail), PERIOD_MS).cancel,
    )
    signal.addEventListener("abort", planner.subscribe(this.#stopUnlessUsable))
    addEventListener("blur", this.stop, { signal })
    addEventListener("gamepaddisconnected", this.stop, { signal })
    for (const swallower of ["contextmenu", "dragstart"])
      addEventListener(swallower, this.stop, { signal, capture: true })
    addEventListener("focusin", this.#stopInPopup, { signal })
    // Outside, a press on the window's title is enough, and the page hears nothing of it.
    if (source === "keyboard") document.documentElement.addEventListener("mouseleave", this.stop, { signal })
    document.addEventListener("visibilitychange", () => document.hidden && this.stop(), { signal })
    document.addEventListener("keydown", this.#press, { signal, capture: true })
    document.addEventListener("keyup", this.#letGo, { signal, capture: true })
  }

  readonly stop = (): void => {
    if (!this.#running) return
    this.#running.abort()
    this.#running = undefined
    this.#held.clear()
    this.#lastDown = undefined
    this.#options.planner.stopControl()
    this.#options.stopped()
  }

  readonly #fail = (thrown: unknown): void => {
    this.stop()
    this.#options.failed(thrown)
  }

  readonly #stopUnlessUsable = (): void => {
    const { stale, busy } = this.#options.planner.getSnapshot()
    if (stale || busy) this.stop()
  }

  readonly #stopInPopup = ({ target }: FocusEvent): void => {
    if (target instanceof Element && target.closest("dialog,select")) this.stop()
  }

  async #tick(source: ControlSource): Promise<void> {
    const { planner, gamepadIndex, throttlePercent } = this.#options
    if (!document.hasFocus() || document.hidden || this.#hasLostKeys()) return this.stop()
    const sticks =
      source === "gamepad"
        ? gamepadSticks(navigator.getGamepads()[gamepadIndex()])
        : keyboardSticks(this.#held, throttlePercent())
    if (!sticks) return planner.stopControl()
    if (!planner.getSnapshot().control) planner.startControl()
    await planner.controlInput(sticks.roll, sticks.pitch, sticks.yaw, sticks.throttle)
  }

  /** The system's own menus and hotkeys take the keyboard without a word: a key that repeated falls silent. */
  #hasLostKeys(): boolean {
    const last = this.#lastDown
    return !!last?.repeats && this.#options.clock.nowMs() - last.atMs > REPEATS_WITHIN_MS
  }

  readonly #press = (event: KeyboardEvent): void => {
    const { code, repeat: repeats, altKey, ctrlKey, metaKey } = event
    // So begin the hotkeys that switch to another window.
    if (altKey || ctrlKey || metaKey) {
      this.stop()
      return
    }
    this.#lastDown = { code, repeats, atMs: this.#options.clock.nowMs() }
    if (!isForFlying(event)) return
    event.preventDefault()
    if (code === "Escape") {
      this.stop()
      return
    }
    this.#held.add(code)
    // A button's key doesn't repeat to us (`secondClick.ts`), and then its silence wouldn't be noticed.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  }

  readonly #letGo = (event: KeyboardEvent): void => {
    this.#held.delete(event.code)
    if (event.code === this.#lastDown?.code) this.#lastDown = undefined
    // A button is pressed when Space comes up.
    if (isForFlying(event)) event.preventDefault()
    if (event.code === HOLD_KEY) this.#options.planner.stopControl()
  }
}

const isForFlying = ({ code, target }: KeyboardEvent): boolean =>
  CONTROL_KEYS.has(code) && !(target instanceof Element && target.matches("input,textarea,select"))

function keyboardSticks(held: ReadonlySet<string>, throttlePercent: number): Sticks | undefined {
  if (!held.has(HOLD_KEY)) return undefined
  const axis = (more: string, less: string) => Number(held.has(more)) - Number(held.has(less))
  return {
    roll: axis("KeyD", "KeyA"),
    pitch: axis("KeyW", "KeyS"),
    yaw: axis("KeyE", "KeyQ"),
    throttle: throttlePercent / 100,
  }
}

function gamepadSticks(gamepad: Gamepad | null | undefined): Sticks | undefined {
  if (!gamepad?.connected || !gamepad.buttons[LEFT_BUMPER]?.pressed) return undefined
  const axis = (index: number) => gamepadAxis(gamepad, index)
  return { roll: axis(2), pitch: -axis(3), yaw: axis(0), throttle: gamepadThrottle(gamepad) }
}

export const gamepadThrottle = (gamepad: Gamepad): number => (1 - gamepadAxis(gamepad, 1)) / 2

function gamepadAxis({ axes }: Gamepad, index: number): number {
  // A missing axis is refused as invalid input. Read as centred, it would be half throttle.
  const value = axes[index] ?? Number.NaN
  return Math.abs(value) < DEAD_ZONE ? 0 : clamp(value, -1, 1)
}
