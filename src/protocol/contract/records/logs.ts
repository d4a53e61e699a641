// What becomes of a flight log: its analysis, and its upload.

import {
  booleanSchema,
  enumSchema,
  listSchema,
  nullableSchema,
  numberSchema,
  strictObjectSchema,
} from "../schema"
import { ArtifactDescriptor } from "./artifacts"
import { ContractError, ContractErrors } from "./errors"
import { Identifier, MeasurementUnit, NamedMeasurement } from "./scalars"
import { TaskProgress } from "./tasks"

/**
 * Each point needs two numbers, so a gap in a series is shown by leaving the point out, not by
 * null. The bound of 1000000 points holds for each series, not for the result. Suggestions can
 * propose numbers only, and give their reason as a key, not as text.
 */
export const AnalysisResult = strictObjectSchema({
  taskId: Identifier,
  analysisKind: Identifier,
  source: ArtifactDescriptor,
  series: listSchema(
    strictObjectSchema({
      id: Identifier,
      xUnit: MeasurementUnit,
      yUnit: MeasurementUnit,
      points: listSchema(strictObjectSchema({ x: numberSchema(), y: numberSchema() }), 1000000),
    }),
    1024,
  ),
  metrics: listSchema(NamedMeasurement, 4096),
  suggestions: listSchema(
    strictObjectSchema({ parameterId: Identifier, value: numberSchema(), reasonKey: Identifier }),
    4096,
  ),
  warnings: ContractErrors,
})

/**
 * Phase, progress and error belong to each queue entry, so one failed upload does not mark the
 * others. A null error is accepted in any phase, "failed" included.
 */
export const UploadSessionSnapshot = strictObjectSchema({
  uploadSessionId: Identifier,
  provider: Identifier,
  signedIn: booleanSchema(),
  credentialId: nullableSchema(Identifier),
  queue: listSchema(
    strictObjectSchema({
      artifact: ArtifactDescriptor,
      phase: enumSchema(["pending", "uploading", "succeeded", "failed", "cancelled"]),
      progress: TaskProgress,
      error: nullableSchema(ContractError),
    }),
    10000,
  ),
})

/**
 * Read signedOut for the outcome; receiving this record does not by itself mean that the session
 * has ended.
 */
export const SignOutResult = strictObjectSchema({ uploadSessionId: Identifier, signedOut: booleanSchema() })
