// Everything that is built once and lives as long as the page: one controller for each screen, and the
// services that several of them share.
//
// To add a controller, give it a place in `Controllers` and build it in `createControllers`. Whoever has an `attach` then
// hears of every link, and whoever has a `setExpertMode` of the expert switch.
import { VehicleRestart } from "../editing/VehicleRestart"
import { createFirmwareWorkflow } from "../firmware/createFirmwareWorkflow"
import type { FirmwareFiles } from "../firmware/FirmwareFiles"
import type { FirmwareUpdateController } from "../firmware/update/FirmwareUpdateController"
import { LogReviewController } from "../logreview/screen/LogReviewController"
import { createAbortHandle } from "../parameters/abort"
import { browserScheduler } from "../runtime/browserScheduler"
import type { VehicleStarts } from "../runtime/connection/VehicleStarts"
import { TurningMotors } from "../runtime/motorTest/TurningMotors"
import { TlogRecorder } from "../runtime/TlogRecorder"
import { BatteryConfigurationController } from "../screens/battery/BatteryConfigurationController"
import { CalibrationController } from "../screens/calibration/CalibrationController"
import { CanWorkbenchController } from "../screens/can/CanWorkbenchController"
import { confirmCanRange } from "../screens/can/confirmCanRange"
import { FailsafeController } from "../screens/failsafe/FailsafeController"
import { FileManagerModel } from "../screens/files/FileManagerModel"
import { FlightControllerSettingsController } from "../screens/flightController/FlightControllerSettingsController"
import { InspectorController } from "../screens/inspector/InspectorController"
import { LinkSecurityController } from "../screens/linkSecurity/LinkSecurityController"
import { LogRecordingController } from "../screens/logs/LogRecordingController"
import { readLogGpsTime } from "../screens/logs/logStartTime"
import { FlightModesController } from "../screens/modes/FlightModesController"
import { MotorMixingController } from "../screens/motors/MotorMixingController"
import { NetworkConfigurationController } from "../screens/network/NetworkConfigurationController"
import { OsdConfigurationController } from "../screens/osd/OsdConfigurationController"
import { OverviewController } from "../screens/overview/OverviewController"
import { createParameterFileCodec } from "../screens/parameters/ParameterFileCodec"
import { ParameterReadingController } from "../screens/parameters/ParameterReadingController"
import { ParameterTableModel } from "../screens/parameters/ParameterTableModel"
import { FlightPlannerController } from "../screens/planner/FlightPlannerController"
import { SerialConfigurationController } from "../screens/ports/SerialConfigurationController"
import { createPositioningAdapter, type PositioningAdapter } from "../screens/positioning/PositioningAdapter"
import type { PositioningController } from "../screens/positioning/PositioningController"
import { ReceiverController } from "../screens/receiver/ReceiverController"
import { scriptingHost } from "../screens/scripting/libraryStorage"
import { ScriptingController } from "../screens/scripting/ScriptingController"
import { ServoConfigurationController } from "../screens/servos/ServoConfigurationController"
import { TuningController } from "../screens/tuning/TuningController"
import { VtxConfigurationController } from "../screens/vtx/VtxConfigurationController"
import { downloadBinaryFile, downloadTextFile } from "../ui/download"
import { reconnectAfterReboot } from "./connection/reconnectAfterReboot"
import { logDownloads, recordingFiles } from "./files"
import { createBrowserPlatform } from "./platform/createBrowserPlatform"

/**
 * The keys matter beyond this type: createFacade spreads the object into `corvaneLive`, so each
 * key becomes a name there. A key that the facade sets itself would be replaced by the facade's
 * value.
 */
export type Controllers = {
  // Motors, outputs, tuning
  readonly servoConfiguration: ServoConfigurationController
  readonly motorMixing: MotorMixingController
  /** Every link works with these two. */
  readonly turningMotors: TurningMotors
  /**
   * Starts as an empty Map, and is one of the plain values among the controllers.
   */
  readonly vehicleStarts: VehicleStarts
  /**
   * A separate instance from noiseTuning, though of the same class. Only this one is built with a
   * text.
   */
  readonly basicTuning: TuningController
  /** The log review has a tuning controller of its own. */
  readonly noiseTuning: TuningController

  // Receiver, flight modes, battery, failsafe
  readonly receiver: ReceiverController
  readonly flightModes: FlightModesController
  readonly batteryConfiguration: BatteryConfigurationController
  readonly failsafe: FailsafeController

  // Flight controller and calibration
  readonly flightController: FlightControllerSettingsController
  readonly calibration: CalibrationController
  /**
   * The same object whose `restart` goes to the scripting, motor mixing, serial and calibration
   * controllers, so they all restart the vehicle through one place.
   */
  readonly vehicleRestart: VehicleRestart
  /**
   * The type narrows what users of the page object may call; the object behind it is a whole
   * OverviewController. The facade reads `linkEnded` from its snapshot to decide whether there is
   * still a link.
   */
  readonly overview: Pick<
    OverviewController,
    "getSnapshot" | "subscribe" | "attach" | "detach" | "selectFields"
  >

  // Parameters and onboard files
  readonly parameterReading: ParameterReadingController
  readonly parameterTable: ParameterTableModel
  readonly files: FileManagerModel

  // Ports, network, CAN, OSD, VTX
  readonly serialConfiguration: SerialConfigurationController
  readonly networkConfiguration: NetworkConfigurationController
  readonly linkSecurity: LinkSecurityController
  readonly canWorkbench: CanWorkbenchController
  readonly osdConfiguration: OsdConfigurationController
  readonly vtxConfiguration: VtxConfigurationController

  // Flight planner and positioning
  readonly flightPlanner: FlightPlannerController
  /**
   * This is the `session` of positioningAdapter below, not a second object, so both have to come
   * from the same adapter.
   */
  readonly positioning: PositioningController
  readonly positioningAdapter: PositioningAdapter

  // Logs, scripts, inspector
  readonly logRecording: LogRecordingController
  readonly logReview: LogReviewController
  readonly scripting: ScriptingController
  readonly inspector: InspectorController
  /**
   * Saves through recordingFiles: into the log folder on the desktop, as a download in a browser.
   */
  readonly tlogRecording: TlogRecorder

  // Firmware
  readonly firmware: FirmwareUpdateController
  /**
   * Comes from the same createFirmwareWorkflow call as `firmware`. Two calls would give the two
   * entries different workflows.
   */
  readonly firmwareFiles: FirmwareFiles
}

/**
 * Builds first what several entries share or what supplies more than one of them, then the rest
 * inside the returned object. createFacade needs the finished result, so `corvaneLive` can't exist
 * yet while this runs. That is why the callbacks look it up only when they are called. Each call
 * makes a complete new set, with none of the state of an earlier one.
 */
export function createControllers(platform = createBrowserPlatform()): Controllers {
  const firmware = createFirmwareWorkflow(platform, async () => {
    // Listeners run before dispatchEvent returns, so they have heard of the release before the
    // disconnect starts.
    dispatchEvent(new Event("corvane:link-released"))
    // Without a published page object there is nothing to disconnect, and the callback simply
    // ends. A failed disconnect rejects the callback's promise as well.
    await globalThis.corvaneLive?.disconnect(false, true)
  })
  // `restart` is handed on below as a bare function, without its object. It must therefore keep
  // working when it is called detached.
  const vehicleRestart = new VehicleRestart(reconnectAfterReboot)
  // The adapter gets a function instead of a link, so each call reads the link of that moment.
  // Before the page object is published, or when it has no link to give, the answer is an empty
  // object and not undefined.
  const positioningAdapter = createPositioningAdapter(
    platform,
    () => globalThis.corvaneLive?.currentVehicleLink() ?? {},
  )
  // The order of this literal counts, not that of the type above: Object.values returns string
  // keys as they were inserted. Moving an entry changes when it is reached, so a controller that
  // relies on another one's state has to keep its place.
  return {
    // Each link reaches them in this order.
    parameterTable: new ParameterTableModel(createParameterFileCodec()),
    canWorkbench: new CanWorkbenchController(browserScheduler, confirmCanRange),
    inspector: new InspectorController({ scheduler: browserScheduler, saveText: downloadTextFile }),
    osdConfiguration: new OsdConfigurationController(browserScheduler),
    files: new FileManagerModel({
      createAbort: createAbortHandle,
      saveFile: downloadBinaryFile,
      // The vehicle is about to vanish from the link: the connection bar says why.
      massStorageAccepted: async text => {
        // The text goes out first, while the page still has its connection, and the listeners have
        // it by the time the next line runs. The disconnect is then awaited, so the callback
        // doesn't finish before it.
        dispatchEvent(new CustomEvent("corvane:mass-storage-accepted", { detail: text }))
        await globalThis.corvaneLive?.disconnect()
      },
    }),
    firmware: firmware.session,
    scripting: new ScriptingController(scriptingHost, vehicleRestart.restart),
    servoConfiguration: new ServoConfigurationController(browserScheduler),
    motorMixing: new MotorMixingController(browserScheduler, vehicleRestart.restart),
    serialConfiguration: new SerialConfigurationController(vehicleRestart.restart),
    batteryConfiguration: new BatteryConfigurationController(browserScheduler),
    logRecording: new LogRecordingController({
      scheduler: browserScheduler,
      createAbort: createAbortHandle,
      gpsTime: readLogGpsTime,
      ...logDownloads,
    }),
    vtxConfiguration: new VtxConfigurationController(),
    receiver: new ReceiverController(browserScheduler),
    flightModes: new FlightModesController(browserScheduler),
    failsafe: new FailsafeController(),
    flightController: new FlightControllerSettingsController(),
    basicTuning: new TuningController("BASIC 调试"),
    noiseTuning: new TuningController(),
    linkSecurity: new LinkSecurityController(browserScheduler),
    positioning: positioningAdapter.session,
    networkConfiguration: new NetworkConfigurationController(),
    calibration: new CalibrationController(browserScheduler, vehicleRestart.restart),
    flightPlanner: new FlightPlannerController(browserScheduler, globalThis.nimbrelDesktop !== undefined),
    overview: new OverviewController(browserScheduler),
    vehicleRestart,
    parameterReading: new ParameterReadingController(),

    // These follow no link by themselves.
    turningMotors: new TurningMotors(browserScheduler),
    vehicleStarts: new Map(),
    positioningAdapter,
    logReview: new LogReviewController(),
    tlogRecording: new TlogRecorder({ now: Date.now, ...recordingFiles }),
    firmwareFiles: firmware.files,
  }
}

/**
 * Passes the switch to whichever entries can take it, in the order in which they were built. A new
 * controller needs no entry here. The calls aren't guarded: if one throws, the entries after it
 * keep their old mode.
 */
export function setExpertMode(controllers: Controllers, on: boolean): void {
  // `in` also finds methods on the prototype, where a class keeps them; a check for own properties
  // would miss those. It throws on a primitive, so every value in Controllers has to be an object.
  // The Map and the entries without the method are passed over.
  for (const controller of Object.values(controllers))
    if ("setExpertMode" in controller) controller.setExpertMode(on)
}
