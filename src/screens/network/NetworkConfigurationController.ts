// The vehicle's own network: its addresses and four endpoints. What the user has confirmed is written at once, and
// takes effect when the vehicle restarts.
import type { TableReference } from "../../contracts/reference"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import {
  AT_REST,
  EditingController,
  type EditingSnapshot,
  type EditingState,
} from "../../editing/EditingController"
import {
  type Guard,
  isDisarmed,
  isLinkUp,
  isOtherVehicle,
  isTableComplete,
  refuse,
} from "../../editing/guards"
import { awaitsRestart } from "../../editing/sinceStart"
import type { TurnEnd } from "../../editing/VehicleController"
import { nearestContext, oncePerTable, parametersById } from "../../editing/vehicleFacts"
import { validateWorkbookValue } from "../../metadata/workbook"
import { listNetworkFields, type NetworkField } from "./networkParameters"

/** `expected` is the value that the user saw. */
export type NetworkChange = { readonly id: string; readonly value: number; readonly expected: number }

export type NetworkConfigurationSnapshot = Pick<EditingSnapshot, "busy" | "error" | "rebootRequired"> & {
  /** Another number with every link, and after a restart of the vehicle. */
  readonly identity: number
  readonly connected: boolean
  readonly supported: boolean
  readonly ready: boolean
  readonly armed: boolean
  /** Neither copter nor plane: its parameters can only be read. */
  readonly otherVehicle: boolean
  readonly stale: boolean
  readonly notice: string
  readonly context: TableReference | undefined
  readonly fields: readonly NetworkField[]
}

const STILL_THE_SAME: Guard = [[vehicle => isLinkUp(vehicle) && isDisarmed(vehicle), "连接或飞控状态改变。"]]

export class NetworkConfigurationController extends EditingController<
  EditingState,
  NetworkConfigurationSnapshot
> {
  readonly #fields = oncePerTable(vehicle =>
    listNetworkFields(parametersById(vehicle), nearestContext(vehicle)),
  )
  /** As the last complete table had it. */
  #hasNetwork = false

  constructor() {
    super(AT_REST)
  }

  async write(changes: readonly NetworkChange[], isConfirmed: boolean): Promise<void> {
    if (!isConfirmed) throw new Error("请确认网络配置修改。")
    const { supported, ready, stale, armed, busy, context, fields } = this.describe(this.vehicle)
    if (!supported || !ready || stale || armed || busy)
      throw new Error("请等待参数读取完成、链路正常且飞控上锁后操作。")
    if (changes.length === 0 || new Set(changes.map(({ id }) => id)).size < changes.length)
      throw new Error("无有效修改或参数重复。")
    const outcome = await this.writeRun({
      items: changes,
      guard: STILL_THE_SAME,
      check: ({ id, value, expected }, vehicle) => {
        if (!context || !fields.some(field => field.id === id && field.meta.available))
          throw new Error(`${id}：缺少精确参数定义。`)
        if (parametersById(vehicle).get(id)?.value !== expected)
          throw new Error(`${id}：当前值已改变，请重新编辑。`)
        refuse(validateWorkbookValue(id, value, context, this.allowOutOfRange))
        if (!Number.isInteger(value)) throw new Error(`${id}：请输入整数。`)
      },
      options: () => (context ? { tableReference: context } : {}),
      mismatchText: id => `${id}：回读值不一致。`,
    })
    if (outcome.end === "overtaken") throw new Error("连接已改变，写入结果未确认。")
    if (outcome.end === "done") return this.update({ note: "已写入并回读确认；重启飞控后生效。" })
    const ids = outcome.confirmed.map(({ id }) => id).join("、")
    this.update({ error: `${ids ? `已确认 ${ids}；其余写入未完成。` : "写入未确认。"}${outcome.reason}` })
    throw new Error(this.state.error)
  }

  /** While the table is read anew it is empty, and the user would be sent away from the screen that asks for that. */
  protected override observe(vehicle: RuntimeSnapshot): void {
    if (isTableComplete(vehicle)) this.#hasNetwork = parametersById(vehicle).has("NET_ENABLE")
  }

  protected override onTurnEnded(why: TurnEnd): EditingState {
    if (why !== "vehicle-changed") this.#hasNetwork = false
    return AT_REST
  }

  protected describe(vehicle: RuntimeSnapshot | undefined): NetworkConfigurationSnapshot {
    const { busy, error, note: notice } = this.state
    const fields = this.#fields(vehicle)
    const connected = vehicle?.connection.kind === "connected"
    return {
      identity: this.session,
      connected,
      supported: connected && (this.#hasNetwork || parametersById(vehicle).has("NET_ENABLE")),
      ready: vehicle !== undefined && isTableComplete(vehicle),
      armed: vehicle?.vehicle?.armed ?? false,
      otherVehicle: isOtherVehicle(vehicle),
      stale: connected && !isLinkUp(vehicle),
      busy,
      error,
      notice,
      rebootRequired: awaitsRestart(vehicle, ({ id }) => fields.some(field => field.id === id)),
      context: nearestContext(vehicle),
      fields,
    }
  }
}
