// Signs the link. The key that the user entered lives only here and in the session, only for this connection, and
// is wiped when it ends. The vehicle never confirms that it took a key: the user sees it in the counters, when
// the vehicle's messages arrive verified.

import { errorText } from "../../basics/errorText"
import { ListenerSet } from "../../basics/ListenerSet"
import type { MavlinkEnvelope } from "../../contracts/messages"
import type { PageController } from "../../contracts/pages"
import type { TableReference } from "../../contracts/reference"
import type { RuntimeSnapshot, VehicleIdentity } from "../../contracts/vehicle"
import { nearestWorkbookContext, validateWorkbookValue } from "../../metadata/workbook"
import { signingKeyFromPassphrase } from "../../protocol/signing"
import type { ArduPilotRuntime } from "../../runtime/ArduPilotRuntime"
import { listMavlinkPorts, listSecurityFields, type MavlinkPort, type SecurityField } from "./securityFields"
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
  readonly fields: readonly SecurityField[]
  readonly protocols: readonly MavlinkPort[]
  readonly context?: TableReference
  readonly rebootRequired: boolean
  readonly armed: boolean
  readonly stale: boolean
}

type KeyMode = "hex" | "passphrase"

type Signing = Pick<LinkSecuritySnapshot, "enabled" | "linkId" | "strict">
type Progress = Pick<LinkSecuritySnapshot, "busy" | "notice" | "error" | "lastRejection" | "rebootRequired">
type Counters = Pick<LinkSecuritySnapshot, "verified" | "unsigned" | "unverified">

const KEY_BYTES = 32
const QUIET: Progress = { busy: false, notice: "", error: "", lastRejection: "", rebootRequired: false }
const NOTHING_COUNTED: Counters = { verified: 0, unsigned: 0, unverified: 0 }
const WAIT = "请等待当前操作完成。"

export class LinkSecurityController implements PageController<LinkSecuritySnapshot, SecurityRuntime> {
  readonly #listeners = new ListenerSet<void>()
  #runtime: SecurityRuntime | undefined
  #stopFollowing: readonly (() => void)[] = []
  #key: Uint8Array | undefined
  #epoch = 0
  /** The vehicle whose messages are counted, as "<system>/<component>". */
  #target = ""
  #connection = ""
  #signing: Signing = { enabled: false, linkId: 0, strict: false }
  #progress = QUIET
  #counters = NOTHING_COUNTED
  #shown: LinkSecuritySnapshot | undefined

  subscribe(listener: () => void): () => void {
    return this.#listeners.add(listener)
  }

  attach(runtime: SecurityRuntime): void {
    this.detach()
    this.#runtime = runtime
    const { connection, vehicle } = runtime.getSnapshot()
    this.#connection = connection.kind
    this.#target = nameOf(vehicle)
    this.#stopFollowing = [
      // Every message also brings a snapshot, so the counters need no notification of their own.
      runtime.subscribe(snapshot => this.#follow(snapshot)),
      runtime.onSignatureRejection(({ reason, systemId, componentId }) => {
        this.#show({ lastRejection: `${REJECTION_LABELS[reason]} · ${systemId}/${componentId}` })
      }),
      runtime.onMessage(envelope => this.#count(envelope)),
    ]
    this.#emit()
  }

  detach(): void {
    this.#epoch++
    for (const stop of this.#stopFollowing) stop()
    this.#stopFollowing = []
    // The link goes on signing until its runtime ends: the vehicle must still take the stop of a turning motor.
    this.#runtime = undefined
    this.clear()
    this.#target = ""
    this.#connection = ""
    this.#emit()
  }

  /** Switches signing off on our side and forgets the key. */
  clear(): void {
    this.#forgetKey()
    this.#progress = QUIET
    this.#counters = NOTHING_COUNTED
  }

  /** Which documentation applies to this vehicle. */
  context(): TableReference | undefined {
    const snapshot = this.#runtime?.getSnapshot()
    return nearestWorkbookContext(snapshot?.vehicle?.vehicle, snapshot?.hardware.board?.firmwareVersion)
  }

  getSnapshot(): LinkSecuritySnapshot {
    this.#shown ??= this.#buildSnapshot()
    return this.#shown
  }

  configure(mode: KeyMode, value: string, linkId: number, requireSigned: boolean): void {
    if (this.#progress.busy) throw new Error(WAIT)
    if (!this.#runtime?.supportsSigning()) throw new Error("当前协议不支持 MAVLink 2 签名。")
    if (!Number.isInteger(linkId) || linkId < 0 || linkId > 255)
      throw new Error("链路 ID 必须为 0–255 的整数。")
    const key = mode === "hex" ? readHexKey(value) : readPassphrase(value)
    this.#runtime.configureSigningFromKey(key, { linkId, requireSigned })
    this.#key?.fill(0)
    this.#key = key
    this.#signing = { enabled: true, linkId, strict: requireSigned }
    this.#counters = NOTHING_COUNTED
    this.#show({ error: "", notice: "本地签名已启用；尚未向飞控发送密钥。密钥仅在本次连接内存中保留。" })
  }

  disable(): void {
    if (this.#progress.busy) throw new Error(WAIT)
    this.clear()
    this.#show({ notice: "本地签名已关闭并清除密钥；飞控签名设置未改变。" })
  }

  /** Throws unless the vehicle may be changed now. */
  guard(): SecurityRuntime {
    const snapshot = this.#runtime?.getSnapshot()
    if (
      !this.#runtime ||
      snapshot?.connection.kind !== "connected" ||
      snapshot.staleLink ||
      !snapshot.vehicle
    )
      throw new Error("请等待飞控连接及链路恢复。")
    if (snapshot.vehicle.armed) throw new Error("飞控已解锁，请先上锁。")
    if (this.#progress.busy) throw new Error("已有操作正在进行。")
    return this.#runtime
  }

  /** Sends the key to the vehicle, or erases it there. The key travels in the clear, hence the trusted link. */
  async provision(clear: boolean, isTrustedLink: boolean): Promise<void> {
    const runtime = this.guard()
    if (!isTrustedLink) throw new Error("请确认当前为直连 USB 或可信有线连接。")
    if (!clear && !this.#key) throw new Error("请先启用本地签名。")
    const key = clear ? new Uint8Array(KEY_BYTES) : Uint8Array.from(this.#key ?? [])
    const epoch = this.#epoch
    this.#show({ busy: true, error: "", notice: "正在发送签名配置…" })
    try {
      await runtime.sendSigningSetup(key, clear)
      if (epoch !== this.#epoch) throw new Error("连接已改变，配置结果未确认。")
      if (clear) this.#forgetKey()
      this.#show({
        notice: clear
          ? "已发送清除飞控签名请求（全零密钥及时间戳），本地签名已关闭。协议没有 ACK，需重新连接核实。"
          : "已发送密钥配置。SETUP_SIGNING 没有 ACK；收到通过验证的飞控报文才能确认此链路使用相同密钥。USB 可能仍发送未签名遥测。",
      })
    } catch (failure) {
      if (epoch === this.#epoch) this.#show({ notice: "", error: "配置未确认，请检查连接及飞控提示后重试。" })
      throw failure
    } finally {
      key.fill(0)
      if (epoch === this.#epoch) this.#show({ busy: false })
    }
  }

  async setParameter(id: string, value: number, isConfirmed: boolean): Promise<void> {
    const runtime = this.guard()
    if (!isConfirmed) throw new Error("请先确认通信配置修改。")
    const { parameterReady, fields, context } = this.getSnapshot()
    const meta = fields.find(field => field.id === id)?.meta
    if (!parameterReady || !context || !meta?.available || meta.readOnly)
      throw new Error("请等待参数读取完成和精确参数定义。")
    const fault = validateWorkbookValue(id, value, context, runtime.parameterRangeConfirmationAvailable)
    if (fault !== undefined) throw new Error(fault)
    const epoch = this.#epoch
    this.#show({ busy: true, notice: "", error: "" })
    try {
      const { confirmedValue } = await runtime.setParameter(id, value, { tableReference: context })
      if (epoch !== this.#epoch) throw new Error("连接已改变，写入结果未确认。")
      if (confirmedValue !== value) throw new Error("回读值不一致。")
      this.#show({
        notice: `${id} 已写入并回读确认。`,
        rebootRequired: this.#progress.rebootRequired || meta.rebootRequired,
      })
    } catch (failure) {
      if (epoch === this.#epoch) this.#show({ error: errorText(failure, "写入失败。") })
      throw failure
    } finally {
      if (epoch === this.#epoch) this.#show({ busy: false })
    }
  }

  #follow({ connection, vehicle }: RuntimeSnapshot): void {
    const target = nameOf(vehicle)
    const isLost = this.#connection === "connected" && connection.kind !== "connected"
    const isOther = target !== "" && this.#target !== "" && target !== this.#target
    this.#connection = connection.kind
    if (target !== "") this.#target = target
    if (isLost || isOther) {
      this.#epoch++
      this.clear()
    }
    this.#emit()
  }

  #count({ header, authentication }: MavlinkEnvelope): void {
    if (!authentication || nameOf(header) !== this.#target) return
    this.#counters = { ...this.#counters, [authentication]: this.#counters[authentication] + 1 }
  }

  #forgetKey(): void {
    this.#runtime?.disableSigning()
    this.#key?.fill(0)
    this.#key = undefined
    this.#signing = { ...this.#signing, enabled: false }
  }

  #buildSnapshot(): LinkSecuritySnapshot {
    const runtime = this.#runtime
    const snapshot = runtime?.getSnapshot()
    const parameters = snapshot?.parameters ?? []
    const context = this.context()
    return {
      parameterReady: snapshot?.parameterStats.status === "complete",
      identity: this.#epoch,
      connected: snapshot?.connection.kind === "connected",
      supported: runtime?.supportsSigning() ?? false,
      ...this.#signing,
      ...this.#progress,
      ...this.#counters,
      rejections: runtime?.getSignatureRejectionCount() ?? 0,
      fields: listSecurityFields(parameters, context),
      protocols: listMavlinkPorts(parameters),
      ...(context && { context }),
      armed: snapshot?.vehicle?.armed ?? false,
      stale: snapshot?.staleLink !== undefined,
    }
  }

  #show(changes: Partial<Progress>): void {
    this.#progress = { ...this.#progress, ...changes }
    this.#emit()
  }

  #emit(): void {
    this.#shown = undefined
    this.#listeners.tell()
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
