// A question about one vehicle must never be answered for another.
import { dialogs } from "../ui/dialogs"
import type { Screen } from "../ui/kit"

type Sessions = { readonly onNewSession: (listener: () => void) => () => void }

/** Hands the dialog a signal that takes it back when the screen is left, the link ends or the vehicle restarts. */
export async function askInSession<Answer>(
  controller: Sessions,
  screen: Pick<Screen, "left">,
  ask: (signal: AbortSignal) => Promise<Answer>,
): Promise<Answer> {
  const ended = new AbortController()
  const stopWatching = controller.onNewSession(() => ended.abort())
  try {
    return await ask(AbortSignal.any([screen.left(), ended.signal]))
  } finally {
    stopWatching()
  }
}

export type PlanQuestion = {
  readonly title: string
  readonly lines: readonly string[]
  /** Plain data: all that would be written. */
  readonly planNow: () => unknown
}

/** Asks whether to write. A yes counts only for the plan that was shown: for another it fails. */
export async function confirmPlan(
  controller: Sessions,
  screen: Pick<Screen, "left">,
  { title, lines, planNow }: PlanQuestion,
): Promise<boolean> {
  const shown = JSON.stringify(planNow())
  const confirmed = await askInSession(controller, screen, signal =>
    dialogs.confirm(lines.join("\n"), { title, confirmLabel: "写入飞控", signal }),
  )
  if (confirmed && JSON.stringify(planNow()) !== shown) throw new Error("配置或连接已变化，请重新确认。")
  return confirmed
}
