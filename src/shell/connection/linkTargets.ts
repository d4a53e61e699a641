// Reads the addresses that the connection form made (see normalizeLinkAddress) into what a socket needs.

export type UdpTarget =
  | { readonly localPort: number }
  | { readonly remoteHost: string; readonly remotePort: number }
  | Record<string, never>

export type TcpTarget = { readonly host: string; readonly port: number }

/** ":14550" listens; "host:14550" speaks first. An address that can't be read leaves everything open. */
export function parseUdpTarget(text: string): UdpTarget {
  const address = splitAddress(text)
  if (address) return address.port === undefined ? {} : { remoteHost: address.host, remotePort: address.port }
  const localPort = readPort(text.trim().replace(/^:/, ""))
  return localPort === undefined ? {} : { localPort }
}

export function parseTcpTarget(text: string): TcpTarget | undefined {
  const address = splitAddress(text)
  return address?.port === undefined ? undefined : { host: address.host, port: address.port }
}

/** Brackets part an IPv6 address from its port. Whoever opens a socket knows it without them. */
export const withoutBrackets = (host: string): string => host.replace(/^\[(.*)\]$/, "$1")

/** The last colon parts host and port: an IPv6 address has more of them. */
function splitAddress(
  text: string,
): { readonly host: string; readonly port: number | undefined } | undefined {
  const address = text.trim()
  const colon = address.lastIndexOf(":")
  if (colon < 1) return undefined
  return { host: address.slice(0, colon), port: readPort(address.slice(colon + 1)) }
}

function readPort(text: string): number | undefined {
  const port = Number.parseInt(text, 10)
  return Number.isNaN(port) ? undefined : port
}
