// Stand-ins for the services that a build leaves out. They know nothing and do nothing by themselves; only what
// a user starts fails, and says why.
import type { VehicleServiceMakers } from "../contracts/services"

const absent = (feature: string) => (): Promise<never> =>
  Promise.reject(new Error(`当前版本未包含${feature}功能。`))
const nothing = (): void => {}

const canBus = absent(" CAN 总线")
const vtx = absent("图传")
const osd = absent(" OSD ")

export const absentServices: VehicleServiceMakers = {
  vtxDomain: () => ({ readVtxTable: vtx, writeVtxTable: vtx, restoreDefaultVtxTable: vtx }),
  osdDomain: () => ({ readOsdShorthand: osd, writeOsdShorthand: osd }),
  canDiscovery: () => ({
    getSnapshot: () => [],
    requestCanNodeInfoBroadcastOnConnect: async () => {},
    processUavcanNodeStatus: nothing,
    processUavcanNodeInfo: nothing,
    clearCanNodeStaleSweep: nothing,
    reset: nothing,
  }),
  canBusService: () => ({
    getSnapshot: () => ({
      status: "idle",
      framesReceived: 0,
      nodes: [],
      escTelemetry: [],
      parameterSaves: [],
    }),
    start: canBus,
    stop: async () => {},
    processCanFrame: nothing,
    refreshNode: canBus,
    restartNode: canBus,
    fetchAllParameters: canBus,
    writeParameter: canBus,
    saveParameters: canBus,
    applyAndSave: canBus,
    startFirmwareUpdate: canBus,
    cancelFirmwareUpdate: nothing,
    reset: nothing,
    destroy: nothing,
  }),
}
