// Why the parameter table can't be edited right now, in words for its user.
import type { TableReference } from "../../contracts/reference"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import type { WorkbookState } from "../../metadata/workbookData"
import { isLinkUp, isVehicleBusy } from "../../parameters/drafts/toolGate"

export type TableSituation = {
  readonly expert: boolean
  readonly snapshot: RuntimeSnapshot | undefined
  readonly context: TableReference | undefined
  readonly workbook: WorkbookState
}

/** Empty when editing is possible. */
export function tableGateText({ expert, snapshot, context, workbook }: TableSituation): string {
  if (!expert) return "请开启专家模式。"
  if (!isLinkUp(snapshot)) return "请连接飞控并等待链路恢复。"
  if (snapshot.parameterStats.status !== "complete") return "请等待参数表读取完成。"
  if (!snapshot.vehicle) return "等待飞控心跳。"
  if (!context) return "等待识别 Copter / Plane 固件版本。"
  if (workbook.phase === "loading") return "正在加载参数说明…"
  if (workbook.phase === "failed") return `参数说明加载失败，暂不能修改参数：${workbook.reason}`
  if (snapshot.vehicle.armed) return "请先上锁，再修改参数。"
  if (isVehicleBusy(snapshot)) return "请先结束校准或电机任务。"
  return ""
}
