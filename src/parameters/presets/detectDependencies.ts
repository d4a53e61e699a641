// When a preset is saved: what its parameters depend on, and how that was on the aircraft that they came from.
import { withoutUndefined } from "../../basics/records"
import { inferBatteryCellCount, type ParameterReader, readRoundedValue } from "./aircraftFacts"
import { PRESET_DEPENDENCY_CLASSES, PRESET_DEPENDENCY_CLASSIFIERS } from "./dependencyClasses"
import { listSerialPorts, serialPortIndexOf } from "./serialPorts"

/**
 * What was known of the aircraft when saving. Which fields can be present depends on the class:
 * ports for serial-port, cells for battery-pack, frame values for frame and airframe-tune, none
 * for the rest.
 */
export type DependencyContext = {
  /** Ascending. */
  readonly serialPorts?: readonly number[]
  readonly batteryCells?: number
  readonly frameClass?: number
  /**
   * Goes into the detail text; the later warning compares the frame class alone.
   */
  readonly frameType?: number
}

export type PresetDependency = {
  readonly classId: string
  readonly paramIds: readonly string[]
  readonly detail: string
  readonly context: DependencyContext
}

/**
 * An id is either under one dependency or unclassified. The reboot list is drawn up independently
 * of that, so its ids appear in one of the other places too.
 */
export type PresetDependencyReport = {
  readonly dependencies: readonly PresetDependency[]
  readonly rebootRequiredParamIds: readonly string[]
  readonly unclassifiedParamIds: readonly string[]
}

export function detectPresetDependencies(preset: {
  readonly paramIds: readonly string[]
  readonly readParameter: ParameterReader
  readonly isRebootRequired?: (paramId: string) => boolean
}): PresetDependencyReport {
  // Runs parallel to paramIds: the class at an index belongs to the id at that index, and
  // undefined means that no classifier matched.
  const classes = preset.paramIds.map(
    id => PRESET_DEPENDENCY_CLASSIFIERS.find(({ matches }) => matches(id))?.classId,
  )
  const idsOf = (classId: string | undefined) => preset.paramIds.filter((_, at) => classes[at] === classId)
  // Walking the table instead of the parameters gives the report its fixed order, whatever order
  // the ids come in. Within a class they keep the preset's order.
  const dependencies = PRESET_DEPENDENCY_CLASSES.flatMap(({ id: classId }) => {
    const paramIds = idsOf(classId)
    if (paramIds.length === 0) return []
    const context = presetDependencyContext(classId, paramIds, preset.readParameter)
    return { classId, paramIds, detail: describePresetDependency(classId, paramIds, context), context }
  })
  return {
    dependencies,
    rebootRequiredParamIds: preset.paramIds.filter(id => preset.isRebootRequired?.(id)),
    unclassifiedParamIds: idsOf(undefined),
  }
}

export function presetDependencyContext(
  classId: string,
  paramIds: readonly string[],
  read: ParameterReader,
): DependencyContext {
  switch (classId) {
    case "serial-port":
      // Several parameters of a port count once. The comparison has to be numeric, because the
      // default sort compares as text and would put 10 before 2.
      return {
        serialPorts: [...new Set(paramIds.flatMap(id => serialPortIndexOf(id) ?? []))].sort((a, b) => a - b),
      }
    case "battery-pack":
      // The voltage is read from the aircraft even if MOT_BAT_VOLT_MAX isn't part of the preset.
      return withoutUndefined({ batteryCells: inferBatteryCellCount(read) })
    case "frame":
    case "airframe-tune":
      return withoutUndefined({
        frameClass: readRoundedValue(read, "FRAME_CLASS"),
        frameType: readRoundedValue(read, "FRAME_TYPE"),
      })
    default:
      return {}
  }
}

export function describePresetDependency(
  classId: string,
  paramIds: readonly string[],
  { serialPorts = [], batteryCells, frameClass, frameType }: DependencyContext,
): string {
  const count = `${paramIds.length} ${paramIds.length === 1 ? "parameter" : "parameters"}`
  switch (classId) {
    case "serial-port":
      return serialPorts.length > 0 ? `${count} on ${listSerialPorts(serialPorts)}` : count
    case "battery-pack":
      return batteryCells === undefined
        ? `${count} — cell count could not be read from MOT_BAT_VOLT_MAX, so state it below`
        : `${count}, captured on a ${batteryCells}S pack`
    case "frame":
    case "airframe-tune": {
      // Compared with undefined because 0 is a real frame type and must be shown. Without a known
      // frame class the type is left out as well.
      const type = frameType === undefined ? "" : ` / FRAME_TYPE ${frameType}`
      return frameClass === undefined ? count : `${count}, captured on FRAME_CLASS ${frameClass}${type}`
    }
    default:
      return count
  }
}
