// The host's end of the bridge: a WebSocket on the loopback address. Any web page on the machine could reach it,
// so it opens only to a page of the interface's own origin that knows the secret of its window, and only the
// bridge script in the window's top frame knows that.
import { randomBytes } from "node:crypto"
import { createServer, type IncomingMessage, type Server } from "node:http"
import type { Duplex } from "node:stream"
import { type RawData, type WebSocket, WebSocketServer } from "ws"
import bridgeScript from "../page/installBridge?script"
import { listen } from "../web/listen"
import { answerRequest, type RequestHandlers } from "./answerRequest"
import { BridgeChannel } from "./BridgeChannel"
import type { BridgeSender, BridgeWindow } from "./BridgeSender"
import type { BridgeSettings } from "./BridgeSettings"
import type { BridgeEvents, EventName, PageMessage } from "./requests"

export class BridgeServer {
  readonly #handlers: RequestHandlers
  readonly #server: Server = createServer((_request, response) => response.writeHead(404).end())
  readonly #sockets = new WebSocketServer({ noServer: true, perMessageDeflate: false })
  readonly #windows = new Map<string, BridgeWindow>()
  readonly #senders = new WeakMap<BridgeWindow, BridgeSender>()
  #host = ""

  constructor(handlers: RequestHandlers) {
    this.#handlers = handlers
    this.#server.on("upgrade", (request, socket, head) => this.#admit(request, socket, head))
  }

  async start(): Promise<void> {
    this.#host = `127.0.0.1:${await listen(this.#server, 0)}`
  }

  /** Returns the script that gives the window its bridge. */
  addWindow(window: BridgeWindow): string {
    const secret = randomBytes(32).toString("hex")
    this.#windows.set(secret, window)
    window.onClosed(() => this.#windows.delete(secret))
    const settings: BridgeSettings = {
      name: window.bridge,
      origin: new URL(window.address).origin,
      address: `ws://${this.#host}/`,
      secret,
    }
    return `((bridgeSettings) => {${bridgeScript}\n})(${JSON.stringify(settings)})`
  }

  /** The document that the window showed last, for a service that speaks first. */
  senderOf(window: BridgeWindow): BridgeSender | undefined {
    return this.#senders.get(window)
  }

  #admit(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    // Whoever is refused may break off at any moment. Unheard, that would end the whole host.
    socket.on("error", () => socket.destroy())
    const window = this.#windows.get(request.headers["sec-websocket-protocol"] ?? "")
    const { host, origin } = request.headers
    if (!window || host !== this.#host || origin !== new URL(window.address).origin) {
      socket.end("HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n")
      return
    }
    this.#sockets.handleUpgrade(request, socket, head, connection => this.#serve(connection, window))
  }

  #serve(connection: WebSocket, window: BridgeWindow): void {
    const channel = new BridgeChannel(
      { sendText: text => connection.send(text), sendBytes: bytes => connection.send(bytes) },
      message => void answerRequest(this.#handlers, sender, message as PageMessage, send),
    )
    const send = (message: unknown, lane?: string) => channel.send(message, lane)
    const sender: BridgeSender = {
      window,
      emit: <Name extends EventName>(event: Name, ...args: BridgeEvents[Name]) =>
        send({ event, args }, String(args[0])),
      onGone: listener => connection.once("close", listener),
    }
    this.#senders.set(window, sender)
    connection.on("message", (data, isBinary) => receive(channel, connection, data, isBinary))
    connection.on("error", failure => console.error("The page sent what can't be read:", failure.message))
  }
}

function receive(channel: BridgeChannel, connection: WebSocket, data: RawData, isBinary: boolean): void {
  try {
    if (isBinary) channel.receiveBytes(data as Buffer)
    else channel.receiveText(data.toString())
  } catch (failure) {
    // A page that doesn't keep the rules of the channel is not our page.
    connection.close(1002, String(failure).slice(0, 100))
  }
}
