/** Any value as one line of plain Markdown text: no link, tag, table or heading can come of it. */
export function escapeMarkdown(value: unknown): string {
  return String(value ?? "")
    .replace(/[\\`*_{}[\]<>#|]/g, "\\$&")
    .replace(/\r?\n/g, " ")
}
