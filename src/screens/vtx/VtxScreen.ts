// The video transmitter as a screen. While it is shown, the controller reads the band table by itself.
import "./vtx.css"
import type { PageView } from "../../contracts/pages"
import { confirmPlan } from "../../editing/askInSession"
import { parseValueText } from "../../parameters/values"
import { changeText, createScreen, type EventElement, readParameterControl, type Screen } from "../../ui/kit"
import type { VtxConfigurationController } from "./VtxConfigurationController"
import { fieldLabel, frequencyChangeText, vtxPage } from "./vtxPage"

type Vtx = VtxConfigurationController

export function createVtxScreen(vtx: Vtx): PageView {
  const screen: Screen = createScreen({
    follow: [vtx],
    draw: () => vtxPage(vtx.getSnapshot(), screen.failure()),
    shown: () => {
      vtx.setActive(true)
      return () => vtx.setActive(false)
    },
    actions: {
      "change #vtx-enable": ({ checked = false }) => vtx.setEnabled(checked),
      "click #vtx-options [data-bit]": ({ dataset }) => vtx.setOptionBit(Number(dataset.bit)),
      "change [data-param]": control => stage(vtx, control),
      "change [data-band]": cell => setFrequency(vtx, cell),
      "click #vtx-reload": () => vtx.reload(),
      "click #vtx-edit": () => vtx.editTable(),
      "click #vtx-defaults": () => vtx.loadDefaults(),
      "click #vtx-discard": () => vtx.discard(),
      "click #vtx-save": () => save(vtx, screen),
    },
  })
  vtx.onNewSession(screen.clearFailure)
  return screen
}

function stage(vtx: Vtx, control: EventElement): void {
  const { id, text, value, bit } = readParameterControl(control)
  if (text.trim() === "") throw new Error("请输入数值。")
  if (bit) vtx.toggleBit(id, bit.number)
  else vtx.stageParameter(id, value)
}

function setFrequency(vtx: Vtx, { dataset, value = "" }: EventElement): void {
  if (value.trim() === "") throw new Error("请输入频道频率。")
  vtx.setFrequency(Number(dataset.band), Number(dataset.channel), parseValueText(value))
}

async function save(vtx: Vtx, screen: Screen): Promise<void> {
  const snapshot = vtx.getSnapshot()
  const { plan, tableChanged } = snapshot
  const changes = plan.map(write => `${fieldLabel(write.id)}：${changeText(write)}`)
  const table = tableChanged ? "写入完整频段表，并回读确认。" : ""
  const lines = [table, frequencyChangeText(snapshot), ...changes].filter(line => line !== "")
  const planNow = () => [vtx.getSnapshot().plan, vtx.getSnapshot().imported]
  const ids = plan.map(({ id }) => id)
  if (await confirmPlan(vtx, screen, { title: "确认 VTX 修改", lines, ids, planNow })) await vtx.apply()
}
