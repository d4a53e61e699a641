// The time and new names for whatever the program stores: backups, snapshots, library entries.

export const libraryClock = Object.freeze({
  nowUnixMs: (): number => Date.now(),
  /** A random name. The prefix shows only where the platform makes none, which is a page without HTTPS. */
  nextId: (prefix: string): string => {
    if (typeof crypto.randomUUID === "function") return crypto.randomUUID()
    const [random = 0] = crypto.getRandomValues(new Uint32Array(1))
    return `${prefix}-${Date.now()}-${random.toString(16).padStart(8, "0")}`
  },
})
