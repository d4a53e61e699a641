// A band table on the screen: a row for each band, a column for each channel.
import { wholeNumbers } from "../../basics/numbers"
import type { VtxBand, VtxTable } from "../../contracts/services"
import { attributes, type Content, html, type Markup, textField } from "../../ui/kit"

type Cell = (mhz: number, band: VtxBand, bandAt: number, channelAt: number) => Markup

const readOnlyCell: Cell = mhz => html`<td>${mhz || html`<span class="hint">—</span>`}</td>`

export function bandTable(title: string, table: VtxTable | undefined, cell = readOnlyCell): Content {
  if (!table) return html`<p class="hint">等待读取。</p>`
  const channels = wholeNumbers(1, table.numChannels).map(channel => html`<th scope="col">${channel}</th>`)
  const rows = table.bands.map(
    (band, bandAt) => html`<tr data-row="${bandAt}">
      <th scope="row"><b>${band.letter}</b> ${band.name !== band.letter && band.name} <small>${band.isFactory ? "标准" : "自定义"}</small></th>
      ${band.frequencies.map((mhz, channelAt) => cell(mhz, band, bandAt, channelAt))}
    </tr>`,
  )
  return html`<table class="vtx-bands">
    <caption class="only-heard">${title}，单位 MHz，0 表示禁用</caption>
    <thead><tr><th scope="col">频段</th>${channels}</tr></thead>
    <tbody>${rows}</tbody>
  </table>`
}

/** `counterpart`: the vehicle's band that a band of the copy would replace. */
export function editableCell(
  counterpart: (band: VtxBand, at: number) => VtxBand | undefined,
  disabled: boolean,
): Cell {
  return (mhz, band, bandAt, channelAt) => {
    const before = counterpart(band, bandAt)
    const isChanged = before?.letter !== band.letter || before.frequencies[channelAt] !== mhz
    return html`<td${attributes({ "data-state": isChanged && "pending" })}>${textField({
      value: mhz,
      inputmode: "numeric",
      "aria-label": `${band.name} 频道 ${channelAt + 1} MHz`,
      "data-band": bandAt,
      "data-channel": channelAt,
      disabled,
    })}</td>`
  }
}
