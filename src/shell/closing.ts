// Work that must not be cut, and that ends with the page. A connected vehicle is no such work: a pilot who wants to
// leave is let go, and the link ends as with a disconnect.
import { mayStillRead } from "../screens/can/busRules"
import { dialogs } from "../ui/dialogs"
import type { Controllers } from "./controllers"

type Working = Pick<Controllers, "firmware" | "canWorkbench" | "tlogRecording">

/** Empty when the page may go without a question. */
export function reasonAgainstClosing(controllers: Working): string {
  if (controllers.firmware.getSnapshot().busy)
    return "固件操作正在进行。现在关闭，设备可能无法启动，需要重新刷写。"
  const { bus, now } = controllers.canWorkbench.getSnapshot()
  if (mayStillRead(bus.firmwareUpdate, now))
    return "正在升级 CAN 节点固件。现在关闭，节点会停留在引导程序中。"
  return hasUnsavedRecording(controllers) ? "tlog 记录尚未保存。现在关闭，记录会丢失。" : ""
}

/** The host calls this in place of the browser's own question, behind which no heartbeat would leave the page. */
export async function confirmClosing(controllers: Working): Promise<boolean> {
  const reason = reasonAgainstClosing(controllers)
  if (!reason) return true
  // Only one question can be open. Whoever closes the window has done with the other one.
  dialogs.cancel()
  return dialogs.confirm(reason, { title: "关闭窗口？", confirmLabel: "仍要关闭" })
}

export function hasUnsavedRecording({ tlogRecording }: Pick<Controllers, "tlogRecording">): boolean {
  const { active, bytes, busy } = tlogRecording.getSnapshot()
  return active || bytes > 0 || busy
}
