// A backup as text: as JSON, as lines of "NAME,VALUE" (.parm), or as the tab-separated lines of other ground
// stations (.params). Every value is written so that it reads back as the very same one.
import { MAV_PARAM_TYPE } from "../../protocol/enumerations"
import { shortestValueText } from "../values"
import type { ParameterBackup } from "./ParameterBackup"

/**
 * Values go out as full doubles here, without shortestValueText. JSON would write a NaN as null,
 * which the parser refuses; createParameterBackup has already left such values out.
 */
export const serializeParameterBackup = (backup: ParameterBackup): string => JSON.stringify(backup, null, 2)

export function serializeParameterBackupAsParm(backup: ParameterBackup): string {
  // The float nearest to 123.456789 is written as 123.45679, which gives the same float when
  // rounded to single precision again.
  const lines = backup.parameters.map(({ id, value }) => `${id},${shortestValueText(value)}`)
  return [...backupHeaderLines(backup), ...lines, ""].join("\n")
}

export function serializeParameterBackupAsParams(backup: ParameterBackup): string {
  // A backup read from a text file has no vehicle, so both ids fall back to 1.
  const { systemId = 1, componentId = 1 } = backup.vehicle ?? {}
  // A backup doesn't keep parameter types, so each row is marked REAL32. Our own parser skips the
  // ids before the name and ignores the type after the value.
  const lines = backup.parameters.map(({ id, value }) =>
    [systemId, componentId, id, shortestValueText(value), MAV_PARAM_TYPE.REAL32].join("\t"),
  )
  return [
    `# Onboard parameters for vehicle ${systemId}`,
    ...backupHeaderLines(backup),
    "# Vehicle-Id Component-Id Name Value Type",
    ...lines,
    "",
  ].join("\n")
}

/**
 * Each line begins with "#", which the parser cuts off as a comment; only the kind of vehicle is
 * read back, from the Firmware line. Entries that come out undefined, false or empty are dropped
 * at the end.
 */
function backupHeaderLines(backup: ParameterBackup): readonly string[] {
  const { vehicle, hardware } = backup
  const version = backup.appVersion && `v${backup.appVersion}`
  const source = inParentheses([backup.appGitHash, backup.appGitBranch])
  const firmware = [backup.firmware, backup.firmwareVersion, inParentheses([backup.firmwareGitHash])]
  // The board numbers are tested against undefined, so that a 0 is still written, while an empty
  // uid is left out.
  const lines = [
    joined(["Corvane Configurator", version, source]),
    `Exported: ${backup.exportedAt}`,
    backup.firmware && backup.firmware !== "Unknown" && `Firmware: ${joined(firmware)}`,
    vehicle && `Vehicle: sysid=${vehicle.systemId} compid=${vehicle.componentId} mode=${vehicle.flightMode}`,
    hardware?.vendorId !== undefined && `Board: vendor=0x${hexadecimal(hardware.vendorId)}`,
    hardware?.productId !== undefined && `Board: product=0x${hexadecimal(hardware.productId)}`,
    hardware?.boardType !== undefined && `Board: boardType=${hardware.boardType}`,
    hardware?.boardVersion !== undefined && `Board: boardVersion=${hardware.boardVersion}`,
    hardware?.uid && `Board: uid=${hardware.uid}`,
    `Parameters: ${backup.parameterCount}`,
  ]
  // A line break within a text would turn its rest into a parameter.
  return lines.flatMap(line => (line ? [`# ${line.replace(/\s+/g, " ")}`] : []))
}

/**
 * Skips undefined and empty parts, so that a missing version leaves no double space behind.
 */
const joined = (parts: readonly (string | undefined)[], separator = " "): string =>
  parts.filter(Boolean).join(separator)

/**
 * Gives "(abc, main)" for two parts, "(main)" when the first is missing, and an empty text without
 * any, which joined then drops.
 */
const inParentheses = (parts: readonly (string | undefined)[]): string =>
  parts.some(Boolean) ? `(${joined(parts, ", ")})` : ""

/**
 * Pads to at least four digits: 26 becomes "001a". Longer numbers are not cut.
 */
const hexadecimal = (value: number): string => value.toString(16).padStart(4, "0")
