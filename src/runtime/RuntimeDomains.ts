// Builds everything that works inside one connected vehicle's runtime, and ties it together. Each domain gets a
// small record of what it needs of the others and never sees the runtime. What such a record names is looked up
// only when it is called, and nothing is called before all domains are there.

import type { ParameterApi } from "../contracts/parameters"
import type { VehicleMetadata } from "../contracts/profiles"
import type { Scheduler } from "../contracts/Scheduler"
import type { FirmwareDomain, OsdDomain, VtxDomain } from "../contracts/services"
import type { RuntimeSnapshot, StatusLevel, VehicleIdentity, VehicleStart } from "../contracts/vehicle"
import { MavftpClient } from "../parameters/mavftp/MavftpClient"
import { RemoteFilesApi } from "../parameters/mavftp/RemoteFilesApi"
import { createParameterApi, ParameterDomain } from "../parameters/ParameterDomain"
import { decodeParamPackStrict } from "../parameters/paramPack"
import { PropellerQuestion } from "../parameters/propellers/PropellerQuestion"
import type { MavlinkSession } from "../protocol/MavlinkSession"
import { currentSigningTimestamp } from "../protocol/signing"
import { type MetadataByVehicle, VehicleMetadataDomain } from "./board/VehicleMetadataDomain"
import { CalibrationGps } from "./calibration/CalibrationGps"
import { CalibrationParameters } from "./calibration/CalibrationParameters"
import type { GuidedActionHost } from "./calibration/GuidedActionHost"
import { GuidedActionService } from "./calibration/GuidedActionService"
import { CanBusService } from "./can/CanBusService"
import { CanDiscovery } from "./can/CanDiscovery"
import { CommandDomain } from "./commands/CommandDomain"
import { ScriptingDomain } from "./commands/ScriptingDomain"
import { SentCommands } from "./commands/SentCommands"
import { ConnectionDomain } from "./connection/ConnectionDomain"
import { HELD_IN_DOUBT, isHeldInDoubt } from "./connection/heldInDoubt"
import { StartWatch, type VehicleStarts } from "./connection/VehicleStarts"
import type { VehicleChange } from "./connection/VehicleWatch"
import { createFirmwareDomain } from "./FirmwareDomain"
import { LogDownload } from "./logs/LogDownload"
import { LogCommands, OnboardLogsApi } from "./logs/onboardLogs"
import { VerifiedLogDownload } from "./logs/VerifiedLogDownload"
import { deliver, type MessageRoutes } from "./messageRoutes"
import { MotorTestService } from "./motorTest/MotorTestService"
import { TurningMotors } from "./motorTest/TurningMotors"
import { createOsdDomain } from "./osd/OsdDomain"
import { runtimeRoutes } from "./runtimeRoutes"
import type { SnapshotNotifier } from "./SnapshotNotifier"
import { SetupSectionDomain } from "./setupSections"
import { SigningDomain } from "./signing/SigningDomain"
import { TelemetryDomain, type TelemetryDomainHost } from "./telemetry/TelemetryDomain"
import { createVtxDomain } from "./vtx/VtxDomain"

/** Every timing has a default that suits real vehicles. */
export type RuntimeDomainOptions = Pick<
  GuidedActionHost,
  | "accelerometerInitialWarmupMs"
  | "accelerometerStepAdvanceMs"
  | "accelerometerAutoHoldMs"
  | "compassGuidanceTimeoutMs"
  | "calibrationSilenceMs"
> &
  Pick<TelemetryDomainHost, "preArmRefreshIntervalMs" | "preArmIssueTtlPolledMs"> & {
    readonly parameterSyncStallRetryMs?: number
    readonly metadataByVehicle?: MetadataByVehicle
    /** These outlive the link, when the page shares them. */
    readonly sentCommands?: SentCommands
    readonly turningMotors?: TurningMotors
    readonly vehicleStarts?: VehicleStarts
  }

export type RuntimeDomainPort = {
  readonly session: MavlinkSession
  readonly scheduler: Scheduler
  readonly notifier: SnapshotNotifier
  readonly defaultMetadata: VehicleMetadata
  readonly options: RuntimeDomainOptions
  readonly getSnapshot: () => RuntimeSnapshot
}

export class RuntimeDomains {
  readonly setupSections: SetupSectionDomain
  readonly signing: SigningDomain
  readonly commands: CommandDomain
  readonly calibrationGps: CalibrationGps
  readonly metadata: VehicleMetadataDomain
  readonly propellers: PropellerQuestion
  readonly parameters: ParameterDomain
  readonly parameterApi: ParameterApi
  readonly calibrationParameters: CalibrationParameters
  readonly telemetry: TelemetryDomain
  readonly mavftp: MavftpClient
  readonly remoteFiles: RemoteFilesApi
  readonly firmware: FirmwareDomain
  readonly scripting: ScriptingDomain
  readonly vtx: VtxDomain
  readonly osd: OsdDomain
  readonly canDiscovery: CanDiscovery
  readonly motorTest: MotorTestService
  readonly logDownload: LogDownload
  readonly verifiedLogDownload: VerifiedLogDownload
  readonly onboardLogs: OnboardLogsApi
  readonly logCommands: LogCommands
  readonly canBus: CanBusService
  readonly guidedActions: GuidedActionService
  readonly connection: ConnectionDomain
  /** For a user who asks for a message himself. As often as the link allows. */
  readonly requestMessageInterval: CommandDomain["requestMessageInterval"] = async (
    messageId,
    intervalUs,
  ) => {
    const askedUs = this.connection.rates.want(messageId, intervalUs)
    return { ...(await this.commands.requestMessageInterval(messageId, askedUs)), askedUs }
  }
  readonly #turningMotors: TurningMotors
  readonly #startWatch: StartWatch

  constructor({ session, scheduler, notifier, defaultMetadata, options, getSnapshot }: RuntimeDomainPort) {
    const { emit } = notifier
    const vehicle = (): VehicleIdentity | undefined => this.connection.getVehicle()
    this.#startWatch = new StartWatch(options.vehicleStarts ?? new Map(), {
      scheduler,
      getMark: () => vehicle() && { uptime: this.connection.getUptime(), board: this.metadata.getBoard() },
    })
    const parameterView = () => this.parameters.getParameters()
    const appendStatusEntry = (level: StatusLevel, text: string) =>
      this.telemetry.appendStatusEntry(level, text)
    const sendCommand: CommandDomain["sendCommand"] = (command, params, sending) =>
      this.commands.sendCommand(command, params, sending)
    /** What nearly every domain wants. */
    const common = {
      scheduler,
      session,
      protocol: session,
      vehicle,
      getVehicle: vehicle,
      sendCommand,
      appendStatusEntry,
      emit,
    }

    this.setupSections = new SetupSectionDomain(() => ({
      metadata: this.metadata.getActiveMetadata(),
      parameters: parameterView(),
      statusTexts: this.telemetry.getNotices(),
      liveVerification: this.telemetry.getLiveVerification(),
    }))
    this.signing = new SigningDomain({
      ...common,
      timestamp: currentSigningTimestamp,
      restartStreams: () => this.connection.restartStreams(),
    })
    this.commands = new CommandDomain({
      ...common,
      identity: session.identity,
      sentCommands: options.sentCommands ?? new SentCommands(session.identity.componentId, scheduler),
      notices: () => this.telemetry.getNotices(),
      preArmIssues: () => this.telemetry.getPreArmIssues(),
      restartTelemetry: () => this.connection.restartStreams(),
      setParameter: (id, value) => this.parameterApi.setParameter(id, value),
      expectStatusText: text => this.telemetry.expectStatusText(text),
    })
    this.calibrationGps = new CalibrationGps({
      ...common,
      getParameter: id => this.parameters.getParameter(id),
      setParameter: (...all) => this.parameterApi.setParameter(...all),
      setActive: active => this.telemetry.setFakeGpsActive(active),
    })
    this.metadata = new VehicleMetadataDomain(
      {
        ...common,
        remoteFiles: {
          isTransferInFlight: () => this.mavftp.isTransferInFlight(),
          readRemoteTextFile: (path, reading) => this.mavftp.readRemoteTextFile(path, reading),
        },
      },
      defaultMetadata,
      options.metadataByVehicle,
    )
    this.propellers = new PropellerQuestion({
      value: id => this.parameters.getParameter(id)?.value,
      pwm: channel => this.telemetry.getLiveVerification().rcInput.channels[channel - 1],
      isRover: () => vehicle()?.vehicle === "ArduRover",
      start: this.getStart,
    })
    this.parameters = new ParameterDomain({
      ...common,
      propellers: this.propellers,
      ...(options.parameterSyncStallRetryMs !== undefined && {
        stallRetryMs: options.parameterSyncStallRetryMs,
      }),
      downloadParameterPack: async reading =>
        decodeParamPackStrict(await this.remoteFiles.downloadParamPack(reading)),
      guidedActions: {
        getAction: id => this.guidedActions.getAction(id),
        setAction: (id, action) => this.guidedActions.setAction(id, action),
        failAction: (id, error) => this.guidedActions.failAction(id, error),
        hasActiveAction: () => this.guidedActions.hasActiveAction(),
      },
      connection: () => this.connection.getConnection(),
      metadata: () => this.metadata.getActiveMetadata(),
      isVehicleInDoubt: () => this.connection.isVehicleInDoubt(),
      hasActiveMotorTest: () => this.motorTest.hasActiveTest(),
      waitForVehicle: waiting => this.connection.waitForVehicle(waiting),
      beginBatch: notifier.beginBatch,
      endBatch: notifier.endBatch,
      onTableComplete: () => {
        this.#startWatch.hearTable(parameterView())
        this.telemetry.onParameterTableComplete()
      },
    })
    this.parameterApi = createParameterApi(this.parameters)
    this.calibrationParameters = new CalibrationParameters(this.parameterApi, getSnapshot)
    this.telemetry = new TelemetryDomain({
      ...common,
      ...options,
      parameters: parameterView,
      calibration: {
        processStatusText: text => this.guidedActions.processStatusText(text),
        handleAttitudeSample: (roll, pitch) => this.guidedActions.handleAttitudeSample(roll, pitch),
      },
      isTransferInFlight: () => this.mavftp.isTransferInFlight(),
      onNotice: text => this.metadata.acceptNoticeMetadata(text),
    })
    this.mavftp = new MavftpClient({
      ...common,
      ensureSupport: () => this.metadata.requireMavftpSupport(),
    })
    const remoteFilesHost = {
      bulk: notifier.runBulk,
      notice: (text: string) => {
        appendStatusEntry("info", text)
        emit()
      },
    }
    this.remoteFiles = new RemoteFilesApi(this.mavftp, remoteFilesHost)
    this.firmware = createFirmwareDomain({
      remoteFiles: this.mavftp,
      commands: this.commands,
      discardRetainedParameters: () => this.parameters.discardStaleLink(),
      isConnected: () => this.connection.getConnection().kind === "connected",
    })
    this.scripting = new ScriptingDomain(this.commands)
    this.vtx = createVtxDomain({ remoteFiles: this.mavftp, appendStatusEntry })
    this.osd = createOsdDomain({ remoteFiles: this.mavftp, appendStatusEntry })
    this.canDiscovery = new CanDiscovery(common)
    this.#turningMotors = options.turningMotors ?? new TurningMotors(scheduler)
    this.motorTest = new MotorTestService(
      { ...common, getSnapshot, turningMotors: this.#turningMotors },
      scheduler,
    )
    this.logDownload = new LogDownload(common)
    this.verifiedLogDownload = new VerifiedLogDownload({
      ...common,
      text: textCodec,
      nowMs: scheduler.nowMs,
      isReadElsewhere: () => this.logDownload.busy,
    })
    this.onboardLogs = new OnboardLogsApi(this.logDownload, this.remoteFiles, remoteFilesHost)
    this.logCommands = new LogCommands({
      ...common,
      assertNotArmed: this.commands.assertNotArmed,
      send: message => session.send(message),
    })
    this.canBus = new CanBusService({
      ...common,
      confirmForward: bus => this.commands.confirmCanForward(bus),
      getTargetSystem: () => vehicle()?.systemId ?? 1,
      getTargetComponent: () => vehicle()?.componentId ?? 1,
      isArmed: () => vehicle()?.armed ?? false,
    })
    this.guidedActions = new GuidedActionService({
      ...common,
      ...options,
      getParameters: parameterView,
      getParameterSyncStatus: () => this.parameters.getSync().status,
      isConnected: () => this.connection.getConnection().kind === "connected",
    })
    const routes: MessageRoutes = runtimeRoutes(this)
    this.connection = new ConnectionDomain({
      ...common,
      retainParameters: () => this.parameters.reset(),
      resetDomains: () => this.#resetLiveState(),
      onDisconnected: error => this.#failPending(error),
      onVehicleChanged: change => this.#forgetVehicle(change),
      getBoard: () => this.metadata.getBoard(),
      flush: () => notifier.flush(),
      isBusStarved: () => this.canBus.isStarved(),
      isLogRead: () => this.logDownload.isReading || this.verifiedLogDownload.isReading,
      isTableStreaming: () => this.parameters.isStreaming(),
      onEnvelope: envelope => deliver(routes, envelope, vehicle()),
      onParameterHeartbeat: identity => this.parameters.heartbeat(identity),
      onMetadataHeartbeat: () => this.metadata.heartbeat(),
      onVehicleIdentity: identity => this.metadata.applyFirmwareMetadata(identity.vehicle),
      awaitingVehicle: () => this.parameters.awaitingVehicle(),
      ensurePreArmRefresh: () => this.telemetry.ensurePreArmRefresh(),
      requestCanNodeInfoBroadcastOnConnect: () => this.canDiscovery.requestCanNodeInfoBroadcastOnConnect(),
    })
    session.guardSending(message => {
      if (!this.connection.isVehicleInDoubt()) return undefined
      // It can be what makes a silent vehicle heard again. The user has been told that nobody knows which one it is.
      if (message.type === "SETUP_SIGNING" && this.connection.isVehicleUnverified()) return undefined
      return isHeldInDoubt(message, vehicle()?.vehicle) ? HELD_IN_DOUBT : undefined
    })
  }

  /** Ends everything for good. Whoever still waits is told so. */
  shutdown(): void {
    this.connection.shutdown()
    this.commands.shutdown()
    this.metadata.shutdown()
    this.mavftp.cancelAll(new Error("Runtime destroyed before the MAVFTP request completed."))
    const logError = new Error("Runtime destroyed before the log request completed.")
    this.verifiedLogDownload.cancelAll(logError)
    this.logDownload.cancelAll(logError)
    this.motorTest.shutdown()
    this.calibrationGps.stopFakeGpsStream()
    this.guidedActions.destroy()
    this.canBus.destroy()
    this.telemetry.shutdown()
    this.canDiscovery.clearCanNodeStaleSweep()
    this.parameters.rejectPending(new Error("Runtime destroyed before parameter sync completed."))
  }

  readonly getStart = (): VehicleStart | undefined => this.#startWatch.start

  /** The vehicle may be another one from now on. Its parameter table is kept apart (see ParameterDomain.reset). */
  #resetLiveState(): void {
    // Empties the status lines. What is said of a calibration that breaks off here comes after.
    this.telemetry.reset()
    this.guidedActions.reset()
    this.#resetServices()
  }

  /** The link stays up, but nothing that the vehicle has said so far holds any more. */
  #forgetVehicle(change: VehicleChange): void {
    const news =
      change === "restarted" ? "The vehicle restarted" : "Another vehicle or firmware answers on this link"
    this.#failPending(new Error(`${news} before the request completed.`))
    this.#startWatch.forget()
    // A restart is noticed a moment late, and what the vehicle said while it started is worth reading.
    if (change === "restarted") this.telemetry.resetReadings()
    else this.telemetry.reset()
    this.telemetry.forgetModes()
    this.guidedActions.handleRestart()
    if (change === "restarted") this.#turningMotors.stopped()
    this.#resetServices()
    this.parameters.readAnew()
    this.telemetry.appendStatusEntry("warning", `${news}; reading its board and parameters again.`)
  }

  #resetServices(): void {
    this.#startWatch.leave()
    this.propellers.forget()
    this.metadata.reset()
    this.motorTest.reset()
    this.commands.reset()
    this.calibrationGps.stopFakeGpsStream()
    this.canDiscovery.reset()
    this.canBus.reset()
  }

  /** The link or the vehicle is gone: no answer will come any more. */
  #failPending(error: Error): void {
    this.metadata.clearUartsRefresh()
    this.parameters.rejectPending(error)
    this.commands.rejectCommandAckWaiters(error)
    this.metadata.rejectAutopilotVersionWaiters(error)
    this.mavftp.cancelAll(error)
    this.logDownload.cancelAll(error)
    this.verifiedLogDownload.cancelAll(error)
  }
}

const textCodec = Object.freeze({
  encode: (text: string) => new TextEncoder().encode(text),
  decode: (bytes: Uint8Array) => new TextDecoder().decode(bytes),
})
