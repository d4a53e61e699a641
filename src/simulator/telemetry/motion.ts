// How the vehicle is turned about, and how its sticks and outputs move with it: two scripts that go round
// for ever. Time is counted in ticks; between two ticks the attitude goes on smoothly.

/** Long enough to watch, short enough to see that the vehicle is alive. */
export const MOTION_TICK_MS = 250

export type Attitude = { readonly rollDeg: number; readonly pitchDeg: number }

/** The vehicle turns during the first third of a step, and is held for the rest of it. */
const DEMO_MOTION_SCRIPT: readonly (Attitude & { readonly ticks: number })[] = [
  { ticks: 12, rollDeg: 0, pitchDeg: 0 },
  { ticks: 12, rollDeg: 0, pitchDeg: -22 },
  { ticks: 8, rollDeg: 0, pitchDeg: 0 },
  { ticks: 12, rollDeg: 22, pitchDeg: 0 },
  { ticks: 8, rollDeg: 0, pitchDeg: 0 },
]
const TURNING_PART = 0.34

/** A step without a channel lets go of the sticks. */
const DEMO_STICK_SCRIPT: readonly {
  readonly ticks: number
  readonly channel?: number
  readonly pwm?: number
}[] = [
  { ticks: 4 },
  { ticks: 5, channel: 1, pwm: 1200 },
  { ticks: 6, channel: 1, pwm: 1800 },
  { ticks: 4 },
  { ticks: 5, channel: 2, pwm: 1800 },
  { ticks: 6, channel: 2, pwm: 1200 },
  { ticks: 4 },
  { ticks: 6, channel: 3, pwm: 1900 },
  { ticks: 4 },
  { ticks: 5, channel: 4, pwm: 1200 },
  { ticks: 6, channel: 4, pwm: 1800 },
  { ticks: 4 },
]

export function attitudeAt(tick: number): Attitude {
  const { step, previous, ticksIntoStep } = stepAt(DEMO_MOTION_SCRIPT, tick)
  const turned = Math.min(1, ticksIntoStep / step.ticks / TURNING_PART)
  const eased = turned < 0.5 ? 2 * turned ** 2 : 1 - 2 * (1 - turned) ** 2
  return {
    rollDeg: previous.rollDeg + (step.rollDeg - previous.rollDeg) * eased,
    pitchDeg: previous.pitchDeg + (step.pitchDeg - previous.pitchDeg) * eased,
  }
}

/** Eight channels: four sticks, two switches, two that nobody touches. */
export function channelsAt(tick: number): number[] {
  const channels = [
    1500,
    1500,
    1100,
    1500,
    tick % 40 < 20 ? 1000 : 2000,
    tick % 60 < 30 ? 1000 : 2000,
    1500,
    1500,
  ]
  const { channel, pwm } = stepAt(DEMO_STICK_SCRIPT, tick).step
  if (channel !== undefined && pwm !== undefined) channels[channel - 1] = pwm
  return channels
}

/** Four motors that hold against the tilt, a servo that follows it, and a few fixed outputs: 16 in all. */
export function servosAt(tick: number): number[] {
  const { rollDeg, pitchDeg } = attitudeAt(tick)
  const roll = Math.round((rollDeg / 30) * 200)
  const pitch = Math.round((pitchDeg / 30) * 200)
  const motors = [roll + pitch, -roll - pitch, roll - pitch, -roll + pitch].map(change => 1500 + change)
  return [...motors, 1500 + roll, 1500, 1000, 2000, 0, 0, 0, 0, 0, 0, 0, 0]
}

function stepAt<Step extends { readonly ticks: number }>(
  script: readonly Step[],
  tick: number,
): { readonly step: Step; readonly previous: Step; readonly ticksIntoStep: number } {
  const round = script.reduce((sum, step) => sum + step.ticks, 0)
  let ticksIntoStep = ((tick % round) + round) % round
  let previous = script.at(-1)
  for (const step of script) {
    if (ticksIntoStep < step.ticks && previous) return { step, previous, ticksIntoStep }
    ticksIntoStep -= step.ticks
    previous = step
  }
  throw new RangeError(`No step for tick ${tick} in a script of ${round} ticks`)
}
