// The one line above every page that tells how things stand. The first row that applies is shown.
import type { Tone } from "../../ui/parts/layout"
import { explainFailure } from "../link/explainFailure"
import type { LinkState } from "../link/linkState"

export type NoticeFacts = {
  /** A receiver wizard ended without giving arming back. */
  readonly armingBlocked: boolean
  /** Motors were told to stop, and the vehicle doesn't answer. */
  readonly motorsMayTurn: boolean
  /** A log or a recording of the link could not be saved, and waits for the user. */
  readonly recordingUnsaved: boolean
  readonly link: LinkState
  /** The vehicle shows its storage as a disk: its own words. */
  readonly massStorage: string
  /** Why the last connect failed, and why the last disconnect was refused. */
  readonly failure: string
  readonly refusal: string
  /** The link is up, but the vehicle has said nothing for some seconds. */
  readonly silent: boolean
  /** The vehicle is back after a restart that it never heard of. */
  readonly restartMissed: boolean
  /** The names of the pages that could not be loaded. */
  readonly brokenPages: readonly string[]
  readonly labelsFailed: boolean
  /** Why the parameters' reference could not be loaded. Without it no parameter can be changed. */
  readonly referenceFailure: string
}

export type NoticeLine = { readonly tone: Tone; readonly title: string; readonly text: string }

type Row = readonly [applies: (facts: NoticeFacts) => boolean, line: (facts: NoticeFacts) => NoticeLine]

const ROWS: readonly Row[] = [
  [
    facts => facts.motorsMayTurn,
    () => ({
      tone: "warning",
      title: "电机可能仍在转动",
      text: "停止指令未获确认。请勿靠近，必要时断开动力电池。",
    }),
  ],
  [
    facts => facts.massStorage !== "",
    facts => ({ tone: "pending", title: "大容量存储模式", text: facts.massStorage }),
  ],
  [facts => facts.refusal !== "", facts => ({ tone: "warning", title: "未断开连接", text: facts.refusal })],
  [
    facts => facts.link === "restarting",
    () => ({ tone: "pending", title: "飞控正在重启", text: "请稍候，连接将自动恢复。" }),
  ],
  [
    facts => facts.link === "connecting",
    () => ({ tone: "pending", title: "正在建立连接", text: "正在等待飞控应答。可在右上方取消连接。" }),
  ],
  [
    // The button is ready again after a moment; whoever looked away still finds the reason.
    facts => facts.link === "failed" || (facts.link === "offline" && facts.failure !== ""),
    facts => ({
      tone: "warning",
      title: "连接失败",
      text:
        explainFailure(facts.failure) || "点击连接失败按钮立即复位，或等待 3 秒自动恢复。请检查端口后重试。",
    }),
  ],
  [
    facts => facts.link === "connected" && facts.restartMissed,
    () => ({ tone: "warning", title: "飞控没有重启", text: "重启命令没有送达。请再次重启。" }),
  ],
  [
    // The vehicle stays so without the link. That the link is lost also stands in the status bar.
    facts => facts.armingBlocked,
    () => ({
      tone: "warning",
      title: "飞控仍暂停解锁",
      text: "重启飞控后恢复；连接时也可在“接收机”页恢复。",
    }),
  ],
  [
    facts => facts.recordingUnsaved,
    () => ({
      tone: "warning",
      title: "日志未保存",
      text: "数据已保留。请打开“日志记录”页重试保存。",
    }),
  ],
  [
    facts => facts.link === "lost",
    () => ({
      tone: "warning",
      title: "连接意外断开",
      text: "遥测已停止。重新连接并确认飞控身份后恢复显示。",
    }),
  ],
  [
    facts => facts.link === "connected" && facts.silent,
    () => ({
      tone: "warning",
      title: "数据已过期",
      text: "会话仍连接，已停止显示旧遥测值，正在等待新的有效数据。",
    }),
  ],
  [
    facts => facts.brokenPages.length > 0,
    facts => ({
      tone: "warning",
      title: "页面加载失败",
      text: `${facts.brokenPages.join("、")}。其他页面不受影响，请重新打开软件后重试。`,
    }),
  ],
  [
    facts => facts.referenceFailure !== "",
    facts => ({
      tone: "warning",
      title: "参数说明加载失败",
      text: `暂不能修改参数，请重新打开软件后重试。（${facts.referenceFailure}）`,
    }),
  ],
  [
    facts => facts.labelsFailed,
    () => ({
      tone: "plain",
      title: "译文读取失败",
      text: "已回退到原始字段名称；遥测数据与可选字段不受影响。",
    }),
  ],
]

export function noticeFor(facts: NoticeFacts): NoticeLine | undefined {
  return ROWS.find(([applies]) => applies(facts))?.[1](facts)
}
