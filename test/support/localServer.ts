// A real HTTP server for the length of one test. Only against one does `fetch` show what it does with a redirect.
import { createServer, type RequestListener } from "node:http"
import { onTestFinished } from "vitest"
import { listen } from "../../src/host/web/listen"

/** Answers its origin. */
export async function localServer(answer: RequestListener): Promise<string> {
  const server = createServer(answer)
  onTestFinished(() => void server.close().closeAllConnections())
  return `http://127.0.0.1:${await listen(server, 0)}`
}

/** Sends every request on to another address, which has `body`. */
export function redirectingServer(body: string, type = "text/plain"): Promise<string> {
  return localServer(({ url }, response) => {
    if (url === "/elsewhere") response.writeHead(200, { "content-type": type }).end(body)
    else response.writeHead(302, { location: "/elsewhere" }).end()
  })
}
