// How long it takes to open the application, until its page has loaded, and to end it again.
import { bench } from "vitest"
import { startApplication } from "../test/app/startApplication"

const FEW = { iterations: 5, warmupIterations: 1, time: 0, warmupTime: 0 }

bench(
  "the application opens and ends",
  async () => {
    const app = await startApplication()
    await app.close()
  },
  FEW,
)
