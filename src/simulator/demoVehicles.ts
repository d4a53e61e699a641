// The four vehicles that anybody can connect to without hardware.
import { MAV_TYPE } from "../protocol/enumerations"
import { DemoVehicle, type DemoVehicleConfig, type DemoVehicleOptions } from "./DemoVehicle"
import {
  DEMO_COPTER_PARAMETERS,
  DEMO_PLANE_PARAMETERS,
  DEMO_ROVER_PARAMETERS,
  DEMO_SUB_PARAMETERS,
} from "./parameters/parameterSets"

/**
 * Binds a configuration once, when the module loads, and gives back a function that builds a new
 * DemoVehicle on each call, so that two connections never get the same DemoVehicle object. The
 * configuration object itself, with its parameter set, is shared by all vehicles of a kind.
 * Options may be left out entirely.
 */
const maker =
  (config: DemoVehicleConfig) =>
  (options: DemoVehicleOptions = {}): DemoVehicle =>
    new DemoVehicle(config, options)

export const createDemoCopter = maker({
  vehicleType: MAV_TYPE.QUADROTOR,
  connectText: "Prototype ArduCopter connected.",
  parameters: DEMO_COPTER_PARAMETERS,
})

export const createDemoPlane = maker({
  vehicleType: MAV_TYPE.FIXED_WING,
  connectText: "Prototype ArduPlane connected.",
  parameters: DEMO_PLANE_PARAMETERS,
})

export const createDemoRover = maker({
  vehicleType: MAV_TYPE.GROUND_ROVER,
  connectText: "Prototype ArduRover connected.",
  parameters: DEMO_ROVER_PARAMETERS,
})

export const createDemoSub = maker({
  vehicleType: MAV_TYPE.SUBMARINE,
  connectText: "Prototype ArduSub connected.",
  parameters: DEMO_SUB_PARAMETERS,
})
