// All that the program knows by heart about ArduCopter.
import type { VehicleMetadata } from "../../../contracts/profiles"
import { appViews } from "../views"
import { COPTER_CATEGORIES } from "./categories"
import { COPTER_PARAMETERS } from "./parameters"
import { COPTER_PRESET_GROUPS, COPTER_PRESETS } from "./presets"
import { COPTER_SETUP_SECTIONS } from "./setupSections"

/**
 * Joins the copter's categories, presets, parameters and setup sections into one object, built
 * once when the module loads and shared by its importers; presets refer to parameters by id, so
 * the two must stay in step.
 */
export const COPTER_METADATA: VehicleMetadata = {
  firmware: "ArduCopter",
  appViews: appViews(),
  categories: COPTER_CATEGORIES,
  presetGroups: COPTER_PRESET_GROUPS,
  presets: COPTER_PRESETS,
  parameters: COPTER_PARAMETERS,
  setupSections: COPTER_SETUP_SECTIONS,
}
