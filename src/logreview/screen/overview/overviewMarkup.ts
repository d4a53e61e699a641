// The cards of the overview: the log in figures, its replay, and its events.
import type { LogEvent, OpenedLog, TimeRange } from "../../../contracts/logReview"
import { formatDecimal3 } from "../../../ui/charts/numbers"
import { button, card, html, type Markup, pagedTable, reading, selectField, slider } from "../../../ui/kit"
import { captioned, ROWS_PER_PAGE, renderDecodeWarnings, searchField } from "../frameMarkup"
import { ATTITUDE_AREA } from "./AttitudeReplay"

/**
 * Seconds of the log per second of real time: at 5, a tick after 100 ms moves the cursor by 0.5 s.
 */
const SPEEDS = [1, 2, 5, 10].map(value => ({ value, label: `${value}×` }))

/**
 * A snapshot for one drawing, gathered by the tab from the frame and the `Replay`. Between
 * drawings the cursor moves on without it.
 */
export type ReplayState = {
  readonly range: TimeRange
  readonly cursorTime: number
  readonly playing: boolean
  readonly speed: number
}

/**
 * Shared by the slider's first rendering and by the later updates of its readout, so that the
 * format cannot differ between them.
 */
export const cursorText = (time: number): string => `${formatDecimal3(time)} s`

export function keyFigures(log: OpenedLog): Markup {
  return html`
    <section class="card lr-figures">
      <div class="readings">
        ${reading("日志时长", formatDecimal3(log.duration), { unit: "s" })}
        ${reading("解析记录", log.messages.toLocaleString())}
        ${reading("消息 / 实例", log.groups.length)}
        ${reading("参数", log.parameters.length)}
      </div>
      ${renderDecodeWarnings(log)}
      ${log.firmware.length > 0 && html`<p class="lr-quiet">${log.firmware.join(" · ")}</p>`}
    </section>`
}

/**
 * The slider spans the chosen time range, not the whole log. Its id and that of the play button
 * are what the tab's event handlers listen for, so they must change together. A log of zero
 * duration has nothing to play, and its button is disabled.
 */
export function replayCard(log: OpenedLog, { range, cursorTime, playing, speed }: ReplayState): Markup {
  return card(
    { title: "飞行回放", icon: "play", className: "lr-replay" },
    html`
      <div class="lr-toolbar">
        ${button(playing ? "暂停" : "播放", { id: "lr-play", look: "primary", icon: playing ? "pause" : "play", disabled: log.duration === 0 })}
        ${captioned("速度", selectField(SPEEDS, { id: "lr-speed", value: speed, "aria-label": "速度" }))}
        ${slider({ id: "lr-cursor", "aria-label": "回放时间游标", min: range.start, max: range.end, step: 0.01, value: cursorTime, text: cursorText(cursorTime) })}
      </div>`,
  )
}

export function trackAndAttitude({ tracks }: OpenedLog, trackIndex: number): Markup {
  // The value of an option is the position in `tracks`, not the GPS instance: instances 0 and 2
  // get the values 0 and 1. Without tracks one placeholder stands at 0, the index that a reset
  // chooses, so the field still has a matching option.
  const sources = tracks.length
    ? tracks.map(({ instance }, value) => ({ value, label: `GPS ${instance}` }))
    : [{ value: 0, label: "无有效 GPS" }]
  const source = selectField(sources, { id: "lr-track-source", value: trackIndex, "aria-label": "轨迹来源" })
  // The canvas and the attitude area leave here empty. The tab's `paint` finds them by their ids
  // once the markup stands in the page.
  return html`
    <div class="lr-pair">
      ${card(
        {
          title: "GPS 离线轨迹",
          icon: "map",
          aside: captioned("轨迹来源", source),
          className: "flush lr-chart",
        },
        html`<canvas id="lr-track" data-island data-height="300" role="img" aria-label="GPS 离线轨迹"></canvas>`,
      )}
      ${card({ title: "姿态 HUD / ATT", icon: "gyro", className: "flush" }, ATTITUDE_AREA)}
    </div>`
}

/**
 * Expects events that are already filtered by range and search. `search` only fills the field
 * again and `page` picks the part of the list to show.
 */
export function eventsCard(events: readonly LogEvent[], search: string, page: number): Markup {
  const aside = html`
    ${searchField("lr-event-search", search, "搜索日志事件", "搜索事件、模式、错误")}
    ${button("导出事件 CSV", { id: "lr-export-events", look: "bare", icon: "download" })}`
  return card(
    { title: "消息与事件", icon: "list", aside, className: "flush lr-records" },
    pagedTable(events, {
      name: "events",
      label: "消息与事件",
      columns: [
        { title: "时间 / s", width: "110px" },
        { title: "类型", kind: "code", width: "90px" },
        { title: "原始记录" },
      ],
      page,
      size: ROWS_PER_PAGE,
      whenEmpty: "此区间没有匹配事件",
      // The button carries the time unrounded, while its label is formatted for reading, so a
      // click moves the cursor to the exact moment. An event without a time gets a dash and no
      // button, as there is nowhere to go.
      row: ({ time, type, text }, index) => ({
        key: String(index),
        cells: [
          time === null
            ? "—"
            : html`<button type="button" class="lr-link" data-event-time="${time}">${formatDecimal3(time)}</button>`,
          type,
          text,
        ],
      }),
    }),
  )
}
