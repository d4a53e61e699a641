// The frame of a screen: its head, its cards, and the lines that tell the user something.
import { type Attributes, attributes, type Content, html, type Markup } from "../html"
import { type IconName, icon } from "../icons"

/** What a colour says. "trouble" and "warning" are kept for trouble. */
export type Tone = "plain" | "accent" | "pending" | "warning" | "trouble"

/** The head of every screen. `extra` stands beside the title: chips first, then buttons. */
export function pageHead(title: string, eyebrow: string, text = "", extra?: Content): Markup {
  return html`
    <header class="page-head">
      <div class="page-title"><p class="eyebrow">${eyebrow}</p><h1>${title}</h1></div>
      ${text && html`<p class="page-text">${text}</p>`}
      ${extra}
    </header>`
}

export type CardOptions = {
  readonly title: string
  readonly icon?: IconName
  /** One quiet line of context, or a few controls, at the right end of the title row. */
  readonly aside?: Content
  readonly foot?: Content
  readonly className?: string
  readonly attributes?: Attributes
}

export function card(options: CardOptions, ...body: readonly Content[]): Markup {
  return html`
    <section class="${`card ${options.className ?? ""}`.trim()}"${attributes(options.attributes ?? {})}>
      <header class="card-head">
        <h2>${options.icon && icon(options.icon)}${options.title}</h2>
        <div class="card-aside">${options.aside}</div>
      </header>
      <div class="card-body">${body}</div>
      ${options.foot && html`<footer class="card-foot">${options.foot}</footer>`}
    </section>`
}

export type FoldOptions = {
  /** Tells the folds of a screen apart, so that each stays as the user left it. */
  readonly key: string
  readonly title: string
  /** A parameter's name or another code beside the title. */
  readonly code?: string
  readonly aside?: Content
  /** Only for the first drawing; after that the user decides. */
  readonly open?: boolean
  readonly attributes?: Attributes
}

/** A card that opens and closes. */
export function foldCard(options: FoldOptions, ...body: readonly Content[]): Markup {
  const { key, open = false } = options
  return html`
    <details class="card fold" data-fold="${key}"${attributes({ open, ...options.attributes })}>
      <summary class="card-head">
        <h2>${options.title}${options.code && html`<code>${options.code}</code>`}</h2>
        <div class="card-aside">${options.aside}</div>
      </summary>
      <div class="card-body">${body}</div>
    </details>`
}

export type NoticeOptions = {
  readonly tone?: Tone
  readonly title?: string
  /** Buttons at its end. */
  readonly actions?: Content
  readonly attributes?: Attributes
}

const NOTICE_ICONS: Readonly<Record<Tone, IconName>> = {
  plain: "info",
  accent: "check",
  pending: "info",
  warning: "warning",
  trouble: "warning",
}

/** One line that tells the user something. Screen readers hear it too. */
export function notice(text: Content, options: NoticeOptions = {}): Markup {
  const { tone = "plain", title, actions } = options
  return html`
    <div class="notice"${attributes({ "data-tone": tone, role: "status", ...options.attributes })}>
      ${icon(NOTICE_ICONS[tone])}
      <p>${title && html`<strong>${title}</strong> · `}${text}</p>
      ${actions && html`<div class="actions">${actions}</div>`}
    </div>`
}

export type EmptyOptions = { readonly icon?: IconName; readonly text?: Content; readonly actions?: Content }

/** In place of contents that aren't there yet: says why, and what to do. */
export function emptyState(title: string, options: EmptyOptions = {}): Markup {
  return html`
    <div class="empty">
      ${icon(options.icon ?? "info")}
      <h3>${title}</h3>
      ${options.text && html`<p>${options.text}</p>`}
      ${options.actions && html`<div class="actions">${options.actions}</div>`}
    </div>`
}

export function chip(text: Content, tone: Tone = "plain", more: Attributes = {}): Markup {
  return html`<span class="chip" data-tone="${tone}"${attributes(more)}>${text}</span>`
}
