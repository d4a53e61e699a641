// Stand-ins for what the host finds outside itself: programs of the system, and the product's HTTPS service.
import { execFileSync } from "node:child_process"
import { mkdir, readFile, writeFile } from "node:fs/promises"
import type { RequestListener } from "node:http"
import { createServer } from "node:https"
import { dirname, join } from "node:path"
import { listen } from "../../src/host/web/listen"

export async function standInProgram(path: string, shellScript: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true })
  await writeFile(path, `#!/bin/sh\n${shellScript}\n`, { mode: 0o755 })
}

export type StandInService = {
  readonly origin: string
  /** Makes an application use the service, and trust it. */
  readonly environment: Readonly<Record<string, string>>
  readonly close: () => void
}

/** Its certificate is made anew, in `folder`. */
export async function standInService(folder: string, answer: RequestListener): Promise<StandInService> {
  const [key, certificate] = [join(folder, "key.pem"), join(folder, "certificate.pem")]
  const request = "req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -subj /CN=stand-in"
  const names = ["-addext", "subjectAltName=IP:127.0.0.1", "-keyout", key, "-out", certificate]
  execFileSync("openssl", [...request.split(" "), ...names], { stdio: "ignore" })
  const server = createServer({ key: await readFile(key), cert: await readFile(certificate) }, answer)
  const origin = `https://127.0.0.1:${await listen(server, 0)}`
  return {
    origin,
    environment: { NIMBREL_SERVICE_ORIGIN: origin, NODE_EXTRA_CA_CERTS: certificate },
    close: () => void server.close().closeAllConnections(),
  }
}
