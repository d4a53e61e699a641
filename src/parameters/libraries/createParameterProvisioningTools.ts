// A provisioning library keeps profiles, newest first. Here is everything that can be done with one, over one clock
// and one source of ids.
import type { ParameterToolsHost } from "../backup/createParameterBackupTools"
import { BACKUP_APPLICATION, type ParameterBackup } from "../backup/ParameterBackup"
import {
  type LibrarySelector,
  selectEntry,
  sortNewestFirst,
  trimmedOrAbsent,
  withStorableValues,
} from "./libraryEntries"
import {
  hasFields,
  isAbsentOr,
  isBoolean,
  isListOf,
  isOneOf,
  isStoredBackup,
  isStoredParameter,
  isText,
  libraryHeader,
  optional,
  readLibraryFile,
} from "./libraryFile"
import {
  deriveProvisioningProfileBackup,
  normalizeProfile,
  type ParameterProvisioningOptions,
  type ParameterProvisioningProfile,
  PROFILE_SOURCES,
} from "./provisioningProfile"

/**
 * Written into each new library and demanded again on reading, so changing this text would make
 * files saved earlier unreadable.
 */
const KIND = "parameter-provisioning-library"

export type ParameterProvisioningLibrary = {
  readonly schemaVersion: 1
  readonly application: typeof BACKUP_APPLICATION
  readonly kind: typeof KIND
  readonly name: string
  readonly updatedAt: string
  readonly profiles: readonly ParameterProvisioningProfile[]
}

/**
 * Holds no library itself: each tool takes one and returns a new value. The clock and the ids are
 * asked for at each call, not once here.
 */
export function createParameterProvisioningTools(host: ParameterToolsHost) {
  // ISO text in UTC has a fixed layout, so comparing two such times as text also orders them by
  // time.
  const now = () => new Date(host.nowUnixMs()).toISOString()
  return Object.freeze({
    // The options are spread first, so the id, label, time and base set here win over fields of
    // the same name. The time is that of the profile's making, not the backup's export time.
    // Values that JSON cannot hold are removed before normalizing.
    createParameterProvisioningProfile: (
      backup: ParameterBackup,
      label = "",
      options: ParameterProvisioningOptions = {},
    ) =>
      normalizeProfile({
        ...options,
        id: host.nextId("profile"),
        label,
        createdAt: now(),
        baseBackup: withStorableValues(backup),
      }),
    createParameterProvisioningLibrary: (
      name?: string,
      profiles: readonly ParameterProvisioningProfile[] = [],
    ): ParameterProvisioningLibrary => ({
      schemaVersion: 1,
      application: BACKUP_APPLICATION,
      kind: KIND,
      name: libraryName(name),
      updatedAt: now(),
      profiles: sortProfiles(profiles),
    }),
    sortParameterProvisioningProfiles: sortProfiles,
    // Without a selector this takes the first profile as the library stands and does not sort, so
    // the list must already be newest first, as creating and parsing leave it.
    selectParameterProvisioningProfileFromLibrary: (
      library: ParameterProvisioningLibrary,
      selector?: LibrarySelector,
    ) => selectEntry(library.profiles, selector),
    // Sorts once more because a caller may have put a library together by hand. The field
    // updatedAt is written as it stands.
    serializeParameterProvisioningLibrary: (library: ParameterProvisioningLibrary): string =>
      JSON.stringify({ ...library, profiles: sortProfiles(library.profiles) }, null, 2),
    parseParameterProvisioningLibrary,
    deriveProvisioningProfileBackup,
  })
}

/**
 * A blank name counts as none: " " gives the default.
 */
const libraryName = (name: string | undefined): string =>
  trimmedOrAbsent(name) ?? "Corvane Configurator Provisioning Library"

const sortProfiles = (profiles: readonly ParameterProvisioningProfile[]) =>
  sortNewestFirst(profiles, profile => profile.createdAt)

/**
 * Tags and the protected flag may be absent in a file although the type requires them, because
 * normalizeProfile fills in an empty list and false. The checklist and the overlay must be
 * present, even if empty.
 */
const isProvisioningLibrary = hasFields({
  ...libraryHeader(KIND),
  profiles: isListOf(
    hasFields({
      id: isText,
      label: isText,
      createdAt: isText,
      source: isOneOf(...PROFILE_SOURCES),
      tags: isAbsentOr(isListOf(isText)),
      protected: isAbsentOr(isBoolean),
      ...optional(isText, "note", "model", "fleet", "mission", "sourceSnapshotId", "sourceSnapshotLabel"),
      baseBackup: isStoredBackup,
      overlayParameters: isListOf(isStoredParameter),
      validationChecklist: isListOf(
        hasFields({ id: isText, label: isText, instruction: isAbsentOr(isText) }),
      ),
    }),
  ),
})

/**
 * The shape is checked before anything is normalized, since normalizeProfile trims texts and walks
 * lists without testing their types. The header, updatedAt and unknown fields of the file are
 * kept; only the name and the profiles are replaced.
 */
function parseParameterProvisioningLibrary(text: string): ParameterProvisioningLibrary {
  const file = readLibraryFile<ParameterProvisioningLibrary>(text, isProvisioningLibrary, {
    notJson: "Provisioning library is not valid JSON:",
    wrongShape:
      "Provisioning library does not match the expected Corvane Configurator provisioning-library schema.",
  })
  return {
    ...file,
    name: libraryName(file.name),
    profiles: sortProfiles(file.profiles.map(normalizeProfile)),
  }
}
