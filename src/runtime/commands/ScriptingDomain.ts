// Stops and restarts the vehicle's Lua scripts. What the scripts then do, the vehicle tells in its status lines.
import type { VehicleCommands } from "../../contracts/services"
import { MAV_CMD } from "../../protocol/enumerations"

const STOP = 2
const STOP_AND_RESTART = 3

export class ScriptingDomain {
  readonly #commands: VehicleCommands

  constructor(commands: VehicleCommands) {
    this.#commands = commands
  }

  restartScripting(): Promise<void> {
    return this.#send(STOP_AND_RESTART)
  }

  stopScripting(): Promise<void> {
    return this.#send(STOP)
  }

  async #send(action: number): Promise<void> {
    await this.#commands.sendCommand(MAV_CMD.SCRIPTING, [action, 0, 0, 0, 0, 0, 0], { waitForAck: true })
  }
}
