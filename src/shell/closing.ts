// What happens when the window closes. Each controller says for itself what it holds that ends with the window. A motor
// that turns on the bench is stopped first, and the user is asked only if its stop stays without an answer; a flight plan
// that nobody has saved is asked about at once. A connected vehicle is no reason to ask: a pilot who wants to leave is let
// go, and the link ends as with a disconnect.
import type { Held, Holder } from "../contracts/pages"
import { dialogs } from "../ui/dialogs"

/** Whoever has a `held` is asked, so a new controller needs no word here. */
const heldBy = (controllers: object): readonly Held[] =>
  Object.values(controllers)
    .filter(isHolder)
    .map(controller => controller.held())

const isHolder = (controller: unknown): controller is Holder =>
  typeof (controller as Partial<Holder> | undefined)?.held === "function"

/** Empty when the page may go without a question. Otherwise a line for each loss: one must not hide another. */
export const reasonAgainstClosing = (controllers: object): string =>
  heldBy(controllers)
    .flatMap(({ closing = [] }) => closing)
    .join("\n")

/** Begins at once, as an ordinary browser's question then stops the page. */
export const releaseAll = (controllers: object): Promise<unknown> =>
  Promise.allSettled(heldBy(controllers).map(({ release }) => release?.()))

/** Empty when an update may restart the application. */
export function reasonAgainstUpdate(controllers: object): string {
  const held = heldBy(controllers).find(({ restart, closing }) => restart || closing)
  return held?.restart ?? held?.closing ?? ""
}

/** The host calls this in place of the browser's own question, behind which no heartbeat would leave the page. */
export async function confirmClosing(controllers: object): Promise<boolean> {
  await releaseAll(controllers)
  const reason = reasonAgainstClosing(controllers)
  if (!reason) return true
  // Only one question can be open. Whoever closes the window has done with the other one.
  dialogs.cancel()
  return dialogs.confirm(reason, { title: "关闭窗口？", confirmLabel: "仍要关闭" })
}
