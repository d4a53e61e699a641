// Paths in the shape in which they are sent to the vehicle. What a user may open or change is decided by
// remotePathRules.ts.

/** The most bytes that one request carries as a path, or as two paths with a NUL between them. */
const MAVFTP_MAX_PATH_BYTES = 238

export function normalizeRemotePath(path: string): string {
  const trimmed = path.trim()
  return trimmed === "" ? "@SYS" : trimmed.replace(/\/+/g, "/").replace(/(.)\/$/, "$1")
}

export function joinRemotePath(directory: string, name: string): string {
  const base = normalizeRemotePath(directory)
  const inner = name.replace(/^\/+|\/+$/g, "")
  if (inner === "") return base
  return base === "/" ? `/${inner}` : `${base}/${inner}`
}

/** As a request carries them. */
export function encodePaths(...paths: readonly string[]): Uint8Array {
  const bytes = new TextEncoder().encode(paths.join("\0"))
  // A path cut short could name another file.
  if (bytes.length > MAVFTP_MAX_PATH_BYTES)
    throw new Error(`文件路径超过 MAVFTP 的 ${MAVFTP_MAX_PATH_BYTES} 字节限制。`)
  return bytes
}

export const fitsOneRequest = (...paths: readonly string[]): boolean =>
  new TextEncoder().encode(paths.join("\0")).length <= MAVFTP_MAX_PATH_BYTES
