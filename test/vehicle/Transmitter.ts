// A pilot's transmitter for the scripted vehicle, and what a real copter does when its sticks move:
//   const transmitter = new Transmitter(vehicle)
//   transmitter.move({ 4: 2000 })      // with the throttle down, it arms after two seconds
//   transmitter.switchOff()            // it goes on sending the last values, and calls its receiver unhealthy
// Told of a radio calibration, it refuses to arm until it is told of its end, or restarts.
import { withBit } from "../../src/basics/bits"
import type { ScriptedVehicle } from "./ScriptedVehicle"
import { atRest } from "./telemetry"

const PREFLIGHT_CALIBRATION = 241
const UNSUPPORTED = 3
const FAILED = 4
const RECEIVER_BIT = 16
const GESTURE_MS = 2000
const LOOK_MS = 100

export class Transmitter {
  readonly #vehicle: ScriptedVehicle
  readonly #sticks: number[]
  #isOn = true
  #gestureMs = 0
  /** The vehicle believes that its radio is being calibrated. */
  refusesToArm = false

  constructor(vehicle: ScriptedVehicle, channelCount = 8) {
    this.#vehicle = vehicle
    this.#sticks = Array.from({ length: channelCount }, (_, index) => (index === 2 ? 1000 : 1500))
    vehicle.onCommand(PREFLIGHT_CALIBRATION, ([, , , radio = 0]) => {
      if (vehicle.armed) return FAILED
      this.refusesToArm = radio > 0
      return UNSUPPORTED
    })
    vehicle.onReboot(() => {
      this.refusesToArm = false
    })
    vehicle.every(() => this.#watchGesture(), LOOK_MS)
    this.switchOn()
  }

  /** Pulse widths by channel, from 1. */
  move(channels: Readonly<Record<number, number>>): void {
    for (const [channel, pwm] of Object.entries(channels)) this.#sticks[Number(channel) - 1] = pwm
    if (!this.#isOn) return
    const all = Array.from({ length: 18 }, (_, index) => this.#sticks[index] ?? 0)
    this.#vehicle.telemetry.RC_CHANNELS = { channels: all, chancount: this.#sticks.length, rssi: 255 }
  }

  switchOn(): void {
    this.#setHealth(true)
    this.move({})
  }

  switchOff(): void {
    this.#setHealth(false)
  }

  #setHealth(isOn: boolean): void {
    this.#isOn = isOn
    const status = this.#vehicle.telemetry.SYS_STATUS ?? atRest.SYS_STATUS
    const word = (name: string, on: boolean) => ({
      [name]: withBit(Number(status?.[name]), RECEIVER_BIT, on),
    })
    this.#vehicle.telemetry.SYS_STATUS = {
      ...status,
      ...word("sensors_present", true),
      ...word("sensors_enabled", true),
      ...word("sensors_health", isOn),
    }
  }

  #watchGesture(): void {
    const [, , throttle = 0, yaw = 0] = this.#sticks
    this.#gestureMs = this.#isOn && throttle < 1050 && yaw > 1950 ? this.#gestureMs + LOOK_MS : 0
    if (this.#gestureMs !== GESTURE_MS) return
    if (this.refusesToArm) this.#vehicle.text("Arm: RC calibrating", 2)
    else this.#vehicle.armed = true
  }
}
