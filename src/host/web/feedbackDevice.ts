// Facts about the computer that the user may attach to a feedback message. Only the interface itself gets them:
// a foreign page can neither send the header nor hide its origin, and map pages are served under another name.
import type { IncomingMessage, ServerResponse } from "node:http"
import { arch, cpus, release, totalmem, type } from "node:os"

export function serveFeedbackDeviceInfo(request: IncomingMessage, response: ServerResponse): void {
  const { host, origin, "x-feedback-device": asked } = request.headers
  const isOurs =
    request.method === "GET" &&
    host === `127.0.0.1:${request.socket.localPort}` &&
    asked === "1" &&
    (origin === undefined || origin === `http://${host}`)
  if (!isOurs) {
    response.writeHead(403).end()
    return
  }
  response.writeHead(200, { "content-type": "application/json", "cache-control": "no-store" })
  response.end(JSON.stringify(deviceFacts()))
}

function deviceFacts(): Readonly<Record<string, string>> {
  const processors = cpus()
  const model = processors[0]?.model.trim()
  return {
    os: `${type()} ${release()}`,
    cpu: arch(),
    ...(model !== undefined && { model }),
    cores: String(processors.length),
    memory: (totalmem() / 1024 ** 3).toFixed(1),
  }
}
