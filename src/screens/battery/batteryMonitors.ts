// Which battery monitors a vehicle has, which of their settings the screen knows, and what each measures now.
import type { BatteryReference } from "../../contracts/reference"
import type { BatteryMonitorTelemetry, RuntimeSnapshot } from "../../contracts/vehicle"
import { isLinkUp } from "../../editing/guards"
import { parametersById, parameterValue } from "../../editing/vehicleFacts"

/** In the order of the screen. */
export const BATTERY_FIELD_SUFFIXES = [
  "CAPACITY",
  "ARM_VOLT",
  "ARM_MAH",
  "VOLT_MULT",
  "AMP_PERVLT",
  "CURR_MULT",
  "VOLT_PIN",
  "CURR_PIN",
] as const

export const BATTERY_PARAMETER_PATTERN = new RegExp(
  `^(?:BATT\\d*_(?:MONITOR|${BATTERY_FIELD_SUFFIXES.join("|")})|MOT_BAT_VOLT_M(?:IN|AX))$`,
)

const BATTERY_TELEMETRY_FRESH_MS = 5000

export type BatteryFieldView = {
  readonly id: string
  readonly current: number
  /** The draft's value, if there is one. */
  readonly value: number
  readonly meta: BatteryReference | undefined
  readonly editable: boolean
}

/** Volts, amperes, percent and mAh; each missing unless it is fresh and the vehicle measures it. */
export type BatteryLiveReading = { readonly fresh: boolean } & Readonly<
  Record<"voltage" | "current" | "remaining" | "consumed", number | undefined>
>

export type BatteryMonitorView = {
  readonly number: number
  readonly prefix: string
  readonly enabled: boolean
  readonly source: BatteryFieldView
  readonly fields: readonly BatteryFieldView[]
  readonly telemetry: BatteryLiveReading
}

export const batteryParamPrefix = (number: number): string => (number === 1 ? "BATT" : `BATT${number}`)
export const prefixOf = (id: string): string => id.split("_", 1)[0] ?? id
export const isSource = (id: string): boolean => id.endsWith("_MONITOR")
export const isPin = (id: string): boolean => id.endsWith("_VOLT_PIN") || id.endsWith("_CURR_PIN")

/** The kind of monitor to which the parameter belongs; nothing for the motors' compensation. */
export const monitorOf = (vehicle: RuntimeSnapshot | undefined, id: string): number | undefined =>
  /^BATT\d*_/.test(id) ? parameterValue(vehicle, `${prefixOf(id)}_MONITOR`) : undefined

export function monitorNumbers(vehicle: RuntimeSnapshot | undefined): number[] {
  const tags = [...parametersById(vehicle).keys()].flatMap(id => /^BATT(\d*)_MONITOR$/.exec(id)?.[1] ?? [])
  return tags.map(tag => Number(tag || 1)).sort((one, other) => one - other)
}

export function lastReport(
  { liveVerification }: RuntimeSnapshot,
  number: number,
): Omit<BatteryMonitorTelemetry, "id"> | undefined {
  const { batteryMonitors, batteryTelemetry } = liveVerification
  // The vehicle counts its reports from 0. Its first battery is in the system's status too.
  return batteryMonitors.find(({ id }) => id === number - 1) ?? (number === 1 ? batteryTelemetry : undefined)
}

export function readBattery(vehicle: RuntimeSnapshot, number: number, nowMs: number): BatteryLiveReading {
  const report = lastReport(vehicle, number)
  const ageMs = nowMs - (report?.lastSeenAtMs ?? Number.NaN)
  const fresh = isLinkUp(vehicle) && ageMs >= 0 && ageMs < BATTERY_TELEMETRY_FRESH_MS
  const live = fresh ? report : undefined
  return {
    fresh,
    voltage: live?.verified ? live.voltageV : undefined,
    current: live?.currentVerified ? live.currentA : undefined,
    remaining: live?.remainingPercent,
    consumed: live?.consumedMah,
  }
}
