// The road of edited filter values to a vehicle: check, stage, ask the user, check again, write. What the user
// confirms is what was shown, on the vehicle that it was shown for, or nothing is written.
import type { NoiseVehicle, TuningSnapshot } from "../../../contracts/tuning"
import { lookupWorkbookReference } from "../../../metadata/workbook"
import { button, changeText, checkBox, html, type Modal, notice, openModal } from "../../../ui/kit"
import type { NoiseChoices } from "../LogReviewController"
import { checkVehicleWrite, type FilterValues, lowpassWarning } from "./noiseRules"

/** Gives the values as they stand now, and throws when the log does not bear them. */
export type ReadProposal = () => { readonly values: FilterValues; readonly choices: NoiseChoices }

export type StagedWrite = {
  readonly drafts: TuningSnapshot["drafts"]
  readonly vehicleName: string
  /** How many notches the vehicle can run. */
  readonly limit: number | undefined
  readonly confirm: () => Promise<void>
  readonly cancel: () => void
}

/** Nothing when the vehicle has all these values already. */
export function stageFilterWrite(vehicle: NoiseVehicle, readProposal: ReadProposal): StagedWrite | undefined {
  const { tuning } = vehicle
  const check = () => {
    const { values, choices } = readProposal()
    return { values, capacity: checkVehicleWrite(vehicle, values, choices) }
  }
  // A reconnection to the same vehicle leaves the identity as it was, but it drops the drafts.
  const situation = (values: FilterValues) => {
    const { identity, drafts, context } = tuning.getSnapshot()
    const { parameters, firmware } = vehicle.noiseContext()
    const settings = Object.entries(parameters).filter(([id]) => !changesByItself(id, context))
    return JSON.stringify([identity, drafts, settings, firmware, [...values]])
  }

  const { values, capacity } = check()
  tuning.discard()
  tuning.stageValues([...values].map(([id, value]) => ({ id, value, reason: "日志噪声分析，经用户编辑" })))
  const snapshot = tuning.getSnapshot()
  if (!snapshot.drafts.length) {
    // Takes back the controller's notice that changes are waiting.
    tuning.discard()
    return undefined
  }
  const reviewed = situation(values)
  return {
    drafts: snapshot.drafts,
    vehicleName: vehicleName(snapshot),
    limit: capacity.limit,
    confirm: async () => {
      if (situation(check().values) !== reviewed) throw new Error("连接或参数已变化，请重新审阅。")
      await tuning.apply()
    },
    cancel: () => tuning.discard(),
  }
}

/** Such as the run time and the ground pressure: a vehicle stores them anew while the user reads the dialog. */
function changesByItself(id: string, context: TuningSnapshot["context"]): boolean {
  const { readOnly, volatile } = lookupWorkbookReference(id, context)
  return readOnly || volatile
}

export function vehicleName({ context }: TuningSnapshot): string {
  return `${context?.vehicle} ${context?.version}`
}

/** `run` does what the user has chosen, and tells its failure. */
export function askToWrite(
  write: StagedWrite,
  fileName: string,
  run: (action: () => Promise<void> | void) => void,
): Modal {
  const warning = lowpassWarning(write.drafts)
  const answer = (action: () => Promise<void> | void) => {
    modal.close()
    run(action)
  }
  const modal = openModal({
    title: "确认写入滤波参数",
    className: "lr-noise-review",
    body: html`
      <p>日志 ${fileName} → ${write.vehicleName}</p>
      <p>逐项写入并回读；失败或断链停止后续项目，已写入值保留。</p>
      <pre>${write.drafts.map(draft => `${draft.id}  ${changeText(draft)}`).join("\n")}</pre>
      ${warning && notice(warning, { tone: "warning" })}
      <p>当前飞控容量：${write.limit}；日志分析的主控和源数量选择将用于此次核对。跟踪模式、启用状态和 ATT 不写入，请确认与日志分析条件一致。</p>
      ${checkBox("已核对这是对应机体，主控、转速来源及滤波配置适用")}`,
    foot: html`${button("取消", { "data-cancel": true })}${button("写入并回读", { look: "primary", "data-write": true, disabled: true })}`,
    onEscape: () => answer(write.cancel),
  })
  const box = modal.element.querySelector("input")
  const confirm = modal.element.querySelector("[data-write]")
  box?.addEventListener("change", () => confirm?.toggleAttribute("disabled", !box.checked))
  confirm?.addEventListener("click", () => answer(write.confirm))
  modal.element.querySelector("[data-cancel]")?.addEventListener("click", () => answer(write.cancel))
  return modal
}
