// The serial ports of this machine as the host lists them, the likeliest flight controller first.
import type { NativeSerialPortInfo } from "../../../contracts/desktop"
import type { SerialPortEntry } from "../operations"

export async function listDesktopPorts(): Promise<readonly SerialPortEntry[]> {
  const list = globalThis.nimbrelDesktop?.listSerialPorts
  // An older desktop program may show a newer page.
  if (!list) throw new Error("请更新桌面端以启用串口列表。")
  return describeDesktopPorts(await list())
}

export function describeDesktopPorts(ports: readonly NativeSerialPortInfo[]): readonly SerialPortEntry[] {
  const inOrder = new Intl.Collator(undefined, { numeric: true, sensitivity: "base" })
  return ports
    .toSorted((a, b) => rank(a) - rank(b) || inOrder.compare(a.path, b.path))
    .map(port => ({ id: port.path, label: [port.path, productName(port)].filter(Boolean).join(" · ") }))
}

/** Only a port on USB has a vendor id. */
export async function isUsbPort(path: string): Promise<boolean> {
  const ports = await globalThis.nimbrelDesktop?.listSerialPorts().catch(() => [])
  return ports?.some(port => port.path === path && port.vendorId !== undefined) ?? false
}

function rank({ friendlyName, manufacturer }: NativeSerialPortInfo): number {
  const words = [friendlyName, manufacturer].filter(Boolean).join(" ")
  if (/\bmavlink\b/i.test(words)) return 0
  return /ardupilot/i.test(words) ? 1 : 2
}

/** Windows puts the port's path behind the name once more: "ArduPilot (COM3)". */
function productName({ friendlyName, manufacturer }: NativeSerialPortInfo): string {
  return (friendlyName || manufacturer || "").replace(/\(COM\d+\).*$/, "").trim()
}
