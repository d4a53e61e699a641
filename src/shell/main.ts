// The start of the interface. It runs once: it puts the frame in place, installs what all pages share, builds
// every controller, publishes `corvaneLive`, loads the screens, and starts the shell. Nothing that it builds
// is ever torn down, and nothing connects to a vehicle by itself.
import "../ui/styles/index.css"
import "./styles/index.css"
import { loadWorkbook } from "../metadata/workbookData"
import { browserScheduler } from "../runtime/browserScheduler"
import { createMapSettingsForm } from "../screens/mapSettings/MapSettingsForm"
import { drawCorvaneAttitude } from "../ui/attitudeDial"
import { dialogs } from "../ui/dialogs"
import { installKeyboard } from "../ui/keyboard"
import { installParameterHelp } from "../ui/parameterHelp"
import { corvanePatchHTML } from "../ui/patch"
import { installSearchableSelects } from "../ui/searchableSelect"
import { installSecondClickGuard } from "../ui/secondClick"
import { installTypingGuard } from "../ui/typedText"
import { installUpdateDialog } from "../ui/updatePrompt"
import { paintWorkspaceTexture } from "../ui/workspaceTexture"
import { AppShell } from "./AppShell"
import { Appearance } from "./appearance/Appearance"
import { backgroundStore } from "./appearance/backgroundStore"
import { reasonAgainstClosing, releaseAll } from "./closing"
import { createConnection } from "./connection/createConnection"
import { createControllers } from "./controllers"
import { APP_VERSION, type CorvaneLive, createFacade } from "./facade"
import { shellFrame } from "./frame/frame"
import type { PageId } from "./navigation/table"
import { loadPageModules } from "./pageModules"
import { createDocsPage } from "./pages/docs"
import { createSettingsPage } from "./pages/settings"
import { createBrowserPlatform } from "./platform/createBrowserPlatform"

const appearance = new Appearance(document.documentElement, backgroundStore)
document.body.innerHTML = String(shellFrame(APP_VERSION))
installSecondClickGuard()
installTypingGuard()
installParameterHelp()
installSearchableSelects()
installKeyboard()
paintWorkspaceTexture()
installUpdateDialog(globalThis.nimbrelDesktop?.updates)
globalThis.corvanePatchHTML = corvanePatchHTML
globalThis.corvaneDialogs = dialogs
globalThis.drawCorvaneAttitude = drawCorvaneAttitude
globalThis.corvaneMapSettingsUI = createMapSettingsForm()

const platform = createBrowserPlatform()
const controllers = createControllers(platform)
addEventListener("beforeunload", event => {
  // An ordinary browser then asks in its own words. In the desktop window the host has us ask.
  if (reasonAgainstClosing(controllers)) event.preventDefault()
  void releaseAll(controllers)
})

const live = createFacade(controllers, createConnection(controllers, platform))
globalThis.corvaneLive = live
// A window that closes or reloads ends its link as a disconnect does: motors stop, and last words are said.
addEventListener("pagehide", () => void live.disconnect(false, true))
void startShell(live)
// The window does not wait for it: until it is there, and if it fails, writing parameters is blocked and says why.
void loadWorkbook()
void appearance.restorePicture()

async function startShell(live: CorvaneLive): Promise<void> {
  const { views, broken } = await loadPageModules(live)
  const openPage = (page: PageId) => () => shell.open(page)
  views.set(
    "docs",
    createDocsPage({
      link: { getSnapshot: () => shell.getSnapshot(), subscribe: listener => shell.subscribe(listener) },
      openOverview: openPage("overview"),
      requestConnect: () => shell.requestConnect(),
    }),
  )
  views.set(
    "settings",
    createSettingsPage({
      appearance,
      version: APP_VERSION,
      mapSettings: () => globalThis.corvaneMapSettingsUI,
      checkForUpdates: live.checkForUpdates,
      openFirmware: () => (views.has("firmware") ? openPage("firmware") : undefined),
    }),
  )
  const wanted = location.hash === "#feedback" && views.has("feedback") ? "feedback" : "docs"
  const shell = new AppShell({
    live,
    scheduler: browserScheduler,
    screens: views,
    brokenPages: broken,
    firstPage: wanted,
  })
  shell.start()
}
