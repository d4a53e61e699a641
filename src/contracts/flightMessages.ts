// Missions, manual control and positioning. These records keep the field names of the MAVLink definitions.

type Target = { readonly target_system: number; readonly target_component: number }
/** 0 is the mission, 1 the fence, 2 the rally points. */
type OfMission = { readonly mission_type?: number }

/**
 * Both item messages share this record, so the compiler can't tell whether x and y are degrees or
 * scaled integers. The message name decides, and moving an item between the two means converting
 * them.
 */
type MissionItem = Target &
  OfMission & {
    readonly seq: number
    readonly frame: number
    readonly command: number
    readonly current: number
    readonly autocontinue: number
    readonly param1: number
    readonly param2: number
    readonly param3: number
    readonly param4: number
    readonly x: number
    readonly y: number
    readonly z: number
  }

type RtkBaseline = {
  readonly time_last_baseline_ms: number
  readonly tow: number
  readonly baseline_a_mm: number
  readonly baseline_b_mm: number
  readonly baseline_c_mm: number
  readonly accuracy: number
  readonly iar_num_hypotheses: number
  readonly wn: number
  readonly rtk_receiver_id: number
  readonly rtk_health: number
  readonly rtk_rate: number
  readonly nsats: number
  readonly baseline_coords_type: number
}

/** Remote ID. The 20 bytes name the aircraft that it is about; all 0 for our own. */
type AboutAircraft = Target & { readonly id_or_mac: Uint8Array }

/**
 * With N = 3 this is "chan3_raw"; a union of numbers gives the union of the names.
 */
type ChannelField<N extends number> = `chan${N}_raw`

/**
 * Maps each message name to its fields, for lookups by key. An optional field is a MAVLink 2
 * extension, which a MAVLink 1 frame can't carry, so a reader has to cope with its absence.
 */
export type FlightMessages = {
  MISSION_ITEM: MissionItem
  /** x and y are degrees times 10^7 in the global frames. */
  MISSION_ITEM_INT: MissionItem
  MISSION_REQUEST: Target & OfMission & { readonly seq: number }
  MISSION_REQUEST_INT: Target & OfMission & { readonly seq: number }
  MISSION_SET_CURRENT: Target & { readonly seq: number }
  MISSION_CURRENT: {
    readonly seq: number
    readonly total?: number
    readonly mission_state?: number
    readonly mission_mode?: number
    readonly mission_id?: number
    readonly fence_id?: number
    readonly rally_points_id?: number
  }
  MISSION_REQUEST_LIST: Target & OfMission
  /**
   * Items count from 0: after a count of 5, the requests run from seq 0 to 4.
   */
  MISSION_COUNT: Target & OfMission & { readonly count: number; readonly opaque_id?: number }
  MISSION_CLEAR_ALL: Target & OfMission
  MISSION_ITEM_REACHED: { readonly seq: number }
  MISSION_ACK: Target & OfMission & { readonly result: number; readonly opaque_id?: number }
  MANUAL_CONTROL: {
    readonly target: number
    readonly x: number
    readonly y: number
    readonly z: number
    readonly r: number
    readonly buttons: number
    readonly buttons2?: number
    /**
     * A bit mask that tells which of the fields below hold input: bit 0 is s, bit 1 is t, bits 2
     * to 7 are aux1 to aux6. With s and aux1 in use it is 1 + 4 = 5.
     */
    readonly enabled_extensions?: number
    readonly s?: number
    readonly t?: number
    readonly aux1?: number
    readonly aux2?: number
    readonly aux3?: number
    readonly aux4?: number
    readonly aux5?: number
    readonly aux6?: number
  }
  /**
   * The value 65535 leaves a channel as it is, and 0 hands channels 1 to 8 back to the radio. On
   * channels 9 to 18, 0 also means ignore, and 65534 hands back.
   */
  RC_CHANNELS_OVERRIDE: Target & { readonly [F in ChannelField<1 | 2 | 3 | 4 | 5 | 6 | 7 | 8>]: number } & {
    readonly [F in ChannelField<9 | 10 | 11 | 12 | 13 | 14 | 15 | 16 | 17 | 18>]?: number
  }
  HOME_POSITION: {
    readonly latitude: number
    readonly longitude: number
    readonly altitude: number
    readonly x: number
    readonly y: number
    readonly z: number
    /** Four numbers. */
    readonly q: readonly number[]
    readonly approach_x: number
    readonly approach_y: number
    readonly approach_z: number
    readonly time_usec?: number
  }
  GPS2_RAW: {
    readonly time_usec: number
    readonly fix_type: number
    readonly lat: number
    readonly lon: number
    readonly alt: number
    readonly eph: number
    readonly epv: number
    readonly vel: number
    readonly cog: number
    readonly satellites_visible: number
    readonly dgps_numch: number
    readonly dgps_age: number
    /**
     * In hundredths of a degree. 0 means that there is no yaw, so north is 36000.
     */
    readonly yaw?: number
    readonly alt_ellipsoid?: number
    readonly h_acc?: number
    readonly v_acc?: number
    readonly vel_acc?: number
    readonly hdg_acc?: number
  }
  GPS_RTK: RtkBaseline
  GPS2_RTK: RtkBaseline
  GPS_RTCM_DATA: {
    /**
     * Bit 0 marks a fragment, bits 1 and 2 number it from 0, bits 3 to 7 hold the sequence. The
     * third fragment of sequence 5 has 1 + (2 << 1) + (5 << 3) = 45.
     */
    readonly flags: number
    /**
     * Received data is padded to its full size, so only the first len bytes count.
     */
    readonly len: number
    /** At most 180 bytes; 180 when received. */
    readonly data: Uint8Array
  }
  OPEN_DRONE_ID_BASIC_ID: AboutAircraft & {
    readonly id_type: number
    readonly ua_type: number
    /** At most 20 bytes; 20 when received. */
    readonly uas_id: Uint8Array
  }
  OPEN_DRONE_ID_SELF_ID: AboutAircraft & {
    readonly description_type: number
    /** At most 23 bytes of UTF-8. */
    readonly description: string
  }
  OPEN_DRONE_ID_SYSTEM: AboutAircraft & {
    readonly operator_location_type: number
    readonly classification_type: number
    readonly operator_latitude: number
    readonly operator_longitude: number
    readonly area_count: number
    readonly area_radius: number
    readonly area_ceiling: number
    readonly area_floor: number
    readonly category_eu: number
    readonly class_eu: number
    readonly operator_altitude_geo: number
    /**
     * Seconds from an epoch of its own, not from 1970.
     */
    readonly timestamp: number
  }
  OPEN_DRONE_ID_OPERATOR_ID: AboutAircraft & {
    readonly operator_id_type: number
    /** At most 20 bytes of UTF-8. */
    readonly operator_id: string
  }
  OPEN_DRONE_ID_ARM_STATUS: { readonly status: number; readonly error: string }
  /**
   * Renews the operator's position and the time without resending the area. It doesn't name an
   * aircraft.
   */
  OPEN_DRONE_ID_SYSTEM_UPDATE: Target & {
    readonly operator_latitude: number
    readonly operator_longitude: number
    readonly operator_altitude_geo: number
    readonly timestamp: number
  }
}
