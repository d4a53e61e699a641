// Puts the shell, a pretended session and the preview bar together.
import type { OverviewLabels, PageView } from "../../contracts/pages"
import type { Scheduler } from "../../contracts/Scheduler"
import { createOverviewScreen } from "../../screens/overview/OverviewScreen"
import { createScreen, html, notice, pageHead } from "../../ui/kit"
import { corvanePatchHTML } from "../../ui/patch"
import { AppShell } from "../AppShell"
import { Appearance } from "../appearance/Appearance"
import { backgroundStore } from "../appearance/backgroundStore"
import { createConnection } from "../connection/createConnection"
import { createControllers } from "../controllers"
import { APP_VERSION, type CorvaneLive, createFacade } from "../facade"
import { shellFrame } from "../frame/frame"
import { NAVIGATION, type PageId } from "../navigation/table"
import { createDocsPage } from "../pages/docs"
import { createSettingsPage } from "../pages/settings"
import type { DesignData } from "./designData"
import { PreviewSession } from "./PreviewSession"
import { linkKindsOf, previewBar } from "./previewBar"
import { DOCS_WORDS, NO_MESSAGES, shellWords } from "./previewWords"
import { linkStateOf, type Scenario } from "./scenarios"

/**
 * Lets the pages be built when the server gave no data.
 */
const NO_LABELS: OverviewLabels = { fields: [], checks: [], identityLabels: {} }

export function startPreview(data: DesignData | undefined, scheduler: Scheduler): void {
  // Replaces the whole body, so a second call starts from a new frame and a new bar. The bar is
  // found below as the last element, so nothing may follow it in this template.
  document.body.innerHTML = String(
    html`${shellFrame(APP_VERSION)}<aside class="preview-bar" aria-label="设计评审工具"></aside>`,
  )
  const bar = document.body.lastElementChild as HTMLElement
  const session = new PreviewSession(data, scheduler)
  let client = "web"
  // The pages need the shell and the shell needs this map, so it is handed over empty and filled
  // by addPages before the shell starts.
  const screens = new Map<PageId, PageView>()
  const shell = new AppShell({
    live: pretendedFacade(session, () => client),
    scheduler,
    screens,
    brokenPages: [],
    firstPage: "docs",
    words: shellWords(session, data !== undefined),
  })
  addPages(screens, shell, session, data ?? NO_LABELS)

  const drawBar = () => {
    // The link may have moved on by itself: a failure ends after three seconds.
    const { state } = shell.bar.link
    // While the link is neither connected nor restarting, its state is itself the name of a
    // scenario. So after "failed" the bar moves on to "offline" by itself, whatever the session
    // was last told to show.
    corvanePatchHTML(
      bar,
      previewBar(client, state === "connected" || state === "restarting" ? session.scenario : state),
    )
  }
  // Session and link are set together: "armed" goes to the session as it is, and to the link as
  // "connected".
  const show = (scenario: Scenario) => {
    session.show(scenario)
    shell.bar.link.setLinkState(linkStateOf(scenario))
  }
  // Both listeners sit on the bar itself, since its content is patched at every redraw.
  bar.addEventListener("change", ({ target }) => {
    if (!(target instanceof HTMLSelectElement)) return
    if (target.id === "scenario") return show(target.value as Scenario)
    // Any select other than the scenario is taken for the client; a third one would need its own
    // test. The client is set before settleChoice, because the kinds of link depend on it.
    client = target.value
    shell.bar.settleChoice()
  })
  bar.addEventListener("click", ({ target }) => {
    if (target instanceof Element && target.closest("#replay-connect")) shell.requestConnect()
  })
  shell.start()
  // The bar shows both the link and the session, so a change in either redraws it.
  shell.subscribe(drawBar)
  session.subscribe(drawBar)
  drawBar()
}

/** Its controllers never meet a vehicle. */
function pretendedFacade(session: PreviewSession, client: () => string): CorvaneLive {
  // The later entries win: the session takes the place of the overview controller, and its connect
  // and disconnect replace those of the connection.
  const controllers = createControllers()
  return createFacade(
    { ...controllers, overview: session },
    {
      ...createConnection(controllers),
      // Asks for the client at each call, so a new choice in the bar counts at once.
      transports: () => linkKindsOf(client()),
      connect: session.connect,
      disconnect: session.disconnect,
      isSimulated: () => true,
    },
  )
}

function addPages(
  screens: Map<PageId, PageView>,
  shell: AppShell,
  overview: PreviewSession,
  labels: OverviewLabels,
): void {
  const elsewhere = notice("此页面需要连接飞控或模拟连接，请在应用中查看。", { title: "设计预览" })
  // Every page first gets the same placeholder; the three that work here then overwrite theirs.
  // Setting them before this loop would lose them.
  for (const { id, label } of NAVIGATION) {
    screens.set(id, createScreen({ follow: [], draw: () => html`${pageHead(label, "PREVIEW")}${elsewhere}` }))
  }
  screens.set(
    "overview",
    createOverviewScreen({ overview, labels, isSimulated: () => true, noMessages: NO_MESSAGES }),
  )
  screens.set(
    "docs",
    createDocsPage({
      link: shell,
      openOverview: () => shell.open("overview"),
      requestConnect: shell.requestConnect,
      words: DOCS_WORDS,
    }),
  )
  screens.set(
    "settings",
    createSettingsPage({
      appearance: new Appearance(document.documentElement, backgroundStore),
      version: APP_VERSION,
      mapSettings: () => undefined,
      checkForUpdates: undefined,
      openFirmware: () => undefined,
    }),
  )
}
