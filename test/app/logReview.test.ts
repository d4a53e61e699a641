// A user opens flight logs in the real window, with the real workers behind it.
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest"
import { MOTOR_HZ, shortFlight } from "../support/flightLog"
import { LogBuilder } from "../support/LogBuilder"
import { chooseLog } from "./chooseLog"
import { expectAtMost, watchResources } from "./pageFaults"
import { type Application, startApplication } from "./startApplication"

/** Long enough for a spectrum by itself. */
const flight = shortFlight(71)
let app: Application

beforeAll(async () => {
  app = await startApplication()
  await app.page.getByRole("button", { name: "日志解析" }).click()
  await app.page.getByRole("tab", { name: "滤波 FFT" }).click()
})
afterAll(() => app?.close())
// The tests share one window, so each starts by closing the log of the one before. The page and
// tab that are open stay as they were.
beforeEach(() => app.page.evaluate(() => globalThis.corvaneLive?.logReview?.close()))

const open = (name: string, bytes: Uint8Array) => chooseLog(app, name, bytes)

/** Moves the pointer to a share of a chart's plot, and gives what the chart says there. */
async function readChart(id: string, across: number, up: number): Promise<string> {
  const canvas = app.page.locator(`#${id}`)
  await canvas.scrollIntoViewIfNeeded()
  const box = await canvas.boundingBox()
  if (!box) throw new Error(`${id} is not shown`)
  // Margins around the plot in pixels: 70 on the left and 19 on the right, which together make the
  // 89 below, while those above and beneath depend on the chart. "up" counts from the lower edge,
  // so 0 is the bottom of the plot and 1 its top.
  const top = id === "lr-fft-canvas" ? 25 : 30
  const bottom = box.height - (id === "lr-fft-canvas" ? 35 : 65)
  await app.page.mouse.move(box.x + 70 + (box.width - 89) * across, box.y + bottom - (bottom - top) * up)
  return (await canvas.getAttribute("data-hover")) ?? ""
}

test("a long flight shows its spectrum by itself, before and after the filters", async () => {
  await open("flight.bin", flight)
  await app.page.getByText("个有效窗口").waitFor()
  // The axis ends at 500 Hz, so the motor's frequency divided by 500 is its share of the width.
  const hover = await readChart("lr-fft-canvas", MOTOR_HZ / 500, 0.5)
  const [before, after] = ["滤波前", "滤波后"].map(stage => {
    // Takes the number between "X: " and " rad" in the part for this stage. If the text doesn't
    // match, the value becomes NaN, which fails both comparisons below.
    const [, value] = new RegExp(`${stage}[^·]*· X: (\\S+) rad`).exec(hover) ?? []
    return Number(value)
  })
  expect(before).toBeGreaterThan(0.5)
  expect(after).toBeLessThan(0.02)
})

test("the zoom of the map survives a new scale, but not a new spectrum", async () => {
  await open("flight.bin", flight)
  await app.page.getByText("个有效窗口").waitFor()
  // Reads a point near the upper left corner and keeps only the first two parts of the text. What
  // follows them may change with the scale without counting as a lost zoom.
  const corner = async () => (await readChart("lr-heat-canvas", 0.02, 0.98)).split(" · ").slice(0, 2).join()
  const whole = await corner()
  await app.page.getByRole("button", { name: "放大" }).click()
  const zoomed = await corner()
  expect(zoomed).not.toBe(whole)
  await app.page.locator("#lr-heat-scale").selectOption("linear")
  await expect.poll(corner).toBe(zoomed)
  await app.page.getByRole("button", { name: "计算频谱" }).click()
  // After a new calculation the corner must read as it did before zooming in.
  await expect.poll(corner).toBe(whole)
})

test("the highest frequency is half the rate again when the tab is shown anew", async () => {
  await open("flight.bin", flight)
  await app.page.getByText("个有效窗口").waitFor()
  const highest = app.page.locator("#lr-freq-max")
  await highest.fill("120")
  await highest.press("Enter")
  await app.page.getByRole("tab", { name: "日志参数" }).click()
  // Waits until the old field is gone. Otherwise the 120 still standing in it could be read as the
  // value of the new tab.
  await highest.waitFor({ state: "detached" })
  await app.page.getByRole("tab", { name: "滤波 FFT" }).click()
  await expect.poll(() => highest.inputValue()).toBe("500")
})

test("a refused count of noise sources doesn't keep the tab from being shown again", async () => {
  const { page } = app
  const refused = page.getByText("Multi-Source 源数量须为 1–12 的整数。").first()
  await open("flight.bin", flight)
  await page.getByText("个有效窗口").waitFor()
  await page.locator("#lr-noise-sources").fill("13")
  await page.keyboard.press("Enter")
  await refused.waitFor()
  // Uses another control while the count is still refused, then leaves the tab, so that the return
  // has to cope with the bad setting.
  await page.getByRole("button", { name: "完整时间" }).click()
  await page.getByRole("tab", { name: "日志参数" }).click()
  await page.locator("#lr-body-params").waitFor()
  await page.getByRole("tab", { name: "滤波 FFT" }).click()
  // The refused 13 is kept, so the same message must come back with the tab instead of an empty or
  // broken view.
  await refused.waitFor()
  // An empty field is accepted, and the spectrum is calculated again.
  await page.locator("#lr-noise-sources").fill("")
  await page.keyboard.press("Enter")
  await page.getByText("个有效窗口").waitFor()
})

/**
 * Two samples a second apart: a valid log, but far too slow for a spectrum. It also has no pitch
 * or yaw, which the last test relies on.
 */
const plain = new LogBuilder().define(1, "ATT", "Qf", "TimeUS,Roll").add("ATT", 0, 1).add("ATT", 1e6, 2)

// In the log that is cut off, an ATT record takes 15 bytes: 3 of header, 8 for the time and 4 for
// the roll. Without its last 3 bytes, 12 remain that can't be decoded, the number in the expected
// sentence.
test.each<[string, string, Uint8Array, string]>([
  ["empty", "empty.bin", new Uint8Array(0), "文件为空或超过当前 512 MiB 解析上限。"],
  ["not a log", "noise.bin", new Uint8Array(5000).fill(7), "未找到可解析的 DataFlash 数据"],
  ["of another kind", "flight.tlog", new Uint8Array(9), "请选择 DataFlash .bin 或 .log 文件。"],
  ["cut off", "cut.bin", plain.build().slice(0, -3), "12 字节无法解码（损坏、未定义格式或截断）"],
  ["without fast samples", "slow.bin", plain.build(), "没有可用于 FFT 的采样"],
])("a file that is %s ends with a clear sentence", async (_name, name, bytes, sentence) => {
  await open(name, bytes)
  await app.page.getByText(sentence).first().waitFor()
})

test("an empty page takes a dropped file down to its lower edge", async () => {
  // Asks which element lies 30 pixels above the lower edge of the main area. A drop there reaches
  // the log page only if that element is inside it.
  const takes = await app.page.evaluate(() => {
    const { left, width, bottom } = document.querySelector("main")?.getBoundingClientRect() ?? new DOMRect()
    return Boolean(document.elementFromPoint(left + width / 2, bottom - 30)?.closest(".log-review"))
  })
  expect(takes).toBe(true)
})

test("a page that is left keeps its log, and nothing but that log's worker", async () => {
  const { page } = app
  const leave = async () => {
    await page.locator("[data-page=docs]").click()
    await page.locator(".log-review").waitFor({ state: "detached" })
  }
  const enter = () => page.locator("[data-page=log-review]").click()
  const count = await watchResources(page)
  await leave()
  // The baseline is taken with the page left and no log open, so whatever is counted later beyond
  // it was kept by the visits or by the log.
  const before = await count()

  const level = new LogBuilder().define(1, "ATT", "Qfff", "TimeUS,Roll,Pitch,Yaw")
  await enter()
  await open("level.bin", level.add("ATT", 0, 1, 2, 3).add("ATT", 1e6, 1, 2, 3).build())
  // Each tab is paired with something that appears once it is drawn. Leaving sooner would not test
  // whether its content is let go.
  for (const [tab, drawn] of [
    ["data", ".lr-raw td"],
    ["hardware", ".lr-sheet"],
    ["overview", ".lr-model:not(:empty)"],
  ] as const) {
    await enter()
    await page.locator(`[data-tab=${tab}]`).click()
    await page.locator(drawn).first().waitFor()
    await leave()
  }
  // The worker has two listeners.
  const allowed = { ...before, nodes: before.nodes + 20, listeners: before.listeners + 2, workers: 1 }
  // Beyond the baseline, 20 nodes, two listeners and one worker may remain. Three visits that each
  // kept their content would soon exceed that.
  await expectAtMost(count, allowed)
  await page.evaluate(() => globalThis.corvaneLive?.logReview?.close())
  // The worker belongs to the log and not to the page, so closing the log must end it even while
  // the page is left.
  expect((await count()).workers).toBe(0)
  // The next test looks for tabs, which are there only while the log page is open.
  await enter()
})

test("only a log without attitudes is said to have none", async () => {
  // The altitude starts at 0 s and the attitude only at 1 s, so at the start of the log there is
  // none to show yet, though the log does have some.
  const late = new LogBuilder()
    .define(1, "BARO", "Qf", "TimeUS,Alt")
    .define(2, "ATT", "Qfff", "TimeUS,Roll,Pitch,Yaw")
    .add("BARO", 0, 0)
    .add("ATT", 1e6, 1, 2, 3)
  for (const [log, sentence] of [
    [late, "此时刻暂无可显示的姿态"],
    [plain, "日志中没有 ATT 姿态数据"],
  ] as const) {
    await open("attitude.bin", log.build())
    await app.page.getByRole("tab").first().click()
    await app.page.getByText(sentence).waitFor()
  }
})
