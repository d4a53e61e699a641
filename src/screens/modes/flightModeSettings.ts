// What the vehicle's parameters say about its mode switch, its arming switch and the functions of its channels.
import { wholeNumbers } from "../../basics/numbers"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { isCopter } from "../../editing/guards"
import { countChannelRows, RCMAP_AXES, type RcmapAxis } from "../../editing/receiverInput"
import {
  parametersById,
  parameterValue,
  type ReferenceRelease,
  referenceRelease,
} from "../../editing/vehicleFacts"
import {
  FLIGHT_MODE_REFERENCE,
  type FlightModeReferenceEntry,
  FUNCTION_CHANNELS,
  functionId,
} from "./flightModeReference"
import { ARM_SWITCH_AIRMODE_OPTION_VALUE, ARM_SWITCH_FUNCTIONS } from "./library/armSwitch"
import { FLIGHT_MODE_SLOTS } from "./library/flightModeSlots"

type Vehicle = RuntimeSnapshot | undefined

export type FlightModeField = {
  readonly id: string
  readonly value: number | undefined
  readonly meta: FlightModeReferenceEntry | undefined
}

export type FlightModeSlot = FlightModeField & { readonly position: number; readonly pwmLabel: string }

export type ChannelSettings = {
  readonly number: number
  readonly function: FlightModeField
  readonly axis: RcmapAxis | undefined
  readonly modeChannel: boolean
}

export type FlightModeSettings = {
  readonly version: ReferenceRelease | ""
  readonly channel: FlightModeField
  /** Another list whenever any of the settings has changed. */
  readonly slots: readonly FlightModeSlot[]
  readonly rudder: FlightModeField
  readonly armChannels: readonly number[]
  /** 0 unless there is exactly one. */
  readonly armChannel: number
  readonly airmode: boolean
  readonly rows: readonly ChannelSettings[]
  readonly armChoices: readonly number[]
  readonly conflict: string
}

const version = (vehicle: Vehicle): ReferenceRelease | undefined =>
  vehicle && isCopter(vehicle) ? referenceRelease(vehicle) : undefined

export function field(vehicle: Vehicle, id: string): FlightModeField {
  const release = version(vehicle)
  return { id, value: parameterValue(vehicle, id), meta: release && FLIGHT_MODE_REFERENCE[release][id] }
}

export const axisOf = (vehicle: Vehicle, channel: number): RcmapAxis | undefined =>
  RCMAP_AXES.find(axis => parameterValue(vehicle, `RCMAP_${axis}`) === channel)

/** A stick or the mode switch. */
export const isChannelTaken = (vehicle: Vehicle, channel: number): boolean =>
  axisOf(vehicle, channel) !== undefined || parameterValue(vehicle, "FLTMODE_CH") === channel

export const armChannels = (vehicle: Vehicle): readonly number[] =>
  FUNCTION_CHANNELS.filter(channel =>
    ARM_SWITCH_FUNCTIONS.includes(parameterValue(vehicle, functionId(channel)) ?? 0),
  )

export function listSettings(vehicle: Vehicle, channelCount: number): FlightModeSettings {
  const channel = field(vehicle, "FLTMODE_CH")
  const arming = armChannels(vehicle)
  const [armChannel = 0] = arming.length === 1 ? arming : []
  const count = countChannelRows(channelCount, id => parametersById(vehicle).has(id), "OPTION")
  const rows = wholeNumbers(1, count).map(number => ({
    number,
    function: field(vehicle, functionId(number)),
    axis: axisOf(vehicle, number),
    modeChannel: number === channel.value,
  }))
  const free = rows.filter(
    row => row.function.value !== undefined && row.function.meta && !row.axis && !row.modeChannel,
  )
  return {
    version: version(vehicle) ?? "",
    channel,
    slots: FLIGHT_MODE_SLOTS.map(({ paramId, position, pwmLabel }) => ({
      ...field(vehicle, paramId),
      position,
      pwmLabel,
    })),
    rudder: field(vehicle, "ARMING_RUDDER"),
    armChannels: arming,
    armChannel,
    airmode: parameterValue(vehicle, functionId(armChannel)) === ARM_SWITCH_AIRMODE_OPTION_VALUE,
    rows,
    armChoices: free.map(({ number }) => number),
    conflict: conflictText(parameterValue(vehicle, functionId(channel.value ?? 0)), arming.length),
  }
}

function conflictText(functionOfModeChannel: number | undefined, armSwitches: number): string {
  if (functionOfModeChannel) return "飞行模式通道仍有附加功能，请重新选择该通道以清除。"
  return armSwitches > 1 ? "存在多个解锁开关，请选择一个解锁通道以整理配置。" : ""
}
