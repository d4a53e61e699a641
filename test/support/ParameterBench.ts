// A parameter domain on a workbench: in place of the runtime stands a small vehicle that holds parameters,
// answers over a link that a test can make lossy, and does nothing until time passes.
import type { GuidedAction } from "../../src/contracts/guidedActions"
import type { TransportStatus } from "../../src/contracts/link"
import type { MavlinkMessage } from "../../src/contracts/messages"
import type { VehicleIdentity } from "../../src/contracts/vehicle"
import { createInitialGuidedActions, hasActiveGuidedAction } from "../../src/parameters/guidedActions"
import { ParameterDomain } from "../../src/parameters/ParameterDomain"
import type { ParameterDomainHost } from "../../src/parameters/ParameterDomainHost"
import { FakeScheduler } from "./FakeScheduler"

const INT8 = 2
const REAL32 = 9

/** [name, value], a 32-bit float; or [name, value, MAV_PARAM_TYPE]. */
export type BenchParameter = readonly [name: string, value: number, paramType?: number]

export const COPTER: VehicleIdentity = {
  firmware: "ArduPilot",
  vehicle: "ArduCopter",
  systemId: 1,
  componentId: 1,
  armed: false,
  flightMode: "Stabilize",
  systemStatus: "standby",
}

export class ParameterBench {
  readonly scheduler = new FakeScheduler()
  readonly domain: ParameterDomain
  readonly sent: MavlinkMessage[] = []
  readonly statusLines: string[] = []
  readonly parameters: { name: string; value: number; paramType: number }[]
  vehicle: VehicleIdentity | undefined = COPTER
  connection: TransportStatus = { kind: "connected" }
  actions = createInitialGuidedActions()
  /** Called for every message in either direction; true loses it. */
  loses: (message: MavlinkMessage) => boolean = () => false
  /** How long the link takes for one value. */
  valueMs = 0
  #freeAtMs = 0
  /** What the vehicle stores and says back when it is told a value; nothing for silence. */
  echo: (name: string, value: number) => number | undefined = (_name, value) => value

  constructor(parameters: readonly BenchParameter[], host: Partial<ParameterDomainHost> = {}) {
    this.parameters = parameters.map(([name, value, paramType = REAL32]) => ({
      name,
      value: Math.fround(value),
      paramType,
    }))
    this.domain = new ParameterDomain({
      scheduler: this.scheduler,
      protocol: { send: async message => this.#take(message) },
      guidedActions: {
        getAction: id => this.actions[id],
        setAction: (id, action) => this.#setAction(id, action),
        failAction: (id, error) =>
          this.#setAction(id, { ...this.actions[id], status: "failed", summary: `${error}` }),
        hasActiveAction: () => hasActiveGuidedAction(this.actions),
      },
      vehicle: () => this.vehicle,
      connection: () => this.connection,
      metadata: () => ({ parameters: {} }),
      hasActiveMotorTest: () => false,
      waitForVehicle: async () => this.vehicle ?? COPTER,
      appendStatusEntry: (_level, text) => this.statusLines.push(text),
      emit: () => {},
      beginBatch: () => {},
      endBatch: () => {},
      onTableComplete: () => {},
      ...host,
    })
  }

  /** A bench whose table is complete. */
  static async loaded(
    parameters: readonly BenchParameter[],
    host: Partial<ParameterDomainHost> = {},
  ): Promise<ParameterBench> {
    const bench = new ParameterBench(parameters, host)
    await bench.domain.requestParameterList()
    await bench.scheduler.passAsync(100)
    return bench
  }

  /** The vehicle reports a parameter: by itself, or in answer to a request. */
  report(index: number, paramIndex = index): void {
    const parameter = this.parameters[index]
    if (!parameter) return
    const { name: paramId, value: paramValue, paramType } = parameter
    const paramCount = this.parameters.length
    const message = { type: "PARAM_VALUE", paramId, paramValue, paramType, paramCount, paramIndex } as const
    const nowMs = this.scheduler.nowUnixMs()
    this.#freeAtMs = Math.max(this.#freeAtMs, nowMs) + this.valueMs
    this.scheduler.schedule(
      () => {
        if (!this.loses(message)) this.domain.processParamValue(message)
      },
      this.#freeAtMs - nowMs + 1,
    )
  }

  countSent(type: MavlinkMessage["type"]): number {
    return this.sent.filter(message => message.type === type).length
  }

  #setAction(id: GuidedAction["actionId"], action: GuidedAction): void {
    this.actions = { ...this.actions, [id]: action }
  }

  #take(message: MavlinkMessage): void {
    this.sent.push(message)
    if (this.loses(message)) return
    if (message.type === "PARAM_REQUEST_LIST") for (const index of this.parameters.keys()) this.report(index)
    if (message.type === "PARAM_REQUEST_READ") this.report(message.paramIndex)
    if (message.type !== "PARAM_SET") return
    const index = this.parameters.findIndex(({ name }) => name === message.paramId)
    const parameter = this.parameters[index]
    const value = this.echo(message.paramId, Math.fround(message.paramValue))
    if (!parameter || value === undefined) return
    parameter.value = value
    this.report(index, 65535)
  }
}

export const manyParameters = (count: number): readonly BenchParameter[] =>
  Array.from({ length: count }, (_, index) => [`P_${index}`, index / 10, index % 3 === 0 ? INT8 : REAL32])

/** Loses this share of all messages, the same ones in every run. */
export function losing(percent: number): () => boolean {
  let state = 1
  return () => {
    state = (state * 48271) % 0x7fffffff
    return state % 100 < percent
  }
}
