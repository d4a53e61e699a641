// The frame: the card that shows the present one, and the gallery from which the user picks another.

import { ARDUPILOT_SOURCES } from "../../../basics/outsideAddresses"
import { HELICOPTER_CLASSES } from "../../../metadata/tables/airframes"
import type { MotorLayout } from "../../../metadata/tables/motorLayouts"
import {
  attributes,
  button,
  card,
  emptyState,
  externalLink,
  html,
  type Markup,
  type ScreenActions,
  selectField,
} from "../../../ui/kit"
import { FRAME, isScriptedClass } from "../motorSetup"
import type { MotorMixingSnapshot } from "../motorSnapshot"
import {
  drawnLayout,
  FRAME_CLASS_TITLES,
  isDocumented,
  isExpertFrameClass,
  motorLayoutTitle,
  selectableLayouts,
} from "./frames"
import type { MotorPage } from "./MotorPage"
import { type DiagramState, renderMotorDiagram } from "./motorDiagram"
import { isLocked, type PageState, type PickedFrame, reasonToShow } from "./pageState"

const COROTATING_SCRIPT = `${ARDUPILOT_SOURCES}/master/libraries/AP_Scripting/examples/X8-corotating.lua`
const QUAD_X: PickedFrame = { frameClass: FRAME.quad, frameType: 1 }

export function layoutCard(motors: MotorMixingSnapshot): Markup {
  const layout = drawnLayout(motors)
  const { diagram, frameClass, isHelicopter } = motors
  const isOtherFrame = isHelicopter && !HELICOPTER_CLASSES.includes(frameClass.value ?? -1)
  const title = diagram
    ? motorLayoutTitle(diagram)
    : (!isOtherFrame && FRAME_CLASS_TITLES[frameClass.value ?? -1]) || "机架布局"
  const aside = button("更改混控", { id: "frame-change", disabled: isLocked(motors) || motors.isHelicopter })
  const withoutLayout =
    frameClass.value === undefined
      ? reasonToShow(motors.blocked)
      : isOtherFrame
        ? "FRAME_CLASS 不是直升机机架，舵机没有输出。请在参数表中改为 6（单旋翼）、11 或 13，再重启飞控。"
        : whyNoLayout(frameClass.value)
  return card(
    { title, icon: "motor", aside, className: "motor-layout" },
    layout ? renderMotorDiagram(layout, wizardMarks(motors)) : emptyState(withoutLayout, { icon: "motor" }),
  )
}

const whyNoLayout = (frameClass: number): string =>
  isScriptedClass(frameClass) ? "布局由飞控 Lua 脚本定义。" : "此机架使用专用混控。"

function wizardMarks({ wizard, activeMotors }: MotorMixingSnapshot): DiagramState {
  if (wizard?.phase !== "spinning" && wizard?.phase !== "answer") return {}
  const motors = activeMotors.map(({ motorNumber }) => motorNumber)
  return wizard.phase === "answer" && wizard.pass === "order"
    ? { pickable: motors.filter(motor => !(motor in wizard.mapping)) }
    : { activeMotor: motors[wizard.step] }
}

/** Nothing while the picker is closed. A vehicle without a frame has nothing else to show. */
export function pickedFrame(motors: MotorMixingSnapshot, { picked }: PageState): PickedFrame | undefined {
  if (motors.isHelicopter) return undefined
  const frame = picked ?? (motors.frameClass.value === 0 ? presentFrame(motors) : undefined)
  return frame && !motors.expert && isExpertFrameClass(frame.frameClass) ? QUAD_X : frame
}

const presentFrame = ({ frameClass, frameType }: MotorMixingSnapshot): PickedFrame => ({
  frameClass: frameClass.value || QUAD_X.frameClass,
  frameType: frameType.value ?? QUAD_X.frameType,
})

export function framePicker(motors: MotorMixingSnapshot, picked: PickedFrame): Markup {
  const { frameClass } = picked
  const showsCorotating = frameClass === FRAME.corotating || (frameClass === FRAME.octaQuad && motors.expert)
  const layouts = selectableLayouts(motors).filter(
    layout => layout.frameClass === frameClass || (showsCorotating && layout.frameClass === FRAME.corotating),
  )
  const cannotApply = motors.busy || motors.blocked !== "" || isScriptedClass(frameClass)
  return card(
    { title: "机架布局", icon: "motor", className: "frame-picker" },
    html`
      <div class="actions">
        <label for="frame-class">机架类型</label>${classSelect(motors, frameClass)}
        ${motors.frameClass.value !== 0 && button("返回", { id: "frame-back" })}
        ${button("应用混控", { id: "frame-apply", look: "primary", disabled: cannotApply })}
      </div>
      ${
        layouts.length > 0
          ? html`<div class="frame-gallery">${layouts.map(layout => frameCard(motors, layout, picked))}</div>`
          : emptyState(whyNoLayout(frameClass), { icon: "motor" })
      }
      ${
        showsCorotating &&
        html`<p class="hint">Corotating 布局使用 FRAME_CLASS 17，并需运行 ${externalLink("X8-corotating.lua", COROTATING_SCRIPT)}；电机编号顺序由脚本的 MOT_X8C_ORDER 选择。</p>`
      }`,
  )
}

function classSelect({ frameClass, expert, acknowledged, busy }: MotorMixingSnapshot, value: number): Markup {
  const choices = (frameClass.meta?.options ?? [])
    .filter(option => expert || !isExpertFrameClass(option.value))
    .map(({ value, label }) => ({
      value,
      label: `${FRAME_CLASS_TITLES[value] ?? label} · ${label}`,
      disabled: value === 0 || HELICOPTER_CLASSES.includes(value),
    }))
  return selectField(choices, { id: "frame-class", value, disabled: !acknowledged || busy })
}

function frameCard(motors: MotorMixingSnapshot, layout: MotorLayout, picked: PickedFrame): Markup {
  const { key, frameClass, frameType } = layout
  const [scripted, documented] = [isScriptedClass(frameClass), isDocumented(motors, layout)]
  const state = {
    "data-row": key,
    "data-frame-type": frameType,
    "aria-label": motorLayoutTitle(layout),
    "aria-pressed": String(frameClass === picked.frameClass && frameType === picked.frameType),
    disabled: !motors.acknowledged || motors.busy || scripted || !documented,
  }
  return html`
    <button type="button" class="frame-card"${attributes(state)}>
      ${renderMotorDiagram(layout)}<strong>${motorLayoutTitle(layout)}</strong>
      ${scripted && html`<small>FRAME_CLASS 17 · 需运行 X8-corotating.lua</small>`}
      ${!documented && html`<small>参数表未收录 · 仅作参考</small>`}
    </button>`
}

export const frameActions = (page: MotorPage): ScreenActions => ({
  "click #frame-change": () => openPicker(page),
  "click #frame-back": () => page.set({ picked: undefined }),
  "change #frame-class": ({ value }) => pickClass(page, Number(value)),
  "click [data-frame-type]": ({ dataset }) => {
    const picked = pickedFrame(page.snapshot, page.state)
    page.set({ picked: picked && { ...picked, frameType: Number(dataset.frameType) } })
  },
  "click #frame-apply": () => applyFrame(page),
})

async function openPicker(page: MotorPage): Promise<void> {
  const body = () =>
    html`<p>更改混控会将现有电机顺序和转向恢复为默认值，并写入对应参数。保存后需重启飞控。</p>`
  if (await page.ask({ title: "更改混控", body, confirmLabel: "继续选择" }))
    page.set({ picked: presentFrame(page.snapshot) })
}

function pickClass(page: MotorPage, frameClass: number): void {
  const motors = page.snapshot
  const first = selectableLayouts(motors).find(
    layout => layout.frameClass === frameClass && isDocumented(motors, layout),
  )
  page.set({ picked: { frameClass, frameType: first?.frameType ?? 0 } })
}

async function applyFrame(page: MotorPage): Promise<void> {
  const picked = pickedFrame(page.snapshot, page.state)
  if (!picked) return
  page.set({ picked })
  // A change that broke off may hold the new frame already, but not yet all of its outputs.
  if (await page.confirmPlan(page.motors.reviewFrame(picked.frameClass, picked.frameType)))
    page.set({ picked: undefined })
}
