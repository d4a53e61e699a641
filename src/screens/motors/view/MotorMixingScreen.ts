// The motors as a screen. Each card brings its own markup and actions; here they are put together. Leaving the
// screen stops the motors, and every visit begins with "桨叶已移除" not ticked.
import "./motors.css"
import type { PageView } from "../../../contracts/pages"
import {
  attributes,
  button,
  CALM_PERIOD_MS,
  checkBox,
  createScreen,
  type DockLines,
  dock,
  html,
  type Markup,
  notice,
  pageHead,
  type Screen,
} from "../../../ui/kit"
import type { MotorMixingController } from "../MotorMixingController"
import type { MotorMixingSnapshot } from "../motorSnapshot"
import { frameActions, framePicker, layoutCard, pickedFrame } from "./framePicker"
import { drawnLayout } from "./frames"
import { liveCard, liveContents } from "./liveCard"
import { MotorPage } from "./MotorPage"
import { isStacked } from "./motorDiagram"
import { manualActions, orderCard } from "./orderCard"
import { FIRST_PAGE, isLocked, NEW_VISIT, NO_EDITS, type PageState, reasonToShow } from "./pageState"
import { protocolActions, protocolCard } from "./protocolCard"
import { idleActions, idleCard, keepThrottle, testActions, testCard } from "./testCard"
import { tricopterActions, tricopterCard } from "./tricopterCard"
import { wizardActions } from "./wizardPanel"

export function createMotorMixingScreen(motors: MotorMixingController): PageView {
  const page = new MotorPage(motors, () => screen)
  const screen: Screen = createScreen({
    follow: [motors],
    draw: () => motorPage(page.snapshot, page.state, screen.failure()),
    live: () => liveContents(motors.liveMotors(), page.snapshot, page.state),
    livePeriodMs: CALM_PERIOD_MS,
    drawn: root => {
      // No markup can say that a box is half ticked.
      for (const box of root.querySelectorAll<HTMLInputElement>("#idle-all"))
        box.indeterminate = "mixed" in box.dataset
    },
    shown: () => {
      const stopWatching = dropWhatIsOutdated(page, screen)
      return () => {
        motors.leave()
        stopWatching()
        page.set(NEW_VISIT)
      }
    },
    on: { "keydown .motor-slider input": keepThrottle },
    actions: {
      "change #propellers-removed": ({ checked }) => motors.acknowledge(checked),
      "click #motor-reboot": () => reboot(page),
      ...frameActions(page),
      ...wizardActions(page),
      ...manualActions(page),
      ...testActions(page),
      ...idleActions(page),
      ...tricopterActions(page),
      ...protocolActions(page),
    },
  })
  motors.onNewSession(() => {
    page.set({ ...NEW_VISIT, selectedMotor: FIRST_PAGE.selectedMotor })
    screen.clearFailure()
  })
  return screen
}

/** Edits that were meant for other outputs, and a failure that would hide a newer one. */
function dropWhatIsOutdated(page: MotorPage, screen: Screen): () => void {
  let before = page.snapshot
  return page.motors.subscribe(() => {
    const now = page.snapshot
    if (structureKey(now) !== structureKey(before)) page.set(NO_EDITS)
    if (now.error && now.error !== before.error) screen.clearFailure()
    before = now
  })
}

const structureKey = ({ frameClass, frameType, version, outputs, tricopter }: MotorMixingSnapshot): string =>
  JSON.stringify([
    frameClass.value,
    frameType.value,
    version,
    outputs.map(({ channelNumber, motorNumber }) => [channelNumber, motorNumber]),
    tricopter?.channels.map(({ channel, functionValue }) => [channel, functionValue]),
  ])

/** The question doesn't stay for the restart: it would cover the button that gives the reconnect up. */
async function reboot(page: MotorPage): Promise<void> {
  const body = () => html`<p>确认重启并重新连接飞控？</p>`
  if (await page.ask({ title: "重启飞控", body, confirmLabel: "重启" })) await page.motors.reboot()
}

function motorPage(motors: MotorMixingSnapshot, page: PageState, failure: string): Markup {
  const picked = pickedFrame(motors, page)
  const propellers = checkBox("桨叶已移除", { id: "propellers-removed", checked: motors.acknowledged })
  const restart = button("重启飞控", { id: "motor-reboot", disabled: motors.busy || motors.blocked !== "" })
  return html`
    ${pageHead("电机混控", "MOTORS & MIXER", "", html`<span class="motor-propellers">${propellers}</span>`)}
    <div class="motors stack" tabindex="-1">${picked ? framePicker(motors, picked) : mainView(motors, page)}</div>
    ${dock(
      feedback(motors, page, failure),
      motors.rebootRequired && notice("配置需重启后生效。", { tone: "warning", actions: restart }),
    )}`
}

function mainView(motors: MotorMixingSnapshot, page: PageState): Markup {
  const layout = drawnLayout(motors)
  return html`
    <div class="motor-panels"${attributes({ "data-stacked": layout && isStacked(layout) })}>
      ${layoutCard(motors)} ${orderCard(motors, page)} ${(page.idlePanel ? idleCard : testCard)(motors, page)}
    </div>
    ${motors.tricopter && tricopterCard(motors.tricopter, page, isLocked(motors))}
    ${liveCard(motors)} ${protocolCard(motors, page)}`
}

function feedback(motors: MotorMixingSnapshot, page: PageState, failure: string): DockLines {
  const unlessCaptured = (text: string) =>
    page.protocolFeedback.progress || text === page.captured ? "" : text
  return {
    blocked: reasonToShow(motors.blocked),
    error: reasonToShow(failure || unlessCaptured(motors.error)),
    note: unlessCaptured(motors.note),
  }
}
