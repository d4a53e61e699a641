import { expect, test } from "vitest"
import type { MavlinkMessage } from "../../contracts/messages"
import type { VehicleKind } from "../../contracts/vehicle"
import { encodeFtpPayload } from "../../parameters/mavftp/payload"
import { MAV_FTP_OPCODE } from "../../protocol/enumerations"
import { isHeldInDoubt } from "./heldInDoubt"

const command = (command: number, ...first: number[]): MavlinkMessage => ({
  type: "COMMAND_LONG",
  ...{ command, targetSystem: 1, targetComponent: 1, confirmation: 0 },
  params: Array.from({ length: 7 }, (_, index) => first[index] ?? 0),
})
const override = (channels: object): MavlinkMessage => ({
  type: "RC_CHANNELS_OVERRIDE",
  ...{ target_system: 1, target_component: 1, chan1_raw: 0, chan2_raw: 0, chan3_raw: 0, chan4_raw: 0 },
  ...{ chan5_raw: 0, chan6_raw: 0, chan7_raw: 0, chan8_raw: 0, ...channels },
})
const file = (operation: keyof typeof MAV_FTP_OPCODE): MavlinkMessage => ({
  type: "FILE_TRANSFER_PROTOCOL",
  ...{ targetNetwork: 0, targetSystem: 1, targetComponent: 1 },
  payload: encodeFtpPayload({
    ...{ seqNumber: 1, session: 0, size: 0, reqOpcode: 0, burstComplete: false, offset: 0 },
    ...{ opcode: MAV_FTP_OPCODE[operation], data: new Uint8Array() },
  }),
})

test.each<[string, boolean, MavlinkMessage, VehicleKind?]>([
  ["arming", true, command(400, 1)],
  ["disarming", false, command(400)],
  ["a copter's landing", false, command(176, 1, 9), "ArduCopter"],
  ["a copter's AUTO", true, command(176, 1, 3), "ArduCopter"],
  ["the same number on a plane", true, command(176, 1, 9), "ArduPlane"],
  ["a plane's return", false, command(176, 1, 11), "ArduPlane"],
  ["a pause", false, command(193)],
  ["going on", true, command(193, 1)],
  ["the block on arming", true, command(241, 0, 0, 0, 1)],
  ["its end", false, command(241)],
  ["sticks", true, override({ chan3_raw: 1500 })],
  ["letting go of them", false, override({ chan9_raw: 65534 })],
  ["reading a file", false, file("OPEN_FILE_RO")],
  ["writing one", true, file("WRITE_FILE")],
])(
  "while it is unknown who listens: %s is held back: %s",
  (_name, expected, message, kind = "ArduCopter") => {
    expect(isHeldInDoubt(message, kind)).toBe(expected)
  },
)
