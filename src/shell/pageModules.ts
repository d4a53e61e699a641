// Every screen is a module of its own, loaded at start-up. A screen that fails to load is named to the user,
// and the others still work.
//
// To add a screen, add a row whose `load` imports its module and makes its view from what `corvaneLive` holds. Type errors
// then lead on: a new page belongs in navigation/table.ts, a new controller in controllers.ts. src/editing/README.md
// shows a whole one.
import type { PageView } from "../contracts/pages"
import { browserScheduler } from "../runtime/browserScheduler"
import type { CorvaneLive } from "./facade"
import type { PageId } from "./navigation/table"

export type PageModule = {
  /** As the user knows it. */
  readonly name: string
  /** The view's name on the page's global object. */
  readonly global: string
  /** The pages that the view shows. */
  readonly pages: readonly PageId[]
  readonly load: (live: CorvaneLive) => Promise<PageView>
}

export const PAGE_MODULES: readonly PageModule[] = [
  {
    name: "飞控信息",
    global: "corvaneOverviewUI",
    pages: ["overview"],
    load: async ({ overview, loadMetadata, isSimulated }) => {
      const module = import("../screens/overview/OverviewScreen")
      const [{ createOverviewScreen }, labels] = await Promise.all([module, loadMetadata()])
      return createOverviewScreen({ overview, labels, isSimulated })
    },
  },
  {
    name: "电机混控",
    global: "corvaneMotorMixingUI",
    pages: ["outputs"],
    load: async live =>
      (await import("../screens/motors/view/MotorMixingScreen")).createMotorMixingScreen(live.motorMixing),
  },
  {
    name: "传感器校准",
    global: "corvaneCalibrationUI",
    pages: ["calibration"],
    load: async ({ calibration, overview }) =>
      (await import("../screens/calibration/CalibrationScreen")).createCalibrationScreen(
        calibration,
        overview,
      ),
  },
  {
    name: "串口配置",
    global: "corvanePortsUI",
    pages: ["ports"],
    load: async live =>
      (await import("../screens/ports/PortsScreen")).createPortsScreen(
        live.serialConfiguration,
        live.setSerialPageActive,
      ),
  },
  {
    name: "电池配置",
    global: "corvaneBatteryUI",
    pages: ["power"],
    load: async live =>
      (await import("../screens/battery/BatteryScreen")).createBatteryScreen(live.batteryConfiguration),
  },
  {
    name: "飞行概览",
    global: "corvaneFlightPlannerUI",
    pages: ["planner"],
    load: async ({ flightPlanner, overview, parameterTableFiles, isSimulated }) => {
      const { createPlannerScreen } = await import("../screens/planner/PlannerScreen")
      // The map does without the cameras where their module is broken.
      const video = await import("../screens/video/videoModule").catch(() => undefined)
      return createPlannerScreen({
        showVideos: area => video?.mountVideoOverlays(area) ?? (() => {}),
        planner: flightPlanner,
        overview,
        isSimulated,
        clock: browserScheduler,
        saveFile: parameterTableFiles.save,
      })
    },
  },
  {
    name: "日志记录",
    global: "corvaneLogsUI",
    pages: ["logs"],
    load: async ({ logRecording, tlogRecording, desktop, logFiles }) => {
      const { createLogsScreen } = await import("../screens/logs/LogsScreen")
      return createLogsScreen({
        logs: logRecording,
        tlog: tlogRecording,
        ...(desktop && { folder: logFiles }),
      })
    },
  },
  {
    name: "日志解析",
    global: "corvaneLogReviewUI",
    pages: ["log-review"],
    load: async ({
      logReview,
      logRecording,
      noiseTuning,
      noiseContext,
      saveLogReview,
      saveLogReviewImage,
      printPage,
    }) =>
      (await import("../logreview/screen/LogReviewScreen")).createLogReviewScreen(logReview, {
        logRecording,
        vehicle: { tuning: noiseTuning, noiseContext },
        saveText: saveLogReview,
        savePicture: saveLogReviewImage,
        printPage,
      }),
  },
  {
    name: "VTX 图传",
    global: "corvaneVtxUI",
    pages: ["vtx"],
    load: async live => (await import("../screens/vtx/VtxScreen")).createVtxScreen(live.vtxConfiguration),
  },
  {
    name: "OSD 布局",
    global: "corvaneOsdUI",
    pages: ["osd"],
    load: async live => {
      const { OsdLayoutPage } = await import("../screens/osd/OsdLayoutPage")
      return new OsdLayoutPage(live.osdConfiguration, live.exportOsd)
    },
  },
  {
    name: "MAVFTP 文件",
    global: "corvaneFilesUI",
    pages: ["files"],
    load: async live => {
      const { createFilesScreen } = await import("../screens/files/FilesScreen")
      return createFilesScreen(live.files)
    },
  },
  {
    name: "MAVLink 检查器",
    global: "corvaneInspectorUI",
    pages: ["inspector"],
    load: async live =>
      (await import("../screens/inspector/InspectorScreen")).createInspectorScreen(live.inspector),
  },
  {
    name: "DroneCAN / UAVCAN",
    global: "corvaneCanUI",
    pages: ["can"],
    load: async live =>
      (await import("../screens/can/view/CanScreen")).createCanScreen(live.canWorkbench, live.canFiles),
  },
  {
    name: "舵机",
    global: "corvaneServosUI",
    pages: ["servos"],
    load: async live =>
      (await import("../screens/servos/ServosScreen")).createServosScreen(live.servoConfiguration),
  },
  {
    name: "Lua 脚本",
    global: "corvaneScriptingUI",
    pages: ["scripting"],
    load: async live =>
      (await import("../screens/scripting/ScriptingScreen")).createScriptingScreen(
        live.scripting,
        live.scriptFiles,
      ),
  },
  {
    name: "固件升级与刷写",
    global: "corvaneFirmwareUI",
    pages: ["firmware"],
    load: async ({ firmware, firmwareFiles, desktop }) =>
      (await import("../firmware/screen/FirmwareScreen")).createFirmwareScreen(
        firmware,
        firmwareFiles,
        desktop,
      ),
  },
  {
    name: "参数表",
    global: "corvaneParametersUI",
    pages: ["parameters"],
    load: async live => {
      const { createParametersScreen } = await import("../screens/parameters/ParametersScreen")
      return createParametersScreen(live.parameterTable, {
        files: live.parameterTableFiles,
        connectionRevision: () => live.connectionRevision,
      })
    },
  },
  {
    name: "接收机",
    global: "corvaneReceiverUI",
    pages: ["receiver"],
    load: async live =>
      (await import("../screens/receiver/ReceiverScreen")).createReceiverScreen(live.receiver),
  },
  {
    name: "飞行模式",
    global: "corvaneFlightModesUI",
    pages: ["modes"],
    load: async live =>
      (await import("../screens/modes/FlightModesScreen")).createFlightModesScreen(live.flightModes),
  },
  {
    name: "失控保护",
    global: "corvaneFailsafeUI",
    pages: ["failsafe"],
    load: async live =>
      (await import("../screens/failsafe/FailsafeScreen")).createFailsafeScreen(live.failsafe),
  },
  {
    name: "飞控配置",
    global: "corvaneFlightControllerUI",
    pages: ["flight-controller"],
    load: async live =>
      (await import("../screens/flightController/FlightControllerScreen")).createFlightControllerScreen(
        live.flightController,
      ),
  },
  {
    name: "BASIC 调试",
    global: "corvaneBasicTuningUI",
    pages: ["tuning"],
    load: async live =>
      new (await import("../screens/tuning/view/BasicTuningPage")).BasicTuningPage(live.basicTuning),
  },
  {
    name: "链路安全",
    global: "corvaneLinkSecurityUI",
    pages: ["security"],
    load: async live =>
      (await import("../screens/linkSecurity/LinkSecurityScreen")).createLinkSecurityScreen(
        live.linkSecurity,
      ),
  },
  {
    name: "网络",
    global: "corvaneNetworkUI",
    pages: ["network"],
    load: async live =>
      (await import("../screens/network/NetworkScreen")).createNetworkScreen(live.networkConfiguration),
  },
  {
    name: "RTK / RID",
    global: "corvanePositioningUI",
    pages: ["rtk", "rid"],
    load: async live => {
      const { PositioningScreen } = await import("../screens/positioning/PositioningScreen")
      return new PositioningScreen(live.positioningAdapter)
    },
  },
  {
    name: "视频流",
    global: "corvaneVideoUI",
    pages: ["video"],
    load: async () => {
      const { videoReady, mountVideoModule, unmountVideoModule } = await import(
        "../screens/video/videoModule"
      )
      await videoReady
      return { mount: root => void mountVideoModule(root), unmount: unmountVideoModule }
    },
  },
  {
    name: "反馈",
    global: "corvaneFeedbackUI",
    pages: ["feedback"],
    load: async () => (await import("../screens/feedback/FeedbackScreen")).createFeedbackScreen(),
  },
]

export type LoadedPages = {
  readonly views: Map<PageId, PageView>
  /** The names of the screens that could not be loaded. */
  readonly broken: readonly string[]
}

export async function loadPageModules(
  live: CorvaneLive,
  modules: readonly PageModule[] = PAGE_MODULES,
): Promise<LoadedPages> {
  const results = await Promise.allSettled(modules.map(async ({ load }) => load(live)))
  const views = new Map<PageId, PageView>()
  const broken: string[] = []
  results.forEach((result, index) => {
    const module = modules[index]
    if (!module) return
    if (result.status === "rejected") {
      console.error(`The page ${module.global} could not be loaded:`, result.reason)
      broken.push(module.name)
    } else {
      Reflect.set(globalThis, module.global, result.value)
      for (const page of module.pages) views.set(page, result.value)
    }
  })
  return { views, broken }
}
