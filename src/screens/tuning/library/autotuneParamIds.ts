// The parameters that steer AutoTune, for each kind of vehicle.

export const AUTOTUNE_COPTER_AXES_PARAM_ID = "AUTOTUNE_AXES"
export const AUTOTUNE_COPTER_PARAM_IDS = Object.freeze([
  AUTOTUNE_COPTER_AXES_PARAM_ID,
  "AUTOTUNE_AGGR",
  "AUTOTUNE_MIN_D",
  "AUTOTUNE_GMBK",
])

export const AUTOTUNE_QUADPLANE_AXES_PARAM_ID = "Q_AUTOTUNE_AXES"
/**
 * Puts Q_ in front of each copter name, so AUTOTUNE_AGGR becomes Q_AUTOTUNE_AGGR and the first
 * entry equals the axes name above. A name added to the copter list turns up here as well.
 */
export const AUTOTUNE_QUADPLANE_PARAM_IDS = Object.freeze(AUTOTUNE_COPTER_PARAM_IDS.map(id => `Q_${id}`))

export const AUTOTUNE_PLANE_PARAM_IDS = Object.freeze(["AUTOTUNE_LEVEL", "AUTOTUNE_OPTIONS"])
export const AUTOTUNE_PLANE_REVIEW_PARAM_IDS = Object.freeze([
  ...AUTOTUNE_PLANE_PARAM_IDS,
  ...AUTOTUNE_QUADPLANE_PARAM_IDS,
])
