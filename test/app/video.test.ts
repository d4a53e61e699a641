// A user watches a camera, in the main window and in the one on top, through the real ffmpeg.
import type { Page } from "playwright-core"
import { expect, onTestFinished, test } from "vitest"
import { StandInCamera } from "../support/StandInCamera"
import { startApplication } from "./startApplication"

const WAIT = { timeout: 30_000 }
const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click()
const plays = (page: Page) => page.getByText("直播 · 640 × 360").waitFor()

test("one decoder serves both windows, and ends when either stops the stream", async () => {
  const camera = new StandInCamera()
  const app = await startApplication()
  // Registered at once, so that the application and the camera are closed even if a later step
  // fails.
  onTestFinished(async () => {
    await app.close()
    camera.close()
  })
  const { page } = app
  await press(page, "视频流")
  await press(page, "添加视频流")
  await page.getByLabel("RTSP 地址").fill(await camera.start())
  await press(page, "应用并播放")
  await plays(page)
  const picture = () =>
    page.locator(".video-player canvas").evaluate(canvas => (canvas as HTMLCanvasElement).toDataURL())
  // One picture is taken first and then compared with newer ones until they differ, so a frozen
  // frame doesn't count as playing.
  await expect.poll(picture, WAIT).not.toBe(await picture())

  await page.evaluate(() => Promise.all([1, 2, 3].map(() => nimbrelDesktop?.video.openWindow())))
  const others = () =>
    page
      .context()
      .pages()
      .filter(other => other !== page)
  // Three requests at once give two windows: an ordinary one and one on top.
  await expect.poll(() => others().length, WAIT).toBe(2)
  const [ordinary, onTop] = others()
  if (!ordinary || !onTop) throw new Error("A window has closed")
  await plays(onTop)
  expect([camera.viewers.size, await onTop.getByLabel("窗口置顶").isChecked()]).toEqual([1, true])

  await onTop.getByLabel("窗口置顶").evaluate(box => (box as HTMLElement).click())
  // Clearing the box closes the window on top, while the ordinary one plays on.
  await expect.poll(() => onTop.isClosed(), WAIT).toBe(true)
  await plays(ordinary)
  expect(await ordinary.getByLabel("窗口置顶").isChecked()).toBe(false)
  await press(ordinary, "停止")
  await page.getByText("已停止").waitFor()
  await expect.poll(() => camera.viewers.size, WAIT).toBe(0)
})
