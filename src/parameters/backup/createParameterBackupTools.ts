// Everything that can be done with parameter backups, over one clock.
import { buildParametersFromBackup, deriveDraftValuesFromParameterBackup } from "./compareBackup"
import {
  type BackupSource,
  createParameterBackup,
  type ParameterBackupAppInfo,
  type ParameterBackupOptions,
} from "./ParameterBackup"
import { parseParameterBackup } from "./parseBackup"
import {
  serializeParameterBackup,
  serializeParameterBackupAsParams,
  serializeParameterBackupAsParm,
} from "./serializeBackup"

export type ParameterToolsHost = {
  /**
   * Milliseconds since the Unix epoch, as the Date constructor takes them.
   */
  readonly nowUnixMs: () => number
  /** A new id that begins with the prefix. */
  readonly nextId: (prefix: string) => string
}

/**
 * Needs only the clock of the host. The functions that don't depend on the time are handed on
 * unchanged, and the frozen object keeps callers from replacing one.
 */
export const createParameterBackupTools = ({ nowUnixMs }: Pick<ParameterToolsHost, "nowUnixMs">) =>
  Object.freeze({
    createParameterBackup: (
      snapshot: BackupSource,
      app?: ParameterBackupAppInfo,
      options?: ParameterBackupOptions,
    ) => createParameterBackup(nowUnixMs(), snapshot, app, options),
    // The time matters only for text files, which get the moment of reading as exportedAt; a JSON
    // backup keeps the one it was saved with.
    parseParameterBackup: (text: string) => parseParameterBackup(nowUnixMs(), text),
    serializeParameterBackup,
    serializeParameterBackupAsParm,
    serializeParameterBackupAsParams,
    deriveDraftValuesFromParameterBackup,
    buildParametersFromBackup,
  })
