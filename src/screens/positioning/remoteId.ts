// What the ground station adds to a Remote ID broadcast: who flies what, and where the operator stands.
import type { MavlinkMessage } from "../../contracts/messages"

export type RemoteIdIdentity = {
  /** 1 a serial number, 2 a registration. */
  readonly idType: number
  readonly uaType: number
  readonly uasId: string
  readonly operatorId: string
  readonly description: string
  readonly descriptionType: number
  /** 0 the place of take-off, 2 a fixed place. */
  readonly locationType: number
  readonly latitude: number
  readonly longitude: number
  /** Metres above the WGS84 ellipsoid, or UNKNOWN_ALTITUDE. */
  readonly altitude: number
  /** 1 says that `category` and `uaClass` are those of the EU. */
  readonly classification: number
  readonly category: number
  readonly uaClass: number
}

export const ID_LENGTH = 20
export const DESCRIPTION_LENGTH = 23
const UNKNOWN_ALTITUDE = -1000
const LIVE_LOCATION = 1
/** Remote ID counts its seconds from the beginning of 2019. */
const EPOCH_S = 1_546_300_800

const RANGES = [
  ["idType", 1, 2],
  ["uaType", 0, 15],
  ["descriptionType", 0, 2],
  ["locationType", 0, 2],
  ["classification", 0, 1],
  ["category", 0, 3],
  ["uaClass", 0, 7],
] as const

export function encodeIdentityField(text: string, limit: number): Uint8Array {
  if (text.length > limit || /[^ -~]/.test(text)) throw new Error(`身份字段须为至多 ${limit} 个 ASCII 字符。`)
  return new TextEncoder().encode(text)
}

/** Throws the first rule that is broken. */
export function validateRemoteIdIdentity(identity: RemoteIdIdentity): void {
  const { uasId, operatorId, description, locationType, latitude, longitude, altitude } = identity
  encodeIdentityField(uasId, ID_LENGTH)
  encodeIdentityField(operatorId, ID_LENGTH)
  encodeIdentityField(description, DESCRIPTION_LENGTH)
  if (uasId.trim() === "") throw new Error("请填写 UAS ID。")
  for (const [name, least, most] of RANGES) {
    const value = identity[name]
    if (!Number.isInteger(value) || value < least || value > most) throw new Error("RID 枚举值无效。")
  }
  if (locationType === LIVE_LOCATION) throw new Error("固定坐标不能标记为实时动态位置。")
  const isPlace =
    Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180 && (latitude !== 0 || longitude !== 0)
  if (!isPlace || !(altitude >= UNKNOWN_ALTITUDE && altitude <= 100_000))
    throw new Error("请填写有效操作员坐标及 WGS84 高度；未知高度填写 -1000。")
}

/** One cycle, in sending order. It goes to all components, since the module is one of its own. */
export function remoteIdMessages(
  identity: RemoteIdIdentity,
  systemId: number,
  unixMs: number,
): MavlinkMessage[] {
  const target = { target_system: systemId, target_component: 0, id_or_mac: new Uint8Array(ID_LENGTH) }
  return [
    {
      type: "OPEN_DRONE_ID_BASIC_ID",
      ...target,
      id_type: identity.idType,
      ua_type: identity.uaType,
      uas_id: encodeIdentityField(identity.uasId, ID_LENGTH),
    },
    { type: "OPEN_DRONE_ID_OPERATOR_ID", ...target, operator_id_type: 0, operator_id: identity.operatorId },
    {
      type: "OPEN_DRONE_ID_SELF_ID",
      ...target,
      description_type: identity.descriptionType,
      description: identity.description,
    },
    {
      type: "OPEN_DRONE_ID_SYSTEM",
      ...target,
      operator_location_type: identity.locationType,
      classification_type: identity.classification,
      operator_latitude: Math.round(identity.latitude * 1e7),
      operator_longitude: Math.round(identity.longitude * 1e7),
      operator_altitude_geo: identity.altitude,
      area_count: 1,
      area_radius: 0,
      area_ceiling: UNKNOWN_ALTITUDE,
      area_floor: UNKNOWN_ALTITUDE,
      category_eu: identity.category,
      class_eu: identity.uaClass,
      timestamp: Math.max(0, Math.floor(unixMs / 1000) - EPOCH_S),
    },
  ]
}
