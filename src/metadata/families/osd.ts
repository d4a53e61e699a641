// Definitions of the on-screen display: seven settings for each screen, three for each element on it.
import { type DefinitionRow, type Definitions, definitions } from "../tables/definitions"
import { MESSAGE_SEVERITY_NAMES } from "../tables/displayNames"
import { OSD_ELEMENT_NOTES, OSD_SWITCH_NOTES } from "../tables/notes"
import { DISABLED_ENABLED_NAMES } from "../tables/outputsNames"

/** The middle part of the parameter ids, and what the element is called. */
const OSD_ELEMENTS = [
  ["BAT_VOLT", "Battery Voltage"],
  ["RSSI", "RC RSSI"],
  ["ALTITUDE", "Altitude"],
  ["THROTTLE", "Throttle"],
  ["CURRENT", "Battery Current"],
  ["HEADING", "Heading"],
  ["GSPEED", "Ground Speed"],
  ["HOME", "Home Arrow"],
  ["HORIZON", "Artificial Horizon"],
  ["FLTMODE", "Flight Mode"],
] as const

/**
 * Crosses the ten elements with three settings, which makes thirty rows for a screen. Screen 2 and
 * `RSSI` give `OSD2_RSSI_EN`, `OSD2_RSSI_X` and `OSD2_RSSI_Y`. The screen number goes into the ids
 * unchecked, so the caller decides which screens exist.
 */
export function buildOsdElementDefinitions(screen: number): Definitions {
  const name = `OSD${screen}`
  // biome-ignore format: one definition a line
  const rows = OSD_ELEMENTS.flatMap(([paramSuffix, label]): DefinitionRow[] => [
    [`${name}_${paramSuffix}_EN`, `${name} ${label} Enabled`, { range: [0, 1], names: DISABLED_ENABLED_NAMES }, `Whether the ${label.toLowerCase()} element is drawn on ${name}.`],
    [`${name}_${paramSuffix}_X`, `${name} ${label} Column`, { range: [0, 59], step: 1 }, `Horizontal character-cell position for the ${label.toLowerCase()} element on ${name}.`],
    [`${name}_${paramSuffix}_Y`, `${name} ${label} Row`, { range: [0, 21], step: 1 }, `Vertical character-cell position for the ${label.toLowerCase()} element on ${name}.`],
  ])
  // The notes are handed over once for the whole group, as they are the same for all these rows.
  return definitions("osd", rows, { notes: OSD_ELEMENT_NOTES })
}

/**
 * The settings of the screen itself, in the same "osd" group as its elements. Their ids do not
 * clash with the element rows: `OSD1_ENABLE` belongs to the screen, `OSD1_HOME_EN` to an element.
 */
export function buildOsdScreenDefinitions(screen: number): Definitions {
  // Notes are given row by row here, because the two channel bounds need those about the switch
  // and the message level has none. The bounds work as a pair: with 1200 and 1500, a switch
  // channel at 1350 selects this screen.
  const name = `OSD${screen}`
  // biome-ignore format: one definition a line
  return definitions("osd", [
    [`${name}_ENABLE`, `${name} Enabled`, { range: [0, 1], notes: OSD_ELEMENT_NOTES, names: DISABLED_ENABLED_NAMES }, `Whether ${name} is available as a selectable OSD screen.`],
    [`${name}_MSG_LVL`, `${name} Message Level`, { range: [0, 7], names: MESSAGE_SEVERITY_NAMES }, `Least-severe message shown in ${name}'s MESSAGE panel. Messages less severe than this are hidden (lower = more severe), so you can keep one screen quiet (Warning) and another verbose (Debug).`],
    [`${name}_TXT_RES`, `${name} Text Resolution`, { range: [0, 2], step: 1, notes: OSD_ELEMENT_NOTES }, `Character-grid resolution for ${name} on HD digital OSD systems (e.g. 50x18 vs 60x22). Ignored by analog MAX7456.`],
    [`${name}_FONT`, `${name} Font`, { range: [0, 21], step: 1, notes: OSD_ELEMENT_NOTES }, `Font index used for ${name}.`],
    [`${name}_CHAN_MIN`, `${name} Channel Min`, { range: [900, 2100], step: 1, unit: "µs", notes: OSD_SWITCH_NOTES }, `Lower RC PWM bound (us) of the switch range that selects ${name}.`],
    [`${name}_CHAN_MAX`, `${name} Channel Max`, { range: [900, 2100], step: 1, unit: "µs", notes: OSD_SWITCH_NOTES }, `Upper RC PWM bound (us) of the switch range that selects ${name}.`],
    [`${name}_ESC_IDX`, `${name} ESC Index`, { range: [0, 32], step: 1, notes: OSD_ELEMENT_NOTES }, `Which ESC's telemetry the ${name} ESC elements show (0 = average/all).`],
  ])
}
