// A vehicle for tests: it speaks MAVLink 2, does what a real one does, and misbehaves when it is told to.
//
//   const clock = new FakeScheduler()
//   const vehicle = new ScriptedVehicle({ clock, parameters: { RC1_MIN: 1100, FRAME_CLASS: ["INT8", 1] } })
//   const transport = connectInProcess(vehicle)       // inProcess.ts: a Transport that moves with the fake clock
//   const address = await listenTcp(vehicle)          // sockets.ts: the same for the real application
//
//   vehicle.say("ATTITUDE", { roll: 0.1 })            // fields as MAVLink names them (wire.ts); missing ones are 0
//   vehicle.text("EKF3 IMU0 is using GPS")
//   vehicle.telemetry.RC_CHANNELS = { channels: [1500, 1500, 1000, 1500], chancount: 4 }   // once it is asked to stream
//   vehicle.parameters.get("RC1_MIN")?.value          // what it holds now
//   vehicle.heard("COMMAND_LONG")                     // what it was asked, oldest first
//   await vehicle.nextHeard("PARAM_SET")
//
//   vehicle.whenSaying("PARAM_VALUE", { lose: true, times: 2 })                            // a weak radio
//   vehicle.whenSaying("PARAM_VALUE", { change: said => ({ ...said, param_value: 7 }) })   // a wrong echo
//   vehicle.whenHearing("PARAM_SET", { lose: true })                                       // never reaches it
//   vehicle.onCommand(400, 2)                                                              // refuses to arm
//   vehicle.whenSaying("FILE_TRANSFER_PROTOCOL", { where: said => readFileMessage(said).offset === 239, lose: true })
//   loseEcho(vehicle, 2)                                                                   // parameters.ts
//   vehicle.silent = true;  vehicle.hangUp()
//   vehicle.reboot()                                                                       // the link stays up
//   vehicle.exchange({ type: 1, parameters: { ARSPD_USE: 1 } })                            // so it does here
//
// Its files, missions and logs are plain maps and lists: look at them, change them.
// It sends heartbeats from the start, and everything else only when asked. close() ends it.
import { type CommandAnswer, serveCommands } from "./commands"
import { serveFiles } from "./files"
import { listedParameters, type ParameterSwitches } from "./hiddenParameters"
import { serveLogs, type VehicleLog } from "./logs"
import { serveMissions } from "./missions"
import {
  type ParameterInput,
  sayParameter,
  serveParameters,
  toParameter,
  type VehicleParameter,
} from "./parameters"
import { Radio, type RadioOptions } from "./Radio"
import { atRest, streamer } from "./telemetry"
import type { Fields, Sender } from "./wire"

export type VehicleOptions = RadioOptions & {
  /** MAV_TYPE: 2 quadrotor, 1 plane, 10 rover, 12 submarine. */
  readonly type?: number
  /** Major, minor, patch, and 255 for an official release. */
  readonly version?: readonly [number, number, number, number]
  readonly parameters?: Readonly<Record<string, ParameterInput>>
  /** Which of them are hidden while a switch is 0: { RSSI_TYPE: /^RSSI_/ }. See hiddenParameters.ts. */
  readonly switches?: ParameterSwitches
  /** The board's own number is twelve bytes that count up from this one. */
  readonly uid?: number
  /** Whole paths, "@SYS/uarts.txt" or "/APM/scripts/hello.lua". The packed parameter file is always there. */
  readonly files?: Readonly<Record<string, string | Uint8Array>>
  readonly logs?: readonly VehicleLog[]
  /** Its time since boot at the start. */
  readonly upMs?: number
}

/** What tells one vehicle from another. */
type Make = Pick<VehicleOptions, "type" | "version" | "uid" | "parameters" | "switches">

/** Its time since boot when it says its first word. */
const BOOT_MS = 500
const FIRMWARE_NAMES: Readonly<Record<number, string>> = { 1: "ArduPlane", 10: "ArduRover", 12: "ArduSub" }

export class ScriptedVehicle extends Radio {
  type = 2
  version: readonly [number, number, number, number] = [4, 7, 0, 255]
  uid = 1
  /** The hidden ones too. */
  readonly parameters = new Map<string, VehicleParameter>()
  switches: ParameterSwitches = {}
  readonly files: Map<string, Uint8Array>
  readonly directories = new Set<string>()
  /** Gives the error of file transfers that shall fail: (operation, path) => path.endsWith(".lua") ? 9 : 0. */
  refuseFile: ((operation: string, path: string) => number) | undefined
  /** By type: 0 the flight, 1 the fence, 2 the rally points. */
  readonly missions = new Map<number, readonly Fields[]>()
  logs: readonly VehicleLog[]
  /** How many packets of a log it sends every 10 ms. */
  logPacketsPerBeat = 20
  /** How long a full radio lets it wait before it sends any of a log. */
  logHeldMs = 0
  /** What each stream and each requested message says. Change it as you like. */
  telemetry: Record<string, Fields> = { ...atRest }
  /** What stands between the vehicle and its first flight: "Compass not calibrated". */
  preArmFailures: readonly string[] = []
  banner: readonly string[] = []
  #mode = 0
  armed = false
  /** Sends this telemetry message each period; 0 ends it. */
  readonly stream: (name: string, periodMs: number) => void
  readonly #answers: Map<number, CommandAnswer>
  readonly #rebootListeners: (() => void)[] = []
  #bootedMs: number
  #textId = 0

  constructor(options: VehicleOptions = {}) {
    super(options)
    this.#become(options)
    this.files = new Map(
      Object.entries(options.files ?? {}).map(([path, content]) => [
        path,
        typeof content === "string" ? new TextEncoder().encode(content) : content,
      ]),
    )
    this.logs = options.logs ?? []
    // It has been on for a while, so that even a restart in a test's first second shows in its time.
    this.#bootedMs = this.clock.nowMs() - (options.upMs ?? 60_000)
    this.stream = streamer(this)
    this.#answers = serveCommands(this)
    serveParameters(this)
    serveFiles(this)
    serveMissions(this)
    serveLogs(this)
    this.on(
      "TIMESYNC",
      ({ tc1, ts1 = 0 }) => Number(tc1) === 0 && this.say("TIMESYNC", { tc1: Math.ceil(this.upMs), ts1 }),
    )
    const beatEachSecond = () => this.stream("HEARTBEAT", 1000)
    beatEachSecond()
    this.onReboot(beatEachSecond)
    this.every(() => this.#saveStatistics(), 30_000)
  }

  #saveStatistics(): void {
    const { value } = this.parameters.get("STAT_RUNTIME") ?? {}
    if (value !== undefined) this.changeParameter("STAT_RUNTIME", value + 30)
  }

  get mode(): number {
    return this.#mode
  }

  /** It tells of each change at once. */
  set mode(mode: number) {
    const isNew = mode !== this.#mode
    this.#mode = mode
    if (isNew) this.later(() => this.beat(), 1)
  }

  get upMs(): number {
    return Math.floor(this.clock.nowMs() - this.#bootedMs)
  }

  get listedParameters(): ReadonlyMap<string, VehicleParameter> {
    return listedParameters(this.parameters, this.switches)
  }

  get autopilotVersion(): Fields {
    const [major, minor, patch, release] = this.version
    return {
      // Float parameters, missions with whole coordinates, file transfer, signing-capable frames, fences.
      capabilities: 0b0110_0000_0010_1110n,
      flight_sw_version: ((major << 24) | (minor << 16) | (patch << 8) | release) >>> 0,
      board_version: 140 << 16,
      flight_custom_version: new TextEncoder().encode("8264a9b4"),
      uid2: Uint8Array.from({ length: 12 }, (_, index) => index + this.uid),
    }
  }

  /** Whole numbers stay whole, as on a real vehicle. Does nothing for a name that it doesn't have. */
  setParameter(name: string, value: number): void {
    const parameter = this.parameters.get(name)
    if (!parameter) return
    const stored = parameter.type === "REAL32" ? Math.fround(value) : Math.round(value)
    this.parameters.set(name, { ...parameter, value: stored })
  }

  /** As another ground station does it: everybody is told. */
  changeParameter(name: string, value: number): void {
    this.setParameter(name, value)
    sayParameter(this, name)
  }

  /** Severity 2 is critical, 4 a warning, 6 information. A long text goes in pieces of 50 bytes. */
  text(text: string, severity = 6): void {
    const bytes = new TextEncoder().encode(text)
    const id = bytes.length > 50 ? ++this.#textId : 0
    // A last piece that is full needs an empty one behind it, so that its end shows.
    const pieces = id === 0 ? 1 : Math.floor(bytes.length / 50) + 1
    for (let piece = 0; piece < pieces; piece++) {
      const part = bytes.subarray(piece * 50, piece * 50 + 50)
      this.say("STATUSTEXT", { severity, text: part, id, chunk_seq: piece })
    }
  }

  onCommand(command: number, answer: CommandAnswer): void {
    this.#answers.set(command, answer)
  }

  acknowledge(command: number, result: number, to: Pick<Sender, "system" | "component">, progress = 0): void {
    const [major, minor] = this.version
    // Up to 4.1 it doesn't say whom it answers.
    const namesAsker = major > 4 || (major === 4 && minor >= 2)
    const target = namesAsker ? { target_system: to.system, target_component: to.component } : {}
    this.say("COMMAND_ACK", { command, result, progress, ...target })
  }

  /** For what a reboot forgets. */
  onReboot(forget: () => void): void {
    this.#rebootListeners.push(forget)
  }

  /** Falls silent, forgets what it was asked to stream, and comes back disarmed, its time since boot begun anew. */
  reboot(downMs = 3000, upMs = BOOT_MS): void {
    this.silent = true
    this.armed = false
    for (const forget of this.#rebootListeners) forget()
    this.later(() => {
      this.silent = false
      this.#bootedMs = this.clock.nowMs() - upMs
      this.beat()
    }, downMs)
  }

  /** It was on while the computer slept. */
  age(ms: number): void {
    this.#bootedMs -= ms
  }

  /** Another one speaks on the same link from then on. What isn't named stays as it was. */
  exchange(other: Make, downMs = 3000, upMs = BOOT_MS): void {
    this.#become(other)
    this.reboot(downMs, upMs)
  }

  #become({ type, version, uid, parameters, switches }: Make): void {
    this.type = type ?? this.type
    this.version = version ?? this.version
    this.uid = uid ?? this.uid
    this.switches = switches ?? this.switches
    if (parameters) this.parameters.clear()
    for (const [name, input] of Object.entries(parameters ?? {}))
      this.parameters.set(name, toParameter(input))
    const firmware = FIRMWARE_NAMES[this.type] ?? "ArduCopter"
    this.banner = [`${firmware} V${this.version.slice(0, 3).join(".")} (8264a9b4)`, "Frame: QUAD/PLUS"]
  }

  beat(): void {
    this.say("HEARTBEAT", {
      type: this.type,
      autopilot: 3,
      base_mode: 81 | (this.armed ? 128 : 0),
      custom_mode: this.mode,
      system_status: this.armed ? 4 : 3,
      mavlink_version: 3,
    })
  }
}
