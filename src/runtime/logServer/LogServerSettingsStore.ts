// Remembers the log server and the user's name for good, and the session until the tab closes. The password is
// never stored. A storage that is missing or refuses costs the memory, nothing else.
import { isRecord } from "../../basics/records"
import type { LogServerSession } from "./LogServerClient"

export type SavedLogServer = Pick<LogServerSession, "serverUrl" | "username">

type TextStorage = Pick<Storage, "getItem" | "setItem" | "removeItem">

/**
 * The storages are reached through functions, so that an exception on mere access is raised inside
 * the `try` of `#use`.
 */
export type LogServerStoreHost = {
  readonly available: () => boolean
  readonly local: () => TextStorage
  readonly session: () => TextStorage
  readonly nowUnixMs: () => number
}

const SERVER_KEY = "nimbrel:log-server"
const SESSION_KEY = "nimbrel:log-server-session"

export class LogServerSettingsStore {
  readonly #host: LogServerStoreHost

  constructor(host: LogServerStoreHost) {
    this.#host = host
  }

  /**
   * A record that lacks either text counts as nothing saved.
   */
  readonly loadLogServerSettings = (): SavedLogServer | undefined => {
    const { serverUrl, username } = this.#read("local", SERVER_KEY)
    return typeof serverUrl === "string" && typeof username === "string" ? { serverUrl, username } : undefined
  }

  /**
   * Picks the two fields by name, because `saveLogServerSession` passes a whole session and its
   * token must not reach the lasting storage.
   */
  readonly saveLogServerSettings = ({ serverUrl, username }: SavedLogServer): void => {
    this.#use("local", storage => storage.setItem(SERVER_KEY, JSON.stringify({ serverUrl, username })))
  }

  readonly loadLogServerSession = (): LogServerSession | undefined => {
    const { serverUrl, username, token, expiresAtMs } = this.#read("session", SESSION_KEY)
    const hasTexts =
      typeof serverUrl === "string" && typeof username === "string" && typeof token === "string"
    if (!hasTexts || typeof expiresAtMs !== "number") return undefined
    // A session that ends exactly now has expired: with `expiresAtMs` 10 it loads at 9 and is
    // removed at 10.
    if (expiresAtMs > this.#host.nowUnixMs()) return { serverUrl, username, token, expiresAtMs }
    this.clearLogServerSession()
    return undefined
  }

  /**
   * The two writes fail independently, so a refusing session storage doesn't stop the server and
   * name from being saved.
   */
  readonly saveLogServerSession = (session: LogServerSession): void => {
    this.#use("session", storage => storage.setItem(SESSION_KEY, JSON.stringify(session)))
    this.saveLogServerSettings(session)
  }

  readonly clearLogServerSession = (): void => {
    this.#use("session", storage => storage.removeItem(SESSION_KEY))
  }

  /**
   * A missing key parses as `null` and broken JSON throws inside `#use`; both come out as an empty
   * record, so callers can destructure without a check.
   */
  #read(kind: "local" | "session", key: string): Readonly<Record<string, unknown>> {
    const stored: unknown = this.#use(kind, storage => JSON.parse(storage.getItem(key) ?? "null"))
    return isRecord(stored) ? stored : {}
  }

  #use<Result>(kind: "local" | "session", action: (storage: TextStorage) => Result): Result | undefined {
    try {
      return this.#host.available() ? action(this.#host[kind]()) : undefined
    } catch {
      return undefined
    }
  }
}
