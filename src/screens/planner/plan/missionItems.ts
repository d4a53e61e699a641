// A mission and a fence are both lists of the same item. Every list passes `validateMissionItems` before it is
// stored, sent or written to a file.

/** MAVLink's mission type. */
export type PlanKind = 0 | 1
export const MISSION = 0
export const FENCE = 1

/** Degrees, WGS-84. */
export type Place = { readonly lat: number; readonly lon: number }

export type MissionItem = Place & {
  readonly command: number
  /** One of `FRAME`. */
  readonly frame: number
  readonly param1: number
  readonly param2: number
  readonly param3: number
  /** NaN leaves it to the vehicle. */
  readonly param4: number
  /** Metres, counted as the frame says. */
  readonly alt: number
  readonly autocontinue: number
}

export type Plan = readonly MissionItem[]

export const ITEM_FIELDS = [
  "command",
  "frame",
  "param1",
  "param2",
  "param3",
  "param4",
  "lat",
  "lon",
  "alt",
  "autocontinue",
] as const satisfies readonly (keyof MissionItem)[]

export type ItemField = (typeof ITEM_FIELDS)[number]

/** In the frame `parameters` an item has no place: `lat`, `lon` and `alt` are its parameters 5 to 7. */
export const FRAME = { seaLevel: 0, parameters: 2, home: 3, terrain: 10 } as const

export const ITEM_COMMAND = {
  waypoint: 16,
  loiterTime: 19,
  returnToLaunch: 20,
  land: 21,
  jump: 177,
  polygonInclusion: 5001,
  polygonExclusion: 5002,
  circleInclusion: 5003,
  circleExclusion: 5004,
} as const

export const MAX_ITEMS = 1000
export const DEFAULT_ALTITUDE_M = 30
const MAX_INT32 = 2_147_483_647

/** What the editor offers. Any other command is a valid item too. */
export const plannerCommands: readonly { readonly id: number; readonly label: string }[] = Object.freeze([
  { id: 16, label: "航点" },
  { id: 22, label: "起飞" },
  { id: 21, label: "降落" },
  { id: 20, label: "返航" },
  { id: 17, label: "无限盘旋" },
  { id: 19, label: "定时盘旋" },
  { id: 18, label: "圈数盘旋" },
  { id: 93, label: "等待时间" },
  { id: 178, label: "修改速度" },
  { id: 201, label: "兴趣点" },
  { id: 177, label: "跳转航点" },
  { id: 189, label: "降落航线起点" },
  { id: 206, label: "相机触发距离" },
  { id: 2000, label: "拍照" },
])

const ROUTE_COMMANDS: ReadonlySet<number> = new Set([16, 17, 18, 19, 21, 22, 201])

export const isCircle = (command: number): boolean =>
  command === ITEM_COMMAND.circleInclusion || command === ITEM_COMMAND.circleExclusion

const isFenceCommand = (command: number): boolean =>
  isCircle(command) || command === ITEM_COMMAND.polygonInclusion || command === ITEM_COMMAND.polygonExclusion

export const isPositionCommand = (command: number): boolean =>
  ROUTE_COMMANDS.has(command) || isFenceCommand(command)

/** MAVLink keeps these numbers for the points of fences and for rally points. No vehicle takes them in a mission. */
const isFenceOrRally = (command: number): boolean => command >= 5000 && command < 5200

/** Vehicles say 0, 0 for "no fix", and missions say it for "wherever you are". */
export const isSomewhere = ({ lat, lon }: Place): boolean => lat !== 0 || lon !== 0

/** Whether the item has a point on the map. */
export const isDrawn = (item: MissionItem, kind: PlanKind): boolean =>
  kind === FENCE || (ROUTE_COMMANDS.has(item.command) && isSomewhere(item))

export function planPoint(
  lat: number,
  lon: number,
  alt = DEFAULT_ALTITUDE_M,
  command: number = ITEM_COMMAND.waypoint,
): MissionItem {
  const parameters = { param1: 0, param2: 0, param3: 0, param4: 0 }
  const autocontinue = isFenceCommand(command) ? 0 : 1
  return { command, frame: FRAME.home, ...parameters, lat, lon, alt, autocontinue }
}

/** A copy with the ten fields and nothing else: items also come from files. */
export function copyItem(item: MissionItem): MissionItem {
  const { command, frame, param1, param2, param3, param4, lat, lon, alt, autocontinue } = item
  return { command, frame, param1, param2, param3, param4, lat, lon, alt, autocontinue }
}

export function validateMissionItems(items: Plan, kind: number = MISSION): void {
  if ((kind !== MISSION && kind !== FENCE) || items.length > MAX_ITEMS)
    throw new Error(`任务类型无效或超过 ${MAX_ITEMS} 项。`)
  for (const [index, item] of items.entries()) {
    if (!item || !isWellFormed(item)) throw new Error(`第 ${index} 项的坐标、命令或数值无效。`)
    if (isPositionCommand(item.command) && item.frame === FRAME.parameters)
      throw new Error("位置航点不能使用任务参数坐标系。")
    if ([item.param1, item.param2, item.param3, item.param4, item.alt].some(overflowsFloat))
      throw new Error("数值超出飞控传输精度范围。")
    if (kind === FENCE && !isFenceCommand(item.command))
      throw new Error("围栏仅支持包含/排除的多边形和圆形。")
    if (kind === MISSION && isFenceOrRally(item.command))
      throw new Error(`任务不能含围栏或集结点：请删除第 ${index} 项，或换一个任务文件。`)
  }
  const [first] = items
  if (kind === FENCE) fenceZones(items)
  else if (first && (first.command !== ITEM_COMMAND.waypoint || first.frame !== FRAME.seaLevel))
    throw new Error("第 0 项必须是海拔高度坐标系的计划 Home。")
}

function isWellFormed(item: MissionItem): boolean {
  const { command, frame, lat, lon, autocontinue } = item
  const isNumber = (field: ItemField) =>
    Number.isFinite(item[field]) || (field === "param4" && Number.isNaN(item.param4))
  if (!ITEM_FIELDS.every(isNumber)) return false
  if (!Number.isInteger(command) || command < 0 || command > 0xffff) return false
  if (autocontinue !== 0 && autocontinue !== 1) return false
  if (frame === FRAME.parameters)
    return [lat, lon].every(value => Number.isInteger(value) && Math.abs(value) <= MAX_INT32)
  return Object.values<number>(FRAME).includes(frame) && isOnEarth(item)
}

export const isOnEarth = ({ lat, lon }: Place): boolean => Math.abs(lat) <= 90 && Math.abs(lon) <= 180

const overflowsFloat = (value: number): boolean => Math.abs(Math.fround(value)) === Number.POSITIVE_INFINITY

/** A circle, or all corners of one polygon. `first` is the item at `start`. */
export type FenceZone = { readonly start: number; readonly first: MissionItem; readonly items: Plan }

/** Throws when the items don't add up to whole zones. */
export function fenceZones(fence: Plan): FenceZone[] {
  const zones: FenceZone[] = []
  let start = 0
  for (let first = fence[start]; first; first = fence[start]) {
    const items = isCircle(first.command) ? circleOf(first) : polygonOf(first, fence.slice(start))
    zones.push({ start, first, items })
    start += items.length
  }
  return zones
}

function circleOf(centre: MissionItem): Plan {
  if (centre.param1 <= 0) throw new Error("圆形围栏半径必须大于 0 米。")
  return [centre]
}

function polygonOf({ command, param1: count }: MissionItem, rest: Plan): Plan {
  const corners = rest.slice(0, count)
  const belongs = (corner: MissionItem) => corner.command === command && corner.param1 === count
  if (count < 3 || corners.length !== count || !corners.every(belongs))
    throw new Error("多边形围栏顶点数量不完整。")
  return corners
}
