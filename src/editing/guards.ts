// Why a screen can't change the vehicle right now. A guard is a list of tests, each with the words for its failure;
// the first that fails speaks. The tests are shared, while order and words are each screen's own:
//   const GUARD: Guard = [[isVehicleThere, "请先连接飞控。"], [isDisarmed, "请先上锁。"]]
import type { RuntimeSnapshot } from "../contracts/vehicle"
import { isLinkUp, isVehicleBusy } from "../parameters/drafts/toolGate"
import { hasActiveGuidedAction, isActiveGuidedAction } from "../parameters/guidedActions"
import { referenceRelease } from "./vehicleFacts"

export type VehicleTest = (vehicle: RuntimeSnapshot) => boolean
export type Guard = readonly (readonly [passes: VehicleTest, refusal: string])[]

/** Empty when all tests pass. Without a link the first one fails. */
export function guardText(guard: Guard, vehicle: RuntimeSnapshot | undefined): string {
  const [test, refusal = ""] = guard.find(([passes]) => !vehicle || !passes(vehicle)) ?? []
  if ((test === isLinkUp || test === isVehicleThere) && isSilent(vehicle)) return VEHICLE_SILENT
  if (test === isTableComplete && vehicle?.parameterStats.status === "idle") return NOTHING_IS_READ
  if ((test === isIdle || test === hasNoGuidedAction) && isTableBeingRead(vehicle)) return TABLE_IS_READ
  return (test === isTableComplete && unknownValuesText(vehicle)) || refusal
}

/** The reading has failed, or the user has cancelled it: no waiting will help. */
export const NOTHING_IS_READ = "参数未读完，请点击窗口底部的“重新读取”。"

const TABLE_IS_READ = "请等待参数读取完成。"
/** That is a guided action, too, but none that the user could end. */
const isTableBeingRead = (vehicle: RuntimeSnapshot | undefined): boolean =>
  vehicle !== undefined && isActiveGuidedAction(vehicle.guidedActions["request-parameters"])

export const VEHICLE_SILENT = "飞控暂无数据，请等待通信恢复。"

/**
 * Empty while the vehicle is heard. Who is told `whenClosed` to connect must not be told so on an open link, where the
 * vehicle has only fallen silent.
 */
export const linkText = (
  { connected, silent }: { readonly connected: boolean; readonly silent: boolean },
  whenClosed: string,
): string => (connected ? "" : silent ? VEHICLE_SILENT : whenClosed)

/** Names the parameters whose value is unknown because a write went unanswered. Mostly empty. */
export function unknownValuesText(vehicle: RuntimeSnapshot | undefined): string {
  const ids = vehicle?.parameterStats.unknownIds
  return ids ? `飞控未答复 ${ids.join("、")} 的写入，正在查询其当前值，请稍候。` : ""
}

/** The refusal of a change while the one before it is still being written. */
export const STILL_WRITING = "正在写入，请稍候。"

/** Throws a reason, if there is one. */
export function refuse(reason: string | undefined): void {
  if (reason) throw new Error(reason)
}

/** Connected, and the vehicle has not fallen silent. */
export { isLinkUp }

/** Connected, heard or not. With a wrong signing key a vehicle only looks silent. */
export const isLinkOpen: VehicleTest = ({ connection, staleLink }) =>
  connection.kind === "connected" && staleLink === undefined

/** The link is open, but the vehicle has fallen silent on it. */
export const isSilent = (vehicle: RuntimeSnapshot | undefined): boolean =>
  vehicle !== undefined && isLinkOpen(vehicle) && vehicle.vehicleSilent

/** The link is up, and the vehicle has said what it is. */
export const isVehicleThere = (snapshot: RuntimeSnapshot | undefined): boolean =>
  isLinkUp(snapshot) && snapshot.vehicle !== undefined

export const isCopter: VehicleTest = ({ vehicle }) => vehicle?.vehicle === "ArduCopter"
export const isCopterOrPlane: VehicleTest = snapshot =>
  isCopter(snapshot) || snapshot.vehicle?.vehicle === "ArduPlane"
export const isDisarmed: VehicleTest = ({ vehicle }) => !vehicle?.armed
export const isTableComplete: VehicleTest = ({ parameterStats }) => parameterStats.status === "complete"
export const hasReferenceRelease: VehicleTest = vehicle => referenceRelease(vehicle) !== undefined

export const hasNoMotorTest: VehicleTest = ({ motorTest }) =>
  motorTest.status !== "requested" && motorTest.status !== "running"
export const hasNoGuidedAction: VehicleTest = ({ guidedActions }) => !hasActiveGuidedAction(guidedActions)
/** Neither a motor test nor a calibration. */
export const isIdle: VehicleTest = vehicle => !isVehicleBusy(vehicle)

/** What a rover or a submarine is told wherever nothing is made for it. */
export const COPTER_OR_PLANE_ONLY = "此页面支持多旋翼与固定翼。"

/** It has said what it is, and is neither copter nor plane: no waiting will change that. */
export const isOtherVehicle = (snapshot: RuntimeSnapshot | undefined): boolean =>
  snapshot?.vehicle !== undefined && !isCopterOrPlane(snapshot)

/** What firmware before 4.0 is told, or of a later main version, where its parameters are not documented. */
export const FIRMWARE_4_ONLY = "此页面仅支持 4.x 固件。"

/** Also while the version isn't known. */
export const mayBeFirmware4: VehicleTest = ({ hardware }) =>
  (hardware.board?.firmwareVersionParts?.major ?? 4) === 4

/** The guard of the screens that judge their values by the workbook. */
export const parameterToolGuard = (hasContext: VehicleTest, armedText = "飞控已解锁，请先上锁。"): Guard => [
  [isLinkUp, "请连接飞控并等待链路恢复。"],
  [vehicle => !isOtherVehicle(vehicle), COPTER_OR_PLANE_ONLY],
  [isTableComplete, TABLE_IS_READ],
  [vehicle => hasContext(vehicle) || mayBeFirmware4(vehicle), FIRMWARE_4_ONLY],
  [hasContext, "等待识别 Copter / Plane 固件版本。"],
  [isDisarmed, armedText],
  [isIdle, "请先结束电机测试或校准。"],
]

export const parameterToolGateText = (
  vehicle: RuntimeSnapshot | undefined,
  hasContext: VehicleTest,
): string => guardText(parameterToolGuard(hasContext), vehicle)
