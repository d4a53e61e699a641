// A controller that also writes parameters: it is busy while it does, and words the outcome itself.
import type { IsCurrent } from "../basics/Turns"
import type { ArduPilotRuntime } from "../runtime/ArduPilotRuntime"
import { type FollowedRuntime, VehicleController } from "./VehicleController"
import { hasArrived } from "./vehicleFacts"
import {
  type WriteItem,
  type WriteOutcome,
  type WriteRun,
  type WritingRuntime,
  writeParameters,
} from "./writeRun"

export type EditingRuntime = FollowedRuntime &
  WritingRuntime &
  Pick<ArduPilotRuntime, "parameterRangeConfirmationAvailable">

export type EditingState = {
  readonly busy: boolean
  readonly error: string
  readonly note: string
  readonly progress: string
  readonly rebootRequired: boolean
}

export const AT_REST: EditingState = { busy: false, error: "", note: "", progress: "", rebootRequired: false }

export type EditingRun<Item extends WriteItem> = WriteRun<Item> & {
  /** The value counts only after a restart, and the user is asked for one: also when the vehicle's answer got lost. */
  readonly needsRestart?: (item: Item) => boolean
}

export abstract class EditingController<
  State extends EditingState,
  Snapshot,
  Runtime extends EditingRuntime = EditingRuntime,
> extends VehicleController<State, Snapshot, Runtime> {
  /** The user is asked about a value outside its range when it is written, so a check lets it pass. */
  protected get allowOutOfRange(): boolean {
    return this.runtime?.parameterRangeConfirmationAvailable ?? false
  }

  /**
   * `writeParameters` in this controller's turn: busy, and without the texts of before, from the moment at which the
   * checks have passed. After the outcome "overtaken" the state is another turn's: leave it alone.
   */
  protected async writeRun<Item extends WriteItem>({
    needsRestart = () => false,
    ...run
  }: EditingRun<Item>): Promise<WriteOutcome<Item>> {
    const { runtime } = this.pass(run.guard)
    const isCurrent = this.joinTurn()
    const outcome = await writeParameters(runtime, isCurrent, {
      ...run,
      onBegin: () => {
        this.#show({ busy: true, error: "", note: "" })
        run.onBegin?.()
      },
      onConfirmed: item => {
        if (needsRestart(item)) this.#show({ rebootRequired: true })
        return run.onConfirmed?.(item)
      },
    })
    if (outcome.end !== "overtaken") this.#show({ busy: false, progress: "" })
    if (outcome.end === "failed" && outcome.wasSent && needsRestart(outcome.item))
      void this.#awaitArrival(runtime, isCurrent, outcome.item)
    return outcome
  }

  async #awaitArrival(runtime: Runtime, isCurrent: IsCurrent, item: WriteItem): Promise<void> {
    let stop = () => {}
    await new Promise<void>(resolve => {
      stop = runtime.subscribe(vehicle => (!isCurrent() || hasArrived(vehicle, item)) && resolve())
    })
    stop()
    if (isCurrent()) this.#show({ rebootRequired: true })
  }

  #show(changes: Partial<EditingState>): void {
    this.update({ ...this.state, ...changes })
  }
}
