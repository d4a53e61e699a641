// Values that the reference lists, and that this vehicle's firmware doesn't know yet.
import type { FirmwareVersionParts } from "../contracts/vehicle"
import { isFirmwareAtLeast } from "../metadata/releases"

/** "Brake or land" came with 4.4. An older copter announces such a failsafe, and goes on hovering. */
const BRAKE_OR_LAND = 7
const FAILSAFE_ACTION = /^(?:FS_(?:GCS|THR)_ENABLE|BATT\w?_FS_(?:LOW|CRT)_ACT)$/

/** Empty when the firmware knows the value. */
export function whyTooOld(id: string, value: number, firmware: FirmwareVersionParts | undefined): string {
  const isTooOld =
    value === BRAKE_OR_LAND && FAILSAFE_ACTION.test(id) && isFirmwareAtLeast(firmware, 4, 4) === false
  return isTooOld ? "固件 4.4 起才支持此动作，请选择其他动作。" : ""
}
