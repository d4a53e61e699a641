import { expect, test } from "vitest"
import type { PageView } from "../../contracts/pages"
import { PageRouter } from "./PageRouter"

test("work on the firmware holds the user on its page, and nobody who had to leave it", () => {
  const view = (isLocked: boolean): PageView => ({
    mount: () => {},
    unmount: () => {},
    locked: () => isLocked,
  })
  const views = new Map([
    ["firmware", view(true)],
    ["planner", view(false)],
  ] as const)
  const router = new PageRouter({} as HTMLElement, views, "firmware")
  expect(router.mayLeaveFor("planner")).toBe(false)
  router.show("planner")
  expect(router.mayLeaveFor("settings")).toBe(true)
})
