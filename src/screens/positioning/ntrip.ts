// NTRIP is HTTP with an answer that never ends. This is what we say to a caster, and how its answer is taken apart.
import { joinBytes } from "../../basics/bytes"

export type Caster = {
  readonly host: string
  readonly port: number
  readonly mount: string
  readonly user: string
  readonly password: string
}

/** A line break in any of these would add a line to the request. */
export function checkCaster({ host, port, mount, user, password }: Caster): void {
  const isPort = Number.isInteger(port) && port >= 1 && port <= 65535
  if (!/^[A-Za-z0-9.:[\]-]+$/.test(host) || !isPort || mount === "" || /[\r\n]/.test(user + password + mount))
    throw new Error("请检查 NTRIP 主机、端口和挂载点。")
}

export function buildNtripRequest({ host, port, mount, user, password }: Caster): string {
  const lines = [
    `GET /${encodeURIComponent(mount.replace(/^\//, ""))} HTTP/1.0`,
    `Host: ${host}:${port}`,
    "User-Agent: NTRIP Corvane/1.0",
    "Accept: */*",
    ...(user || password ? [`Authorization: Basic ${encodeCredentials(`${user}:${password}`)}`] : []),
    "Connection: close",
  ]
  return `${lines.join("\r\n")}\r\n\r\n`
}

/** Casters take one byte for each character. */
function encodeCredentials(credentials: string): string {
  if (/[\u0100-\uffff]/.test(credentials)) throw new Error("NTRIP 用户名和密码不能包含中文或全角字符。")
  return btoa(credentials)
}

// ---- Where the vehicle is

/** A network of bases works out corrections for the place that this sentence names. */
export function buildGgaSentence(
  latitude: number,
  longitude: number,
  altitude: number,
  unixMs: number,
): string {
  if (!(Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180 && Number.isFinite(altitude)))
    throw new Error("GGA 坐标无效。")
  const time = new Date(unixMs).toISOString().slice(11, 19).replaceAll(":", "")
  const north = `${degreesAndMinutes(latitude, 2)},${latitude < 0 ? "S" : "N"}`
  const east = `${degreesAndMinutes(longitude, 3)},${longitude < 0 ? "W" : "E"}`
  const body = `GPGGA,${time}.00,${north},${east},1,08,1.0,${altitude.toFixed(2)},M,0.0,M,,`
  const checksum = [...body].reduce((sum, character) => sum ^ character.charCodeAt(0), 0)
  return `$${body}*${checksum.toString(16).toUpperCase().padStart(2, "0")}\r\n`
}

function degreesAndMinutes(angle: number, degreeDigits: number): string {
  const whole = Math.floor(Math.abs(angle))
  const minutes = Number(((Math.abs(angle) - whole) * 60).toFixed(5))
  // Minutes that round to 60 are the next degree.
  const degrees = whole + Math.floor(minutes / 60)
  return String(degrees).padStart(degreeDigits, "0") + (minutes % 60).toFixed(5).padStart(8, "0")
}

// ---- The answer

const [CR, LF] = [13, 10]
const LONGEST_HEADER = 16_384
const LONGEST_SIZE_LINE = 128
const LARGEST_CHUNK = 1_048_576
/** The oldest casters have no header beyond this line. */
const BARE_HEADER = "ICY 200 OK\r\n"
const ACCEPTED = /^(?:ICY 200 OK|HTTP\/1\.[01] 200\b)/

/** One character for each byte. */
const asText = (bytes: Uint8Array): string => new TextDecoder("latin1").decode(bytes)

export class NtripStreamDecoder {
  #buffer: Uint8Array = new Uint8Array()
  #expects: "header" | "stream" | "size" | "data" | "terminator" = "header"
  /** Of the present chunk. */
  #remaining = 0

  /** The bytes of the body that have come so far. Throws what the user is to read. */
  push(bytes: Uint8Array): Uint8Array {
    this.#buffer = joinBytes([this.#buffer, bytes])
    const body: Uint8Array[] = []
    let goesOn = true
    while (goesOn && this.#buffer.length > 0) goesOn = this.#readNext(body)
    return joinBytes(body)
  }

  /** False when more must come first. */
  #readNext(body: Uint8Array[]): boolean {
    if (this.#expects === "header") return this.#readHeader()
    if (this.#expects === "size") return this.#readSize()
    if (this.#expects === "terminator") return this.#readTerminator()
    body.push(this.#expects === "data" ? this.#readData() : this.#take(this.#buffer.length))
    return true
  }

  #readHeader(): boolean {
    const text = asText(this.#buffer.subarray(0, LONGEST_HEADER))
    // A caster that refuses may say one line and hang up, without ever ending its header.
    if (text.includes("\r\n") && !ACCEPTED.test(text))
      throw new Error("NTRIP 拒绝连接，请检查服务、挂载点及凭据。")
    const header = text.startsWith(BARE_HEADER) ? BARE_HEADER : /^.*?\r\n\r\n/s.exec(text)?.[0]
    if (header === undefined) {
      if (text.length >= LONGEST_HEADER) throw new Error("NTRIP 响应头过大。")
      return false
    }
    if (/text\/plain|text\/html|sourcetable/i.test(header))
      throw new Error("NTRIP 返回目录或文本，未提供 RTCM 数据。")
    this.#expects = /transfer-encoding:\s*chunked/i.test(header) ? "size" : "stream"
    this.#take(header.length)
    return true
  }

  #readSize(): boolean {
    const end = this.#buffer.findIndex((byte, at, bytes) => byte === CR && bytes[at + 1] === LF)
    if (end < 0) {
      if (this.#buffer.length > LONGEST_SIZE_LINE) throw new Error("NTRIP 数据块头无效。")
      return false
    }
    const [digits = ""] = asText(this.#take(end + 2))
      .trim()
      .split(";")
    if (!/^[0-9a-f]{1,8}$/i.test(digits)) throw new Error("NTRIP 数据块长度无效。")
    this.#remaining = Number.parseInt(digits, 16)
    if (this.#remaining === 0) throw new Error("NTRIP 数据流已结束。")
    if (this.#remaining > LARGEST_CHUNK) throw new Error("NTRIP 数据块过大。")
    this.#expects = "data"
    return true
  }

  #readData(): Uint8Array {
    const data = this.#take(this.#remaining)
    this.#remaining -= data.length
    if (this.#remaining === 0) this.#expects = "terminator"
    return data
  }

  #readTerminator(): boolean {
    if (this.#buffer.length < 2) return false
    const [first, second] = this.#take(2)
    if (first !== CR || second !== LF) throw new Error("NTRIP 数据块分隔无效。")
    this.#expects = "size"
    return true
  }

  #take(count: number): Uint8Array {
    const taken = this.#buffer.subarray(0, count)
    this.#buffer = this.#buffer.subarray(count)
    return taken
  }
}
