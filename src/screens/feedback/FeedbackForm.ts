// The feedback that the user is writing. It stays as long as the page does, also while another screen is shown, and
// is cleared only once the service has confirmed it. Until something is changed, every try carries the same number,
// so that the service can tell a repeated delivery from a new one.

import { ListenerSet } from "../../basics/ListenerSet"
import type { SnapshotSource } from "../../contracts/pages"
import type { FeedbackDeviceInfo } from "./deviceInfo"

export type LogKind = "log" | "telemetry"

export type Feedback = {
  readonly message: string
  readonly contact: string
  readonly include: Readonly<Record<LogKind | "device", boolean>>
  readonly files: Partial<Readonly<Record<LogKind, File>>>
}

export type FeedbackSnapshot = Feedback & { readonly busy: boolean; readonly status: string }

export type FeedbackPorts = {
  /** Missing where no service is set. */
  readonly address: string | undefined
  readonly collectDeviceInfo: () => Promise<FeedbackDeviceInfo>
  readonly send?: typeof fetch
  readonly newId?: () => string
}

const LOG_KINDS: readonly LogKind[] = ["log", "telemetry"]
const WITH_FILES_MS = 30 * 60 * 1000
const WITHOUT_FILES_MS = 20_000

const BLANK: Feedback = {
  message: "",
  contact: "",
  include: { log: false, telemetry: false, device: false },
  files: {},
}

export class FeedbackForm implements SnapshotSource<FeedbackSnapshot> {
  readonly #ports: FeedbackPorts
  readonly #listeners = new ListenerSet<void>()
  #snapshot: FeedbackSnapshot = { ...BLANK, busy: false, status: "" }
  #submissionId: string | undefined
  #device: FeedbackDeviceInfo | undefined

  constructor(ports: FeedbackPorts) {
    this.#ports = ports
  }

  /** There is somewhere to send it to. */
  get canSend(): boolean {
    return this.#ports.address !== undefined
  }

  readonly getSnapshot = (): FeedbackSnapshot => this.#snapshot
  readonly subscribe = (listener: () => void): (() => void) => this.#listeners.add(listener)

  write(change: Partial<Pick<Feedback, "message" | "contact">>): void {
    this.#change(change)
  }

  include(what: LogKind | "device", on: boolean): void {
    const { include, files } = this.#snapshot
    const { [what as LogKind]: _dropped, ...others } = files
    this.#change({ include: { ...include, [what]: on }, files: on ? files : others })
  }

  attach(kind: LogKind, file: File | undefined): void {
    const { [kind]: _replaced, ...others } = this.#snapshot.files
    this.#change({ files: file ? { ...others, [kind]: file } : others })
  }

  async submitFeedback(): Promise<void> {
    const { message, include, files, busy } = this.#snapshot
    const { address } = this.#ports
    if (busy || address === undefined) return
    if (message.trim() === "") return this.#publish({ status: "请填写反馈内容。" })
    if (LOG_KINDS.some(kind => include[kind] && !files[kind])) {
      return this.#publish({ status: "请为每个勾选的日志选项选择文件。" })
    }
    this.#publish({ busy: true, status: "正在提交…" })
    try {
      const status = await this.#send(address)
      this.#publish({ status })
    } catch {
      this.#publish({ status: "未能确认提交结果，请检查网络后重试。" })
    } finally {
      this.#publish({ busy: false })
    }
  }

  async #send(address: string): Promise<string> {
    const { message, contact, include, files } = this.#snapshot
    this.#submissionId ??= (this.#ports.newId ?? (() => crypto.randomUUID()))()
    if (include.device) this.#device ??= await this.#ports.collectDeviceInfo()
    const record = JSON.stringify({
      id: this.#submissionId,
      message,
      contact,
      ...(include.device && { device: this.#device }),
    })
    const attached = LOG_KINDS.flatMap(kind =>
      include[kind] && files[kind] ? [[kind, files[kind]] as const] : [],
    )
    const reply = await (this.#ports.send ?? fetch)(address, {
      method: "POST",
      credentials: "omit",
      signal: AbortSignal.timeout(attached.length > 0 ? WITH_FILES_MS : WITHOUT_FILES_MS),
      ...(attached.length > 0
        ? { body: multipart(record, attached) }
        : { body: record, headers: { "Content-Type": "application/json" } }),
    })
    if (reply.status === 413) return "所选日志过大，请减少文件后重试。"
    const answer: { readonly receipt?: unknown; readonly error?: unknown } | null = await reply.json()
    if (!reply.ok || typeof answer?.receipt !== "string") {
      return typeof answer?.error === "string" ? answer.error : "提交失败，请稍后重试。"
    }
    this.#change(BLANK)
    this.#device = undefined
    return `反馈已提交，编号 ${answer.receipt}`
  }

  /** The user has changed something: the next try is a new submission. */
  #change(change: Partial<Feedback>): void {
    this.#submissionId = undefined
    this.#publish({ ...change, status: "" })
  }

  #publish(change: Partial<FeedbackSnapshot>): void {
    this.#snapshot = { ...this.#snapshot, ...change }
    this.#listeners.tell()
  }
}

function multipart(record: string, files: readonly (readonly [name: string, file: File])[]): FormData {
  const form = new FormData()
  form.append("metadata", record)
  for (const [name, file] of files) form.append(name, file)
  return form
}
