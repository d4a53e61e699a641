// What our catalogue knows about the connected board: pictures, documentation, wiring.
import type { BoardResource } from "../../contracts/pages"
import type { HardwareBoard } from "../../contracts/vehicle"

/** Answers only when exactly one board of the catalogue fits. */
export type FindBoard = (
  reportedName: string | undefined,
  boardType: number | undefined,
) => Omit<BoardResource, "wiringUrl"> | undefined

type Guide = { readonly documentationUrl: string; readonly wiringUrl: string }

const PIXHAWK_6X = "https://ardupilot.org/copter/docs/common-holybro-pixhawk6X.html"

/** Boards whose pages we know beyond the catalogue. */
const GUIDES: ReadonlyMap<string, Guide> = new Map([
  ["Pixhawk6X", { documentationUrl: PIXHAWK_6X, wiringUrl: `${PIXHAWK_6X}#typical-wiring-diagram` }],
])

export function findBoardResource(
  board: HardwareBoard | undefined,
  findBoard: FindBoard,
): BoardResource | undefined {
  const found = board && findBoard(board.reportedBoardName, board.boardType)
  return found && { ...GUIDES.get(found.name), ...found }
}
