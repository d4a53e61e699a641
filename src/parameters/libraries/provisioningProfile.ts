// A provisioning profile sets up one aircraft of a fleet: a base backup, the parameters in which this aircraft
// differs from it, and what to check afterwards. The order of the fields is that of the file.
import { withoutUndefined } from "../../basics/records"
import { type BackupParameter, compareById, type ParameterBackup } from "../backup/ParameterBackup"
import { defaultLabel, normalizeTags, trimmedOrAbsent } from "./libraryEntries"

/**
 * One list serves both the type of a profile's source and the check on reading, so the two cannot
 * drift apart.
 */
export const PROFILE_SOURCES = ["snapshot", "live", "imported", "library"] as const

export type ValidationCheck = { readonly id: string; readonly label: string; readonly instruction?: string }

export type ParameterProvisioningProfile = {
  readonly id: string
  readonly label: string
  readonly createdAt: string
  readonly source: (typeof PROFILE_SOURCES)[number]
  readonly note?: string
  readonly tags: readonly string[]
  readonly protected: boolean
  readonly model?: string
  readonly fleet?: string
  readonly mission?: string
  readonly sourceSnapshotId?: string
  readonly sourceSnapshotLabel?: string
  readonly baseBackup: ParameterBackup
  readonly overlayParameters: readonly BackupParameter[]
  readonly validationChecklist: readonly ValidationCheck[]
}

/**
 * The fields a caller of normalizeProfile must supply; all others have a default or may be
 * missing.
 */
type Essential = "id" | "label" | "createdAt" | "baseBackup"

/** A text is a check with that label. */
type ChecklistItem = string | Partial<ValidationCheck>

/**
 * The checklist is taken out and added again because its input is looser than what is stored:
 * plain texts and incomplete checks are accepted.
 */
export type ParameterProvisioningOptions = Partial<
  Omit<ParameterProvisioningProfile, Essential | "validationChecklist">
> & { readonly validationChecklist?: readonly ChecklistItem[] }

export const defaultProfileLabel = (backup: ParameterBackup): string => defaultLabel(backup, "provisioning")

/**
 * Serves new profiles and those read from a file alike. A tidied profile comes out with the same
 * values, so reading back what was written changes nothing.
 */
export function normalizeProfile(
  given: Pick<ParameterProvisioningProfile, Essential> & ParameterProvisioningOptions,
): ParameterProvisioningProfile {
  const { baseBackup } = given
  // Fields that end up undefined must still be listed here, because the names in this object
  // decide below what counts as unknown. Were fleet left out when blank, the untrimmed " " would
  // return as an unknown field.
  const known = {
    id: given.id,
    label: trimmedOrAbsent(given.label) ?? defaultProfileLabel(baseBackup),
    createdAt: given.createdAt,
    source: given.source ?? "snapshot",
    note: trimmedOrAbsent(given.note),
    tags: normalizeTags(given.tags),
    protected: given.protected ?? false,
    model: trimmedOrAbsent(given.model),
    fleet: trimmedOrAbsent(given.fleet),
    mission: trimmedOrAbsent(given.mission),
    sourceSnapshotId: trimmedOrAbsent(given.sourceSnapshotId),
    sourceSnapshotLabel: trimmedOrAbsent(given.sourceSnapshotLabel),
    baseBackup: { ...baseBackup, parameters: baseBackup.parameters.toSorted(compareById) },
    overlayParameters: normalizeOverlayParameters(given.overlayParameters),
    validationChecklist: normalizeValidationChecklist(given.validationChecklist),
  }
  // Carries fields this program doesn't know from the file through to the next save.
  const unknownFields = Object.entries(given).filter(([name]) => !Object.hasOwn(known, name))
  return { ...withoutUndefined(known), ...Object.fromEntries(unknownFields) }
}

export function normalizeOverlayParameters(
  overlay: readonly BackupParameter[] = [],
): readonly BackupParameter[] {
  // Returning an empty list drops an entry, here one with a blank id or a value that is not
  // finite. Just these five fields are carried over.
  const usable = overlay.flatMap(({ id: givenId, value, category, label, unit }) => {
    const id = trimmedOrAbsent(givenId)
    if (id === undefined || !Number.isFinite(value)) return []
    return withoutUndefined({
      id,
      value,
      category: trimmedOrAbsent(category),
      label: trimmedOrAbsent(label),
      unit: trimmedOrAbsent(unit),
    })
  })
  // Comes after the trimming, so " C " and "C" count as one parameter, and the later one wins.
  return lastOfEachId(usable)
}

/**
 * Items without a usable label are dropped, even if they have an id or an instruction.
 */
export function normalizeValidationChecklist(
  items: readonly ChecklistItem[] = [],
): readonly ValidationCheck[] {
  return items.flatMap((item, index) => {
    const check: Partial<ValidationCheck> = typeof item === "string" ? { label: item } : item
    const label = trimmedOrAbsent(check.label)
    if (label === undefined) return []
    // Numbers by the place in the given list, dropped items included: the third item becomes
    // check-3 even when the second was blank. Once saved, the id is kept on later reads.
    const id = trimmedOrAbsent(check.id) ?? `check-${index + 1}`
    return withoutUndefined({ id, label, instruction: trimmedOrAbsent(check.instruction) })
  })
}

/** The whole backup for the profile's aircraft. */
export function deriveProvisioningProfileBackup({
  baseBackup,
  overlayParameters,
  createdAt,
}: ParameterProvisioningProfile): ParameterBackup {
  // The overlay must come second, because the last entry of each id wins. With C 3 in the base and
  // C 5 in the overlay, the result is C 5.
  const parameters = lastOfEachId([...baseBackup.parameters, ...overlayParameters])
  // Vehicle, firmware and hardware stay those of the base. The count is taken anew, since the
  // overlay may add ids.
  return { ...baseBackup, exportedAt: createdAt, parameterCount: parameters.length, parameters }
}

/** Copies, sorted by id. */
const lastOfEachId = (parameters: readonly BackupParameter[]): readonly BackupParameter[] =>
  [...new Map(parameters.map(parameter => [parameter.id, { ...parameter }])).values()].sort(compareById)
