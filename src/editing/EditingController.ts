// A controller that also writes parameters: it is busy while it does, and words the outcome itself.
import type { ArduPilotRuntime } from "../runtime/ArduPilotRuntime"
import { type FollowedRuntime, VehicleController } from "./VehicleController"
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
}

export const AT_REST: EditingState = { busy: false, error: "", note: "", progress: "" }

/** As a screen shows it. `rebootRequired` is what `awaitsRestart` says (sinceStart.ts). */
export type EditingSnapshot = EditingState & { readonly rebootRequired: boolean }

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
  protected async writeRun<Item extends WriteItem>(run: WriteRun<Item>): Promise<WriteOutcome<Item>> {
    const { runtime } = this.pass(run.guard)
    const outcome = await writeParameters(runtime, this.joinTurn(), {
      ...run,
      onBegin: () => {
        this.#show({ busy: true, error: "", note: "" })
        run.onBegin?.()
      },
    })
    if (outcome.end !== "overtaken") this.#show({ busy: false, progress: "" })
    return outcome
  }

  #show(changes: Partial<EditingState>): void {
    this.update({ ...this.state, ...changes })
  }
}
