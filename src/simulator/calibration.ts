// The vehicle's side of two calibrations. For the accelerometers it asks for six postures and waits for each to
// be confirmed, repeating its request as long as it waits. Its compass is always done at once.

import { clamp } from "../basics/numbers"
import type { MavlinkMessage } from "../contracts/messages"
import { MAV_CMD } from "../protocol/enumerations"
import { notice, type Reply } from "./Reply"

const POSTURE_TEXTS = [
  "Place vehicle level and keep it still.",
  "Place vehicle on its LEFT side.",
  "Place vehicle on its RIGHT side.",
  "Place vehicle nose down.",
  "Place vehicle nose up.",
  "Place vehicle on its back.",
]

export class AccelerometerPostures {
  /** 1 to 6: what the vehicle waits for. 0 while it doesn't calibrate. */
  #posture = 0
  #nextSequence = 300

  start(): Reply[] {
    this.#posture = 1
    return [
      [102, notice("Accelerometer calibration started.")],
      [103, notice(POSTURE_TEXTS[0] ?? "")],
      [104, requestFor(this.#posture)],
    ]
  }

  /** The vehicle lies as it was asked to. */
  confirm(): Reply[] {
    if (this.#posture === 0) return []
    const text = POSTURE_TEXTS[this.#posture]
    this.#posture = text === undefined ? 0 : this.#posture + 1
    const said = text === undefined ? [notice("Accelerometer calibration complete.")] : [notice(text)]
    return [...said, ...this.pendingRequest()].map(message => [this.#nextSequence++, message])
  }

  pendingRequest(): MavlinkMessage[] {
    return this.#posture === 0 ? [] : [requestFor(this.#posture)]
  }
}

const requestFor = (posture: number): MavlinkMessage => ({
  type: "COMMAND_LONG",
  command: MAV_CMD.ACCELCAL_VEHICLE_POS,
  targetSystem: 0,
  targetComponent: 0,
  confirmation: 0,
  params: [posture],
})

const COMPASS = { compassId: 0, calMask: 1 }
const RUNNING_STEP_ONE = 2
const SUCCESS = 4

export function compassCalibration(): Reply[] {
  const progress = [10, 40, 70, 100].map((completionPct, index): Reply => {
    const sections = Math.round((completionPct / 100) * 80)
    const completionMask = Uint8Array.from({ length: 10 }, (_, byte) => {
      const filled = clamp(sections - 8 * byte, 0, 8)
      return (1 << filled) - 1
    })
    const direction = { directionX: 1 - (index % 2), directionY: index % 2, directionZ: 0 }
    return [
      360 + index,
      {
        type: "MAG_CAL_PROGRESS",
        ...COMPASS,
        calStatus: RUNNING_STEP_ONE,
        attempt: 1,
        completionPct,
        completionMask,
        ...direction,
      },
    ]
  })
  const report: MavlinkMessage = {
    type: "MAG_CAL_REPORT",
    ...COMPASS,
    calStatus: SUCCESS,
    autosaved: 1,
    fitness: 2.5,
    ofsX: 12,
    ofsY: -8,
    ofsZ: 4,
    diagX: 1,
    diagY: 1,
    diagZ: 1,
    offdiagX: 0,
    offdiagY: 0,
    offdiagZ: 0,
    orientationConfidence: 1,
    oldOrientation: 0,
    newOrientation: 0,
    scaleFactor: 1,
  }
  return [...progress, [364, report]]
}
