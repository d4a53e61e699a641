// The parameter workbook for tests that run in Node, where the page's way of loading it does not exist.
import { readFile } from "node:fs/promises"
import { loadWorkbook } from "../../src/metadata/workbookData"

const FILE = new URL("../../data/workbook.json", import.meta.url)

export function loadWorkbookFromDisk(): Promise<void> {
  return loadWorkbook(() => readFile(FILE, "utf8"))
}
