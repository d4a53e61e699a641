// The parameters of the frame, the motor outputs and the ESC protocols.
import type { MotorReference } from "../../contracts/reference"
import {
  documentedMask,
  isBitSet,
  isListed,
  isOutOfRange,
  NO_VERDICT,
  type Refusal,
  readFeature,
  releaseLine,
  stepProblem,
} from "./featureTable"

/**
 * The group around the alternatives makes ^ and $ apply to each of them; without it they would
 * bind only to the first and the last. Servo numbers run from 1 to 32, without leading zeros.
 */
const MOTOR_IDS = new RegExp(
  `^(?:${[
    "CAN_D[12]_UC_ESC_(?:BM|OF)",
    "FRAME_(?:CLASS|TYPE)",
    "MOT_PWM_(?:MAX|MIN|TYPE)",
    "MOT_SPIN_(?:ARM|MAX|MIN)",
    "MOT_YAW_SV_ANGLE",
    "SERVO_BLH_(?:3DMASK|AUTO|BDMASK|MASK|OTYPE|POLES|RVMASK)",
    "SERVO_DSHOT_(?:ESC|RATE)",
    "SERVO(?:[1-9]|[12]\\d|3[012])_(?:FUNCTION|MAX|MIN|REVERSED|TRIM)",
  ].join("|")})$`,
)

export function lookupMotorReference(id: string, version: string | undefined): MotorReference | undefined {
  const facts = MOTOR_IDS.test(id) ? readFeature(id, releaseLine(version)) : undefined
  return facts && { ...facts.reference, bits: facts.bits, row: facts.row }
}

export function validateMotorValue(
  id: string,
  value: number,
  version: string | undefined,
  allowOutOfRange = false,
): Refusal | typeof NO_VERDICT {
  const reference = lookupMotorReference(id, version)
  const refuse = (reason: string) => `${id}：${reason}`
  // An unknown id and a release that lacks the parameter both end here, so the caller has to tell
  // the symbol from undefined, which means accepted.
  if (!reference) return NO_VERDICT
  if (!Number.isFinite(value)) return refuse("请输入有限数值。")
  if (isOutOfRange(value, reference, allowOutOfRange)) return refuse("超出参数表范围。")
  const { bits, options, step } = reference
  // With bits 0 to 3 documented the mask is 15, so 16 is refused, as are negative numbers and
  // fractions.
  if (bits.length > 0 && !(isBitSet(value) && value <= Number(documentedMask(bits))))
    return refuse("位掩码无效。")
  // The listed spin values are only points of reference.
  if (options.length > 0 && !id.startsWith("MOT_SPIN_") && !isListed(value, options)) {
    return refuse("不在所选版本的枚举中。")
  }
  // Last check: without a documented step the result is undefined, and the value is accepted.
  const offStep = stepProblem(value, step)
  return offStep && refuse(offStep)
}
