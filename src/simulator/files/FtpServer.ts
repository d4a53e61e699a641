// The vehicle's side of MAVLink FTP: each request gets one reply, only a burst read gets many. What goes wrong
// is answered with an error code, never with silence.

import { normalizeRemotePath } from "../../parameters/mavftp/paths"
import {
  decodeFtpPayload,
  encodeFtpPayload,
  type FtpPayload,
  MAVFTP_MAX_DATA_BYTES,
} from "../../parameters/mavftp/payload"
import { MAV_FTP_ERR, MAV_FTP_OPCODE } from "../../protocol/enumerations"
import { type DemoFiles, directoryExists, listDemoDirectory, prefixOf } from "./demoFiles"

type Session = { readonly path: string; readonly mode: "read" | "write" }
/**
 * Whatever an answer leaves out is filled in by reply: session and offset from the request, no
 * data, and a burst that isn't complete.
 */
type Answer = Partial<Pick<FtpPayload, "session" | "offset" | "data" | "burstComplete">>

const LISTING_BYTES = 200
const SESSION_IDS = 255

/** Ends a request with an error code. */
class Refusal {
  readonly code: number
  constructor(code: number) {
    this.code = code
  }
}

export class FtpServer {
  /**
   * This is the caller's map, not a copy: creating, writing, removing and renaming change it in
   * place.
   */
  readonly #files: DemoFiles
  readonly #sessions = new Map<number, Session>()
  #lastSession = 0

  constructor(files: DemoFiles) {
    this.#files = files
  }

  /** Takes the payload of a request, gives those of its replies. */
  answer(payload: Uint8Array): Uint8Array[] {
    // Decoding stands outside the try, so an error thrown there reaches the caller and isn't
    // answered with a NAK.
    const request = decodeFtpPayload(payload)
    try {
      return this.#answersTo(request).map(answer => reply(request, MAV_FTP_OPCODE.ACK, answer))
    } catch (refusal) {
      // Only a Refusal is part of the protocol. Any other error is passed on, so that a
      // programming mistake isn't hidden behind an error code.
      if (!(refusal instanceof Refusal)) throw refusal
      return [reply(request, MAV_FTP_OPCODE.NAK, { data: Uint8Array.of(refusal.code) })]
    }
  }

  #answersTo(request: FtpPayload): Answer[] {
    switch (request.opcode) {
      case MAV_FTP_OPCODE.LIST_DIRECTORY:
        return [this.#list(request)]
      case MAV_FTP_OPCODE.OPEN_FILE_RO:
        return [this.#openToRead(request)]
      case MAV_FTP_OPCODE.READ_FILE:
        return [this.#read(request)]
      case MAV_FTP_OPCODE.BURST_READ_FILE:
        return this.#readBurst(request)
      case MAV_FTP_OPCODE.CREATE_FILE:
        return [this.#create(request)]
      case MAV_FTP_OPCODE.WRITE_FILE:
        return [this.#write(request)]
      case MAV_FTP_OPCODE.REMOVE_FILE:
        return [this.#remove(request)]
      case MAV_FTP_OPCODE.REMOVE_DIRECTORY:
        return [this.#removeDirectory(request)]
      case MAV_FTP_OPCODE.RENAME:
        return [this.#rename(request)]
      case MAV_FTP_OPCODE.TERMINATE_SESSION:
        // Ending a session that isn't open is acknowledged too, so a repeated request does no
        // harm.
        this.#sessions.delete(request.session)
        return [{}]
      case MAV_FTP_OPCODE.RESET_SESSIONS:
        this.#sessions.clear()
        return [{}]
      default:
        throw new Refusal(MAV_FTP_ERR.UNKNOWN_COMMAND)
    }
  }

  /**
   * The offset counts entries, not bytes: a client that has received three entries asks again from
   * 3, until EOF tells it that there are no more.
   */
  #list({ data, offset }: FtpPayload): Answer {
    const entries = listDemoDirectory(this.#files, pathsOf(data)[0])
    if (!entries) throw new Refusal(MAV_FTP_ERR.FILE_NOT_FOUND)
    let listing = new Uint8Array()
    let text = ""
    for (const entry of entries.slice(offset)) {
      const kind = entry.kind === "directory" ? "D" : "F"
      const size = entry.kind === "directory" ? "" : `\t${entry.sizeBytes}`
      text += `${text && "\0"}${kind}${entry.name}${size}`
      const longer = new TextEncoder().encode(text)
      // An entry is sent whole or not at all. The text already holds the one that is too long, but
      // the listing still holds the last text that fitted.
      if (longer.length > LISTING_BYTES) break
      listing = longer
    }
    // An offset past the last entry ends here, and so does a directory that exists but is empty.
    if (listing.length === 0) throw new Refusal(MAV_FTP_ERR.EOF)
    return { data: listing }
  }

  #openToRead({ data }: FtpPayload): Answer {
    const [path] = pathsOf(data)
    // Looked up before a session is opened, so that a missing file doesn't use up an id.
    const { length } = this.#contentOf(path)
    const size = new Uint8Array(4)
    // The vehicle makes these files while they are read, and doesn't know how long they will be.
    new DataView(size.buffer).setUint32(0, path.startsWith("@") ? 0 : length, true)
    return { session: this.#open({ path, mode: "read" }), data: size }
  }

  #read({ session, offset, size }: FtpPayload): Answer {
    // A session remembers a path and not the content, so each read sees the file as it is now, and
    // is refused once the file has gone.
    const content = this.#contentOf(this.#session(session, "read").path)
    if (offset >= content.length) throw new Refusal(MAV_FTP_ERR.EOF)
    return { offset, data: content.slice(offset, offset + Math.min(size, MAVFTP_MAX_DATA_BYTES)) }
  }

  #readBurst(request: FtpPayload): Answer[] {
    const { length } = this.#contentOf(this.#session(request.session, "read").path)
    // A size of 0 asks for as much as fits. It must not stay 0, or the loop below would never
    // advance.
    const size = Math.min(request.size || MAVFTP_MAX_DATA_BYTES, MAVFTP_MAX_DATA_BYTES)
    // The first read is made even when the offset lies beyond the end, since it is what raises
    // EOF. For 600 bytes and a size of 239 the loop then adds the offsets 239 and 478.
    const answers: Answer[] = [this.#read({ ...request, size })]
    for (let offset = request.offset + size; offset < length; offset += size)
      answers.push(this.#read({ ...request, size, offset }))
    return answers.map((answer, index) => ({ ...answer, burstComplete: index === answers.length - 1 }))
  }

  #create({ data }: FtpPayload): Answer {
    const [path] = pathsOf(data)
    // Has to come before the set, which would otherwise empty a file that is already there.
    this.#requireFreePlace(path)
    this.#files.set(path, new Uint8Array())
    return { session: this.#open({ path, mode: "write" }) }
  }

  #write({ session, offset, data }: FtpPayload): Answer {
    const { path } = this.#session(session, "write")
    const before = this.#files.get(path) ?? new Uint8Array()
    // A write can lengthen a file but never shortens it. Three bytes at offset 2 of a four-byte
    // file give five bytes, of which the first two are kept; a gap between the old end and the
    // offset is left as zeros.
    const after = new Uint8Array(Math.max(before.length, offset + data.length))
    after.set(before)
    after.set(data, offset)
    this.#files.set(path, after)
    return {}
  }

  #remove({ data }: FtpPayload): Answer {
    if (!this.#files.delete(pathsOf(data)[0])) throw new Refusal(MAV_FTP_ERR.FILE_NOT_FOUND)
    return {}
  }

  #removeDirectory({ data }: FtpPayload): Answer {
    const [path] = pathsOf(data)
    const entries = listDemoDirectory(this.#files, path)
    if (!entries) throw new Refusal(MAV_FTP_ERR.FILE_NOT_FOUND)
    if (path === "@SYS" || entries.length > 0) throw new Refusal(MAV_FTP_ERR.FAIL)
    return {}
  }

  /** A directory takes its files along. */
  #rename({ data }: FtpPayload): Answer {
    const [from, to] = pathsOf(data)
    // The list is complete before the map is changed below. The slash that prefixOf adds keeps
    // /APM/LOGS from matching a neighbour such as /APM/LOGS2.
    const moved = [...this.#files].filter(([path]) => path === from || path.startsWith(prefixOf(from)))
    if (moved.length === 0 || to === undefined) throw new Refusal(MAV_FTP_ERR.FILE_NOT_FOUND)
    this.#requireFreePlace(to)
    // A directory can't be moved into itself: its files would land below the path that is being
    // moved away.
    if (to.startsWith(prefixOf(from))) throw new Refusal(MAV_FTP_ERR.FAIL)
    for (const [path, content] of moved) {
      this.#files.delete(path)
      // Moving /APM/scripts to /APM/lua cuts 12 characters off /APM/scripts/hello.lua and puts the
      // new name before /hello.lua. For a single file nothing is left after the cut.
      this.#files.set(to + path.slice(from.length), content)
    }
    return {}
  }

  #requireFreePlace(path: string): void {
    const parent = /^(.+)\/[^/]+$/.exec(path)?.[1]
    if (parent === undefined || !directoryExists(this.#files, parent))
      throw new Refusal(MAV_FTP_ERR.FILE_NOT_FOUND)
    if (this.#files.has(path) || directoryExists(this.#files, path))
      throw new Refusal(MAV_FTP_ERR.FILE_EXISTS)
  }

  #contentOf(path: string): Uint8Array {
    const content = this.#files.get(path)
    // An empty file passes, since an array without bytes is still an object; only a missing one is
    // refused.
    if (!content) throw new Refusal(MAV_FTP_ERR.FILE_NOT_FOUND)
    return content
  }

  #session(id: number, mode: Session["mode"]): Session {
    const session = this.#sessions.get(id)
    // An unknown id and a session opened for the other purpose are refused alike: a file opened to
    // read can't be written through its session.
    if (session?.mode !== mode) throw new Refusal(MAV_FTP_ERR.INVALID_SESSION)
    return session
  }

  /** An id has one byte. Once all were used, those of sessions that have ended come round again. */
  #open(session: Session): number {
    for (let tries = 0; tries < SESSION_IDS; tries++) {
      // Ids run from 1 to 255, and 255 is followed by 1. 0 is never given out, so a request with
      // session 0 finds no session.
      this.#lastSession = (this.#lastSession % SESSION_IDS) + 1
      if (this.#sessions.has(this.#lastSession)) continue
      this.#sessions.set(this.#lastSession, session)
      return this.#lastSession
    }
    throw new Refusal(MAV_FTP_ERR.NO_SESSIONS_AVAILABLE)
  }
}

function reply(request: FtpPayload, opcode: number, answer: Answer): Uint8Array {
  const { session = request.session, offset = request.offset, burstComplete = false } = answer
  const data = answer.data ?? new Uint8Array()
  // The reply carries the number after that of the request, within 16 bits: 65535 is followed by
  // 0.
  const seqNumber = (request.seqNumber + 1) % 65536
  const reqOpcode = request.opcode
  return encodeFtpPayload({
    seqNumber,
    session,
    opcode,
    size: data.length,
    reqOpcode,
    burstComplete,
    offset,
    data,
  })
}

/** Requests carry one path, or two with a NUL between them. */
function pathsOf(data: Uint8Array): [string, ...string[]] {
  // NULs at the end are dropped first, so that a terminated path doesn't look like a path followed
  // by an empty second one.
  const [first = "", ...others] = new TextDecoder().decode(data).replace(/\0+$/, "").split("\0")
  return [normalizeRemotePath(first), ...others.map(normalizeRemotePath)]
}
