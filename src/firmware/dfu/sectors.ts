// The flash of an STM32 in DFU mode. The chip describes it in the name of its USB interface:
// "@Internal Flash /0x08000000/04*016Kg,01*064Kg" is four sectors of 16 KiB and one of 64 KiB.
import type { Segment } from "../images/intelHex"

export type DfuSector = {
  readonly start: number
  readonly size: number
  readonly readable: boolean
  readonly erasable: boolean
  readonly writable: boolean
}

export type ProtectedSector = Omit<DfuSector, "readable">

const UNIT_BYTES: Readonly<Record<string, number>> = { k: 1024, m: 1024 * 1024 }

/** No sectors when the name tells none. */
export function parseDfuMemoryLayout(name: string): DfuSector[] {
  if (!name.startsWith("@")) return []
  const pieces = name
    .split("/")
    .slice(1)
    .map(piece => piece.trim())
    .filter(piece => piece !== "")
  const sectors: DfuSector[] = []
  for (let pair = 0; pair + 1 < pieces.length; pair += 2) {
    let start = Number.parseInt(pieces[pair] ?? "", 16)
    if (Number.isNaN(start)) continue
    for (const item of pieces[pair + 1]?.split(",") ?? []) {
      const [, count, units, unit = "", letter = "g"] =
        /^(\d+)\*(\d+)([\skm])([a-g])?/.exec(item.trim().toLowerCase()) ?? []
      const size = Number(units) * (UNIT_BYTES[unit] ?? 1)
      // The letter's place in the alphabet holds three bits.
      const bits = " abcdefg".indexOf(letter)
      const rights = { readable: (bits & 1) !== 0, erasable: (bits & 2) !== 0, writable: (bits & 4) !== 0 }
      for (let left = Number(count ?? 0); left > 0; left--, start += size)
        sectors.push({ start, size, ...rights })
    }
  }
  return sectors
}

export const isProtected = ({ erasable, writable }: ProtectedSector): boolean => !erasable || !writable

/** Those that hold a part of the image, ascending. */
export function sectorsUnder(sectors: readonly DfuSector[], segments: readonly Segment[]): DfuSector[] {
  return sectors
    .filter(({ start, size }) =>
      segments.some(({ address, data }) => address < start + size && start < address + data.length),
    )
    .sort((one, other) => one.start - other.start)
}

/** Whether every byte of the segment lies in a sector. */
export function coversSegment(sectors: readonly DfuSector[], segment: Segment): boolean {
  let reached = segment.address
  for (const { start, size } of sectorsUnder(sectors, [segment])) {
    if (start <= reached) reached = Math.max(reached, start + size)
  }
  return reached >= segment.address + segment.data.length
}

export function describeProtectedSectors(sectors: readonly ProtectedSector[]): string {
  if (sectors.length === 0) return ""
  const list = sectors
    .map(({ start, size }) => `0x${start.toString(16).toUpperCase()} (${Math.round(size / 1024)} KiB)`)
    .join(", ")
  return `${sectors.length} flash sector(s) this firmware needs are reported as protected by the board: ${list}. This is normally STM32 option-byte write protection (nWRP) — some vendors ship boards with it set, which prevents writing the ArduPilot bootloader. Flashing anyway is expected to fail partway through the erase and can leave the board unable to boot what it had before. Clear the protection with the vendor tool (or STM32CubeProgrammer) before flashing.`
}

export class DfuProtectedSectorError extends Error {
  override readonly name = "DfuProtectedSectorError"
  readonly protectedSectors: readonly ProtectedSector[]

  constructor(protectedSectors: readonly ProtectedSector[]) {
    super(describeProtectedSectors(protectedSectors))
    this.protectedSectors = protectedSectors
  }
}
