// unit: plain functions, in Node. page: what needs a real page (*.page.test.ts), in the installed Chromium.
// app: the built application, driven as a user would (test/app).
import { playwright } from "@vitest/browser-playwright"
import { defineConfig } from "vitest/config"
import { findBrowser } from "./tools/findBrowser.mjs"

const browser = findBrowser()

/** What is waited for comes at once, but not on a busy machine. */
const EXPECT = { poll: { timeout: 20_000 } }

export default defineConfig({
  test: {
    // In the order of their registration: a picture of a failure is taken before the test tidies up.
    sequence: { hooks: "list" },
    // A busy machine takes its time to open the page. Only here is this heard.
    browser: { connectTimeout: 240_000 },
    projects: [
      {
        test: {
          name: "unit",
          include: ["src/**/*.test.ts", "test/**/*.test.ts", "tools/**/*.test.ts"],
          exclude: ["**/*.page.test.ts", "test/app/**"],
          expect: EXPECT,
          // These move a clock of their own. The limit is for one that hangs, not for one on a busy machine.
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
      {
        test: {
          name: "page",
          include: ["src/**/*.page.test.ts"],
          expect: EXPECT,
          testTimeout: 60_000,
          hookTimeout: 60_000,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: browser ? { executablePath: browser } : {} }),
            instances: [{ browser: "chromium", viewport: { width: 1480, height: 960 } }],
          },
        },
      },
      {
        test: {
          name: "app",
          include: ["test/app/**/*.test.ts"],
          // Each file starts a host and a browser of its own.
          maxWorkers: 2,
          globalSetup: "test/app/buildFirst.ts",
          setupFiles: "test/app/pictureFailures.ts",
          sequence: { groupOrder: 1 },
          expect: EXPECT,
          // A story on a busy machine takes a minute. Whoever waits for something that never comes fails sooner.
          testTimeout: 180_000,
          hookTimeout: 180_000,
        },
      },
    ],
  },
})
