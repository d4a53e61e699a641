// What the page kit publishes on the page's global object. The shell sets these once, at start-up.
import type { Dialogs } from "../contracts/pages"
import type { ParameterHelp } from "./parameterHelp"
import type { corvanePatchHTML as patch } from "./patch"

declare global {
  var corvanePatchHTML: typeof patch | undefined
  var corvaneDialogs: Dialogs | undefined
  var corvaneParameterHelp: ParameterHelp | undefined
}
