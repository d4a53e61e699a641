// How the model moves towards what it shall show. Angles are in radians, about the model's own axes.

export type Pose = { readonly x: number; readonly y: number; readonly z: number }

/** Roll, pitch and yaw: right wing down, nose up and nose to the right are positive. */
export type Angles = readonly [roll: number, pitch: number, yaw: number]

/** What a full deflection of a stick shows. */
const STICK_SCALE: Angles = [0.65, 0.65, 1.05]
const SHARE_PER_FRAME = 0.15
/** Less than anybody can see. */
const SETTLED = 0.0005

export function exactPose([roll, pitch, yaw]: Angles): Pose {
  return { x: pitch, y: -yaw, z: -roll }
}

export function stickPose([roll, pitch, yaw]: Angles): Pose {
  return exactPose([roll * STICK_SCALE[0], pitch * STICK_SCALE[1], yaw * STICK_SCALE[2]])
}

/** One frame's step. The last one arrives, so that nothing more needs to be drawn. */
export function easeTowards(now: Pose, target: Pose): Pose {
  const step = (from: number, to: number) =>
    Math.abs(to - from) < SETTLED ? to : from + (to - from) * SHARE_PER_FRAME
  return { x: step(now.x, target.x), y: step(now.y, target.y), z: step(now.z, target.z) }
}

export const samePose = (a: Pose, b: Pose): boolean => a.x === b.x && a.y === b.y && a.z === b.z
