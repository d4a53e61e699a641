/*
 * Checks address handling, the client and the settings store. The client talks through
 * `BrowserHttpClient` to a small HTTP server on this machine, which picks its answer by path and
 * token. The store works on two maps in place of the browser's storages, so a test can look at
 * what was written where. Both get a clock from the test, which makes expiry times exact.
 */
import { createServer } from "node:http"
import { expect, onTestFinished, test } from "vitest"
import { listen } from "../../host/web/listen"
import { BrowserHttpClient } from "../../shell/platform/BrowserHttpClient"
import { LogServerClient, normalizeLogServerUrl } from "./LogServerClient"
import { LogServerSettingsStore } from "./LogServerSettingsStore"

// The pairs sit on both sides of the private ranges, and the last two only begin like a private
// address.
test.each([
  [" logs.example.com/a// ", "https://logs.example.com/a"],
  ["LOCALHOST:8080", "http://LOCALHOST:8080"],
  ["192.168.1.2:81/logs", "http://192.168.1.2:81/logs"],
  ["172.31.0.1", "http://172.31.0.1"],
  ["172.32.0.1", "https://172.32.0.1"],
  ["10.example.com", "https://10.example.com"],
  ["10.0.0.1.example.com", "https://10.0.0.1.example.com"],
])("%s means %s", (text, address) => {
  expect(normalizeLogServerUrl(text)).toBe(address)
})

test("signs in and uploads, and says why not", async () => {
  const server = createServer(async (request, response) => {
    const body = Buffer.concat(await request.toArray())
    const answer = (status: number, fields: object) => response.writeHead(status).end(JSON.stringify(fields))
    if (request.url === "/api/login") {
      // Comparing the raw text shows that the name was trimmed and lowered while the password kept
      // its leading space.
      const isKnown = String(body) === '{"username":"pilot","password":" Secret"}'
      return isKnown ? answer(200, { token: "t", username: "Pilot" }) : answer(403, { error: "Who?" })
    }
    if (request.headers.authorization !== "Bearer t") return answer(401, {})
    // Only the content request gets its byte count back; for the announcement `sizeBytes` is
    // `false`, which the client doesn't read.
    const isContent = `${request.method} ${request.url}` === "PUT /api/logs/7/content"
    return answer(200, { id: "7", sizeBytes: isContent && body.length })
  })
  onTestFinished(() => void server.close())
  // Port 0 lets the system choose a free one.
  const address = `127.0.0.1:${await listen(server, 0)}`
  const { login, uploadLog } = new LogServerClient({ http: new BrowserHttpClient(), nowUnixMs: () => 5 })

  const session = await login(address, " PILOT ", " Secret")
  // The server names no duration, so the default applies: 5 + 86,400,000 = 86,400,005.
  expect(session).toEqual({
    serverUrl: `http://${address}`,
    username: "Pilot",
    token: "t",
    expiresAtMs: 86_400_005,
  })
  // The view covers three of nine bytes, so a size of 9 would mean that the whole underlying
  // buffer was sent.
  expect(await uploadLog(session, {}, new Uint8Array(9).subarray(2, 5))).toEqual({ id: "7", sizeBytes: 3 })
  await expect(uploadLog({ ...session, token: "old" }, {}, Uint8Array.of(1))).rejects.toThrow(
    "Your session expired. Sign in to the log server again.",
  )
  await expect(login(address, "pilot", "")).rejects.toMatchObject({ message: "Who?", status: 403 })
  // Expects no listener on port 1, so there is no answer to take a status from.
  await expect(login("localhost:1", "", "")).rejects.toMatchObject({ name: "LogServerError", status: 0 })
})

test("keeps the token out of the lasting storage, and forgets it when it expires", () => {
  const [local, session] = [new Map<string, string>(), new Map<string, string>()]
  const storage = (texts: Map<string, string>) => () => ({
    getItem: (key: string) => texts.get(key) ?? null,
    setItem: (key: string, text: string) => void texts.set(key, text),
    removeItem: (key: string) => void texts.delete(key),
  })
  let now = 9
  const host = {
    available: () => true,
    local: storage(local),
    session: storage(session),
    nowUnixMs: () => now,
  }
  const store = new LogServerSettingsStore(host)
  store.saveLogServerSession({ serverUrl: "a", username: "b", token: "secret", expiresAtMs: 10 })
  // The whole content is compared, so a token or expiry time that slipped in would fail here.
  expect([...local.values()]).toEqual(['{"serverUrl":"a","username":"b"}'])
  expect(store.loadLogServerSession()?.token).toBe("secret")
  // Reaches the expiry time exactly, which must already count as expired and empty the storage.
  now = 10
  expect([store.loadLogServerSession(), session.size]).toEqual([undefined, 0])
})
