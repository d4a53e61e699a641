// What a screen that changes the vehicle tells its user: why it can't, how it goes, what will change, what is left.
import { clamp } from "../../basics/numbers"
import { shortestValueText } from "../../parameters/values"
import { attributes, type Content, html, type Markup } from "../html"
import { areControlsKeptOpen } from "../patch"
import { notice } from "./layout"

export type Feedback = {
  readonly error?: string | undefined
  readonly progress?: string | undefined
  readonly note?: string | undefined
}

/** The first of error, progress and note that says something. */
export function feedbackLine({ error, progress, note }: Feedback): Markup {
  const text = error || progress || note
  const tone = error ? "trouble" : progress ? "pending" : "accent"
  return html`<div class="feedback-line" aria-live="polite">${text && notice(text, { tone })}</div>`
}

export type DockLines = Feedback & {
  /** What was written takes effect only after a restart. */
  readonly reboot?: string | false | undefined
  /** The text of a guard: why nothing can be changed right now. Unsaid while the user can go on all the same. */
  readonly blocked?: string | false | undefined
}

/**
 * All that a page says by itself. It stands in room that is kept for it at the window's lower edge, wherever it stands
 * in the markup: so nothing moves under the hand, and nothing is covered. `first` is what this page alone has to say.
 */
export function dock({ reboot, blocked, ...feedback }: DockLines, ...first: readonly Content[]): Markup {
  return html`<div class="dock">
    ${first}
    ${reboot && notice(reboot, { tone: "warning", attributes: { "data-row": "reboot" } })}
    ${blocked && !areControlsKeptOpen() && notice(blocked, { attributes: { "data-row": "blocked" } })}
    ${feedbackLine(feedback)}
  </div>`
}

export type Change = {
  readonly id: string
  readonly before: number | undefined
  readonly value: number
  readonly title?: string
  /** At the end of the line: a state, a reason, a button. */
  readonly aside?: Content
}

/** As in every list of changes and every question: "0.135 → 0.2". */
export const changeText = ({ before, value }: Pick<Change, "before" | "value">): string =>
  `${before === undefined ? "—" : shortestValueText(before)} → ${shortestValueText(value)}`

export function changeList(changes: readonly Change[]): Markup {
  return html`<ul class="changes">${changes.map(
    change =>
      html`<li data-row="${change.id}"><span class="change-name">${change.title && html`<span>${change.title}</span> `}<code>${change.id}</code></span> <b>${changeText(change)}</b> ${change.aside}</li>`,
  )}</ul>`
}

export type ChannelBarOptions = {
  readonly label: string
  readonly min?: number
  readonly max?: number
  /** Thin lines, such as the trim or the ends that were reached. */
  readonly marks?: readonly number[]
  /** Their tooltips, in the same order. */
  readonly markTitles?: readonly string[]
  /** Beside the bar. The value in μs when absent, and nothing when empty. */
  readonly text?: string
}

/** A live pulse width. Without a value the bar is empty and reads "—". */
export function channelBar(pwm: number | undefined, options: ChannelBarOptions): Markup {
  const { label, min = 800, max = 2200, marks = [], text = pwm === undefined ? "—" : `${pwm} μs` } = options
  const share = (value: number) => clamp((value - min) / (max - min || 1), 0, 1).toFixed(3)
  const meter = { "aria-label": label, "aria-valuemin": min, "aria-valuemax": max, "aria-valuenow": pwm }
  return html`<span class="channel-bar"><span class="channel-track" role="meter"${attributes(meter)}><i style="scale:${pwm === undefined ? 0 : share(pwm)} 1"></i>${marks.map(
    (mark, index) =>
      html`<u style="left:calc(${share(mark)} * 100%)"${attributes({ title: options.markTitles?.[index] })}></u>`,
  )}</span>${text && html`<span class="channel-value">${text}</span>`}</span>`
}

/** The steps of a wizard. `current` counts from 0; one beyond the last shows all as done. */
export function wizardSteps(steps: readonly string[], current: number): Markup {
  return html`<ol class="wizard-steps">${steps.map((step, index) => {
    const state = { "data-done": index < current, "aria-current": index === current && "step" }
    return html`<li${attributes(state)}><i>${index + 1}</i>${step}</li>`
  })}</ol>`
}
