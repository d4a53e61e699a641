// What our catalogue knows about the connected board: pictures, documentation, wiring.
import { copterDocs } from "../../basics/outsideAddresses"
import type { BoardResource } from "../../contracts/pages"
import type { HardwareBoard } from "../../contracts/vehicle"
import { findBoard } from "../../metadata/boardCatalogue"

type Guide = { readonly documentationUrl: string; readonly wiringUrl: string }

const PIXHAWK_6X = copterDocs("common-holybro-pixhawk6X")

/** Boards with pages of their own, which are better than the description beside their sources. */
const GUIDES: ReadonlyMap<string, Guide> = new Map([
  ["Pixhawk6X", { documentationUrl: PIXHAWK_6X, wiringUrl: `${PIXHAWK_6X}#typical-wiring-diagram` }],
])

export function findBoardResource(board: HardwareBoard | undefined): BoardResource | undefined {
  const found = board && findBoard(board.reportedBoardName, board.boardType)
  if (!found) return undefined
  const { name, chip, pins, sourceUrl, documentationUrl } = found
  return {
    name,
    ...(chip && { chip }),
    outputCount: pins.length,
    sourceUrl,
    ...(documentationUrl && { documentationUrl }),
    ...GUIDES.get(name),
  }
}
