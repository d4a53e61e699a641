// `corvaneLive`: the one object through which the screens, the shell and the desktop host reach everything
// that lives as long as the page. It is complete when it is published.

import type { DesignPreviewData } from "../contracts/pages"
import type { VehicleNoiseContext } from "../contracts/tuning"
import { plannerTools } from "../screens/planner/plan/plannerTools"
import { scriptFiles } from "../screens/scripting/scriptFiles"
import { downloadBinaryFile, downloadTextFile } from "../ui/download"
import { calibrationImages } from "../ui/posePicture"
import { confirmClosing, reasonAgainstUpdate } from "./closing"
import type { ConnectionOperations } from "./connection/operations"
import { type Controllers, setExpertMode } from "./controllers"
import { canFiles, logFiles, parameterTableFiles } from "./files"
import { loadMetadata } from "./labels"

export const APP_VERSION = "v1.0"

export type CorvaneLive = Omit<ConnectionOperations, "runtimeSnapshot" | "isConnecting"> &
  Controllers & {
    readonly appVersion: string
    /** The page runs inside the desktop program. */
    readonly desktop: boolean
    /** `updates.check` of the desktop bridge. Missing in a browser. */
    readonly checkForUpdates?: () => Promise<void>
    /** Why an update must wait; empty when nothing speaks against it. The host asks this. */
    readonly canRestartForUpdate: () => string
    /** Whether the window may close, if need be after a question. The host asks this. */
    readonly confirmClosing: () => Promise<boolean>
    readonly setExpertMode: (on: boolean) => void
    readonly noiseContext: () => VehicleNoiseContext
    readonly loadMetadata: () => Promise<DesignPreviewData>
    readonly plannerTools: typeof plannerTools
    readonly parameterTableFiles: typeof parameterTableFiles
    readonly calibrationImages: typeof calibrationImages
    readonly canFiles: typeof canFiles
    /** Saves the OSD parameters that the vehicle holds as a file. */
    readonly exportOsd: () => void
    readonly logFiles: typeof logFiles
    readonly scriptFiles: typeof scriptFiles
    readonly saveLogReview: (name: string, text: string) => void
    readonly saveLogReviewImage: (name: string, picture: Blob) => Promise<void>
    /** Opens the browser's print dialog. Fails while there is a link. */
    readonly printPage: () => void
  }

declare global {
  var corvaneLive: CorvaneLive | undefined
}

export function createFacade(controllers: Controllers, connection: ConnectionOperations): CorvaneLive {
  const checkForUpdates = globalThis.nimbrelDesktop?.updates?.check
  return {
    ...controllers,
    appVersion: APP_VERSION,
    desktop: globalThis.nimbrelDesktop !== undefined,
    ...(checkForUpdates && { checkForUpdates }),
    canRestartForUpdate: () => reasonAgainstRestart(controllers, connection),
    confirmClosing: () => confirmClosing(controllers),
    setExpertMode: on => setExpertMode(controllers, on),
    noiseContext: () => noiseContext(connection),
    loadMetadata,
    plannerTools,
    parameterTableFiles,
    calibrationImages,
    canFiles,
    exportOsd: () => {
      const { name, text } = controllers.osdConfiguration.exportCurrent()
      downloadTextFile(name, text, "text/plain")
    },
    logFiles,
    scriptFiles,
    saveLogReview: downloadTextFile,
    saveLogReviewImage: async (name, picture) =>
      void downloadBinaryFile(name, new Uint8Array(await picture.arrayBuffer())),
    printPage: () => {
      // As long as that dialog is open, no heartbeat leaves the page.
      if (isLinked(controllers, connection))
        throw new Error("打印时无法与飞控保持通信，请先断开飞控，再打印。")
      print()
    },

    get connectionRevision() {
      return connection.connectionRevision
    },
    transports: connection.transports,
    connect: connection.connect,
    disconnect: connection.disconnect,
    reconnectLastLink: connection.reconnectLastLink,
    currentVehicleLink: connection.currentVehicleLink,
    isSimulated: connection.isSimulated,
    serialPorts: connection.serialPorts,
    setSerialPageActive: connection.setSerialPageActive,
    pageShown: connection.pageShown,
    serialName: connection.serialName,
    savedSerialNames: connection.savedSerialNames,
    takeSerialNamingPrompt: connection.takeSerialNamingPrompt,
    renameSerial: connection.renameSerial,
    identifySerial: connection.identifySerial,
    bindSerial: connection.bindSerial,
    selectSerial: connection.selectSerial,
  }
}

const isLinked = ({ overview }: Controllers, connection: ConnectionOperations): boolean =>
  connection.isConnecting() ||
  (connection.runtimeSnapshot() !== undefined && !overview.getSnapshot().linkEnded)

function reasonAgainstRestart(controllers: Controllers, connection: ConnectionOperations): string {
  if (isLinked(controllers, connection)) return "请先断开飞控连接，再安装软件更新。"
  return reasonAgainstUpdate(controllers)
}

function noiseContext(connection: ConnectionOperations): VehicleNoiseContext {
  const snapshot = connection.runtimeSnapshot()
  const entries = snapshot?.parameters.filter(entry => entry.aliasedFrom === undefined) ?? []
  return {
    parameters: Object.fromEntries(entries.map(({ id, value }) => [id, value])),
    firmware: Object.values(snapshot?.hardware.board ?? {}).filter(value => typeof value === "string"),
  }
}
