// The vehicles of the design preview. The development server sends them (see vite.config.ts).
import type { OverviewField, OverviewReading, OverviewSnapshot } from "../../contracts/pages"
import { DEFAULT_OVERVIEW_FIELDS, OVERVIEW_QUICK_FIELDS } from "../../screens/overview/quickFields"
import { sampleOverview, valid } from "../../ui/gallery/sampleOverview"
import type { DesignData } from "./designData"

const { battery, cpu, gps, hud, identity, sensors } = sampleOverview
const attitude = { roll: valid(1.2, "°", 1), pitch: valid(-2.4, "°", 1), yaw: valid(142, "°", 1) }

/**
 * The keys are ids of overview fields. A key that matches no field is passed over without an
 * error.
 */
const READINGS: Readonly<Record<string, OverviewReading>> = {
  ...attitude,
  alt: hud.altitude,
  groundspeed: hud.groundSpeed,
  satcount: gps.satellites,
  current: hud.current,
  battery_voltage: battery.total,
  load: cpu.load,
  gpshdop: gps.hdop,
}

/**
 * The order of the spreads matters: the dash and "missing" come first, so a field without an entry
 * in READINGS keeps them, because spreading undefined adds nothing. A field that has a reading,
 * such as "alt", gets its text and state from there.
 */
const fields = OVERVIEW_QUICK_FIELDS.map(
  (field): OverviewField => ({ text: "—", state: "missing", ...field, ...READINGS[field.id] }),
)

const copter: OverviewSnapshot = {
  ...sampleOverview,
  attitude,
  sensors: sensors.map(({ id }) => ({ id, state: id === "flow" ? "unknown" : "healthy" })),
  messages: [],
  fields,
  selectedIds: DEFAULT_OVERVIEW_FIELDS,
}

const ready: OverviewSnapshot = { ...copter, prearm: { state: "passing", issues: [] } }

/**
 * Each sample is a shallow copy that names only its differences, so nested objects are shared
 * between them and must not be changed in place. "rtk" builds on ready, so its checks pass too;
 * "plane" and "armed" build on copter.
 */
export const sessions: DesignData["sessions"] = {
  copter,
  ready,
  plane: {
    ...copter,
    identity: { ...identity, vehicle: "ArduPlane", firmware: "ArduPlane V4.6.3", flightMode: "FBWA" },
  },
  armed: { ...copter, identity: { ...identity, armed: true }, prearm: { state: "armed", issues: [] } },
  rtk: { ...ready, gps: { ...gps, fix: "RTK Fixed" } },
  unknown: {
    ...copter,
    identity: { vehicle: "ArduCopter", systemId: 1, componentId: 1 },
    gps: {
      satellites: valid(0, ""),
      lacksFix: false,
      hdop: { text: "—", unit: "", state: "missing" },
      synthetic: false,
    },
    sensors: copter.sensors.map(sensor => (sensor.id === "gps" ? { id: "gps", state: "unknown" } : sensor)),
    prearm: { state: "unknown", issues: [] },
  },
}
