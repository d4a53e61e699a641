// The two settings of a port that no list can hold: a baud code of one's own, and the option bits.
import { hasBit, withBit } from "../../basics/bits"
import { checkBox, html, openFormDialog, textField } from "../../ui/kit"
import { isLocked } from "./portTable"
import { optionBitText } from "./portTexts"
import type { SerialConfigurationController } from "./SerialConfigurationController"

type Ports = SerialConfigurationController

export async function editCustomBaud(ports: Ports, number: number, signal: AbortSignal): Promise<void> {
  const { field, hasChanged } = watchField(ports, number, "baud")
  if (!field?.meta) return
  const { id, value, meta } = field
  const range = meta.minimum === undefined ? "参数表未注明范围" : `范围 ${meta.minimum}–${meta.maximum}`
  const code = await openFormDialog({
    title: "自定义波特率",
    confirmLabel: "写入波特率",
    signal,
    body: html`
      <p>${id} · ${range}；使用 AP 编码值，与下拉选项的 baud 显示值不同。</p>
      <label for="custom-baud">自定义 AP 值</label>
      ${textField({ id: "custom-baud", name: "code", value, inputmode: "numeric" })}`,
    read: form => {
      if (hasChanged()) throw new Error("参数或连接状态已变化，请重新打开。")
      const text = String(form.get("code")).trim()
      if (text === "") throw new Error("请输入参数值。")
      ports.stage(id, Number(text))
      return Number(text)
    },
  })
  if (code !== undefined) await ports.setAndApply(id, code)
}

export async function editPortOptions(ports: Ports, number: number, signal: AbortSignal): Promise<void> {
  const { field, hasChanged } = watchField(ports, number, "options")
  if (!field?.meta) return
  const { id, value, meta } = field
  const boxes = meta.bits.map(bit =>
    checkBox(html`${optionBitText(bit)} <small>bit ${bit.value} · ${bit.label}</small>`, {
      name: `bit-${bit.value}`,
      checked: hasBit(value, bit.value),
    }),
  )
  const mask = await openFormDialog({
    title: `${id} · 串口选项`,
    confirmLabel: "写入选项",
    signal,
    body: html`<p>确认选择后直接写入飞控。未收录位保持原值。</p><div class="bit-list">${boxes}</div>`,
    read: form => {
      if (hasChanged()) throw new Error("参数或参考版本已变化，请重新打开选项。")
      const wanted = meta.bits.reduce(
        (sum, bit) => withBit(sum, bit.value, form.has(`bit-${bit.value}`)),
        value,
      )
      ports.stage(id, wanted)
      return wanted
    },
  })
  if (mask !== undefined) await ports.setAndApply(id, mask)
}

/** The field as it is now, and whether anything that a dialog shows of it has changed since. */
function watchField(ports: Ports, number: number, part: "baud" | "options") {
  const look = () => {
    const snapshot = ports.getSnapshot()
    const row = snapshot.rows.find(each => each.number === number)
    const field = row && !isLocked(snapshot, row) ? row[part] : null
    return { field, key: [snapshot.session, snapshot.version, field?.value].join() }
  }
  const { field, key } = look()
  return { field, hasChanged: () => look().key !== key }
}
