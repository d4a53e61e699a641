import { beforeEach, expect, test, vi } from "vitest"
import { userEvent } from "vitest/browser"
import { FakeScheduler } from "../../test/support/FakeScheduler"
import { ListenerSet } from "../basics/ListenerSet"
import type { OverviewSnapshot, PageView } from "../contracts/pages"
import { emptyOverview, sampleOverview } from "../ui/gallery/sampleOverview"
import { AppShell } from "./AppShell"
import { reasonAgainstClosing } from "./closing"
import { createConnection } from "./connection/createConnection"
import { type Controllers, createControllers } from "./controllers"
import { createFacade } from "./facade"
import { shellFrame } from "./frame/frame"
import type { PageId } from "./navigation/table"
import { loadPageModules } from "./pageModules"

let scheduler: FakeScheduler
let controllers: Controllers
let overview: OverviewSnapshot
let refusal: string
let failure: string
const mounted: string[] = []
const listeners = new ListenerSet<void>()

function report(next: Partial<OverviewSnapshot>): void {
  overview = { ...overview, ...next }
  listeners.tell()
}

const view = (name: string): PageView => ({
  mount: container => {
    mounted.push(name)
    container.textContent = name
  },
  unmount: () => {},
  locked: () => name === "calibration" && controllers.calibration.locked(),
})

beforeEach(async () => {
  document.body.innerHTML = String(shellFrame("v1.0"))
  scheduler = new FakeScheduler()
  overview = emptyOverview
  refusal = ""
  failure = ""
  mounted.length = 0
  controllers = createControllers()
  const live = createFacade(
    {
      ...controllers,
      overview: {
        getSnapshot: () => overview,
        subscribe: listener => listeners.add(listener),
        attach: () => {},
        detach: () => {},
        selectFields: () => {},
      },
    },
    {
      ...createConnection(controllers),
      connect: async () => {
        if (failure) throw new Error(failure)
        report(sampleOverview)
      },
      disconnect: async () => {
        if (refusal) throw new Error(refusal)
        report(emptyOverview)
      },
    },
  )
  const pages: readonly PageId[] = ["overview", "calibration", "power", "parameters", "docs", "settings"]
  const { broken } = await loadPageModules(live, [
    {
      name: "舵机",
      global: "corvaneServosUI",
      pages: ["servos"],
      load: () => Promise.reject(new Error("gone")),
    },
    { name: "电池配置", global: "corvaneBatteryUI", pages: ["power"], load: async () => view("power") },
  ])
  new AppShell({
    live,
    scheduler,
    screens: new Map(pages.map(page => [page, view(page)])),
    brokenPages: broken,
    firstPage: "docs",
  }).start()
})

const text = (selector: string) => document.querySelector(selector)?.textContent?.trim() ?? ""
const entries = () =>
  [...document.querySelectorAll("#navigation button")].map(entry => entry.textContent?.trim())
const press = (selector: string) => document.querySelector<HTMLElement>(selector)?.click()

async function connect(): Promise<void> {
  await userEvent.selectOptions(document.querySelector("#transport") as HTMLSelectElement, "demo")
  press("#connect")
  await expect.poll(() => text("#connect-label")).toBe("断开连接")
}

test("work that holds the page lets go of a pilot whose vehicle is armed", async () => {
  await connect()
  press("[data-page=calibration]")
  vi.spyOn(controllers.calibration, "locked").mockReturnValue(true)
  press("[data-page=overview]")
  expect(text("#content")).toBe("calibration")
  report({ identity: { ...sampleOverview.identity, armed: true } })
  press("[data-page=overview]")
  expect(text("#content")).toBe("overview")
})

test("a vehicle opens the overview and its pages, and its loss closes them and is told", async () => {
  expect(entries()).toEqual(["文档", "软件设置"])
  expect(text("#notice")).toContain("页面加载失败 · 舵机。")
  await connect()
  expect(text("#content")).toBe("overview")
  expect(entries()).toEqual(["飞控信息", "传感器校准", "电池配置", "文档", "软件设置"])
  expect(text("#arming-status")).toBe("未解锁")
  report(emptyOverview)
  expect(text("#content")).toBe("docs")
  expect(text("#notice")).toContain("连接意外断开")
  expect(text("#connect-label")).toBe("重新连接")
})

test("a calibration keeps its page through a lost link, and the vehicle's pages go when it lets go", async () => {
  await connect()
  const { calibration } = controllers
  const underWay = vi.spyOn(calibration.thermal, "isUnderWay", "get").mockReturnValue(true)
  calibration.autoConfirm.setAuto(true)
  report(emptyOverview)
  press('[data-page="docs"]')
  expect(text("#content")).toBe("calibration")
  expect(entries()).toContain("电池配置")
  underWay.mockRestore()
  calibration.autoConfirm.setAuto(false)
  await expect.poll(entries).toEqual(["文档", "软件设置"])
})

test("what the vehicle says again and again costs the page nothing", async () => {
  await connect()
  const before = mounted.length
  const changes = new MutationObserver(() => {})
  changes.observe(document.body, { subtree: true, childList: true, attributes: true, characterData: true })
  for (let round = 0; round < 10; round += 1) report({})
  expect(changes.takeRecords()).toEqual([])
  expect(mounted).toHaveLength(before)
})

test("a silent vehicle is not said to be disarmed, and the page stays", async () => {
  await connect()
  report({ silent: true })
  expect(text("#arming-status")).toBe("未知")
  expect(text("#notice")).toContain("数据已过期")
  expect(text("#content")).toBe("overview")
})

test("motors that don't take their stop are warned of on every page, also without a link", async () => {
  await connect()
  controllers.turningMotors.started(1, 5)
  void controllers.turningMotors.stop(() => Promise.reject(new Error("gone")))
  await expect.poll(() => text("#notice")).toContain("电机可能仍在转动")
  report(emptyOverview)
  expect(text("#notice")).toContain("电机可能仍在转动")
  expect(reasonAgainstClosing(controllers)).toContain("电机可能仍在转动")
  controllers.turningMotors.stopped()
  expect(reasonAgainstClosing(controllers)).toBe("")
  expect(text("#notice")).toContain("连接意外断开")
})

test("a wizard that has left the vehicle unable to arm is told of", async () => {
  await connect()
  vi.spyOn(controllers.receiver.armingBlock, "isLeft", "get").mockReturnValue(true)
  report({})
  expect(text("#notice")).toContain("暂停解锁")
})

test("a refused disconnect changes nothing and says why, until the link is lost", async () => {
  await connect()
  refusal = "固件操作进行中，请等待完成。"
  press("#connect")
  await expect.poll(() => text("#notice")).toContain(refusal)
  report({})
  expect([text("#connect-label"), text("#content")]).toEqual(["断开连接", "overview"])
  expect(text("#notice")).toContain(refusal)
  report(emptyOverview)
  expect(text("#notice")).toContain("连接意外断开")
})

test("a failed connect says why, also after the button is ready again, until the user goes on", async () => {
  failure = "端口被占用。"
  await userEvent.selectOptions(document.querySelector("#transport") as HTMLSelectElement, "demo")
  press("#connect")
  await expect.poll(() => text("#connect-label")).toBe("连接失败")
  scheduler.pass(3000)
  expect(text("#connect-label")).toBe("连接飞控")
  expect(text("#notice")).toContain(failure)
  press("[data-page=settings]")
  expect(text("#notice")).not.toContain(failure)
})

test("expert pages come and go with the switch", async () => {
  await connect()
  press("#expert")
  press("[data-page=parameters]")
  expect(text("#content")).toBe("parameters")
  press("#expert")
  expect([text("#content"), entries().includes("参数表")]).toEqual(["overview", false])
})
