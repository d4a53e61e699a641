// Everything the program knows about one vehicle link, and all it can do with it. This file is the table of
// contents: each line of it hands over to the domain that does the work. One runtime serves one connection.
//   const runtime = new ArduPilotRuntime(session, COPTER_METADATA, { metadataByVehicle })
//   runtime.subscribe(snapshot => show(snapshot))
//   await runtime.connect()
import type { GuidedActionId } from "../contracts/guidedActions"
import type { MavlinkMessage } from "../contracts/messages"
import type { ParameterApi } from "../contracts/parameters"
import type { VehicleMetadata } from "../contracts/profiles"
import type { Scheduler } from "../contracts/Scheduler"
import type { CanBusService, FirmwareDomain, OsdDomain, VtxDomain } from "../contracts/services"
import type { RuntimeSnapshot } from "../contracts/vehicle"
import type { MavftpClient } from "../parameters/mavftp/MavftpClient"
import type { RemoteFilesApi } from "../parameters/mavftp/RemoteFilesApi"
import type { ParameterDomain } from "../parameters/ParameterDomain"
import type { PropellerQuestion } from "../parameters/propellers/PropellerQuestion"
import type { MavlinkSession } from "../protocol/MavlinkSession"
import type { VehicleMetadataDomain } from "./board/VehicleMetadataDomain"
import { browserScheduler } from "./browserScheduler"
import type { CalibrationGps } from "./calibration/CalibrationGps"
import type { GuidedActionService } from "./calibration/GuidedActionService"
import type { CommandDomain } from "./commands/CommandDomain"
import type { ScriptingDomain } from "./commands/ScriptingDomain"
import type { AnswerListener } from "./commands/SentCommands"
import type { ConnectionDomain } from "./connection/ConnectionDomain"
import {
  refuseFixedYawCalibration,
  refuseFlightPlannerMessage,
  refuseMassStorage,
  refusePositioningMessage,
} from "./guards"
import { LOGS_BUSY } from "./logs/logMessages"
import type { OnboardLogsApi } from "./logs/onboardLogs"
import type { VerifiedLogDownload } from "./logs/VerifiedLogDownload"
import type { MotorTestService } from "./motorTest/MotorTestService"
import { type RuntimeDomainOptions, RuntimeDomains } from "./RuntimeDomains"
import { SnapshotBuilder } from "./SnapshotBuilder"
import { pageFrames, type RequestFrame, SnapshotNotifier } from "./SnapshotNotifier"
import type { SigningDomain } from "./signing/SigningDomain"
import type { TelemetryDomain } from "./telemetry/TelemetryDomain"

/** So long the vehicle may take to hear and answer last words, such as the stop of a motor, before the link goes. */
const LAST_WORDS_MS = 1000

export type RuntimeOptions = RuntimeDomainOptions & {
  /** The page's own clock and pace when absent. */
  readonly scheduler?: Scheduler
  readonly requestFrame?: RequestFrame
}

export class ArduPilotRuntime {
  readonly #session: MavlinkSession
  readonly #scheduler: Scheduler
  readonly #notifier: SnapshotNotifier
  readonly #domains: RuntimeDomains
  readonly #snapshots: SnapshotBuilder
  readonly #lastWords: Promise<unknown>[] = []

  constructor(session: MavlinkSession, defaultMetadata: VehicleMetadata, options: RuntimeOptions = {}) {
    this.#session = session
    this.#scheduler = options.scheduler ?? browserScheduler
    this.#notifier = new SnapshotNotifier({
      scheduler: this.#scheduler,
      requestFrame: options.requestFrame ?? pageFrames,
      isTableStreaming: () => ["requesting", "streaming"].includes(this.#domains.parameters.getSync().status),
      reconcile: () => this.#domains.guidedActions.reconcileCompassCalibrationAvailability(),
      takeSnapshot: () => this.getSnapshot(),
    })
    this.#domains = new RuntimeDomains({
      session,
      scheduler: this.#scheduler,
      notifier: this.#notifier,
      defaultMetadata,
      options,
      getSnapshot: () => this.getSnapshot(),
    })
    this.#snapshots = new SnapshotBuilder(this.#domains)
    this.#domains.connection.attach()
  }

  // ---- Snapshots

  getSnapshot(): RuntimeSnapshot {
    return this.#snapshots.build()
  }

  /** Calls at once, and after every change. All listeners share one snapshot: they read it, no more. */
  subscribe(listener: (snapshot: RuntimeSnapshot) => void): () => void {
    return this.#notifier.subscribe(listener)
  }

  /** Asks for a notification. */
  emit(): void {
    this.#notifier.emit()
  }

  /** Runs long work while snapshots come less often. */
  withCoalescedEmits<Result>(work: () => Promise<Result>): Promise<Result> {
    return this.#notifier.runBulk(work)
  }

  // ---- Life

  connect(): Promise<void> {
    return this.#domains.connection.connect()
  }

  /** The disconnect that follows waits for this, briefly. */
  keepOpenFor(lastWords: Promise<unknown>): void {
    this.#lastWords.push(lastWords)
  }

  async disconnect(): Promise<void> {
    await this.#finishLastWords()
    await this.#domains.connection.disconnect()
  }

  /** The end. Does not close the link: disconnect() does that, before this. */
  destroy(): void {
    this.#notifier.end()
    this.#domains.shutdown()
    this.#session.destroy()
  }

  #finishLastWords(): Promise<void> {
    return new Promise(resolve => {
      const timer = this.#scheduler.schedule(resolve, LAST_WORDS_MS)
      void Promise.allSettled([this.#domains.motorTest.stop(), ...this.#lastWords.splice(0)]).then(() => {
        timer.cancel()
        resolve()
      })
    })
  }

  // ---- Operations with a guard of their own

  /** The flight planner's only way to the vehicle. The answers to a command go to its listener. */
  async sendFlightPlanner(message: MavlinkMessage, listener?: AnswerListener): Promise<void> {
    this.#requireAllowed(message, refuseFlightPlannerMessage)
    if (message.type === "COMMAND_LONG") await this.#domains.commands.send(message, listener)
    else await this.#session.send(message)
  }

  async sendPositioning(message: MavlinkMessage): Promise<void> {
    this.#requireAllowed(message, refusePositioningMessage)
    await this.#session.send(message)
  }

  async calibrateCompassFixedYaw(yawDeg: number): Promise<void> {
    refuse(refuseFixedYawCalibration(this.getSnapshot(), this.#scheduler.nowMs()))
    await this.#domains.commands.calibrateCompassFixedYaw(yawDeg)
  }

  /** See PropellerQuestion, for a screen that asks something anyway. */
  get propellers(): PropellerQuestion {
    return this.#domains.propellers
  }

  // A vehicle that starts may take a raised throttle for an ESC calibration, and moves its outputs in any case.

  async reboot(): Promise<void> {
    await this.propellers.ask("restart")
    await this.#domains.commands.reboot()
  }

  async resetParametersToDefaults(): Promise<void> {
    await this.propellers.ask("restart")
    await this.#domains.commands.resetParametersToDefaults()
  }

  async rebootToBootloader(): Promise<void> {
    await this.propellers.ask("restart")
    await this.#domains.firmware.rebootToBootloader()
  }

  async rebootToDfu(): Promise<void> {
    await this.propellers.ask("restart")
    await this.#domains.firmware.rebootToDfu()
  }

  async rebootToMassStorage(): Promise<void> {
    refuse(refuseMassStorage(this.getSnapshot()))
    await this.propellers.ask("restart")
    await this.#domains.commands.rebootToMassStorage()
  }

  /** A script may arm the vehicle or drive its outputs as soon as it starts. */
  async restartScripting(): Promise<void> {
    await this.propellers.ask("restart")
    await this.#domains.scripting.restartScripting()
  }

  /** Runs in the queue of file transfers, so that none meets a half-formatted card. */
  formatRemoteStorage(): Promise<void> {
    return this.#domains.mavftp.formatStorage(() => this.#domains.commands.formatStorage())
  }

  async runGuidedAction(actionId: GuidedActionId): Promise<void> {
    if (actionId === "reboot-autopilot") await this.propellers.ask("restart")
    if (actionId === "request-parameters") await this.#domains.parameters.requestParameterList()
    else await this.#domains.guidedActions.runCalibrationAction(actionId)
  }

  cancelGuidedAction(actionId: GuidedActionId): void {
    if (actionId !== "request-parameters") this.#domains.guidedActions.cancelAction(actionId)
  }

  // Two engines read the vehicle's logs. Only one may work at a time.

  readonly listOnboardLogs: OnboardLogsApi["listOnboardLogs"] = async () => {
    this.#refuseWhile(this.#domains.verifiedLogDownload)
    return this.#domains.onboardLogs.listOnboardLogs()
  }

  readonly downloadOnboardLog: OnboardLogsApi["downloadOnboardLog"] = async (...all) => {
    this.#refuseWhile(this.#domains.verifiedLogDownload)
    return this.#domains.onboardLogs.downloadOnboardLog(...all)
  }

  async eraseOnboardLogs(): Promise<void> {
    this.#refuseWhile(this.#domains.verifiedLogDownload)
    await this.#domains.logCommands.eraseOnboardLogs()
  }

  readonly downloadVerifiedOnboardLog: VerifiedLogDownload["download"] = async (...all) => {
    this.#refuseWhile(this.#domains.logDownload)
    return this.withCoalescedEmits(() => this.#domains.verifiedLogDownload.download(...all))
  }

  cancelOnboardLogDownload(): void {
    const cancelled = new Error("日志下载已取消。")
    this.#domains.logDownload.cancelAll(cancelled)
    this.#domains.verifiedLogDownload.cancelAll(cancelled)
  }

  #requireAllowed(message: MavlinkMessage, judge: typeof refuseFlightPlannerMessage): void {
    const vehicle = this.#domains.connection.getVehicle()
    if (this.#domains.connection.getConnection().kind !== "connected" || !vehicle)
      throw new Error("飞控未连接。")
    refuse(judge(message, vehicle))
  }

  #refuseWhile(engine: { readonly busy: boolean }): void {
    if (engine.busy) throw new Error(LOGS_BUSY)
  }

  // ---- Link and vehicle

  readonly onMessage: ConnectionDomain["onMessage"] = (...all) => this.#domains.connection.onMessage(...all)
  readonly onSentMessage: ConnectionDomain["onSentMessage"] = (...all) =>
    this.#domains.connection.onSentMessage(...all)
  readonly onFrameHeader: MavlinkSession["onFrameHeader"] = listener => this.#session.onFrameHeader(listener)
  /** What could change the vehicle is refused while this holds: see heldInDoubt.ts. */
  readonly isVehicleInDoubt: ConnectionDomain["isVehicleInDoubt"] = (...all) =>
    this.#domains.connection.isVehicleInDoubt(...all)
  readonly waitForVehicle: ConnectionDomain["waitForVehicle"] = (...all) =>
    this.#domains.connection.waitForVehicle(...all)

  /** The vehicle reports what the open page can't do without, also over a slow link. */
  showPage(page: string): void {
    this.#domains.connection.rates.showPage(page)
  }

  // ---- Signing

  readonly supportsSigning: SigningDomain["supportsSigning"] = (...all) =>
    this.#domains.signing.supportsSigning(...all)
  readonly configureSigningFromPassphrase: SigningDomain["configureSigningFromPassphrase"] = (...all) =>
    this.#domains.signing.configureSigningFromPassphrase(...all)
  readonly configureSigningFromKey: SigningDomain["configureSigningFromKey"] = (...all) =>
    this.#domains.signing.configureSigningFromKey(...all)
  readonly disableSigning: SigningDomain["disableSigning"] = (...all) =>
    this.#domains.signing.disableSigning(...all)
  readonly getSignatureRejectionCount: SigningDomain["getSignatureRejectionCount"] = (...all) =>
    this.#domains.signing.getSignatureRejectionCount(...all)
  readonly onSignatureRejection: SigningDomain["onSignatureRejection"] = (...all) =>
    this.#domains.signing.onSignatureRejection(...all)
  readonly sendSigningSetup: SigningDomain["sendSigningSetup"] = (...all) =>
    this.#domains.signing.sendSigningSetup(...all)

  // ---- Status lines and telemetry

  readonly appendStatusEntry: TelemetryDomain["appendStatusEntry"] = (...all) =>
    this.#domains.telemetry.appendStatusEntry(...all)
  readonly clearStatusTexts: TelemetryDomain["clearStatusTexts"] = (...all) =>
    this.#domains.telemetry.clearStatusTexts(...all)
  readonly waitForStatusText: TelemetryDomain["waitForStatusText"] = (...all) =>
    this.#domains.telemetry.waitForStatusText(...all)
  readonly buildPreArmStatus: TelemetryDomain["buildPreArmStatus"] = (...all) =>
    this.#domains.telemetry.buildPreArmStatus(...all)
  readonly requestAvailableModes: TelemetryDomain["requestAvailableModes"] = (...all) =>
    this.#domains.telemetry.requestAvailableModes(...all)

  // ---- Parameters

  readonly requestParameterList: ParameterDomain["requestParameterList"] = (...all) =>
    this.#domains.parameters.requestParameterList(...all)
  readonly requestParameterValues: ParameterDomain["requestParameterValues"] = (...all) =>
    this.#domains.parameters.requestParameterValues(...all)
  readonly getParameter: ParameterDomain["getParameter"] = (...all) =>
    this.#domains.parameters.getParameter(...all)
  readonly getParameterPackState: ParameterDomain["getParameterPackState"] = (...all) =>
    this.#domains.parameters.getParameterPackState(...all)
  readonly cancelParameterSync: ParameterDomain["cancelParameterSync"] = (...all) =>
    this.#domains.parameters.cancelParameterSync(...all)
  readonly waitForParameterSync: ParameterDomain["waitForParameterSync"] = (...all) =>
    this.#domains.parameters.waitForParameterSync(...all)
  readonly discardRetainedParameters: ParameterDomain["discardRetainedParameters"] = (...all) =>
    this.#domains.parameters.discardRetainedParameters(...all)
  readonly discardStaleLink: ParameterDomain["discardStaleLink"] = (...all) =>
    this.#domains.parameters.discardStaleLink(...all)
  readonly setParameterRangeConfirmation: ParameterDomain["setRangeConfirmation"] = (...all) =>
    this.#domains.parameters.setRangeConfirmation(...all)
  readonly getParameterDiagnostics: ParameterDomain["getDiagnostics"] = (...all) =>
    this.#domains.parameters.getDiagnostics(...all)
  readonly setParameter: ParameterApi["setParameter"] = (...all) =>
    this.#domains.parameterApi.setParameter(...all)
  readonly setParameters: ParameterApi["setParameters"] = (...all) =>
    this.#domains.parameterApi.setParameters(...all)

  // ---- Files on the vehicle

  readonly listRemoteDirectory: RemoteFilesApi["listRemoteDirectory"] = (...all) =>
    this.#domains.remoteFiles.listRemoteDirectory(...all)
  readonly renameRemotePath: RemoteFilesApi["renameRemotePath"] = (...all) =>
    this.#domains.remoteFiles.renameRemotePath(...all)
  readonly downloadRemoteFile: RemoteFilesApi["downloadRemoteFile"] = (...all) =>
    this.#domains.remoteFiles.downloadRemoteFile(...all)
  readonly downloadRemoteFileBurst: RemoteFilesApi["downloadRemoteFileBurst"] = (...all) =>
    this.#domains.remoteFiles.downloadRemoteFileBurst(...all)
  readonly downloadParamPack: RemoteFilesApi["downloadParamPack"] = (...all) =>
    this.#domains.remoteFiles.downloadParamPack(...all)
  readonly uploadRemoteFile: RemoteFilesApi["uploadRemoteFile"] = (...all) =>
    this.#domains.remoteFiles.uploadRemoteFile(...all)
  readonly deleteRemotePath: RemoteFilesApi["deleteRemotePath"] = (...all) =>
    this.#domains.remoteFiles.deleteRemotePath(...all)
  readonly createRemoteDirectory: MavftpClient["createRemoteDirectory"] = (...all) =>
    this.#domains.mavftp.createRemoteDirectory(...all)

  // ---- Commands

  readonly sendCommand: CommandDomain["sendCommand"] = (...all) => this.#domains.commands.sendCommand(...all)
  readonly requestMessageInterval: CommandDomain["requestMessageInterval"] = (...all) =>
    this.#domains.requestMessageInterval(...all)
  readonly requestMessageOnce: CommandDomain["requestMessageOnce"] = (...all) =>
    this.#domains.commands.requestMessageOnce(...all)
  readonly startReceiverBind: CommandDomain["startReceiverBind"] = (...all) =>
    this.#domains.commands.startReceiverBind(...all)
  readonly enableSerialPassthrough: CommandDomain["enableSerialPassthrough"] = (...all) =>
    this.#domains.commands.enableSerialPassthrough(...all)
  readonly startCompassMotCalibration: CommandDomain["startCompassMotCalibration"] = (...all) =>
    this.#domains.commands.startCompassMotCalibration(...all)
  readonly getCommandDiagnostics: CommandDomain["getDiagnostics"] = (...all) =>
    this.#domains.commands.getDiagnostics(...all)

  // ---- Board and profile

  readonly getActiveMetadata: VehicleMetadataDomain["getActiveMetadata"] = (...all) =>
    this.#domains.metadata.getActiveMetadata(...all)
  readonly setUartsRefreshContext: VehicleMetadataDomain["setUartsRefreshContext"] = (...all) =>
    this.#domains.metadata.setUartsRefreshContext(...all)
  readonly clearUartsRefresh: VehicleMetadataDomain["clearUartsRefresh"] = (...all) =>
    this.#domains.metadata.clearUartsRefresh(...all)
  readonly requireMavftpSupport: VehicleMetadataDomain["requireMavftpSupport"] = (...all) =>
    this.#domains.metadata.requireMavftpSupport(...all)

  // ---- Calibration and motor test

  readonly useManualCalibrationSteps: GuidedActionService["useManualFirmwareSteps"] = (...all) =>
    this.#domains.guidedActions.useManualFirmwareSteps(...all)
  readonly startFakeGps: CalibrationGps["startFakeGps"] = (...all) =>
    this.#domains.calibrationGps.startFakeGps(...all)
  readonly stopFakeGps: CalibrationGps["stopFakeGps"] = (...all) =>
    this.#domains.calibrationGps.stopFakeGps(...all)
  readonly stopFakeGpsStream: CalibrationGps["stopFakeGpsStream"] = (...all) =>
    this.#domains.calibrationGps.stopFakeGpsStream(...all)
  readonly isFakeGpsActive: CalibrationGps["isFakeGpsActive"] = (...all) =>
    this.#domains.calibrationGps.isFakeGpsActive(...all)
  readonly runMotorTest: MotorTestService["run"] = (...all) => this.#domains.motorTest.run(...all)
  readonly stopMotorTest: MotorTestService["stop"] = (...all) => this.#domains.motorTest.stop(...all)

  // ---- Firmware, scripts, video transmitter, on-screen display

  readonly readBootloaderImages: FirmwareDomain["readBootloaderImages"] = (...all) =>
    this.#domains.firmware.readBootloaderImages(...all)
  readonly flashBootloader: FirmwareDomain["flashBootloader"] = (...all) =>
    this.#domains.firmware.flashBootloader(...all)
  readonly stopScripting: ScriptingDomain["stopScripting"] = (...all) =>
    this.#domains.scripting.stopScripting(...all)
  readonly readVtxTable: VtxDomain["readVtxTable"] = (...all) => this.#domains.vtx.readVtxTable(...all)
  readonly writeVtxTable: VtxDomain["writeVtxTable"] = (...all) => this.#domains.vtx.writeVtxTable(...all)
  readonly restoreDefaultVtxTable: VtxDomain["restoreDefaultVtxTable"] = (...all) =>
    this.#domains.vtx.restoreDefaultVtxTable(...all)
  readonly readOsdShorthand: OsdDomain["readOsdShorthand"] = (...all) =>
    this.#domains.osd.readOsdShorthand(...all)
  readonly writeOsdShorthand: OsdDomain["writeOsdShorthand"] = (...all) =>
    this.#domains.osd.writeOsdShorthand(...all)

  // ---- CAN bus

  readonly startCanBusForward: CanBusService["start"] = (...all) => this.#domains.canBus.start(...all)
  readonly stopCanBusForward: CanBusService["stop"] = (...all) => this.#domains.canBus.stop(...all)
  readonly refreshCanBusNode: CanBusService["refreshNode"] = (...all) =>
    this.#domains.canBus.refreshNode(...all)
  readonly restartCanBusNode: CanBusService["restartNode"] = (...all) =>
    this.#domains.canBus.restartNode(...all)
  readonly fetchAllCanBusParameters: CanBusService["fetchAllParameters"] = (...all) =>
    this.#domains.canBus.fetchAllParameters(...all)
  readonly writeCanBusParameter: CanBusService["writeParameter"] = (...all) =>
    this.#domains.canBus.writeParameter(...all)
  readonly saveCanBusParameters: CanBusService["saveParameters"] = (...all) =>
    this.#domains.canBus.saveParameters(...all)
  readonly applyAndSaveCanBusParameters: CanBusService["applyAndSave"] = (...all) =>
    this.#domains.canBus.applyAndSave(...all)
  readonly startCanBusNodeFirmwareUpdate: CanBusService["startFirmwareUpdate"] = (...all) =>
    this.#domains.canBus.startFirmwareUpdate(...all)
  readonly cancelCanBusNodeFirmwareUpdate: CanBusService["cancelFirmwareUpdate"] = (...all) =>
    this.#domains.canBus.cancelFirmwareUpdate(...all)

  // ---- Logs on the vehicle

  readonly listMavftpLogs: OnboardLogsApi["listMavftpLogs"] = (...all) =>
    this.#domains.onboardLogs.listMavftpLogs(...all)
  readonly downloadMavftpLog: OnboardLogsApi["downloadMavftpLog"] = (...all) =>
    this.#domains.onboardLogs.downloadMavftpLog(...all)

  get parameterRangeConfirmationAvailable(): boolean {
    return this.#domains.parameters.rangeConfirmationAvailable
  }
}

function refuse(reason: string | undefined): void {
  if (reason !== undefined) throw new Error(reason)
}
