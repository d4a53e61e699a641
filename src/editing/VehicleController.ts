// A controller that follows the connected vehicle. It keeps its own state as one value, and makes the snapshot for
// its screen only when somebody reads it. While nobody listens, a message from the vehicle costs a few comparisons.
//
// A turn lasts as long as the link and the vehicle are the same. Whoever waits joins it first:
//   const isCurrent = this.joinTurn()
//   await runtime.reboot()
//   if (isCurrent()) this.update({ note: "已请求重启。" })
import { callSafely, ListenerSet } from "../basics/ListenerSet"
import { sameItems } from "../basics/records"
import { type IsCurrent, Turns } from "../basics/Turns"
import type { PageController } from "../contracts/pages"
import type { RuntimeSnapshot } from "../contracts/vehicle"
import { watchWorkbook } from "../metadata/workbookData"
import type { PropellerQuestion } from "../parameters/propellers/PropellerQuestion"
import type { ArduPilotRuntime } from "../runtime/ArduPilotRuntime"
import { type Guard, guardText, hasNoGuidedAction, hasNoMotorTest, isLinkUp } from "./guards"
import { tableFacts } from "./vehicleFacts"

export type FollowedRuntime = Pick<ArduPilotRuntime, "getSnapshot" | "subscribe"> &
  Partial<Pick<ArduPilotRuntime, "keepOpenFor" | "propellers">>

/** vehicle-changed: it has restarted, or another one speaks on the same link. */
export type TurnEnd = "detached" | "link-lost" | "vehicle-changed"

export abstract class VehicleController<State extends object, Snapshot, Runtime extends FollowedRuntime>
  implements PageController<Snapshot, Runtime>
{
  readonly #listeners = new ListenerSet<void>()
  readonly #sessionListeners = new ListenerSet<void>()
  readonly #lossListeners = new ListenerSet<void>()
  readonly #turns = new Turns()
  readonly #freshState: State
  #state: State
  #expert = false
  #session = 0
  #farewell = ""
  /** Rises with whatever the controller changes by itself. */
  #changes = 0
  #runtime: Runtime | undefined
  #stopFollowing: readonly (() => void)[] = []
  /** As the runtime told it last. */
  #heard: RuntimeSnapshot | undefined
  /** What the screen's snapshot is made of. Missing when the runtime may know better. */
  #latest: RuntimeSnapshot | undefined
  #announced: readonly unknown[] | undefined
  #shown: { readonly madeFrom: readonly unknown[]; readonly snapshot: Snapshot } | undefined

  constructor(freshState: State) {
    this.#freshState = freshState
    this.#state = freshState
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#announced = undefined
    return this.#listeners.add(listener)
  }

  /** Tells a screen that what it has asked, or the user has typed, was meant for a vehicle that is gone. */
  readonly onNewSession = (listener: () => void): (() => void) => this.#sessionListeners.add(listener)

  /**
   * Tells an open question that its vehicle is gone or has fallen silent: whoever answers next may be another. What the
   * user has typed outlives a mere silence, so screens forget it in `onNewSession`.
   */
  readonly onVehicleLost = (listener: () => void): (() => void) => this.#lossListeners.add(listener)

  readonly getSnapshot = (): Snapshot => {
    this.#latest ??= this.vehicle
    const madeFrom = this.#inputs(this.#latest)
    if (!this.#shown || !sameItems(this.#shown.madeFrom, madeFrom))
      this.#shown = { madeFrom, snapshot: this.describe(this.#latest) }
    return this.#shown.snapshot
  }

  attach(runtime: Runtime): void {
    this.detach()
    this.#runtime = runtime
    this.#stopFollowing = [
      ...this.whileAttached(runtime),
      runtime.subscribe(vehicle => this.#hear(vehicle)),
      watchWorkbook(() => this.emit()),
    ]
  }

  detach(): void {
    const runtime = this.#runtime
    if (runtime) callSafely(() => this.#sayLastWords(runtime), undefined)
    for (const stop of this.#stopFollowing) stop()
    this.#stopFollowing = []
    this.#runtime = undefined
    this.#heard = undefined
    this.startOver("detached")
  }

  /** For a question that the screen asks anyway, before a write or a restart: see PropellerQuestion. */
  readonly askAlong: PropellerQuestion["askAlong"] = (change, question, ask) =>
    this.#runtime?.propellers?.askAlong(change, question, ask) ?? ask(question)

  setExpertMode(on: boolean): void {
    if (on === this.#expert) return
    this.#expert = on
    this.emit()
  }

  /** Says that something has changed. `update` does so by itself. */
  emit(): void {
    this.#changes++
    this.#latest = undefined
    this.#listeners.tell()
  }

  // ---- What each controller says for itself

  /** Never fails. Called when the state, the table, a shared guard test or something `watched` has changed. */
  protected abstract describe(vehicle: RuntimeSnapshot | undefined): Snapshot

  /** What else `describe` reads of the vehicle or the clock. Compared by identity, so keep it cheap. */
  protected watched(_vehicle: RuntimeSnapshot): readonly unknown[] {
    return []
  }

  /** Starts further subscriptions and timers, and answers what ends each. */
  protected whileAttached(_runtime: Runtime): readonly (() => void)[] {
    return []
  }

  /** Hears every snapshot of the runtime, whether the screen is shown or not. */
  protected observe(_vehicle: RuntimeSnapshot): void {}

  /** The state with which the next turn begins. Also the place to drop what is kept beside the state. */
  protected onTurnEnded(_why: TurnEnd): State {
    return this.#freshState
  }

  /** The link was up and is no longer. Unlike its loss, which is told first, mere silence ends no turn. */
  protected onLinkDown(): void {}

  /**
   * What the vehicle must still hear when the user disconnects, or the window closes or reloads. The link stays
   * open for the answer, briefly. A closing window waits for nothing, so send before the first `await`.
   */
  protected lastWords(_runtime: Runtime): Promise<unknown> | undefined {
    return undefined
  }

  // ---- What each controller works with

  protected get state(): State {
    return this.#state
  }

  protected get runtime(): Runtime | undefined {
    return this.#runtime
  }

  /** As it is at this very moment. Each reading builds a snapshot: keep it in a variable. */
  protected get vehicle(): RuntimeSnapshot | undefined {
    return this.#runtime?.getSnapshot()
  }

  protected get expert(): boolean {
    return this.#expert
  }

  /** Another number in every turn. By it a screen knows that its question is out of date. */
  protected get session(): number {
    return this.#session
  }

  /**
   * What became of work that the loss of its vehicle has ended. Unlike the state it outlasts every turn and link, and
   * stands until the user goes on: the next note or error, or their end, takes its place.
   */
  protected get farewell(): string {
    return this.#farewell
  }

  protected bidFarewell(text: string): void {
    this.#farewell = text
    this.emit()
  }

  protected update(changes: Partial<State>): void {
    if ("note" in changes || "error" in changes) this.#farewell = ""
    this.#state = { ...this.#state, ...changes }
    this.emit()
  }

  protected joinTurn(): IsCurrent {
    return this.#turns.join()
  }

  /**
   * Makes every wait so far worthless, and takes open questions back. The state stays, and so does what the user has
   * typed: the vehicle is the same.
   */
  protected endTurn(): void {
    this.#turns.begin()
    this.#session++
    this.#lossListeners.tell()
  }

  /** This is another vehicle, or none: nothing that was meant for the last one stays. */
  protected startOver(why: TurnEnd): void {
    this.endTurn()
    this.#sessionListeners.tell()
    this.#state = this.onTurnEnded(why)
    this.emit()
  }

  /** Throws the guard's text unless it passes now. */
  protected pass(guard: Guard): { readonly runtime: Runtime; readonly vehicle: RuntimeSnapshot } {
    const { runtime, vehicle } = this
    const refusal = guardText(guard, vehicle)
    if (refusal || !runtime || !vehicle) throw new Error(refusal)
    return { runtime, vehicle }
  }

  #sayLastWords(runtime: Runtime): void {
    const said = this.lastWords(runtime)?.catch(() => {})
    if (said) runtime.keepOpenFor?.(said)
  }

  #hear(vehicle: RuntimeSnapshot): void {
    const before = this.#heard
    this.#heard = vehicle
    const end = before && endOfTurn(before, vehicle)
    if (end) this.startOver(end)
    if (isLinkUp(before) && !isLinkUp(vehicle)) {
      this.#lossListeners.tell()
      this.onLinkDown()
    }
    this.#latest = vehicle
    this.observe(vehicle)
    if (this.#listeners.size === 0) return
    const inputs = this.#inputs(vehicle)
    if (sameItems(this.#announced, inputs)) return
    this.#announced = inputs
    this.#listeners.tell()
  }

  #inputs(vehicle: RuntimeSnapshot | undefined): readonly unknown[] {
    if (!vehicle) return [this.#changes]
    return [
      this.#changes,
      ...tableFacts(vehicle),
      vehicle.connection.kind,
      isLinkUp(vehicle),
      vehicle.vehicle?.armed,
      vehicle.parameterStats.status,
      hasNoMotorTest(vehicle),
      hasNoGuidedAction(vehicle),
      ...this.watched(vehicle),
    ]
  }
}

function endOfTurn(before: RuntimeSnapshot, now: RuntimeSnapshot): TurnEnd | undefined {
  if (before.connection.kind === "connected" && now.connection.kind !== "connected") return "link-lost"
  const [was, is] = [before.vehicle, now.vehicle]
  const isOther = was && is && (was.systemId !== is.systemId || was.componentId !== is.componentId)
  return isOther || before.vehicleRevision !== now.vehicleRevision ? "vehicle-changed" : undefined
}
