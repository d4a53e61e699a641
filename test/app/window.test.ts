import { expect, test } from "vitest"
import { startApplication } from "./startApplication"

test("opens its window, whose page reaches the host", async () => {
  const app = await startApplication()
  expect(await app.page.title()).toBe("Corvane Configurator")
  expect(await app.page.evaluate(() => nimbrelDesktop?.listSerialPorts())).toBeInstanceOf(Array)
  await app.close()
  expect(await app.ended).toBe(0)
})
