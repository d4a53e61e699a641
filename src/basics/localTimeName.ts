/** A time as the user's own clock shows it, fit for a file's name: "2026-03-06-07-59-42". */
export function localTimeName(timeMs: number): string {
  const date = new Date(timeMs)
  const parts = [date.getMonth() + 1, date.getDate(), date.getHours(), date.getMinutes(), date.getSeconds()]
  return [date.getFullYear(), ...parts.map(part => String(part).padStart(2, "0"))].join("-")
}
