// A frame from above, nose up, with a ring for each motor that shows which way it turns. Where two motors stand
// above one another, the upper and the lower ones are drawn side by side.
import { rounded } from "../../../basics/numbers"
import type { Arm, LayoutMotor, MotorLayout } from "../../../metadata/tables/motorLayouts"
import { attributes, html, type Markup } from "../../../ui/kit"
import { FRAME, hasFlaps } from "../motorSetup"

export type DiagramState = {
  /** It is highlighted, and its ring turns. */
  readonly activeMotor?: number | undefined
  /** These get a button with `data-pick`. */
  readonly pickable?: readonly number[]
}

type Layer = { readonly centreX: number; readonly stack?: "top" | "bottom" }
type Point = { readonly motor: LayoutMotor; readonly x: number; readonly y: number }

const HEIGHT = 430
const CENTRE_Y = 210
/** From the centre to the farthest motor, along either axis. */
const REACH = 135
const RING_RADIUS = 35
const PICK_SIZE = 60
const STACK_NAMES = { top: "上层", bottom: "下层" }
const ONE_LAYER: readonly Layer[] = [{ centreX: 210 }]
const TWO_LAYERS: readonly Layer[] = [
  { centreX: 200, stack: "top" },
  { centreX: 600, stack: "bottom" },
]

/** Three quarters of a ring, clockwise from its right over the bottom to its top, where the arrow points on. */
const CLOCKWISE = html`<path d="M${RING_RADIUS} 0A${RING_RADIUS} ${RING_RADIUS} 0 1 1 0 -${RING_RADIUS}"/><path class="arrowhead" d="M-2 -45 16 -34 -2 -25z"/>`
const RINGS = {
  cw: CLOCKWISE,
  ccw: html`<g transform="scale(-1 1)">${CLOCKWISE}</g>`,
  none: html`<circle r="${RING_RADIUS}"/>`,
}

export const isStacked = ({ motors }: MotorLayout): boolean => motors.some(({ stack }) => stack !== undefined)

/** As large as fits into the element around it. */
export function renderMotorDiagram(
  layout: MotorLayout,
  { activeMotor, pickable = [] }: DiagramState = {},
): Markup {
  const [width, layers] = isStacked(layout) ? [800, TWO_LAYERS] : [420, ONE_LAYER]
  const coordinates = [...layout.motors.flatMap(({ x, y }) => [x, y]), ...layout.arms.flat()]
  const scale = REACH / Math.max(0.5, ...coordinates.map(Math.abs))
  const points = layers.flatMap(({ centreX, stack }) =>
    layout.motors
      .filter(motor => !motor.stack || motor.stack === stack)
      .map(motor => ({
        motor,
        x: rounded(centreX + motor.x * scale, 1),
        y: rounded(CENTRE_Y + motor.y * scale, 1),
      })),
  )
  return html`
    <div class="motor-diagram"><div style="--aspect:${width / HEIGHT}">
      <svg viewBox="0 0 ${width} ${HEIGHT}" role="img" aria-label="电机 90° 俯视图">
        ${!hasFlaps(layout.frameClass) && layers.map(layer => airframe(layout.arms, layer, scale))}
        ${layers.map(({ centreX, stack }) => stack && html`<text class="layer" x="${centreX}" y="410">${STACK_NAMES[stack]}电机</text>`)}
        ${points.map(point => rotor(point, layout, point.motor.motorNumber === activeMotor))}
      </svg>
      ${points.map(point => pickable.includes(point.motor.motorNumber) && pickButton(point, width))}
    </div></div>`
}

function airframe(arms: readonly Arm[], { centreX }: Layer, scale: number): Markup {
  const lines = arms.map(arm => `M${arm.map(coordinate => rounded(coordinate * scale, 1)).join(" ")}`)
  return html`
    <g transform="translate(${centreX} ${CENTRE_Y})">
      <path class="arms" d="${lines.join("")}"/>
      <rect class="body" x="-26" y="-38" width="52" height="76" rx="10"/>
      <path class="nose" d="M0 4V-26M-11 -14 0 -26 11 -14"/>
    </g>`
}

function rotor({ motor, x, y }: Point, { frameClass }: MotorLayout, isActive: boolean): Markup {
  return html`
    <g class="rotor"${attributes({ transform: `translate(${x} ${y})`, "data-spin": motor.spin, "data-active": isActive })}>
      <circle class="disc" r="${RING_RADIUS}"/><g class="ring">${RINGS[motor.spin]}</g>
      <text>${frameClass === FRAME.single ? "M" : motor.motorNumber}</text>
    </g>`
}

function pickButton({ motor: { motorNumber, stack }, x, y }: Point, width: number): Markup {
  const share = (part: number, whole: number) => `${rounded((100 * part) / whole, 2)}%`
  return html`<button type="button" class="motor-pick"${attributes({
    "data-row": `${motorNumber}:${x}`,
    "data-pick": motorNumber,
    "aria-label": `电机 ${motorNumber}${stack ? ` ${STACK_NAMES[stack]}` : ""}`,
    style: `left:${share(x, width)};top:${share(y, HEIGHT)};width:${share(PICK_SIZE, width)}`,
  })}></button>`
}
