// What went wrong, in words. Whatever was thrown may lack them.
export function errorText(thrown: unknown, unknown: string): string {
  return thrown instanceof Error && thrown.message !== "" ? thrown.message : unknown
}
