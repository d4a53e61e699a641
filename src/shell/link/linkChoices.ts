// What the list of link kinds offers. On the desktop every serial port is a choice of its own, and a chosen
// port stays chosen while it is unplugged.
import type { LinkKind, LinkSettings, SerialPortEntry } from "../connection/operations"

export type LinkChoice = { readonly value: string; readonly label: string; readonly disabled?: boolean }

export type PortListing = {
  readonly ports: readonly SerialPortEntry[]
  /** Why the last listing failed; empty when it didn't. */
  readonly error: string
  readonly listed: boolean
}

const PORT_PREFIX = "serial:"
const NETWORK_KINDS: ReadonlySet<string> = new Set(["tcp", "udp", "udpout", "websocket"])

export const isDesktopPort = (choice: string): boolean => choice.startsWith(PORT_PREFIX)
const portPath = (choice: string): string => choice.slice(PORT_PREFIX.length)
export const kindOf = (choice: string): LinkKind => (isDesktopPort(choice) ? "serial" : (choice as LinkKind))
/** These need an address before their first connect. */
export const needsAddress = (choice: string): boolean => NETWORK_KINDS.has(choice)

/** `listing` is missing in a browser, where ports are granted one by one instead. */
export function linkChoices(
  kinds: readonly (readonly [string, string])[],
  listing: PortListing | undefined,
  chosen: string,
): readonly LinkChoice[] {
  const links = kinds.map(([value, label]) => ({ value, label }))
  if (!listing) return links
  const ports = listing.ports.map(({ id, label }) => ({ value: PORT_PREFIX + id, label }))
  const extra: LinkChoice[] = []
  if (isDesktopPort(chosen) && !ports.some(port => port.value === chosen)) {
    extra.push({ value: chosen, label: `${portPath(chosen)} · 端口不可用`, disabled: true })
  }
  if (ports.length === 0) {
    const label = listing.error || (listing.listed ? "未发现串口" : "正在读取串口…")
    extra.push({ value: "", label, disabled: true })
  }
  return [...extra, ...ports, ...links]
}

/** The choice that stands after the list has changed. Nothing is chosen before the first listing is in. */
export function settledChoice(
  choices: readonly LinkChoice[],
  listing: PortListing | undefined,
  chosen: string,
): string {
  if (chosen && choices.some(choice => choice.value === chosen)) return chosen
  if (listing && !listing.listed) return ""
  return choices.find(choice => !choice.disabled)?.value ?? ""
}

/** What goes to `connect`: the fields that the user saved for this choice, and the port itself. */
export function settingsFor(choice: string, saved: LinkSettings | undefined): LinkSettings {
  return isDesktopPort(choice) ? { ...saved, path: portPath(choice) } : { ...saved }
}

export function sameListing(before: PortListing, ports: readonly SerialPortEntry[]): boolean {
  const seen = (list: readonly SerialPortEntry[]) => JSON.stringify(list.map(({ id, label }) => [id, label]))
  return before.listed && before.error === "" && seen(before.ports) === seen(ports)
}
