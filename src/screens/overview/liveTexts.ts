// Numbers that change four times a second are written straight into their places. So the cards around them are drawn
// only when something else changes, such as a value that gets too old.
import type { OverviewReading, OverviewSnapshot } from "../../contracts/pages"
import { html, type Markup } from "../../ui/kit"

/**
 * The place of one number: "hud.voltage", "cpu.load", or "field." with the id of a chosen field. A progress bar with
 * such a `data-live` follows it too.
 */
export const live = (name: string): Markup => html`<span data-live="${name}"></span>`

export function fillLiveTexts(root: ParentNode, overview: OverviewSnapshot): void {
  const texts = liveTexts(overview)
  for (const place of root.querySelectorAll<HTMLElement>("[data-live]")) {
    const text = texts.get(place.dataset.live ?? "") ?? ""
    if (place instanceof HTMLProgressElement) place.value = Number(text) || 0
    else write(place, text)
  }
}

/** Drawings after which a number that stays the same counts as resting: about three seconds. */
const RESTING_DRAWINGS = 12

/** How many decimals each place has needed lately, and for how many drawings its text has stayed the same. */
const rooms = new WeakMap<Element, { readonly decimals: number; readonly unchanged: number }>()

function write(place: HTMLElement, text: string): void {
  const isUnchanged = place.firstChild?.nodeValue === text
  if (!place.firstChild) place.textContent = text
  else if (!isUnchanged) place.firstChild.nodeValue = text
  const room = rooms.get(place)
  const unchanged = isUnchanged && room ? room.unchanged + 1 : 0
  const decimals = text.includes(".") ? text.length - text.indexOf(".") - 1 : 0
  const most = unchanged < RESTING_DRAWINGS ? Math.max(decimals, room?.decimals ?? 0) : decimals
  rooms.set(place, { decimals: most, unchanged })
  const space = invisibleDecimals(text, decimals, most)
  if ((place.dataset.space ?? "") !== space) place.dataset.space = space
}

/**
 * A round number is written without zeros. Their room stays while the number changes, so that the unit behind it
 * doesn't jump; a number that rests gets its unit back.
 */
function invisibleDecimals(text: string, decimals: number, most: number): string {
  if (decimals === most || !/\d$/.test(text)) return ""
  return (decimals === 0 ? "." : "") + "0".repeat(most - decimals)
}

function liveTexts({ hud, attitude, cpu, selectedFields }: OverviewSnapshot): ReadonlyMap<string, string> {
  const groups: Readonly<Record<string, Readonly<Record<string, OverviewReading>>>> = { hud, attitude, cpu }
  const texts = new Map(selectedFields.map(({ id, text }) => [`field.${id}`, text]))
  for (const [group, readings] of Object.entries(groups)) {
    for (const [name, { text }] of Object.entries(readings)) texts.set(`${group}.${name}`, text)
  }
  return texts
}
