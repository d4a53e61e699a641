// A vehicle that isn't there. It lives behind an in-memory link and speaks MAVLink like a real one, so that
// the whole program above the link runs as with hardware: it identifies itself, keeps parameters, files and
// missions, takes commands, and reports what happens to it. One vehicle serves one connection.
import type { MavlinkEnvelope, MavlinkMessage, MessageOf } from "../contracts/messages"
import type { Scheduler } from "../contracts/Scheduler"
import {
  MAV_AUTOPILOT,
  MAV_CMD,
  MAV_MODE_FLAG,
  MAV_PARAM_TYPE,
  MAV_RESULT,
  MAV_STATE,
} from "../protocol/enumerations"
import { decodeSingleEnvelope, TruncatingMavlinkCodec } from "../protocol/MavlinkCodec"
import { MAVLINK_MESSAGE_IDS as IDS } from "../protocol/messageCatalogue"
import { browserScheduler } from "../runtime/browserScheduler"
import { AccelerometerPostures } from "./calibration"
import { SimulatedCanBus } from "./can/SimulatedCanBus"
import { COMMANDS } from "./commands"
import { createDemoFtpFiles } from "./files/demoFiles"
import { FtpServer } from "./files/FtpServer"
import { logData, logList } from "./files/onboardLogs"
import { MissionStore } from "./missions"
import type { ParameterSet } from "./parameters/parameterSets"
import { inPieces, notice, type Reply } from "./Reply"
import { Telemetry } from "./telemetry/Telemetry"

export type DemoVehicleConfig = {
  /** MAV_TYPE. */
  readonly vehicleType: number
  /**
   * Goes out as a single status text without being cut into pieces, so it must fit into one.
   */
  readonly connectText: string
  /**
   * Copied by each vehicle, so a set may serve several of them.
   */
  readonly parameters: ParameterSet
}

export type DemoVehicleOptions = {
  /** A number sets a parameter, null takes it away. */
  readonly parameterOverrides?: ReadonlyMap<string, number | null>
  /** How often something befalls the vehicle: a low battery, a lost radio. Never when missing or 0. */
  readonly dynamicCadenceMs?: number
  /** How often sticks and outputs are reported while the vehicle is moved. It lies still when missing or 0. */
  readonly guidedMotionCadenceMs?: number
  readonly scheduler?: Scheduler
}

const HEARTBEAT_PERIOD_MS = 1000
const MOTION_SENSOR_PERIOD_MS = 100
/**
 * The three lists go with the three timers of attachDynamicEmitter. A list says only when a
 * message may be sent; it is left out of the report until the other side has asked for it.
 */
const MOTION_SENSORS = [IDS.ATTITUDE, IDS.SCALED_IMU]
const MOVED_WITH_THE_VEHICLE = [IDS.SERVO_OUTPUT_RAW, IDS.RC_CHANNELS, IDS.GLOBAL_POSITION_INT]
const EVERYTHING_ELSE = [
  IDS.SYS_STATUS,
  IDS.BATTERY_STATUS,
  IDS.MCU_STATUS,
  IDS.GPS_RAW_INT,
  IDS.DISTANCE_SENSOR,
  IDS.ESC_TELEMETRY_1_TO_4,
]

/**
 * Holds everything that one connection can change. Answers mostly carry fixed sequence numbers, so
 * the same request gives the same frames; the rest, and all that is sent unasked, take theirs from
 * a running counter.
 */
export class DemoVehicle {
  /** Sent once, as soon as the link is open. */
  readonly initialFrames: readonly Uint8Array[]
  readonly #options: DemoVehicleOptions
  readonly #scheduler: Scheduler
  readonly #heartbeat: MavlinkMessage
  readonly #parameters: Map<string, number>
  readonly #telemetry: Telemetry
  readonly #codec = new TruncatingMavlinkCodec()
  readonly #files = new FtpServer(createDemoFtpFiles())
  readonly #missions = new MissionStore()
  readonly #postures = new AccelerometerPostures()
  readonly #canBus: SimulatedCanBus
  #nextSequence = 200

  constructor(config: DemoVehicleConfig, options: DemoVehicleOptions = {}) {
    this.#options = options
    this.#scheduler = options.scheduler ?? browserScheduler
    this.#canBus = new SimulatedCanBus(this.#scheduler)
    this.#parameters = new Map(config.parameters)
    // Applied to the copy, in the order of the map. An index is a position in this map, so taking
    // a name away moves all later ones up by one, a known name keeps its place, and a new one goes
    // to the end.
    for (const [id, value] of options.parameterOverrides ?? []) {
      if (value === null) this.#parameters.delete(id)
      else this.#parameters.set(id, value)
    }
    // Created after the overrides, so that it starts from the final values. It is handed this same
    // map, not a copy made here.
    this.#telemetry = new Telemetry(this.#scheduler, this.#parameters)
    this.#heartbeat = {
      type: "HEARTBEAT",
      vehicleType: config.vehicleType,
      autopilot: MAV_AUTOPILOT.ARDUPILOTMEGA,
      baseMode: MAV_MODE_FLAG.CUSTOM_MODE_ENABLED,
      customMode: 0,
      systemStatus: MAV_STATE.STANDBY,
      mavlinkVersion: 3,
    }
    this.initialFrames = [this.#encode(1, this.#heartbeat), this.#encode(2, notice(config.connectText))]
  }

  /** Takes the bytes of one sent frame, and gives those of the answers. Anything else is passed over. */
  readonly respondToOutbound = (bytes: Uint8Array): Uint8Array[] => {
    const request = readRequest(bytes)
    if (!request) return []
    // Both sides see every request, and the answers of the CAN bus come last. The pieces of one
    // long text share the sequence number of their reply, whereas the emitter below counts each
    // piece.
    const replies = [...this.#answer(request), ...this.#answerOverCan(request)]
    return replies.flatMap(([sequence, message]) =>
      inPieces(message).map(piece => this.#encode(sequence, piece)),
    )
  }

  /** What the vehicle sends by itself, from now until the returned function is called. */
  readonly attachDynamicEmitter = (emit: (frame: Uint8Array) => void): (() => void) => {
    const { dynamicCadenceMs = 0, guidedMotionCadenceMs = 0 } = this.#options
    const moves = guidedMotionCadenceMs > 0
    this.#telemetry.start(moves)
    // The messages are made anew at each tick, so they tell of the vehicle as it is then, not as
    // it was when the timer was set up.
    const repeat = (periodMs: number, messages: () => readonly MavlinkMessage[]) =>
      this.#scheduler.repeat(() => {
        for (const message of messages().flatMap(inPieces)) emit(this.#encode(this.#countSequence(), message))
      }, periodMs)
    // A posture request travels with the heartbeat and so is repeated each second until it is
    // confirmed. The last timer falls back to one second when the vehicle lies still.
    const timers = [
      repeat(HEARTBEAT_PERIOD_MS, () => [
        this.#heartbeat,
        ...this.#postures.pendingRequest(),
        ...this.#telemetry.report(EVERYTHING_ELSE),
        ...this.#canBus.broadcasts(),
      ]),
      repeat(MOTION_SENSOR_PERIOD_MS, () => this.#telemetry.report(MOTION_SENSORS)),
      repeat(moves ? guidedMotionCadenceMs : 1000, () => this.#telemetry.report(MOVED_WITH_THE_VEHICLE)),
    ]
    // Each tick takes the story one step further. With 7000 the third step comes after 21 s; with
    // 0 there is no such timer.
    if (dynamicCadenceMs > 0) timers.push(repeat(dynamicCadenceMs, () => this.#telemetry.goOn()))
    // Ends the sending only: parameters, missions and an open calibration stay as they are.
    return () => {
      for (const timer of timers) timer.cancel()
    }
  }

  /**
   * Gives pairs of sequence number and message. The answers that name a target go back to the
   * sender of the request.
   */
  #answer({ header, message }: MavlinkEnvelope): Reply[] {
    const sender = { targetSystem: header.systemId, targetComponent: header.componentId }
    switch (message.type) {
      case "PARAM_REQUEST_LIST":
        // Numbers from 256 on wrap in the one byte of the frame: index 246 is sent as 0.
        return [...this.#parameters.keys()].map((id, index) => [index + 10, this.#parameterValue(id, index)])
      case "PARAM_SET":
        return this.#setParameter(message)
      case "COMMAND_LONG": {
        const acknowledge = (result: number, progress = 0): MavlinkMessage => ({
          type: "COMMAND_ACK",
          ...sender,
          command: message.command,
          result,
          progress,
          resultParam2: 0,
        })
        const context = {
          params: message.params,
          acknowledge,
          postures: this.#postures,
          telemetry: this.#telemetry,
        }
        // Acknowledged here because it needs the running counter, which the context doesn't offer.
        // The bus gets the same command through #answerOverCan.
        if (message.command === MAV_CMD.CAN_FORWARD)
          return [[this.#countSequence(), acknowledge(MAV_RESULT.ACCEPTED, 100)]]
        // A command without an entry stays unanswered, without even an acknowledgement.
        return COMMANDS.get(message.command)?.(context) ?? []
      }
      // Both the command 0 and the result must match; any other acknowledgement is dropped without
      // an answer.
      case "COMMAND_ACK":
        // The other side confirms a posture in this way.
        if (message.command !== 0 || message.result !== MAV_RESULT.TEMPORARILY_REJECTED) return []
        return this.#postures.confirm()
      case "FILE_TRANSFER_PROTOCOL":
        return this.#files
          .answer(message.payload)
          .map(payload => [250, { type: "FILE_TRANSFER_PROTOCOL", ...sender, targetNetwork: 0, payload }])
      case "LOG_REQUEST_LIST":
        // Sent as 300 - 256 = 44 and upwards; the data below begins at 320 - 256 = 64.
        return logList().map((entry, index) => [300 + index, entry])
      case "LOG_REQUEST_DATA":
        return logData(message.id, message.ofs).map((data, index) => [320 + index, data])
      default: {
        // Mission messages spell their target differently, so the sender above can't be used for
        // them.
        const target = { target_system: header.systemId, target_component: header.componentId }
        return this.#missions.answer(message, target).map(answer => [this.#countSequence(), answer])
      }
    }
  }

  #answerOverCan({ message }: MavlinkEnvelope): Reply[] {
    return this.#canBus.handleOutbound(message).map(frame => [this.#countSequence(), frame])
  }

  #setParameter({ paramId, paramValue }: MessageOf<"PARAM_SET">): Reply[] {
    // Set before the index is looked up, so that a new name is found too, at the end. The type in
    // the request isn't used: every value is reported as REAL32.
    this.#parameters.set(paramId, paramValue)
    const value = this.#parameterValue(paramId, [...this.#parameters.keys()].indexOf(paramId))
    const replies: Reply[] = [
      [100, value],
      [101, notice(`Parameter ${paramId} updated.`)],
      [102, value],
    ]
    // Zero counts as well; a negative value gets only the three usual answers.
    if (paramId === "SERIAL_PASS2" && paramValue >= 0) replies.push([103, notice("Passthru enabled")])
    return replies
  }

  /**
   * Count and index are those of this moment: after a new name is added, later answers carry the
   * larger count.
   */
  #parameterValue(paramId: string, paramIndex: number): MavlinkMessage {
    return {
      type: "PARAM_VALUE",
      paramId,
      paramValue: this.#parameters.get(paramId) ?? 0,
      paramType: MAV_PARAM_TYPE.REAL32,
      paramCount: this.#parameters.size,
      paramIndex,
    }
  }

  /**
   * Gives the present number and moves on; 255 is followed by 0.
   */
  #countSequence(): number {
    const sequence = this.#nextSequence
    this.#nextSequence = (sequence + 1) % 256
    return sequence
  }

  #encode(sequence: number, message: MavlinkMessage): Uint8Array {
    return this.#codec.encode({ header: { systemId: 1, componentId: 1, sequence }, message })
  }
}

/**
 * Turns the error of a broken, cut or double frame into undefined, so that respondToOutbound
 * answers with nothing instead of throwing into the link.
 */
function readRequest(bytes: Uint8Array): MavlinkEnvelope | undefined {
  try {
    return decodeSingleEnvelope(bytes)
  } catch {
    return undefined
  }
}
