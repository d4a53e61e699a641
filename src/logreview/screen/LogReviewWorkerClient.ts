// The page's end of one worker: numbered requests, and a promise for each answer.
import type {
  LogReviewArguments,
  LogReviewKind,
  LogReviewReply,
  LogReviewRequest,
  LogReviewValue,
} from "../../contracts/logReview"

/** The part of a worker that is used here, so that tests can bring one without a thread. */
export type LogWorker = Pick<Worker, "terminate" | "onerror" | "onmessageerror"> & {
  onmessage: ((event: MessageEvent<LogReviewReply>) => void) | null
  postMessage: (request: LogReviewRequest, moved: Transferable[]) => void
}

/** From 0 to 1. */
export type ReportShare = (share: number) => void

type Pending = {
  readonly resolve: (value: unknown) => void
  readonly reject: (reason: Error) => void
  readonly report: ReportShare | undefined
}

export const WORKER_FAILED = "日志处理线程异常，请重新打开文件。"

export function startLogWorker(): LogWorker {
  return new Worker(new URL("../engine/worker.ts", import.meta.url), { type: "module" })
}

export class LogReviewWorkerClient {
  readonly #worker: LogWorker
  readonly #pending = new Map<number, Pending>()
  #sequence = 0
  /** Why it was closed. */
  #closed: string | undefined

  /** `onFailure` hears of a worker that died by itself. */
  constructor(worker: LogWorker, onFailure?: () => void) {
    const fail = () => {
      if (this.#closed !== undefined) return
      this.close(WORKER_FAILED)
      onFailure?.()
    }
    this.#worker = worker
    worker.onmessage = ({ data }) => this.#receive(data)
    worker.onerror = fail
    worker.onmessageerror = fail
  }

  /** `moved`: buffers that go over to the worker and can no longer be read here. */
  call<Kind extends LogReviewKind>(
    kind: Kind,
    args: LogReviewArguments<Kind>,
    moved: Transferable[] = [],
    report?: ReportShare,
  ): Promise<LogReviewValue<Kind>> {
    if (this.#closed !== undefined) return Promise.reject(new Error(this.#closed))
    const id = ++this.#sequence
    return new Promise((resolve, reject) => {
      this.#pending.set(id, { resolve: resolve as Pending["resolve"], reject, report })
      try {
        this.#worker.postMessage({ id, kind, args } as LogReviewRequest, moved)
      } catch (error) {
        this.#pending.delete(id)
        reject(error)
      }
    })
  }

  /** Ends the worker at once. Whoever still waits is told the reason. */
  close(reason = "操作已取消。"): void {
    if (this.#closed !== undefined) return
    this.#closed = reason
    this.#worker.terminate()
    const waiting = [...this.#pending.values()]
    this.#pending.clear()
    for (const { reject } of waiting) reject(new Error(reason))
  }

  #receive(reply: LogReviewReply): void {
    const pending = this.#pending.get(reply.id)
    if (!pending) return
    if ("progress" in reply) {
      const { completed, total } = reply.progress
      pending.report?.(total ? completed / total : 0)
      return
    }
    this.#pending.delete(reply.id)
    if ("error" in reply && reply.error) pending.reject(new Error(reply.error))
    else pending.resolve("value" in reply ? reply.value : undefined)
  }
}
