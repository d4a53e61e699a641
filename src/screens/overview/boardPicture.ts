// A drawing of the connected board, from what its catalogue entry tells: its processor and its outputs.
import type { BoardResource } from "../../contracts/pages"
import { html, icon, type Markup } from "../../ui/kit"

/**
 * Serves as both tooltip and spoken label of the info icon, which has no text of its own.
 */
const FOREIGN_BOARD =
  "如果您的飞控与图片不相符，则您很可能是盗版飞控的受害者，请在使用过程中加倍小心可能的问题"

/**
 * Without a catalogue entry there is nothing to draw from, so a sentence takes the place of the
 * figure.
 */
export function boardPicture(board: BoardResource | undefined): Markup {
  if (!board) return html`<p class="board-picture none">暂无飞控图片</p>`
  return html`
    <figure class="board-picture">
      <svg viewBox="0 0 200 108" role="img" aria-label="${board.name}">${drawing(board)}</svg>
      <figcaption>${board.name} · 系列参考图 <span role="img" title="${FOREIGN_BOARD}" aria-label="${FOREIGN_BOARD}">${icon("info")}</span></figcaption>
    </figure>`
}

function drawing({ chip = "MCU", outputCount }: BoardResource): Markup {
  // Splits the name over two lines of the processor: STM32H743 becomes STM32 and H743. Without a
  // chip, MCU fills the first line and the second stays empty.
  const [family, type] = [chip.slice(0, 5), chip.slice(5)]
  return html`
    <rect class="circuit" x="52" y="3" width="96" height="96" rx="9"/>
    ${[64, 136].map(x => [15, 87].map(y => html`<circle class="hole" cx="${x}" cy="${y}" r="5"/>`))}
    <rect class="socket" x="88" y="0" width="24" height="11" rx="2"/>
    ${[31, 55].map(y => html`<rect class="socket" x="49" y="${y}" width="9" height="17" rx="1.5"/><rect class="socket" x="142" y="${y}" width="9" height="17" rx="1.5"/>`)}
    ${legs()}
    <rect class="processor" x="79" y="27" width="42" height="42" rx="2"/>
    <text x="100" y="46">${family}</text><text x="100" y="56">${type}</text>
    ${outputs(outputCount)}`
}

/**
 * Each path is one upright and one level line right across the processor. The square is drawn
 * later and covers x 79 to 121, so only 3 units stick out on each side.
 */
const legs = (): Markup[] =>
  Array.from({ length: 9 }, (_, index) => {
    // Runs from 83 to 117, centred on x 100; less 52 it gives 31 to 65, centred on y 48.
    const at = 83 + index * 4.25
    return html`<path class="leg" d="M${at} 24v48M${76} ${at - 52}h48"/>`
  })

/** One pad for each output that can drive a motor or a servo. */
function outputs(count: number): Markup[] {
  // More than 16 outputs are drawn as 16 pads.
  const shown = Math.min(count, 16)
  // Up to 10 pads stand 5.5 apart; more share 58 units, so 16 stand 3.625 apart. The lower bound
  // of 1 avoids dividing by zero.
  const step = Math.min(5.5, 58 / Math.max(1, shown))
  return Array.from(
    { length: shown },
    (_, index) =>
      html`<rect class="pad" x="${(100 + (index - shown / 2) * step).toFixed(2)}" y="89" width="${(step * 0.6).toFixed(2)}" height="7"/>`,
  )
}
