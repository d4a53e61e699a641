// Spinning motors by hand, and the measurement of the idle throttle, which takes the same place. Start and stop
// stand first in both, in places of fixed size: nothing that happens during a test moves the stop. It also takes
// the focus from the start, so that the key that began a test ends it.
import { parseValueText } from "../../../parameters/values"
import {
  attributes,
  button,
  card,
  checkBox,
  html,
  livePart,
  type Markup,
  type ScreenActions,
  slider,
  textField,
} from "../../../ui/kit"
import type { TestMode } from "../MotorMixingController"
import type { MotorOutput } from "../motorSetup"
import type { MotorMixingSnapshot } from "../motorSnapshot"
import type { SpinArmMeasurement } from "../motorState"
import type { MotorPage } from "./MotorPage"
import { type PageState, reasonToShow } from "./pageState"

const PHASE_TEXTS = { sending: "等待指令确认", stopping: "正在停止", running: "均开始转动时记录" }

const isOccupied = ({ testing, busy, wizard }: MotorMixingSnapshot): boolean =>
  testing || busy || wizard !== undefined
const isUnavailable = (motors: MotorMixingSnapshot): boolean => !motors.acknowledged || isOccupied(motors)
const motorNames = (motors: readonly number[]): string => motors.map(motor => `M${motor}`).join("、")

function stopButton(label: string, { mayBeTurning }: MotorMixingSnapshot): Markup {
  return button(label, {
    id: "motor-stop",
    icon: "stop",
    "data-turning": mayBeTurning,
    "data-takes-focus": true,
    disabled: !mayBeTurning,
  })
}

const refusalLine = ({ testing, testBlocked }: MotorMixingSnapshot): Markup =>
  html`<p class="hint">${!testing && reasonToShow(testBlocked)}</p>`

// ---- The test

export function testCard(motors: MotorMixingSnapshot, page: PageState): Markup {
  const disabled = isUnavailable(motors)
  const typed = parseValueText(page.throttle)
  const { minimum, maximum } = motors.testLimits
  const field = (id: string, caption: string, name: string, value: string, range: string) =>
    html`<label>${caption}${textField({ id, value, title: range, "aria-label": name, inputmode: "decimal", disabled })}</label>`
  const modeButton = (label: string, mode: TestMode) =>
    button(label, {
      "data-row": mode,
      "data-test-mode": mode,
      "aria-pressed": String(page.testMode === mode),
      disabled,
    })
  const aside = button("配置电机怠速", { id: "idle-open", disabled: isOccupied(motors) })
  return card(
    { title: "电机测试", icon: "play", aside, className: "motor-test" },
    html`
      <div class="motor-run">${startButton(motors, page)}${stopButton("停止", motors)}</div>
      <div class="motor-pair">
        ${field("test-throttle", "油门 %", "电机测试油门", page.throttle, "1–100")}
        ${field("test-duration", "时间 s", "电机测试时间", page.duration, `${minimum}–${maximum}`)}
      </div>
      <div class="motor-pair">${modeButton("顺序测试", "sequence")}${modeButton("同时测试", "all")}</div>
      <div class="motor-sliders">
        <div class="motor-slider" data-row="all">
          <b>ALL</b>${throttleSlider(page.testMode === "single" ? 0 : typed, { id: "test-all", "aria-label": "全部电机测试油门", disabled })}
          <span class="motor-esc"><small>RPM</small><small>°C</small></span>
        </div>
        ${motors.outputs.map(output => motorRow(motors, page, output))}
      </div>
      ${refusalLine(motors)}`,
  )
}

function startButton(motors: MotorMixingSnapshot, { throttle }: PageState): Markup {
  const active = motors.outputs.filter(({ channelNumber }) =>
    motors.activeOutputChannels.includes(channelNumber),
  )
  const running =
    active.length > 0 ? `正在测试 ${motorNames(active.map(each => each.motorNumber))}` : "正在测试…"
  return button(motors.testing ? running : "开始测试", {
    id: "test-start",
    look: motors.testing || motors.wizard ? "plain" : "primary",
    "data-turning": motors.testing,
    disabled: motors.testBlocked !== "" || parseValueText(throttle) <= 0,
  })
}

function motorRow(
  motors: MotorMixingSnapshot,
  page: PageState,
  { motorNumber, channelNumber }: MotorOutput,
): Markup {
  const name = `M${motorNumber}`
  const isChosen = page.testMode === "single" && page.selectedMotor === motorNumber
  const shared = { "data-test-motor": motorNumber, disabled: isUnavailable(motors) }
  const turns = motors.activeOutputChannels.includes(channelNumber)
  const state = { "data-row": channelNumber, "data-turning": turns }
  const chosenPercent = isChosen ? parseValueText(page.throttle) : 0
  return html`
    <div class="motor-slider"${attributes(state)}>
      ${button(name, { ...shared, title: `Servo${channelNumber}`, "aria-pressed": String(isChosen) })}
      ${throttleSlider(turns ? motors.activePercent : chosenPercent, { ...shared, "aria-label": `${name} 测试油门` })}
      ${livePart(`esc-${channelNumber}`, "motor-esc")}
    </div>`
}

function throttleSlider(percent: number, more: Record<string, string | number | boolean>): Markup {
  const shown = percent || 0
  return slider({ ...more, value: Math.round(shown), min: 0, max: 100, step: 1, text: `${shown}%` })
}

const SCROLLING_KEYS = new Set(["PageUp", "PageDown", "Home", "End"])

/** A slider that was moved still has the keys when the user scrolls on: End would mean full throttle. */
export function keepThrottle(_slider: HTMLElement, event: Event): void {
  if (event instanceof KeyboardEvent && SCROLLING_KEYS.has(event.key)) event.preventDefault()
}

export const testActions = (page: MotorPage): ScreenActions => ({
  "click #motor-stop": () => page.motors.stop(),
  "click #test-start": () => {
    const { testMode, throttle, duration, selectedMotor } = page.state
    return page.motors.startTest(testMode, parseValueText(throttle), parseValueText(duration), selectedMotor)
  },
  "input #test-throttle": ({ value = "" }) => page.set({ throttle: value }),
  "input #test-duration": ({ value = "" }) => page.set({ duration: value }),
  "input #test-all": ({ value = "" }) =>
    page.set({ throttle: value, testMode: page.state.testMode === "sequence" ? "sequence" : "all" }),
  "click [data-test-mode]": ({ dataset }) =>
    page.set({ testMode: dataset.testMode === "all" ? "all" : "sequence" }),
  "click button[data-test-motor]": ({ dataset }) =>
    page.set({ testMode: "single", selectedMotor: Number(dataset.testMotor) }),
  "input input[data-test-motor]": ({ dataset, value = "" }) =>
    page.set({ testMode: "single", selectedMotor: Number(dataset.testMotor), throttle: value }),
})

// ---- The idle throttle

const tickedMotors = ({ outputs }: MotorMixingSnapshot, { measuredMotors }: PageState): readonly number[] =>
  measuredMotors ?? outputs.slice(0, 1).map(({ motorNumber }) => motorNumber)

export function idleCard(motors: MotorMixingSnapshot, page: PageState): Markup {
  const { measurement, outputs } = motors
  const ticked = tickedMotors(motors, page)
  const disabled = isUnavailable(motors)
  const areAllTicked = outputs.length > 0 && outputs.every(({ motorNumber }) => ticked.includes(motorNumber))
  const canRecord = measurement?.phase === "running" && measurement.percent > 0
  const cannotStart = motors.testBlocked !== "" || ticked.length === 0
  return card(
    {
      title: "配置电机怠速",
      icon: "gauge",
      aside: button("返回", { id: "idle-back" }),
      className: "motor-test",
    },
    html`
      <div class="motor-pair">
        ${button("开始测试", { id: "idle-start", look: measurement ? "plain" : "primary", disabled: cannotStart })}
        ${stopButton("终止当前测试", motors)}
      </div>
      ${button("均已转动，记录", { id: "idle-record", look: measurement ? "primary" : "plain", disabled: !canRecord })}
      <p class="motor-measured" role="status">${measurementText(measurement)}</p>
      <fieldset>
        <legend>测量电机</legend>
        ${checkBox("全部电机", { id: "idle-all", checked: areAllTicked, "data-mixed": !areAllTicked && ticked.length > 0, disabled })}
        ${outputs.map(({ motorNumber, channelNumber }) =>
          checkBox(`M${motorNumber} · Servo${channelNumber}`, {
            "data-measure": motorNumber,
            checked: ticked.includes(motorNumber),
            disabled,
          }),
        )}
      </fieldset>
      <p class="hint">从 0% 开始，每 2 秒增加 1%。所选电机均开始转动时点击记录。测量上限 20%，到达后自动停止。</p>
      <p class="hint">记录后确认写入解锁怠速，并将最低电机油门输出设为该值 +2%。</p>
      ${refusalLine(motors)}`,
  )
}

const measurementText = (measurement: SpinArmMeasurement | undefined): string =>
  measurement
    ? `${motorNames(measurement.motors)} · ${measurement.percent}% · ${PHASE_TEXTS[measurement.phase]}`
    : "等待开始测试"

export const idleActions = (page: MotorPage): ScreenActions => ({
  "click #idle-open": () => page.set({ idlePanel: true, measuredMotors: undefined }),
  "click #idle-back": async () => {
    if (page.snapshot.measurement) await page.motors.stop()
    page.set({ idlePanel: false })
  },
  "change #idle-all": ({ checked }) =>
    page.set({ measuredMotors: checked ? page.snapshot.outputs.map(({ motorNumber }) => motorNumber) : [] }),
  "change [data-measure]": ({ dataset, checked }) => {
    const motor = Number(dataset.measure)
    const others = tickedMotors(page.snapshot, page.state).filter(each => each !== motor)
    page.set({ measuredMotors: checked ? [...others, motor].sort((one, other) => one - other) : others })
  },
  "click #idle-start": () => page.motors.startSpinMeasurement(tickedMotors(page.snapshot, page.state)),
  "click #idle-record": async () => page.confirmPlan(await page.motors.recordSpinMeasurement()),
})
