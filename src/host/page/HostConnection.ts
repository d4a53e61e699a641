// The page's end of the bridge: sends requests to the host, matches the answers to them and passes the host's
// events on. There is one connection per document. When it breaks, the host has ended, and it stays broken.
import { BridgeChannel } from "../bridge/BridgeChannel"
import type { BridgeSettings } from "../bridge/BridgeSettings"
import type {
  BridgeEvents,
  BridgeRequests,
  EventName,
  HostMessage,
  PageMessage,
  RequestName,
} from "../bridge/requests"

const HOST_ENDED = "桌面主进程已退出，请重新打开桌面应用。"
const HOST_WITHOUT_LOGS =
  "桌面主进程尚未更新，请完全退出并重新打开桌面应用后再选择目录或下载日志。仅刷新页面无法加载新的目录接口。"

type Pending = {
  readonly name: RequestName
  readonly resolve: (value: never) => void
  readonly reject: (failure: Error) => void
}
type Listeners = { readonly [Name in EventName]: Set<(...args: BridgeEvents[Name]) => void> }

export class HostConnection {
  readonly #channel: BridgeChannel
  readonly #pending = new Map<number, Pending>()
  readonly #listeners: Listeners = {
    socketFrame: new Set(),
    socketStatus: new Set(),
    updatePrompt: new Set(),
    flashProgress: new Set(),
  }
  #lastId = 0
  #ended = false

  constructor({ address, secret }: BridgeSettings) {
    // A browser offers no other field of its first request to a script.
    const socket = new WebSocket(address, secret)
    socket.binaryType = "arraybuffer"
    const early: (string | Uint8Array<ArrayBuffer>)[] = []
    const send = (data: string | Uint8Array<ArrayBuffer>) => {
      if (socket.readyState === WebSocket.CONNECTING) early.push(data)
      else socket.send(data)
    }
    this.#channel = new BridgeChannel({ sendText: send, sendBytes: send }, message =>
      this.#receive(message as HostMessage),
    )
    socket.onopen = () => {
      for (const data of early.splice(0)) socket.send(data)
    }
    socket.onmessage = ({ data }) => {
      if (typeof data === "string") this.#channel.receiveText(data)
      else this.#channel.receiveBytes(new Uint8Array(data))
    }
    socket.onclose = () => this.#end()
  }

  readonly request = <Name extends RequestName>(
    name: Name,
    ...args: Parameters<BridgeRequests[Name]>
  ): ReturnType<BridgeRequests[Name]> => {
    const answer = new Promise<never>((resolve, reject) => {
      if (this.#ended) return reject(new Error(HOST_ENDED))
      this.#lastId += 1
      this.#pending.set(this.#lastId, { name, resolve, reject })
      this.#send({ request: name, id: this.#lastId, args })
    })
    return answer as ReturnType<BridgeRequests[Name]>
  }

  /** Expects no answer. */
  notify<Name extends RequestName>(name: Name, ...args: Parameters<BridgeRequests[Name]>): void {
    if (!this.#ended) this.#send({ request: name, args })
  }

  readonly on = <Name extends EventName>(
    name: Name,
    listener: (...args: BridgeEvents[Name]) => void,
  ): (() => void) => {
    // A function of its own, so that the same listener can be added twice and removed once.
    const own = (...args: BridgeEvents[Name]) => listener(...args)
    this.#listeners[name].add(own)
    return () => this.#listeners[name].delete(own)
  }

  #send(message: PageMessage): void {
    // What concerns one socket must not change places.
    const lane = message.request.startsWith("socket.") ? String(message.args[0]) : undefined
    void this.#channel.send(message, lane)
  }

  #receive(message: HostMessage): void {
    if ("event" in message) this.#emit(message.event, message.args as never)
    else this.#settle(message)
  }

  #settle(message: Exclude<HostMessage, { readonly event: EventName }>): void {
    const pending = this.#pending.get(message.answer)
    this.#pending.delete(message.answer)
    if ("error" in message) {
      const isOutdated = message.unknownRequest && pending?.name.startsWith("logs.")
      pending?.reject(new Error(isOutdated ? HOST_WITHOUT_LOGS : message.error))
    } else {
      pending?.resolve(message.value as never)
    }
  }

  #emit<Name extends EventName>(name: Name, args: BridgeEvents[Name]): void {
    for (const listener of [...this.#listeners[name]]) {
      try {
        listener(...args)
      } catch (failure) {
        // One listener that fails must not keep the bytes from the others.
        reportError(failure)
      }
    }
  }

  #end(): void {
    this.#ended = true
    for (const { reject } of this.#pending.values()) reject(new Error(HOST_ENDED))
    this.#pending.clear()
  }
}
