// The reconnect that follows a screen's reboot. The frame is told, so that the end of the link counts as no loss, and
// the page stays.

/** A vehicle may go on speaking while it saves its parameters. A heartbeat of that time would pass for its return. */
const GOING_DOWN_MS = 700

export async function reconnectAfterReboot(onAttempt?: (attempt: number) => void): Promise<void> {
  const live = globalThis.corvaneLive
  if (!live) throw new Error("当前客户端未提供自动重连。")
  // Begins only after the frame has heard of it.
  const isBack = Promise.resolve().then(() => live.reconnectLastLink(onAttempt, GOING_DOWN_MS))
  dispatchEvent(new CustomEvent("corvane:vehicle-restarting", { detail: isBack }))
  await isBack
}
