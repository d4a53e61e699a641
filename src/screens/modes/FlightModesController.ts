// A copter's mode switch, its arming switch and the functions of its other channels. Every change is written at once.
import { withoutUndefined } from "../../basics/records"
import type { Scheduler } from "../../contracts/Scheduler"
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import { AT_REST, EditingController, type EditingState } from "../../editing/EditingController"
import {
  type Guard,
  guardText,
  hasReferenceRelease,
  isCopter,
  isCopterOrPlane,
  isDisarmed,
  isIdle,
  isLinkUp,
  isTableComplete,
} from "../../editing/guards"
import { isInputFresh, isReceiverLost, validPwm, watchFreshness } from "../../editing/receiverInput"
import type { TurnEnd } from "../../editing/VehicleController"
import { nearestContext, oncePerTable, parameterValue } from "../../editing/vehicleFacts"
import {
  channelsToCheck,
  isSwitchHigh,
  isSwitchReversed,
  liveChannels,
  requireArmLow,
} from "./armSwitchCheck"
import { FUNCTION_CHANNELS, functionId } from "./flightModeReference"
import {
  armChannels,
  axisOf,
  type ChannelSettings,
  type FlightModeSettings,
  field,
  isChannelTaken,
  listSettings,
} from "./flightModeSettings"
import { armSwitchTools, FLIGHT_MODE_SLOTS, flightModeSlotForPwm } from "./library"

export type FlightModeChannelRow = ChannelSettings & { readonly pwm: number | undefined }

export type FlightModesSnapshot = Omit<FlightModeSettings, "rows"> &
  EditingState & {
    readonly blocked: string
    readonly expert: boolean
    readonly fresh: boolean
    readonly armed: boolean | undefined
    readonly actualMode: string | undefined
    readonly channelPwm: number | undefined
    /** Of the mode switch, from 1 to 6. */
    readonly position: number | undefined
    readonly armPwm: number | undefined
    /** Nothing while it is not known how the vehicle reads the arming switch. */
    readonly armReversed: boolean | undefined
    readonly armHigh: boolean
    readonly rows: readonly FlightModeChannelRow[]
  }

const { ARM_SWITCH_OPTION_VALUE, ARM_SWITCH_AIRMODE_OPTION_VALUE } = armSwitchTools

const READY: Guard = [
  [isLinkUp, "请先连接飞控。"],
  [
    vehicle => isCopter(vehicle) || !isCopterOrPlane(vehicle),
    "本页参数依据适用于 ArduCopter，当前机型暂不支持配置。请在专家模式的“参数表”中修改 FLTMODE1 至 FLTMODE6。",
  ],
  [isCopter, "本页参数依据适用于 ArduCopter，当前机型暂不支持配置。"],
  [hasReferenceRelease, "等待飞控报告固件版本。"],
  [isDisarmed, "飞控已解锁，请先锁定后修改配置。"],
  [isTableComplete, "等待参数同步完成。"],
  [isIdle, "请先结束其他校准或电机任务。"],
]

/** What a change is decided by: none of them may change while it is written. */
const RELATED = /^(?:RC\d+_OPTION|RCMAP_(?:ROLL|PITCH|THROTTLE|YAW)|FLTMODE(?:[1-6]|_CH)|ARMING_RUDDER)$/

const INTERRUPTED: EditingState = { ...AT_REST, error: "连接中断，后续写入已停止。请重新读取参数。" }

export class FlightModesController extends EditingController<EditingState, FlightModesSnapshot> {
  readonly #scheduler: Scheduler
  readonly #settings = oncePerTable(listSettings)
  #heard: RuntimeSnapshot | undefined

  constructor(scheduler: Scheduler) {
    super(AT_REST)
    this.#scheduler = scheduler
  }

  /** 0 disables the mode switch. The new channel loses its function. */
  async setModeChannel(channel: number): Promise<void> {
    const { vehicle } = this.pass(READY)
    validate(vehicle, "FLTMODE_CH", channel)
    if (channel !== 0 && axisOf(vehicle, channel)) throw new Error("主摇杆通道不可用作飞行模式通道。")
    const cleared = channel === 0 ? [] : [[functionId(channel), 0] as const]
    await this.#write([...cleared, ["FLTMODE_CH", channel]])
  }

  async setSlot(position: number, mode: number): Promise<void> {
    const slot = FLIGHT_MODE_SLOTS.find(each => each.position === position)
    if (!slot) throw new Error("飞行模式档位须为 1–6。")
    await this.#write([[slot.paramId, mode]])
  }

  setRudder(value: number): Promise<void> {
    return this.#write([["ARMING_RUDDER", value]])
  }

  async setFunction(channel: number, value: number): Promise<void> {
    if (!FUNCTION_CHANNELS.includes(channel)) throw new Error("无效通道。")
    if (value !== 0 && isChannelTaken(this.vehicle, channel))
      throw new Error("主摇杆或飞行模式通道仅允许“不执行功能”。")
    if (value === ARM_SWITCH_OPTION_VALUE || value === ARM_SWITCH_AIRMODE_OPTION_VALUE)
      await this.setArmChannel(channel, value === ARM_SWITCH_AIRMODE_OPTION_VALUE)
    else await this.#write([[functionId(channel), value]])
  }

  /** All other arming switches are removed first; with 0, all. */
  async setArmChannel(channel: number, airmode: boolean): Promise<void> {
    const { vehicle } = this
    if (channel !== 0 && !FUNCTION_CHANNELS.includes(channel)) throw new Error("无效通道。")
    if (channel !== 0 && isChannelTaken(vehicle, channel))
      throw new Error("解锁通道不可占用主摇杆或飞行模式通道。")
    const others = armChannels(vehicle).filter(other => other !== channel)
    const wanted = new Map(others.map(other => [functionId(other), 0]))
    if (channel !== 0)
      wanted.set(functionId(channel), airmode ? ARM_SWITCH_AIRMODE_OPTION_VALUE : ARM_SWITCH_OPTION_VALUE)
    await this.#write(wanted)
  }

  async setAirMode(enabled: boolean): Promise<void> {
    const [channel, ...others] = armChannels(this.vehicle)
    if (channel === undefined || others.length > 0) throw new Error("请先选择唯一的解锁通道。")
    await this.setArmChannel(channel, enabled)
  }

  protected describe(vehicle: RuntimeSnapshot | undefined): FlightModesSnapshot {
    const settings = this.#settings(vehicle, vehicle?.liveVerification.rcInput.channelCount ?? 0)
    const channels = liveChannels(vehicle, this.#scheduler.nowMs())
    const channelPwm = validPwm(channels, settings.channel.value)
    const armPwm = validPwm(channels, settings.armChannel)
    const armReversed = isSwitchReversed(settings.armChannel, vehicle)
    return {
      ...this.state,
      ...settings,
      blocked: guardText(READY, vehicle),
      expert: this.expert,
      fresh: this.#isFresh(vehicle),
      armed: vehicle?.vehicle?.armed,
      actualMode: isLinkUp(vehicle) ? vehicle.vehicle?.flightMode : undefined,
      channelPwm,
      position: flightModeSlotForPwm(channelPwm),
      armPwm,
      armReversed,
      armHigh: isSwitchHigh(armPwm, armReversed),
      rows: settings.rows.map(row => ({ ...row, pwm: validPwm(channels, row.number) })),
    }
  }

  protected override watched(vehicle: RuntimeSnapshot): readonly unknown[] {
    return [vehicle.liveVerification.rcInput, this.#isFresh(vehicle), vehicle.vehicle?.flightMode]
  }

  protected override whileAttached(): readonly (() => void)[] {
    return [
      watchFreshness(
        this.#scheduler,
        () => this.#isFresh(this.#heard),
        () => this.emit(),
      ),
    ]
  }

  protected override observe(vehicle: RuntimeSnapshot): void {
    this.#heard = vehicle
  }

  protected override onTurnEnded(why: TurnEnd): EditingState {
    this.#heard = undefined
    // A write may have heard of a lost link first.
    const wasWriting = this.state.busy || this.state.error === INTERRUPTED.error
    return wasWriting && why !== "detached" ? INTERRUPTED : AT_REST
  }

  protected override onLinkDown(): void {
    if (!this.state.busy) return
    this.endTurn()
    this.update(INTERRUPTED)
  }

  async #write(values: Iterable<readonly [id: string, value: number]>): Promise<void> {
    if (this.state.busy) throw new Error("正在写入，请等待回读完成。")
    const { vehicle } = this.pass(READY)
    const wanted = new Map(values)
    for (const [id, value] of wanted) validate(vehicle, id, value)
    const switches = channelsToCheck(wanted, vehicle)
    const checkSwitches = (now: RuntimeSnapshot) => requireArmLow(switches, now, this.#scheduler.nowMs())
    checkSwitches(vehicle)

    const items = [...wanted].flatMap(([id, value]) =>
      value === parameterValue(vehicle, id) ? [] : [{ id, value }],
    )
    const outcome = await this.writeRun({
      items,
      guard: READY,
      check: (_item, now) => checkSwitches(now),
      options: (_item, now) => withoutUndefined({ tableReference: nearestContext(now) }),
      related: {
        includes: id => RELATED.test(id),
        changedText: () => "配置已被其他操作修改，后续写入停止。",
      },
      mismatchText: id => `${id} 回读未确认。`,
      onSending: ({ id }) => this.update({ progress: `正在写入并回读 ${id}` }),
    })
    const count = outcome.confirmed.length
    if (outcome.end === "failed")
      this.update(
        isLinkUp(this.vehicle)
          ? { error: `已确认 ${count} / ${items.length} 项；${outcome.reason}` }
          : INTERRUPTED,
      )
    if (outcome.end === "done")
      this.update({ note: count > 0 ? `已写入并回读确认 ${count} 项。` : "配置与飞控当前值一致。" })
  }

  #isFresh(vehicle: RuntimeSnapshot | undefined): boolean {
    return isInputFresh(vehicle, this.#scheduler.nowMs()) && !isReceiverLost(vehicle)
  }
}

function validate(vehicle: RuntimeSnapshot, id: string, value: number): void {
  const { value: live, meta } = field(vehicle, id)
  if (live === undefined || !meta) throw new Error(`${id} 未提供或没有对应版本参数依据。`)
  if (!meta.choices.some(choice => choice.value === value)) throw new Error(`${id} 不支持此选项。`)
}
