// Remembers which channels the vehicle took its sticks from when it started. A copter goes on listening to these,
// whatever is written, until it starts again. One record serves the whole page: the link may end and open meanwhile.
import type { StickMap } from "../../parameters/propellers/stickMap"
import type { Moment } from "../connection/VehicleWatch"

/** Links hold messages back, and the vehicle's clock runs at its own pace. No two starts lie so close together. */
const TOLERANCE_MS = 10_000

export class SticksAtStart {
  #start: { readonly map: StickMap; readonly bootedAt: Moment | undefined } | undefined

  /** For the first complete table after a vehicle was met. What was known of the same start holds over it. */
  meet(map: StickMap, bootedAt: Moment | undefined): StickMap {
    if (!this.#start || !isSameStart(this.#start.bootedAt, bootedAt)) this.#start = { map, bootedAt }
    return this.#start.map
  }
}

/** One clock may have been set right meanwhile, the other may have stood still while the computer slept. */
const isSameStart = (known: Moment | undefined, heard: Moment | undefined): boolean =>
  known !== undefined &&
  heard !== undefined &&
  Math.min(Math.abs(known.steady - heard.steady), Math.abs(known.wall - heard.wall)) <= TOLERANCE_MS
