// One whole attempt over the serial bootloader: ask who is there, write, and free the port whatever happens.
import type { BootloaderIdentity, FlashImage, FlashProgress } from "../../contracts/desktop"
import { BootloaderClient, type BootloaderHost } from "./BootloaderClient"
import type { BootloaderIo } from "./BootloaderIo"
import { checkBoardCompatibility } from "./compatibility"

export async function flashViaBootloader(
  io: BootloaderIo,
  { boardId: firmwareBoardId, image, extf }: FlashImage,
  progress: FlashProgress,
  host: BootloaderHost,
): Promise<BootloaderIdentity> {
  try {
    const client = new BootloaderClient(io, host)
    const identity = await client.identify()
    const { boardId: connectedBoardId, bootloaderRevision, flashSize } = identity
    // The check stands between identifying and flashing, so a mismatch throws before
    // `client.flash` is called, and the reason given by the check ends up in the message.
    const verdict = checkBoardCompatibility(firmwareBoardId, connectedBoardId, bootloaderRevision, flashSize)
    if (!verdict.ok) throw new Error(`固件与 Bootloader 板卡 ID 不匹配。${verdict.reason}`)
    await client.flash(image, flashSize, progress, extf, bootloaderRevision, {
      firmwareBoardId,
      connectedBoardId,
    })
    return identity
  } finally {
    // Runs after success, after a refused board and after a failure in the client. The caller
    // hands the port over for good and must open a new one for another attempt.
    await io.close()
  }
}
