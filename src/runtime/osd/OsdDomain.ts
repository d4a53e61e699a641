// The file of the display's shorthands, as a service of the connected vehicle.
import type { BlobFileHost, OsdDomain } from "../../contracts/services"
import { decodeOsdShorthand, encodeOsdShorthand, MAX_SHORTHANDS, OSD_SHORTHAND_PATH } from "./shorthandBlob"

export const createOsdDomain = ({ remoteFiles, appendStatusEntry }: BlobFileHost): OsdDomain => ({
  // A failed transfer and a malformed file both end as undefined, so the caller cannot tell them
  // apart.
  readOsdShorthand: () =>
    remoteFiles
      .readRemoteFile(OSD_SHORTHAND_PATH)
      .then(decodeOsdShorthand)
      .catch(() => undefined),

  async writeOsdShorthand(table) {
    await remoteFiles.uploadRemoteFile(OSD_SHORTHAND_PATH, encodeOsdShorthand(table), { overwrite: true })
    // The encoder cuts the table at the same limit, so 20 given entries are reported as 16.
    const count = Math.min(table.entries.length, MAX_SHORTHANDS)
    appendStatusEntry("info", `Uploaded OSD shorthand table over MAVFTP (${count} entries).`)
  },
})
