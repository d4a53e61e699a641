// Who may ask for what. Only the top frame of a window that the host opened has a bridge at all, so what is left to
// check is which window it is, and whether it still shows the page that it was opened for.
import type { BridgeSender } from "./BridgeSender"

export const isMainWindow = ({ window }: BridgeSender): boolean => window.bridge === "nimbrelDesktop"

/** The fragment doesn't count: a link within the page changes it. */
export const isAtOwnAddress = ({ window }: BridgeSender): boolean =>
  withoutFragment(window.currentAddress()) === withoutFragment(window.address)

export function requireMainWindow(sender: BridgeSender, refusal: string): void {
  if (!isMainWindow(sender)) throw new Error(refusal)
}

/** Puts a check of the sender before the services that are handed to the result. */
export function onlyFor(isAllowed: (sender: BridgeSender) => boolean, refusal: string) {
  return <Args extends unknown[], Answer>(serve: (sender: BridgeSender, ...args: Args) => Promise<Answer>) =>
    async (sender: BridgeSender, ...args: Args): Promise<Answer> => {
      if (!isAllowed(sender)) throw new Error(refusal)
      return serve(sender, ...args)
    }
}

const withoutFragment = (address: string): string => address.replace(/#.*$/s, "")
