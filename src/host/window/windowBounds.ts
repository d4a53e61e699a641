// Where the window of a page stands on the screen, and whether it is minimised.
import type { Protocol } from "../../../node_modules/playwright-core/types/protocol"
import type { DevToolsSession } from "./DevToolsPipe"

export async function windowBounds(page: DevToolsSession): Promise<Protocol.Browser.Bounds> {
  return (await page.send("Browser.getWindowForTarget")).bounds
}

/** What is left out stays. A state can't be set together with a place or a size. */
export async function setWindowBounds(page: DevToolsSession, bounds: Protocol.Browser.Bounds): Promise<void> {
  const { windowId } = await page.send("Browser.getWindowForTarget")
  await page.send("Browser.setWindowBounds", { windowId, bounds })
}
