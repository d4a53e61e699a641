// What a running autopilot is asked about its firmware: to restart into a bootloader, and to show or renew that one.
import { errorText } from "../basics/errorText"
import type {
  BootloaderImages,
  CommandParams,
  FirmwareDomain,
  FirmwareDomainHost,
} from "../contracts/services"
import { MavftpRequestError } from "../parameters/mavftp/errors"
import { MAV_CMD, MAV_RESULT } from "../protocol/enumerations"

const INTO_BOOTLOADER: CommandParams = [3, 0, 0, 0, 0, 0, 0]
const INTO_DFU: CommandParams = [42, 24, 71, 99, 0, 0, 0]
/** The number that MAVLink demands, so that the command is never obeyed by accident. */
const REALLY_FLASH: CommandParams = [0, 0, 0, 0, 290876, 0, 0]
const FLASH_BOOTLOADER_MS = 20_000

const EMBEDDED_PATH = "@ROMFS/bootloader.bin"
/** The whole flash. It begins with the bootloader. */
const INSTALLED_PATH = "@SYS/flash.bin"
const LARGEST_BOOTLOADER_BYTES = 256 * 1024
const FILE_REQUEST_MS = 15_000

const DFU_REFUSALS: Readonly<Record<number, string>> = {
  [MAV_RESULT.UNSUPPORTED]:
    "This firmware was not built with DFU support (ENABLE_DFU_BOOT), so it cannot enter DFU on command. Use the board’s BOOT/DFU button or pads while plugging in USB.",
  [MAV_RESULT.FAILED]:
    'The autopilot refused to enter DFU. Secure (signed) firmware blocks it — check the messages for "Refusing DFU for secure firmware".',
}

export function createFirmwareDomain(host: FirmwareDomainHost): FirmwareDomain {
  const { commands } = host
  return {
    readBootloaderImages: () => readBootloaderImages(host),
    async rebootToBootloader() {
      commands.assertNotArmed("Disarm the vehicle before rebooting to the bootloader.")
      host.discardRetainedParameters()
      await commands.sendCommand(MAV_CMD.PREFLIGHT_REBOOT_SHUTDOWN, INTO_BOOTLOADER, { waitForAck: true })
    },
    rebootToDfu: () => rebootToDfu(host),
    async flashBootloader() {
      const waiting = { waitForAck: true, ackTimeoutMs: FLASH_BOOTLOADER_MS, requireFinalAck: true }
      await commands.sendCommand(MAV_CMD.FLASH_BOOTLOADER, REALLY_FLASH, waiting)
    },
  }
}

async function rebootToDfu({ commands, discardRetainedParameters, isConnected }: FirmwareDomainHost) {
  commands.assertNotArmed("Disarm the vehicle before requesting DFU mode.")
  discardRetainedParameters()
  const wasConnected = isConnected()
  const result = await commands
    .sendCommand(MAV_CMD.PREFLIGHT_REBOOT_SHUTDOWN, INTO_DFU, { waitForAck: true, rejectAckOnFailure: false })
    .then(
      ack => ack?.result,
      (failure: unknown) => {
        // A firmware that obeys restarts without an answer, and its USB port vanishes.
        if (wasConnected && !isConnected()) return MAV_RESULT.ACCEPTED
        throw failure
      },
    )
  if (result === MAV_RESULT.ACCEPTED) return
  if (result === undefined)
    throw new Error("The autopilot did not accept the DFU request (no acknowledgement).")
  throw new Error(DFU_REFUSALS[result] ?? `The autopilot did not accept the DFU request (result ${result}).`)
}

async function readBootloaderImages({ remoteFiles }: FirmwareDomainHost): Promise<BootloaderImages> {
  const read = (path: string, byteCount: number) =>
    remoteFiles
      .readRemoteFilePrefix(path, byteCount, { timeoutMs: FILE_REQUEST_MS })
      .catch((failure: unknown) => describeReadFailure(path, failure))

  const embedded = await read(EMBEDDED_PATH, LARGEST_BOOTLOADER_BYTES + 1)
  if (typeof embedded === "string") return { embeddedError: embedded }
  if (embedded.length === 0) return { embeddedError: "The firmware served an empty bootloader image." }
  if (embedded.length > LARGEST_BOOTLOADER_BYTES) {
    return { embeddedError: "The embedded bootloader image is implausibly large." }
  }
  const installed = await read(INSTALLED_PATH, embedded.length)
  if (typeof installed === "string") return { embedded, installedError: installed }
  if (installed.length === embedded.length) return { embedded, installed }
  return {
    embedded,
    installedError: `Only ${installed.length} of ${embedded.length} bytes of the installed bootloader could be read.`,
  }
}

function describeReadFailure(path: string, failure: unknown): string {
  const reason = errorText(failure, String(failure))
  const notServed = `This firmware does not serve ${path} over MAVFTP`
  if (failure instanceof MavftpRequestError) return `${notServed} (${reason}).`
  return /file not found|no such file|enoent/i.test(reason) ? `${notServed}.` : reason
}
