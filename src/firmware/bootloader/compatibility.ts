// Whether an image may go onto a board. Both rules are asked before anything is erased.
import boardIdNames from "../../../data/boards/board-ids.json"

/**
 * Checking ok tells the two apart: only a refusal has a reason, and only an acceptance may have a
 * note.
 */
export type Verdict =
  { readonly ok: true; readonly note?: string } | { readonly ok: false; readonly reason: string }

export const BOARD_ID_NAMES: Readonly<Record<number, string>> = Object.freeze(boardIdNames)

const PX4_FMU_V2 = 9
const AUAV_X21 = 33
const PX4_FMU_V3 = 255
/** Early chips of the FMUv2 can't use their second megabyte. Only a bootloader this new tells them from the good ones. */
const CORRECTED_REVISION = 5
const SMALL_FLASH_BYTES = 1032192

/**
 * An id without a name stays a bare number, while a known one reads like "1013 (MATEKH743)".
 */
export function formatBoardId(id: number): string {
  const name = BOARD_ID_NAMES[id]
  return name ? `${id} (${name})` : String(id)
}

/**
 * Equal ids pass at once, and other pairs need an exception below. The defaults of 0 stand for
 * unknown: without a revision and a size, the exception that depends on them can't apply.
 */
export function checkBoardCompatibility(
  firmwareBoardId: number,
  connectedBoardId: number,
  bootloaderRevision = 0,
  flashSize = 0,
): Verdict {
  const is = (firmware: number, board: number) => firmwareBoardId === firmware && connectedBoardId === board
  if (firmwareBoardId === connectedBoardId) return { ok: true }
  // Holds in both directions, whatever the revision and the size.
  if (is(AUAV_X21, PX4_FMU_V2) || is(PX4_FMU_V2, AUAV_X21)) {
    return {
      ok: true,
      note: "Allowing AUAV-X2.1 (33) ↔ PX4FMUv2 (9) compatibility (uploader.py compat table). If this is not the board you meant to flash, stop now.",
    }
  }
  // One direction only: firmware 255 on board 9, not 9 on 255. All three conditions must hold, and
  // a flash of exactly 1032192 bytes is still refused.
  if (
    is(PX4_FMU_V3, PX4_FMU_V2) &&
    bootloaderRevision >= CORRECTED_REVISION &&
    flashSize > SMALL_FLASH_BYTES
  ) {
    return {
      ok: true,
      note: `Allowing PX4FMUv3 firmware (255) on a PX4FMUv2 board (9) with corrected bootloader (rev ${bootloaderRevision} >= 5) and ${flashSize}-byte flash (> ${SMALL_FLASH_BYTES}). QGroundControl compat case.`,
    }
  }
  return {
    ok: false,
    reason: `Refusing to flash: this firmware is built for board id ${formatBoardId(firmwareBoardId)}, but the connected board reports id ${formatBoardId(connectedBoardId)}. Download the .apj for your exact board.`,
  }
}

export function checkImageFitsFlash(imageLength: number, flashSize: number): Verdict {
  // An image may fill the flash to the last byte: 304 bytes fit into 304, but not into 300.
  if (imageLength <= flashSize) return { ok: true }
  return {
    ok: false,
    reason: `Refusing to flash: the firmware image is ${imageLength} bytes but the connected board reports only ${flashSize} bytes of flash. This is the wrong build for this board — download the .apj for your exact board.`,
  }
}
