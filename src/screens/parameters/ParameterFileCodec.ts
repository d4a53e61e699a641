// How the parameter table reads and writes files.
import type { RuntimeSnapshot } from "../../contracts/vehicle"
import {
  type ImportExclusionCategory,
  isInternalUseOnlyParameter,
  parameterImportExclusionCategory,
} from "../../parameters/backup/importExclusion"
import type { ParameterBackup } from "../../parameters/backup/ParameterBackup"
import { parameterBackupTools as tools } from "../../runtime/libraryTools"

export type ParameterFileFormat = "json" | "parm"

export type ParameterFileCodec = {
  /**
   * What it hands back is what `createParameterBackup` also makes, so a text from `export` can be
   * read in again through here.
   */
  readonly parse: (text: string) => ParameterBackup
  /** Why a parameter should not travel to another vehicle; nothing when it may. */
  readonly exclusion: (id: string) => string | undefined
  readonly export: (
    snapshot: RuntimeSnapshot,
    ids: ReadonlySet<string>,
    format: ParameterFileFormat,
  ) => string
}

/**
 * Typed as a record over the whole union, so a new category without a label fails to compile.
 */
const CATEGORY_LABELS: Readonly<Record<ImportExclusionCategory, string>> = {
  "stream-rates": "数传速率",
  mission: "任务参数",
  calibration: "传感器校准",
  identity: "本机与地面站编号",
  board: "板载硬件",
}

export function createParameterFileCodec(): ParameterFileCodec {
  return {
    parse: tools.parseParameterBackup,
    // The firmware's own values are asked about first, so an id that also falls into a category
    // still gets that reason. Without a category the `&&` passes `undefined` on.
    exclusion: id => {
      if (isInternalUseOnlyParameter(id)) return "固件内部值"
      const category = parameterImportExclusionCategory(id)
      return category && CATEGORY_LABELS[category]
    },
    export: (snapshot, includeParamIds, format) => {
      const backup = tools.createParameterBackup(snapshot, {}, { includeParamIds })
      // The formats part here; both are written from one backup, cut to the same ids.
      return format === "json"
        ? tools.serializeParameterBackup(backup)
        : tools.serializeParameterBackupAsParm(backup)
    },
  }
}
