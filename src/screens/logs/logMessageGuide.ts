// The dialog that explains what each bit of LOG_BITMASK records.
import { copterDocs } from "../../basics/outsideAddresses"
import { dataTable, externalLink, html, openModal } from "../../ui/kit"
import { guideBitColumns, LOG_MESSAGE_GUIDE_ROWS } from "./logMessageGuideRows"

const GUIDE_ID = "log-message-guide"
/**
 * The order must match the cells built in openLogMessageGuide. The last two columns are filled by
 * guideBitColumns.
 */
const COLUMNS = ["消息", "记录内容", "记录频率", "启用选项 / 条件", "位", "值"].map(title => ({ title }))

/** It closes by itself when the signal aborts. */
export function openLogMessageGuide(signal: AbortSignal): void {
  // The dialog carries this id, so a second click while it stands open adds no second one.
  if (document.getElementById(GUIDE_ID)) return
  // The index is the key because a message can take several rows: ATT has two, RATE has four.
  const rows = LOG_MESSAGE_GUIDE_ROWS.map(({ message, content, rate, condition }, index) => ({
    key: String(index),
    cells: [
      externalLink(message, `${copterDocs("logmessages")}#${message.toLowerCase()}`),
      content,
      rate,
      condition,
      ...guideBitColumns(condition),
    ],
  }))
  const modal = openModal({
    id: GUIDE_ID,
    title: "日志记录内容与速率",
    className: "log-guide",
    body: html`
      <p>下表列出多旋翼的常见日志消息、记录频率，以及启用它们的 <code>LOG_BITMASK</code> 选项。点击消息名可打开官方字段文档；本说明可离线阅读。</p>
      <p><code>SCHED_LOOP_RATE</code> 是飞控主循环频率。例如主循环为 400 Hz 时，÷ 2、÷ 4、÷ 8 分别为 200、100、50 Hz。“—” 表示没有单独的日志位；事件触发的记录没有固定频率。</p>
      ${dataTable("日志消息", COLUMNS, rows)}
      <p>消息仅在相关设备、功能和飞行模式启用时出现。实际频率还取决于固件版本、记录频率限制、设备更新率和存储负载。</p>
      <p>${externalLink("ArduPilot 日志说明 ↗", copterDocs("common-logs"))}</p>`,
    foot: html`<button type="button" class="button" data-close aria-label="关闭记录说明">关闭</button>`,
    // Passing `modal.close` itself lets the listener be found again for removal; an arrow function
    // around it would not match. Without the removal, a signal that outlives the dialog would hold
    // on to it.
    onClosed: () => signal.removeEventListener("abort", modal.close),
  })
  signal.addEventListener("abort", modal.close)
}
