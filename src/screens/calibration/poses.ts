// What the postures are called.
import type { AccelPosture } from "../../parameters/accelerometerPostures"

export const POSE_LABELS: Readonly<Record<AccelPosture, string>> = {
  level: "水平",
  left: "左侧朝下",
  right: "右侧朝下",
  "nose-down": "机头朝下",
  "nose-up": "机头朝上",
  back: "倒置",
}

/** The first two find the board's mounting, and the third checks it. */
export const ORIENTATION_POSES: readonly AccelPosture[] = ["level", "nose-down", "right"]
