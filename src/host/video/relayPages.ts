// What the relay answers over plain HTTP: how it is, and how a page in a browser reaches it.
import type { IncomingMessage, ServerResponse } from "node:http"

export type RelayFacts = {
  /** "127.0.0.1:<port>". Any other name is a foreign page that has made its own name lead here. */
  readonly host: string
  readonly url: string
  readonly token: string
  readonly streams: number
  readonly maxStreams: number
}

export function answerRelayRequest(
  facts: RelayFacts,
  request: IncomingMessage,
  response: ServerResponse,
): void {
  response.setHeader("Cache-Control", "no-store")
  response.setHeader("X-Content-Type-Options", "nosniff")
  response.setHeader(
    "Content-Security-Policy",
    "default-src 'none'; style-src 'unsafe-inline'; frame-ancestors 'none'",
  )
  if (request.headers.host !== facts.host) {
    response.writeHead(403).end()
  } else if (request.url === "/healthz") {
    response.writeHead(200, { "Content-Type": "application/json" })
    response.end(JSON.stringify({ ok: true, streams: facts.streams, maxStreams: facts.maxStreams }))
  } else if (request.url === "/" && request.method === "GET") {
    response.writeHead(200, { "Content-Type": "text/html; charset=utf-8" }).end(informationPage(facts))
  } else {
    response.writeHead(404).end()
  }
}

const informationPage = ({ url, token }: RelayFacts): string => `<!doctype html>
<html lang="zh-CN">
<title>Corvane 本地视频中继</title>
<style>
  body { max-width: 640px; margin: 48px auto; padding: 0 16px; font: 14px/1.6 sans-serif; color: #e1e1e1; background: #090908 }
  h1 { font-size: 20px; color: #d5ff40 }
  pre { margin: 4px 0 16px; padding: 8px 12px; border: 1px solid #30312c; border-radius: 6px; user-select: all }
</style>
<h1>本地视频中继已启动</h1>
<p>在 Configurator 视频流模块中填写下列地址与连接码。</p>
<div>中继地址</div><pre>${url}</pre>
<div>连接码（仅在本机使用）</div><pre>${token.replace(/[<>&"']/g, "")}</pre>
<p>保持此程序运行；关闭命令窗口或按 Ctrl+C 停止中继。摄像头地址与画面只经过本机。</p>
</html>`
