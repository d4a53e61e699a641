// Looks at every page and tab for the faults that no single screen's test looks for.
import { afterAll, beforeAll, expect, test } from "vitest"
import { NAVIGATION } from "../../src/shell/navigation/table"
import { pageFaults, tabFaults } from "./pageFaults"
import { connectSimulated } from "./user"
import { startWalk, type Walk } from "./walk"

let tour: Walk
beforeAll(async () => {
  tour = await startWalk()
})
afterAll(() => tour?.app.close())

async function faultsOfAllPages(): Promise<string[]> {
  const faults: string[] = []
  await tour.walk(async place => {
    for (const fault of await pageFaults(tour.app.page)) faults.push(`${place}: ${fault}`)
  })
  return [...faults, ...tour.errors()]
}

test("every page is whole, with a copter and without", async () => {
  const { app, offeredPages, walk, errors } = tour
  expect(await faultsOfAllPages()).toEqual([])
  await connectSimulated(app.page)
  await expect.poll(offeredPages).toEqual(NAVIGATION.map(({ id }) => id))
  expect(await faultsOfAllPages()).toEqual([])
  await walk(async place => expect(await tabFaults(app.page), place).toEqual([]))
  expect(errors()).toEqual([])
}, 300_000)
