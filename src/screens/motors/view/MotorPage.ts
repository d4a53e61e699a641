// What the actions of the motor screen work with: the controller, the page's own state, and the dialogs.
import { errorText } from "../../../basics/errorText"
import type { WriteReview } from "../../../contracts/pages"
import { askInSession } from "../../../editing/askInSession"
import { changeList, type Screen } from "../../../ui/kit"
import type { MotorMixingController } from "../MotorMixingController"
import type { MotorMixingSnapshot } from "../motorSnapshot"
import { type ActionDialog, openActionDialog } from "./actionDialog"
import { FIRST_PAGE, type PageState } from "./pageState"

export class MotorPage {
  readonly motors: MotorMixingController
  readonly #screen: () => Screen
  state = FIRST_PAGE

  constructor(motors: MotorMixingController, screen: () => Screen) {
    this.motors = motors
    this.#screen = screen
  }

  get snapshot(): MotorMixingSnapshot {
    return this.motors.getSnapshot()
  }

  set(changes: Partial<PageState>): void {
    this.state = { ...this.state, ...changes }
    this.#screen().redraw()
  }

  /** True when the user has confirmed, and the action has succeeded. */
  ask(dialog: ActionDialog): Promise<boolean> {
    return askInSession(this.motors, this.#screen(), signal => openActionDialog(dialog, this.motors, signal))
  }

  /** True when the whole plan was written. */
  async confirmPlan({ token, plan }: WriteReview, apply = () => this.#apply(token)): Promise<boolean> {
    if (plan.length === 0) return false
    return this.ask({
      title: "确认参数修改",
      body: () => changeList(plan),
      confirmLabel: "写入并回读",
      action: apply,
    })
  }

  /** The protocol's card stands far down the page, and has a line of its own for what its actions come to. */
  async inProtocolCard(action: () => unknown): Promise<void> {
    this.set({ protocolFeedback: {} })
    try {
      await action()
    } catch (failure) {
      this.set({ protocolFeedback: { error: errorText(failure, "操作失败。") } })
    }
  }

  async applyProtocol(token: string): Promise<void> {
    this.set({ protocolFeedback: { progress: "正在写入并回读…" } })
    try {
      await this.motors.apply(token)
      // Empty when the link has ended meanwhile.
      const { note } = this.snapshot
      this.set({ protocolFeedback: { note }, captured: note, protocol: {} })
    } catch (failure) {
      const error = errorText(failure, "写入失败。")
      this.set({ protocolFeedback: { error }, captured: error })
      throw failure
    }
  }

  #apply(token: string): Promise<void> {
    this.set({ captured: "" })
    return this.motors.apply(token)
  }
}
