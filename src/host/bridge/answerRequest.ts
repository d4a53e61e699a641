// Finds the service that answers a request of the page, and sends its answer or its failure back. A service
// checks the sender and the arguments by itself: their types hold only for a page that means well.
import type { BridgeSender } from "./BridgeSender"
import type { BridgeRequests, HostMessage, PageMessage, RequestName } from "./requests"

export type RequestHandlers = {
  readonly [Name in RequestName]?: (
    sender: BridgeSender,
    ...args: Parameters<BridgeRequests[Name]>
  ) => ReturnType<BridgeRequests[Name]>
}

export async function answerRequest(
  handlers: RequestHandlers,
  sender: BridgeSender,
  { request, id, args }: PageMessage,
  send: (message: HostMessage, lane?: string) => Promise<void>,
): Promise<void> {
  const handler = Object.hasOwn(handlers, request) ? handlers[request as RequestName] : undefined
  const answer = id ?? 0
  let message: HostMessage
  if (!handler) {
    message = { answer, error: `No handler registered for "${request}".`, unknownRequest: true }
  } else {
    try {
      const value = await (handler as (sender: BridgeSender, ...args: readonly unknown[]) => unknown)(
        sender,
        ...args,
      )
      message = value === undefined ? { answer } : { answer, value }
    } catch (failure) {
      message = { answer, error: failure instanceof Error ? failure.message : String(failure) }
    }
  }
  if (id !== undefined) await send(message)
}
