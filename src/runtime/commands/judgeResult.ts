// Some commands tell the user themselves how they ended: one sentence for each result of the vehicle.
import { MAV_RESULT } from "../../protocol/enumerations"
import type { CommandAck } from "./SentCommands"

/**
 * Shares the Map keys with the MAV_RESULT values below, so it must differ from them: a repeated
 * key would replace the earlier sentence.
 */
const CANCELLED = 6

export type ResultTexts = {
  /**
   * Looked up first; a result without an entry falls through to `other`.
   */
  readonly byResult: ReadonlyMap<number, string>
  readonly other: (result: number) => string
  /**
   * Thrown when there is no ack at all, so there is no result to name.
   */
  readonly unanswered: string
}

const { TEMPORARILY_REJECTED, DENIED, UNSUPPORTED, FAILED } = MAV_RESULT

export const MASS_STORAGE_RESULTS: ResultTexts = {
  byResult: new Map([
    [TEMPORARILY_REJECTED, "飞控暂时无法进入大容量存储模式，请稍后重试。"],
    [DENIED, "飞控拒绝进入大容量存储模式，请确认飞控已上锁。"],
    [UNSUPPORTED, "当前固件不支持大容量存储模式，可能未编入此功能。"],
    [FAILED, "进入大容量存储模式失败，请检查飞控反馈。"],
  ]),
  // CANCELLED has no entry above, so a result of 6 ends here and reads "（MAV_RESULT 6）".
  other: result => `大容量存储模式未确认（MAV_RESULT ${result}）。`,
  unanswered: "未收到大容量存储模式确认。",
}

export const FIXED_YAW_RESULTS: ResultTexts = {
  byResult: new Map([
    [TEMPORARILY_REJECTED, "飞控暂时无法校准，请检查 GPS 定位。"],
    [DENIED, "飞控拒绝大机体校准。"],
    [UNSUPPORTED, "当前固件未支持大机体校准。"],
    [FAILED, "大机体校准失败，请检查飞控消息。"],
    [CANCELLED, "大机体校准已取消。"],
  ]),
  other: () => "大机体校准未成功。",
  unanswered: "未收到校准完成确认。",
}

export const FORMAT_STORAGE_RESULTS: ResultTexts = {
  byResult: new Map([
    [TEMPORARILY_REJECTED, "飞控暂时无法执行格式化"],
    [DENIED, "飞控拒绝格式化"],
    [UNSUPPORTED, "此固件不支持存储器格式化"],
    [FAILED, "存储器格式化失败"],
    [CANCELLED, "格式化已取消"],
  ]),
  other: result => `格式化未成功（MAV_RESULT ${result}）`,
  unanswered: "未收到格式化完成确认",
}

/**
 * Stands alone when no ack came and opens the other sentences, so it keeps its own full stop.
 */
const NOT_FORWARDED = "CAN 转发未被飞控确认接受。"

export const CAN_FORWARD_RESULTS: ResultTexts = {
  byResult: new Map([
    [UNSUPPORTED, `${NOT_FORWARDED}当前固件不支持 CAN 转发。`],
    // The answer of every vehicle as it comes from the factory.
    [
      FAILED,
      `${NOT_FORWARDED}请确认飞控有这条总线，且已启用其驱动（CAN_P1_DRIVER / CAN_P2_DRIVER，修改后需重启飞控）。`,
    ],
  ]),
  other: result => `${NOT_FORWARDED}（MAV_RESULT ${result}）`,
  unanswered: NOT_FORWARDED,
}

/** Throws unless the vehicle accepted. */
export function judgeResult(ack: CommandAck | undefined, texts: ResultTexts): void {
  if (!ack) throw new Error(texts.unanswered)
  // Must come before the lookup: no table lists ACCEPTED, so `other` would report a success as a
  // failure.
  if (ack.result === MAV_RESULT.ACCEPTED) return
  throw new Error(texts.byResult.get(ack.result) ?? texts.other(ack.result))
}
