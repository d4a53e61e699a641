// The first page after connecting: the vehicle at one glance.
import "./overview.css"
import type { OverviewLabels, OverviewSnapshot, PageView, SnapshotSource } from "../../contracts/pages"
import { drawCorvaneAttitude } from "../../ui/attitudeDial"
import { createScreen, html } from "../../ui/kit"
import { attitudeCard, DIAL_ID } from "./attitudeCard"
import { dataCard, PICK_BUTTON_ID } from "./dataCard"
import { openFieldPicker } from "./FieldPicker"
import { identityCard } from "./identityCard"
import { numberOf } from "./readings"
import { messagesCard, preArmCard, processorCard } from "./statusCards"

export type OverviewPorts = {
  readonly overview: SnapshotSource<OverviewSnapshot> & {
    readonly selectFields: (ids: readonly string[]) => void
  }
  readonly labels: OverviewLabels
  /** The vehicle isn't there. */
  readonly isSimulated: () => boolean
}

export function createOverviewScreen({ overview, labels, isSimulated }: OverviewPorts): PageView {
  let closePicker = () => {}
  return createScreen({
    follow: [overview],
    draw: () => {
      const now = overview.getSnapshot()
      return html`
        <div class="overview">
          ${identityCard(now, labels.identityLabels)}
          <div class="overview-middle">${attitudeCard(now)}${messagesCard(now)}</div>
          <div class="overview-side">
            ${preArmCard(now)}${processorCard(now)}${dataCard(now, labels.fields, isSimulated())}
          </div>
        </div>`
    },
    drawn: root => {
      const { roll, pitch, yaw } = overview.getSnapshot().attitude
      const dial = root.querySelector<HTMLCanvasElement>(`#${DIAL_ID}`)
      drawCorvaneAttitude(dial, numberOf(roll), numberOf(pitch), numberOf(yaw))
    },
    on: {
      [`click #${PICK_BUTTON_ID}`]: () => {
        closePicker = openFieldPicker({
          fields: () => overview.getSnapshot().fields,
          labels: labels.fields,
          selectedIds: overview.getSnapshot().selectedIds,
          apply: overview.selectFields,
        })
      },
    },
    shown: () => () => closePicker(),
  })
}
