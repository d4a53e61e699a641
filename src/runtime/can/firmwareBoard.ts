// An image for another board erases a node: its bootloader finds that out only when all of it has arrived. ArduPilot's
// images name their board in a descriptor, and its nodes report the same number as their hardware version. Images
// of other makers may name none, and are not judged.
import type { CanNode } from "../../contracts/services"

/** How a descriptor begins, and where the board's number stands in it. One that is signed is longer. */
const DESCRIPTORS = [
  { start: [0x40, 0xa2, 0xe4, 0xf1, 0x64, 0x68, 0x91, 0x06], boardAt: 26 },
  { start: [0x41, 0xa3, 0xe5, 0xf2, 0x65, 0x69, 0x92, 0x07], boardAt: 102 },
]

/** Empty for an image that may be sent to the node. */
export function otherBoardRefusal({ nodeId, hwVersion }: CanNode, image: Uint8Array): string {
  const imageBoard = boardOf(image)
  if (imageBoard === undefined) return ""
  if (!hwVersion) return `尚未收到节点 ${nodeId} 的硬件版本，无法核对固件，请稍后重试。`
  const nodeBoard = hwVersion.major * 256 + hwVersion.minor
  if (imageBoard === nodeBoard) return ""
  return `此固件用于板号 ${imageBoard}，节点 ${nodeId} 的板号是 ${nodeBoard}，未发送。请选择适用于此节点的固件。`
}

function boardOf(image: Uint8Array): number | undefined {
  for (const { start, boardAt } of DESCRIPTORS) {
    const at = indexOfBytes(image, start)
    const [low, high] = image.subarray(at + boardAt)
    if (at >= 0 && low !== undefined && high !== undefined) return low + 256 * high
  }
  return undefined
}

function indexOfBytes(bytes: Uint8Array, wanted: readonly number[]): number {
  const [first = 0] = wanted
  for (let at = bytes.indexOf(first); at >= 0; at = bytes.indexOf(first, at + 1))
    if (wanted.every((byte, index) => bytes[at + index] === byte)) return at
  return -1
}
