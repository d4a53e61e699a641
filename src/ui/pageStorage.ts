// What the page keeps in the browser from one start to the next. A storage that is switched off may throw at its
// mere mention, and one that is full refuses: either costs the memory, nothing else.

export function readStored(key: string): string | undefined {
  try {
    return localStorage.getItem(key) ?? undefined
  } catch {
    return undefined
  }
}

/** Nothing for damaged text. An older version may have written it, so whoever reads it looks what it is. */
export function readStoredJson(key: string): unknown {
  try {
    return JSON.parse(readStored(key) ?? "null")
  } catch {
    return undefined
  }
}

/** Without a value it forgets the old one. False when the choice holds for this start alone. */
export function writeStored(key: string, value: string | undefined): boolean {
  try {
    if (value === undefined) localStorage.removeItem(key)
    else localStorage.setItem(key, value)
    return true
  } catch {
    return false
  }
}
