// A question about one vehicle must never be answered for another.
import type { ConfirmOptions } from "../contracts/pages"
import type { VehicleChange } from "../parameters/propellers/canMoveMotors"
import type { PropellerQuestion } from "../parameters/propellers/PropellerQuestion"
import { dialogs } from "../ui/dialogs"
import type { Screen } from "../ui/kit"

type Followed = { readonly onVehicleLost: (listener: () => void) => () => void }
type Asking = Followed & Partial<Pick<PropellerQuestion, "askAlong">>

/**
 * Hands the dialog a signal that takes it back when the screen is left, the link ends, or the vehicle restarts or falls
 * silent.
 */
export async function askInSession<Answer>(
  controller: Followed,
  screen: Pick<Screen, "left">,
  ask: (signal: AbortSignal) => Promise<Answer>,
): Promise<Answer> {
  const lost = new AbortController()
  const stopWatching = controller.onVehicleLost(() => lost.abort())
  try {
    return await ask(AbortSignal.any([screen.left(), lost.signal]))
  } finally {
    stopWatching()
  }
}

export type ChangeQuestion = ConfirmOptions & { readonly change?: VehicleChange }

/** `screen.ask` for whatever would change the vehicle. With a `change`, it asks about the propellers where needed. */
export function confirmInSession(
  controller: Asking,
  screen: Pick<Screen, "left">,
  question: string,
  { change, ...options }: ChangeQuestion = {},
): Promise<boolean> {
  const ask = (text: string) =>
    askInSession(controller, screen, signal => dialogs.confirm(text, { ...options, signal }))
  return change && controller.askAlong ? controller.askAlong(change, question, ask) : ask(question)
}

export type PlanQuestion = {
  readonly title: string
  readonly lines: readonly string[]
  /** The parameters among what would be written. */
  readonly ids: readonly string[]
  /** Plain data: all that would be written. */
  readonly planNow: () => unknown
}

/** Asks whether to write. A yes counts only for the plan that was shown: for another it fails. */
export async function confirmPlan(
  controller: Asking,
  screen: Pick<Screen, "left">,
  { title, lines, ids, planNow }: PlanQuestion,
): Promise<boolean> {
  const shown = JSON.stringify(planNow())
  const options = { title, confirmLabel: "写入飞控", change: ids }
  const confirmed = await confirmInSession(controller, screen, lines.join("\n"), options)
  if (confirmed && JSON.stringify(planNow()) !== shown) throw new Error("配置或连接已变化，请重新确认。")
  return confirmed
}
