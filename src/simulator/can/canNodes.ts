// The three devices on the simulated CAN bus. Like real ones they keep what was written to them: the records
// belong to the page, not to a connection.
import type { DroneCanValue } from "../../contracts/droneCan"
import { canInt64Value, canReal32Value, simulatedUniqueId } from "../../protocol/droneCan/values"

/**
 * Only the value changes, when a request writes it. The limits are reported to the other side and
 * not applied here.
 */
export type SimulatedCanParameter = {
  readonly name: string
  value: DroneCanValue
  readonly default: DroneCanValue
  readonly min: DroneCanValue
  readonly max: DroneCanValue
}

/**
 * The numbers go out as they are in the node status, where DroneCAN defines their meaning.
 */
export const NODE_MODE = { operational: 0, initialization: 1 } as const

/**
 * Two fields change while the page lives, both at the end of a firmware update: swMinor goes up
 * and mode becomes initialization. The next status broadcast sets the mode back.
 */
export type SimulatedCanNode = {
  readonly nodeId: number
  readonly name: string
  readonly swMajor: number
  /** Goes up with each firmware update. */
  swMinor: number
  readonly vcsCommit: number
  readonly hwMajor: number
  readonly hwMinor: number
  readonly uniqueId: Uint8Array
  readonly health: number
  mode: number
  readonly params: readonly SimulatedCanParameter[]
}

/**
 * Plain numbers; parameter() gives them their DroneCAN type.
 */
type Row = readonly [name: string, value: number, byDefault: number, min: number, max: number]

/**
 * The position of a row is the index by which its parameter is read, here and in the tables below.
 * Inserting a row moves all that follow.
 */
const GNSS_AND_COMPASS: readonly Row[] = [
  ["NODEID", 124, 0, 0, 127],
  ["GPS_TYPE", 1, 0, 0, 26],
  ["MAG_ENABLE", 1, 1, 0, 1],
  ["NTF_LED_OVERRIDE", 0, 0, 0, 1],
]

const PERIPHERAL: readonly Row[] = [
  ["NODEID", 50, 0, 0, 127],
  ["BATT_MONITOR", 4, 0, 0, 20],
  ["BATT_CAPACITY", 5200, 0, 0, 64000],
]

const NETWORK_SWITCH: readonly Row[] = [
  ["NODEID", 71, 0, 0, 127],
  ["NET_ENABLE", 1, 0, 0, 1],
  ["NET_DHCP", 1, 1, 0, 1],
  ["NET_IPADDR0", 192, 192, 0, 255],
  ["NET_IPADDR1", 168, 168, 0, 255],
  ["NET_IPADDR2", 144, 144, 0, 255],
  ["NET_IPADDR3", 20, 14, 0, 255],
  ["NET_OPTIONS", 3, 0, 0, 255],
  ["NET_P1_TYPE", 2, 0, 0, 4],
  ["NET_P1_PORT", 14550, 0, 0, 65535],
  ["NET_PPP_PORT", 1, 0, 0, 9],
  ["NET_PPP_BAUD", 12_500_000, 0, 0, 12_500_000],
  ["NET_PASS1_ENABLE", 1, 0, 0, 1],
  ["NET_PASS1_EP1", 2, 0, 0, 59],
  ["NET_PASS1_EP2", 21, 0, 0, 59],
  ["SERIAL1_PROTOCOL", 2, 2, -1, 48],
  ["SERIAL2_PROTOCOL", 23, 0, -1, 48],
  ["SERIAL3_PROTOCOL", 5, 0, -1, 48],
]

/** It also passes on what the speed controllers of the motors report. */
export const ESC_REPORTER_NODE_ID = 50

/**
 * Built once, when the module is loaded, and shared by each bus created afterwards. The tables and
 * NODE_MODE must stand above it, since constants can't be read before their line has run; node and
 * parameter are function declarations and may follow.
 */
export const SIMULATED_CAN_NODES: readonly SimulatedCanNode[] = [
  node(124, "com.corvane.gnss-compass", [1, 12], 0x4a7c3f01, [1, 0], GNSS_AND_COMPASS),
  node(ESC_REPORTER_NODE_ID, "com.corvane.peripheral", [1, 6], 0x9be21044, [2, 1], PERIPHERAL),
  node(71, "com.corvane.network-switch", [1, 3], 0x2934abcd, [1, 0], NETWORK_SWITCH),
]

/**
 * Makes the one mutable record of a device. Its parameters are new objects, so a write leaves the
 * rows untouched.
 */
function node(
  nodeId: number,
  name: string,
  [swMajor, swMinor]: readonly [number, number],
  vcsCommit: number,
  [hwMajor, hwMinor]: readonly [number, number],
  rows: readonly Row[],
): SimulatedCanNode {
  const uniqueId = simulatedUniqueId(nodeId)
  const healthy = { health: 0, mode: NODE_MODE.operational }
  const params = rows.map(parameter)
  return { nodeId, name, swMajor, swMinor, vcsCommit, hwMajor, hwMinor, uniqueId, ...healthy, params }
}

function parameter([name, value, byDefault, min, max]: Row): SimulatedCanParameter {
  // The battery capacity is the one real number; all others are integers. Value, default and
  // limits share the type.
  const typed = name === "BATT_CAPACITY" ? canReal32Value : canInt64Value
  return { name, value: typed(value), default: typed(byDefault), min: typed(min), max: typed(max) }
}
