// Puts the vehicle link together: the link itself, and the serial ports of the desktop or of the browser.
import type { Controllers } from "../controllers"
import { type BrowserPlatform, createBrowserPlatform } from "../platform/createBrowserPlatform"
import { offeredLinks } from "./chooseLink"
import type { ConnectionOperations } from "./operations"
import { BrowserPorts } from "./serial/BrowserPorts"
import { listDesktopPorts } from "./serial/desktopPorts"
import { VehicleConnection } from "./VehicleConnection"

/**
 * Which ports can be listed depends on the host, while choosing, naming and probing go through the
 * browser's ports.
 */
export function createConnection(
  controllers: Controllers,
  platform: Pick<BrowserPlatform, "browserScheduler" | "devices"> = createBrowserPlatform(),
): ConnectionOperations {
  // The vehicle link and the serial operations share this one object, so a port picked through
  // selectSerial or bindSerial is the selection that choosePort starts from.
  const ports = new BrowserPorts(platform.devices)
  const vehicle = new VehicleConnection(controllers, ports, platform.browserScheduler)
  return {
    // A getter, because the revision changes over the life of the object: a plain property would
    // keep the number from the moment of creation.
    get connectionRevision() {
      return vehicle.revision
    },
    transports: offeredLinks,
    connect: vehicle.connect,
    disconnect: vehicle.disconnect,
    reconnectLastLink: vehicle.reconnectLastLink,
    isConnecting: vehicle.isConnecting,
    runtimeSnapshot: vehicle.runtimeSnapshot,
    currentVehicleLink: vehicle.currentVehicleLink,
    isSimulated: vehicle.isSimulated,
    setSerialPageActive: vehicle.setSerialPageActive,
    pageShown: vehicle.pageShown,
    serialPorts: () => (globalThis.nimbrelDesktop ? listDesktopPorts() : ports.list()),
    serialName: ports.name,
    savedSerialNames: ports.savedNames,
    takeSerialNamingPrompt: ports.takeNamingPrompt,
    renameSerial: ports.rename,
    // Probing opens the ports itself, so it starts only after portsFree has completed; if that
    // rejects, nothing is probed.
    identifySerial: async () => {
      await vehicle.portsFree()
      await ports.identify()
    },
    bindSerial: ports.bind,
    selectSerial: ports.select,
  }
}
