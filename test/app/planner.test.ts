// A pilot plans with the mouse, writes the plan to a vehicle behind a real socket, and steers it from the desk.
// Stand-ins answer for the map services.
import { readFile } from "node:fs/promises"
import type { Page, Route } from "playwright-core"
import { afterAll, beforeAll, describe, expect, test } from "vitest"
import { ScriptedVehicle } from "../vehicle/ScriptedVehicle"
import { type Application, startApplication } from "./startApplication"
import { stepsOf } from "./steps"
import { connectVehicle } from "./user"

const PATIENT = { timeout: 20_000 }
const STICKS = [1, 2, 3, 4].flatMap(channel => [
  [`RC${channel}_MIN`, 1100],
  [`RC${channel}_TRIM`, 1500],
  [`RC${channel}_MAX`, 1900],
  [`RC${channel}_REVERSED`, 0],
])
const vehicle = new ScriptedVehicle({ parameters: Object.fromEntries(STICKS) })
let switchOff = async () => vehicle.close()
let app: Application
let page: Page

const press = (name: string) => page.getByRole("button", { name, exact: true }).click()
const plan = (kind: 0 | 1) =>
  page.evaluate(kind => corvaneLive?.flightPlanner.getSnapshot().plans[kind], kind)
const shows = (selector: string, text: string) => page.locator(selector, { hasText: text }).waitFor()

const { clickMap, pressAndConfirm } = stepsOf(() => page)

beforeAll(async () => {
  app = await startApplication()
  page = app.page
  await page.setViewportSize({ width: 1480, height: 960 })
  await page.route(/^https:/, route => route.abort())
  await press("飞行概览")
  await shows("#map-status", "OpenStreetMap 暂不可用，请检查网络或切换地图源；仍可编辑航点。")
})

afterAll(async () => {
  await app.close()
  await switchOff()
})

test("without vehicle or map, a typed waypoint is exported", async () => {
  await press("手动添加航点")
  await page.getByLabel("纬度 °").fill("30")
  await page.getByLabel("经度 °").fill("120")
  await press("添加航点")
  const [download] = await Promise.all([page.waitForEvent("download"), press("导出文件")])
  const lines = ["0 1 0 16 0 0 0 0 30 120 0 1", "1 0 3 16 0 0 0 0 30 120 30 1"]
  expect(download.suggestedFilename()).toBe("mission.waypoints")
  expect(await readFile(await download.path(), "utf8")).toBe(
    `QGC WPL 110\n${lines.join("\n").replaceAll(" ", "\t")}\n`,
  )
})

test("fences are drawn and distances measured with the mouse", async () => {
  for (const excludes of [false, true]) {
    const y = excludes ? 500 : 350
    await clickMap("多边形围栏", [100, y], [200, y])
    await page.locator("#planner-map").dblclick({ position: { x: 100, y: y + 100 } })
    await page.getByLabel("禁入区").setChecked(excludes)
    await press("完成")
    await clickMap("圆形围栏", [300, y], [340, y])
    await shows(".feedback-line", "围栏已加入规划")
  }
  expect((await plan(1))?.map(({ command }) => command)).toEqual([
    5001, 5001, 5001, 5003, 5002, 5002, 5002, 5004,
  ])
  await clickMap("测量距离", [500, 300], [600, 300])
  // At zoom 12 and latitude 30, a pixel is 33 m.
  await shows(".map-measurement", "距离 33")
  await press("完成")
})

test("Enter clicks the middle of the map, but not before the cross shows", async () => {
  const { keyboard } = page
  const cross = page.getByText("Enter 点击十字处")
  await clickMap("测量距离", [500, 300])
  expect(await cross.isVisible()).toBe(false)
  await keyboard.press("Enter")
  await cross.waitFor()
  // That Enter has set no point, so none is left now.
  await press("撤销点")

  await page.locator("#planner-map").press("Enter")
  await keyboard.press("ArrowRight")
  await page.locator(".leaflet-pan-anim").waitFor({ state: "detached" })
  await keyboard.press("Enter")
  // An arrow moves the map by 80 pixels.
  await shows(".map-measurement", "距离 26")
  await press("完成")
  expect(await cross.isVisible()).toBe(false)
})

describe("with a vehicle", () => {
  beforeAll(async () => {
    switchOff = await connectVehicle(page, vehicle)
  })

  test("a drag and half-typed fields outlast the redraws, and the plan is proven", async () => {
    await page.selectOption("#plan-kind", "0")
    await clickMap("添加航点", [600, 600])
    const marker = page.getByTitle("航点 2")
    const before = (await plan(0))?.[2]?.lat ?? 0
    await marker.hover()
    await page.mouse.down()
    await page.mouse.move(1100, 500, { steps: 4 })
    await page.waitForTimeout(300)
    await page.mouse.up()
    await expect.poll(async () => (await plan(0))?.[2]?.lat, PATIENT).toBeGreaterThan(before)

    await marker.click()
    await page.getByLabel("点位高度").fill("45")
    await page.getByLabel("点位纬度").focus()
    await page.waitForTimeout(300)
    await press("保存点位")
    await page.getByLabel("P1", { exact: true }).fill("5")
    await page.getByLabel("P2", { exact: true }).focus()
    await page.waitForTimeout(300)
    await press("写入并校验")
    await shows(".feedback-line", "第 2 项有未保存的修改")
    await press("保存此项")

    await pressAndConfirm("写入并校验")
    await shows("#planner-status", "写入并回读校验通过")
    expect(vehicle.missions.get(0)?.[2]).toMatchObject({ z: 45, params: [5, 0, 0, 0] })
  })

  test("a flight button sends its command after a yes, and nothing after a no", async () => {
    const sent = () =>
      vehicle
        .heard("COMMAND_LONG")
        .filter(({ command }) => command === 176 || command === 400)
        .map(({ command, params }) => [command, ...(params as number[]).slice(0, 2)].join(" "))
    await press("解锁")
    await press("取消")
    for (const name of ["返航", "降落", "上锁"]) await pressAndConfirm(name)
    await expect.poll(sent, PATIENT).toEqual(["176 1 6", "176 1 9", "400 0 0"])
  })

  test("a yes that no vehicle hears is told", async () => {
    const buttonIs = (state: "enabled" | "disabled") =>
      page.locator(`[data-flight=returnHome]:${state}`).waitFor()
    await press("返航")
    vehicle.silent = true
    await buttonIs("disabled")
    await press("确认执行")
    await shows(".feedback-line", "请连接多旋翼或固定翼并等待实时心跳。")
    vehicle.silent = false
    await buttonIs("enabled")
  })

  test("a silence takes back what may be wrong after it", async () => {
    await press("解锁")
    vehicle.silent = true
    await page.getByRole("dialog").waitFor({ state: "detached" })
    vehicle.silent = false
    await shows("#arming-status", "未解锁")
  })

  test("the questions tell what changes at once in flight", async () => {
    vehicle.armed = true
    await shows("#arming-status", "已解锁")
    await page.selectOption("#flight-action", { label: "以当前位置设 Home" })
    for (const [name, atStake] of [
      ["执行", "所有相对 Home 的航点和降落高度都会随之改变"],
      ["启用操控", "接管时油门为 0%。飞控已解锁：此油门会立即取代遥控器的油门"],
    ] as const) {
      await press(name)
      await shows("dialog", atStake)
      await press("取消")
    }
    vehicle.armed = false
    await shows("#arming-status", "未解锁")
  })

  test("a landing doesn't wait for a lost answer", async () => {
    vehicle.onCommand(400, () => undefined)
    await pressAndConfirm("解锁")
    await pressAndConfirm("降落")
    await shows(".feedback-line", "上一操作已取消")
    await shows("#planner-status", "飞控已接受命令")
  })

  /** Enables control, and waits for the release that follows while nothing is held yet. */
  async function enableControl(): Promise<void> {
    const released = vehicle.nextHeard("RC_CHANNELS_OVERRIDE")
    // A hand takes its time, and the press ends what was typed: nothing may move until it is over.
    await page.getByRole("button", { name: "启用操控" }).click({ delay: 150 })
    await press("确认执行")
    await released
  }

  async function expectRelease(wayOut: () => Promise<unknown>): Promise<void> {
    await wayOut()
    // On a busy machine inputs may have paused, and control been taken anew: only its end counts.
    const releases = () => {
      const heard = vehicle.heardFrames().map(({ name }) => name)
      const afterLastSticks = heard.slice(heard.lastIndexOf("MANUAL_CONTROL"))
      return afterLastSticks.filter(name => name === "RC_CHANNELS_OVERRIDE").length
    }
    await expect.poll(releases, PATIENT).toBe(10)
    expect(await page.evaluate(() => corvaneLive?.flightPlanner.getSnapshot().control)).toBe(false)
  }

  test.each([
    ["letting go", () => page.keyboard.up("Space")],
    ["Escape", () => page.keyboard.press("Escape")],
    ["a lost focus", () => page.evaluate(() => dispatchEvent(new Event("blur")))],
    // Each of these can keep the keys' release to itself.
    ["a context menu", () => page.locator("#planner-map").click({ button: "right" })],
    [
      "a drag",
      () => page.evaluate(() => document.body.dispatchEvent(new Event("dragstart", { bubbles: true }))),
    ],
    ["a dialog", () => press("手动添加航点").then(() => press("取消"))],
    [
      "a mouse that leaves",
      () => page.evaluate(() => document.documentElement.dispatchEvent(new Event("mouseleave"))),
    ],
    ["a hotkey", () => page.keyboard.press("Alt")],
    ["a key that repeats once and falls silent", () => page.keyboard.down("Space")],
    ["another screen", () => press("文档")],
  ])("the keyboard steers, and %s hands the sticks back", async (_name, wayOut) => {
    await page.getByLabel("键盘油门 %").fill("25")
    await enableControl()
    const sticks = vehicle.nextHeard("MANUAL_CONTROL")
    await page.keyboard.down("KeyW")
    await page.keyboard.down("Space")
    expect(await sticks).toMatchObject({ x: 1000, y: 0, r: 0, z: 250 })
    await expectRelease(wayOut)
    // Space has not pressed the button that has the focus.
    expect(await page.getByRole("dialog").count()).toBe(0)
    await page.keyboard.up("KeyW")
    await page.keyboard.up("Space")
  })

  test("a throttle counts once it is finished, and only if it is one", async () => {
    const throttle = page.getByLabel("键盘油门 %")
    const lastSent = () => vehicle.heard("MANUAL_CONTROL").at(-1)?.z
    await press("飞行概览")
    await throttle.fill("50")
    await enableControl()
    await page.keyboard.down("Space")
    await expect.poll(lastSent, PATIENT).toBe(500)
    for (const [typed, sent] of [
      ["60", 600],
      ["600", 600],
    ] as const) {
      const before = lastSent()
      await throttle.fill(typed)
      await page.waitForTimeout(300)
      expect(lastSent()).toBe(before)
      await throttle.press("Enter")
      await expect.poll(lastSent, PATIENT).toBe(sent)
    }
    await shows(".feedback-line", "请输入 0 到 100 的键盘油门。")
    expect(await throttle.inputValue()).toBe("60")
    await page.keyboard.up("Space")
  })

  test("a gamepad steers while its bumper is held", async () => {
    const hold = (pressed: boolean) =>
      page.evaluate(pressed => {
        const gamepad = { connected: true, axes: [0.05, 0.5, 0, -1], buttons: Array(5).fill({ pressed }) }
        Object.assign(navigator, { getGamepads: () => [gamepad] })
      }, pressed)
    await press("飞行概览")
    await page.selectOption("#control-source", "gamepad")
    await enableControl()
    const sticks = vehicle.nextHeard("MANUAL_CONTROL")
    await hold(true)
    expect(await sticks).toMatchObject({ x: 1000, y: 0, r: 0, z: 250 })
    await expectRelease(() => hold(false))
  })
})

describe("map sources", () => {
  const TILE = { contentType: "image/svg+xml", body: '<svg xmlns="http://www.w3.org/2000/svg"/>' }
  const ANYONE = { "access-control-allow-origin": "*" }

  const answerAsGoogle = (route: Route) => {
    const session = { session: "s", tileWidth: 256, tileHeight: 256, expiry: "4000000000" }
    const json = { ...session, copyright: "<b>Maps & more</b>" }
    return route.fulfill(route.request().url().includes("2dtiles") ? TILE : { json, headers: ANYONE })
  }
  const amapPage = (answer: string) => (route: Route) =>
    route.fulfill({
      contentType: "text/html",
      body: `<script>onmessage = view => view.data.zoom && parent.postMessage({ type: "${answer}" }, "*")</script>`,
    })

  async function choose(source: string, service: (route: Route) => Promise<void>): Promise<void> {
    await page.route(/^https:|amap\/frame/, service)
    await page.evaluate(source => {
      localStorage.setItem("corvane.tianditu.key", "a".repeat(32))
      localStorage.setItem("corvane.google.map.key", "secret")
      localStorage.setItem("corvane.map.settings", JSON.stringify({ source }))
      dispatchEvent(new Event("corvane-map-settings"))
    }, source)
  }

  const tile = (route: Route) => route.fulfill(TILE)
  const down = (route: Route) => route.abort()

  test.each([
    ["tianditu", down, "天地图不可用，请检查网络、密钥和域名授权；仍可编辑航点。", tile, "天地图"],
    ["osm", down, "OpenStreetMap 暂不可用", tile, "OpenStreetMap"],
    ["amap", amapPage("corvane-amap-error"), "高德地图不可用", amapPage("corvane-amap-loaded"), "高德地图"],
    ["google", down, "请检查 Key、API 启用状态和配额。仍可编辑航点。", answerAsGoogle, "Google 自填 API"],
  ])("%s tells how it fares", async (source, broken, failure, working, name) => {
    await choose(source, broken)
    await shows("#map-status", failure)
    await choose(source, working)
    await shows("#map-status", `${name} · GPS 经纬度`)
    // The attribution is outside text, and stays text.
    if (source === "google") await shows(".leaflet-control-attribution", "<b>Maps & more</b>")
  })
})
