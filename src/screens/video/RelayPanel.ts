// The folding card about the relay. On the desktop it tells how a browser on the same machine reaches the host's
// relay; in a browser the user enters just that.
import type { VideoBridge } from "../../contracts/desktop"
import { button, foldCard, html, type Markup, textField } from "../../ui/kit"
import type { ScreenActions, ScreenEvents } from "../../ui/screen"
import {
  isRelayOffered,
  loadVideoRelaySettings,
  RELAY_DOWNLOAD,
  saveVideoRelaySettings,
  type VideoRelaySettings,
} from "./relayAccess"

export type RelayPanel = {
  readonly markup: () => Markup
  readonly on: ScreenEvents
  readonly actions: ScreenActions
}

export function desktopRelayPanel(bridge: VideoBridge): RelayPanel {
  let endpoint: VideoRelaySettings | undefined
  let showsToken = false
  const fields = ({ url, token }: VideoRelaySettings) => html`
    <div class="video-relay">
      <label class="video-field">中继地址${textField({ value: url, readonly: true })}</label>
      <label class="video-field">连接码${textField({ value: token, type: showsToken ? "text" : "password", readonly: true })}</label>
      ${button("显示 / 隐藏连接码", { id: "video-show-token" })}
    </div>`
  return {
    markup: () =>
      foldCard(
        { key: "relay", title: "桌面本地中继" },
        html`<div class="video-relay-line"><p>可将此中继用于同机网页版。</p>${button("显示连接信息", { id: "video-show-relay" })}</div>`,
        endpoint && fields(endpoint),
      ),
    on: {},
    actions: {
      "click #video-show-relay": async () => {
        endpoint = await bridge.endpoint()
      },
      "click #video-show-token": () => {
        showsToken = !showsToken
      },
    },
  }
}

export function browserRelayPanel(redraw: () => void): RelayPanel {
  let draft = loadVideoRelaySettings()
  let status = ""
  let isOffered = false
  void isRelayOffered().then(offered => {
    isOffered = offered
    redraw()
  })
  return {
    markup: () =>
      foldCard(
        { key: "relay", title: "本地视频中继", open: loadVideoRelaySettings().token === "" },
        html`
          <div class="video-relay-line">
            <p>启动同机中继，填写其连接信息；浏览器询问时允许访问本地网络。</p>
            ${isOffered && html`<a href="${RELAY_DOWNLOAD}" download>下载本地中继（Windows x64）</a>`}
          </div>
          <form class="video-relay" id="video-relay-form">
            <label class="video-field">中继地址${textField({ name: "url", value: draft.url, required: true })}</label>
            <label class="video-field">连接码${textField({ name: "token", value: draft.token, type: "password", required: true })}</label>
            <button class="button">应用中继连接</button>
            <span role="status">${status}</span>
          </form>`,
      ),
    on: {
      "input #video-relay-form input": field => {
        draft = { ...draft, [field.getAttribute("name") ?? ""]: field.value }
        status = ""
      },
    },
    actions: {
      "submit #video-relay-form": (_form, event) => {
        event.preventDefault()
        saveVideoRelaySettings({ ...draft, url: draft.url.trim() })
        status = "已应用"
      },
    },
  }
}
