// Reads the JSON of a library. One field of the wrong type refuses the whole file; fields that we don't know stay.
import { errorText } from "../../basics/errorText"
import { isRecord } from "../../basics/records"
import { BACKUP_APPLICATION } from "../backup/ParameterBackup"

/**
 * Checks answer only yes or no, so they can be nested freely, but an error cannot say which field
 * failed.
 */
type Check = (value: unknown) => boolean

export const isText: Check = value => typeof value === "string"
export const isNumber: Check = value => typeof value === "number"
export const isBoolean: Check = value => typeof value === "boolean"
export const isOneOf =
  (...allowed: readonly unknown[]): Check =>
  value =>
    allowed.includes(value)
/**
 * A null in the file is not absent: it goes to the inner check, and isText, for one, refuses it.
 */
export const isAbsentOr =
  (check: Check): Check =>
  value =>
    value === undefined || check(value)
/**
 * An empty list passes.
 */
export const isListOf =
  (check: Check): Check =>
  value =>
    Array.isArray(value) && value.every(check)
/**
 * A missing field reaches its check as undefined, so a required one fails and an optional one
 * passes. Names outside the table are not looked at.
 */
export const hasFields =
  (fields: Readonly<Record<string, Check>>): Check =>
  value =>
    isRecord(value) && Object.entries(fields).every(([name, check]) => check(value[name]))

/** Fields that may be absent, all of one type. */
export const optional = (check: Check, ...names: readonly string[]): Record<string, Check> =>
  Object.fromEntries(names.map(name => [name, isAbsentOr(check)]))

export const isStoredParameter = hasFields({
  id: isText,
  value: isNumber,
  ...optional(isText, "category", "label", "unit"),
})

/**
 * Only the application and the parameters are required, so code that takes a stored backup must
 * expect the rest to be absent.
 */
export const isStoredBackup = hasFields({
  application: isOneOf(BACKUP_APPLICATION),
  parameters: isListOf(isStoredParameter),
  ...optional(isNumber, "schemaVersion", "parameterCount"),
  ...optional(isText, "appVersion", "appGitHash", "appGitBranch", "exportedAt"),
  ...optional(isText, "firmware", "firmwareVersion", "firmwareGitHash"),
  vehicle: isAbsentOr(
    hasFields({
      ...optional(isText, "firmware", "vehicle", "flightMode"),
      ...optional(isNumber, "systemId", "componentId"),
    }),
  ),
  hardware: isAbsentOr(
    hasFields({
      ...optional(isNumber, "boardVersion", "boardType", "vendorId", "productId"),
      ...optional(isText, "uid"),
    }),
  ),
})

/** The fields with which every library opens. */
export const libraryHeader = (kind: string): Record<string, Check> => ({
  schemaVersion: isOneOf(1),
  application: isOneOf(BACKUP_APPLICATION),
  kind: isOneOf(kind),
  name: isText,
  updatedAt: isText,
})

/**
 * The type Library is only asserted, so the check passed in must cover what the caller relies on.
 * The result is the parsed file as it stands; trimming, defaults and sorting are left to the
 * callers.
 */
export function readLibraryFile<Library>(
  text: string,
  isLibrary: Check,
  failures: { readonly notJson: string; readonly wrongShape: string },
): Library {
  let file: unknown
  try {
    file = JSON.parse(text)
  } catch (error) {
    // Keeps the parser's own message behind the caller's text.
    throw new Error(`${failures.notJson} ${errorText(error, "Unknown parse error.")}`)
  }
  if (!isLibrary(file)) throw new Error(failures.wrongShape)
  return file as Library
}
