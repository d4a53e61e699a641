import type { Server } from "node:net"

/** Any other name in a request's Host was pointed at this computer by somebody outside. */
export const isLoopbackHost = (host: string | undefined): boolean =>
  /^(localhost|127\.0\.0\.1):\d+$/.test(host ?? "")

/** Listens on the loopback address alone, and returns the port. Port 0 lets the system choose. */
export function listen(server: Server, port: number): Promise<number> {
  return new Promise((resolve, reject) => {
    server.once("error", reject)
    server.listen(port, "127.0.0.1", () => {
      server.off("error", reject)
      const address = server.address()
      if (typeof address === "object" && address) resolve(address.port)
      else reject(new Error("Failed to determine hosted web UI address."))
    })
  })
}
