// The tools for parameter files and libraries, over the program's own clock.
import { createParameterBackupTools } from "../parameters/backup/createParameterBackupTools"
import { createParameterProvisioningTools } from "../parameters/libraries/createParameterProvisioningTools"
import { createParameterSnapshotTools } from "../parameters/libraries/createParameterSnapshotTools"
import { libraryClock } from "./libraryClock"

/**
 * Each set of tools is made once, when this module loads, and shared by its importers. All three
 * draw on the same clock, so times and ids are made alike everywhere.
 */
export const parameterBackupTools = createParameterBackupTools(libraryClock)
export const parameterProvisioningTools = createParameterProvisioningTools(libraryClock)
export const parameterSnapshotTools = createParameterSnapshotTools(libraryClock)
