// What the tuning screen knows beside the controller: where the user is, what stands in the assistants' forms, and
// what they have worked out.
import type { TuningSnapshot } from "../../../contracts/tuning"
import type { InitialTuneProposal, RatePreview } from "../TuningController"
import { type CurveForm, START_CURVES } from "./rateForm"

export const TUNING_TABS = [
  { id: "controller", label: "控制器" },
  { id: "pid", label: "PID / 滤波" },
  { id: "initial", label: "初始配置" },
] as const

export type PageState = {
  readonly tab: (typeof TUNING_TABS)[number]["id"]
  /** The cards that the user has opened or closed. */
  readonly folds: Readonly<Record<string, boolean>>
  readonly airframe: Readonly<Record<"prop" | "cells" | "chemistry", string>>
  readonly curves: readonly CurveForm[]
  readonly proposals: readonly InitialTuneProposal[] | undefined
  /** The proposals whose tick the user has taken away. */
  readonly declined: readonly string[]
  readonly rates: RatePreview | undefined
}

export const NO_PREVIEWS = { proposals: undefined, rates: undefined } as const

export const START_STATE: PageState = {
  tab: "controller",
  folds: {},
  airframe: { prop: "10", cells: "4", chemistry: "LiPo" },
  curves: START_CURVES,
  declined: [],
  ...NO_PREVIEWS,
}

/** All that a card is drawn from. */
export type TuningView = {
  readonly tuning: TuningSnapshot
  readonly state: PageState
  /** Nothing can be changed right now. */
  readonly locked: boolean
}

/** A preview holds for as long as this text is the same. The values of the fields are no part of it. */
export const previewGround = ({ context, quad, fields }: TuningSnapshot): string =>
  JSON.stringify([context, quad, fields.map(({ id, editable }) => [id, editable])])
