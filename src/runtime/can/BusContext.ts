// What all who work on one forwarded bus share.
import type { CanBusServiceHost } from "../../contracts/services"
import type { CanChannel } from "./CanChannel"
import type { NodeTable } from "./NodeTable"

export type BusContext = Pick<CanBusServiceHost, "scheduler" | "emit" | "appendStatusEntry"> & {
  readonly channel: CanChannel
  readonly nodes: NodeTable
  /** Sets the service's `error`, and notifies. */
  readonly fail: (text: string) => void
}
