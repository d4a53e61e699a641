import type { Server } from "node:net"

/** Any other name in a request's Host was pointed at this computer by somebody outside. */
export const isLoopbackHost = (host: string | undefined): boolean =>
  /^(localhost|127\.0\.0\.1):\d+$/.test(host ?? "")

/** Listens on a loopback address alone, and returns the port. Port 0 lets the system choose. */
export function listen(server: Server, port: number, address = "127.0.0.1"): Promise<number> {
  return new Promise((resolve, reject) => {
    server.once("error", reject)
    server.listen(port, address, () => {
      server.off("error", reject)
      const bound = server.address()
      if (typeof bound === "object" && bound) resolve(bound.port)
      else reject(new Error("Failed to determine hosted web UI address."))
    })
  })
}

/** So often the system may choose a port that another program has on the other address. */
const MOST_TRIES = 20

/**
 * Holds one port on both loopback addresses. A browser takes "localhost" for either, so whoever had the other one
 * would be asked in our place.
 */
export async function listenOnBoth(server: Server, twin: Server, port: number): Promise<number> {
  for (let tries = 1; ; tries++) {
    const held = await listen(server, port)
    try {
      await listen(twin, held, "::1")
      return held
    } catch (failure) {
      // Without IPv6 nobody can have the other address.
      if (!isTaken(failure)) return held
      await new Promise(done => server.close(done))
      if (port !== 0 || tries === MOST_TRIES) throw failure
    }
  }
}

export const isTaken = (failure: unknown): boolean =>
  failure instanceof Error && "code" in failure && ["EADDRINUSE", "EACCES"].includes(String(failure.code))
