// Firmware files come from outside: these sizes keep a hostile one from filling the memory.

const MIB = 1024 * 1024

/** Unpacked, for the main and for the external flash. */
export const MAX_FIRMWARE_IMAGE_BYTES = 16 * MIB
export const MAX_FIRMWARE_FILE_BYTES = 64 * MIB
export const MAX_MANIFEST_DOWNLOAD_BYTES = 16 * MIB
/** It grows with every release: in 2026 it came near 128 MiB. */
export const MAX_MANIFEST_BYTES = 256 * MIB
