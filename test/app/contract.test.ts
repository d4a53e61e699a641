// The service contract and the libraries are built to be imported, and cost the application's start nothing.
import { execFileSync } from "node:child_process"
import { readdirSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { beforeAll, expect, test } from "vitest"
import { buildIfChanged } from "../../tools/build.mjs"

beforeAll(buildIfChanged)

function runInNode(script: string): string {
  const options = { encoding: "utf8", env: { ...process.env, FORCE_COLOR: "0" } } as const
  return execFileSync(process.execPath, ["--input-type=module", "-e", script], options).trim()
}

test("the libraries work in plain Node, without a window", () => {
  const script = `
    import { guidedReorder } from "./dist/host/libraries.js"
    console.log(JSON.stringify(guidedReorder.invertGuidedReorderMapping({ 1: 2, 2: 3, 3: 1 })))`
  expect(JSON.parse(runInNode(script))).toEqual({ 1: "3", 2: "1", 3: "2" })
})

test("plain Node finds the whole contract", () => {
  const script = `
    import * as contract from "./dist/host/contract.js"
    const operations = Object.keys(contract.CONTRACT_OPERATIONS)
    console.log(
      operations.length, "operations in", new Set(operations.map(name => name.split(".")[0])).size, "services,",
      Object.keys(contract.CONTRACT_INPUT_FIELDS).length, "fields,",
      Object.keys(contract.CONTRACT_RESULT_SCHEMAS).length, "results",
    )`
  expect(runInNode(script)).toBe("176 operations in 34 services, 135 fields, 77 results")
})

test("no other script of the window or the host holds the contract", () => {
  const scripts = ["web/dist-corvane", "dist/host"].flatMap(folder =>
    readdirSync(folder, { recursive: true, encoding: "utf8" })
      .filter(name => name.endsWith(".js"))
      .map(name => join(folder, name)),
  )
  const holders = scripts.filter(path => readFileSync(path, "utf8").includes("Contract validation failed"))
  expect(holders).toEqual([join("dist/host/contract.js")])
})
