// Markup as a value. The template tag `html` escapes everything that is put into it, so text from a vehicle,
// a file or a network can never turn into markup. Only another Markup goes in as it is:
//
//   html`<li title="${message.text}">${message.text}</li>`
//   html`<ul>${messages.map(line)}</ul>`        a list is joined
//   html`<i>${count > 0 && chip(count)}</i>`    false, null and undefined leave nothing

export class Markup {
  readonly #text: string

  constructor(text: string) {
    this.#text = text
  }

  toString(): string {
    return this.#text
  }
}

export type Content = Markup | string | number | boolean | null | undefined | readonly Content[]

export function html(texts: TemplateStringsArray, ...values: readonly Content[]): Markup {
  let out = texts[0] ?? ""
  values.forEach((value, index) => {
    out += written(value) + (texts[index + 1] ?? "")
  })
  return new Markup(out)
}

/** For markup that this program has written itself, such as an icon. Never for anything from outside. */
export const trustedMarkup = (text: string): Markup => new Markup(text)

const REFERENCES: Readonly<Record<string, string>> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&#39;",
}

/** The text of any value, safe inside markup and attributes. An absent value gives the empty text. */
export function escapeHtml(value: unknown): string {
  if (value === null || value === undefined) return ""
  return String(value).replace(/[&<>"']/g, sign => REFERENCES[sign] ?? sign)
}

export type Attributes = Readonly<Record<string, string | number | boolean | null | undefined>>

/** Attributes from a record: true writes the bare name, while false, null and undefined leave it out. */
export function attributes(values: Attributes): Markup {
  let out = ""
  for (const [name, value] of Object.entries(values)) {
    if (value === false || value === null || value === undefined) continue
    out += value === true ? ` ${name}` : ` ${name}="${escapeHtml(value)}"`
  }
  return new Markup(out)
}

function written(value: Content): string {
  if (value instanceof Markup) return value.toString()
  if (Array.isArray(value)) return value.map(written).join("")
  return value === false || value === true ? "" : escapeHtml(value)
}
