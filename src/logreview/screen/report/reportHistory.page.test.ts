/*
 * Tests the report history against the object store of the page itself. Each test begins with an
 * empty store, saves entries with fixed ages, and then looks both at what the history lists and at
 * how many records are really stored. The two can differ, because invalid records are hidden from
 * the list.
 */
import { beforeEach, expect, test } from "vitest"
import { sampleReport } from "../../../../test/support/sampleReport"
import { inObjectStore } from "../../../ui/pageDatabase"
import { makeHistoryEntry, reportHistory } from "./reportHistory"

const { saveHistoryEntry, listReportHistory, deleteReportHistory } = reportHistory
/**
 * Must name the same store as `reportHistory.ts`, or the tests would clear and count a different
 * one.
 */
const REPORTS = { database: "corvane-log-auto-reports-v1", store: "reports", keyPath: "id" }

/**
 * `created` is overwritten because the clock could give two entries the same millisecond. With
 * `sha256` empty, name and size tell the files apart.
 */
const entry = (name: string, created: number, checks = ["a", "b"]) => ({
  ...makeHistoryEntry({ name, size: 1, sha256: "" }, sampleReport(), checks, true),
  created,
})
const listed = async () => (await listReportHistory()).map(({ created }) => created)
const storedCount = () => inObjectStore(REPORTS, "readonly", reports => reports.count())

beforeEach(() => inObjectStore(REPORTS, "readwrite", reports => reports.clear()))

test("an eleventh report pushes the oldest out", async () => {
  for (let created = 1; created <= 11; created++) await saveHistoryEntry(entry(`${created}.bin`, created))
  expect([await listed(), await storedCount()]).toEqual([[11, 10, 9, 8, 7, 6, 5, 4, 3, 2], 10])
})

test("the same analysis replaces its earlier report, and another does not", async () => {
  await saveHistoryEntry(entry("a.bin", 1))
  // The checks are the same in another order. The signature sorts them, so this entry replaces the
  // first.
  await saveHistoryEntry(entry("a.bin", 2, ["b", "a"]))
  const other = await saveHistoryEntry(entry("a.bin", 3, ["a"]))
  expect(await listed()).toEqual([3, 2])
  await deleteReportHistory(other.id)
  expect(await listed()).toEqual([2])
})

test("a report of another layout is refused, hidden, and cleared away by the next", async () => {
  const foreign = { ...entry("a.bin", 1), report: { ...sampleReport(), schemaVersion: 2 as 1 } }
  await expect(saveHistoryEntry(foreign)).rejects.toThrow("历史报告格式无效。")
  // Written past `saveHistoryEntry`, which has just refused it, to stand for a record that is
  // already in the store.
  await inObjectStore(REPORTS, "readwrite", reports => reports.put(foreign))
  expect(await listed()).toEqual([])
  await saveHistoryEntry(entry("b.bin", 2))
  expect(await storedCount()).toBe(1)
})
