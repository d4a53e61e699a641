// The frame around every page, alive: it follows the link and the vehicle, draws its regions, and decides
// which page is shown. Everything that it shows is computed from the present state; drawing a region that
// hasn't changed costs one comparison of texts.

import { ListenerSet } from "../basics/ListenerSet"
import type { DesignPreviewData, OverviewSnapshot, PageView, SnapshotSource } from "../contracts/pages"
import type { Scheduler } from "../contracts/Scheduler"
import { watchWorkbook, workbookState } from "../metadata/workbookData"
import { html } from "../ui/html"
import { notice } from "../ui/parts/layout"
import { corvanePatchHTML } from "../ui/patch"
import type { CorvaneLive } from "./facade"
import { connectionTools } from "./frame/connectionTools"
import { flightModeChip } from "./frame/flightMode"
import { findRegions, type Regions } from "./frame/frame"
import { type NoticeLine, noticeFor } from "./frame/notices"
import { describeParameters } from "./frame/parameterStatus"
import { statusBar } from "./frame/statusBar"
import { statusStrip } from "./frame/statusStrip"
import { ConnectionBar } from "./link/ConnectionBar"
import type { EndpointWords } from "./link/EndpointDialog"
import { renderNavigation } from "./navigation/markup"
import { PageRouter } from "./navigation/PageRouter"
import {
  offeredEntries,
  type PageId,
  pageAfterLinkChange,
  pageStillOffered,
  type Situation,
} from "./navigation/table"

export type ShellOptions = {
  readonly live: CorvaneLive
  readonly scheduler: Scheduler
  readonly screens: ReadonlyMap<PageId, PageView>
  /** The names of the pages that could not be loaded. */
  readonly brokenPages: readonly string[]
  readonly firstPage: PageId
  readonly words?: ShellWords
}

/** What the design preview says in place of the application's own words. */
export type ShellWords = {
  readonly notice: () => NoticeLine | undefined
  readonly vehicle: (overview: OverviewSnapshot) => string
  readonly endpoint: EndpointWords
}

export type ShellSnapshot = { readonly linkUp: boolean; readonly expert: boolean }

export class AppShell implements SnapshotSource<ShellSnapshot> {
  readonly bar: ConnectionBar
  readonly #live: CorvaneLive
  readonly #regions: Regions
  readonly #router: PageRouter
  readonly #words: ShellWords | undefined
  readonly #brokenPages: readonly string[]
  readonly #listeners = new ListenerSet<void>()
  #snapshot: ShellSnapshot = { linkUp: false, expert: false }
  #overview: OverviewSnapshot | undefined
  /** The last one that was connected, so that its restart takes no page out of the navigation. */
  #vehicle: string | undefined
  #labels: DesignPreviewData | undefined
  #messagesOpen = false

  constructor(options: ShellOptions) {
    const { live, scheduler, screens } = options
    this.#live = live
    this.#words = options.words
    this.#brokenPages = options.brokenPages
    this.#regions = findRegions(document)
    this.#router = new PageRouter(this.#regions.content, screens, options.firstPage)
    this.bar = new ConnectionBar({
      live,
      scheduler,
      endpointWords: options.words?.endpoint,
      onState: () => this.#onLinkState(),
      onChange: () => this.#drawFrame(),
    })
  }

  readonly getSnapshot = (): ShellSnapshot => this.#snapshot
  readonly subscribe = (listener: () => void): (() => void) => this.#listeners.add(listener)

  /** Nothing connects by itself. */
  start(): void {
    const { overview, parameterReading, networkConfiguration, flightPlanner } = this.#live
    this.#listen()
    overview.subscribe(() => this.#onOverviewSnapshot(overview.getSnapshot()))
    parameterReading.subscribe(() => this.#drawFrame())
    this.#live.firmware.subscribe(() => this.#drawFrame())
    this.#live.turningMotors.subscribe(() => this.#drawFrame())
    this.#live.vehicleRestart.subscribe(() => this.#drawFrame())
    this.#live.receiver.armingBlock.subscribe(() => this.#drawFrame())
    this.#live.tlogRecording.subscribe(() => this.#drawFrame())
    flightPlanner.subscribe(() => this.#drawStrip())
    networkConfiguration.subscribe(() => this.#leaveClosedPage())
    watchWorkbook(() => this.#drawFrame())
    const { calibration, logRecording } = this.#live
    // It holds the page, keeps the vehicle's pages listed, and may let go of them without a link.
    this.#drawOnChange(calibration, () => calibration.locked())
    this.#drawOnChange(logRecording, () => logRecording.hasUnsaved)
    this.#live.setExpertMode(false)
    this.#show(this.#router.page)
    this.#drawFrame()
    this.bar.start()
    void this.#loadShellMetadata()
  }

  /** Goes to a page, unless another one must not be left. Whoever has an armed vehicle can't wait for that. */
  readonly open = (page: PageId): void => {
    if (!this.#router.mayLeaveFor(page) && !this.#overview?.identity.armed) return
    this.#show(page)
    // Also when that page is shown already.
    this.#regions.main.scrollTop = 0
    this.bar.link.dismissTrouble()
    this.#live.vehicleRestart.dismiss()
    this.#drawFrame()
    this.#regions.main.focus({ preventScroll: true })
  }

  readonly requestConnect = (): void => this.bar.requestConnect()

  // ---- What happens

  #onOverviewSnapshot(overview: OverviewSnapshot): void {
    const before = this.#vehicle
    this.#overview = overview
    if (overview.connected) this.#vehicle = overview.identity.vehicle
    this.bar.link.hearOverview(overview)
    if (this.#vehicle !== before) this.#leaveClosedPage()
    else this.#drawFrame()
  }

  #onLinkState(): void {
    const wasUp = this.#snapshot.linkUp
    const linkUp = this.bar.link.isUp
    this.#snapshot = { ...this.#snapshot, linkUp }
    // The messages stand in the status bar only while a vehicle is there, and come back folded.
    this.#messagesOpen = false
    // Through a restart it stays up, and so does the page.
    if (!wasUp || !linkUp) this.#show(pageAfterLinkChange(this.#router.page, this.#situation()))
    this.#drawFrame()
    this.#listeners.tell()
  }

  #setExpert(expert: boolean): void {
    this.#snapshot = { ...this.#snapshot, expert }
    this.#live.setExpertMode(expert)
    // A page that stays draws itself again: it may offer more now, or less.
    this.#show(pageStillOffered(this.#router.page, this.#situation()))
    this.#drawFrame()
    this.#listeners.tell()
  }

  /** The vehicle or its network settings have changed: the page may no longer be offered. */
  #leaveClosedPage(): void {
    const page = pageStillOffered(this.#router.page, this.#situation())
    if (page !== this.#router.page) this.#show(page)
    this.#drawFrame()
  }

  /** For sources that tell far more often than the frame shows anything of it. */
  #drawOnChange(source: Pick<SnapshotSource<unknown>, "subscribe">, read: () => boolean): void {
    let before = read()
    source.subscribe(() => {
      if (read() === before) return
      before = !before
      this.#drawFrame()
    })
  }

  async #loadShellMetadata(): Promise<void> {
    this.#labels = await this.#live.loadMetadata()
    this.#drawFrame()
  }

  #listen(): void {
    const { navigation, tools, content, statusBar } = this.#regions
    navigation.addEventListener("click", event => {
      const entry = event.target instanceof Element ? event.target.closest("[data-page]") : null
      if (entry instanceof HTMLElement) this.open(entry.dataset.page as PageId)
    })
    tools.addEventListener("change", event => {
      const control = event.target
      if (control instanceof HTMLInputElement && control.id === "expert") this.#setExpert(control.checked)
    })
    this.bar.listen(tools)
    content.addEventListener("click", event => {
      if (event.target instanceof Element && event.target.closest("#open-firmware")) this.open("firmware")
    })
    statusBar.addEventListener("click", event => {
      if (event.target instanceof Element && event.target.closest("#firmware-update")) this.open("firmware")
      const button = event.target instanceof Element ? event.target.closest("#parameter-read-action") : null
      const reading = this.#live.parameterReading
      if (!button) return
      if (reading.getSnapshot().busy) reading.cancel()
      else void reading.read(true)
    })
    statusBar.addEventListener(
      "toggle",
      event => {
        if (!(event.target instanceof HTMLDetailsElement)) return
        this.#messagesOpen = event.target.open
        this.#drawFrame()
      },
      true,
    )
  }

  // ---- What is shown

  #situation(): Situation {
    return {
      linkUp: this.#snapshot.linkUp,
      expert: this.#snapshot.expert,
      vehicle: this.#vehicle,
      network: this.#live.networkConfiguration.getSnapshot().supported,
      calibrating: this.#router.isLocked("calibration"),
      keeps: page => this.#router.outlivesLink(page),
      isLoaded: page => this.#router.has(page),
    }
  }

  #show(page: PageId): void {
    const isNew = page !== this.#router.page
    this.#router.show(page)
    if (!isNew) return
    this.#regions.main.scrollTop = 0
    this.#live.pageShown(page)
  }

  /** Drawn by itself too: the flight planner speaks ten times a second. */
  #drawStrip(): void {
    const { strip } = this.#regions
    const overview = this.#snapshot.linkUp ? this.#overview : undefined
    strip.hidden = !overview
    if (!overview) return
    corvanePatchHTML(
      strip,
      statusStrip(overview, flightModeChip(this.#live.flightPlanner.getSnapshot(), overview)),
    )
  }

  #drawFrame(): void {
    const { tools, navigation, notice: noticeLine, statusBar: bottom } = this.#regions
    const { link } = this.bar
    const overview = this.#overview
    const { linkUp, expert } = this.#snapshot
    this.#drawStrip()
    corvanePatchHTML(tools, connectionTools({ ...this.bar.facts(), expert }))
    corvanePatchHTML(
      navigation,
      renderNavigation(offeredEntries(this.#situation()), this.#router.page, linkUp),
    )
    const workbook = workbookState()
    const line =
      this.#words?.notice() ??
      noticeFor({
        armingBlocked: this.#live.receiver.armingBlock.isLeft && this.#router.page !== "receiver",
        // The motor screen has its own line for it, below a stop button that nothing may move.
        motorsMayTurn: this.#live.turningMotors.isStopOverdue && this.#router.page !== "outputs",
        recordingUnsaved: this.#router.page !== "logs" && this.#router.outlivesLink("logs"),
        link: link.state,
        massStorage: link.massStorage,
        failure: link.failure,
        refusal: link.refusal,
        silent: overview?.silent ?? false,
        restartMissed: this.#live.vehicleRestart.getSnapshot().isMissed,
        brokenPages: this.#brokenPages,
        referenceFailure: workbook.phase === "failed" ? workbook.reason : "",
        labelsFailed: this.#labels?.translationStatus === "error",
      })
    corvanePatchHTML(noticeLine, line ? notice(line.text, line) : html``)
    if (!line) this.bar.offerNaming()
    corvanePatchHTML(
      bottom,
      statusBar({
        link: link.state,
        simulated: this.#live.isSimulated(),
        version: this.#live.appVersion,
        overview,
        describeVehicle: this.#words?.vehicle,
        parameters: describeParameters(this.#live.parameterReading.getSnapshot()),
        firmwareUpdate: this.#live.firmware.getSnapshot().update,
        messagesOpen: this.#messagesOpen,
      }),
    )
  }
}
