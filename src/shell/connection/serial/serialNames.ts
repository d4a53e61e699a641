// A browser's serial ports have no names of their own, so the user gives them some. A name is kept with the
// port's USB ids, and comes back by itself only where no mix-up is possible.
import { readStoredJson, writeStored } from "../../../ui/pageStorage"

export type SavedSerialName = {
  readonly id: string
  /** 1 to 64 characters. */
  readonly name: string
  /** Two ports of the same make have the same one. */
  readonly signature: string
}

const STORAGE_KEY = "corvane:serial-interface-names:v1"
const MOST_SAVED = 100
const LONGEST_NAME = 64

export function serialSignature(port: SerialPort): string {
  const { usbVendorId, usbProductId, bluetoothServiceClassId } = port.getInfo()
  return [usbVendorId, usbProductId, bluetoothServiceClassId].join(":")
}

/** Gives each port without a name the one that can only be its own. */
export function matchSavedSerialNames<Port extends object>(
  ports: readonly Port[],
  saved: readonly SavedSerialName[],
  portNames: WeakMap<Port, SavedSerialName>,
  signatureOf: (port: Port) => string,
): void {
  for (const port of ports) {
    const signature = signatureOf(port)
    if (portNames.has(port) || /^:*$/.test(signature)) continue
    const [entry, ...others] = saved.filter(candidate => candidate.signature === signature)
    const isOnlyPort = ports.filter(other => signatureOf(other) === signature).length === 1
    if (entry && others.length === 0 && isOnlyPort) portNames.set(port, entry)
  }
}

/** Keeps the id of what is renamed, and of a name that is given a second time. */
export function upsertSavedSerialName(
  saved: readonly SavedSerialName[],
  current: SavedSerialName | undefined,
  name: string,
  signature: string,
  newId: () => string,
): SavedSerialName {
  const twins = saved.filter(entry => entry.signature === signature && entry.name === name)
  const known = current ?? (twins.length === 1 ? twins[0] : undefined)
  return { id: known?.id ?? newId(), name, signature }
}

export function needsSerialNamePrompt(
  entry: SavedSerialName | undefined,
  saved: readonly SavedSerialName[],
  signature: string,
): boolean {
  return !entry?.name && !saved.some(other => other.signature === signature && other.name.trim() !== "")
}

export function checkSerialName(typed: string): string {
  const name = typed.trim()
  if (name === "" || name.length > LONGEST_NAME) throw new Error("请输入 1–64 字的接口名称。")
  return name
}

/** The newest names stay. */
export function withSerialName(
  saved: readonly SavedSerialName[],
  entry: SavedSerialName,
): readonly SavedSerialName[] {
  return [...saved.filter(({ id }) => id !== entry.id), entry].slice(-MOST_SAVED)
}

/** None when the storage is switched off or holds something else. */
export function loadSerialNames(): readonly SavedSerialName[] {
  const stored = readStoredJson(STORAGE_KEY)
  return Array.isArray(stored) ? stored.filter(isSavedName).slice(0, MOST_SAVED) : []
}

export function storeSerialNames(saved: readonly SavedSerialName[]): void {
  if (!writeStored(STORAGE_KEY, JSON.stringify(saved)))
    throw new Error("名称已在本页生效，但浏览器未允许保存，下次打开需重新命名。")
}

function isSavedName(value: unknown): value is SavedSerialName {
  if (typeof value !== "object" || value === null) return false
  const { id, name, signature }: Partial<Record<keyof SavedSerialName, unknown>> = value
  return (
    typeof id === "string" &&
    typeof signature === "string" &&
    typeof name === "string" &&
    name.length <= LONGEST_NAME
  )
}
