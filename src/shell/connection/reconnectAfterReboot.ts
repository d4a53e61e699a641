// The reconnect that follows a screen's reboot, as the user is to see it: the end of the link is no loss, and it
// is over only when the shell shows the vehicle again. Any earlier, the shell would take the vehicle for a new one
// and leave the page for the overview.
import { withDeadline } from "../../basics/deadlines"
import { browserScheduler } from "../../runtime/browserScheduler"

/** A vehicle may go on speaking while it saves its parameters. A heartbeat of that time would pass for its return. */
const GOING_DOWN_MS = 700
const SHOWN_WITHIN_MS = 3000

export async function reconnectAfterReboot(onAttempt?: (attempt: number) => void): Promise<void> {
  const live = globalThis.corvaneLive
  if (!live) throw new Error("当前客户端未提供自动重连。")
  dispatchEvent(new Event("corvane:link-released"))
  await live.reconnectLastLink(onAttempt, GOING_DOWN_MS)
  const { overview } = live
  let stopWatching = () => {}
  const shown = new Promise<void>(resolve => {
    const look = () => overview.getSnapshot().connected && resolve()
    stopWatching = overview.subscribe(look)
    look()
  })
  const failure = "自动重连未成功，请检查连接并手动重连。"
  await withDeadline(shown, browserScheduler, SHOWN_WITHIN_MS, failure).finally(stopWatching)
}
