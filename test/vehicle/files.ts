// The scripted vehicle's file system, as MAVLink FTP shows it. vehicle.files maps whole paths to contents;
// directories are those that files lie in, and those that somebody made.
import { packParameters } from "./packedParameters"
import type { ScriptedVehicle } from "./ScriptedVehicle"
import type { Fields } from "./wire"

/** What travels inside a FILE_TRANSFER_PROTOCOL message. */
export type FileRequest = {
  readonly sequence: number
  readonly session: number
  readonly operation: number
  readonly size: number
  /** In answers: what is answered. */
  readonly answers: number
  readonly burstComplete: boolean
  readonly offset: number
  readonly data: Uint8Array
}

/** For mishaps: `where: said => readFileMessage(said).offset === 239`. */
export function readFileMessage(fields: Fields): FileRequest {
  const payload = fields.payload as Uint8Array
  // The offset matters when the payload is a view into a larger buffer; without it the header
  // would be read from that buffer's start.
  const view = new DataView(payload.buffer, payload.byteOffset, payload.length)
  // Size bounds the data, so padding behind it doesn't end up in a path or in a written file.
  const size = view.getUint8(4)
  return {
    sequence: view.getUint16(0, true),
    session: view.getUint8(2),
    operation: view.getUint8(3),
    size,
    answers: view.getUint8(5),
    burstComplete: view.getUint8(6) !== 0,
    offset: view.getUint32(8, true),
    data: payload.slice(12, 12 + size),
  }
}

/**
 * An answer carries one of these two as its operation; the operation that was asked for goes back
 * in byte 5.
 */
const ACK = 128
const NAK = 129
const FAIL = 1
const INVALID_SESSION = 4
const END_OF_FILE = 6
const UNKNOWN_COMMAND = 7
const FILE_EXISTS = 8
const FILE_NOT_FOUND = 10

/**
 * A payload of 251 bytes less its 12 bytes of header.
 */
const LONGEST_DATA = 239
const PACKETS_PER_BURST = 100

/** Thrown by an operation that the vehicle refuses. */
class Refusal extends Error {
  /**
   * The code becomes the single data byte of the NAK.
   */
  constructor(readonly code: number) {
    super(`File error ${code}`)
  }
}

/**
 * A write replaces the bytes instead of changing them in place, so a session opened for reading
 * keeps what it got at opening while another session writes.
 */
type OpenFile = { readonly path: string; bytes: Uint8Array; readonly writable: boolean }
type Answer = Uint8Array | undefined

export function serveFiles(vehicle: ScriptedVehicle): void {
  // The ground picks the session number; opening under a number in use replaces that session's
  // file.
  const sessions = new Map<number, OpenFile>()
  /** A request whose number was just used is a repetition: the answer got lost, and the work is done. */
  let last: { readonly request: FileRequest; readonly payload: Uint8Array } | undefined
  // Forgetting the last answer matters too: a ground that starts counting anew could otherwise get
  // an answer from before the restart.
  vehicle.onReboot(() => {
    sessions.clear()
    last = undefined
  })

  const answer = (
    request: FileRequest,
    operation: number,
    data: Uint8Array,
    more: Partial<FileRequest> = {},
  ) => {
    const payload = new Uint8Array(251)
    const view = new DataView(payload.buffer)
    // Sixteen bits wrap by themselves: the answer to 65535 has number 0.
    view.setUint16(0, more.sequence ?? request.sequence + 1, true)
    payload.set(
      [request.session, operation, data.length, request.operation, Number(more.burstComplete ?? false)],
      2,
    )
    view.setUint32(8, more.offset ?? request.offset, true)
    payload.set(data, 12)
    // Refusals are kept as well. A burst overwrites this with each packet, so its final packet is
    // the one that stays.
    last = { request, payload }
    sayFileMessage(payload)
  }
  const sayFileMessage = (payload: Uint8Array) =>
    vehicle.say("FILE_TRANSFER_PROTOCOL", { target_system: 255, target_component: 190, payload })

  vehicle.on("FILE_TRANSFER_PROTOCOL", fields => {
    const request = readFileMessage(fields)
    // Doing the work twice would show: a repeated remove would find no file, and a repeated create
    // would empty one already written to.
    if (last?.request.sequence === request.sequence && last.request.operation === request.operation) {
      sayFileMessage(last.payload)
      return
    }
    try {
      const operation = operationNames[request.operation] ?? ""
      const path = ON_OPEN_FILE.includes(operation)
        ? sessions.get(request.session)?.path
        : pathIn(request.data)
      // Asked before any work is done, so a refused operation changes nothing. The code returned
      // goes out in the NAK; 0 or undefined lets the operation go on.
      const refused = vehicle.refuseFile?.(operation, path ?? "")
      if (refused) throw new Refusal(refused)
      if (request.operation === 15) burst(request)
      else answer(request, ACK, operate(request) ?? new Uint8Array())
    } catch (thrown) {
      // Anything but a refusal is an error in the test or the script, and must surface instead of
      // reaching the ground as a NAK.
      if (!(thrown instanceof Refusal)) throw thrown
      answer(request, NAK, Uint8Array.of(thrown.code))
    }
  })

  function operate(request: FileRequest): Answer {
    const { session, operation, offset, size, data } = request
    // For operations on a session this is meaningless, as their data holds no path, and those
    // cases leave it alone.
    const path = pathIn(data)
    switch (operationNames[operation]) {
      case "none":
        return undefined
      case "terminate":
        sessions.delete(session)
        return undefined
      case "reset":
        sessions.clear()
        return undefined
      case "list":
        return listDirectory(vehicle, path, offset)
      case "open": {
        // Made once per opening, so all reads of a packed parameter file see the same bytes even
        // if a parameter changes in between.
        const bytes = contentOf(vehicle, path)
        sessions.set(session, { path, bytes, writable: false })
        return new Uint8Array(Uint32Array.of(bytes.length).buffer)
      }
      case "read": {
        // A size of 0 asks for as much as fits. A file of 500 bytes is read as 239, 239 and 22
        // bytes; at offset 500 the slice is empty, which means end of file.
        const piece = opened(session).bytes.slice(
          offset,
          offset + Math.min(size || LONGEST_DATA, LONGEST_DATA),
        )
        if (piece.length === 0) throw new Refusal(END_OF_FILE)
        return piece
      }
      case "create":
      case "open-to-write": {
        // Operation 6 is create and starts empty; open-to-write keeps what is there. Either way
        // the file exists from now on, before the first write.
        const bytes = operation === 6 ? new Uint8Array() : (vehicle.files.get(path) ?? new Uint8Array())
        vehicle.files.set(path, bytes)
        sessions.set(session, { path, bytes, writable: true })
        return undefined
      }
      case "write":
        write(opened(session), offset, data)
        return undefined
      case "remove":
        if (!vehicle.files.delete(path)) throw new Refusal(FILE_NOT_FOUND)
        return undefined
      case "make-directory":
        if (isDirectory(vehicle, path)) throw new Refusal(FILE_EXISTS)
        vehicle.directories.add(path)
        return undefined
      case "remove-directory":
        if (!isDirectory(vehicle, path)) throw new Refusal(FILE_NOT_FOUND)
        // A directory that exists merely through its files stops here, so what gets deleted below
        // was made explicitly.
        if (childrenOf(vehicle, path).length > 0) throw new Refusal(FAIL)
        vehicle.directories.delete(path)
        return undefined
      case "rename":
        // The data holds both paths with a NUL between them. The first is measured in bytes, not
        // characters: after "/a.txt" the second begins at byte 7.
        rename(vehicle, path, pathIn(data.subarray(new TextEncoder().encode(path).length + 1)))
        return undefined
      case "checksum":
        return new Uint8Array(Uint32Array.of(crc32(contentOf(vehicle, path))).buffer)
      default:
        throw new Refusal(UNKNOWN_COMMAND)
    }
  }

  function opened(session: number): OpenFile {
    const file = sessions.get(session)
    if (!file) throw new Refusal(INVALID_SESSION)
    return file
  }

  function write(file: OpenFile, offset: number, data: Uint8Array): void {
    if (!file.writable) throw new Refusal(FAIL)
    // Writing never shortens a file, and a gap is filled with zeros: 4 bytes at offset 20 of a
    // 10-byte file make 24 bytes, with 10 to 19 zero.
    const bytes = new Uint8Array(Math.max(file.bytes.length, offset + data.length))
    bytes.set(file.bytes)
    bytes.set(data, offset)
    file.bytes = bytes
    vehicle.files.set(file.path, bytes)
  }

  /** Many answers to one request. The last one says so, or names the end of the file. */
  function burst(request: FileRequest): void {
    // An unknown session throws before the first packet, so the ground gets one NAK.
    const { bytes } = opened(request.session)
    const pieceLength = Math.min(request.size || LONGEST_DATA, LONGEST_DATA)
    let { offset, sequence } = request
    for (let packet = 0; packet < PACKETS_PER_BURST; packet++) {
      // Each packet has its own number, from the request's plus one, so that the ground can notice
      // a gap.
      sequence++
      const piece = bytes.slice(offset, offset + pieceLength)
      // A 500-byte file takes three pieces and then this NAK at offset 500. One of exactly 23900
      // bytes ends with the burstComplete flag instead, and the next burst meets the end.
      if (piece.length === 0) {
        answer(request, NAK, Uint8Array.of(END_OF_FILE), { offset, sequence })
        return
      }
      answer(request, ACK, piece, { offset, sequence, burstComplete: packet === PACKETS_PER_BURST - 1 })
      offset += piece.length
    }
  }
}

const operationNames: Readonly<Record<number, string>> = {
  0: "none",
  1: "terminate",
  2: "reset",
  3: "list",
  4: "open",
  5: "read",
  6: "create",
  7: "write",
  8: "remove",
  9: "make-directory",
  10: "remove-directory",
  11: "open-to-write",
  13: "rename",
  14: "checksum",
  15: "burst",
}

/** These name a session; the others name a path. */
const ON_OPEN_FILE = ["terminate", "read", "write", "burst"]

function pathIn(data: Uint8Array): string {
  const path = new TextDecoder().decode(data).split("\0")[0] ?? ""
  // "/logs/" and "/logs" must be the same key; "/" alone stays.
  return path.length > 1 ? path.replace(/\/$/, "") : path
}

/** The packed parameter file is made anew for whoever opens it. */
function contentOf(vehicle: ScriptedVehicle, path: string): Uint8Array {
  // A stored file wins over the generated one, even when it is empty.
  const stored = vehicle.files.get(path)
  if (stored) return stored
  const [file, query = ""] = path.split("?")
  if (file === "@PARAM/param.pck")
    return packParameters(vehicle.listedParameters, query.includes("withdefaults=1"))
  throw new Refusal(FILE_NOT_FOUND)
}

/**
 * Moves single files; a directory's path is not found. Both checks come before the first change.
 */
function rename(vehicle: ScriptedVehicle, from: string, to: string): void {
  const bytes = vehicle.files.get(from)
  if (!bytes) throw new Refusal(FILE_NOT_FOUND)
  if (vehicle.files.has(to)) throw new Refusal(FILE_EXISTS)
  vehicle.files.delete(from)
  vehicle.files.set(to, bytes)
}

/** As many entries as fit, from the given one on: "Dlogs" or "Fnotes.txt<tab>size", each with a NUL behind. */
function listDirectory(vehicle: ScriptedVehicle, path: string, firstEntry: number): Uint8Array {
  if (!isDirectory(vehicle, path)) throw new Refusal(FILE_NOT_FOUND)
  // The offset of a list request counts entries, not bytes.
  const entries = childrenOf(vehicle, path).slice(firstEntry)
  if (entries.length === 0) throw new Refusal(END_OF_FILE)
  let listing = new Uint8Array()
  for (const entry of entries) {
    const longer = Uint8Array.of(...listing, ...new TextEncoder().encode(entry), 0)
    // Entries are never split. Of twelve that take 20 bytes each, eleven fit in 220 bytes, and the
    // ground asks again from entry 11.
    if (longer.length > LONGEST_DATA) break
    listing = longer
  }
  return listing
}

function isDirectory(vehicle: ScriptedVehicle, path: string): boolean {
  return path === "/" || vehicle.directories.has(path) || childrenOf(vehicle, path).length > 0
}

function childrenOf(vehicle: ScriptedVehicle, path: string): string[] {
  // The closing slash keeps "/logs2/a" out of "/logs".
  const prefix = path === "/" ? "/" : `${path}/`
  // A set, because each file deeper down names the same subdirectory again.
  const entries = new Set<string>()
  for (const directory of vehicle.directories)
    if (directory.startsWith(prefix)) entries.add(`D${directory.slice(prefix.length).split("/")[0]}`)
  for (const [file, bytes] of vehicle.files) {
    if (!file.startsWith(prefix)) continue
    // Within "/logs", "/logs/1/a.bin" gives "D1", and a 12-byte "/logs/a.bin" gives "Fa.bin", a
    // tab and 12.
    const [name = "", ...deeper] = file.slice(prefix.length).split("/")
    entries.add(deeper.length > 0 ? `D${name}` : `F${name}\t${bytes.length}`)
  }
  // A fixed order lets a listing continue by entry number over several requests.
  return [...entries].sort()
}

/**
 * Starts at 0 and isn't inverted at the end, unlike the CRC-32 of zip files, so the two differ for
 * the same bytes. Empty content gives 0.
 */
function crc32(bytes: Uint8Array): number {
  let crc = 0
  for (const byte of bytes) {
    crc ^= byte
    for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? (crc >>> 1) ^ 0xedb88320 : crc >>> 1
  }
  // XOR yields signed numbers: the single byte 0x80 ends as 0xedb88320, which would be negative
  // without this shift.
  return crc >>> 0
}
