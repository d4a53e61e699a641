// The flight-controller boards that ArduPilot has firmware for, as their hardware definitions describe them.

import boardRows from "../../data/boards/boards.json"
import chipNames from "../../data/boards/mcus.json"
import { ARDUPILOT_SOURCES } from "../basics/outsideAddresses"

/** The revision of ArduPilot's sources that the catalogue was read from. */
export const BOARD_CATALOG_SNAPSHOT = "00bf6ac82b305b6e1bbe5839658dabac5ffa2978"

const DEFINITIONS = "libraries/AP_HAL_ChibiOS/hwdef"

export type BoardRecord = {
  /** As the firmware reports it, for example "MatekH743". */
  readonly name: string
  /** The same for boards that run the same firmware. */
  readonly boardId?: number
  /** The microcontroller, for example "STM32H743". */
  readonly chip?: string
  /** A second processor drives the main outputs. */
  readonly io: boolean
  /** Other pin layouts can be chosen; `pins` are those of the standard one. */
  readonly alternatePins: boolean
  readonly pins: readonly { readonly channel: number; readonly timer: string }[]
  /** The board's hardware definition. */
  readonly sourceUrl: string
  readonly documentationUrl?: string
}

type Row = {
  readonly boardId: number | null
  readonly io: boolean
  readonly alternatePins: boolean
  readonly readme: boolean
  readonly outputs: readonly (readonly [channel: number, timer: string])[]
}

const rows = new Map(Object.entries(boardRows as unknown as Readonly<Record<string, Row>>))
const chips: ReadonlyMap<string, string> = new Map(Object.entries(chipNames))

/**
 * The board with this name, or without a name the board with this id. Answers nothing when none fits, or several:
 * a name that the catalogue lacks is never replaced by the id, because boards share ids.
 */
export function findBoard(
  reportedName: string | undefined,
  boardId: number | undefined,
): BoardRecord | undefined {
  const wanted = reportedName?.trim().toLowerCase()
  const matches = [...rows].filter(([name, row]) =>
    wanted ? name.toLowerCase() === wanted : boardId !== undefined && row.boardId === boardId,
  )
  const [match] = matches
  return match && matches.length === 1 ? toRecord(...match) : undefined
}

/** The boards that firmware can be chosen for: those whose id is known. */
export function listBoardIds(): { readonly name: string; readonly boardId: number }[] {
  return [...rows].flatMap(([name, { boardId }]) => (boardId === null ? [] : { name, boardId }))
}

function toRecord(name: string, row: Row): BoardRecord {
  const folder = `${DEFINITIONS}/${name}`
  // Without the package: "STM32H743xx".
  const chip = chips.get(name.toLowerCase())?.slice(0, -2)
  return {
    name,
    ...(row.boardId !== null && { boardId: row.boardId }),
    ...(chip && { chip }),
    io: row.io,
    alternatePins: row.alternatePins,
    pins: row.outputs.map(([channel, timer]) => ({ channel, timer })),
    sourceUrl: `${ARDUPILOT_SOURCES}/${BOARD_CATALOG_SNAPSHOT}/${folder}/hwdef.dat`,
    ...(row.readme && { documentationUrl: `${ARDUPILOT_SOURCES}/master/${folder}/README.md` }),
  }
}
