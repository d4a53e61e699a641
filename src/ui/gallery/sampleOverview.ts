// A vehicle at rest, as the overview reports it. For the development pages and for tests.
import type { OverviewReading, OverviewSnapshot } from "../../contracts/pages"

const NOW = Date.UTC(2026, 0, 5, 4, 4, 41)
const saidAt = (dateMs: number) => ({ dateMs, receivedAtMs: dateMs })

export const valid = (value: number, unit: string, decimals = 2): OverviewReading => ({
  value,
  text: String(Number(value.toFixed(decimals))),
  unit,
  observedAt: NOW,
  state: "valid",
})

const missing = (unit = ""): OverviewReading => ({ text: "—", unit, state: "missing" })

const total = valid(15.86, "V")
const current = valid(0.42, "A")
const altitude = valid(12.4, "m")
const groundSpeed = valid(3.2, "m/s")
const satellites = valid(17, "")
const hdop = valid(0.72, "")

export const sampleOverview: OverviewSnapshot = {
  linkEnded: false,
  connected: true,
  silent: false,
  supported: true,
  identity: {
    name: "MatekH743",
    vehicle: "ArduCopter",
    firmware: "ArduCopter V4.6.3",
    systemId: 1,
    componentId: 1,
    armed: false,
    flightMode: "AltHold",
  },
  battery: { total, averageCell: valid(3.97, "V"), remaining: valid(78, "%", 0), cells: 4 },
  sensors: [
    { id: "gyro", state: "healthy" },
    { id: "accel", state: "healthy" },
    { id: "compass", state: "unhealthy" },
    { id: "baro", state: "healthy" },
    { id: "gps", state: "healthy" },
    { id: "flow", state: "unknown" },
  ],
  inventory: [],
  parameters: { status: "complete", downloaded: 1363, total: 1363 },
  gps: { satellites, fix: "3D Fix", lacksFix: false, hdop, synthetic: false },
  attitude: { roll: valid(-8, "°", 1), pitch: valid(4, "°", 1), yaw: valid(142.3, "°", 1) },
  cpu: {
    load: valid(23.5, "%", 1),
    loopRateConfigured: valid(400, "Hz", 0),
    temperature: valid(46.1, "°C", 1),
  },
  prearm: {
    state: "blocked",
    issues: [
      { text: "PreArm: Compass not calibrated", ageSeconds: 2 },
      { text: "PreArm: Mag: 1 unhealthy", ageSeconds: 2 },
    ],
  },
  hud: {
    altitude,
    groundSpeed,
    climb: valid(0.8, "m/s", 1),
    voltage: total,
    current,
    power: valid(6.7, "W", 1),
    satellites,
    hdop,
  },
  messages: [
    { severity: "info", text: "EKF3 IMU0 is using GPS", ...saidAt(NOW), source: "STATUSTEXT" },
    {
      severity: "warning",
      text: "PreArm: Compass not calibrated",
      ...saidAt(NOW - 29_000),
      source: "STATUSTEXT",
    },
    { severity: "error", text: "Mag: 1 unhealthy", ...saidAt(NOW - 44_000), source: "STATUSTEXT" },
  ],
  fields: [],
  selectedIds: [],
  selectedFields: [],
}

/** What the same page says while no vehicle is there. */
export const emptyOverview: OverviewSnapshot = {
  ...sampleOverview,
  connected: false,
  identity: {},
  battery: { total: missing("V"), averageCell: missing("V"), remaining: missing("%") },
  sensors: sampleOverview.sensors.map(({ id }) => ({ id, state: "unknown" })),
  parameters: { status: "idle", downloaded: 0, total: 0 },
  gps: { satellites: missing(), lacksFix: false, hdop: missing(), synthetic: false },
  attitude: { roll: missing("°"), pitch: missing("°"), yaw: missing("°") },
  cpu: { load: missing("%"), loopRateConfigured: missing("Hz"), temperature: missing("°C") },
  prearm: { state: "unknown", issues: [] },
  hud: {
    altitude: missing("m"),
    groundSpeed: missing("m/s"),
    climb: missing("m/s"),
    voltage: missing("V"),
    current: missing("A"),
    power: missing("W"),
    satellites: missing(),
    hdop: missing(),
  },
  messages: [],
}
