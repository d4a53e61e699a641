// What the page kit publishes on the page's global object. The shell sets these once, at start-up.
import type { Dialogs } from "../contracts/pages"
import type { drawCorvaneAttitude as drawAttitude } from "./attitudeDial"
import type { ParameterHelp } from "./parameterHelp"
import type { corvanePatchHTML as patch } from "./patch"

declare global {
  var corvanePatchHTML: typeof patch | undefined
  var drawCorvaneAttitude: typeof drawAttitude | undefined
  var corvaneDialogs: Dialogs | undefined
  var corvaneParameterHelp: ParameterHelp | undefined
}
