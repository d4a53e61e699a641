// Remembers which channels the vehicle took its sticks from when it started. A copter goes on listening to these,
// whatever is written, until it starts again. One record serves the whole page: the link may end and open meanwhile.
import type { StickMap } from "../../parameters/propellers/stickMap"

/** Links hold messages back, and the vehicle's clock runs at its own pace. */
const TOLERANCE_MS = 2000

export class SticksAtStart {
  #start: { readonly map: StickMap; readonly bootedAtMs: number | undefined } | undefined

  /** For the first complete table after a vehicle was met. What was known of the same start holds over it. */
  meet(map: StickMap, bootedAtMs: number | undefined): StickMap {
    const awayMs = Math.abs((this.#start?.bootedAtMs ?? Number.NaN) - (bootedAtMs ?? Number.NaN))
    if (!this.#start || !(awayMs <= TOLERANCE_MS)) this.#start = { map, bootedAtMs }
    return this.#start.map
  }
}
