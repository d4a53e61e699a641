// Puts together what the overview publishes, from everything that is known at one moment.

import type { OverviewIdentity, OverviewSnapshot } from "../../contracts/pages"
import type { RuntimeSnapshot, StatusTextEntry } from "../../contracts/vehicle"
import { cellsInUse, type KnownCells } from "./batteryCells"
import { findBoardResource } from "./boardResource"
import { parameterFacts } from "./parameterFacts"
import type { ReceivedMessages } from "./ReceivedMessages"
import { numberOf, type ReadingMaker } from "./readings"
import { builtInFields, type VehicleReadings } from "./vehicleReadings"
import { gpsFix, preArmState, sensorStates } from "./vehicleState"

/**
 * `read` and `readings` carry their own moment and connection, fixed when they were made. They
 * have to be made for the same `nowMs` and the same runtime as given here, or the states within
 * one snapshot contradict each other.
 */
export type OverviewFacts = {
  readonly nowMs: number
  /** What the runtime said last; missing while there is none. */
  readonly runtime: RuntimeSnapshot | undefined
  /** The vehicle has sent no heartbeat for some seconds. */
  readonly silent: boolean
  readonly received: ReceivedMessages
  readonly read: ReadingMaker
  readonly readings: VehicleReadings
  readonly cells: KnownCells
  readonly selectedIds: readonly string[]
}

/** The link is up, and the vehicle has said who it is. */
export function isConnected(runtime: RuntimeSnapshot | undefined): runtime is RuntimeSnapshot {
  return runtime?.connection.kind === "connected" && runtime.vehicle !== undefined
}

/**
 * This is not the opposite of isConnected(): a link that is open but has no vehicle yet, or a
 * missing runtime, is neither connected nor ended.
 */
const hasEnded = (runtime: RuntimeSnapshot | undefined): boolean =>
  runtime?.connection.kind === "disconnected" || runtime?.connection.kind === "error"

/**
 * Most parts hang on the narrowed `runtime` below: once it is undefined, identity, inventory,
 * sensors, pre-arm state and messages all fall back to empty or unknown without checks of their
 * own. The readings don't pass through it; they are missing because their maker was told so.
 */
export function overviewSnapshot(facts: OverviewFacts): OverviewSnapshot {
  const { nowMs, read, readings, cells, selectedIds } = facts
  const connected = isConnected(facts.runtime)
  /** Only while connected: what is left of a lost vehicle is not shown. */
  const runtime = connected ? facts.runtime : undefined
  const live = runtime?.liveVerification
  const table = runtime && parameterFacts(runtime.parameters)
  const { altitude, groundSpeed, climb, voltage, current, power, satellites, hdop } = readings
  // Read from the full runtime and not from the narrowed one, so the download progress is still
  // reported while no vehicle counts as connected.
  const stats = facts.runtime?.parameterStats
  const resource = findBoardResource(runtime?.hardware.board)
  const cellCount = cellsInUse(table?.osdCellCount, cells)
  const totalV = numberOf(voltage)
  // An old or missing voltage has no number, so the average goes with it. A cell count of 0 is
  // treated like an unknown one, which avoids a division by zero. 16.8 V over 4 cells gives 4.2 V,
  // and the reading takes the time of the voltage, so that both age together.
  const cellV = totalV !== undefined && cellCount ? totalV / cellCount : undefined
  const fields = [...builtInFields(readings), ...facts.received.fields(read)]
  // Received fields come after the built-in ones, and the later entry wins in a map, so a received
  // field with the same id would replace the built-in one for the selection. The selected fields
  // keep the order of `selectedIds`; an id that has no field at the moment is left out there but
  // stays in `selectedIds`.
  const fieldById = new Map(fields.map(field => [field.id, field]))

  // Optional parts are spread in, so that an unknown one is absent instead of present with the
  // value undefined.
  return {
    linkEnded: hasEnded(facts.runtime),
    connected,
    silent: connected && facts.silent,
    supported: !runtime || isSupported(runtime),
    ...(resource && { boardResource: resource }),
    identity: runtime ? identityOf(runtime) : {},
    battery: {
      total: voltage,
      averageCell: read(cellV, voltage.observedAt, "V"),
      remaining: readings.remaining,
      ...(cellCount !== undefined && { cells: cellCount }),
      ...(cells.manual !== undefined && { manualCells: cells.manual }),
    },
    sensors: sensorStates(live, nowMs),
    inventory: table?.inventory ?? [],
    parameters: {
      status: stats?.status ?? "idle",
      downloaded: stats?.downloaded ?? 0,
      total: stats?.total ?? 0,
    },
    gps: { satellites, ...gpsFix(live?.gpsReceiver, nowMs), hdop, synthetic: live?.fakeGpsActive ?? false },
    attitude: { roll: readings.roll, pitch: readings.pitch, yaw: readings.yaw },
    cpu: {
      load: readings.load,
      // A setting doesn't age.
      loopRateConfigured: read(table?.loopRateHz, nowMs, "Hz", 0),
      temperature: readings.temperature,
    },
    prearm: runtime ? preArmState(runtime, facts.silent, nowMs) : { state: "unknown", issues: [] },
    hud: { altitude, groundSpeed, climb, voltage, current, power, satellites, hdop },
    messages: runtime ? vehicleTexts(runtime.statusTexts) : [],
    fields,
    selectedIds,
    selectedFields: selectedIds.flatMap(id => fieldById.get(id) ?? []),
  }
}

/**
 * Asked only when a vehicle is connected; without one the snapshot says supported, so that nothing
 * is refused before the vehicle is known. A helicopter counts as unsupported although it also
 * reports ArduCopter.
 */
function isSupported({ vehicle }: RuntimeSnapshot): boolean {
  return vehicle?.vehicle === "ArduPlane" || (vehicle?.vehicle === "ArduCopter" && !vehicle.isHelicopter)
}

function identityOf({ vehicle, hardware: { board } }: RuntimeSnapshot): OverviewIdentity {
  // The text that the board itself reported goes first; the firmware version is used when there is
  // none.
  const firmware = board?.reportedFirmwareString ?? board?.firmwareVersion
  return {
    ...(vehicle && {
      vehicle: vehicle.vehicle,
      systemId: vehicle.systemId,
      componentId: vehicle.componentId,
      armed: vehicle.armed,
      flightMode: vehicle.flightMode,
    }),
    ...(board && { boardType: board.boardType }),
    ...(board?.reportedBoardName !== undefined && { name: board.reportedBoardName }),
    ...(firmware !== undefined && { firmware }),
    ...(board?.uid !== undefined && { uid: board.uid }),
  }
}

/**
 * The key is the list itself, so this relies on a new list for each new text: an entry pushed into
 * the same list would not be noticed. Weak keys let old lists be freed.
 */
const textsOfVehicle = new WeakMap<readonly StatusTextEntry[], readonly StatusTextEntry[]>()

/** Without what the program only notes down. The same list as before while nobody has said anything. */
function vehicleTexts(all: readonly StatusTextEntry[]): readonly StatusTextEntry[] {
  const known = textsOfVehicle.get(all)
  if (known) return known
  const texts = all.filter(({ source }) => source !== undefined)
  textsOfVehicle.set(all, texts)
  return texts
}
