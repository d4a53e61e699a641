// Talks to a log server of the user's own choice: signs in, then uploads logs and other artifacts.
import { isRecord } from "../../basics/records"

/**
 * `expiresAtMs` is Unix time by the client's own clock, computed at sign-in from a duration.
 */
export type LogServerSession = {
  readonly serverUrl: string
  readonly username: string
  readonly token: string
  readonly expiresAtMs: number
}

export type HttpRequest = {
  readonly method: string
  readonly headers: Readonly<Record<string, string>>
  readonly body: string | Uint8Array
}
export type HttpAnswer = {
  readonly ok: boolean
  readonly status: number
  readonly json: () => Promise<unknown>
}

export type LogServerHost = {
  readonly http: { readonly request: (address: string, request: HttpRequest) => Promise<HttpAnswer> }
  readonly nowUnixMs: () => number
}

type Fields = Readonly<Record<string, unknown>>

export class LogServerError extends Error {
  override readonly name = "LogServerError"
  /** Of the server's answer. 0 where there was none. */
  readonly status: number

  constructor(message: string, status: number) {
    super(message)
    this.status = status
  }
}

/**
 * 86,400,000 ms, taken when the sign-in answer has no numeric `expiresInMs`.
 */
const DEFAULT_SESSION_MS = 24 * 60 * 60_000
/** The whole host must match: "10.example.com" is a public name, and must not get a password in the clear. */
const PRIVATE_HOST = /^(localhost|((127|10)\.\d+|192\.168|172\.(1[6-9]|2\d|3[01]))\.\d+\.\d+)(:\d+)?(\/|$)/i
const NO_LOG_SERVER = "That address answered, but not like a log server. Check the URL."

/**
 * Yields a base address without a slash at its end, because `#send` appends paths that begin with
 * one. A scheme the user typed is kept, even plain http to a public host.
 */
export function normalizeLogServerUrl(text: string): string {
  const address = text.trim().replace(/\/+$/, "")
  if (address === "") throw new LogServerError("Enter the address of your log server.", 0)
  if (/^https?:\/\//i.test(address)) return address
  return `${PRIVATE_HOST.test(address) ? "http" : "https"}://${address}`
}

export class LogServerClient {
  readonly #host: LogServerHost

  constructor(host: LogServerHost) {
    this.#host = host
  }

  /**
   * The name is sent trimmed and in lower case, the password exactly as typed. The session then
   * carries the name as the server spells it. This and the uploads are arrow fields, so they still
   * work when taken off the instance.
   */
  readonly login = async (server: string, user: string, password: string): Promise<LogServerSession> => {
    const serverUrl = normalizeLogServerUrl(server)
    const account = { username: user.trim().toLowerCase(), password }
    const answer = await this.#send({ serverUrl }, "/api/login", account)
    const { token, username, expiresInMs } = await readFields(answer, "Sign-in failed.")
    if (typeof token !== "string" || typeof username !== "string") {
      throw new LogServerError(NO_LOG_SERVER, answer.status)
    }
    const lastsMs = typeof expiresInMs === "number" ? expiresInMs : DEFAULT_SESSION_MS
    // A duration is added to the local time, so the server's clock need not agree with this one.
    return { serverUrl, username, token, expiresAtMs: this.#host.nowUnixMs() + lastsMs }
  }

  /**
   * `content` comes last in the object, so it replaces a metadata field of the same name.
   */
  readonly uploadArtifact = async (session: LogServerSession, metadata: Fields, content: unknown) =>
    readFields(await this.#send(session, "/api/artifacts", { ...metadata, content }), "Upload failed.")

  /**
   * Takes two requests: the metadata is posted first and yields an id, then the bytes are put
   * under that id. Without a usable id no bytes are sent.
   */
  readonly uploadLog = async (session: LogServerSession, metadata: Fields, bytes: Uint8Array) => {
    const announced = await this.#send(session, "/api/logs", metadata)
    // Has to come before `readFields`, which would turn the 401 into the general refusal text.
    if (announced.status === 401) {
      throw new LogServerError("Your session expired. Sign in to the log server again.", 401)
    }
    const { id } = await readFields(announced, "The server refused the upload.")
    if (typeof id !== "string" && typeof id !== "number")
      throw new LogServerError(NO_LOG_SERVER, announced.status)
    // The encoding keeps a slash or question mark inside the id from changing the path.
    const uploaded = await this.#send(session, `/api/logs/${encodeURIComponent(id)}/content`, bytes)
    const stored = await readFields(uploaded, "The log did not upload.")
    return { id: stored.id, sizeBytes: stored.sizeBytes }
  }

  /** Puts bytes, and posts anything else as JSON. */
  async #send(
    { serverUrl, token }: { readonly serverUrl: string; readonly token?: string },
    path: string,
    content: Fields | Uint8Array,
  ): Promise<HttpAnswer> {
    // Copying a view yields a buffer with just its own bytes: `subarray(2, 5)` of nine bytes goes
    // out as three, without the rest of the shared buffer.
    const [method, type, body] =
      content instanceof Uint8Array
        ? ["PUT", "application/octet-stream", new Uint8Array(content)]
        : ["POST", "application/json", JSON.stringify(content)]
    // Sign-in passes no token; spreading the resulting `false` adds no header.
    const headers = { "content-type": type, ...(token !== undefined && { authorization: `Bearer ${token}` }) }
    try {
      // Without this `await` a rejected request would leave the method before the `catch` could
      // wrap it.
      return await this.#host.http.request(serverUrl + path, { method, headers, body })
    } catch (failure) {
      return wrapLogServerNetworkError(failure, serverUrl)
    }
  }
}

/**
 * A successful status is not enough: a body that is no JSON, or no record, gives the same error as
 * a wrong address.
 */
async function readFields(answer: HttpAnswer, refusal: string): Promise<Fields> {
  if (!answer.ok) return throwLogServerError(answer, refusal)
  const fields = await answer.json().catch(() => undefined)
  if (!isRecord(fields)) throw new LogServerError(NO_LOG_SERVER, answer.status)
  return fields
}

/** With the server's own words, where it has some. */
export async function throwLogServerError(answer: HttpAnswer, fallback: string): Promise<never> {
  const fields = await answer.json().catch(() => undefined)
  // An empty `error` text counts as none, because `||` then picks the fallback.
  const said = isRecord(fields) && typeof fields.error === "string" && fields.error
  throw new LogServerError(said || fallback, answer.status)
}

/**
 * An error that is already a `LogServerError` keeps its message and status; anything else is
 * reported as unreachable with status 0.
 */
export function wrapLogServerNetworkError(failure: unknown, server: string): never {
  if (failure instanceof LogServerError) throw failure
  throw new LogServerError(
    `Could not reach ${server}. Check the address, that the server is running, and that it allows requests from this page.`,
    0,
  )
}
