// Whoever enters a value goes on to the next control at once, while that value is still being written. So what is
// entered stands in a list until the page has shown what became of it. Each entry begins as soon as the page can take
// it, in order, and each stands for itself: that one fails, or that the page is left, changes nothing for the others.
// Whatever fails is told: on the page or, once that is left, in a notice.
import { errorText } from "../basics/errorText"
import { showFileNotice } from "./fileNotice"
import { drawWithEntries, isAsDrawn, LEFT_OPEN, springBack } from "./patch"
import type { EventElement } from "./screen"
import { isClicking } from "./secondClick"

const LOOK_PERIOD_MS = 100
/** Nobody expects a button to do something so much later. */
const LATE_BUTTON_MS = 2000
/** A page that takes no value for so long will say why, once it is given one. */
const LATE_VALUE_MS = 10_000

/** What `feedbackLine` says when something has failed. */
const TROUBLE = ".feedback-line [data-tone=trouble]"
const NOT_DONE = "上一项修改未及时完成，或情况有变。刚才的操作未执行，请重试。"

export type EntriesPage = {
  readonly root: HTMLElement
  readonly isShown: () => boolean
  /** Also when it isn't shown any more. */
  readonly draw: () => void
  readonly redraw: () => void
  /** Whatever waits was meant for a vehicle that is gone, or silent. */
  readonly onVehicleLost: (listener: () => void) => () => void
}

type Action = (control: EventElement) => unknown

/** What the user has entered: he may have gone on with the control since. */
type Given = { readonly value: string; readonly checked: boolean }

type Entry = {
  readonly control: EventElement
  /** Finds those that do the same. */
  readonly selector: string
  readonly given: Given
  readonly action: Action
  /** False for a button that was pressed while a value was written. */
  readonly isValue: boolean
  readonly label: string | null
  readonly atMs: number
  phase: "waits" | "runs" | "refused" | "ended"
}

export class Entries {
  readonly #page: EntriesPage
  #list: readonly Entry[] = []
  /** The words of all that has failed since the user began anew. */
  #failures: readonly string[] = []
  #areFailuresTold = true
  /** What the page said of trouble when it was drawn last. That is no news of an entry that has ended since. */
  #trouble = ""
  #stopLooking: (() => void) | undefined

  constructor(page: EntriesPage) {
    this.#page = page
  }

  get failure(): string {
    return this.#failures.join(" ")
  }

  /** Whoever has gone on at once, or lost his vehicle, doesn't know yet what has failed. */
  clearFailure(): void {
    if (this.#areFailuresTold) this.#failures = []
  }

  get isEmpty(): boolean {
    return this.#list.length === 0
  }

  /** Runs what a control starts. Never fails itself. */
  async act(action: () => unknown): Promise<void> {
    this.#beginAnew()
    await this.#attempt(action)
  }

  /** The selector is the one that the action is set for. */
  take(control: EventElement, event: Event, selector: string, action: Action): void {
    const isValue = isValueEntered(control, event)
    if (isValue || (event.type === "click" && this.#isWriting))
      this.#enter({ control, selector, isValue, action })
    else void this.act(() => action(control))
  }

  /** An entry ends with the drawing that shows what became of it. What was refused then springs back. */
  draw(paint: () => void): void {
    const ended = this.#list.filter(isOver)
    const drawAll = () =>
      drawWithEntries(
        this.#list.map(({ control }) => control),
        this.#isWriting,
        paint,
      )
    if (ended.some(({ phase }) => phase === "ended")) this.#keepTrouble(drawAll)
    drawAll()
    this.#trouble = this.#readTrouble()
    this.#list = this.#list.filter(entry => !ended.includes(entry))
    for (const { control, given } of ended) {
      const hasGoneOn = this.#list.some(entry => entry.control === control) || !isGiven(control, given)
      if (!hasGoneOn) springBack(control)
    }
    if (!this.#areFailuresTold && !this.#page.isShown()) {
      const title = `${this.#page.root.querySelector("h1")?.textContent ?? ""}：修改未写入`
      showFileNotice({ tone: "trouble", title, text: this.failure })
    }
    this.#areFailuresTold = true
  }

  // ---- The list

  /** Then a drawing leaves all controls open. */
  get #isWriting(): boolean {
    return this.#list.some(({ isValue, phase }) => isValue && phase === "runs")
  }

  #enter(entered: Pick<Entry, "control" | "selector" | "isValue" | "action">): void {
    const { control } = entered
    const find = (phase: Entry["phase"]) =>
      this.#list.find(entry => entry.control === control && entry.phase === phase)
    const [running, replaced] = [find("runs"), find("waits")]
    this.#list = this.#list.filter(entry => entry !== replaced)
    // An impatient press, or a switch that was put back.
    if (running ? isGiven(control, running.given) : replaced && isAsDrawn(control)) return
    const isFree = this.#list.every(isOver) && !control.matches(LEFT_OPEN)
    if (isFree) this.#beginAnew()
    const given = givenIn(control)
    const [label, atMs] = [control.textContent, performance.now()]
    const entry: Entry = { ...entered, given, label, atMs, phase: "waits" }
    this.#list = [...this.#list, entry]
    this.#keepLooking()
    if (isFree) void this.#begin(entry)
    else this.#look()
  }

  async #begin(entry: Entry): Promise<void> {
    entry.phase = "runs"
    const isDone = await this.#attempt(() => entry.action(asGiven(entry)))
    entry.phase = isDone ? "ended" : "refused"
    this.#look()
  }

  /** Until the list is empty. */
  #keepLooking(): void {
    if (this.#stopLooking) return
    const timer = setInterval(() => this.#look(), LOOK_PERIOD_MS)
    const stopWatching = this.#page.onVehicleLost(() =>
      this.#giveUp(this.#list.filter(({ phase }) => phase === "waits")),
    )
    this.#stopLooking = () => {
      clearInterval(timer)
      stopWatching()
      this.#stopLooking = undefined
    }
  }

  /** Whether the page can take what waits. */
  #look(): void {
    if (this.isEmpty) this.#stopLooking?.()
    const isWaiting = this.#list.some(({ phase }) => phase === "waits")
    // What nothing waits for is drawn by itself, unless the page was left.
    if (!isWaiting && (this.#page.isShown() || !this.#list.every(isOver))) return
    // While something is pressed nothing moves, and only one question can be asked at a time.
    if (isClicking() || document.querySelector("dialog[open]")) return
    this.#page.draw()
    const next = this.#list.find(entry => entry.phase === "waits" && this.#hasTurn(entry))
    if (!next) return
    if (next.isValue || this.#isStillMeant(next)) void this.#begin(next)
    else this.#giveUp([next])
    this.#look()
  }

  #hasTurn(entry: Entry): boolean {
    return this.#isOffered(entry) || (isLate(entry) && !(entry.isValue && this.#isWriting))
  }

  /** What has gone, as with another tab, no drawing opens again. Those that do the same tell when the page takes it. */
  #isOffered(entry: Entry): boolean {
    const { control, selector } = entry
    if (this.#isThere(entry)) return isOpen(control)
    const alike = [...this.#page.root.querySelectorAll(selector)]
    return !this.#isWriting && (alike.length === 0 || alike.some(isOpen))
  }

  #isThere({ control }: Entry): boolean {
    return this.#page.root.contains(control)
  }

  #isStillMeant(button: Entry): boolean {
    const isThere = this.#page.isShown() && this.#isThere(button)
    return isThere && !isLate(button) && button.control.textContent === button.label
  }

  #giveUp(entries: readonly Entry[]): void {
    if (entries.length === 0) return
    for (const entry of entries) entry.phase = "refused"
    this.#fail(NOT_DONE)
    this.#page.redraw()
  }

  // ---- What has failed

  #beginAnew(): void {
    if (this.#list.every(isOver)) this.clearFailure()
  }

  async #attempt(action: () => unknown): Promise<boolean> {
    this.#page.redraw()
    try {
      await action()
      return true
    } catch (failure) {
      this.#fail(errorText(failure, "操作失败。"))
      return false
    } finally {
      this.#page.redraw()
    }
  }

  #fail(words: string): void {
    this.#failures = [...new Set([...this.#failures, words])]
    this.#areFailuresTold = false
  }

  /** What the page itself says of an entry is overwritten by the next one, and hidden behind what has failed before. */
  #keepTrouble(drawAll: () => void): void {
    const isAlone = this.#failures.length === 0 && this.#list.every(isOver)
    if (isAlone && this.#page.isShown()) return
    const before = this.#failures
    this.#failures = []
    drawAll()
    const trouble = this.#readTrouble()
    this.#failures = before
    if (trouble && trouble !== this.#trouble) this.#fail(trouble)
  }

  #readTrouble(): string {
    return this.#page.root.querySelector(TROUBLE)?.textContent?.trim() ?? ""
  }
}

const isOpen = (control: Element): boolean => !control.matches(`:disabled,${LEFT_OPEN}`)

const isOver = ({ phase }: Entry): boolean => phase === "refused" || phase === "ended"

const isLate = ({ isValue, atMs }: Entry): boolean =>
  performance.now() - atMs > (isValue ? LATE_VALUE_MS : LATE_BUTTON_MS)

const givenIn = ({ value = "", checked = false }: EventElement): Given => ({ value, checked })

/** The user hasn't gone on with it. */
function isGiven(control: EventElement, given: Given): boolean {
  const now = givenIn(control)
  return now.value === given.value && now.checked === given.checked
}

/** The control as the page has it now, with what was entered. */
function asGiven({ control, given }: Entry): EventElement {
  if (isGiven(control, given)) return control
  return Object.assign(control.cloneNode(true) as EventElement, given)
}

/** Not so a file: it takes minutes, and the page must say that. */
const isValueEntered = (control: EventElement, { type }: Event): boolean =>
  type === "change" ? !control.matches("[type=file]") : type === "click" && "setsValue" in control.dataset
