// The card that starts and stops flying by keyboard or gamepad.
import type { Scheduler } from "../../../contracts/Scheduler"
import {
  button,
  card,
  chip,
  html,
  type Markup,
  type ScreenActions,
  selectField,
  textField,
} from "../../../ui/kit"
import type { FlightPlannerSnapshot } from "../FlightPlannerController"
import { isOnline, labelled, type PanelHost } from "../PanelHost"
import { typedNumber } from "../plan/edits"
import { type ControlSource, gamepadThrottle, ManualControlLoop } from "./ManualControlLoop"

const SOURCES = [
  { value: "keyboard", label: "键盘" },
  { value: "gamepad", label: "游戏手柄" },
]

const QUESTION = "确认启用桌面操控？保持接管键才会发送。请先确认飞控的遥控失联保护设置。"
const ARMED_WARNING = "飞控已解锁：此油门会立即取代遥控器的油门，过低会使飞行器下坠。"
const ARMING_WARNING =
  "接管可能使飞控解锁、电机转动：解锁开关处于解锁侧时会立即解锁，油门最低时持续右偏航也会解锁。"
const HELP =
  "键盘：按住空格接管，W/S 俯仰、A/D 横滚、Q/E 偏航。手柄：按住 LB 接管，左杆油门/偏航，右杆横滚/俯仰。松开、失焦、切页或按 Esc 立即释放。飞控必须允许 MAVLink 遥控输入。"

const firstChoices = () => ({ source: "keyboard" as ControlSource, gamepad: 0, throttle: 0 })

export class ManualControlPanel {
  readonly #host: PanelHost
  readonly #loop: ManualControlLoop
  readonly #isSimulated: () => boolean
  #chosen = firstChoices()

  readonly actions: ScreenActions = {
    "change #control-source": ({ value }) => {
      this.stop()
      this.#chosen.source = value === "gamepad" ? "gamepad" : "keyboard"
    },
    "input #control-gamepad": () => this.stop(),
    "change #control-gamepad": ({ value = "" }) => {
      const index = typedNumber(value)
      if (!Number.isInteger(index) || index < 0) throw new Error("请输入手柄序号，从 0 开始。")
      this.#chosen.gamepad = index
    },
    // Only what is finished: on the way from 50 to 60 there is a 5, and a 0.
    "change #control-throttle": ({ value = "" }) => {
      const percent = typedNumber(value)
      if (!(percent >= 0 && percent <= 100)) throw new Error("请输入 0 到 100 的键盘油门。")
      this.#chosen.throttle = percent
    },
    "click #control-start": () => {
      // It follows no sticks, and would be shown as controlled.
      if (this.#isSimulated()) throw new Error("模拟连接不支持桌面操控，请连接飞控。")
      return this.#host.confirmThen(`${QUESTION}${this.#throttleNote()}`, () =>
        this.#loop.start(this.#chosen.source),
      )
    },
    "click #control-stop": () => this.stop(),
  }

  constructor(host: PanelHost, clock: Scheduler, isSimulated: () => boolean) {
    this.#host = host
    this.#isSimulated = isSimulated
    this.#loop = new ManualControlLoop({
      planner: host.planner,
      clock,
      gamepadIndex: () => this.#chosen.gamepad,
      throttlePercent: () => this.#chosen.throttle,
      failed: thrown => void host.act(() => Promise.reject(thrown)),
      stopped: host.redraw,
    })
  }

  stop(): void {
    this.#loop.stop()
  }

  leave(): void {
    this.stop()
    this.#chosen = firstChoices()
  }

  /** From the first moment on, the vehicle follows this throttle instead of its transmitter's. */
  #throttleNote(): string {
    const { source, gamepad: index, throttle } = this.#chosen
    const gamepad = source === "gamepad" ? navigator.getGamepads()[index] : undefined
    const percent = gamepad ? Math.round(gamepadThrottle(gamepad) * 100) : throttle
    const sent = source === "keyboard" || gamepad ? `为 ${percent}%` : "取自手柄左杆"
    const isArmed = this.#host.planner.getSnapshot().armed !== false
    return `接管时油门${sent}。${isArmed ? ARMED_WARNING : ARMING_WARNING}`
  }

  markup(snapshot: FlightPlannerSnapshot): Markup {
    const { source, gamepad, throttle } = this.#chosen
    const { isRunning } = this.#loop
    const state = snapshot.control ? "操控已启用 · 保持接管键" : "未接管"
    const aside = chip(state, snapshot.control ? "accent" : "plain", { id: "control-state", role: "status" })
    const start = { id: "control-start", "aria-pressed": String(isRunning), disabled: !isOnline(snapshot) }
    return card(
      { title: "桌面操控", icon: "radio", aside },
      html`
        <div class="side-by-side">
          ${labelled("操控来源", selectField(SOURCES, { id: "control-source", value: source, "aria-label": "操控来源" }))}
          ${labelled("手柄序号", textField({ id: "control-gamepad", value: gamepad }))}
          ${labelled("键盘油门 %", textField({ id: "control-throttle", value: throttle }))}
        </div>
        <p class="caption">${HELP}鼠标移出窗口、打开菜单或对话框也会释放。</p>
        <div class="side-by-side">
          ${button("启用操控", { ...start, look: isRunning ? "accent" : "plain" })}
          ${button("停止并释放", { id: "control-stop" })}
        </div>`,
    )
  }
}
