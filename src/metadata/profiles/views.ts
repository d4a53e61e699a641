// What all profiles are put together from: their screens, categories and presets.
import type {
  AppView,
  ParameterCategory,
  ParameterPreset,
  ParameterPresetGroup,
} from "../../contracts/profiles"

/** Id, label, order, description for a multicopter. */
// biome-ignore format: one screen a line
const VIEWS: readonly (readonly [id: string, label: string, order: number, description: string])[] = [
  ["setup", "Setup", 1, "Connection, calibration, and guided setup."],
  ["ports", "Ports", 2, "Serial roles, GPS links, and peripheral setup."],
  ["osd", "OSD & VTX", 4, "FPV display backend, overlay switching, and video-transmitter control."],
  ["receiver", "Receiver", 5, "RC mapping, ranges, and flight modes."],
  ["motors", "Motors", 7, "Frame class, motor map, direction tests, ESC protocol, and verification review."],
  ["servos", "Servos", 7.5, "Peripheral servo function assignments — gimbal, parachute, gripper, and other aux outputs."],
  ["failsafe", "Failsafe", 9, "RC, battery, and advanced failsafe overview."],
  ["logs", "Logs", 10, "Onboard log backend, retention, and replay summary."],
  ["snapshots", "Snapshots", 11, "Capture, compare, and restore known-good parameter sets."],
  ["tuning", "Tuning", 12, "Beginner-safe flight-feel and acro-rate tuning."],
  ["presets", "Presets", 13, "Curated, explainable tuning bundles with automatic backup."],
  ["config", "Config", 13.5, "Baseline misc — board orientation, arming behavior, system identity, statistics."],
  ["parameters", "Parameters", 14, "Low-level parameter editing and backup work."],
]

/** The screens in their order, with the vehicle's own labels and descriptions where it has any. */
export function appViews(
  descriptions: Readonly<Record<string, string>> = {},
  labels: Readonly<Record<string, string>> = {},
): AppView[] {
  return VIEWS.map(([id, label, order, description]) => ({
    id,
    label: labels[id] ?? label,
    description: descriptions[id] ?? description,
    order,
  }))
}

export type CategoryRow = readonly [
  id: string,
  label: string,
  order: number,
  viewId: string,
  description: string,
]

export function categories(rows: readonly CategoryRow[]): Record<string, ParameterCategory> {
  return Object.fromEntries(
    rows.map(([id, label, order, viewId, description]) => [id, { id, label, description, order, viewId }]),
  )
}

/** Records by their own id, in the order given. */
export function byId<Item extends { readonly id: string }>(items: readonly Item[]): Record<string, Item> {
  return Object.fromEntries(items.map(item => [item.id, item]))
}

export const presetGroups = (...groups: readonly ParameterPresetGroup[]) => byId(groups)

export type StarterPresetRow = readonly [
  id: string,
  label: string,
  values: Readonly<Record<string, number>>,
  tags: readonly string[],
  description: string,
]

/** Presets that choose the kind of vehicle on a fresh board and nothing else, in the order of their rows. */
export function starterPresets(
  cautions: readonly string[],
  rows: readonly StarterPresetRow[],
): ParameterPreset[] {
  return rows.map(([id, label, values, tags, description], order) => ({
    id,
    label,
    description,
    groupId: "starter-config",
    order,
    values: Object.entries(values).map(([paramId, value]) => ({ paramId, value })),
    tags,
    cautions,
  }))
}
