// The worker's entry: hands every message to the analyst, and the analyst's replies back.
import type { LogReviewReply, LogReviewRequest } from "../../contracts/logReview"
import { LogAnalyst } from "./LogAnalyst"

/** The part of a worker's global object that is used here; the page's types know only windows. */
type WorkerScope = {
  postMessage: (reply: LogReviewReply, moved: Transferable[]) => void
  onmessage: ((event: MessageEvent<LogReviewRequest>) => void) | null
}

const scope = globalThis as unknown as WorkerScope
const analyst = new LogAnalyst((reply, moved) => scope.postMessage(reply, moved))
let lastAnswer = Promise.resolve()
scope.onmessage = ({ data }) => {
  // One request at a time, in the order in which they came.
  lastAnswer = lastAnswer.then(() => analyst.handle(data))
}
