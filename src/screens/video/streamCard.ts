// One stream on the screen: its picture, and the form of its settings.
import {
  MAX_RTSP_LENGTH,
  MAX_STREAM_NAME_LENGTH,
  VIDEO_HEIGHTS,
  VIDEO_WIDTHS,
  type VideoStreamConfig,
} from "../../basics/videoStreamConfig"
import {
  attributes,
  button,
  card,
  checkBox,
  html,
  icon,
  type Markup,
  numberField,
  type TextFieldOptions,
  textField,
} from "../../ui/kit"
import { validateRtspInput } from "./relayAccess"
import { playerPlace } from "./VideoPlayers"

/** What the user has entered and not yet applied. It hides what another window makes of the same field. */
export type StreamDraft = {
  readonly name?: string
  readonly url?: string
  readonly width?: string
  readonly height?: string
  readonly overview?: boolean
  readonly showsAddress?: boolean
}

export function appliedDraft(stream: VideoStreamConfig, draft: StreamDraft): Partial<VideoStreamConfig> {
  const { name, url, width, height, overview } = { ...stream, ...draft }
  return {
    url: validateRtspInput(url.trim()),
    name: name.trim() || "视频流",
    width: Number(width),
    height: Number(height),
    overview,
    enabled: true,
  }
}

export function streamCard(stream: VideoStreamConfig, draft: StreamDraft): Markup {
  const { id, name, url, enabled, width, height } = stream
  const aside = html`
    ${button(enabled ? "停止" : "播放", { "data-action": "play", icon: enabled ? "stop" : "play" })}
    ${button("删除", { "data-action": "remove", look: "bare", "aria-label": "删除视频流" })}`
  return card(
    {
      title: name,
      aside,
      className: "flush video-card",
      attributes: { "data-row": id, style: `width:${width}px` },
    },
    html`
      <div class="video-picture" style="height:${height}px">${playerPlace(stream)}</div>
      <details class="video-settings"${attributes({ open: url === "" })}>
        <summary>${icon("down")}流设置与显示尺寸</summary>
        ${settingsForm({ ...stream, ...draft })}
      </details>`,
  )
}

type Fields = { readonly [Name in keyof StreamDraft]: StreamDraft[Name] | number }

function settingsForm({ name, url, width, height, overview, showsAddress }: Fields): Markup {
  const address = textField({
    "data-field": "url",
    type: showsAddress ? "text" : "password",
    value: url ?? "",
    placeholder: "rtsp://192.168.1.10:554/live",
    maxlength: MAX_RTSP_LENGTH,
    required: true,
  })
  return html`
    <form class="video-form" data-form="stream">
      <label class="video-field wide">名称${textField({ "data-field": "name", value: name ?? "", maxlength: MAX_STREAM_NAME_LENGTH, required: true })}</label>
      <label class="video-field wide">RTSP 地址${address}</label>
      <label class="video-field">画面宽度 · px${sizeField({ "data-field": "width", value: width ?? "", ...VIDEO_WIDTHS })}</label>
      <label class="video-field">画面高度 · px${sizeField({ "data-field": "height", value: height ?? "", ...VIDEO_HEIGHTS })}</label>
      <div class="video-form-end">
        ${checkBox("显示地址", { "data-field": "showsAddress", checked: showsAddress })}
        ${checkBox("在飞行概览显示", { "data-field": "overview", checked: overview })}
        <button class="button accent">应用并播放</button>
      </div>
    </form>`
}

const sizeField = (options: TextFieldOptions): Markup =>
  numberField({ inputmode: "numeric", step: 1, required: true, ...options })
