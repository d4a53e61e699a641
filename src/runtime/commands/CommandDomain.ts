// The commands that screens call by name. How they are sent and proved stands in CommandSender.

import { errorText } from "../../basics/errorText"
import type { ParameterWriteResult } from "../../contracts/parameters"
import type { CommandParams, MessageLink } from "../../contracts/services"
import { MAV_CMD, MAV_RESULT } from "../../protocol/enumerations"
import type { ExpectedStatusText } from "../telemetry/StatusTexts"
import { CommandRefusal, CommandUnanswered, withReason } from "./CommandRefusal"
import { CommandSender, type CommandSenderHost } from "./CommandSender"
import { commandResultName } from "./commandNames"
import {
  CAN_FORWARD_RESULTS,
  FIXED_YAW_RESULTS,
  FORMAT_STORAGE_RESULTS,
  judgeResult,
  MASS_STORAGE_RESULTS,
} from "./judgeResult"
import type { CommandAck } from "./SentCommands"

const FIXED_MAG_CAL_YAW = 42006
const STORAGE_FORMAT = 526
const REBOOT: CommandParams = [1, 0, 0, 0, 0, 0, 0]
const REBOOT_TO_MASS_STORAGE: CommandParams = [5, 0, 0, 0, 0, 0, 0]

export type CommandDomainHost = CommandSenderHost & {
  readonly protocol: MessageLink
  /** The next heartbeat asks for the telemetry streams again. */
  readonly restartTelemetry: () => void
  readonly setParameter: (paramId: string, value: number) => Promise<ParameterWriteResult>
  readonly expectStatusText: (text: string) => ExpectedStatusText
  readonly emit: () => void
}

export type MessageRequestResult = {
  readonly ok: boolean
  /** MAV_RESULT, -1 when no answer came. */
  readonly result: number
  readonly resultLabel: string
  /** What the vehicle was asked for: a page may need the message, or the link may carry less. */
  readonly askedUs?: number
}

export type SerialPassthroughOptions = {
  readonly timeoutSeconds?: number
  readonly sourcePort?: number
  readonly statusTextTimeoutMs?: number
}

/** A vehicle that has restarted sends this stream only once it is asked again. */
const SPEAKS_WITHIN_MS = 1500
const NOT_RESTARTED = "飞控仍在运行，没有重启。请重试。"
const RESET_UNANSWERED = "未收到飞控应答，参数可能已清除，下次启动后恢复默认。请重启飞控，再核对参数。"

export class CommandDomain extends CommandSender {
  readonly #host: CommandDomainHost

  constructor(host: CommandDomainHost) {
    super(host)
    this.#host = host
  }

  /** Completes without an answer, too, once the vehicle has fallen silent: it is starting, or about to. */
  async reboot(): Promise<void> {
    const { restartTelemetry, protocol, scheduler } = this.#host
    restartTelemetry()
    let spokeAtMs = 0
    const stopListening = protocol.onMessage(({ header, message }) => {
      if (message.type === "ATTITUDE" && header.systemId === this.#host.vehicle()?.systemId)
        spokeAtMs = scheduler.nowMs()
    })
    try {
      const lost = await this.#sendUnlessRefused(MAV_CMD.PREFLIGHT_REBOOT_SHUTDOWN, REBOOT)
      const stillSpeaks = scheduler.nowMs() - spokeAtMs < SPEAKS_WITHIN_MS
      if (lost instanceof CommandUnanswered && stillSpeaks) throw new Error(NOT_RESTARTED, { cause: lost })
    } finally {
      stopListening()
    }
  }

  async rebootToMassStorage(): Promise<void> {
    this.#requireDisarmedVehicle()
    const ack = await this.sendCommand(MAV_CMD.PREFLIGHT_REBOOT_SHUTDOWN, REBOOT_TO_MASS_STORAGE, {
      waitForAck: true,
      rejectAckOnFailure: false,
    }).catch((cause: unknown) => {
      const advice = "未确认飞控进入大容量存储模式。请检查 USB 存储设备与飞控状态，不要重复点击。"
      throw new Error(`${advice}${errorText(cause, "")}`, { cause })
    })
    judgeResult(ack, MASS_STORAGE_RESULTS)
  }

  async startReceiverBind(): Promise<void> {
    await this.sendCommand(MAV_CMD.START_RX_PAIR, [1, 0, 0, 0, 0, 0, 0])
    this.#tell(
      "Receiver bind requested (MAV_CMD_START_RX_PAIR) — put the receiver/transmitter into bind mode.",
    )
  }

  /** Sets the pass-through up by parameters; the vehicle confirms it in a status line. */
  async enableSerialPassthrough(port: number, options: SerialPassthroughOptions = {}): Promise<void> {
    const { timeoutSeconds = 15, sourcePort = 0, statusTextTimeoutMs = 5000 } = options
    // Only a line that comes from now on counts: an older one tells of an older pass-through.
    const enabled = this.#host.expectStatusText("Passthru enabled")
    try {
      await this.#host.setParameter("SERIAL_PASS1", sourcePort)
      await this.#host.setParameter("SERIAL_PASSTIMO", timeoutSeconds)
      await this.#host.setParameter("SERIAL_PASS2", port)
      await enabled.within(statusTextTimeoutMs)
    } finally {
      enabled.stop()
    }
    this.#tell(
      `Serial pass-through enabled (Serial${sourcePort} ↔ Serial${port}, ${timeoutSeconds}s timeout).`,
    )
  }

  async startCompassMotCalibration(): Promise<void> {
    await this.sendCommand(MAV_CMD.PREFLIGHT_CALIBRATION, [0, 0, 0, 0, 0, 1, 0], { waitForAck: true })
  }

  /** The settings stay in use until the next start. So a lost answer would hide that they are gone. */
  async resetParametersToDefaults(): Promise<void> {
    this.assertNotArmed("Disarm the vehicle before resetting parameters to defaults.")
    const lost = await this.#sendUnlessRefused(MAV_CMD.PREFLIGHT_STORAGE, [2, 0, 0, 0, 0, 0, 0])
    if (lost) throw new Error(RESET_UNANSWERED, { cause: lost })
  }

  requestMessageInterval(messageId: number, intervalUs: number): Promise<MessageRequestResult> {
    return this.#requestMessage(MAV_CMD.SET_MESSAGE_INTERVAL, [messageId, intervalUs, 0, 0, 0, 0, 0])
  }

  requestMessageOnce(messageId: number): Promise<MessageRequestResult> {
    return this.#requestMessage(MAV_CMD.REQUEST_MESSAGE, [messageId, 0, 0, 0, 0, 0, 0])
  }

  async calibrateCompassFixedYaw(yawDeg: number): Promise<void> {
    this.#requireDisarmedVehicle()
    if (!(yawDeg >= 0 && yawDeg < 360)) throw new Error("请输入 0（含）至 360（不含）度的真北航向。")
    judgeResult(await this.#sendForResult(FIXED_MAG_CAL_YAW, yawDeg, 0, 10_000), FIXED_YAW_RESULTS)
  }

  async formatStorage(): Promise<void> {
    this.#requireDisarmedVehicle()
    judgeResult(await this.#sendForResult(STORAGE_FORMAT, 1, 1, 30_000), FORMAT_STORAGE_RESULTS)
  }

  /** Bus 1 or 2. */
  async confirmCanForward(bus: number): Promise<void> {
    const ack = await this.#sendForResult(MAV_CMD.CAN_FORWARD, bus, 0, 3000).catch((cause: unknown) => {
      throw new Error(`${CAN_FORWARD_RESULTS.unanswered}${errorText(cause, "")}`, { cause })
    })
    judgeResult(ack, CAN_FORWARD_RESULTS)
  }

  async #requestMessage(command: number, params: CommandParams): Promise<MessageRequestResult> {
    const ack = await this.sendCommand(command, params, { waitForAck: true, rejectAckOnFailure: false })
    if (!ack) return { ok: false, result: -1, resultLabel: "no acknowledgment" }
    const { result } = ack
    return {
      ok: result === MAV_RESULT.ACCEPTED || result === MAV_RESULT.IN_PROGRESS,
      result,
      resultLabel: commandResultName(result),
    }
  }

  /** Fails when the command wasn't sent, or was refused. Otherwise tells why no answer came, if none did. */
  async #sendUnlessRefused(command: number, params: CommandParams): Promise<unknown> {
    const wait = this.waitForCommandAck(command, { requireFinalAck: true })
    await this.send(this.toVehicle(command, params), wait)
    return wait.result.then(
      () => undefined,
      async (failure: unknown) => {
        if (failure instanceof CommandRefusal) throw await withReason(failure)
        return failure
      },
    )
  }

  #sendForResult(
    command: number,
    first: number,
    second: number,
    ackTimeoutMs: number,
  ): Promise<CommandAck | undefined> {
    return this.sendCommand(command, [first, second, 0, 0, 0, 0, 0], {
      waitForAck: true,
      rejectAckOnFailure: false,
      ackTimeoutMs,
    })
  }

  #requireDisarmedVehicle(): void {
    if (this.#host.vehicle()?.armed !== false) throw new Error("请确认飞控已连接并处于未解锁状态。")
  }

  #tell(text: string): void {
    this.#host.appendStatusEntry("info", text)
    this.#host.emit()
  }
}
