// Signs the link. The key that the user entered lives only here and in the session, only for this connection, and
// is wiped when it ends. The vehicle never confirms that it took a key: the user sees it in the counters, when
// the vehicle's messages arrive verified.

import { withDeadline } from "../../basics/deadlines"
import type { MavlinkEnvelope } from "../../contracts/messages"
import type { TableReference } from "../../contracts/reference"
import type { Scheduler } from "../../contracts/Scheduler"
import type { RuntimeSnapshot, VehicleIdentity } from "../../contracts/vehicle"
import { AT_REST, EditingController, type EditingState } from "../../editing/EditingController"
import {
  type Guard,
  isDisarmed,
  isLinkOpen,
  isOtherVehicle,
  isVehicleThere,
  refuse,
} from "../../editing/guards"
import { fieldsAwaitRestart } from "../../editing/sinceStart"
import type { TurnEnd } from "../../editing/VehicleController"
import { nearestContext, oncePerTable } from "../../editing/vehicleFacts"
import { validateWorkbookValue } from "../../metadata/workbook"
import { signingKeyFromPassphrase } from "../../protocol/signing"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import {
  type LinkSecurityField,
  listMavlinkPorts,
  listSecurityFields,
  type MavlinkPort,
} from "./securityFields"
import { REJECTION_LABELS } from "./securityTexts"

export type SecurityRuntime = Pick<
  ArduPilotRuntime,
  | "getSnapshot"
  | "subscribe"
  | "onMessage"
  | "onSignatureRejection"
  | "supportsSigning"
  | "configureSigningFromKey"
  | "disableSigning"
  | "getSignatureRejectionCount"
  | "sendSigningSetup"
  | "setParameter"
  | "parameterRangeConfirmationAvailable"
>

export type LinkSecuritySnapshot = {
  readonly parameterReady: boolean
  /** Changes when the connection or the vehicle has changed. */
  readonly identity: number
  readonly connected: boolean
  readonly supported: boolean
  readonly enabled: boolean
  readonly linkId: number
  /** Unsigned messages are refused. */
  readonly strict: boolean
  readonly busy: boolean
  readonly notice: string
  readonly error: string
  /** How the vehicle's messages arrived since signing was set up. */
  readonly verified: number
  readonly unsigned: number
  readonly unverified: number
  readonly rejections: number
  readonly lastRejection: string
  readonly fields: readonly LinkSecurityField[]
  readonly protocols: readonly MavlinkPort[]
  readonly context?: TableReference
  readonly rebootRequired: boolean
  readonly armed: boolean
  /** Neither copter nor plane: its parameters can only be read. */
  readonly otherVehicle: boolean
  readonly stale: boolean
  /** Nothing has been heard for a while. With a wrong key a vehicle looks like that, so the key can still be sent. */
  readonly silent: boolean
}

type KeyMode = "hex" | "passphrase"

type Signing = Pick<LinkSecuritySnapshot, "enabled" | "linkId" | "strict">
type SecurityState = EditingState & { readonly lastRejection: string }
type Counters = Pick<LinkSecuritySnapshot, "verified" | "unsigned" | "unverified">

const KEY_BYTES = 32
const CLEAR_SHOWS_MS = 3000
const QUIET: SecurityState = { ...AT_REST, lastRejection: "" }
const NOTHING_COUNTED: Counters = { verified: 0, unsigned: 0, unverified: 0 }
const WAIT = "请等待当前操作完成。"
const NO_LINK = "请等待飞控连接及链路恢复。"
const LINK_CHANGED = "连接已改变，配置结果未确认。"

const KEY_GUARD: Guard = [
  [snapshot => isLinkOpen(snapshot) && snapshot.vehicle !== undefined, NO_LINK],
  [isDisarmed, "飞控已解锁，请先上锁。"],
]
const PARAMETER_GUARD: Guard = [[isVehicleThere, NO_LINK], ...KEY_GUARD]

export class LinkSecurityController extends EditingController<
  SecurityState,
  LinkSecuritySnapshot,
  SecurityRuntime
> {
  readonly #settings = oncePerTable(snapshot => ({
    fields: listSecurityFields(snapshot?.parameters ?? [], nearestContext(snapshot)),
    protocols: listMavlinkPorts(snapshot?.parameters ?? []),
  }))
  #key: Uint8Array | undefined
  /** The vehicle whose messages are counted, as "<system>/<component>". */
  #target = ""
  #signing: Signing = { enabled: false, linkId: 0, strict: false }
  #counters = NOTHING_COUNTED
  readonly #clock: Scheduler
  #onUnsigned = () => {}

  constructor(clock: Scheduler) {
    super(QUIET)
    this.#clock = clock
  }

  /** Switches signing off on our side and forgets the key. */
  clear(): void {
    this.#forgetKey()
    this.#counters = NOTHING_COUNTED
    this.update(QUIET)
  }

  /** Which documentation applies to this vehicle. */
  context(): TableReference | undefined {
    return nearestContext(this.vehicle)
  }

  configure(mode: KeyMode, value: string, linkId: number, requireSigned: boolean): void {
    if (this.state.busy) throw new Error(WAIT)
    if (!this.runtime?.supportsSigning()) throw new Error("当前协议不支持 MAVLink 2 签名。")
    if (!Number.isInteger(linkId) || linkId < 0 || linkId > 255)
      throw new Error("链路 ID 必须为 0–255 的整数。")
    const key = mode === "hex" ? readHexKey(value) : readPassphrase(value)
    this.runtime.configureSigningFromKey(key, { linkId, requireSigned })
    this.#key?.fill(0)
    this.#key = key
    this.#signing = { enabled: true, linkId, strict: requireSigned }
    this.#counters = NOTHING_COUNTED
    this.update({ error: "", note: "本地签名已启用；尚未向飞控发送密钥。密钥仅在本次连接内存中保留。" })
  }

  disable(): void {
    if (this.state.busy) throw new Error(WAIT)
    this.clear()
    this.update({ note: "本地签名已关闭并清除密钥；飞控签名设置未改变。" })
  }

  /** Throws unless the vehicle may be changed now. */
  guard(guard = KEY_GUARD): SecurityRuntime {
    const { runtime } = this.pass(guard)
    if (this.state.busy) throw new Error("已有操作正在进行。")
    return runtime
  }

  /** Sends the key to the vehicle, or erases it there. The key travels in the clear, hence the trusted link. */
  async provision(clear: boolean, isTrustedLink: boolean): Promise<void> {
    const runtime = this.guard()
    if (!isTrustedLink) throw new Error("请确认当前为直连 USB 或可信有线连接。")
    if (!clear && !this.#key) throw new Error("请先启用本地签名。")
    const key = clear ? new Uint8Array(KEY_BYTES) : Uint8Array.from(this.#key ?? [])
    const isCurrent = this.joinTurn()
    this.update({ busy: true, error: "", note: "正在发送签名配置…" })
    try {
      await runtime.sendSigningSetup(key, clear)
      if (clear && this.#key) await this.#stopsSigning()
      if (!isCurrent()) throw new Error(LINK_CHANGED)
      if (clear) this.#forgetKey()
      this.update({
        note: clear
          ? "已发送清除飞控签名请求（全零密钥及时间戳），本地签名已关闭。协议没有 ACK，需重新连接核实。"
          : "已发送密钥配置。SETUP_SIGNING 没有 ACK；收到通过验证的飞控报文才能确认此链路使用相同密钥。USB 可能仍发送未签名遥测。",
      })
    } catch (failure) {
      // Whatever failed, it was not the vehicle's fault.
      if (!isCurrent()) throw new Error(LINK_CHANGED, { cause: failure })
      this.update({ note: "", error: "配置未确认，请检查连接及飞控提示后重试。" })
      throw failure
    } finally {
      key.fill(0)
      if (isCurrent()) this.update({ busy: false })
    }
  }

  /**
   * A vehicle that has missed the message still wants its key, and hears nobody without it. So ours is kept until
   * something comes in unsigned.
   */
  #stopsSigning(): Promise<void> {
    const unsigned = new Promise<void>(resolve => {
      this.#onUnsigned = resolve
    })
    return withDeadline(unsigned, this.#clock, CLEAR_SHOWS_MS, "飞控仍在使用密钥，清除未确认。请重试。")
  }

  async setParameter(id: string, value: number, isConfirmed: boolean): Promise<void> {
    this.guard(PARAMETER_GUARD)
    if (!isConfirmed) throw new Error("请先确认通信配置修改。")
    const { parameterReady, fields, context } = this.getSnapshot()
    const meta = fields.find(field => field.id === id)?.meta
    if (!parameterReady || !context || !meta?.available || meta.readOnly)
      throw new Error("请等待参数读取完成和精确参数定义。")
    const outcome = await this.writeRun({
      items: [{ id, value }],
      guard: PARAMETER_GUARD,
      check: () => refuse(validateWorkbookValue(id, value, context, this.allowOutOfRange)),
      options: () => ({ tableReference: context }),
      mismatchText: () => "回读值不一致。",
    })
    if (outcome.end === "overtaken") throw new Error("连接已改变，写入结果未确认。")
    if (outcome.end === "failed") {
      this.update({ error: outcome.reason })
      throw new Error(outcome.reason)
    }
    this.update({ note: `${id} 已写入并回读确认。` })
  }

  protected override whileAttached(runtime: SecurityRuntime): readonly (() => void)[] {
    return [
      runtime.onSignatureRejection(({ reason, systemId, componentId }) => {
        if (reason === "unsigned" && nameOf({ systemId, componentId }) === this.#target) this.#onUnsigned()
        this.update({ lastRejection: `${REJECTION_LABELS[reason]} · ${systemId}/${componentId}` })
      }),
      runtime.onMessage(envelope => this.#count(envelope)),
    ]
  }

  protected override observe({ vehicle }: RuntimeSnapshot): void {
    if (vehicle) this.#target = nameOf(vehicle)
  }

  /** Every message also brings a snapshot, so the counters need no notification of their own. */
  protected override watched(): readonly unknown[] {
    return [this.#counters]
  }

  protected override onTurnEnded(why: TurnEnd): SecurityState {
    // A vehicle that has restarted still wants its key. After a detach the link goes on signing until its runtime
    // ends: the vehicle must still take the stop of a turning motor.
    const hasRestarted = why === "vehicle-changed" && nameOf(this.vehicle?.vehicle) === this.#target
    if (!hasRestarted) this.#forgetKey()
    this.#target = ""
    this.#counters = NOTHING_COUNTED
    return QUIET
  }

  #count({ header, authentication }: MavlinkEnvelope): void {
    if (!authentication || nameOf(header) !== this.#target) return
    if (authentication === "unsigned") this.#onUnsigned()
    this.#counters = { ...this.#counters, [authentication]: this.#counters[authentication] + 1 }
  }

  #forgetKey(): void {
    this.runtime?.disableSigning()
    this.#key?.fill(0)
    this.#key = undefined
    this.#signing = { ...this.#signing, enabled: false }
  }

  protected describe(snapshot: RuntimeSnapshot | undefined): LinkSecuritySnapshot {
    const { note: notice, progress: _, ...state } = this.state
    const context = nearestContext(snapshot)
    const settings = this.#settings(snapshot)
    return {
      parameterReady: snapshot?.parameterStats.status === "complete",
      identity: this.session,
      connected: snapshot?.connection.kind === "connected",
      supported: this.runtime?.supportsSigning() ?? false,
      ...this.#signing,
      ...state,
      notice,
      ...this.#counters,
      rejections: this.runtime?.getSignatureRejectionCount() ?? 0,
      ...settings,
      rebootRequired: fieldsAwaitRestart(snapshot, settings.fields),
      ...(context && { context }),
      armed: snapshot?.vehicle?.armed ?? false,
      otherVehicle: isOtherVehicle(snapshot),
      stale: snapshot?.staleLink !== undefined,
      silent: snapshot?.vehicleSilent ?? false,
    }
  }
}

function nameOf(sender: Pick<VehicleIdentity, "systemId" | "componentId"> | undefined): string {
  return sender ? `${sender.systemId}/${sender.componentId}` : ""
}

function readHexKey(text: string): Uint8Array {
  if (!/^[0-9a-f]{64}$/i.test(text)) throw new Error("请输入恰好 64 个十六进制字符（32 字节）。")
  return Uint8Array.from({ length: KEY_BYTES }, (_, index) =>
    Number.parseInt(text.slice(index * 2, index * 2 + 2), 16),
  )
}

function readPassphrase(text: string): Uint8Array {
  if (text.trim() === "") throw new Error("口令不能为空。")
  return signingKeyFromPassphrase(text)
}
