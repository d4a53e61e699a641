// Remembers a vehicle's gains from before its AutoTune flight, as the program is seldom left running meanwhile.
// A storage that fails costs this memory and nothing else.
import { isRecord } from "../../../basics/records"
import type { RuntimeSnapshot } from "../../../contracts/vehicle"
import type { AutotuneGains } from "./autotune"

export const AUTOTUNE_FLIGHT_KEY_PREFIX = "nimbrel:autotune-flight:"
/**
 * 744 hours are 31 days.
 */
export const AUTOTUNE_FLIGHT_MAX_AGE_MS = 744 * 60 * 60 * 1000

export type AutotuneFlightRecord = {
  readonly axisMask: number
  readonly startedAtMs: number
  readonly gains: AutotuneGains
}

type Store = {
  readonly getItem: (key: string) => string | null
  readonly setItem: (key: string, text: string) => void
  readonly removeItem: (key: string) => void
}

export type AutotunePersistenceHost = {
  readonly available: () => boolean
  readonly storage: () => Store
  readonly clock: { readonly nowUnixMs: () => number }
}

type Identified = Pick<RuntimeSnapshot, "vehicle" | "hardware">

export function createAutotunePersistence(host: AutotunePersistenceHost) {
  // Load, save and clear all pass through here, so one try block covers them: whatever throws, be
  // it the storage or JSON.parse, ends as undefined.
  function withEntry<Result>(
    snapshot: Identified,
    use: (store: Store, key: string) => Result,
  ): Result | undefined {
    try {
      const key = flightKey(snapshot)
      // The storage is opened only once there is a key and the host says that it is available.
      return key && host.available() ? use(host.storage(), key) : undefined
    } catch {
      return undefined
    }
  }
  return {
    loadAutotuneFlight: (snapshot: Identified): AutotuneFlightRecord | undefined =>
      withEntry(snapshot, (store, key) => {
        // A missing entry is read as the text "null" and ends as undefined, just as a damaged one
        // does.
        const record: unknown = JSON.parse(store.getItem(key) ?? "null")
        if (!isFlightRecord(record)) return undefined
        // The limit itself still counts: a record 743 hours old is returned, one of 745 hours is
        // removed.
        if (host.clock.nowUnixMs() - record.startedAtMs <= AUTOTUNE_FLIGHT_MAX_AGE_MS) return record
        store.removeItem(key)
        return undefined
      }),
    saveAutotuneFlight: (snapshot: Identified, record: AutotuneFlightRecord): void =>
      withEntry(snapshot, (store, key) => store.setItem(key, JSON.stringify(record))),
    clearAutotuneFlight: (snapshot: Identified): void =>
      withEntry(snapshot, (store, key) => store.removeItem(key)),
  }
}

/**
 * A uid is enough by itself. Without one, the vehicle and the board's numbers form the key, and an
 * absent number leaves its place empty, as in "board:ArduCopter:1013::7".
 */
function flightKey({ vehicle, hardware: { board } }: Identified): string | undefined {
  if (!vehicle || !board) return undefined
  const parts = board.uid
    ? ["uid", board.uid]
    : ["board", vehicle.vehicle, board.boardType, board.vendorId, board.productId]
  return AUTOTUNE_FLIGHT_KEY_PREFIX + parts.join(":")
}

/**
 * Looks at the outer shape only; gains has to be a record, but its values are not examined.
 */
const isFlightRecord = (value: unknown): value is AutotuneFlightRecord =>
  isRecord(value) &&
  typeof value.axisMask === "number" &&
  typeof value.startedAtMs === "number" &&
  isRecord(value.gains)
