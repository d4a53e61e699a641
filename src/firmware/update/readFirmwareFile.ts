// From the bytes of a file to firmware that is ready to be written.
import type { BoardTarget } from "../builds/filterFirmwareBuilds"
import { inflateApjExtfImage, inflateApjImage, parseApj } from "../images/apj"
import { parseIntelHex } from "../images/intelHex"
import { MAX_FIRMWARE_FILE_BYTES } from "../images/limits"
import type { FirmwareUpdateHost, LoadedFirmware } from "./firmwareState"

/** Where an STM32 starts, and so where its bootloader must be. */
const FLASH_START = 0x08000000

/**
 * Looks only at the end of the name, in capitals or small letters: `A.HEX` passes, `a.hex.txt`
 * doesn't.
 */
export const isHexFile = (name: string): boolean => /\.hex$/i.test(name)

export async function readFirmwareFile(
  host: Pick<FirmwareUpdateHost, "decode" | "base64" | "inflate">,
  name: string,
  bytes: Uint8Array,
  target: BoardTarget | undefined,
): Promise<LoadedFirmware> {
  if (bytes.length === 0 || bytes.length > MAX_FIRMWARE_FILE_BYTES)
    throw new Error("固件文件必须非空且不超过 64 MiB。")
  // A HEX file returns from this branch, so `target` is never compared with it; only an APJ is
  // held against the chosen board.
  if (isHexFile(name)) {
    const hex = parseIntelHex(host.decode(bytes))
    // Some segment must start exactly at the flash start. A file whose only segment begins at
    // 0x08020000 is refused, as it would lack the bootloader.
    if (!hex.segments.some(({ address }) => address === FLASH_START)) {
      throw new Error("完整刷写请选择包含 Bootloader、起始地址为 0x08000000 的 HEX 文件。")
    }
    return { kind: "hex", name, hex }
  }
  if (!/\.apj$/i.test(name)) throw new Error("请选择 .apj 升级固件或含 Bootloader 的 .hex 固件。")

  const apj = parseApj(host.decode(bytes), host.base64)
  const { boardId, signedFirmware: signed } = apj
  if (!Number.isInteger(boardId) || boardId <= 0) throw new Error("固件板卡 ID 无效。")
  // Without a chosen target, any valid board ID passes.
  if (target && target.boardId !== boardId) throw new Error("固件板卡 ID 与所选型号不一致。")
  const image = await inflateApjImage(apj, host.inflate)
  const extf = await inflateApjExtfImage(apj, host.inflate)
  // Only the main image must hold something; `extf` is optional and its key is left out when there
  // is none.
  if (image.length === 0) throw new Error("固件镜像为空。")
  return { kind: "apj", name, boardId, image, signed, ...(extf && { extf }) }
}
