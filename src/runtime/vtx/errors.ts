// How reading and storing a band table fails.

/** A file or a text is no band table. */
export class VtxTableFormatError extends Error {}

export class VtxTableLegacyVersionError extends VtxTableFormatError {
  override readonly name = "VtxTableLegacyVersionError"

  constructor() {
    super(
      "This firmware uses the old (version 1) VTX table format, which this version cannot read or write. Update to a build with the upstream VTX table.",
    )
  }
}

export class VtxTableStorageUnavailableError extends Error {
  override readonly name = "VtxTableStorageUnavailableError"

  constructor() {
    super(
      "This autopilot cannot store a custom band table; the default bands are in use. (Only boards with 32 KB of parameter storage can keep one.)",
    )
  }
}
