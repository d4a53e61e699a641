// How a cell of the workbook is read: first cut down to one vehicle and release, then taken for what it is.
import type { ParameterOption } from "../contracts/profiles"
import type { TableReference } from "../contracts/reference"
import { RELEASE_LINES } from "./releases"

const LINE = RELEASE_LINES.join("|").replaceAll(".", "\\.")
const ITEM = `(?:(Copter|Plane)\\s+)?(${LINE})`
/** "4.6:", "Copter 4.6 + Plane 4.6:" and the like. They stand anywhere in a cell, also with a full-width colon. */
const TAG = new RegExp(`${ITEM}(?:\\s*\\+\\s*${ITEM})*\\s*[:：]`, "g")
const LINE_END = new RegExp(`(?:${LINE})\\s*[:：]`)
const ITEMS = new RegExp(ITEM, "g")
const NUMBER = /-?[\d.eE+]+/.source
const RANGE = new RegExp(`^(${NUMBER})\\s+to\\s+(${NUMBER})$`)
const OPTION = /^(-?[\d.]+)\s*=\s*(.+)$/

/** The text of a cell for one vehicle and release, or an empty text. */
export function selectVersionText(cell: string | undefined, reference: TableReference): string {
  const text = cell?.trim() ?? ""
  const selected = hasVersionTag(text) ? taggedText(text, reference) : text
  return selected === "（无）" || selected === "—" ? "" : selected
}

function taggedText(text: string, reference: TableReference): string {
  const tags = [...text.matchAll(TAG)]
  const applying = tags.flatMap((tag, index) =>
    applies(tag[0], reference) ? [text.slice(tag.index + tag[0].length, tags[index + 1]?.index).trim()] : [],
  )
  return tags.length === 0 ? text : applying.join("\n")
}

export function hasVersionTag(cell: string): boolean {
  return LINE_END.test(cell)
}

/** "0 to 3", "-0.1745 to +0.1745", "0 to .5". A bound that does not read as a number limits nothing. */
export function parseRange(text: string): { minimum: number | undefined; maximum: number | undefined } {
  const [, low, high] = RANGE.exec(text) ?? []
  return { minimum: parseNumber(low), maximum: parseNumber(high) }
}

export function parseNumber(text: string | undefined): number | undefined {
  const number = text ? Number(text) : Number.NaN
  return Number.isFinite(number) ? number : undefined
}

/** "0 = Disabled; 1 = Enabled". What has another form is skipped. */
export function parseOptions(text: string): ParameterOption[] {
  return text.split(";").flatMap(item => {
    const [, number, label] = OPTION.exec(item.trim()) ?? []
    const value = parseNumber(number)
    return value === undefined || label === undefined ? [] : [{ value, label }]
  })
}

function applies(tag: string, { vehicle, version }: TableReference): boolean {
  return [...tag.matchAll(ITEMS)].some(
    ([, taggedVehicle = vehicle, release]) => taggedVehicle === vehicle && release === version,
  )
}
