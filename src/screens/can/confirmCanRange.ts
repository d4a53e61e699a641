// Asks about a node's parameter as about one of the vehicle's. A node tells no more of it than its name and range.
import { confirmParameterWrite } from "../../ui/confirmParameterWrite"
import type { ConfirmRange } from "./CanWorkbenchController"

export const confirmCanRange: ConfirmRange = ({ nodeId, name, ...facts }, signal) =>
  confirmParameterWrite(
    {
      ...facts,
      id: name,
      title: name,
      originalTitle: name,
      description: "节点未提供参数说明。",
      originalDescription: "节点未提供参数说明原文。",
      unit: "节点未提供单位",
      source: `DroneCAN 节点 ${nodeId} · GetSet 上报范围`,
    },
    signal,
  )
