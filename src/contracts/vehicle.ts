// Everything the program knows about the connected vehicle, as one record that is published whole. The
// runtime builds a new RuntimeSnapshot for each change; whoever receives one reads it and never writes to it.
// Wall-clock times are milliseconds since 1970. What is not known is a missing key.
import type { GuidedActionId, GuidedActions } from "./guidedActions"
import type { TransportStatus } from "./link"
import type { ParameterEntry, ParameterStats } from "./parameters"
import type { LiveSignal, SetupSection, VehicleFirmware } from "./profiles"
import type { CanBusSnapshot, DiscoveredCanNode } from "./services"

export type RuntimeSnapshot = {
  readonly connection: TransportStatus
  /** Missing until the first heartbeat of an ArduPilot vehicle. */
  readonly vehicle?: VehicleIdentity
  /** The link is up, but `vehicle` has sent no heartbeat for 5 s. Log data counts as one. */
  readonly vehicleSilent: boolean
  /**
   * Goes up by one when the vehicle has restarted or was exchanged on a link that stays up, and is published at
   * once. Board and table are then read anew: whatever was prepared for the vehicle of before is void.
   */
  readonly vehicleRevision: number
  /** The last of these changes happened to a vehicle that was armed when it was surely heard for the last time. */
  readonly changedWhileArmed?: true
  /** An autopilot answers, but not one that this program can set up. */
  readonly unsupportedAutopilot?: UnsupportedAutopilot
  /** The link is gone, and `parameters` are those of the vehicle named here. */
  readonly staleLink?: StaleLink
  readonly hardware: HardwareState
  /** Ascending by `customMode`. Empty when the firmware doesn't announce its modes. */
  readonly availableModes: readonly FlightMode[]
  readonly parameterStats: ParameterStats
  /** Sorted by name. The same list as before while nothing in it changed. */
  readonly parameters: readonly ParameterEntry[]
  /**
   * How the vehicle has started. The same object for as long as it hasn't started again, also over several links.
   * Missing until that is known: mostly for less than a second after the vehicle was met.
   */
  readonly start?: VehicleStart
  readonly setupSections: readonly SetupSectionState[]
  readonly guidedActions: GuidedActions
  readonly motorTest: MotorTestState
  readonly liveVerification: LiveVerification
  readonly preArmStatus: PreArmStatus
  /** Newest first. */
  readonly statusTexts: readonly StatusTextEntry[]
  readonly canNodes: readonly DiscoveredCanNode[]
  readonly canBus: CanBusSnapshot
}

export type VehicleKind = VehicleFirmware | "Unknown"

export type VehicleIdentity = {
  readonly firmware: "ArduPilot"
  readonly vehicle: VehicleKind
  /** The copter firmware for helicopters, whatever FRAME_CLASS says. */
  readonly isHelicopter?: true
  readonly systemId: number
  readonly componentId: number
  readonly armed: boolean
  /** As the firmware names it, for example "Loiter". */
  readonly flightMode: string
  readonly systemStatus: SystemStatus
}

export type VehicleStart = {
  /** The values with which it started, as far as this program has met them. Empty until its table was read. */
  readonly values: ReadonlyMap<string, number>
}

export type SystemStatus =
  | "uninit"
  | "boot"
  | "calibrating"
  | "standby"
  | "active"
  | "critical"
  | "emergency"
  | "poweroff"
  | "flight-termination"
  | "unknown"

export type UnsupportedAutopilot = {
  /** MAV_AUTOPILOT. */
  readonly autopilot: number
  readonly label: string
}

export type StaleLink = {
  readonly sinceMs: number
  readonly vehicle: VehicleIdentity
  readonly downloaded: number
  readonly total: number
}

export type FlightMode = {
  readonly customMode: number
  readonly name: string
  readonly standardMode: number
  readonly properties: number
}

// ---- Board and firmware

export type HardwareState = {
  readonly board?: HardwareBoard
  readonly uartsFile: UartsFile
  /** How many outputs the boot banner counted. */
  readonly pwmOutputCount?: number
}

export type HardwareBoard = {
  readonly reportedBoardName?: string
  readonly reportedFirmwareString?: string
  readonly boardVersion: number
  /** The board's id in the firmware catalogue. */
  readonly boardType: number
  readonly vendorId: number
  readonly productId: number
  /** Hexadecimal digits. */
  readonly uid?: string
  readonly ftpSupported: boolean
  /** For example "4.6.0 (rc)". */
  readonly firmwareVersion?: string
  readonly firmwareVersionParts?: FirmwareVersionParts
  readonly firmwareGitHash?: string
  readonly lastUpdatedAtMs: number
}

export type FirmwareVersionParts = {
  readonly major: number
  readonly minor: number
  readonly patch: number
}

/** The vehicle's own list of its serial ports, with what went through them. */
export type UartsFile = {
  /** missing: the vehicle has no such file. unsupported: it serves no files at all. */
  readonly status: "idle" | "loading" | "ready" | "missing" | "error" | "unsupported"
  readonly path: string
  readonly mappings: readonly UartMapping[]
  readonly rawText?: string
  readonly fetchedAtMs?: number
  /** The last text that differed from the present one. */
  readonly previousRawText?: string
  readonly previousFetchedAtMs?: number
  readonly error?: string
}

/** One serial port. The short form of the list has only the first four. */
export type UartMapping = {
  /** The n of SERIALn. */
  readonly serialPortNumber: number
  /** As the vehicle writes it, for example "OTG1" or "USART2". */
  readonly hardwarePort: string
  readonly txActive: boolean
  readonly rxActive: boolean
  readonly txDma?: boolean
  readonly rxDma?: boolean
  readonly txBytes?: number
  readonly rxBytes?: number
  readonly txThroughput?: number
  readonly rxThroughput?: number
  readonly rxDroppedBytes?: number
}

// ---- What the vehicle says

export type StatusLevel = "error" | "warning" | "info"

export type StatusTextEntry = {
  readonly severity: StatusLevel
  readonly text: string
  /** On the steady clock, which tells how long ago it was. */
  readonly receivedAtMs: number
  /** When it came, for whoever reads it: the steady clock may have stood still since, while the computer slept. */
  readonly dateMs: number
  /** Who said it, where the screens show it among the vehicle's messages. Most lines of the program have none. */
  readonly source?: "STATUSTEXT" | "PROGRAM"
}

export type PreArmStatus = {
  readonly healthy: boolean
  /** The most recently seen first. */
  readonly issues: readonly PreArmIssue[]
  readonly lastUpdatedAtMs?: number
  readonly liveCheck?: PreArmLiveCheck
}

export type PreArmIssue = {
  /** Begins with "PreArm: ". */
  readonly text: string
  readonly severity: StatusLevel
  readonly firstSeenAtMs: number
  readonly lastSeenAtMs: number
}

export type PreArmLiveCheck = {
  readonly present: boolean
  readonly enabled: boolean
  readonly passing: boolean
  readonly lastSeenAtMs: number
}

// ---- Live telemetry. `verified` and `detected` mean: this was really received, and it makes sense.

export type LiveVerification = {
  readonly satisfiedSignals: readonly LiveSignal[]
  readonly rcInput: RcInput
  /** Ascending by `id`. */
  readonly batteryMonitors: readonly BatteryMonitorTelemetry[]
  readonly batteryTelemetry: BatteryTelemetry
  readonly attitudeTelemetry: AttitudeTelemetry
  readonly globalPosition: GlobalPosition
  readonly servoOutputs: ServoOutputs
  readonly gpsReceiver: GpsReceiver
  readonly baroSensor: SensorHealth
  readonly gyroSensor: SensorHealth
  readonly accelSensor: SensorHealth
  readonly magSensor: SensorHealth
  readonly gpsSensor: SensorHealth
  /** Present but not healthy: the transmitter is off, or the throttle is below its failsafe value. */
  readonly receiverSensor: SensorHealth
  /** The program itself feeds the vehicle a position, for a calibration indoors. */
  readonly fakeGpsActive: boolean
  readonly opticalFlow: OpticalFlowTelemetry
  readonly rangefinder: RangefinderTelemetry
  readonly escTelemetry: EscTelemetry
  readonly imuTemperatureC?: number
  /** Acceleration in m/s². */
  readonly accelMss?: { readonly x: number; readonly y: number; readonly z: number }
}

/** Pulse widths in microseconds, by channel. A place that was never reported holds undefined. */
export type PwmList = readonly (number | undefined)[]

export type RcInput = {
  readonly verified: boolean
  readonly channelCount: number
  readonly channels: PwmList
  /** 0 to 254. */
  readonly rssi?: number
  readonly lastSeenAtMs?: number
}

export type BatteryTelemetry = {
  readonly verified: boolean
  readonly currentVerified: boolean
  readonly voltageMv?: number
  readonly voltageV?: number
  readonly currentA?: number
  readonly remainingPercent?: number
  readonly lastSeenAtMs?: number
}

export type BatteryMonitorTelemetry = BatteryTelemetry & {
  readonly id: number
  readonly consumedMah?: number
}

export type AttitudeTelemetry = {
  readonly verified: boolean
  readonly rollDeg?: number
  readonly pitchDeg?: number
  readonly yawDeg?: number
  readonly quaternion?: { readonly w: number; readonly x: number; readonly y: number; readonly z: number }
  readonly lastSeenAtMs?: number
}

export type GlobalPosition = {
  readonly verified: boolean
  readonly latitudeDeg?: number
  readonly longitudeDeg?: number
  readonly altitudeM?: number
  readonly relativeAltitudeM?: number
  /** In m/s. */
  readonly groundSpeedMs?: number
  readonly headingDeg?: number
  readonly lastSeenAtMs?: number
}

export type ServoOutputs = {
  readonly detected: boolean
  readonly pwm: PwmList
  readonly lastSeenAtMs?: number
}

export type GpsReceiver = {
  readonly detected: boolean
  /** GPS_FIX_TYPE: from 3 on a position in space. */
  readonly fixType?: number
  readonly satellitesVisible?: number
  readonly lastSeenAtMs?: number
}

export type SensorHealth = {
  readonly verified: boolean
  readonly present: boolean
  readonly healthy: boolean
  readonly lastSeenAtMs?: number
}

export type OpticalFlowTelemetry = {
  readonly verified: boolean
  readonly lastSeenAtMs?: number
  readonly sensorId?: number
  readonly quality?: number
  readonly flowRateX?: number
  readonly flowRateY?: number
  readonly groundDistanceM?: number
}

export type RangefinderTelemetry = {
  readonly verified: boolean
  readonly lastSeenAtMs?: number
  readonly sensorId?: number
  readonly distanceM?: number
  readonly minDistanceM?: number
  readonly maxDistanceM?: number
  readonly orientation?: number
  readonly sensorType?: number
  readonly signalQuality?: number
}

export type EscTelemetry = {
  readonly everReported: boolean
  readonly lastSeenAtMs?: number
  /** Ascending by `escNumber`. */
  readonly escs: readonly EscReading[]
}

export type EscReading = {
  /** From 1. */
  readonly escNumber: number
  readonly lastSeenAtMs: number
  readonly rpm: number
  readonly voltageV: number
  readonly currentA: number
  readonly consumedMah: number
  readonly temperatureC: number
  /** Reports received by the vehicle; 0 when the controller is silent. */
  readonly count: number
}

// ---- Guided setup and motor test

export type SetupSectionState = {
  readonly id: string
  readonly title: string
  readonly description: string
  readonly status: "complete" | "in-progress" | "attention"
  /** Why it is not complete. */
  readonly notes: readonly string[]
  readonly actions: readonly GuidedActionId[]
  readonly definition: SetupSection
  /** Those required parameters that the vehicle has. */
  readonly parameters: readonly ParameterEntry[]
}

export type MotorTestState = {
  /** requested: until every start is confirmed. failed: also after a stop on request. */
  readonly status: "idle" | "requested" | "running" | "succeeded" | "failed"
  readonly summary: string
  /** Motors may still be turning: the vehicle was told to stop them, and doesn't answer. The stops go on. */
  readonly stopOverdue?: true
  readonly instructions: readonly string[]
  /** The outputs that turn now, as the n of SERVOn. */
  readonly activeOutputChannels?: readonly number[]
  readonly allOutputsSelected?: boolean
  readonly simultaneousOutputs?: boolean
  readonly selectedOutputChannel?: number
  readonly selectedOutputCount?: number
  readonly selectedMotorNumber?: number
  readonly throttlePercent?: number
  /** For each motor. */
  readonly durationSeconds?: number
  readonly startedAtMs?: number
  readonly updatedAtMs?: number
  readonly completedAtMs?: number
}
