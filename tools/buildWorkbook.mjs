// Writes data/workbook.json, from which the program explains and judges parameters, out of
// data/parameters and data/texts. Run it after every change there:
//   node tools/buildWorkbook.mjs
import { writeFileSync } from "node:fs"
import { fileURLToPath } from "node:url"
import { buildWorkbook } from "./workbook/build.mjs"

const OUTPUT = fileURLToPath(new URL("../data/workbook.json", import.meta.url))

const { text, entries, described, translated } = buildWorkbook()
writeFileSync(OUTPUT, text)
console.log(`${entries} entries, ${described} with a description, ${translated} with a Chinese title`)
