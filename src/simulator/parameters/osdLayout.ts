// The copter lists the items of its first OSD screen; where most of them stand, and the other three screens,
// follow from that. Items without a place are set one under the other, column by column.

const ROWS = 14
const COLUMN_WIDTH = 8

/** The few items that are switched on beside those of the first screen. */
const SWITCHED_ON = [
  "OSD2_BAT_VOLT_EN",
  "OSD2_FLTMODE_EN",
  "OSD2_HORIZON_EN",
  "OSD3_RSSI_EN",
  "OSD3_ALTITUDE_EN",
  "OSD3_HEADING_EN",
  "OSD4_CURRENT_EN",
  "OSD4_GSPEED_EN",
  "OSD4_HOME_EN",
]

export function layoutDemoOsdItems(listed: ReadonlyMap<string, number>): Map<string, number> {
  const parameters = new Map(listed)
  placeItems(parameters)
  for (const [id, value] of [...parameters]) {
    const setting = /^OSD1_(.+)$/.exec(id)?.[1]
    if (!setting) continue
    for (const screen of [2, 3, 4])
      parameters.set(`OSD${screen}_${setting}`, setting.endsWith("_EN") ? 0 : value)
  }
  for (const id of SWITCHED_ON) parameters.set(id, 1)
  return parameters
}

function placeItems(parameters: Map<string, number>): void {
  let column = 1
  let row = 1
  for (const id of [...parameters.keys()]) {
    const item = /^OSD1_(.+)_EN$/.exec(id)?.[1]
    if (!item || parameters.has(`OSD1_${item}_X`)) continue
    parameters.set(`OSD1_${item}_X`, column)
    parameters.set(`OSD1_${item}_Y`, row)
    row++
    if (row <= ROWS) continue
    row = 1
    column += COLUMN_WIDTH
  }
}
