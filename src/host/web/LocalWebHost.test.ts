/*
 * Starts a real host on a scratch site and asks it over HTTP. Each file contains its own name, so
 * the body of an answer tells which file was served. The tests share one host, and the port test
 * stops and replaces it, so `ask` reads the address anew at each call. That test must leave a
 * running host behind for whatever follows.
 */
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { get } from "node:http"
import { createServer } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import { type LocalWebHost, startLocalWebHost } from "./LocalWebHost"
import { listen } from "./listen"

let folder: string
let host: LocalWebHost
/**
 * Each start gets the same port file, kept outside the site's folder; this is how a restart can
 * find its earlier port.
 */
const start = () =>
  startLocalWebHost({ contentRoot: join(folder, "site"), serviceOrigin: "" }, join(folder, "port.json"))

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "corvane-web-"))
  await mkdir(join(folder, "site/assets"), { recursive: true })
  // secret.js lies beside the site's folder, where "/../secret.js" would reach it if the host let
  // paths climb out.
  const files = ["secret.js", "site/index.html", "site/icon.svg", "site/board-H743Wing.png"]
  for (const name of [...files, "site/assets/main-BxT3_k9Q.js"]) {
    await writeFile(join(folder, name), name)
  }
  await writeFile(join(folder, "site/assets/gps-receiver.png"), "site/assets/gps-receiver.png")
  host = await start()
})
afterAll(async () => {
  await host.close()
  await rm(folder, { recursive: true, force: true })
})

const YEAR = "public, max-age=31536000, immutable"
const INDEX = ["site/index.html", "text/html; charset=utf-8", "no-cache"]

// Only a hashed name within assets may be kept for a year. "receiver" has the eight characters of
// a hash but no capital or digit, and "H743Wing" would fit but lies outside assets. The name of
// 300 letters is too long for common file systems, and still gets the index instead of an error.
test.each([
  ["/", ...INDEX],
  ["/index.html?demoMotion=off", ...INDEX],
  ["/no/such/file", ...INDEX],
  ["/assets", ...INDEX],
  ["/../secret.js", ...INDEX],
  [`/${"a".repeat(300)}`, ...INDEX],
  ["/icon.svg", "site/icon.svg", "image/svg+xml", "no-cache"],
  [
    "/assets/main-BxT3_k9Q.js?x",
    "site/assets/main-BxT3_k9Q.js",
    "application/javascript; charset=utf-8",
    YEAR,
  ],
  ["/assets/gps-receiver.png", "site/assets/gps-receiver.png", "image/png", "no-cache"],
  ["/board-H743Wing.png", "site/board-H743Wing.png", "image/png", "no-cache"],
])("answers %s with %s", async (path, body, type, cache) => {
  const answer = await ask(path)
  expect([answer.body, answer.headers["content-type"], answer.headers["cache-control"]]).toEqual([
    body,
    type,
    cache,
  ])
})

const ASKED = { "x-feedback-device": "1" }
// The header is needed but not enough: with it set, a foreign origin or another host name still
// gets 403.
test.each([
  ["the interface", "/feedback-device", ASKED, 200],
  ["a page that can't set the header", "/feedback-device", {}, 403],
  ["a page of another origin", "/feedback-device", { ...ASKED, origin: "http://localhost:80" }, 403],
  ["a map's page", "/feedback-device", { ...ASKED, host: "localhost:80" }, 403],
  ["a name that leads here from outside", "/feedback-device", { ...ASKED, host: "evil.example:80" }, 403],
])("gives the computer's facts to %s or not", async (_name, path, headers, status) => {
  expect((await ask(path, headers)).status).toBe(status)
})

// The port in the name doesn't matter, but the whole name does: beginning with "localhost" is not
// enough.
test.each([
  ["localhost:80", 200],
  ["evil.example:80", 403],
  ["localhost.evil.example:80", 403],
])("answers under the name %s with %i", async (name, status) => {
  expect((await ask("/", { host: name })).status).toBe(status)
})

test("comes back to its port, even after another program had it for a while", async () => {
  const port = Number(new URL(host.url).port)
  const restart = async () => {
    await host.close()
    host = await start()
    return Number(new URL(host.url).port)
  }
  expect(await restart()).toBe(port)
  await host.close()
  // Whoever has only the other loopback address would be asked for the map pages, which "localhost" serves.
  for (const address of ["127.0.0.1", "::1"]) {
    const other = createServer()
    // Takes the port on one loopback address only, which must be enough to make the host move
    // elsewhere.
    await listen(other, port, address)
    host = await start()
    expect(Number(new URL(host.url).port)).not.toBe(port)
    // The host must hold its new port on both addresses, so a second listener fails on either one.
    await expect(listen(createServer(), Number(new URL(host.url).port), address)).rejects.toThrow(
      "EADDRINUSE",
    )
    await host.close()
    await new Promise(resolve => other.close(resolve))
  }
  host = await start()
  // The ports used in between must not have replaced the first one for good.
  expect(await restart()).toBe(port)
})

/** Sends the path as it is; fetch would tidy it up first. */
function ask(path: string, headers: Record<string, string> = {}) {
  return new Promise<{ status: number | undefined; headers: NodeJS.Dict<string | string[]>; body: string }>(
    (resolve, reject) => {
      const request = get(
        { host: "127.0.0.1", port: new URL(host.url).port, path, headers },
        async response => {
          const body = (await response.toArray()).join("")
          resolve({ status: response.statusCode, headers: response.headers, body })
        },
      )
      request.on("error", reject)
    },
  )
}
