// What the vehicle last said of its two GPS receivers and of its Remote ID module.
import type { MavlinkEnvelope, MavlinkMessageType, MessageOf } from "../../contracts/messages"
import type { VehicleIdentity } from "../../contracts/vehicle"

const STALE_AFTER_MS = 5000
const NOT_KNOWN = 65535

/** Degrees and metres. What the receiver doesn't know is missing. */
export type GpsReport = {
  readonly at: number
  readonly fix: number
  /** 255 when unknown. */
  readonly satellites: number
  readonly latitude: number
  readonly longitude: number
  readonly altitude: number
  readonly hdop: number | undefined
  readonly vdop: number | undefined
  readonly yaw: number | undefined
  readonly hAcc: number | undefined
  readonly vAcc: number | undefined
  readonly dgpsAge?: number
}

export type RtkBaselineReport = Omit<MessageOf<"GPS_RTK">, "type"> & { readonly at: number }

export type RemoteIdArmStatus = {
  readonly at: number
  readonly status: number
  readonly error: string
  readonly component: number
}

export type Reports = {
  /** Of GPS 1 and GPS 2. */
  readonly gps: readonly (GpsReport | undefined)[]
  readonly baseline: readonly (RtkBaselineReport | undefined)[]
  readonly ridStatus: RemoteIdArmStatus | undefined
}

export const NO_REPORTS: Reports = {
  gps: [undefined, undefined],
  baseline: [undefined, undefined],
  ridStatus: undefined,
}

/** In the order in which they are asked for. */
export const RECEIVER_MESSAGES = ["GPS_RAW_INT", "GPS2_RAW", "GPS_RTK", "GPS2_RTK"] as const
export const REPORT_MESSAGES: ReadonlySet<MavlinkMessageType> = new Set([
  ...RECEIVER_MESSAGES,
  "OPEN_DRONE_ID_ARM_STATUS",
] as const)

/** What this message changes. Nothing when it comes from somebody who has no say. */
export function readReport(
  { gps, baseline }: Reports,
  { header, message }: MavlinkEnvelope,
  vehicle: VehicleIdentity,
  at: number,
): Partial<Reports> | undefined {
  if (header.systemId !== vehicle.systemId) return undefined
  // The Remote ID module is a component of its own.
  if (message.type === "OPEN_DRONE_ID_ARM_STATUS")
    return { ridStatus: { at, status: message.status, error: message.error, component: header.componentId } }
  if (header.componentId !== vehicle.componentId) return undefined
  if (message.type === "GPS_RAW_INT") return { gps: gps.with(0, firstReceiver(message, at)) }
  if (message.type === "GPS2_RAW") return { gps: gps.with(1, secondReceiver(message, at)) }
  if (message.type !== "GPS_RTK" && message.type !== "GPS2_RTK") return undefined
  const { type, ...fields } = message
  return { baseline: baseline.with(type === "GPS_RTK" ? 0 : 1, { ...fields, at }) }
}

export type Aged<Report> = Report & { readonly ageMs: number; readonly stale: boolean }

export function withAge<Report extends { readonly at: number }>(
  report: Report | undefined,
  nowMs: number,
): Aged<Report> | undefined {
  return report && { ...report, ageMs: nowMs - report.at, stale: nowMs - report.at > STALE_AFTER_MS }
}

type RawReceiver = Omit<MessageOf<"GPS_RAW_INT">, "type" | "timeUsec" | "vel" | "cog">

function firstReceiver(raw: RawReceiver, at: number): GpsReport {
  return {
    at,
    fix: raw.fixType,
    satellites: raw.satellitesVisible,
    latitude: raw.latitudeE7 / 1e7,
    longitude: raw.longitudeE7 / 1e7,
    altitude: raw.altitudeMm / 1000,
    hdop: raw.eph === NOT_KNOWN ? undefined : raw.eph / 100,
    vdop: raw.epv === NOT_KNOWN ? undefined : raw.epv / 100,
    // North is sent as 36000, since 0 stands for a receiver without a heading.
    yaw: !raw.yaw || raw.yaw === NOT_KNOWN ? undefined : (raw.yaw / 100) % 360,
    hAcc: raw.hAcc ? raw.hAcc / 1000 : undefined,
    vAcc: raw.vAcc ? raw.vAcc / 1000 : undefined,
  }
}

/** The same values under other names. */
function secondReceiver(raw: MessageOf<"GPS2_RAW">, at: number): GpsReport {
  const renamed: RawReceiver = {
    ...raw,
    fixType: raw.fix_type,
    satellitesVisible: raw.satellites_visible,
    latitudeE7: raw.lat,
    longitudeE7: raw.lon,
    altitudeMm: raw.alt,
    hAcc: raw.h_acc ?? 0,
    vAcc: raw.v_acc ?? 0,
  }
  return { ...firstReceiver(renamed, at), dgpsAge: raw.dgps_age }
}
