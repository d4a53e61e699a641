// The band table's file, as a service of the connected vehicle.
import type { BlobFileHost, VtxDomain, VtxTable } from "../../contracts/services"
import { MavftpRequestError, MavftpUploadRejectedError } from "../../parameters/mavftp/errors"
import { createDefaultVtxTable } from "./bands"
import { VtxTableStorageUnavailableError } from "./errors"
import { decodeVtxTable, encodeVtxTable, VTX_TABLE_PATH } from "./tableBlob"

/**
 * Both writers go through one `writeVtxTable`, so an upload fails in the same way for an edited
 * table and for the default one.
 */
export const createVtxDomain = ({ remoteFiles, appendStatusEntry }: BlobFileHost): VtxDomain => {
  async function writeVtxTable(table: VtxTable): Promise<void> {
    try {
      await remoteFiles.uploadRemoteFile(VTX_TABLE_PATH, encodeVtxTable(table), { overwrite: true })
    } catch (error) {
      // Errors of another class pass unchanged. A refusal is unwrapped to its cause, or becomes
      // the storage error when that cause is a request error.
      if (!(error instanceof MavftpUploadRejectedError)) throw error
      // Only a refusal tells that the table was not stored. After silence nobody knows.
      throw error.cause instanceof MavftpRequestError ? new VtxTableStorageUnavailableError() : error.cause
    }
    appendStatusEntry("info", `Uploaded VTX table over MAVFTP (${table.bands.length} bands).`)
  }

  return {
    // A failed download and a file that does not decode both give undefined, so a caller can't
    // tell a missing table from a damaged one.
    readVtxTable: () =>
      remoteFiles
        .readRemoteFile(VTX_TABLE_PATH)
        .then(decodeVtxTable)
        .catch(() => undefined),
    writeVtxTable,
    // The table is returned only once its upload has succeeded; otherwise the promise rejects.
    async restoreDefaultVtxTable() {
      const table = createDefaultVtxTable()
      await writeVtxTable(table)
      return table
    },
  }
}
