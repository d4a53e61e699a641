// Stands in for the vehicle link until that is built: it offers what will be offered, and every attempt ends
// with a clear sentence.
import type { ConnectionOperations, LinkKind } from "./operations"

const KINDS: readonly (readonly [LinkKind, string])[] = [
  ["tcp", "TCP"],
  ["udp", "UDP"],
  ["udpout", "UDP 客户端"],
  ["websocket", "WebSocket"],
  ["demo", "模拟连接 · 多旋翼"],
  ["demo-plane", "模拟连接 · 固定翼"],
]

const refuse = () => Promise.reject(new Error("此版本还不能连接飞控。"))

export const absentConnection: ConnectionOperations = {
  connectionRevision: 0,
  transports: () => KINDS,
  connect: refuse,
  disconnect: () => Promise.resolve(),
  runtimeSnapshot: () => undefined,
  serialPorts: async () => (await globalThis.nimbrelDesktop?.listSerialPorts())?.map(toEntry) ?? [],
  setSerialPageActive: () => {},
  serialName: () => "",
  savedSerialNames: () => [],
  takeSerialNamingPrompt: () => false,
  renameSerial: () => {},
  identifySerial: refuse,
  bindSerial: refuse,
  selectSerial: () => {},
}

const toEntry = ({ path, friendlyName }: { readonly path: string; readonly friendlyName?: string }) => ({
  id: path,
  label: friendlyName ? `${path} · ${friendlyName}` : path,
})
