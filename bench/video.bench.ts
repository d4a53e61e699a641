// A camera of 1920 × 1080 that sends 30 pictures a second: at least 29 should be drawn, and memory should not grow.
import { execFileSync } from "node:child_process"
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { setTimeout as pause } from "node:timers/promises"
import { bench } from "vitest"
import { startApplication } from "../test/app/startApplication"
import { StandInCamera } from "../test/support/StandInCamera"
import { ONCE, record } from "./figures"

bench("a minute of a camera in full HD", measure, ONCE)

async function measure(): Promise<void> {
  const camera = new StandInCamera("1920x1080")
  const app = await startApplication()
  const { page } = app
  await page.getByRole("button", { name: "视频流", exact: true }).click()
  await page.getByRole("button", { name: "添加视频流" }).click()
  await page.getByLabel("RTSP 地址").fill(await camera.start())
  await page.getByRole("button", { name: "应用并播放" }).click()
  await page.getByText("直播 · 1920 × 1080").waitFor()

  const { processId } = JSON.parse(await readFile(join(app.userDataFolder, "running.json"), "utf8"))
  const browser = await page.context().browser()?.newBrowserCDPSession()
  const sample = async () => {
    const { processInfo = [] } = (await browser?.send("SystemInfo.getProcessInfo")) ?? {}
    const renderers = processInfo.filter(({ type }) => type === "renderer").map(({ id }) => id)
    return {
      memoryMiB: residentMiB([...renderers, processId]),
      frames: Number(await page.locator(".video-player").getAttribute("data-frames")),
      ms: performance.now(),
    }
  }
  await pause(10_000)
  const early = await sample()
  await pause(50_000)
  const late = await sample()
  const perSecond = (1000 * (late.frames - early.frames)) / (late.ms - early.ms)
  record("Video: full HD, sent at 30", perSecond, "pictures/s", { atLeast: 29 })
  record("Video: memory of page and host after 10 s", early.memoryMiB, "MiB")
  record("Video: memory of page and host after 60 s", late.memoryMiB, "MiB", {
    under: Math.round(early.memoryMiB * 1.1),
  })
  await app.close()
  camera.close()
}

function residentMiB(processIds: readonly number[]): number {
  const sizes = execFileSync("ps", ["-o", "rss=", "-p", processIds.join(",")], { encoding: "utf8" })
  return Math.round(sizes.split("\n").reduce((sum, size) => sum + Number(size), 0) / 1024)
}
