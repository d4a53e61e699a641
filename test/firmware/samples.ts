// Files as ArduPilot's own tools make them, around an image of 301 made-up bytes. Never write them to a board.
import { readFileSync } from "node:fs"
import { fileURLToPath } from "node:url"

export const samplePath = (name: string): string =>
  fileURLToPath(new URL(`../recordings/firmware/${name}`, import.meta.url))
export const sample = (name: string): Buffer => readFileSync(samplePath(name))

/** As the bootloader gets it. */
export const PADDED_IMAGE = Uint8Array.of(...sample("image.bin"), 0xff, 0xff, 0xff)

export const manifestAt = (origin: string): string =>
  String(sample("manifest.json")).replaceAll("https://firmware.example", origin)

/** Whether a flash holds these bytes at its beginning, and is erased everywhere else. */
export const holdsOnly = (flash: Uint8Array, image: Uint8Array): boolean =>
  flash.every((byte, at) => byte === (image[at] ?? 0xff))
