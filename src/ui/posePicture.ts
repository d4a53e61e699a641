// A quadcopter as a line drawing, in any posture: how the vehicle must be held for a calibration. The front
// rotors have the accent colour, so that the nose can be told. Drawn in the colours of the theme.

import { toRadians } from "../basics/numbers"
import { html, type Markup } from "./html"

/** Forward, right and down, as the vehicle itself counts. */
type Point = readonly [x: number, y: number, z: number]

export type PoseName = keyof typeof POSES

type Pose = {
  readonly rollDeg?: number
  readonly pitchDeg?: number
  /** The axis to turn the vehicle around, shown as a ring with an arrow. */
  readonly turn?: "x" | "y" | "z"
}

const POSES = {
  level: {},
  left: { rollDeg: -90 },
  right: { rollDeg: 90 },
  "nose-down": { pitchDeg: -90 },
  "nose-up": { pitchDeg: 90 },
  back: { rollDeg: 180 },
  compass: { turn: "x" },
  compassPitch: { turn: "y" },
  compassYaw: { turn: "z" },
} as const satisfies Record<string, Pose>

export const POSE_NAMES = Object.keys(POSES) as readonly PoseName[]

/** An arrow on the front of the body. */
const NOSE: readonly Point[] = [
  [4, -10, -8],
  [34, 0, -8],
  [4, 10, -8],
  [11, 0, -8],
]

const ARM = 42
const ROTOR_RADIUS = 25
const ROTOR_HEIGHT = -9
const RING_RADIUS = 82

const drawn = new Map<string, Markup>()

/** Each is worked out once, when it is first shown: the six postures stand beside a live attitude. */
export const calibrationImages = Object.fromEntries(
  POSE_NAMES.map(name => [name, (label = "") => drawnPicture(name, label)]),
) as Readonly<Record<PoseName, (label?: string) => Markup>>

function drawnPicture(name: PoseName, label: string): Markup {
  const key = `${name} ${label}`
  const picture = drawn.get(key) ?? posePicture(name, label)
  drawn.set(key, picture)
  return picture
}

export function posePicture(name: PoseName, label = ""): Markup {
  const pose: Pose = POSES[name]
  const place = (point: Point) => project(rotate(point, pose))
  const corners = [
    [ARM, ARM],
    [ARM, -ARM],
    [-ARM, ARM],
    [-ARM, -ARM],
  ] as const
  const parts = [
    ...corners.map(([x, y]) => ({ points: [place([0, 0, 0]), place([x, y, 0])], look: "arm" })),
    ...corners.map(([x, y]) => ({ points: [place([x, y, 0]), place([x, y, ROTOR_HEIGHT])], look: "arm" })),
    ...corners.map(([x, y]) => ({
      points: circle(([u, v]) => place([x + u * ROTOR_RADIUS, y + v * ROTOR_RADIUS, ROTOR_HEIGHT])),
      look: x > 0 ? "rotor front" : "rotor",
    })),
    ...bodyFaces().map(face => ({ points: face.map(place), look: "body" })),
    ...[-1, 1].flatMap(side => skid(side).map(line => ({ points: line.map(place), look: "skid" }))),
    { points: NOSE.map(place), look: "nose" },
  ]
  const shadow = circle(([u, v]) => project([u * 62, v * 62, 74]))
  return html`
    <svg class="pose" viewBox="-110 -100 220 200" role="img" aria-label="${label}">
      <polygon class="shadow" points="${outline(shadow)}"/>
      ${parts
        .sort((a, b) => distance(b.points) - distance(a.points))
        .map(({ points, look }) => html`<polygon class="${look}" points="${outline(points)}"/>`)}
      ${pose.turn && turnArrow(pose.turn)}
    </svg>`
}

/** One side of the landing gear: two struts and the rail that they stand on. */
function skid(side: number): Point[][] {
  const foot = (x: number): Point => [x, side * 20, 24]
  return [
    [[11, side * 10, 5], foot(13)],
    [[-11, side * 10, 5], foot(-13)],
    [foot(24), foot(-24)],
  ]
}

function bodyFaces(): Point[][] {
  const box = (x: number, y: number, z: number): Point => [x * 20, y * 11, z * 6 - 1]
  const side = (make: (u: number, v: number) => Point) => [make(-1, -1), make(1, -1), make(1, 1), make(-1, 1)]
  return [-1, 1].flatMap(at => [
    side((u, v) => box(at, u, v)),
    side((u, v) => box(u, at, v)),
    side((u, v) => box(u, v, at)),
  ])
}

function turnArrow(axis: "x" | "y" | "z"): Markup {
  const onRing = (turn: number, radius = RING_RADIUS): Point => {
    const [u, v] = [Math.cos(turn) * radius, Math.sin(turn) * radius]
    return axis === "x" ? [0, u, v] : axis === "y" ? [-u, 0, v] : [u, v, 0]
  }
  // Three quarters of a ring, so that its beginning and its end can be seen.
  const start = -Math.PI * 0.25
  const end = start + Math.PI * 1.5
  const arc = Array.from({ length: 49 }, (_, step) => project(onRing(start + ((end - start) * step) / 48)))
  const head = [onRing(end + 0.16), onRing(end - 0.06, RING_RADIUS + 9), onRing(end - 0.06, RING_RADIUS - 9)]
  return html`<polyline class="turn" points="${outline(arc)}"/><polygon class="turn-head" points="${outline(head.map(project))}"/>`
}

// ---- From space to paper

type Spot = { readonly left: number; readonly top: number; readonly far: number }

/** First the roll, then the pitch: no posture needs a heading. */
function rotate([x, y, z]: Point, { rollDeg = 0, pitchDeg = 0 }: Pose): Point {
  const [roll, pitch] = [toRadians(rollDeg), toRadians(pitchDeg)]
  const y1 = y * Math.cos(roll) - z * Math.sin(roll)
  const z1 = y * Math.sin(roll) + z * Math.cos(roll)
  return [x * Math.cos(pitch) + z1 * Math.sin(pitch), y1, z1 * Math.cos(pitch) - x * Math.sin(pitch)]
}

const HEADING = toRadians(32)
const LOOKING_DOWN = toRadians(28)

/** Seen from behind, from the left and from above. */
function project([x, y, z]: Point): Spot {
  const away = x * Math.cos(HEADING) - y * Math.sin(HEADING)
  const aside = x * Math.sin(HEADING) + y * Math.cos(HEADING)
  return {
    left: aside,
    top: z * Math.cos(LOOKING_DOWN) - away * Math.sin(LOOKING_DOWN),
    far: away * Math.cos(LOOKING_DOWN) + z * Math.sin(LOOKING_DOWN),
  }
}

function circle(place: (unit: readonly [number, number]) => Spot): Spot[] {
  return Array.from({ length: 32 }, (_, step) => {
    const turn = (step / 32) * 2 * Math.PI
    return place([Math.cos(turn), Math.sin(turn)])
  })
}

const distance = (spots: readonly Spot[]): number =>
  spots.reduce((sum, { far }) => sum + far, 0) / spots.length

const outline = (spots: readonly Spot[]): string =>
  spots.map(({ left, top }) => `${left.toFixed(1)},${top.toFixed(1)}`).join(" ")
