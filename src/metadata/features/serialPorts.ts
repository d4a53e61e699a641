// The parameters of the serial ports. The table also explains OSD_TYPE and VTX_ENABLE, which the screen sets
// along with some protocols, but leaves judging them to others.
import type { SerialReference } from "../../contracts/reference"
import {
  documentedMask,
  isListed,
  isOutOfRange,
  NO_VERDICT,
  type Refusal,
  readFeature,
  releaseLine,
} from "./featureTable"

const SERIAL_IDS =
  /^(?:BRD_SER[1-8]_RTSCTS|SERIAL0_(?:BAUD|PROTOCOL)|SERIAL[1-9]_(?:BAUD|OPTIONS|PROTOCOL)|SERIAL_PASS(?:1|2|TIMO)|OSD_TYPE|VTX_ENABLE)$/
/** What the check judges. A port that the table lacks is refused, not passed on. */
const JUDGED = /^(?:SERIAL\d+_(?:PROTOCOL|BAUD|OPTIONS)|SERIAL_PASS(?:1|2|TIMO)|BRD_SER\d+_RTSCTS)$/
/** The largest value that the vehicle's 32-bit word holds. */
const MAX_OPTIONS = 2147483647

export function lookupSerialReference(id: string, version: string | undefined): SerialReference | undefined {
  const facts = SERIAL_IDS.test(id) ? readFeature(id, releaseLine(version)) : undefined
  return facts && version !== undefined ? { ...facts.reference, version, bits: facts.bits } : undefined
}

export function validateSerialValue(
  id: string,
  value: number,
  version: string | undefined,
  currentValue?: number,
  allowOutOfRange = false,
): Refusal | typeof NO_VERDICT {
  if (!JUDGED.test(id)) return NO_VERDICT
  const refuse = (reason: string) => `${id}：${reason}`
  if (!releaseLine(version)) return refuse("参数参考版本无效。")
  const reference = lookupSerialReference(id, version)
  if (!reference) return refuse("参数表未收录。")
  if (!Number.isSafeInteger(value)) return refuse("必须为整数。")
  if (reference.bits.length > 0) {
    if (value < 0 || value > MAX_OPTIONS) return refuse("位掩码无效。")
    const undocumented = ~Number(documentedMask(reference.bits))
    const changed = value ^ (currentValue ?? 0)
    return (changed & undocumented) === 0 ? undefined : refuse("不能改变未收录的选项位。")
  }
  // Baud codes are an offer: the firmware takes any rate.
  if (id.endsWith("_BAUD") || id === "SERIAL_PASSTIMO") {
    return isOutOfRange(value, reference, allowOutOfRange) ? refuse("超出参数表范围。") : undefined
  }
  return isListed(value, reference.options) ? undefined : refuse("不在所选版本的枚举中。")
}
