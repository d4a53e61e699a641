// Why a tool screen can't write parameters right now, in words for its user.
import type { RuntimeSnapshot, VehicleIdentity } from "../../contracts/vehicle"
import { hasActiveGuidedAction } from "../guidedActions"

/** Empty when writing is possible. */
export function parameterToolGateText(
  snapshot: RuntimeSnapshot | undefined,
  hasReferenceContext: (snapshot: RuntimeSnapshot) => boolean,
): string {
  if (!isLinkUp(snapshot)) return "请连接飞控并等待链路恢复。"
  if (snapshot.parameterStats.status !== "complete") return "请等待参数读取完成。"
  if (!hasReferenceContext(snapshot)) return "等待识别 Copter / Plane 固件版本。"
  if (snapshot.vehicle?.armed) return "飞控已解锁，请先上锁。"
  if (isVehicleBusy(snapshot)) return "请先结束电机测试或校准。"
  return ""
}

/** The snapshot shows a vehicle that is there now, not one whose link is gone. */
export const isLinkUp = (snapshot: RuntimeSnapshot | undefined): snapshot is RuntimeSnapshot =>
  snapshot?.connection.kind === "connected" && snapshot.staleLink === undefined

/** A motor test or a guided action is asked for or under way. */
export const isVehicleBusy = ({ motorTest, guidedActions }: RuntimeSnapshot): boolean =>
  motorTest.status === "requested" || motorTest.status === "running" || hasActiveGuidedAction(guidedActions)

export function assertDisarmed(vehicle: VehicleIdentity | undefined, message: string): void {
  if (vehicle?.armed) throw new Error(message)
}
