// MAVLink 2 as the scripted vehicle speaks it. On purpose this shares nothing with the product: a mistake in the
// product's codec must not find its twin here.

export type FieldValue = number | bigint | string | readonly number[] | Uint8Array
/**
 * Keys are the field names of the definitions below. `encodeFrame` refuses a key the message
 * doesn't have and fills in 0 for one left out, while a frame that was read carries all fields of
 * its definition.
 */
export type Fields = Readonly<Record<string, FieldValue>>

// One message a line: name, id, CRC_EXTRA, then its fields in the order of the wire. The letters are those of
// Python's struct: b B h H i I q Q f. A number before one makes a list (of bytes with B, a text with s).
// Fields that the definitions number one by one (channels, servos, parameters of a command) are lists here.
const definitions = `
HEARTBEAT 0 50 I custom_mode B type B autopilot B base_mode B system_status B mavlink_version
SYS_STATUS 1 124 I sensors_present I sensors_enabled I sensors_health H load H voltage_battery h current_battery H drop_rate_comm H errors_comm 4H errors_count b battery_remaining I sensors_present_extended I sensors_enabled_extended I sensors_health_extended
PARAM_REQUEST_READ 20 214 h param_index B target_system B target_component 16s param_id
PARAM_REQUEST_LIST 21 159 B target_system B target_component
PARAM_VALUE 22 220 f param_value H param_count H param_index 16s param_id B param_type
PARAM_SET 23 168 f param_value B target_system B target_component 16s param_id B param_type
GPS_RAW_INT 24 24 Q time_usec i lat i lon i alt H eph H epv H vel H cog B fix_type B satellites_visible i alt_ellipsoid I h_acc I v_acc I vel_acc I hdg_acc H yaw
SCALED_IMU 26 170 I time_boot_ms 3h acc 3h gyro 3h mag h temperature
RAW_IMU 27 144 Q time_usec 3h acc 3h gyro 3h mag B id h temperature
ATTITUDE 30 39 I time_boot_ms f roll f pitch f yaw f rollspeed f pitchspeed f yawspeed
ATTITUDE_QUATERNION 31 246 I time_boot_ms 4f q f rollspeed f pitchspeed f yawspeed
GLOBAL_POSITION_INT 33 104 I time_boot_ms i lat i lon i alt i relative_alt h vx h vy h vz H hdg
RC_CHANNELS_RAW 35 244 I time_boot_ms 8H channels B port B rssi
SERVO_OUTPUT_RAW 36 222 I time_usec 8H servos B port 8H servos_9_to_16
MISSION_ITEM 39 254 4f params f x f y f z H seq H command B target_system B target_component B frame B current B autocontinue B mission_type
MISSION_REQUEST 40 230 H seq B target_system B target_component B mission_type
MISSION_SET_CURRENT 41 28 H seq B target_system B target_component
MISSION_CURRENT 42 28 H seq H total B mission_state B mission_mode I mission_id I fence_id I rally_points_id
MISSION_REQUEST_LIST 43 132 B target_system B target_component B mission_type
MISSION_COUNT 44 221 H count B target_system B target_component B mission_type I opaque_id
MISSION_CLEAR_ALL 45 232 B target_system B target_component B mission_type
MISSION_ITEM_REACHED 46 11 H seq
MISSION_ACK 47 153 B target_system B target_component B type B mission_type I opaque_id
MISSION_REQUEST_INT 51 196 H seq B target_system B target_component B mission_type
RC_CHANNELS 65 118 I time_boot_ms 18H channels B chancount B rssi
MANUAL_CONTROL 69 243 h x h y h z h r H buttons B target H buttons2 B enabled_extensions h s h t 6h aux
RC_CHANNELS_OVERRIDE 70 124 8H channels B target_system B target_component 10H channels_9_to_18
MISSION_ITEM_INT 73 38 4f params i x i y f z H seq H command B target_system B target_component B frame B current B autocontinue B mission_type
VFR_HUD 74 20 f airspeed f groundspeed f alt f climb h heading H throttle
COMMAND_LONG 76 152 7f params H command B target_system B target_component B confirmation
COMMAND_ACK 77 143 H command B result B progress i result_param2 B target_system B target_component
OPTICAL_FLOW 100 175 Q time_usec f flow_comp_m_x f flow_comp_m_y f ground_distance h flow_x h flow_y B sensor_id B quality f flow_rate_x f flow_rate_y
RADIO_STATUS 109 185 H rxerrors H fixed B rssi B remrssi B txbuf B noise B remnoise
FILE_TRANSFER_PROTOCOL 110 84 B target_network B target_system B target_component 251B payload
TIMESYNC 111 34 q tc1 q ts1
SCALED_IMU2 116 76 I time_boot_ms 3h acc 3h gyro 3h mag h temperature
LOG_REQUEST_LIST 117 128 H start H end B target_system B target_component
LOG_ENTRY 118 56 I time_utc I size H id H num_logs H last_log_num
LOG_REQUEST_DATA 119 116 I ofs I count H id B target_system B target_component
LOG_DATA 120 134 I ofs H id B count 90B data
LOG_ERASE 121 237 B target_system B target_component
LOG_REQUEST_END 122 203 B target_system B target_component
GPS2_RAW 124 87 Q time_usec i lat i lon i alt I dgps_age H eph H epv H vel H cog B fix_type B satellites_visible B dgps_numch H yaw i alt_ellipsoid I h_acc I v_acc I vel_acc I hdg_acc
GPS_RTK 127 25 I time_last_baseline_ms I tow 3i baseline_mm I accuracy i iar_num_hypotheses H wn B rtk_receiver_id B rtk_health B rtk_rate B nsats B baseline_coords_type
GPS2_RTK 128 226 I time_last_baseline_ms I tow 3i baseline_mm I accuracy i iar_num_hypotheses H wn B rtk_receiver_id B rtk_health B rtk_rate B nsats B baseline_coords_type
SCALED_IMU3 129 46 I time_boot_ms 3h acc 3h gyro 3h mag h temperature
DISTANCE_SENSOR 132 85 I time_boot_ms H min_distance H max_distance H current_distance B type B id B orientation B covariance f horizontal_fov f vertical_fov 4f quaternion B signal_quality
BATTERY_STATUS 147 154 i current_consumed i energy_consumed h temperature 10H voltages h current_battery B id B battery_function B type b battery_remaining i time_remaining B charge_state 4H voltages_ext B mode I fault_bitmask
AUTOPILOT_VERSION 148 178 Q capabilities Q uid I flight_sw_version I middleware_sw_version I os_sw_version I board_version H vendor_id H product_id 8B flight_custom_version 8B middleware_custom_version 8B os_custom_version 18B uid2
MAG_CAL_PROGRESS 191 92 3f direction B compass_id B cal_mask B cal_status B attempt B completion_pct 10B completion_mask
MAG_CAL_REPORT 192 36 f fitness 3f ofs 3f diag 3f offdiag B compass_id B cal_mask B cal_status B autosaved f orientation_confidence B old_orientation B new_orientation f scale_factor
GPS_INPUT 232 151 Q time_usec I time_week_ms i lat i lon f alt f hdop f vdop f vn f ve f vd f speed_accuracy f horiz_accuracy f vert_accuracy H ignore_flags H time_week B gps_id B fix_type B satellites_visible
GPS_RTCM_DATA 233 35 B flags B len 180B data
HOME_POSITION 242 104 i latitude i longitude i altitude f x f y f z 4f q f approach_x f approach_y f approach_z Q time_usec
STATUSTEXT 253 83 B severity 50s text H id B chunk_seq
SETUP_SIGNING 256 71 Q initial_timestamp B target_system B target_component 32B secret_key
UAVCAN_NODE_STATUS 310 28 Q time_usec I uptime_sec H vendor_specific_status_code B health B mode B sub_mode
UAVCAN_NODE_INFO 311 95 Q time_usec I uptime_sec I sw_vcs_commit 80s name B hw_version_major B hw_version_minor 16B hw_unique_id B sw_version_major B sw_version_minor
CAN_FRAME 386 132 I id B target_system B target_component B bus B len 8B data
CAN_FILTER_MODIFY 388 8 16H ids B target_system B target_component B bus B operation B num_ids
AVAILABLE_MODES 435 134 I custom_mode I properties B number_modes B mode_index B standard_mode 35s mode_name
AVAILABLE_MODES_MONITOR 437 30 B seq
ESC_TELEMETRY_1_TO_4 11030 144 4H voltage 4H current 4H totalcurrent 4H rpm 4H count 4B temperature
ESC_TELEMETRY_5_TO_8 11031 133 4H voltage 4H current 4H totalcurrent 4H rpm 4H count 4B temperature
ESC_TELEMETRY_9_TO_12 11032 85 4H voltage 4H current 4H totalcurrent 4H rpm 4H count 4B temperature
MCU_STATUS 11039 142 h temperature H voltage H voltage_min H voltage_max B id
OPEN_DRONE_ID_BASIC_ID 12900 114 B target_system B target_component 20B id_or_mac B id_type B ua_type 20B uas_id
OPEN_DRONE_ID_SELF_ID 12903 249 B target_system B target_component 20B id_or_mac B description_type 23s description
OPEN_DRONE_ID_SYSTEM 12904 77 i operator_latitude i operator_longitude f area_ceiling f area_floor f operator_altitude_geo I timestamp H area_count H area_radius B target_system B target_component 20B id_or_mac B operator_location_type B classification_type B category_eu B class_eu
OPEN_DRONE_ID_OPERATOR_ID 12905 49 B target_system B target_component 20B id_or_mac B operator_id_type 20s operator_id
OPEN_DRONE_ID_ARM_STATUS 12918 139 B status 50s error
OPEN_DRONE_ID_SYSTEM_UPDATE 12919 7 i operator_latitude i operator_longitude f operator_altitude_geo I timestamp B target_system B target_component
`

/**
 * One field's place in the payload: `at` counts bytes from the payload's start. `count` stays
 * undefined for a single value, which is not the same as 1: a field with a count is read as a list
 * or a text.
 */
type Field = { name: string; letter: Letter; count: number | undefined; at: number }
/**
 * `length` is the size of the whole payload, before zeros at its end are cut off. For HEARTBEAT
 * that is 4 + 5 × 1 = 9 bytes.
 */
type Definition = { name: string; id: number; crcExtra: number; fields: Field[]; length: number }

type NumberKind = {
  readonly width: number
  readonly get: (view: DataView, at: number) => number | bigint
  readonly set: (view: DataView, at: number, value: number | bigint) => void
}

/**
 * The wire is little-endian, hence the `true` wherever a number has more than one byte: DataView
 * would otherwise take the high byte first. `Number(x)` is there because a value may come as a
 * bigint, which these setters refuse with a TypeError. `satisfies` checks the entries but keeps
 * their exact keys, from which `Letter` is made.
 */
const kinds = {
  b: { width: 1, get: (v, at) => v.getInt8(at), set: (v, at, x) => v.setInt8(at, Number(x)) },
  B: { width: 1, get: (v, at) => v.getUint8(at), set: (v, at, x) => v.setUint8(at, Number(x)) },
  s: { width: 1, get: (v, at) => v.getUint8(at), set: (v, at, x) => v.setUint8(at, Number(x)) },
  h: { width: 2, get: (v, at) => v.getInt16(at, true), set: (v, at, x) => v.setInt16(at, Number(x), true) },
  H: { width: 2, get: (v, at) => v.getUint16(at, true), set: (v, at, x) => v.setUint16(at, Number(x), true) },
  i: { width: 4, get: (v, at) => v.getInt32(at, true), set: (v, at, x) => v.setInt32(at, Number(x), true) },
  I: { width: 4, get: (v, at) => v.getUint32(at, true), set: (v, at, x) => v.setUint32(at, Number(x), true) },
  f: {
    width: 4,
    // Single precision: 0.1 comes back as 0.10000000149011612, so a comparison with what was sent
    // needs some tolerance.
    get: (v, at) => v.getFloat32(at, true),
    set: (v, at, x) => v.setFloat32(at, Number(x), true),
  },
  q: {
    width: 8,
    // 64-bit values are read as bigint, since a number is exact only up to 2^53. On the way out a
    // whole number will do as well, but `BigInt` throws a RangeError for a fraction.
    get: (v, at) => v.getBigInt64(at, true),
    set: (v, at, x) => v.setBigInt64(at, BigInt(x), true),
  },
  Q: {
    width: 8,
    get: (v, at) => v.getBigUint64(at, true),
    set: (v, at, x) => v.setBigUint64(at, BigInt(x), true),
  },
} satisfies Record<string, NumberKind>
type Letter = keyof typeof kinds

const byName = new Map<string, Definition>()
const byId = new Map<number, Definition>()
// Fills both maps once, when the module loads. `trim` takes off the line breaks at both ends of
// the text, which would otherwise be parsed as messages without a name. The loop has to stay below
// `kinds`, because `parseDefinition` needs the widths.
for (const line of definitions.trim().split("\n")) {
  const definition = parseDefinition(line)
  byName.set(definition.name, definition)
  byId.set(definition.id, definition)
}

function parseDefinition(line: string): Definition {
  // After the first three words come pairs of type and name, split at single spaces. A second
  // space in a row would shift the pairs behind it.
  const [name = "", id, crcExtra, ...rest] = line.split(" ")
  const fields: Field[] = []
  let length = 0
  for (let index = 0; index < rest.length; index += 2) {
    // "16s" gives the digits "16" and the letter "s"; "H" gives no digits, so its count is
    // undefined. A type that doesn't match leaves the letter undefined, and the lookup of its
    // width then throws while the module loads.
    const [, digits, letter] = /^(\d*)(\w)$/.exec(rest[index] ?? "") ?? []
    const count = digits ? Number(digits) : undefined
    // The sum of the widths so far is the field's offset; nothing is padded. PARAM_SET has its
    // fields at 0, 4, 5, 6 and 22, and a length of 23. A field in the wrong place in a definition
    // therefore moves its neighbours too.
    const field = { name: rest[index + 1] ?? "", letter: letter as Letter, count, at: length }
    fields.push(field)
    length += kinds[field.letter].width * (count ?? 1)
  }
  return { name, id: Number(id), crcExtra: Number(crcExtra), fields, length }
}

/**
 * Throws for a name without a definition, whereas `messageName` answers undefined for an unknown
 * id.
 */
export function messageId(name: string): number {
  return definitionNamed(name).id
}

export function messageName(id: number): string | undefined {
  return byId.get(id)?.name
}

function definitionNamed(name: string): Definition {
  const definition = byName.get(name)
  if (!definition) throw new Error(`The scripted vehicle knows no message ${name}`)
  return definition
}

/**
 * Each of these takes one byte in the header, and only the low 8 bits are kept: a sequence of 256
 * goes out as 0.
 */
export type Sender = { readonly system: number; readonly component: number; readonly sequence: number }

/** A frame as a vehicle sends it: without the zeros at the end of its payload. Missing fields are 0. */
export function encodeFrame(
  name: string,
  fields: Fields,
  { system, component, sequence }: Sender,
  signatureOf?: (frame: Uint8Array) => Uint8Array,
): Uint8Array {
  const { id, crcExtra, fields: layout, length } = definitionNamed(name)
  const payload = new Uint8Array(length)
  // A misspelt name would otherwise pass unnoticed and its field go out as 0.
  for (const key of Object.keys(fields))
    if (!layout.some(field => field.name === key)) throw new Error(`${name} has no field ${key}`)
  // The views share one buffer, so each field lands in the same payload. The 0 for a missing list
  // or text sets just its first element; the others are 0 already, as in any new array.
  for (const field of layout) writeField(new DataView(payload.buffer), field, fields[field.name] ?? 0)
  // At least one byte stays, even if all are 0: `findLastIndex` then gives -1, and -1 + 1 is
  // raised to 1. A HEARTBEAT whose last byte other than 0 is system_status, at offset 7, keeps 8
  // of its 9 bytes.
  const kept = Math.max(1, payload.findLastIndex(byte => byte !== 0) + 1)
  // The flag for a signature must be set here, before the checksum that covers it. `Uint8Array.of`
  // keeps the low 8 bits of each number, so the shifted id needs no mask: 11030 becomes 22, 43, 0.
  const header = [kept, signatureOf ? 1 : 0, 0, sequence, system, component, id, id >> 8, id >> 16]
  const body = Uint8Array.of(...header, ...payload.subarray(0, kept))
  // The checksum covers header and shortened payload, but not the 0xfd in front, and goes out low
  // byte first.
  const crc = crcOf(body, crcExtra)
  const frame = Uint8Array.of(0xfd, ...body, crc, crc >> 8)
  // The signature is made over the finished frame, checksum included, and follows it.
  // `FrameReader` counts on 13 bytes for it.
  return signatureOf ? Uint8Array.of(...frame, ...signatureOf(frame)) : frame
}

export type HeardFrame = {
  readonly name: string
  readonly fields: Fields
  readonly sender: Sender
  /** The whole frame, with its signature if it has one. */
  readonly bytes: Uint8Array
  /**
   * Taken from the flags byte. The signature itself is then the last 13 of `bytes`.
   */
  readonly signed: boolean
}

/** Cuts what a ground station sends into frames. */
export class FrameReader {
  /** Bytes that belonged to no frame: a ground station that speaks properly leaves this at 0. */
  garbageBytes = 0
  /**
   * What has come in but is not yet cut into frames. It lives on between calls, as a frame may
   * arrive in pieces.
   */
  #rest = new Uint8Array()

  /**
   * Returns the frames that these bytes complete, in order: none, one or several. The start of a
   * further frame waits for the next call.
   */
  push(bytes: Uint8Array): HeardFrame[] {
    const joined = new Uint8Array(this.#rest.length + bytes.length)
    joined.set(this.#rest)
    joined.set(bytes, this.#rest.length)
    this.#rest = joined
    const frames: HeardFrame[] = []
    for (let length = this.#nextLength(); length > 0; length = this.#nextLength()) {
      // `slice` copies, so the frame handed out has a buffer of its own. A single stray byte goes
      // through here too: its missing bytes count as 0, which means id 0, HEARTBEAT, and a
      // checksum of 0, but the right one would be 0x1d16. So it is refused.
      const frame = readFrame(this.#rest.slice(0, length))
      if (frame) frames.push(frame)
      else this.garbageBytes++
      // After a refusal only one byte is dropped, not the supposed frame: a 0xfd may be a stray
      // one, with a real frame beginning inside the length it seemed to announce.
      this.#rest = this.#rest.subarray(frame ? length : 1)
    }
    return frames
  }

  /** 1 for a byte that starts no frame, 0 while the frame is incomplete. */
  #nextLength(): number {
    const [start, payloadLength, flags] = this.#rest
    // With nothing left, `start` is undefined and the next line answers 0, which ends the loop in
    // `push`.
    if (start !== undefined && start !== 0xfd) return 1
    if (payloadLength === undefined || flags === undefined) return 0
    // 12 is the 0xfd, 9 bytes of header and 2 of checksum. A HEARTBEAT with 9 bytes of payload
    // takes 21, or 34 with its signature.
    const length = 12 + payloadLength + (flags & 1 ? 13 : 0)
    return length <= this.#rest.length ? length : 0
  }
}

/**
 * Gives undefined for an unknown id as well as for a wrong checksum. As CRC_EXTRA goes into the
 * checksum, a sender with another CRC_EXTRA for the message fails here too.
 */
function readFrame(bytes: Uint8Array): HeardFrame | undefined {
  const [, payloadLength = 0, flags, , sequence = 0, system = 0, component = 0] = bytes
  const [idLow = 0, idMiddle = 0, idHigh = 0] = bytes.subarray(7)
  const definition = byId.get(idLow | (idMiddle << 8) | (idHigh << 16))
  const end = 10 + payloadLength
  const crc = (bytes[end] ?? 0) | ((bytes[end + 1] ?? 0) << 8)
  if (!definition || crcOf(bytes.subarray(1, end), definition.crcExtra) !== crc) return undefined
  // Brings back the zeros that the sender cut off: the payload is laid over an array of full
  // length. One longer than the definition is cut, because `set` throws if the bytes don't fit.
  const payload = new Uint8Array(definition.length)
  payload.set(bytes.subarray(10, Math.min(end, 10 + definition.length)))
  const view = new DataView(payload.buffer)
  const fields = Object.fromEntries(definition.fields.map(field => [field.name, readField(view, field)]))
  const sender = { system, component, sequence }
  return { name: definition.name, fields, sender, bytes, signed: flags === 1 }
}

function readField(payload: DataView, { letter, count, at }: Field): FieldValue {
  const { get, width } = kinds[letter]
  if (count === undefined) return get(payload, at)
  // Elements of a list become plain numbers. That loses nothing, as no definition has a list of
  // 64-bit values.
  const values = Array.from({ length: count }, (_, index) => Number(get(payload, at + index * width)))
  // A text ends at its first zero byte, if it has one: a param_id of 16 characters fills its field
  // without any.
  if (letter === "s") return new TextDecoder().decode(Uint8Array.from(values)).split("\0")[0] ?? ""
  return letter === "B" ? Uint8Array.from(values) : values
}

function writeField(payload: DataView, { name, letter, count, at }: Field, value: FieldValue): void {
  const { set, width } = kinds[letter]
  // A lone number for a list writes the first element, which is what lets `encodeFrame` use 0 for
  // any missing field.
  if (typeof value === "number" || typeof value === "bigint") {
    set(payload, at, value)
    return
  }
  const values = typeof value === "string" ? new TextEncoder().encode(value) : value
  // Texts are measured in UTF-8 bytes, not characters. A single value has no count, thus no room
  // for a list. What is shorter than its field leaves zeros behind it.
  if (values.length > (count ?? 0)) throw new Error(`${name} has room for ${count}, not for ${values.length}`)
  values.forEach((element: number, index: number) => {
    set(payload, at + index * width, element)
  })
}

/**
 * The CRC-16 of MAVLink, starting from 0xffff. The loop runs one step past the end, where
 * `body[at]` is undefined and CRC_EXTRA takes its place as the last byte. The masks keep `step` to
 * 8 bits and `crc` to 16, since shifts in JavaScript work on 32.
 */
function crcOf(body: Uint8Array, crcExtra: number): number {
  let crc = 0xffff
  for (let at = 0; at <= body.length; at++) {
    let step = (body[at] ?? crcExtra) ^ (crc & 0xff)
    step = (step ^ (step << 4)) & 0xff
    crc = ((crc >> 8) ^ (step << 8) ^ (step << 3) ^ (step >> 4)) & 0xffff
  }
  return crc
}
