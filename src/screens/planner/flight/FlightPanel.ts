// The card from which the vehicle is commanded, with the state of whatever runs. Every command asks first.
import { refuse } from "../../../editing/guards"
import {
  button,
  card,
  html,
  type Markup,
  progress,
  type ScreenActions,
  selectField,
  textField,
} from "../../../ui/kit"
import type { EditorView } from "../editor/PlanEditor"
import type { FlightPlannerSnapshot } from "../FlightPlannerController"
import { isOnline, isReachable, labelled, type PanelHost } from "../PanelHost"
import { typedNumber } from "../plan/edits"
import { MISSION, type PlanKind } from "../plan/missionItems"
import type { FlightMode } from "./commands"
import { FLIGHT_BUTTONS, type FlightButtonName, LISTED_ACTIONS, type Situation } from "./flightActions"

const ACTION_CHOICES = LISTED_ACTIONS.map(({ label }, value) => ({ label, value }))

export class FlightPanel {
  readonly #host: PanelHost
  readonly #edited: () => Pick<EditorView, "kind" | "selected">
  readonly #isSimulated: () => boolean
  /** Kept when the screen is left: a take-off must not go higher than was typed. */
  readonly #chosen = { action: 0, value: "30" }
  /** A choice holds for the list that it was made from. */
  #mode: { readonly id: number; readonly of: readonly FlightMode[] } | undefined

  readonly actions: ScreenActions = {
    "change #flight-mode": ({ value }) => {
      this.#mode = { id: Number(value), of: this.#host.planner.getSnapshot().modes }
    },
    "change #flight-action": ({ value }) => {
      this.#chosen.action = Number(value)
    },
    "input #flight-value": ({ value = "" }) => {
      this.#chosen.value = value
    },
    "click [data-flight]": ({ dataset }) => this.#press(dataset.flight as FlightButtonName),
    "click #flight-run": () => this.#runListedAction(),
    "click #planner-cancel": () => this.#host.planner.cancel(),
  }

  /** `edited` tells which plan the user sees, and which of its items is selected. */
  constructor(
    host: PanelHost,
    edited: () => Pick<EditorView, "kind" | "selected">,
    isSimulated: () => boolean,
  ) {
    this.#host = host
    this.#edited = edited
    this.#isSimulated = isSimulated
  }

  leave(): void {
    this.#mode = undefined
  }

  markup(snapshot: FlightPlannerSnapshot): Markup {
    const disabled = !isOnline(snapshot)
    const press = (name: FlightButtonName) => {
      const { label, isUrgent } = FLIGHT_BUTTONS[name]
      return button(label, { "data-flight": name, disabled: isUrgent ? !isReachable(snapshot) : disabled })
    }
    const modes = snapshot.modes.map(({ id, label }) => ({ value: id, label }))
    const { action, value } = this.#chosen
    const valueLabel = LISTED_ACTIONS[action]?.valueLabel
    const aside = html`<span>当前航点 <b>${snapshot.current ?? "—"}</b></span><span>已到达 <b>${snapshot.reached ?? "—"}</b></span>`
    return card(
      { title: "飞行控制", icon: "play", aside },
      html`
        <div class="with-button">
          ${selectField(modes, { id: "flight-mode", value: this.#chosenMode(snapshot), "aria-label": "飞行模式" })}${press("mode")}
        </div>
        <div class="side-by-side">${press("arm")}${press("disarm")}${press("returnHome")}${press("land")}</div>
        <div class="with-button">
          ${selectField(ACTION_CHOICES, { id: "flight-action", value: action, "aria-label": "飞行动作" })}
          ${button("执行", { id: "flight-run", disabled })}
        </div>
        ${valueLabel && labelled(valueLabel, textField({ id: "flight-value", value, "aria-label": "动作高度或速度" }))}
        ${workLine(snapshot, this.#edited().kind)}`,
    )
  }

  /** Until the user chooses, the list shows the mode that the vehicle is in. */
  #chosenMode({ modes, mode }: FlightPlannerSnapshot): number {
    const wanted = this.#mode?.of === modes ? this.#mode.id : mode
    return (modes.find(({ id }) => id === wanted) ?? modes[0])?.id ?? 0
  }

  #situation(): Situation {
    const { planner } = this.#host
    const snapshot = planner.getSnapshot()
    const { kind, selected } = this.#edited()
    return {
      planner,
      isPlane: snapshot.vehicle === "ArduPlane",
      isCopter: snapshot.vehicle === "ArduCopter",
      chosenMode: this.#chosenMode(snapshot),
      value: typedNumber(this.#chosen.value),
      // A selected fence point is no waypoint to jump to.
      selectedItem: kind === MISSION ? selected : 0,
    }
  }

  /** It answers no flight command. */
  #refuseSimulated(): void {
    refuse(this.#isSimulated() ? "模拟飞控不会飞行，请连接真实飞控。" : "")
  }

  #press(name: FlightButtonName): Promise<void> {
    this.#refuseSimulated()
    const { question, isUrgent, run } = FLIGHT_BUTTONS[name]
    const situation = this.#situation()
    const act = async () => {
      if (isUrgent) await this.#host.planner.makeWay()
      await run(situation)
    }
    return this.#host.confirmThen(question(situation), act, isUrgent)
  }

  async #runListedAction(): Promise<void> {
    this.#refuseSimulated()
    const action = LISTED_ACTIONS[this.#chosen.action]
    if (!action) return
    const situation = this.#situation()
    const refusal = action.refusal?.(situation)
    if (refusal) throw new Error(refusal)
    // A height left over from the take-off would be a dangerous speed.
    const value = action.valueLabel ? `${action.valueLabel.replace("·", String(situation.value))}。` : ""
    const note = action.note?.(situation) ?? ""
    await this.#host.confirmThen(`确认执行“${action.label}”？${value}${note}`, () => action.run(situation))
  }
}

/** What was proven of the mission must not stand beside a fence. */
function workLine(snapshot: FlightPlannerSnapshot, shown: PlanKind): Markup {
  const { busy, progress: percent, about = shown } = snapshot
  const { status, error } = busy || about === shown ? snapshot : { status: "", error: "" }
  const text = error || status.replace(/^本地草稿($| · )/, "").replaceAll("本地草稿", "规划")
  return html`
    <div class="work-line">
      <p id="planner-status" role="status" data-tone="${error ? "trouble" : "plain"}">${text}</p>
      ${busy && button("取消操作", { id: "planner-cancel" })}
      ${busy && progress(percent, { label: "操作进度" })}
    </div>`
}
