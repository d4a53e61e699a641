// unit: plain functions, in Node. page: what needs a real page (*.page.test.ts), in the installed Chromium.
// app: the built application, driven as a user would (test/app).
import { playwright } from "@vitest/browser-playwright"
import { defineConfig } from "vitest/config"
import { findBrowser } from "./tools/findBrowser.mjs"

const browser = findBrowser()

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: "unit",
          include: ["src/**/*.test.ts", "test/**/*.test.ts", "tools/**/*.test.ts"],
          exclude: ["**/*.page.test.ts", "test/app/**"],
        },
      },
      {
        test: {
          name: "page",
          include: ["src/**/*.page.test.ts"],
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
          fileParallelism: false,
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
    ],
  },
})
