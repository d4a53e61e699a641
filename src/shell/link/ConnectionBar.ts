// Turns the user's choices in the top bar into connects and disconnects, and remembers, as long as the page
// lives, where each kind of link leads.
import type { Cancellable, Scheduler } from "../../contracts/Scheduler"
import type { LinkSettings } from "../connection/operations"
import type { CorvaneLive } from "../facade"
import type { ConnectionFacts } from "../frame/connectionTools"
import { EndpointDialog, type EndpointWords } from "./EndpointDialog"
import { LinkMachine } from "./LinkMachine"
import {
  isDesktopPort,
  kindOf,
  type LinkChoice,
  linkChoices,
  needsAddress,
  type PortListing,
  sameListing,
  settingsFor,
  settledChoice,
} from "./linkChoices"
import { isOpen } from "./linkState"

export type ConnectionBarPorts = {
  readonly live: CorvaneLive
  readonly scheduler: Scheduler
  readonly endpointWords?: EndpointWords | undefined
  readonly onState: () => void
  readonly onChange: () => void
}

const LOOK_AGAIN_MS = 2000

export class ConnectionBar {
  readonly link: LinkMachine
  readonly #live: CorvaneLive
  readonly #onChange: () => void
  readonly #scheduler: Scheduler
  readonly #endpointWords: EndpointWords | undefined
  readonly #saved = new Map<string, LinkSettings>()
  /** On the desktop the host lists the serial ports. */
  #listing: PortListing | undefined
  #pendingListing: Promise<void> | undefined
  #nextLook: Cancellable | undefined
  /** The chosen kind of link, or on the desktop a port: "serial:COM7". */
  #choice = ""
  #dialog: EndpointDialog | undefined

  constructor({ live, scheduler, endpointWords, onState, onChange }: ConnectionBarPorts) {
    this.#endpointWords = endpointWords
    this.#live = live
    this.#onChange = onChange
    this.#scheduler = scheduler
    this.#listing = live.desktop ? { ports: [], error: "", listed: false } : undefined
    this.link = new LinkMachine({
      connect: live.connect,
      disconnect: live.disconnect,
      scheduler,
      onState,
      onChange,
    })
    this.#choice = settledChoice(this.#choices(), this.#listing, "")
  }

  start(): void {
    void this.#refreshSerialPorts()
  }

  facts(): Omit<ConnectionFacts, "expert"> {
    const { state } = this.link
    const idle = state === "offline" || state === "lost"
    // A browser's connected port can still be renamed.
    const renames = state === "connected" && this.#choice === "serial"
    return {
      link: state,
      choices: this.#choices(),
      chosen: this.#choice,
      canConnect: !idle || this.#isChoiceUsable(),
      canSet: !isOpen(state) || renames,
    }
  }

  listen(tools: HTMLElement): void {
    const refresh = () => void this.#refreshSerialPorts()
    const isList = (event: Event) => event.target instanceof Element && event.target.id === "transport"
    tools.addEventListener("click", event => {
      const button = event.target instanceof Element ? event.target.closest("button") : null
      if (button?.id === "connect") this.#press()
      if (button?.id === "endpoint-button") this.openEndpointDialog(false)
    })
    tools.addEventListener("change", event => {
      if (!(event.target instanceof HTMLSelectElement) || !isList(event)) return
      this.#choice = event.target.value
      this.#onChange()
    })
    tools.addEventListener("focusin", event => isList(event) && refresh())
    tools.addEventListener("pointerdown", event => isList(event) && refresh())
    addEventListener("focus", refresh)
    addEventListener("corvane:link-released", () => this.link.hearRelease())
    addEventListener("corvane:vehicle-restarting", event => {
      if (event instanceof CustomEvent) void this.link.hearRestart(event.detail)
    })
    addEventListener("corvane:mass-storage-accepted", event => {
      const text = event instanceof CustomEvent ? event.detail : undefined
      if (typeof text === "string") this.link.hearMassStorage(text)
    })
  }

  #press(): void {
    const { state } = this.link
    if (state === "offline" || state === "lost") this.requestConnect()
    else void this.link.end()
  }

  requestConnect(): void {
    if (!this.#isChoiceUsable()) return
    if (needsAddress(this.#choice) && !this.#saved.has(this.#choice)) this.openEndpointDialog(true)
    else this.#startConnect()
  }

  #startConnect(): void {
    const settings = settingsFor(this.#choice, this.#saved.get(this.#choice))
    void this.link.connect(kindOf(this.#choice), settings)
  }

  openEndpointDialog(connectAfterSave: boolean, firstBinding = false): void {
    const choice = this.#choice
    this.#dialog?.close()
    this.#dialog = new EndpointDialog(
      {
        choice,
        label: this.#choices().find(({ value }) => value === choice)?.label ?? "",
        saved: this.#saved.get(choice),
        connected: this.link.isUp,
        connectAfterSave,
        firstBinding,
        words: this.#endpointWords,
      },
      {
        serial: this.#live,
        onSaved: (settings, connect) => {
          if (settings) this.#saved.set(choice, settings)
          if (connect) this.#startConnect()
          this.#onChange()
        },
        onClosed: () => {
          this.#dialog = undefined
        },
      },
    )
  }

  /** A browser's port has no name of its own: asks for one, once, when nothing else needs the user. */
  offerNaming(): void {
    const browserPort = !this.#live.desktop && this.#choice === "serial"
    if (!this.link.isUp || !browserPort || this.#dialog) return
    if (this.#live.takeSerialNamingPrompt()) this.openEndpointDialog(false, true)
  }

  // ---- The list of link kinds

  #choices(): readonly LinkChoice[] {
    return linkChoices(this.#live.transports(), this.#listing, this.#choice)
  }

  #isChoiceUsable(): boolean {
    return this.#choices().some(({ value, disabled }) => value === this.#choice && !disabled)
  }

  #refreshSerialPorts(): Promise<void> {
    if (!this.#listing || this.#isBusy()) return Promise.resolve()
    this.#pendingListing ??= this.#readPorts(this.#listing).finally(() => {
      this.#pendingListing = undefined
      this.#lookForMissingPort()
    })
    return this.#pendingListing
  }

  async #readPorts(before: PortListing): Promise<void> {
    const listing = await this.#live.serialPorts().then(
      ports => ({ ports, error: "", listed: true }),
      () => ({ ports: [], error: "串口列表读取失败", listed: true }),
    )
    // While a link is open, the list stands still.
    if (this.#isBusy() || (!listing.error && sameListing(before, listing.ports))) return
    this.#listing = listing
    this.settleChoice()
  }

  /** The offered kinds have changed. */
  settleChoice(): void {
    this.#choice = settledChoice(this.#choices(), this.#listing, this.#choice)
    this.#onChange()
  }

  /** A cable that is plugged in again says nothing, and until its port is listed there is no way to connect. */
  #lookForMissingPort(): void {
    this.#nextLook?.cancel()
    if (!isDesktopPort(this.#choice) || this.#isBusy() || this.#isChoiceUsable()) return
    this.#nextLook = this.#scheduler.schedule(() => void this.#refreshSerialPorts(), LOOK_AGAIN_MS)
  }

  #isBusy(): boolean {
    return isOpen(this.link.state)
  }
}
