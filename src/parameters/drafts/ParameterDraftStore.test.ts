/*
 * Checks when the draft store tells its listeners of a change, and when a finished download
 * removes drafts.
 */
import { expect, test, vi } from "vitest"
import { ParameterDraftStore } from "./ParameterDraftStore"

test("clearing a name without a draft is no change", () => {
  const store = new ParameterDraftStore()
  const listener = vi.fn()
  store.subscribe(listener)
  store.setDraft("A", "1")
  // Plain objects inherit "constructor", so only an own-property check finds no draft here.
  store.clearDraft("constructor")
  expect(listener).toHaveBeenCalledOnce()
})

test("each finished download prunes the unchanged drafts once", () => {
  const store = new ParameterDraftStore()
  const leftAfter = (status: "streaming" | "complete", requestedAtMs: number) => {
    store.mergeDrafts({ A: "1", B: "2" })
    store.observeSync({ status, requestedAtMs }, [
      { id: "A", status: "unchanged" },
      { id: "B", status: "staged" },
    ])
    return Object.keys(store.getSnapshot()).sort().join("")
  }
  // The third step repeats request time 1, so A stays; time 2 prunes again.
  const story = [
    leftAfter("streaming", 1),
    leftAfter("complete", 1),
    leftAfter("complete", 1),
    leftAfter("complete", 2),
  ]
  expect(story).toEqual(["AB", "B", "AB", "B"])
})
