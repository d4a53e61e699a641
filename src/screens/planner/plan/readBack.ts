// Whether a vehicle holds the plan that was written to it. It hands some items back in another form that means the
// same, and those count as equal. Whatever else it drops or rounds does not: it would not fly what the draft says.
import {
  FENCE,
  FRAME,
  ITEM_COMMAND,
  ITEM_FIELDS,
  type ItemField,
  isPositionCommand,
  MISSION,
  type MissionItem,
  type Plan,
  type PlanKind,
} from "./missionItems"

const NO_PLACE = { frame: FRAME.seaLevel, lat: 0, lon: 0, alt: 0 }

/** Delay, jump, change of speed and the two camera commands: the vehicle keeps no place for them. */
const PLACELESS_COMMANDS: ReadonlySet<number> = new Set([93, 177, 178, 206, 2000])

const TOLERANCES: Partial<Record<ItemField, number>> = { lat: 2e-7, lon: 2e-7, alt: 0.011 }

export const matchesReadBack = (written: Plan, read: Plan, kind: PlanKind): boolean =>
  written.length === read.length && findDifference(written, read, kind) === undefined

/** The first written item that the vehicle holds otherwise, or not at all. */
export function findDifference(written: Plan, read: Plan, kind: PlanKind): number | undefined {
  const first = written.findIndex((item, index) => {
    // The vehicle puts its own Home there.
    if (kind === MISSION && index === 0) return false
    const answer = read[index]
    return answer === undefined || !isSameItem(comparable(item, kind), comparable(answer, kind))
  })
  return first < 0 ? undefined : first
}

function isSameItem(written: MissionItem, read: MissionItem): boolean {
  return ITEM_FIELDS.every(field => {
    const tolerance = TOLERANCES[field] ?? Math.max(0.002, Math.abs(written[field]) * 1e-7)
    return withinTolerance(written[field], read[field], tolerance)
  })
}

/** The item without all that makes no difference to the flight. */
function comparable(original: MissionItem, kind: PlanKind): MissionItem {
  const stored = normalizeMissionItem(original)
  const item = Number.isNaN(stored.param4) ? { ...stored, param4: 0 } : stored
  if (kind === FENCE) return { ...item, alt: 0, autocontinue: 0 }
  // Of this radius only the direction is kept, and none means clockwise.
  if (item.command === ITEM_COMMAND.loiterTime && item.param3 === 0) return { ...item, param3: 1 }
  const isNowhere = !isPositionCommand(item.command) && item.lat === 0 && item.lon === 0 && item.alt === 0
  return isNowhere || PLACELESS_COMMANDS.has(item.command) ? { ...item, ...NO_PLACE } : item
}

/** The item as the vehicle stores it. */
export function normalizeMissionItem(item: MissionItem): MissionItem {
  if (item.command === ITEM_COMMAND.returnToLaunch)
    return { ...item, ...NO_PLACE, param1: 0, param2: 0, param3: 0, param4: 0 }
  return item.command === ITEM_COMMAND.land ? { ...item, param4: item.param4 < 0 ? -1 : 1 } : item
}

export function withinTolerance(a: number, b: number, tolerance: number): boolean {
  if (Number.isNaN(a) || Number.isNaN(b)) return Number.isNaN(a) && Number.isNaN(b)
  return Math.abs(a - b) <= tolerance
}
