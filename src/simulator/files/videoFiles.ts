// Two small binary files that a vehicle with a video transmitter and an on-screen display keeps: the bands
// of the transmitter, and shorter words for long messages. Both end with a checksum of what stands before it.
import { encodeFixedAscii, littleEndian16, withCrc } from "../../parameters/blobFiles"

const BANDS: readonly (readonly [name: string, letter: string, frequenciesMhz: readonly number[]])[] = [
  ["Boscam A", "A", [5865, 5845, 5825, 5805, 5785, 5765, 5745, 5725]],
  ["Raceband", "R", [5658, 5695, 5732, 5769, 5806, 5843, 5880, 5917]],
  ["Fatshark", "F", [5740, 5760, 5780, 5800, 5820, 5840, 5860, 5880]],
]

const SHORTHANDS: readonly (readonly [from: string, to: string])[] = [
  ["PreArm:", "PA:"],
  ["Arming motors", "ARMED"],
  ["GPS: u-blox", "GPS OK"],
]

const VERSION_2 = 2
const FACTORY_BAND = 1

export function buildDemoVtxTableFile(): Uint8Array {
  const bands = BANDS.flatMap(([name, letter, frequencies]) => [
    ...encodeFixedAscii(name, 8),
    ...encodeFixedAscii(letter, 1),
    FACTORY_BAND,
    ...frequencies.flatMap(littleEndian16),
  ])
  return withCrc([...encodeFixedAscii("TV", 2), VERSION_2, BANDS.length, 8, ...bands])
}

export function buildDemoOsdShorthandFile(): Uint8Array {
  const entries = SHORTHANDS.flatMap(([from, to]) => [
    ...encodeFixedAscii(from, 16),
    ...encodeFixedAscii(to, 10),
  ])
  return withCrc([...encodeFixedAscii("OS", 2), 1, SHORTHANDS.length, ...entries])
}
