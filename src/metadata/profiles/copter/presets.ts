// Ready sets of values for a multicopter: frames to start from, how it feels, how fast it turns.
import type { ParameterPreset } from "../../../contracts/profiles"
import {
  ACRO_RATE_PRESET_CAUTIONS,
  FLIGHT_FEEL_PRESET_CAUTIONS,
  PRESET_PREREQUISITE_NOTES,
  STARTER_FRAME_PRESET_CAUTIONS,
} from "../../tables/notes"
import { byId, presetGroups, starterPresets } from "../views"
import { AIRFRAME_PRESET_VALUES } from "./airframePreset"

/**
 * Builds the multicopter's presets and the groups they are shown under, once, when the module
 * loads. Tuning presets are written as compact rows of this shape, which `tuningPreset` expands
 * into full objects; starter frames go through `starterPresets`, and the complete airframe is
 * written out in full. The three kinds meet in one list that `byId` turns into `COPTER_PRESETS`.
 * Presets and groups are tied only by the group id string, so renaming a group means changing it
 * in both places. Position gives each row entry its meaning, and only the trailing note may be
 * left out.
 */
type PresetRow = readonly [
  id: string,
  label: string,
  order: number,
  values: readonly (readonly [paramId: string, value: number])[],
  tags: readonly string[],
  description: string,
  note?: string,
]

/** Quad, Hexa, Octa, OctaQuad, Y6, Tri, CoaxCopter, BiCopter, DodecaHexa and Deca. */
const MULTIROTOR_FRAME_CLASSES = [1, 2, 3, 4, 5, 7, 9, 10, 12, 14]

/**
 * The ids "flight-feel", "acro-rates" and "airframes" are repeated as `groupId` where
 * `COPTER_PRESETS` is built, and a preset whose string differs would belong to no group here. The
 * `order` numbers run from 0 to 3 across the groups and are separate from the `order` of the
 * presets, which counts within one group: "Gentle Acro" has order 1 inside a group that itself has
 * order 2.
 */
export const COPTER_PRESET_GROUPS = presetGroups(
  {
    id: "starter-config",
    label: "Starter Config",
    order: 0,
    description:
      "One-tap airframe selection to bootstrap a fresh board — sets the frame class and layout only.",
  },
  {
    id: "flight-feel",
    label: "Flight Feel",
    order: 1,
    description: "Preset bundles for angle-mode feel, smoothing, and general yaw response.",
  },
  {
    id: "acro-rates",
    label: "Acro Rates",
    order: 2,
    description: "Preset bundles for acro roll, pitch, and yaw stick sensitivity.",
  },
  {
    id: "airframes",
    label: "Complete Airframes",
    order: 3,
    description:
      "Full configurations for specific builds. Applying one replaces most of the vehicle configuration.",
  },
)

// biome-ignore format: one preset a line
const STARTER_FRAMES = starterPresets(STARTER_FRAME_PRESET_CAUTIONS, [
  ["starter-quad-x", "Quad X", { FRAME_CLASS: 1, FRAME_TYPE: 1 }, ["frame", "quad", "starter"], "Four-motor quad in the X layout — the most common multirotor airframe."],
  ["starter-quad-plus", "Quad Plus", { FRAME_CLASS: 1, FRAME_TYPE: 0 }, ["frame", "quad", "starter"], "Four-motor quad in the plus layout, with one motor at the nose."],
  ["starter-hexa-x", "Hexa X", { FRAME_CLASS: 2, FRAME_TYPE: 1 }, ["frame", "hexa", "starter"], "Six-motor hexa in the X layout."],
  ["starter-octa-x", "Octa X", { FRAME_CLASS: 3, FRAME_TYPE: 1 }, ["frame", "octa", "starter"], "Eight-motor octa in the X layout, each motor on its own arm."],
  ["starter-octaquad-x", "OctaQuad X (X8)", { FRAME_CLASS: 4, FRAME_TYPE: 1 }, ["frame", "octaquad", "x8", "starter"], "Four arms with coaxial motor pairs (X8)."],
  ["starter-y6", "Y6", { FRAME_CLASS: 5, FRAME_TYPE: 10 }, ["frame", "y6", "starter"], "Three arms with coaxial motor pairs (Y6B mixing)."],
])

// biome-ignore format: one preset a line
const FLIGHT_FEEL: readonly PresetRow[] = [
  ["flight-feel-cinematic", "Cinematic Glide", 0, [["ATC_INPUT_TC", 0.5], ["ANGLE_MAX", 2500], ["PILOT_Y_RATE", 100], ["PILOT_Y_EXPO", 0.25]], ["cinematic", "smooth", "video"], "Slow, gliding reactions for filming.", "Takes long to turn and to stop. Leave yourself room."],
  ["flight-feel-soft", "Smooth Explorer", 1, [["ATC_INPUT_TC", 0.3], ["ANGLE_MAX", 3500], ["PILOT_Y_RATE", 160], ["PILOT_Y_EXPO", 0.18]], ["baseline", "smooth", "cinematic"], "Gentle reactions for relaxed flying and looking around.", "A good first choice for new pilots and for calm video."],
  ["flight-feel-balanced", "Balanced Baseline", 2, [["ATC_INPUT_TC", 0.22], ["ANGLE_MAX", 4200], ["PILOT_Y_RATE", 200], ["PILOT_Y_EXPO", 0.1]], ["baseline", "balanced"], "A middle way between soft and direct.", "Use this first if you are not yet sure whether the vehicle should feel softer or more immediate."],
  ["flight-feel-crisp", "Crisp Response", 3, [["ATC_INPUT_TC", 0.14], ["ANGLE_MAX", 5000], ["PILOT_Y_RATE", 260], ["PILOT_Y_EXPO", 0.04]], ["responsive", "sport"], "Direct reactions for sporty flying.", "For pilots who find the balanced feel sluggish."],
]

// biome-ignore format: one preset a line
const ACRO_RATES: readonly PresetRow[] = [
  ["acro-rates-gentle", "Gentle Acro", 1, [["ACRO_RP_RATE", 220], ["ACRO_Y_RATE", 180], ["ACRO_RP_EXPO", 0.18], ["ACRO_Y_EXPO", 0.14]], ["acro", "gentle", "training"], "Slow rotations with a soft stick centre, for learning Acro.", "Start here if Acro is new to you."],
  ["acro-rates-balanced", "Balanced Acro", 2, [["ACRO_RP_RATE", 320], ["ACRO_Y_RATE", 240], ["ACRO_RP_EXPO", 0.1], ["ACRO_Y_EXPO", 0.08]], ["acro", "baseline", "balanced"], "Moderate rotations for everyday Acro flying.", "A sound starting point for most pilots."],
  ["acro-rates-sport", "Sport Acro", 3, [["ACRO_RP_RATE", 420], ["ACRO_Y_RATE", 300], ["ACRO_RP_EXPO", 0.04], ["ACRO_Y_EXPO", 0.03]], ["acro", "sport", "responsive"], "Fast rotations for freestyle.", "For pilots who already fly flips and rolls with confidence."],
  ["acro-rates-race", "Race Acro", 4, [["ACRO_RP_RATE", 540], ["ACRO_Y_RATE", 380], ["ACRO_RP_EXPO", 0], ["ACRO_Y_EXPO", 0]], ["acro", "race", "aggressive", "fpv"], "Very fast, linear rotations for racing.", "For pilots already comfortable with Sport Acro who want a linear, race-style stick response. Expect noticeably more sensitivity around center."],
]

/** Without expo there is no soft centre left, which deserves a warning of its own. */
const RACE_CAUTION =
  "Linear (zero-expo) rates leave no center-stick deadband softening, so accidental stick input directly drives full rate. Test on a familiar airframe before flying lines."

/**
 * `tuningPreset` can be called here although it is declared further down, because function
 * declarations are hoisted. The constants it reads are not: `MULTIROTOR_FRAME_CLASSES` must stay
 * above this statement, since the `map` calls run while the module loads. The race preset is
 * picked out by its id, so renaming that row without changing the comparison would drop its extra
 * caution. Its cautions are spread into a new array, which leaves the shared list unchanged for
 * the other three acro presets. The complete airframe is limited to frame class 1, while the
 * tuning presets accept the whole multirotor list.
 */
export const COPTER_PRESETS = byId<ParameterPreset>([
  {
    id: "airframe-pavo-femto-o3",
    label: "Pavo Femto AIO — DJI O3",
    description: "2S quad, DShot300, DisplayPort OSD on SERIAL4, RC on SERIAL5.",
    groupId: "airframes",
    order: 0,
    values: AIRFRAME_PRESET_VALUES.map(([paramId, value]) => ({ paramId, value })),
    note: "Includes battery sensing. No calibration is carried — calibrate this board afterwards.",
    tags: ["airframe", "cinewhoop", "dji", "o3", "2s"],
    prerequisites: PRESET_PREREQUISITE_NOTES,
    cautions: [
      "Replaces most of the vehicle configuration. Review the diff before applying.",
      "Check the serial map matches your wiring: O3 on SERIAL4, receiver on SERIAL5.",
      "Tuned for 2S and the stock prop.",
      "Calibrate accelerometer, level and compass on this board afterwards.",
      "Sets battery failsafes for a 2S pack: RTL at 7.2 V, land at 7.0 V. Check these match your pack before flying.",
    ],
    compatibility: { frameClasses: [1] },
  },
  ...STARTER_FRAMES,
  ...FLIGHT_FEEL.map(row => tuningPreset(row, "flight-feel", FLIGHT_FEEL_PRESET_CAUTIONS)),
  ...ACRO_RATES.map(row =>
    tuningPreset(
      row,
      "acro-rates",
      row[0] === "acro-rates-race" ? [...ACRO_RATE_PRESET_CAUTIONS, RACE_CAUTION] : ACRO_RATE_PRESET_CAUTIONS,
    ),
  ),
])

/**
 * Expands one compact row into a full preset, adding what the row doesn't carry: group, cautions,
 * prerequisites and the frame classes it suits. Each pair becomes an object, so `["ACRO_RP_RATE",
 * 540]` in the race row turns into `{ paramId: "ACRO_RP_RATE", value: 540 }`, in the order of the
 * row. The frame class list is copied for every preset, so altering one preset's list can't change
 * another's, whereas the cautions and prerequisites are passed on as the same arrays.
 */
function tuningPreset(row: PresetRow, groupId: string, cautions: readonly string[]): ParameterPreset {
  // The names follow the order of `PresetRow`, so the two have to be changed together. For a row
  // of six entries `note` is undefined, and the conditional spread below then adds no `note` key
  // at all, rather than one that holds undefined. An empty text would still be kept, because the
  // test is against undefined and not for a truthy value.
  const [id, label, order, values, tags, description, note] = row
  return {
    id,
    label,
    description,
    groupId,
    order,
    values: values.map(([paramId, value]) => ({ paramId, value })),
    tags,
    cautions,
    ...(note !== undefined && { note }),
    prerequisites: PRESET_PREREQUISITE_NOTES,
    compatibility: { frameClasses: [...MULTIROTOR_FRAME_CLASSES] },
  }
}
