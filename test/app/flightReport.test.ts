// A user replays a flight in the real window, reads its report and follows a finding to the data.

import { afterAll, beforeAll, expect, test } from "vitest"
import { LogBuilder } from "../support/LogBuilder"
import { type Application, startApplication } from "./startApplication"
import { userOf } from "./user"

/**
 * The waits below find this as plain page text. Had the page parsed the tag as markup, the text
 * would lack it and getByText would find nothing.
 */
const HOSTILE = "crash <img src=x onerror=alert(1)>"
const PATIENT = { timeout: 30_000 }
let app: Application

/** A minute, rolling one degree a second, shaken from 52 to 56 s, and crashed at 57 s. */
function shakenFlight(): Buffer {
  const log = new LogBuilder()
    .define(1, "MSG", "QZ", "TimeUS,Message")
    .define(2, "ATT", "Qfff", "TimeUS,Roll,Pitch,Yaw")
    .define(3, "VIBE", "Qfff", "TimeUS,VibeX,VibeY,VibeZ")
  log.add("MSG", 0, "ArduCopter V4.6.3").add("MSG", 57e6, HOSTILE)
  // Times are in microseconds, so tenth 600 lands on 60e6, the end of the minute, and both ends
  // count: 601 samples of each message. Roll equals the time in seconds, which lets the tests read
  // the replay's position from the attitude: 57° means 57 s.
  for (let tenth = 0; tenth <= 600; tenth++)
    log
      .add("ATT", tenth * 1e5, tenth / 10, 2, 3)
      .add("VIBE", tenth * 1e5, 1, tenth >= 520 && tenth <= 560 ? 45 : 1, 1)
  return Buffer.from(log.build())
}

const { button, showTab } = userOf(() => app.page)
const shownRange = async () =>
  `${await app.page.locator("#lr-start").inputValue()}–${await app.page.locator("#lr-end").inputValue()}`

beforeAll(async () => {
  app = await startApplication()
  await button("日志解析").click()
  await app.page
    .locator("#lr-file")
    .setInputFiles({ name: "shaken.bin", mimeType: "application/octet-stream", buffer: shakenFlight() })
})
afterAll(() => app?.close())

test("an event sets the attitude, and the replay goes on from there to the end", async () => {
  await app.page.getByText(HOSTILE).waitFor()
  await button("57").click()
  await app.page.getByText("Roll 57° · Pitch 2° · Yaw 3°").waitFor()
  await app.page.locator("#lr-speed").selectOption("10")
  await button("播放").click()
  // 60° belongs to the very last sample, so the replay has to run through to the end of the log
  // and not stop just short of it.
  await app.page.getByText("Roll 60° · Pitch 2° · Yaw 3°").waitFor()
  await button("播放").waitFor()
})

// Goes on with the log that beforeAll opened, and leaves the range at 51–57 for the next test.
test("a finding at the very end is reported at once, and leads to its field and time", async () => {
  const { page } = app
  await showTab("自动分析")
  await page.locator('[data-result="events.messages"]').click()
  await page.getByText(HOSTILE).waitFor()
  await page.locator('[data-result="vibration.level"]').click()
  await button("52–56").click()
  await page.getByText("VIBE.VibeY [记录值]").waitFor()
  await page.getByText("1–61 / 61").waitFor()
  // The finding covers 52–56 s and the view adds a second on either side. At ten samples a second,
  // with both ends included, 51 to 57 s gives the 61 rows counted above.
  await expect.poll(shownRange).toBe("51–57")
  await button("VIBE.VibeY 字段说明").click()
  await page.getByText("Y 轴滤波后的加速度振动水平").waitFor()
  await button("关闭字段说明").click()
})

test("a look at a finding's data narrows nothing else, and steady flight is measured in the middle", async () => {
  await showTab("PID 分析")
  // The middle third of the 60 s flight, although the test before left the range at 51–57.
  await expect.poll(shownRange).toBe("20–40")
  await showTab("自动分析")
  await expect.poll(shownRange).toBe("0–60")
  await expect.poll(() => button("重新分析").isEnabled(), PATIENT).toBe(true)
  // A single entry over the whole flight shows that looking at 51–57 s started no analysis of its
  // own.
  expect(await app.page.locator("#lr-history option").allTextContents()).toEqual([
    expect.stringMatching(/^shaken\.bin .* 0–60 s$/),
  ])
  await button("缩小区间").click()
  await showTab("PID 分析")
  await expect.poll(shownRange).not.toBe("20–40")
})
