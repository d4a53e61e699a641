// Why the parameter table can't be edited right now, in words for its user.
import {
  COPTER_OR_PLANE_ONLY,
  FIRMWARE_4_ONLY,
  type Guard,
  isCopterOrPlane,
  isDisarmed,
  isIdle,
  isLinkUp,
  isTableComplete,
  mayBeFirmware4,
} from "../../editing/guards"
import { workbookState } from "../../metadata/workbookData"
import { vehicleReference } from "../../parameters/tableReference"

export function tableGuard(expert: boolean): Guard {
  if (!expert) return [[() => false, "请开启专家模式。"]]
  const workbook = workbookState()
  const withoutWorkbook =
    workbook.phase === "failed" ? `参数说明加载失败，暂不能修改参数：${workbook.reason}` : "正在加载参数说明…"
  return [
    [isLinkUp, "请连接飞控并等待链路恢复。"],
    [isTableComplete, "请等待参数表读取完成。"],
    [({ vehicle }) => vehicle !== undefined, "等待飞控心跳。"],
    [isCopterOrPlane, COPTER_OR_PLANE_ONLY],
    [mayBeFirmware4, FIRMWARE_4_ONLY],
    [vehicle => vehicleReference(vehicle) !== undefined, "等待识别 Copter / Plane 固件版本。"],
    [() => workbook.phase === "ready", withoutWorkbook],
    [isDisarmed, "请先上锁，再修改参数。"],
    [isIdle, "请先结束校准或电机任务。"],
  ]
}
