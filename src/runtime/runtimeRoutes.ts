// Which domain hears which message, and from whom: one row a message.
import type { MavlinkMessageType } from "../contracts/messages"
import type { MessageRoutes, Route } from "./messageRoutes"
import type { RuntimeDomains } from "./RuntimeDomains"

export function runtimeRoutes(domains: RuntimeDomains): MessageRoutes {
  const { telemetry, metadata, parameters, commands, mavftp, guidedActions } = domains
  const { logDownload, canDiscovery, canBus } = domains
  return {
    // Whoever sends these, their domain judges the sender itself.
    HEARTBEAT: anyone((m, from) => domains.connection.processHeartbeat(m, from.systemId, from.componentId)),
    COMMAND_ACK: anyone((m, from) => commands.processCommandAck(m, from.systemId, from.componentId)),
    COMMAND_LONG: anyone((m, from) => guidedActions.handleCommandLong(m, from.systemId, from.componentId)),

    PARAM_VALUE: vehicle(m => parameters.processParamValue(m)),
    FILE_TRANSFER_PROTOCOL: vehicle(m => mavftp.handleFileTransferProtocol(m)),
    AUTOPILOT_VERSION: vehicle(m => metadata.processAutopilotVersion(m)),
    LOG_ENTRY: vehicle(m => logDownload.handleLogEntry(m)),
    LOG_DATA: vehicle(m => logDownload.handleLogData(m)),
    CAN_FRAME: vehicle(m => canBus.processCanFrame(m)),
    BATTERY_STATUS: vehicle(m => telemetry.processBatteryStatus(m)),
    SYS_STATUS: vehicle(m => telemetry.processSysStatus(m)),
    RC_CHANNELS: vehicle(m => telemetry.processRcChannels(m)),
    RC_CHANNELS_RAW: vehicle(m => telemetry.processRcChannelsRaw(m)),
    SERVO_OUTPUT_RAW: vehicle(m => telemetry.processServoOutputRaw(m)),
    GPS_RAW_INT: vehicle(m => telemetry.processGpsRawInt(m)),
    GLOBAL_POSITION_INT: vehicle(m => telemetry.processGlobalPosition(m)),
    ATTITUDE: vehicle(m => telemetry.processAttitude(m)),
    ATTITUDE_QUATERNION: vehicle(m => telemetry.processAttitudeQuaternion(m)),
    SCALED_IMU: vehicle(m => telemetry.processScaledImu(m)),
    AVAILABLE_MODE: vehicle(m => telemetry.processAvailableMode(m)),
    AVAILABLE_MODES_MONITOR: vehicle(m => telemetry.processAvailableModesMonitor(m)),
    MAG_CAL_PROGRESS: vehicle(m => guidedActions.handleMagCalProgress(m)),
    MAG_CAL_REPORT: vehicle(m => guidedActions.handleMagCalReport(m)),

    STATUSTEXT: system((m, from) => telemetry.processStatusText(m, from.componentId)),
    OPTICAL_FLOW: system(m => telemetry.processOpticalFlow(m)),
    DISTANCE_SENSOR: system(m => telemetry.processDistanceSensor(m)),
    ESC_TELEMETRY: system(m => telemetry.processEscTelemetry(m)),
    UAVCAN_NODE_STATUS: system((m, from) => canDiscovery.processUavcanNodeStatus(m, from.componentId)),
    UAVCAN_NODE_INFO: system((m, from) => canDiscovery.processUavcanNodeInfo(m, from.componentId)),
  }
}

type Hear<Type extends MavlinkMessageType> = Route<Type>["to"]

function anyone<Type extends MavlinkMessageType>(to: Hear<Type>): Route<Type> {
  return { from: "anyone", to }
}

function system<Type extends MavlinkMessageType>(to: Hear<Type>): Route<Type> {
  return { from: "system", to }
}

function vehicle<Type extends MavlinkMessageType>(to: Hear<Type>): Route<Type> {
  return { from: "vehicle", to }
}
