// Whoever enters a value goes on to the next control at once, while that value is still being written. So meanwhile
// no drawing disables a control, and what is done with one that the page can't take yet waits, in order. When its turn
// comes, the page is drawn anew, and what it no longer offers is not done: the vehicle may be another by then, or armed.
// The user is told of whatever is not done. A value is also written when he has left the page, unless that raises a
// question: nobody would know what it is about.
import { sleep } from "../basics/deadlines"
import { beginUnasked } from "./dialogs"
import { showFileNotice } from "./fileNotice"
import { isAsDrawn, LEFT_OPEN, springBack } from "./patch"
import type { EventElement } from "./screen"
import { isClicking, noteLateStart } from "./secondClick"
import { countPending, isPending } from "./typedText"

/** Nobody expects a button to do something so much later. */
const LATE_MS = 2000
const CLICK_PERIOD_MS = 20

/** What `feedbackLine` says when something has failed. */
const TROUBLE = ".feedback-line [data-tone=trouble]"
const OVERTAKEN = "上一项修改未及时完成，或情况有变。"
const NOT_DONE = "其后的操作未执行，请重试。"
const NOT_WRITTEN = "离开该页时仍有修改在等待写入，未能写入飞控。请返回该页核对。"

/** The screen that is shown. */
export type EntriesPage = {
  readonly root: HTMLElement
  readonly isShown: () => boolean
  /** Also when it isn't shown any more. */
  readonly draw: () => void
  readonly redraw: () => void
  /** Never fails itself. */
  readonly act: (action: () => unknown) => Promise<void>
  /** Whatever waits was meant for a vehicle that is gone, or silent. */
  readonly onVehicleLost: (listener: () => void) => () => void
}

export class Entries {
  readonly #page: EntriesPage
  /** Values that are being written, or wait. */
  #count = 0
  /** Ends with all that was begun since the first of them. */
  #line: Promise<unknown> = Promise.resolve()
  /** What has been dealt with since the last drawing. */
  #answered: { readonly control: EventElement; readonly given: string }[] = []

  constructor(page: EntriesPage) {
    this.#page = page
  }

  /** Then a drawing leaves all controls open. */
  get areWritten(): boolean {
    return this.#count > 0
  }

  /** After a drawing, which shows what became of an entry: what was refused springs back, unless the user has gone on. */
  noteDrawn(): void {
    for (const { control, given } of this.#answered) {
      countPending(control, -1)
      if (!isPending(control) && stateOf(control) === given) springBack(control)
    }
    this.#answered = []
  }

  take(control: EventElement, event: Event, action: () => unknown): void {
    const isValue = isValueEntered(control, event)
    if (!isValue && !(event.type === "click" && this.areWritten)) void this.#page.act(action)
    // Whoever presses a button again meanwhile is impatient.
    else if (!(control instanceof HTMLButtonElement && isPending(control)))
      void this.#enter(control, isValue, action)
  }

  async #enter(control: EventElement, isValue: boolean, action: () => unknown): Promise<void> {
    const given = stateOf(control)
    const { act, redraw } = this.#page
    countPending(control, 1)
    const done = this.#mustWait(control)
      ? this.#waitForTurn(control, isValue).then(isMeant => (isMeant ? this.#actLate(action) : undefined))
      : act(action)
    // What a button has started may take minutes.
    this.#line = Promise.all([this.#line, isValue ? done : Promise.race([done, sleep(LATE_MS)])])
    if (isValue) this.#count++
    await done
    if (isValue) this.#count--
    this.#answered.push({ control, given })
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
    const { root, isShown, draw, onVehicleLost } = this.#page
    const [sinceMs, before] = [performance.now(), this.#look(control)]
    let isLost = false
    const stopWatching = onVehicleLost(() => {
      isLost = true
    })
    await this.#line
    while (isClicking()) await sleep(CLICK_PERIOD_MS)
    stopWatching()
    if (!isValue && !isShown()) return false
    draw()
    const now = this.#look(control)
    // Whoever has changed it since says so himself, and a switch that was put back is as he wants it.
    if (now.value !== before.value || isAsDrawn(control)) return false
    const isOffered =
      root.contains(control) && !control.matches(`:disabled,${LEFT_OPEN}`) && now.label === before.label
    const isLate = !isValue && performance.now() - sinceMs > LATE_MS
    // If the entry before has failed, he must see that first.
    const trouble = now.trouble === before.trouble ? "" : now.trouble
    if (isOffered && !isLate && !isLost && !trouble) return true
    await this.#tellNotDone(trouble || OVERTAKEN)
    return false
  }

  async #actLate(action: () => unknown): Promise<void> {
    const { isShown, act } = this.#page
    noteLateStart()
    if (isShown()) await act(action)
    else if (!(await beginUnasked(() => act(action)))) await this.#tellNotDone("")
  }

  async #tellNotDone(reason: string): Promise<void> {
    const { root, isShown, act } = this.#page
    const told = reason.replace(NOT_DONE, "") + NOT_DONE
    if (isShown()) await act(() => Promise.reject(new Error(told)))
    else {
      const title = `${root.querySelector("h1")?.textContent ?? ""}：修改未写入`
      showFileNotice({ tone: "trouble", title, text: NOT_WRITTEN })
    }
  }

  #look(control: EventElement) {
    return {
      value: stateOf(control),
      label: control instanceof HTMLButtonElement && control.textContent,
      trouble: this.#page.root.querySelector(TROUBLE)?.textContent?.trim() ?? "",
    }
  }
}

const stateOf = ({ checked, value }: EventElement): string => `${checked} ${value}`

/** Not so a file: it takes minutes, and the page must say that. */
const isValueEntered = (control: EventElement, { type }: Event): boolean =>
  type === "change" ? !control.matches("[type=file]") : type === "click" && "setsValue" in control.dataset
