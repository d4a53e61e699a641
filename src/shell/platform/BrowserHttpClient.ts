// One HTTP request from the page. The caller's signal may live much longer than the request, so it is listened to
// only until the answer has been read.

export type HttpOptions = {
  readonly method?: string
  readonly headers?: Readonly<Record<string, string>>
  readonly body?: string | Uint8Array
  /**
   * Without a signal, `fetch` is given none and the request can't be aborted by the caller.
   */
  readonly signal?: AbortSignal
}

export type HttpResponseView = Pick<Response, "ok" | "status" | "statusText" | "json" | "text"> & {
  readonly body:
    | { readonly getReader: () => Pick<ReadableStreamDefaultReader<Uint8Array>, "read" | "releaseLock"> }
    | undefined
}

export class BrowserHttpClient {
  async request(url: string, { signal, body, ...options }: HttpOptions = {}): Promise<HttpResponseView> {
    // `fetch` hears only this controller. Its one tie to the caller's signal is `forward`, which
    // can be cut when the request is over.
    const own = new AbortController()
    // Passes the reason on, so the failure carries what the caller gave.
    const forward = () => own.abort(signal?.reason)
    const stopForwarding = () => signal?.removeEventListener("abort", forward)
    // A signal that has already aborted sends no further event, so it is forwarded at once.
    if (signal?.aborted) forward()
    else signal?.addEventListener("abort", forward, { once: true })
    try {
      const response = await fetch(url, {
        ...options,
        ...(body !== undefined && { body: typeof body === "string" ? body : new Uint8Array(body) }),
        ...(signal && { signal: own.signal }),
      })
      // The listener outlives the headers, because an abort must still stop the reading of the
      // body. It goes when `json` or `text` settles, or when a reader is released, so a caller
      // should end with one of these.
      return responseView(response, stopForwarding)
    } catch (failure) {
      stopForwarding()
      throw failure
    }
  }
}

function responseView(response: Response, onRead: () => void): HttpResponseView {
  const { ok, status, statusText, body } = response
  return {
    ok,
    status,
    statusText,
    json: () => response.json().finally(onRead),
    text: () => response.text().finally(onRead),
    body: body ? { getReader: () => readerView(body.getReader(), onRead) } : undefined,
  }
}

function readerView(reader: ReadableStreamDefaultReader<Uint8Array>, onReleased: () => void) {
  return {
    read: () => reader.read(),
    releaseLock() {
      reader.releaseLock()
      onReleased()
    },
  }
}
