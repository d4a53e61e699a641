// Why a web page can't open TCP or UDP by itself, and how it gets there all the same.
import { html, type Markup } from "../../ui/html"

const COMMANDS = [
  ["TCP 目标", "node tools/bridge.mjs --tcp --target-host=192.168.4.1 --target-port=5760 --port=8765"],
  [
    "UDP 目标（由电脑主动连接）",
    "node tools/bridge.mjs --udp-connect --target-host=192.168.4.1 --target-port=14550 --bind-port=14551 --port=8765",
  ],
  ["UDP 监听", "node tools/bridge.mjs --udp-listen --bind-port=14550 --port=8765"],
] as const

export const bridgeHelp = (): Markup => html`
  <details class="help-fold" data-fold="bridge-help">
    <summary>TCP / UDP 怎么连接？</summary>
    <p>最简单的方式是使用桌面版：选择“TCP”或“UDP 客户端”，填写飞控或数传的 IP 地址和端口；数传主动发往电脑时选择“UDP”，填写本地监听端口。</p>
    <p>普通网页不能直接打开 TCP 或 UDP，也不能启动本地程序，需要本地桥接程序或现有的 MAVLink WebSocket 网关：</p>
    <ol>
      <li>让飞控和电脑处于同一网络，记下 IP、端口以及使用 TCP 还是 UDP。</li>
      <li>启动桥接程序，复制它显示的 WebSocket 地址。</li>
      <li>在这里选择 WebSocket，粘贴地址并点击“保存并连接”。</li>
    </ol>
    <details class="help-fold" data-fold="bridge-commands">
      <summary>本地项目用户：桥接命令</summary>
      ${COMMANDS.map(([title, command]) => html`<p>${title}</p><pre><code>${command}</code></pre>`)}
      <p>监听方式下，数传须发往电脑局域网地址的 14550 端口。随后在本页填写 ws://127.0.0.1:8765/ 。按 Ctrl+C 停止桥接。</p>
      <p>内置桥接拒绝公网网页来源。公网 HTTPS 页面需要证书可信、允许该来源的 WSS 网关，否则请使用桌面版。TCP 或 UDP 地址不能填在 WebSocket 一栏。</p>
    </details>
  </details>`
