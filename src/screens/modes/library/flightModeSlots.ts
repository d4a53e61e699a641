// The six positions of the mode switch, by the pulse width of its channel.
import { deepFreeze } from "../../../basics/snapshotStore"
import { isValidReceiverPwm } from "../../../editing/receiverInput"

/** Each belongs to the position below it. */
export const SLOT_LIMITS_US = deepFreeze([1230, 1360, 1490, 1620, 1749])

export const FLIGHT_MODE_SLOTS = deepFreeze(
  ["0 – 1230 µs", "1231 – 1360 µs", "1361 – 1490 µs", "1491 – 1620 µs", "1621 – 1749 µs", "1750+ µs"].map(
    (pwmLabel, index) => ({ position: index + 1, paramId: `FLTMODE${index + 1}`, pwmLabel }),
  ),
)

export const flightModeSlotForPwm = (pwm: number | undefined): number | undefined =>
  isValidReceiverPwm(pwm) ? 1 + SLOT_LIMITS_US.filter(limit => pwm > limit).length : undefined
