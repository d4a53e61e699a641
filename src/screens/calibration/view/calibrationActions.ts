// What each button of the calibration screen does, by its `data-action`.
import type { VehicleChange } from "../../../parameters/propellers/canMoveMotors"
import { parseValueText } from "../../../parameters/values"
import type { Screen } from "../../../ui/kit"
import type { CalibrationController } from "../CalibrationController"
import { checkLargeCompassInput } from "../CompassTool"
import { orientationMode } from "./compassView"
import { changedOffsets } from "./offsetView"
import { isCompleted, type View } from "./parts"
import { MANUAL_ORIENTATION } from "./postureViews"
import { abandonQuestion, thermalRequest } from "./thermalView"

/**
 * A table leads from an action's name to a function that gets the click's context and calls the
 * calibration controller. Short actions stand in the table itself, and those that read the form
 * follow as functions. These take what the user entered, or else the vehicle's value from the
 * view, and hand it on. Entries are forgotten only after the write has resolved, so a write that
 * rejects leaves the user's input in place.
 */
export type ActionContext = {
  readonly calibration: CalibrationController
  /** As the user saw it at the click. */
  readonly view: View
  /** Goes on only after the user's yes. */
  readonly confirmed: (question: string, action: () => unknown, change?: VehicleChange) => Promise<void>
  /** For a question that needs no vehicle. */
  readonly ask: Screen["ask"]
}

export const ACTIONS: Readonly<Record<string, (context: ActionContext) => unknown>> = {
  // Shared by the tools: it names no calibration, and the compass card's stop button uses it too.
  cancel: ({ calibration }) => calibration.cancel(),
  "calibration-reboot": ({ calibration, view, confirmed }) =>
    confirmed(
      isCompleted(view) ? "校准已完成，需要重启飞控。现在重启？" : "先前的校准需要重启飞控后生效。现在重启？",
      () => calibration.rebootAfterCalibration(),
      "restart",
    ),

  "orientation-start": ({ calibration }) => calibration.orientation.startOrientation(),
  "orientation-next": ({ calibration }) => calibration.orientation.nextOrientation(),
  "orientation-apply": ({ calibration, confirmed }) =>
    confirmed("确认将识别出的 AHRS_ORIENTATION 写入飞控？", () => calibration.orientation.applyOrientation()),
  "orientation-manual": writeChosenOrientation,

  "accel-start": ({ calibration }) => calibration.start("accelerometer"),
  "accel-next": ({ calibration }) => calibration.guided.nextAccelerometer(),
  "level-start": ({ calibration, confirmed }) =>
    confirmed("请确认加速度计已校准，机体已放平并保持静止。现在执行水平校准？", () =>
      calibration.start("level"),
    ),

  "compass-start": ({ calibration }) => calibration.start("compass"),
  "compass-enable-save": saveCompassSwitches,
  "compass-save": saveCompassOrientations,
  "compass-autodec": ({ calibration, view }) =>
    calibration.compass.setCompassAutomatic("COMPASS_AUTODEC", view.compass.autoDeclination === 0),
  "compass-learn": switchLearning,
  "compass-large-start": calibrateByHeading,

  "sensor-refresh": ({ calibration }) => calibration.refreshSensorParameters(),
  "bias-save": saveOffsets,

  "thermal-start": ({ calibration, view, confirmed }) => {
    // Taken from the form before the question is asked, so a late answer still confirms what was
    // entered at the click.
    const request = thermalRequest(view)
    return confirmed(
      "确认准备温度校准？将写入选中 IMU 的 TMAX 与 ENABLE=2；冷却后重新上电，全程保持静止。",
      () => calibration.thermal.startThermal(request),
    )
  },
  "thermal-reboot": ({ calibration, confirmed }) =>
    confirmed(
      "确认飞控已冷却并稳定放置，现在重启开始温度学习？重启后请勿触碰飞控。",
      () => calibration.thermal.rebootThermal(),
      "restart",
    ),
  "thermal-abandon": abandonThermalRun,
  "thermal-restore": ({ calibration }) => calibration.thermal.restoreThermalSettings(),
  "temperature-reset": ({ calibration }) => calibration.close(),
}

function writeChosenOrientation({ calibration, view, confirmed }: ActionContext): Promise<void> {
  // An untouched list yields the current orientation. The value is read once, so the question
  // names the same number that is written.
  const value = parseValueText(view.form.text(MANUAL_ORIENTATION, view.currentOrientation))
  return confirmed(`确认写入所选飞控安装方向 AHRS_ORIENTATION = ${value}？`, async () => {
    // Passing a value sets this apart from "orientation-apply", which passes none and leaves the
    // choice to the orientation tool.
    await calibration.orientation.applyOrientation(value)
    view.form.forget(MANUAL_ORIENTATION)
  })
}

async function saveCompassSwitches({ calibration, view: { form, compass } }: ActionContext): Promise<void> {
  // An untouched box counts as the vehicle has it. With compasses 1 and 2 in use and only 2
  // unticked by the user, the slots sent are [1].
  const ticked = compass.devices.filter(({ slot, enabled }) => form.isTicked(`compass-${slot}`, enabled))
  const slots = ticked.map(({ slot }) => slot)
  await calibration.compass.saveCompassEnabled(form.isTicked("compass-enabled", compass.enabled), slots)
  // The prefix covers the main switch and the box of each slot. It spares the orientation lists,
  // whose keys are parameter ids in capitals.
  form.forget("compass-")
}

async function saveCompassOrientations({ calibration, view }: ActionContext): Promise<void> {
  // The lists are read in automatic mode too, although they aren't drawn then; the mode goes along
  // with them.
  const chosen = view.compass.orientations.map(({ id, value }) => [id, Number(view.form.text(id, value))])
  await calibration.compass.saveCompass(orientationMode(view), Object.fromEntries(chosen))
  // The mode has its own key, "orientation-mode", so the user's choice of it outlasts the save.
  view.form.forget("COMPASS_ORIENT")
}

function switchLearning({ calibration, view, confirmed }: ActionContext): Promise<void> {
  const set = (on: boolean) => calibration.compass.setCompassAutomatic("COMPASS_LEARN", on)
  // Only switching on needs a yes. Any learning mode other than 0 counts as on, so a click on the
  // switch at mode 2 turns learning off at once.
  if (view.compass.learn !== 0) return set(false)
  return confirmed(
    "开启飞行偏移学习？需要 GPS 定位，学习期间不要使用定点、自动航线等位置控制模式；完成后飞控自动关闭学习。",
    () => set(true),
  )
}

function calibrateByHeading({ calibration, view: { form }, confirmed }: ActionContext): Promise<void> {
  const heading = parseValueText(form.text("large-heading"))
  // Checked ahead of the question: if this throws, the user is asked nothing and no calibration
  // starts. The tick box starts out unticked, so the user has to tick it.
  checkLargeCompassInput(heading, form.isTicked("large-confirm", false))
  return confirmed(`按真北航向 ${heading}° 执行大机体校准？这将更新罗盘校准数据。`, () =>
    calibration.compass.startLargeCompass(heading, true),
  )
}

function saveOffsets({ calibration, view, confirmed }: ActionContext): Promise<void> {
  // Worked out once, so that the count in the question and the values written agree.
  const changes = changedOffsets(view)
  const count = Object.keys(changes).length
  const save = async () => {
    await calibration.offsets.saveBias(changes)
    // Without a prefix this drops the entries of the other tools as well; unfolded cards stay
    // open.
    view.form.forget()
  }
  // With no changes there is nothing to confirm, but saveBias is still called, with an empty set.
  return count === 0 ? save() : confirmed(`确认写入 ${count} 项安装位置偏移修改？`, save)
}

async function abandonThermalRun({ calibration, view: { thermal }, ask }: ActionContext): Promise<void> {
  const options = { title: "放弃本次温度校准？", confirmLabel: "仍然放弃" }
  // Does nothing without a run. It uses ask rather than confirmed, because giving up a run must
  // not depend on a vehicle being there.
  if (thermal && (await ask(abandonQuestion(thermal), options))) calibration.thermal.abandonRun()
}
