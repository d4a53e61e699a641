// Values are written over a weak link, on which old answers overtake newer ones, and another ground station writes, too.
import { beforeAll, expect } from "vitest"
import { meetVehicle } from "../support/meetVehicle"
import { loadWorkbookFromDisk } from "../support/workbook"
import { playStories } from "./playStories"

// Writes nine values to two parameters, some through the runtime and some as another station,
// while messages are lost or overtake each other. Then the disturbances end, and the runtime's
// table must match the vehicle's in ids, values and order, and be complete.
beforeAll(loadWorkbookFromDisk)

playStories("in the end the table shows what the vehicle holds", 40, async story => {
  const { clock, random, chance, pick, tell } = story
  const { vehicle, runtime } = await meetVehicle({ parameters: { A: 0, B: 0 } }, {}, clock)
  const loss = pick([0, 0.1])
  const delaysMs = pick([[100], [100, 700, 1500], [100, 2000, 4000]])
  tell(`${loss} is lost, the rest comes after ${delaysMs} ms`)
  const endings = (["whenSaying", "whenHearing"] as const).flatMap(way => [
    vehicle[way]("*", { lose: true, where: () => chance(loss) }),
    ...delaysMs.map((delayMs, at) =>
      vehicle[way]("*", { delayMs, where: () => chance(1 / (delaysMs.length - at)) }),
    ),
  ])
  for (let value = 1; value < 10; value++) {
    const id = pick(["A", "B"])
    // What it says of that may get lost for good.
    if (loss === 0 && chance(0.2)) {
      tell(`another station sets ${id} to ${-value}`)
      vehicle.changeParameter(id, -value)
    } else {
      const told = (outcome: unknown) => tell(`${id} = ${value}: ${outcome}`)
      // A failed write is told as well and doesn't fail the story; only the table at the end
      // counts.
      const written = runtime.setParameter(id, value).then(({ confirmedValue }) => told(confirmedValue), told)
      await Promise.all([written, clock.passAsync(5500)])
    }
    await clock.passAsync(random() * 5000)
  }
  for (const end of endings) end()
  // Longer than the longest delay of 4 s, so that held messages still come in.
  await clock.passAsync(15_000)
  const held = [...vehicle.parameters].map(([id, { value }]) => [id, value])
  expect(runtime.getSnapshot().parameters.map(({ id, value }) => [id, value])).toEqual(held)
  expect(runtime.getSnapshot().parameterStats.status).toBe("complete")
  vehicle.close()
  runtime.destroy()
})
