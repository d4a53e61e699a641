// What the root facade offers for building, measuring and exchanging plans.
import { mapArea, mapDistance } from "./measures"
import { plannerCommands, planPoint } from "./missionItems"
import { exportPlan, importPlan } from "./planFiles"

export const plannerTools = Object.freeze({
  planPoint,
  importPlan,
  exportPlan,
  plannerCommands,
  mapDistance,
  mapArea,
})
