// Plays the link and the vehicle for the design preview. It opens no device: a connect only takes its time.
import { ListenerSet } from "../../basics/ListenerSet"
import type { OverviewSnapshot } from "../../contracts/pages"
import type { Cancellable, Scheduler } from "../../contracts/Scheduler"
import { emptyOverview } from "../../ui/gallery/sampleOverview"
import type { DesignData } from "./designData"
import { overviewOf, type Scenario } from "./scenarios"

const CONNECT_MS = 1100

export class PreviewSession {
  readonly #data: DesignData | undefined
  readonly #clock: Scheduler
  readonly #listeners = new ListenerSet<void>()
  #scenario: Scenario = "offline"
  /**
   * Outlasts a disconnect, so the next connect brings back the vehicle shown last.
   */
  #vehicle: "copter" | "plane" = "copter"
  /**
   * Undefined until fields are chosen; until then the scenario's own selection holds.
   */
  #selectedIds: readonly string[] | undefined
  #snapshot = emptyOverview
  #connecting: Cancellable | undefined

  constructor(data: DesignData | undefined, clock: Scheduler) {
    this.#data = data
    this.#clock = clock
  }

  get scenario(): Scenario {
    return this.#scenario
  }

  readonly getSnapshot = (): OverviewSnapshot => this.#snapshot
  readonly subscribe = (listener: () => void): (() => void) => this.#listeners.add(listener)
  attach(): void {}
  detach(): void {}

  readonly selectFields = (ids: readonly string[]): void => {
    this.#selectedIds = ids
    this.#publish()
  }

  /**
   * Resolves at once, before the vehicle arrives; the arrival is told to the listeners.
   */
  readonly connect = async (): Promise<void> => {
    // Must come before the scheduling, because `show` cancels whatever is pending and would cancel
    // the new arrival as well.
    this.show("connecting")
    const arrive = () => this.show(this.#vehicle === "plane" ? "plane" : "connected")
    this.#connecting = this.#clock.schedule(arrive, CONNECT_MS)
  }

  readonly disconnect = async (): Promise<void> => this.show("offline")

  show(scenario: Scenario): void {
    // Any change of scenario drops a pending arrival. A disconnect 500 ms after a connect
    // therefore stays offline, instead of turning connected at 1100 ms.
    this.#connecting?.cancel()
    this.#scenario = scenario
    if (scenario === "plane") this.#vehicle = "plane"
    if (scenario === "connected") this.#vehicle = "copter"
    this.#publish()
  }

  #publish(): void {
    const overview = overviewOf(this.#scenario, this.#vehicle, this.#data)
    const selectedIds = this.#selectedIds ?? overview.selectedIds
    // Follows the order of the ids, not that of the fields. An id unknown to this overview drops
    // out here but stays in `selectedIds`, so it counts again when a later scenario has the field.
    const selectedFields = selectedIds.flatMap(id => overview.fields.filter(field => field.id === id))
    this.#snapshot = { ...overview, selectedIds, selectedFields }
    this.#listeners.tell()
  }
}
