// Whoever enters a value goes on to the next control at once, while that value is still being written. So meanwhile
// no drawing disables a control, and what is done with one that the page can't take yet waits, in order. When its turn
// comes, the page is drawn anew, and what it no longer offers is not done: the vehicle may be another by then, or armed.
import { sleep } from "../basics/deadlines"
import { LEFT_OPEN } from "./patch"
import type { EventElement } from "./screen"
import { isClicking } from "./secondClick"
import { isPending, isTextField, keepText, type TextField } from "./typedText"

/** Nobody expects a button to do something so much later. */
const LATE_MS = 2000
const CLICK_PERIOD_MS = 20

/** What `feedbackLine` says when something has failed. */
const TROUBLE = ".feedback-line [data-tone=trouble]"
const NOT_DONE = "上一项修改未及时完成，或情况有变。刚才的操作未执行，请重试。"

/** The screen that is shown. */
export type EntriesPage = {
  readonly root: HTMLElement
  readonly isShown: () => boolean
  readonly draw: () => void
  readonly redraw: () => void
  /** Never fails itself. */
  readonly act: (action: () => unknown) => Promise<void>
}

export class Entries {
  readonly #page: EntriesPage
  /** Values that are being written, or wait. */
  #count = 0
  /** Ends with all that was begun since the first of them. */
  #line: Promise<unknown> = Promise.resolve()
  #losses = 0
  /** Fields whose entry has been dealt with, and its text. */
  readonly #answered = new Map<TextField, string>()

  constructor(page: EntriesPage) {
    this.#page = page
  }

  /** Then a drawing leaves all controls open. */
  get areWritten(): boolean {
    return this.#count > 0
  }

  /** After a drawing: a refused text springs back, also where the user still has the focus. */
  springBack(): void {
    for (const [field, given] of this.#answered) if (field.value === given) field.value = field.defaultValue
    this.#answered.clear()
  }

  /** Whatever waits was meant for a vehicle that is gone, or silent. */
  readonly noteLoss = (): void => {
    this.#losses++
  }

  take(control: EventElement, event: Event, action: () => unknown): void {
    const isValue = isValueEntered(control, event)
    if (!isValue && !(event.type === "click" && this.areWritten)) void this.#page.act(action)
    // Whoever presses a button again meanwhile is impatient.
    else if (!(control instanceof HTMLButtonElement && isPending(control)))
      void keepText(control, () => this.#enter(control, isValue, action))
  }

  async #enter(control: EventElement, isValue: boolean, action: () => unknown): Promise<void> {
    const given = control.value
    const { act, redraw } = this.#page
    const done = this.#mustWait(control)
      ? this.#waitForTurn(control, isValue).then(isMeant => (isMeant ? act(action) : undefined))
      : act(action)
    // What a button has started may take minutes.
    this.#line = Promise.all([this.#line, isValue ? done : Promise.race([done, sleep(LATE_MS)])])
    if (isValue) this.#count++
    await done
    if (isValue) this.#count--
    if (given !== undefined && isTextField(control)) this.#answered.set(control, given)
    redraw()
  }

  #mustWait(control: EventElement): boolean {
    if (!this.areWritten) return false
    // While something is being clicked nothing is drawn, so the page may not know it yet.
    if (isClicking()) return true
    this.#page.draw()
    return control.matches(LEFT_OPEN)
  }

  /** False for what the user no longer wants, or the page no longer offers. */
  async #waitForTurn(control: EventElement, isValue: boolean): Promise<boolean> {
    const { isShown, draw, act } = this.#page
    const [sinceMs, before] = [performance.now(), this.#look(control)]
    await this.#line
    while (isClicking()) await sleep(CLICK_PERIOD_MS)
    if (!isShown()) return false
    draw()
    const now = this.#look(control)
    // Whoever has changed it since says so himself. And if the entry before has failed, he must see that first.
    if (now.value !== before.value || (now.trouble && now.trouble !== before.trouble)) return false
    const isOffered =
      control.isConnected && !control.matches(`:disabled,${LEFT_OPEN}`) && now.label === before.label
    const isLate = !isValue && performance.now() - sinceMs > LATE_MS
    if (isOffered && !isLate && now.losses === before.losses) return true
    await act(() => Promise.reject(new Error(NOT_DONE)))
    return false
  }

  #look(control: EventElement) {
    return {
      value: `${control.checked} ${control.value}`,
      label: control instanceof HTMLButtonElement && control.textContent,
      trouble: this.#page.root.querySelector(TROUBLE)?.textContent,
      losses: this.#losses,
    }
  }
}

/** Not so a file: it takes minutes, and the page must say that. */
const isValueEntered = (control: EventElement, { type }: Event): boolean =>
  type === "change" ? !control.matches("[type=file]") : type === "click" && "setsValue" in control.dataset
