// Two bootloaders are told apart by their length and their fingerprint.
import { bytesToHex } from "@noble/hashes/utils.js"

export type ImageDescriptor = { readonly byteLength: number; readonly sha256: string }

export async function describeFirmwareImage(
  bytes: Uint8Array,
  sha256: (bytes: Uint8Array<ArrayBuffer>) => Promise<Uint8Array>,
): Promise<ImageDescriptor> {
  return { byteLength: bytes.length, sha256: bytesToHex(await sha256(new Uint8Array(bytes))) }
}

export function describeBootloaderImage(bytes: Uint8Array): Promise<ImageDescriptor> {
  return describeFirmwareImage(bytes, async copy => {
    // Browsers keep it from pages that come over plain HTTP.
    const subtle = globalThis.crypto?.subtle
    if (!subtle) {
      throw new Error("SHA-256 is unavailable: this environment has no WebCrypto subtle implementation.")
    }
    return new Uint8Array(await subtle.digest("SHA-256", copy))
  })
}
