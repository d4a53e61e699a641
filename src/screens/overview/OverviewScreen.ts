// The first page after connecting: the vehicle at one glance.
import "./overview.css"
import type { OverviewLabels, OverviewSnapshot, PageView, SnapshotSource } from "../../contracts/pages"
import { drawCorvaneAttitude } from "../../ui/attitudeDial"
import { openFieldPicker } from "../../ui/FieldPicker"
import { createScreen, html, type Markup } from "../../ui/kit"
import { corvanePatchHTML } from "../../ui/patch"
import { attitudeCard, DIAL_ID } from "./attitudeCard"
import { dataCard, fieldLabel, PICK_BUTTON_ID } from "./dataCard"
import { identityCard } from "./identityCard"
import { fillLiveTexts } from "./liveTexts"
import { MAX_SELECTED_FIELDS } from "./quickFields"
import { numberOf } from "./readings"
import { messagesCard, preArmCard, processorCard } from "./statusCards"
import { moveTapes } from "./tapes"

export type OverviewPorts = {
  readonly overview: SnapshotSource<OverviewSnapshot> & {
    /**
     * Handed to the picker as a bare function, so it must work without its object. It may throw,
     * as the controller does for ids that are unknown, repeated, too few or too many.
     */
    readonly selectFields: (ids: readonly string[]) => void
  }
  readonly labels: OverviewLabels
  /** The vehicle isn't there. */
  readonly isSimulated: () => boolean
  /** Stands in the empty list of messages, in place of the usual words. */
  readonly noMessages?: string
}

/**
 * These names tie a place to its card: place() writes one into data-row, and the record in drawn
 * must have a card for each.
 */
type CardName = "identity" | "attitude" | "messages" | "prearm" | "processor" | "data"

/** Each card is drawn by itself: four times a second something changes, but rarely in all of them. */
const place = (name: CardName): Markup =>
  html`<div class="overview-place" data-row="${name}" data-island></div>`

export function createOverviewScreen({ overview, labels, isSimulated, noMessages }: OverviewPorts): PageView {
  // Does nothing until a picker has been opened, so leaving the page can call it in any case.
  let closePicker = () => {}
  // The text last drawn into each place. Weak keys let removed elements go, and a new element has
  // no entry, so it gets filled.
  const drawnCards = new WeakMap<Element, string>()
  return createScreen({
    follow: [overview],
    draw: () => html`
      <div class="overview">
        ${place("identity")}
        <div class="overview-middle">${place("attitude")}${place("messages")}</div>
        <div class="overview-side">${place("prearm")}${place("processor")}${place("data")}</div>
      </div>`,
    // The order matters: cards are patched first, because the live texts, the tapes and the dial
    // are looked up inside them. A card's markup names its live values without holding them, so a
    // chosen field that changes its number but stays valid gives the data card the same text, and
    // its elements are left alone.
    drawn: root => {
      const now = overview.getSnapshot()
      const cards: Readonly<Record<CardName, Markup>> = {
        identity: identityCard(now, labels.identityLabels),
        attitude: attitudeCard(now),
        messages: messagesCard(now, noMessages),
        prearm: preArmCard(now),
        processor: processorCard(now),
        data: dataCard(now, labels.fields, isSimulated()),
      }
      for (const element of root.querySelectorAll<HTMLElement>(".overview-place")) {
        const text = String(cards[element.dataset.row as CardName])
        if (drawnCards.get(element) === text) continue
        corvanePatchHTML(element, text)
        drawnCards.set(element, text)
      }
      fillLiveTexts(root, now)
      moveTapes(root, now.hud)
      const { roll, pitch, yaw } = now.attitude
      // Null while an angle isn't valid, as attitudeCard then draws a waiting text in place of the
      // canvas. The pixels aren't part of the compared markup, so the dial is painted on each
      // pass.
      const dial = root.querySelector<HTMLCanvasElement>(`#${DIAL_ID}`)
      drawCorvaneAttitude(dial, numberOf(roll), numberOf(pitch), numberOf(yaw))
    },
    on: {
      [`click #${PICK_BUTTON_ID}`]: () => {
        closePicker = openFieldPicker({
          words: { title: "选择展示数据", search: "搜索数据字段", apply: "应用选择", close: "关闭数据选择" },
          // A function, so each call reads the fields known by then, as messages keep adding new
          // ones. The selected ids below are read just once, on opening.
          entries: () =>
            overview
              .getSnapshot()
              .fields.map(field => ({ ...field, label: fieldLabel(labels.fields, field) })),
          limit: MAX_SELECTED_FIELDS,
          selectedIds: overview.getSnapshot().selectedIds,
          apply: overview.selectFields,
        })
      },
    },
    // The inner function looks up closePicker when the page is left. Returning closePicker itself
    // would hold on to the empty one from before any click.
    shown: () => () => closePicker(),
  })
}
