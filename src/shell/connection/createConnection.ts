// Puts the vehicle link together from its parts.
import type { Controllers } from "../controllers"
import { absentConnection } from "./absentConnection"
import type { ConnectionOperations } from "./operations"
import { VehicleConnection } from "./VehicleConnection"

export function createConnection(controllers: Controllers): ConnectionOperations {
  const vehicle = new VehicleConnection(controllers)
  const { connect, disconnect, runtimeSnapshot, setSerialPageActive } = vehicle
  return {
    ...absentConnection,
    get connectionRevision() {
      return vehicle.revision
    },
    connect,
    disconnect,
    runtimeSnapshot,
    setSerialPageActive,
  }
}
