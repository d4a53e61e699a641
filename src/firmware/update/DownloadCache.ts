// Files that were fetched, by their address: trying again, or another way, needs no second download.
import { MAX_FIRMWARE_FILE_BYTES } from "../images/limits"

const CACHE_BYTES = 128 * 1024 * 1024

export class DownloadCache {
  /** The oldest first. */
  readonly #files = new Map<string, Uint8Array>()

  get size(): { readonly count: number; readonly bytes: number } {
    return {
      count: this.#files.size,
      bytes: [...this.#files.values()].reduce((sum, file) => sum + file.length, 0),
    }
  }

  get(address: string): Uint8Array | undefined {
    return this.#files.get(address)
  }

  add(address: string, file: Uint8Array): void {
    if (file.length > MAX_FIRMWARE_FILE_BYTES) return
    for (const oldest of this.#files.keys()) {
      if (this.size.bytes + file.length > CACHE_BYTES) this.#files.delete(oldest)
    }
    this.#files.set(address, file)
  }

  clear(): void {
    this.#files.clear()
  }
}
