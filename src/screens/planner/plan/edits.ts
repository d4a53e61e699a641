// Every change that the editor makes to a plan. Each gives a new list, or throws what the user is told.
import { mapDistance } from "./measures"
import {
  FENCE,
  FRAME,
  fenceZones,
  ITEM_COMMAND,
  ITEM_FIELDS,
  type ItemField,
  isPositionCommand,
  type MissionItem,
  type Place,
  type Plan,
  type PlanKind,
  planPoint,
} from "./missionItems"

export type Spot = Place & { readonly alt: number }
export type ItemTexts = Readonly<Record<ItemField, string>>

export const INVALID_SPOT = "请输入有效的坐标和高度。"

const isJump = (item: MissionItem | undefined): boolean => item?.command === ITEM_COMMAND.jump

/** A mission begins with its planned Home: the vehicle's own, or else the ground below the first point. */
export function withWaypoint(mission: Plan, { lat, lon, alt }: Spot, vehicleHome: Spot | null): Plan {
  const home = vehicleHome ?? { lat, lon, alt: 0 }
  const plannedHome = { ...planPoint(home.lat, home.lon, home.alt), frame: FRAME.seaLevel }
  return [...(mission.length > 0 ? mission : [plannedHome]), planPoint(lat, lon, alt)]
}

export function circleZone([centre, rim]: readonly Place[], excludes: boolean): Plan {
  if (!centre || !rim) throw new Error("请先指定圆心和半径。")
  const command = excludes ? ITEM_COMMAND.circleExclusion : ITEM_COMMAND.circleInclusion
  return [fenceItem(centre, command, mapDistance(centre, rim))]
}

export function polygonZone(corners: readonly Place[], excludes: boolean): Plan {
  if (corners.length < 3) throw new Error("多边形至少需要三个顶点。")
  const command = excludes ? ITEM_COMMAND.polygonExclusion : ITEM_COMMAND.polygonInclusion
  return corners.map(corner => fenceItem(corner, command, corners.length))
}

const fenceItem = ({ lat, lon }: Place, command: number, param1: number): MissionItem => ({
  ...planPoint(lat, lon, 0, command),
  frame: FRAME.seaLevel,
  param1,
})

export const withChangedItem = (plan: Plan, index: number, change: Partial<MissionItem>): Plan =>
  plan.map((item, at) => (at === index ? { ...item, ...change } : item))

/** Home stays first, and the corners of a fence stay together. */
export const canMove = (plan: Plan, kind: PlanKind, from: number, to: number): boolean =>
  kind !== FENCE && [from, to].every(index => index >= 1 && index < plan.length)

/** The same list when there is no room for the move. */
export function withSwappedItems(plan: Plan, kind: PlanKind, from: number, to: number): Plan {
  if (kind === FENCE) throw new Error("围栏顶点请通过坐标修改，不能跨组重排。")
  if (plan.some(isJump)) throw new Error("任务含跳转指令；请先修改跳转目标后再调整顺序。")
  const [one, other] = [plan[from], plan[to]]
  return one && other && canMove(plan, kind, from, to) ? plan.with(from, other).with(to, one) : plan
}

/** Of a fence, the whole zone goes. */
export function withoutItem(plan: Plan, kind: PlanKind, index: number): Plan {
  if (kind === FENCE) {
    const zone = fenceZones(plan).findLast(({ start }) => start <= index)
    return zone ? plan.toSpliced(zone.start, zone.items.length) : plan
  }
  if (index === 0) throw new Error("请保留计划 Home；使用新建草稿可全部清除。")
  if (plan.some(isJump) && !isJump(plan[index]))
    throw new Error("任务含跳转指令；请先移除跳转指令后再删除航点。")
  // Later items move up by one, and the other jumps must still reach them.
  const aimedAnew = (item: MissionItem) =>
    isJump(item) && item.param1 > index ? { ...item, param1: item.param1 - 1 } : item
  return plan.toSpliced(index, 1).map(aimedAnew)
}

/** NaN for an empty field, which would otherwise read as the equator, or the ground. */
export const typedNumber = (text: string): number => (text.trim() === "" ? Number.NaN : Number(text))

/** Nothing unless all three are numbers. */
export function typedSpot(texts: Pick<ItemTexts, "lat" | "lon" | "alt">): Spot | undefined {
  const spot = { lat: typedNumber(texts.lat), lon: typedNumber(texts.lon), alt: typedNumber(texts.alt) }
  return Object.values(spot).every(Number.isFinite) ? spot : undefined
}

export const itemTexts = (item: MissionItem): ItemTexts =>
  Object.fromEntries(
    ITEM_FIELDS.map(field => [field, Number.isNaN(item[field]) ? "" : String(item[field])]),
  ) as ItemTexts

/**
 * A plane cuts its engine at the height of its landing, so that begins as the ground. A landing that becomes something
 * else must not keep it.
 */
export function withFittingAltitude(texts: ItemTexts, before: ItemTexts, defaultAltitude: string): ItemTexts {
  const [lands, landed] = [texts, before].map(({ command }) => Number(command) === ITEM_COMMAND.land)
  if (lands === landed || Number(texts.frame) === FRAME.seaLevel) return texts
  if (lands) return { ...texts, alt: "0" }
  return typedNumber(texts.alt) === 0 ? { ...texts, alt: defaultAltitude } : texts
}

/** An empty P4 is left to the vehicle; any other empty field is 0. */
export function typedItem(texts: ItemTexts): MissionItem {
  const item = Object.fromEntries(ITEM_FIELDS.map(field => [field, Number(texts[field])])) as MissionItem
  if (isPositionCommand(item.command) && !typedSpot(texts)) throw new Error(INVALID_SPOT)
  if (texts.param4.trim() === "") return { ...item, param4: Number.NaN }
  // A mistyped P4 must fail validation, and NaN would pass it.
  return Number.isNaN(item.param4) ? { ...item, param4: Number.POSITIVE_INFINITY } : item
}
