// What the update service says about its newest release. A package is run on the strength of this file, so all of
// it is checked, also what is meant for other systems.
import { isRecord } from "../../basics/records"
import { discardDownload, readDownload } from "../web/download"
import { parseVersion } from "./compareSemver"

/**
 * Joined directly between the service origin and a file name, so it must begin and end with a
 * slash.
 */
export const UPDATES_PATH = "/Configurator/updates/"

export type UpdateArtifact = {
  readonly platform: keyof typeof PACKAGES
  readonly arch: "x64" | "arm64" | "universal"
  readonly kind: "portable" | "dmg" | "AppImage"
  /** "releases/<folder>/<name>" */
  readonly file: string
  /**
   * In bytes, a whole number from 1 to 2 ** 31.
   */
  readonly size: number
  /**
   * Exactly 64 lowercase hex digits; the same digest in capitals is refused.
   */
  readonly sha256: string
}

export type UpdateManifest = {
  readonly schema: 1
  readonly version: string
  readonly notes: string
  readonly artifacts: readonly UpdateArtifact[]
}

/**
 * The keys also form the platform type. A new system needs its kind added to UpdateArtifact and
 * its ending to PACKAGE_PATH as well, or its packages are refused.
 */
const PACKAGES = {
  win32: { kind: "portable", ending: ".exe" },
  darwin: { kind: "dmg", ending: ".dmg" },
  linux: { kind: "AppImage", ending: ".AppImage" },
} as const
/**
 * One folder and one name, without percent signs, so encoded dots fail here. Plain ".." would
 * still match, which is why isArtifact looks for it separately.
 */
const PACKAGE_PATH = /^releases\/[\w.-]+\/[\w.-]+\.(exe|dmg|AppImage)$/
const MAX_PACKAGE_BYTES = 2 ** 31
const MAX_NOTES_LENGTH = 8000
const MAX_ARTIFACTS = 12
/**
 * Roomy enough for the longest notes: 8000 Chinese characters take about 24,000 bytes in UTF-8.
 */
const MAX_MANIFEST_BYTES = 65_536
const TIMEOUT_MS = 15_000

export async function fetchUpdateManifest(serviceOrigin: string, http = fetch): Promise<UpdateManifest> {
  // One time limit covers both the wait for the answer and the reading of its body.
  const signal = AbortSignal.timeout(TIMEOUT_MS)
  const response = await http(`${serviceOrigin}${UPDATES_PATH}latest.json`, {
    headers: { "cache-control": "no-cache" },
    credentials: "omit",
    redirect: "error",
    signal,
  })
  if (!response.ok) {
    await discardDownload(response)
    throw new Error(`更新服务器暂不可用（${response.status}）。`)
  }
  if (!response.body) throw new Error("更新清单为空。")
  const bytes = await readDownload(response, {
    maxBytes: MAX_MANIFEST_BYTES,
    tooLarge: "更新清单过大。",
    signal,
  })
  // Broken JSON arrives as undefined, and so fails with the same message as a manifest of the
  // wrong shape.
  return validateUpdateManifest(parseJson(new TextDecoder().decode(bytes)))
}

export function validateUpdateManifest(value: unknown): UpdateManifest {
  // Anything but a record becomes an empty one, whose missing schema is refused below.
  const { schema, version, notes, artifacts } = isRecord(value) ? value : ({} as Record<string, unknown>)
  const hasTexts =
    typeof version === "string" && typeof notes === "string" && notes.length <= MAX_NOTES_LENGTH
  if (schema !== 1 || !hasTexts || !Array.isArray(artifacts) || artifacts.length > MAX_ARTIFACTS) {
    throw new Error("更新清单无效。")
  }
  // The result is dropped; the call is here for the error that it throws.
  parseVersion(version)
  const systems = new Set<string>()
  for (const artifact of artifacts) {
    if (!isArtifact(artifact)) throw new Error("更新包信息无效。")
    // isArtifact has shown the platform to be a key of PACKAGES, but it accepts any known kind, so
    // a win32 package of kind "dmg" gets this far.
    const { kind, ending } = PACKAGES[artifact.platform]
    if (artifact.kind !== kind || !artifact.file.endsWith(ending)) throw new Error("更新包平台不匹配。")
    const system = `${artifact.platform} ${artifact.arch}`
    // With one package for each pair of platform and processor, the choice in pickUpdateArtifact
    // can't depend on their order.
    if (systems.has(system)) throw new Error("更新包重复。")
    systems.add(system)
  }
  return { schema, version, notes, artifacts }
}

/**
 * An exact processor wins over "universal", wherever each stands in the list. Returns undefined if
 * neither exists for the platform.
 */
export function pickUpdateArtifact(
  manifest: UpdateManifest,
  platform: string,
  arch: string,
): UpdateArtifact | undefined {
  const own = manifest.artifacts.filter(artifact => artifact.platform === platform)
  return own.find(artifact => artifact.arch === arch) ?? own.find(artifact => artifact.arch === "universal")
}

function isArtifact(value: unknown): value is UpdateArtifact {
  if (!isRecord(value)) return false
  const { platform, arch, kind, file, size, sha256 } = value
  // Comparing with the listed keys, rather than looking the name up, keeps inherited names such as
  // "toString" from passing as platforms.
  return (
    Object.keys(PACKAGES).some(known => known === platform) &&
    ["x64", "arm64", "universal"].some(known => known === arch) &&
    Object.values(PACKAGES).some(known => known.kind === kind) &&
    typeof file === "string" &&
    PACKAGE_PATH.test(file) &&
    !file.includes("..") &&
    typeof size === "number" &&
    Number.isInteger(size) &&
    size >= 1 &&
    size <= MAX_PACKAGE_BYTES &&
    typeof sha256 === "string" &&
    /^[0-9a-f]{64}$/.test(sha256)
  )
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
